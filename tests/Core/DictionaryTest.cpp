/*
 * Exercises a dictionary of named items that several clients in one process share. The first
 * request for a name calls the maker callback, later ones add a user, and the release callback
 * runs when the last user has gone. KCInnerProcessCommonPtr shares memory blocks by name in the
 * same manner. Where the dictionary is looked for depends on environment variables, so the fixture
 * sets them before a client is made, and static counters tell how often the callbacks ran.
 */
#include "Core/Dictionary.h"

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using Utils::KCInnerProcessCommonPtr;
using Utils::KCInnerProcessDictionaryClient;

namespace {

// Atomic, as the thread test can reach the callbacks from several threads.
std::atomic<int> s_Made, s_Released;

// The item is the context plus a running number, so it tells who made it and when: context 100 and
// the first call give 101. Names that start with ! are refused, but counted too.
int MakeItem(const char* name, int64_t context, int64_t& item) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5)); // others ask meanwhile
    item = context + ++s_Made;
    return name[0] == '!' ? -77 : 0;
}
void ReleaseItem(const char*, int64_t, int64_t) { ++s_Released; }

struct Dictionary : testing::Test {
    ScopedEnvironment noRoot{"KELVO_PLATFORM_ROOT", nullptr}, data{"XDG_DATA_DIRS", KELVO_TEST_DATA};
    // The expected items contain the counter, so each test must start from 0.
    void SetUp() override { s_Made = s_Released = 0; }
};

TEST_F(Dictionary, OneItemForAllUsersOfAName) {
    KCInnerProcessDictionaryClient one(MakeItem, ReleaseItem, 100), two(MakeItem, ReleaseItem, 200);
    ASSERT_TRUE(one.IsValid()) << one.ErrorName();
    int64_t first = 0, second = 0, refcon = 0;
    uint64_t users = 0;
    EXPECT_EQ(one.GetDictionaryItem("a", first), 0);
    EXPECT_EQ(two.GetDictionaryItem("a", second), 0);
    EXPECT_EQ(first, 101);
    EXPECT_EQ(second, 101);
    EXPECT_EQ(two.GetDictionaryItemInfo("a", refcon, users), 0);
    // `refcon` is the context of the client that made the item, not of the one that asks.
    EXPECT_EQ(refcon, 100);
    EXPECT_EQ(users, 2u);
    EXPECT_EQ(two.DisposeDictionaryItem("a"), 0);
    EXPECT_EQ(s_Released, 0);
    EXPECT_EQ(two.DisposeDictionaryItem("a"), 0);
    EXPECT_EQ(s_Released, 1);
    EXPECT_NE(two.DisposeDictionaryItem("a"), 0);
    EXPECT_NE(one.GetDictionaryItemInfo("a", refcon, users), 0);

    EXPECT_EQ(one.GetDictionaryItem("!", first), -77); // refused, and asked again by the next one
    EXPECT_EQ(one.GetDictionaryItem("!", first), -77);
    // One call for a and two for !, since a refused item isn't kept.
    EXPECT_EQ(s_Made, 3);
}

TEST_F(Dictionary, AnIgnoredReleaseKeepsTheItem) {
    KCInnerProcessDictionaryClient client(MakeItem, ReleaseItem, 0);
    int64_t item = 0;
    client.GetDictionaryItem("kept", item);
    EXPECT_EQ(client.DictionaryItemIgnoreRelease("kept"), 0);
    EXPECT_EQ(client.DisposeDictionaryItem("kept"), 0);
    EXPECT_EQ(s_Released, 0);
    // The dispose before only used up the ignored release; this one lets the item go.
    EXPECT_EQ(client.DisposeDictionaryItem("kept"), 0);
    EXPECT_EQ(s_Released, 1);
}

TEST_F(Dictionary, ThreadsGetOneItemThatIsMadeOnce) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([] {
            // The client ends with its thread, yet the item stays, because a use is given up by
            // disposing and not by the client's end.
            KCInnerProcessDictionaryClient client(MakeItem, ReleaseItem, 0);
            int64_t item = 0;
            EXPECT_EQ(client.GetDictionaryItem("busy", item), 0);
            EXPECT_EQ(item, 1);
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(s_Made, 1);
    KCInnerProcessDictionaryClient client(MakeItem, ReleaseItem, 0);
    // One dispose for each thread's request; the eighth releases the item.
    for (int i = 0; i < 8; ++i) client.DisposeDictionaryItem("busy");
    EXPECT_EQ(s_Released, 1);
}

TEST_F(Dictionary, ABlockLivesUntilItsLastUserGoes) {
    auto first = std::make_unique<KCInnerProcessCommonPtr>("block", 16);
    auto* block = static_cast<char*>(first->GetPtr());
    ASSERT_TRUE(block);
    block[3] = 'x';
    // Neither second nor unused counts as a user before it is asked or assigned, so the first
    // count is 2, for first and copy.
    KCInnerProcessCommonPtr second("block", 16), copy(*first), unused(second);
    EXPECT_EQ(copy.GetNumUsers(), 2u); // a copy is a user of its own
    EXPECT_EQ(second.GetPtr(), block);
    unused = copy;
    // The four are first, copy, second since its GetPtr(), and unused since the assignment.
    EXPECT_EQ(copy.GetNumUsers(), 4u);
    first.reset();
    copy.DisposePtr();
    // Disposing twice gives up nothing more, so second and unused remain.
    EXPECT_EQ(copy.DisposePtr(), 0);
    EXPECT_EQ(second.GetNumUsers(), 2u);
    EXPECT_EQ(block[3], 'x');
}

TEST_F(Dictionary, ReportsItsItems) {
    TempFolder folder; // with a dictionary of its own, which is empty
    std::filesystem::copy(KELVO_TEST_DATA, folder.Text(), std::filesystem::copy_options::recursive);
    ScopedEnvironment own("XDG_DATA_DIRS", folder.Text().c_str());
    KCInnerProcessDictionaryClient client(MakeItem, ReleaseItem, 5);
    EXPECT_EQ(client.ReportDictionaryItems((folder / "report").c_str(), ""), 0);
    EXPECT_EQ(folder.Read("report"), "---\n\n");
    int64_t item = 0;
    client.GetDictionaryItem("a", item);
    // The report is appended behind the empty one of the first call; the value 6 is context 5 plus
    // the first running number.
    EXPECT_EQ(client.ReportDictionaryItems((folder / "report").c_str(), "now"), 0);
    EXPECT_EQ(folder.Read("report"),
              "---\n\n--- !now\na: \n    value: 6\n    refcon: 5\n    num-users: 1\n\n");
    client.DisposeDictionaryItem("a");
}

TEST_F(Dictionary, IsTheLibrarysOwnWhereTheDataFoldersHaveNone) {
    TempFolder folder;
    // The folder is empty, so no dictionary can be found through it.
    ScopedEnvironment elsewhere("XDG_DATA_DIRS", folder.Text().c_str());
    KCInnerProcessDictionaryClient client(MakeItem, ReleaseItem, 5);
    int64_t item = 0;
    EXPECT_EQ(client.GetDictionaryItem("own", item), 0);
    EXPECT_EQ(client.DisposeDictionaryItem("own"), 0);
}

TEST_F(Dictionary, IsIncomplete) {
    TempFolder folder;
    ScopedEnvironment elsewhere("XDG_DATA_DIRS", folder.Text().c_str());
    // Brings the Modules folder into being, which the copy below needs.
    folder.Write("Kelvo Audio/Modules/x", "");
    // Puts a library without the dictionary's functions under the dictionary's name; the client
    // keeps the error, and its calls return it.
    std::filesystem::copy(KELVO_TEST_MODULES "/probe.dll",
                          folder / "Kelvo Audio/Modules/InnerProcessDictionary_x64.dll");
    KCInnerProcessDictionaryClient incomplete(MakeItem, ReleaseItem, 0);
    int64_t item = 0;
    EXPECT_EQ(incomplete.GetError(), eFuncPointerNotFound);
    EXPECT_EQ(incomplete.GetDictionaryItem("a", item), eFuncPointerNotFound);
    EXPECT_EQ(incomplete.ReportDictionaryItems((folder / "report").c_str(), nullptr), eFuncPointerNotFound);
    KCInnerProcessCommonPtr block("a", 8);
    EXPECT_EQ(block.GetPtr(), nullptr);
    EXPECT_EQ(block.GetNumUsers(), 0u);
}

} // namespace
