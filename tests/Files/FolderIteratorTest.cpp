/*
 * Checks folder listing against real files in a temporary folder: stepping item by item, listing
 * with a filter and a depth limit, ordering by a settings file, and building a numbered tree. A
 * test first fills the folder t, then calls List or Sorted, which check the error code themselves
 * and hand back bare leaf names, so expectations need no temporary path. Matchers that ignore
 * order stand where the listing order is not part of the expectation, ElementsAre where it is.
 */
#include "Files/FolderIterator.h"

#include "support/TempFolder.h"

#include <gmock/gmock.h>

using FM::KCStFolderIterator, FM::KCStPath;
using testing::ElementsAre, testing::UnorderedElementsAre, testing::IsEmpty;

class FolderIterator : public testing::Test {
protected:
    static std::vector<std::string> Names(const std::vector<KCStPath>& paths) {
        std::vector<std::string> names;
        for (const KCStPath& path : paths) names.emplace_back(path.GetLeaf().view());
        return names;
    }
    // The levels count the folders entered below the top: 0 shows just the items of t itself, 1
    // also those of its direct subfolders.
    std::vector<std::string> List(const FM::FileFilterFunctor& filter, unsigned levels) {
        std::vector<KCStPath> paths;
        EXPECT_EQ(KCStFolderIterator::GetFilePathVectorFromFolder(t.Path(), filter, paths, levels, false), 0);
        return Names(paths);
    }
    // The names come back even when an error is expected, because a settings file that cannot be
    // read still has to yield the complete alphabetical listing.
    std::vector<std::string> Sorted(bool caseSensitive, const char* settings, int expected = 0) {
        std::vector<KCStPath> paths;
        EXPECT_EQ(KCStFolderIterator::GetFilePathVectorFromFolderWithSettingsFile(
                      t.Path(), FM::EveryThing(), paths, settings, caseSensitive),
                  expected);
        return Names(paths);
    }

    TempFolder t;
};

TEST_F(FolderIterator, HandsOutEachItemOnce) {
    // A recognisable value, to show that a call without a result leaves the caller's path
    // untouched.
    KCStPath item("/before");
    KCStFolderIterator none(t.Path());
    EXPECT_FALSE(none.GetNextFolderItem(item));
    EXPECT_EQ(none.GetError(), -1029);
    EXPECT_STREQ(item.GetPathString().c_str(), "/before");
    // Neither a file nor an empty path can be iterated; both give the same error.
    const KCStPath file = t.Write("f", "");
    EXPECT_EQ(KCStFolderIterator(file).GetError(), -1018);
    EXPECT_EQ(KCStFolderIterator(KCStPath()).GetError(), -1018);

    KCStFolderIterator one(t.Path());
    EXPECT_TRUE(one.GetNextFolderItem(item));
    EXPECT_TRUE(item == file);
    EXPECT_FALSE(one.GetNextFolderItem(item));
    // A finished iterator stays finished instead of starting over.
    EXPECT_FALSE(one.GetNextFolderItem(item));
}

TEST_F(FolderIterator, ListsWhatTheFilterAccepts) {
    t.Write("a/in.zip", "");
    t.Write("a/deep/er", "");
    t.Write("x.Bundle/f", "");
    t.Write(".hidden", "");
    t.Write("b.zip", "");
    EXPECT_THAT(List(FM::EveryThing(), 0), UnorderedElementsAre("a", "x.Bundle", ".hidden", "b.zip"));
    EXPECT_THAT(List(FM::EverythingButMacHidden(), 0), UnorderedElementsAre("a", "x.Bundle", "b.zip"));
    EXPECT_THAT(List(FM::OnlyFolders(), 0), UnorderedElementsAre("a", "x.Bundle"));
    EXPECT_THAT(List(FM::FoldersOrZips(), 0), UnorderedElementsAre("a", "x.Bundle", "b.zip"));
    EXPECT_THAT(List(FM::OnlyBundles(), 9), UnorderedElementsAre("x.Bundle"));
    // The filter decides what is listed, not what is entered: no folder is accepted here, yet
    // in.zip and f are found inside a and x.Bundle. The file a/deep/er lies two levels down and
    // stays out.
    EXPECT_THAT(List(FM::OnlyFiles(), 1), UnorderedElementsAre("in.zip", "f", ".hidden", "b.zip"));
    // Emptiness is judged through the filter. The folder a/deep holds one file, so it is empty for
    // OnlyFolders and not for OnlyFiles. A missing folder counts as empty too.
    EXPECT_TRUE(KCStFolderIterator::IsFolderEmpty(t.Path("a/deep"), FM::OnlyFolders()));
    EXPECT_FALSE(KCStFolderIterator::IsFolderEmpty(t.Path("a/deep"), FM::OnlyFiles()));
    EXPECT_TRUE(KCStFolderIterator::IsFolderEmpty(t.Path("missing"), FM::EveryThing()));

    // A folder comes right before its items.
    const std::vector<std::string> names = List(FM::EveryThing(), 9);
    EXPECT_THAT(*(std::ranges::find(names, "x.Bundle") + 1), "f");
}

TEST_F(FolderIterator, EntersEachFolderOnceHoweverManyLinksLeadToIt) {
    // Eight folders each hold links to all eight, themselves included. Following every link would
    // multiply the paths by eight on each level, and with 99 levels the listing would not end.
    // Entering each real folder once leaves exactly the eight files.
    const int count = 8;
    for (int i = 0; i < count; ++i) t.Write(std::to_string(i) + "/file", "");
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j)
            std::filesystem::create_directory_symlink("../" + std::to_string(i),
                                                      t / (std::to_string(j) + "/to" + std::to_string(i)));
    EXPECT_EQ(List(FM::OnlyFiles(), 99).size(), size_t(count));

    // What a link shows further up is entered there, so that all of its levels are seen.
    t.Write("a/b/c/deep", "");
    // By its real path the file deep lies three levels down, out of reach for a limit of 1.
    // Through z it is one level down and must be found, so a folder must not be written off
    // because a deeper path to it was cut.
    std::filesystem::create_directory_symlink("a/b/c", t / "z");
    EXPECT_THAT(List(FM::OnlyFiles(), 1), testing::Contains("deep"));
}

TEST_F(FolderIterator, SortsAndFollowsTheSettingsFile) {
    for (const char* name : {"b.txt", "A.txt", "c.txt"}) t.Write(name, "");
    EXPECT_THAT(Sorted(false, nullptr), ElementsAre("A.txt", "b.txt", "c.txt"));
    // Names in the list come first, in the order of the list; zzz matches no item and is passed
    // over. What is not named follows alphabetically, including the settings file itself.
    t.Write("List Order.txt", "List Order: [c.txt, zzz]");
    EXPECT_THAT(Sorted(false, "List Order.txt"), ElementsAre("c.txt", "A.txt", "b.txt", "List Order.txt"));
    // With case taken into account capitals sort before small letters, so "List Order.txt" moves
    // ahead of "b.txt".
    EXPECT_THAT(Sorted(true, ""), ElementsAre("A.txt", "List Order.txt", "b.txt", "c.txt"));

    // A repeated name counts at its first place, and an entry that is no plain text is skipped.
    // With several YAML documents a later list replaces an earlier one, so c.txt loses its lead to
    // b.txt, while a document of another shape changes nothing. Broken YAML gives -1011 together
    // with the alphabetical order.
    const struct {
        const char* text;
        std::vector<std::string> order;
        int error = 0;
    } cases[] = {
        {"List Order: [c.txt, b.txt, c.txt]", {"c.txt", "b.txt", "A.txt", "List Order.txt"}},
        {"List Order: [B.txt, {x: y}, b.txt]", {"b.txt", "A.txt", "c.txt", "List Order.txt"}},
        {"List Order: [c.txt]\n---\n- b.txt\n---\nList Order: [b.txt]\n---\nList Order: c.txt",
         {"b.txt", "A.txt", "c.txt", "List Order.txt"}},
        {"List Order: [c.txt", {"A.txt", "b.txt", "c.txt", "List Order.txt"}, -1011},
        {", c.txt", {"A.txt", "b.txt", "c.txt", "List Order.txt"}, -1011},
        {"", {"A.txt", "b.txt", "c.txt", "List Order.txt"}},
    };
    for (const auto& c : cases) {
        t.Write("List Order.txt", c.text);
        EXPECT_EQ(Sorted(false, "List Order.txt", c.error), c.order) << c.text;
    }
}

TEST_F(FolderIterator, FoldersWithDotsAreSortedByTheirWholeNames) {
    // The file f makes each name a folder. Taking the part after the dot for an extension would
    // leave several names equal to "Vol" and their order undecided. The f files do not show up, as
    // this listing stays on the top level.
    for (const char* name : {"Vol.3 A", "vol.1 C", "Vol.2 B", "Vol.4 A", "Va.9"})
        t.Write(name + std::string("/f"), "");
    EXPECT_THAT(Sorted(false, nullptr), ElementsAre("Va.9", "vol.1 C", "Vol.2 B", "Vol.3 A", "Vol.4 A"));
    EXPECT_THAT(Sorted(true, nullptr), ElementsAre("Va.9", "Vol.2 B", "Vol.3 A", "Vol.4 A", "vol.1 C"));
}

TEST_F(FolderIterator, MakesANumberedTree) {
    t.Write("A/a1.x", "");
    t.Write("A/a2.x", "");
    t.Write("A/order", "List Order: [a2.x]");
    t.Write("b.x", "");
    // Links back up the tree are shown, and end there.
    std::filesystem::create_directory_symlink(t.Text(), t / "A/up");
    std::filesystem::create_directory_symlink(t / "A", t / "A/self");

    std::vector<FM::SFolderItem> tree;
    // The settings file is looked up in each folder by itself: A has one and puts a2.x first,
    // while the top folder has none, which is not an error.
    EXPECT_EQ(KCStFolderIterator::GetFolderTree(t.Path(), FM::EveryThing(), tree, "order", false), 0);
    std::vector<KCStPath> files;
    int next = 0;
    // Files are numbered from 0 in tree order, across folder borders: three in A, then b.x with 3.
    // Folders stay out of the flat list and have IDs from 50000 upwards. The counter ends at the
    // number of files.
    KCStFolderIterator::SetIDsAndGetFlatFolderList(tree, files, next);
    EXPECT_THAT(Names(files), ElementsAre("a2.x", "a1.x", "order", "b.x"));
    EXPECT_EQ(next, 4);
    ASSERT_EQ(tree.size(), 2u);
    EXPECT_STREQ(tree[0].m_Name.c_str(), "A");
    EXPECT_EQ(tree[0].m_ID, 50000);
    ASSERT_EQ(tree[0].m_SubItems.size(), 5u);
    // The name in the tree goes without the file's extension.
    EXPECT_STREQ(tree[0].m_SubItems[1].m_Name.c_str(), "a1");
    EXPECT_EQ(tree[0].m_SubItems[4].m_ID, 50003);
    EXPECT_THAT(tree[0].m_SubItems[4].m_SubItems, IsEmpty());
    EXPECT_EQ(tree[1].m_ID, 3);

    // A, its three files, its two links and b.x make seven: the links are listed as items but not
    // entered again.
    EXPECT_EQ(List(FM::EveryThing(), 99).size(), 7u);
}
