#include "Core/IdleQueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace {

/// Notes its number each time it runs, and is done after some tries.
struct Command {
    std::vector<int>* log = nullptr;
    int number = 0;
    int tries = 1;
    std::shared_ptr<int> alive;

    int execute() {
        log->push_back(number);
        return --tries;
    }
};

using Queue = kvThread::KCIdleCommandQueue<Command, 1024, 1>;

TEST(IdleQueue, RetriesTheFrontUntilItIsDone) {
    std::vector<int> log;
    Queue queue;
    queue.ExecuteNext();
    EXPECT_TRUE(queue.TryAddCommand({&log, 1, 3, {}}));
    EXPECT_TRUE(queue.TryAddCommand({&log, 2, 1, {}}));
    queue.ExecuteNext();
    queue.OnIdle();
    EXPECT_EQ(log, (std::vector{1, 1}));
    queue.ExecuteUntilEmpty();
    EXPECT_EQ(log, (std::vector{1, 1, 1, 2}));
    EXPECT_TRUE(queue.IsEmpty());
}

TEST(IdleQueue, ExecutesABatchOnceAndInOrder) {
    std::vector<int> log, expected;
    Queue queue;
    for (int i = 0; i < 1100; ++i) {
        ASSERT_TRUE(queue.TryAddCommand({&log, i, 9, {}}));
        expected.push_back(i);
    }
    queue.ExecuteBatch();
    EXPECT_EQ(log, std::vector(expected.begin(), expected.begin() + 1024));
    EXPECT_FALSE(queue.IsEmpty());
    queue.ExecuteBatch();
    EXPECT_EQ(log, expected);
    EXPECT_TRUE(queue.IsEmpty());
}

TEST(IdleQueue, RefusesWhatDoesNotFitAndDropsWhatIsLeft) {
    std::vector<int> log;
    const auto alive = std::make_shared<int>();
    {
        Queue queue;
        int added = 0;
        while (queue.TryAddCommand({&log, 0, 1, alive})) ++added;
        EXPECT_GE(added, 1024);
        EXPECT_EQ(alive.use_count(), 1 + added);
    }
    EXPECT_EQ(alive.use_count(), 1);
    EXPECT_TRUE(log.empty());
}

TEST(IdleQueue, ServesOneThreadWhileAnotherAdds) {
    constexpr int Count = 20'000;
    std::vector<int> log;
    Queue queue;
    std::thread producer([&] {
        for (int i = 0; i < Count;) i += queue.TryAddCommand({&log, i, 1, {}});
    });
    while (log.size() < Count) queue.ExecuteBatch();
    producer.join();
    for (int i = 0; i < Count; ++i) ASSERT_EQ(log[i], i);
}

} // namespace
