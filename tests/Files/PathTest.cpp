/*
 * Checks paths as text first and as places on the disk second. Tables pair an input with its
 * stored form, its parts or its relation to another path; the later tests create real files,
 * shortcuts and bundles in a temporary folder. Failure shows in two ways: a path object keeps an
 * error code that GetError returns, while the free functions return the code and pass the result
 * through their last argument.
 */
#include "Files/Path.h"

#include "Files/File.h"
#include "Files/PathRef.h"
#include "support/TempFolder.h"

#include <gmock/gmock.h>

using FM::KCStPath;

TEST(Path, IsNormalisedAndAbsolute) {
    // Backslashes and doubled slashes become single slashes, "." and ".." are resolved, and ".."
    // above the first folder ends at "/". A closing slash is kept as "/.", which makes "." the
    // leaf. A refused text stores nothing: -1012 for an empty one, -1032 for one that is not
    // absolute, as a drive letter is not here.
    const struct {
        const char *text, *stored;
        int error;
    } cases[] = {
        {"/a/b.txt", "/a/b.txt", 0},
        {"/Users/a/../b.txt", "/Users/b.txt", 0},
        {"/Users/.a/b./../../b.txt", "/Users/b.txt", 0},
        {"\\Users\\a/./b.txt", "/Users/a/b.txt", 0},
        {"//a//b", "/a/b", 0},
        {"/a:b/c", "/a:b/c", 0},
        {"/Users/", "/Users/.", 0},
        {"/a/..", "/", 0},
        {"/", "/", 0},
        {"", "", -1012},
        {"a/b", "", -1032},
        {"C:\\x", "", -1032},
    };
    // The flag must make no difference for these texts.
    for (const auto& c : cases)
        for (const bool normalize : {false, true}) {
            const KCStPath path(c.text, normalize);
            EXPECT_EQ(path.GetError(), c.error) << c.text;
            EXPECT_EQ(path.IsValid(), c.error == 0) << c.text;
            EXPECT_STREQ(path.GetPathString().c_str(), c.stored);
            EXPECT_STREQ(path.GetPosixPathString().c_str(), c.stored);
        }
    EXPECT_EQ(KCStPath(nullptr, false).GetError(), -1012);
}

TEST(Path, HasParts) {
    // The extension starts after the last dot, so "archive.tar.gz" splits into "archive.tar" and
    // "gz", and ".hidden" has an empty base. The parent of "/a/b/" is "/a/b", because its leaf is
    // the "." that stands for the closing slash.
    const struct {
        const char *path, *leaf, *base, *extension, *parent;
    } cases[] = {
        {"/a/archive.tar.gz", "archive.tar.gz", "archive.tar", "gz", "/a"},
        {"/a/b", "b", "b", "", "/a"},
        {"/a/b/", ".", ".", "", "/a/b"},
        {"/x", "x", "x", "", "/"},
        {"/a/.hidden", ".hidden", "", "hidden", "/a"},
    };
    for (const auto& c : cases) {
        const KCStPath path(c.path);
        EXPECT_STREQ(path.GetLeaf().c_str(), c.leaf);
        EXPECT_STREQ(path.GetBase().c_str(), c.base);
        EXPECT_STREQ(path.GetExtension().c_str(), c.extension);
        EXPECT_STREQ(path.GetParentDirectory().c_str(), c.parent);
        EXPECT_TRUE(path.GetParent() == KCStPath(c.parent));
    }

    std::vector<KCFixedString<255>> elements;
    const KCStPath path("/a/b/c.txt");
    path.SplitPath(elements);
    // The root is an element of its own.
    EXPECT_EQ(elements, (std::vector<KCFixedString<255>>{"/", "a", "b", "c.txt"}));
    // Levels are counted back from the leaf and joined with underscores: 2 takes "b" and "c.txt".
    // A count beyond the elements takes them all, the root's slash included.
    EXPECT_STREQ(path.GetStringFromPathToLevel(2).c_str(), "b_c.txt");
    EXPECT_STREQ(path.GetStringFromPathToLevel(0).c_str(), "");
    EXPECT_STREQ(path.GetStringFromPathToLevel(99).c_str(), "/_a_b_c.txt");
}

TEST(Path, Changes) {
    KCStPath path(KCStPath("/a"), "x/../b.txt");
    EXPECT_TRUE(path == KCStPath("/a/b.txt"));
    // The text goes behind the extension, which thereby becomes "txt_old"; the change to ".xml"
    // below replaces all of it.
    path.ExtendLeafName("_old");
    EXPECT_STREQ(path.GetPathString().c_str(), "/a/b.txt_old");
    path.ExtendLeafName("");
    path.ChangeExtension(".xml");
    EXPECT_STREQ(path.GetPathString().c_str(), "/a/b.xml");
    // An empty extension removes the dot as well, so that "/a/b" can take a child.
    path.ChangeExtension("");
    path.Append("/c"); // an absolute text is still a child
    EXPECT_STREQ(path.GetPathString().c_str(), "/a/b/c");
    path.Append("../../..");
    EXPECT_STREQ(path.GetPathString().c_str(), "/");

    KCStPath empty;
    // Appending does not turn an empty path into a valid one, and there is no reference to copy
    // from it.
    empty.Append("x");
    EXPECT_EQ(empty.GetError(), -1012);
    EXPECT_EQ(empty.CreatePathRefCopy(), nullptr);
}

TEST(Path, IsAValue) {
    KCStPath a("/a"), empty;
    KCStPath copy(a), moved(std::move(a));
    EXPECT_TRUE(copy == moved);
    // A path that was moved from is an empty one, with the error of an empty one.
    EXPECT_EQ(a.GetError(), -1012);
    // Two empty paths are not equal, so comparing with KCStPath() is no test for emptiness;
    // IsValid is.
    EXPECT_TRUE(KCStPath() != empty);

    KCStPath wrong("a/b");
    // A copy does not inherit the reason of the failure: the source has -1032 for a relative text,
    // its copy just the error of an empty path.
    EXPECT_EQ(KCStPath(wrong).GetError(), -1012);
    // Assigning a path to itself, directly or through its own reference, must not release the
    // reference before it has been copied.
    copy = copy;
    EXPECT_TRUE(copy.IsValid());
    copy = copy.GetPathRef();
    EXPECT_TRUE(moved.GetPathRef() == copy);
    copy.TakeOver(KCStPath("/b").CreatePathRefCopy());
    EXPECT_STREQ(copy.GetPathString().c_str(), "/b");
    EXPECT_TRUE(moved < copy);
    EXPECT_FALSE(copy < moved);
    // As a signed byte 0xC3 is -61 and sorts before 'A' with 65; an unsigned comparison would turn
    // the order around.
    EXPECT_TRUE(KCStPath("/\xC3\xA4") < KCStPath("/A")); // signed bytes, as fixed strings have them
    copy = empty;
    EXPECT_FALSE(copy.IsValid());
}

TEST(Path, RelatesToOthers) {
    // Containment compares whole elements, not characters: "/a/bc" begins with "/a/b" but does not
    // lie in it. A path contains itself, with an empty difference. The leaf of the starting path
    // counts as a level even if it is a file, hence "../g.txt" between neighbours.
    const struct {
        const char *from, *to, *text;
        bool isContained;
    } cases[] = {
        {"/a", "/a/b/c", "b/c", true},
        {"/a/f.txt", "/a/g.txt", "../g.txt", false},
        {"/a/b", "/a", "../a", false},
        {"/a", "/a", "", true},
        {"/", "/a", "a", true},
        {"/a/b", "/a/bc", "../bc", false},
        {"/x/y/z", "/a", "../../../a", false},
    };
    for (const auto& c : cases) {
        const KCStPath from(c.from), to(c.to);
        EXPECT_STREQ(from.GetRelativeDifference(to).c_str(), c.text);
        EXPECT_EQ(from.IsPathContained(to), c.isContained) << c.from << " " << c.to;
    }
    EXPECT_FALSE(KCStPath().IsPathContained(KCStPath("/a")));
}

TEST(Path, AsksTheDisk) {
    TempFolder t;
    const KCStPath file = t.Write("f.txt", "12345"), folder = t.Path(), missing = t.Path("missing");
    EXPECT_TRUE(file.IsExist() && file.IsFile() && !file.IsFolder() && file.IsWritable() && !file.IsLocked());
    // A folder is not writable in the sense of IsWritable, which answers for files.
    EXPECT_TRUE(folder.IsExist() && !folder.IsFile() && folder.IsFolder() && !folder.IsWritable());
    EXPECT_FALSE(missing.IsExist() || missing.IsFile() || missing.IsFolder() || missing.IsWritable());
    EXPECT_EQ(file.GetFileSize(), 5u);
    EXPECT_GT(file.GetFileLastWriteTime(), 1'600'000'000);
    // A size of 0 alone does not tell an empty file from a failure; the error code left on the
    // path does, even on a const one.
    EXPECT_EQ(folder.GetFileSize(), 0u);
    EXPECT_EQ(folder.GetError(), -1020);

    int permissions = 0;
    // Without write bits the file counts as locked.
    std::filesystem::permissions(t / "f.txt", std::filesystem::perms(0444));
    EXPECT_EQ(file.GetPermissions(permissions), 0);
    EXPECT_EQ(permissions, 0444);
    EXPECT_TRUE(file.IsLocked());
    EXPECT_EQ(missing.GetPermissions(permissions), -1002);
}

TEST(Path, FollowsShortcuts) {
    TempFolder t;
    const KCStPath file = t.Write("f.txt", ""), folder = t.Path();
    KTPathType* link = t.Path("link").CreatePathRefCopy();
    ASSERT_EQ(FM::CreateFileSystemLink(file.GetPathRef(), eFileOpenOrCreate, link, "-x"), 0);
    KCStPath shortcut;
    // Taken over only after the call, since creating the link adds ".lnk" to the name and the
    // shortcut needs the name really used.
    shortcut.TakeOver(link);
    EXPECT_STREQ(shortcut.GetLeaf().c_str(), "link.lnk");
    EXPECT_TRUE(shortcut.IsFileSystemLink());
    // The flag says whether to look through the link: false asks about the link itself, true about
    // its target.
    EXPECT_FALSE(shortcut.IsFile(false));
    EXPECT_TRUE(shortcut.IsFile(true));
    EXPECT_FALSE(shortcut.IsFolder(true));

    KCStPath target(shortcut);
    target.ResolveFileSystemLink();
    EXPECT_TRUE(target == file);

    FM::DeleteFileSystemObject(file);
    EXPECT_FALSE(shortcut.IsFileSystemLink()); // what leads nowhere is an ordinary file
    EXPECT_TRUE(shortcut.IsFile(false));
    KTPathType* nothing = nullptr;
    // Resolving something that is no link is an error, not a way to get the same path back.
    EXPECT_EQ(FM::ResolveFileSystemLink(folder.GetPathRef(), nothing), -1033);
}

TEST(Path, KnowsBundles) {
    TempFolder t;
    const KCStPath executable = t.Write("X.bundle/Contents/Win64/X.dll", ""), bundle = t.Path("X.bundle");
    // Decided by the extension alone, whatever its case; the disk is not asked.
    EXPECT_TRUE(FM::IsBundlePath(KCStPath("/a/x.BUNDLE")));
    EXPECT_FALSE(FM::IsExistingBundle(t.Path("Y.bundle")));
    EXPECT_TRUE(FM::IsExistingBundle(bundle));

    KCStPath out;
    EXPECT_EQ(FM::GetPathToBundleResourcesFolder(bundle, out), 0);
    // The folder was not created above: the path is put together without a check that it exists.
    EXPECT_TRUE(out == KCStPath(bundle, "Contents/Resources"));
    EXPECT_EQ(FM::GetPathToBundleMainExecutable(bundle, out), 0);
    EXPECT_TRUE(out == executable);
    EXPECT_EQ(FM::GetPathToBundleGivenMainExecutable(executable, out), 0);
    EXPECT_TRUE(out == bundle);

    EXPECT_EQ(FM::GetPathToBundleDLLFolder(KCStPath(), out), -4003);
    // A failed call leaves the previous result in place.
    EXPECT_TRUE(out == bundle);
    FM::DeleteFileSystemObject(executable);
    // Two failures to tell apart: a bundle without its executable gives -2007, a path that is no
    // bundle or does not lead to one gives -2008.
    EXPECT_EQ(FM::GetPathToBundleMainExecutable(bundle, out), -2007);
    EXPECT_EQ(FM::GetPathToBundleMainExecutable(t.Path(), out), -2008);
    EXPECT_EQ(FM::GetPathToBundleGivenMainExecutable(t.Path(), out), -2008);
}

TEST(PathRef, RefusesWhatIsNoPath) {
    KTPathType* path = nullptr;
    // Null and empty are different errors here, and neither may touch the output pointer.
    EXPECT_EQ(FM::CreatePathRefFromString(nullptr, path, false), -4003);
    EXPECT_EQ(FM::CreatePathRefFromString("", path, false), -1031);
    EXPECT_EQ(FM::CreatePathRef(nullptr, "a", path), -4003);
    EXPECT_EQ(path, nullptr);
    KCFixedString<1023> text("\\\\?\\C:\\a");
    FM::UnNormalizePathString(text);
    EXPECT_STREQ(text.c_str(), "C:\\a");

    // An existing path is never cut to the name of another one.
    TempFolder t;
    // Steps of 201 characters carry the text to 1023 or slightly more, while each single name
    // stays short enough for the file system. The folders really exist, so the refusal comes from
    // the length alone.
    std::string deep = t.Text();
    while (deep.size() < 1023) deep += "/" + std::string(200, 'd');
    std::filesystem::create_directories(deep);
    EXPECT_EQ(FM::CreatePathRefFromString(deep.c_str(), path, true), -1024);
    EXPECT_EQ(path, nullptr);
}
