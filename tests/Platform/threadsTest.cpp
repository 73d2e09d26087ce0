#include "Platform/threads.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

int Answer(void* number) { return int(reinterpret_cast<intptr_t>(number)); }

uint32_t s_Slot;

int WaitWithSlot(void*) {
    set_slot(s_Slot, &s_Slot);
    for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
}
int SlotIsEmpty(void*) { return !slot(s_Slot); }

int WaitFor(void* flag) {
    while (!*static_cast<std::atomic<bool>*>(flag)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return 1;
}

TEST(Threads, SeveralMayWaitForOne) {
    uint64_t thread = start_thread(Answer, reinterpret_cast<void*>(7), thread_priority::below_normal);
    int code = 0;
    EXPECT_TRUE(join(thread, 5000, &code) && code == 7);
    EXPECT_TRUE(join(thread, no_timeout, nullptr));
    close_thread(thread);
    for (uint64_t invalid : {uint64_t{0}, UINT64_MAX}) EXPECT_FALSE(join(invalid, 0, &code));
}

std::atomic<int> s_Ended;

/// What a thread still does after its function: here its own objects go.
int EndSlowly(void*) {
    static thread_local const struct Last {
        int code = 0;
        ~Last() {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            ++s_Ended;
        }
    } t_last;
    return t_last.code;
}

TEST(Threads, AreJoinedWhenNothingOfThemRuns) {
    s_Ended = 0;
    uint64_t thread = start_thread(EndSlowly, nullptr);
    std::thread other([&] {
        EXPECT_TRUE(join(thread, no_timeout, nullptr));
        EXPECT_EQ(s_Ended, 1);
    });
    EXPECT_TRUE(join(thread, no_timeout, nullptr));
    EXPECT_EQ(s_Ended, 1);
    other.join();
    close_thread(thread);
}

TEST(Threads, AClosedHandleLeavesTheThreadRunning) {
    static std::atomic<bool> s_go;
    s_go = false;
    uint64_t thread = start_thread(WaitFor, &s_go);
    int code = 5;
    EXPECT_FALSE(join(thread, 0, &code));
    EXPECT_EQ(last_error(), error_timeout);
    EXPECT_EQ(code, 5);
    name_thread(thread, "a name longer than fifteen bytes");
    close_thread(thread);
    s_go = true;
}

TEST(Threads, AKilledThreadCanBeJoined) {
    static std::atomic<bool> s_Never = false;
    int code = 0;
    for (int i = 0; i < 10; ++i) { // also before it has run a line
        uint64_t thread = start_thread(WaitFor, &s_Never);
        ASSERT_TRUE(kill_thread(thread));
        EXPECT_TRUE(join(thread, 0, &code) && code == -1);
        EXPECT_FALSE(kill_thread(thread));
        close_thread(thread);
    }
    uint64_t ended = start_thread(Answer, nullptr);
    join(ended, no_timeout, nullptr);
    EXPECT_FALSE(kill_thread(ended));
    EXPECT_TRUE(join(ended, 0, &code) && code == 0);
    close_thread(ended);
}

TEST(Threads, AKilledThreadLeavesNothingToTheNextOne) {
    s_Slot = new_slot();
    uint64_t killed = start_thread(WaitWithSlot, nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(kill_thread(killed));
    close_thread(killed);
    for (int i = 0; i < 3; ++i) {
        int empty = 0;
        uint64_t next = start_thread(SlotIsEmpty, nullptr);
        EXPECT_TRUE(join(next, no_timeout, &empty) && empty);
        close_thread(next);
    }
    free_slot(s_Slot);
}

TEST(Threads, EachThreadHasItsOwnSlotAndNumber) {
    uint32_t index = new_slot();
    ASSERT_NE(index, no_slot);
    EXPECT_TRUE(set_slot(index, &index));
    uint32_t other = 0;
    std::thread([&] {
        EXPECT_EQ(slot(index), nullptr);
        other = this_thread();
    }).join();
    EXPECT_EQ(slot(index), &index);
    EXPECT_NE(other, this_thread());
    EXPECT_NE(other, 0u);
    free_slot(index);
    EXPECT_FALSE(set_slot(no_slot, nullptr));
}

} // namespace
