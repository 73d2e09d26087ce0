/*
 * Checks the file classes and the functions that create, replace, copy, move and delete, on real
 * files in a temporary folder of each test. Most results are negative error codes, which the tests
 * fix as numbers because callers may compare them. The file objects hold their file open, and
 * locked against others, until they are destroyed; that is why blocks and unnamed objects decide
 * when a file is free again.
 */
#include "Files/File.h"

#include "Core/MemObj.h"
#include "Files/Zip.h"
#include "Platform/modules.h"
#include "XML/PugiXML.h"
#include "support/TempFolder.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <thread>

using namespace FM;

TEST(File, ReadsWhole) {
    TempFolder t;
    std::string text = "ab";
    EXPECT_EQ(KCStFileRead(t.Write("f", "cd")).ReadToStdString(text), 0);
    EXPECT_EQ(text, "abcd");

    // Behind a partial read the rest is zeros.
    Utils::KCStMemObj block;
    KCStFileRead file(t.Path("f"));
    char first;
    uint64_t done;
    EXPECT_EQ(file.Read(&first, 1, done), 0);
    // The block gets the size of the whole file, 2, although one byte has already been read: "d"
    // comes first and the second byte stays zero.
    EXPECT_EQ(file.ReadToKCStMemObj(block), 0);
    EXPECT_TRUE(block == Utils::KCStMemObj("d\0", 2));

    EXPECT_EQ(ReadFileToKCStMemObj(t.Write("empty", ""), block), 0);
    EXPECT_TRUE(block.Empty());
    // The unnamed file object lives until the end of this statement, so its reference is valid
    // during the call. Here an empty file is an error, unlike in the call above.
    EXPECT_EQ(ReadTheWholeFile(KCStFileRead(t.Path("empty")).GetFileRef(), block), -4001);
}

TEST(File, ThatIsMissingStaysClosed) {
    TempFolder t;
    const KCStFileRead file(t.Path("missing"));
    EXPECT_FALSE(file.IsValid());
    EXPECT_EQ(file.GetError(), -1002);
    // GetError gives the latest error, so asking for the size of a file that isn't open replaces
    // the -1002 of the failed opening.
    EXPECT_EQ(file.GetFileSize(), 0u);
    EXPECT_EQ(file.GetError(), -1026);
    EXPECT_EQ(KCStFileWrite(t.Path("missing")).GetError(), -1002);
    EXPECT_EQ(KCStFileRead(KCStPath()).GetError(), -4003);
    EXPECT_FALSE(t.Has("missing"));
}

TEST(File, WritesInPieces) {
    TempFolder t;
    const KCStFileCreate file(t.Path("new/folder/f"), eFileCreateAlways, eFileReadWrite, 0644);
    ASSERT_TRUE(file.IsValid());
    EXPECT_EQ(file.WriteFromString("one "), 0);
    EXPECT_EQ(file.WriteFromString(std::string("two ")), 0);
    EXPECT_EQ(file.WriteFromString(KCFixedString<15>("three")), 0);
    EXPECT_EQ(file.WriteFromString(static_cast<const char*>(nullptr)), 0);
    EXPECT_EQ(file.GetCursor(), 13);
    // Five bytes before the end of 13 is 8, where "three" begins. The "3" overwrites its first
    // letter, and the new size of 9 cuts off the "hree" behind it.
    file.SetCursor(-5, eFileFromEnd);
    EXPECT_EQ(file.WriteFromKCStMemObj(Utils::KCStMemObj("3", 1)), 0);
    EXPECT_EQ(file.SetFileSize(9), 0);
    EXPECT_EQ(file.GetFileSize(), 9u);
    EXPECT_EQ(file.FlushBuffers(), 0);
    file.SetCursor(0, static_cast<KEPositionMode>(3));
    EXPECT_EQ(file.GetError(), -1017);
    EXPECT_EQ(t.Read("new/folder/f"), "one two 3");
}

TEST(File, AppendsAndKeepsOthersOut) {
    TempFolder t;
    const KCStPath path = t.Write("f", "old ");
    {
        const KCStFileWrite file(path);
        EXPECT_EQ(file.WriteFromString("new"), 0);
        EXPECT_EQ(KCStFileRead(path).GetError(), -2014);
        // Refused before it is emptied.
        EXPECT_EQ(KCStFileCreate(path, eFileCreateAlways, eFileWrite, 0644).GetError(), -2014);
        EXPECT_EQ(ReplaceFile(path, "lost"), -2014);
    }
    EXPECT_EQ(t.Read("f"), "old new");
    EXPECT_EQ(KCStFileCreate(path, eFileCreateNew, eFileWrite, 0644).GetError(), -1);
    EXPECT_TRUE(KCStFileCreate(path, eFileCreateAlways, eFileWrite, 0644).IsValid());
    EXPECT_EQ(t.Read("f"), "");
}

TEST(File, IsReplacedAsAWhole) {
    TempFolder t;
    EXPECT_EQ(WriteFileFromKCStMemObj(t.Path("new/f"), Utils::KCStMemObj("first text", 10)), 0);
    EXPECT_EQ(ReplaceFile(t.Path("new/f"), "second"), 0);
    EXPECT_EQ(t.Read("new/f"), "second");
    EXPECT_EQ(ReplaceFile(t.Path("new/f/x"), "in a file"), -1018);
    EXPECT_NE(ReplaceFile(t.Path("new"), "over a folder"), 0);
    EXPECT_EQ(ReplaceFile(KCStPath(), ""), -4003);
    // The one entry is "f", so neither the successful nor the failed replacements left a temporary
    // file behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(t / "new"), {}), 1);
}

TEST(File, ThatIsAPipeIsWrittenThroughAndNeverRead) {
    TempFolder t;
    const KCStPath path = t.Path("pipe");
    ASSERT_EQ(mkfifo((t / "pipe").c_str(), 0600), 0);
    // Without O_NONBLOCK this would wait until someone opens the pipe for writing.
    const int reader = open((t / "pipe").c_str(), O_RDONLY | O_NONBLOCK);
    EXPECT_EQ(ReplaceFile(path, "text"), 0);
    char text[5] = {};
    EXPECT_EQ(read(reader, text, 5), 4);
    EXPECT_STREQ(text, "text");
    {
        const KCStFileWrite left(path);
        close(reader);
        // Writing to a pipe that has lost its reader raises SIGPIPE, which by default ends the
        // process. The call has to return an error instead.
        EXPECT_NE(left.WriteFromString("text"), 0);
    }

    // Nothing of this waits for the other end.
    EXPECT_NE(ReplaceFile(path, "text"), 0);
    EXPECT_NE(DuplicateFile(path, t.Path("copy"), eFileCreateNew), 0);
    EXPECT_EQ(KCStFileRead(path).GetError(), KCStFileRead(t.Path("")).GetError());
    EXPECT_EQ(KCStFileReadFromZip(path).GetError(), KCStFileReadFromZip(t.Path("")).GetError());
    pugi::xml_document document;
    EXPECT_EQ(PugiXML::read_xml_from_file(path, document), eFMFileNotFound);
    EXPECT_EQ(platform::load_module((t / "pipe").c_str(), true), nullptr);
    EXPECT_EQ(platform::load_module((t / "pipe").c_str(), false), nullptr);
}

TEST(File, WhoeverWritesHasTheOneThatIsThere) {
    TempFolder t;
    t.Write("f", "");
    std::atomic<int> lost = 0;
    std::vector<std::thread> threads;
    for (int n = 0; n < 8; ++n)
        threads.emplace_back([&, n] {
            const KCStPath path = t.Path("f");
            for (int i = 0; i < 1000; ++i) {
                if (n % 2) {
                    ReplaceFile(path, "new");
                    continue;
                }
                const KCStFileWrite file(path);
                // A replacement could come between opening the file and locking it, and the "+"
                // would then go into a file that no longer has this name. So the file is read by
                // name while it is still held and must end with the "+". Openings that are refused
                // don't count.
                if (file.IsValid() && file.WriteFromString("+") == 0) lost += !t.Read("f").ends_with('+');
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(lost, 0);
}

TEST(File, OfATemporaryNameStays) {
    TempFolder t;
    KCStPath first, second;
    {
        const KCStTempFile a(t.Path("tmp")), b(t.Path("tmp"));
        EXPECT_EQ(a.WriteFromKCStMemObj(Utils::KCStMemObj("x", 1)), 0);
        first = a.GetPath();
        second = b.GetPath();
    }
    // The objects are gone by now, but their files and different names remain.
    EXPECT_TRUE(first.GetLeaf().begins_with("KS"));
    EXPECT_EQ(first.GetFileSize(), 1u);
    EXPECT_TRUE(second.IsFile());
    EXPECT_TRUE(first != second);
    EXPECT_EQ(KCStTempFile(KCStPath()).GetError(), -1012);
}

TEST(FileObjects, AreMadeAndDeleted) {
    TempFolder t;
    const KCStPath file = t.Write("f", "");
    EXPECT_EQ(CreateFolder(t.Path("a/b/c")), 0);
    EXPECT_EQ(CreateFolder(t.Path("a/b/c")), 0);
    EXPECT_EQ(CreateFolder(file), -1018);
    EXPECT_EQ(CreateFolder(t.Path("f/below")), -1018);
    EXPECT_EQ(CreateFolder(KCStPath()), -1002);

    // This folder still holds "c", and the plain deletion takes empty folders only. A slash at the
    // end of the path doesn't matter.
    EXPECT_EQ(DeleteFileSystemObject(t.Path("a/b")), -1028);
    EXPECT_EQ(DeleteFileSystemObject(t.Path("a/b/c/")), 0);
    EXPECT_EQ(DeleteFileSystemObject(t.Path("a/b/c")), -1022);
    EXPECT_EQ(DeleteFileSystemObject(KCStPath()), -4003);
    EXPECT_EQ(DeleteFileSystemObjectRecursively(t.Path("a")), 0);
    EXPECT_EQ(DeleteFileSystemObjectRecursively(t.Path("a")), -1022);
    EXPECT_TRUE(t.Has("f"));
}

TEST(FileObjects, AreCopied) {
    TempFolder t;
    const KCStPath source = t.Write("f", "new"), other = t.Write("g", "old");
    EXPECT_EQ(DuplicateFile(source, other, eFileCreateNew), -1003);
    EXPECT_EQ(t.Read("g"), "old");
    EXPECT_EQ(DuplicateFile(source, other, eFileOpenOrCreate), 0);
    EXPECT_EQ(t.Read("g"), "new");
    EXPECT_EQ(CreateFolder(t.Path("folder")), 0);
    // If the target is a folder, the copy goes into it under the source's own name.
    EXPECT_EQ(DuplicateFile(source, t.Path("folder"), eFileCreateNew), 0);
    EXPECT_EQ(t.Read("folder/f"), "new");

    EXPECT_EQ(DuplicateFile(source, source, eFileOpenOrCreate), -1030);
    std::filesystem::create_hard_link(t / "f", t / "same");
    // A hard link is the same file under another name, which comparing paths can't show. The copy
    // has to be refused before the target is emptied, or the source would be lost too.
    EXPECT_EQ(DuplicateFile(source, t.Path("same"), eFileOpenOrCreate), -2014);
    EXPECT_EQ(t.Read("f"), "new");
    EXPECT_EQ(DuplicateFile(t.Path("folder"), t.Path("h"), eFileOpenOrCreate), -1020);
    EXPECT_EQ(DuplicateFile(t.Path("missing"), t.Path("h"), eFileOpenOrCreate), -1002);
    // A copy doesn't create missing folders, while KCStFileCreate and ReplaceFile do.
    EXPECT_EQ(DuplicateFile(source, t.Path("missing/h"), eFileOpenOrCreate), -1002);

    // Its end lies beyond the last full piece.
    const std::string recording = std::string(1 << 20, 'r') + "end";
    EXPECT_EQ(DuplicateFile(t.Write("recording", recording), other, eFileOpenOrCreate), 0);
    EXPECT_TRUE(t.Read("g") == recording);
}

TEST(FileObjects, AreMoved) {
    TempFolder t;
    const KCStPath source = t.Write("a/f", "text"), other = t.Write("g", "old");
    EXPECT_EQ(MoveFileSystemObject(source, other), -1003);
    EXPECT_EQ(MoveFileSystemObject(source, KCStPath()), -1012);
    EXPECT_EQ(MoveFileSystemObject(t.Path("missing"), t.Path("h")), -1002);
    // A folder moves with its contents, and the slash at the end doesn't hinder it. The refused
    // move above left the source in place, so "f" is still in it.
    EXPECT_EQ(MoveFileSystemObject(t.Path("a/"), t.Path("b")), 0);
    EXPECT_EQ(t.Read("b/f"), "text");
    EXPECT_FALSE(t.Has("a"));
    EXPECT_EQ(t.Read("g"), "old");
}
