/*
 * Checks file access against a real temporary folder: sharing between openers, error codes,
 * whole-file replacement, locks, standard folders and shortcuts. The fixture's Open and Refusal
 * reduce an attempt to a handle or an error code, and the results are then read back through the
 * folder helper or plain system calls. Several tests change state of the whole process or thread,
 * such as environment variables, privileges or the file size limit, and put it back before others
 * can notice.
 */
#include "Platform/files.h"

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace platform;

namespace {

struct Files : testing::Test {
    TempFolder folder;

    file* Open(const char* name, file_access access, file_creation creation = file_creation::existing) {
        // Clears what an earlier call left, so that a nonzero code afterwards belongs to this
        // attempt.
        set_last_error(0);
        return open_file((folder / name).c_str(), access, creation);
    }
    /// The reason why the file doesn't open; 0 when it does.
    uint32_t Refusal(const char* name, file_access access, file_creation creation = file_creation::existing) {
        file* opened = Open(name, access, creation);
        // An opened file is closed at once, since it would otherwise keep the next opener out.
        if (opened != invalid_file()) close(opened);
        return last_error();
    }
};

TEST_F(Files, AWriterIsAlone) {
    folder.Write("a", "old");
    file* writer = Open("a", file_access::write);
    EXPECT_EQ(Refusal("a", file_access::read), error_in_use);
    EXPECT_EQ(Refusal("a", file_access::write, file_creation::replace), error_in_use);
    EXPECT_EQ(folder.Read("a"), "old"); // the refused opener emptied nothing
    EXPECT_TRUE(close(writer));

    // Readers share a file with each other but not with a writer, even one that also reads.
    file* reader = Open("a", file_access::read);
    EXPECT_EQ(Refusal("a", file_access::read), 0u);
    EXPECT_EQ(Refusal("a", file_access::read_write), error_in_use);
    EXPECT_TRUE(close(reader));
    // Replacing empties the file even when it is opened just for reading.
    EXPECT_EQ(Refusal("a", file_access::read, file_creation::replace), 0u);
    EXPECT_EQ(folder.Read("a"), "");
}

TEST_F(Files, RefusalsNameTheirReason) {
    folder.Write("a", "");
    EXPECT_EQ(Refusal("none", file_access::read_write), error_missing_file);
    EXPECT_EQ(Refusal("none/a", file_access::write, file_creation::create_new), error_missing_file);
    // Here "a" is a file that is used as a folder, which gives another reason than a folder that
    // doesn't exist.
    EXPECT_EQ(Refusal("a/b", file_access::read), error_missing_path);
    EXPECT_EQ(Refusal("a", file_access::write, file_creation::create_new), error_file_exists);
    EXPECT_EQ(Refusal("", file_access::read), error_denied); // the folder itself
    // The cast makes a value outside the known ways of creation, which must be refused and not
    // taken for one of them.
    EXPECT_EQ(Refusal("a", file_access::read, file_creation(9)), error_bad_argument);

    char byte;
    size_t done;
    // Both the invalid handle and null have to be refused with the same code.
    for (file* closed : {invalid_file(), static_cast<file*>(nullptr)}) {
        EXPECT_FALSE(read(closed, &byte, 1, done));
        EXPECT_EQ(last_error(), error_bad_handle);
    }
    file* reader = Open("a", file_access::read, file_creation::open_or_create);
    EXPECT_FALSE(write(reader, "x", 1, done));
    EXPECT_TRUE(close(reader));
}

TEST_F(Files, CursorAndSize) {
    file* opened = Open("a", file_access::read_write, file_creation::create_new);
    size_t done = 0;
    int64_t at = 0;
    uint64_t bytes = 0;
    char text[8] = {};
    ASSERT_TRUE(write(opened, "0123456789", 10, done) && done == 10);
    // Three back from the end of ten bytes is 7, so the read with room for eight gets just "789".
    EXPECT_TRUE(seek(opened, -3, file_origin::end, &at) && at == 7);
    EXPECT_TRUE(read(opened, text, sizeof text, done) && done == 3);
    EXPECT_STREQ(text, "789");
    EXPECT_FALSE(seek(opened, -1, file_origin::start));
    // The cursor stood at 10 after the read. Resizing to 4 has to bring it back to the new end, or
    // the "x" would land behind a gap instead of making "0123x".
    EXPECT_TRUE(resize(opened, 4) && size(opened, bytes) && bytes == 4);
    EXPECT_TRUE(write(opened, "x", 1, done) && flush(opened) && close(opened));
    EXPECT_EQ(folder.Read("a"), "0123x");
}

TEST_F(Files, TemporaryFilesDiffer) {
    std::string one, two;
    file* first = temporary_file(folder.Text().c_str(), "KS", one);
    file* second = temporary_file(folder.Text().c_str(), "KS", two);
    EXPECT_NE(one, two);
    EXPECT_TRUE(one.starts_with(folder / "KS"));
    EXPECT_TRUE(close(first) && close(second));
    struct stat status {};
    EXPECT_EQ(stat(one.c_str(), &status), 0);
    // Only the owner may read or write a temporary file.
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(temporary_file((folder / "none").c_str(), "KS", one), invalid_file());
}

TEST_F(Files, AWholeFileIsReplacedOrLeftAlone) {
    std::string text;
    ASSERT_TRUE(write_file((folder / "a").c_str(), "one"));
    chmod((folder / "a").c_str(), 0640);
    symlink((folder / "a").c_str(), (folder / "link").c_str());
    std::string large(100000, 'x');
    // Writing through the link must change the file it points to and keep that file's mode, 0640.
    // Replacing the link itself would leave "a" with its old text.
    EXPECT_TRUE(write_file((folder / "link").c_str(), large));
    EXPECT_TRUE(read_file((folder / "a").c_str(), text) && text == large);
    struct stat status {};
    stat((folder / "a").c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);

    // A name of 255 bytes is usually the limit on Linux, so a helper file beside it can't be named
    // by adding to it.
    EXPECT_TRUE(write_file((folder / std::string(255, 'n')).c_str(), "the longest name"));

    EXPECT_FALSE(write_file((folder / "none/a").c_str(), "two"));
    EXPECT_FALSE(write_file(folder.Text().c_str(), "two"));
    EXPECT_TRUE(read_file("/proc/self/stat", text) && !text.empty()); // says that it has no bytes
    size_t count = 0;
    for (auto& entry : std::filesystem::directory_iterator(folder.Text())) count += !entry.path().empty();
    // The three are "a", "link" and the long name. The failed writes must leave no helper file
    // behind.
    EXPECT_EQ(count, 3u); // nothing is left beside them
}

TEST_F(Files, ReadersKeepNobodyFromReplacingAFile) {
    folder.Write("a", "old");
    const std::string path = folder / "a";
    char text[4] = {};
    size_t done = 0;
    file* reader = Open("a", file_access::read);
    EXPECT_TRUE(may_write(path.c_str()));
    EXPECT_TRUE(write_file(path.c_str(), "new", true));
    // The open reader still holds the former file, so it reads "old" although the path already
    // leads to "new".
    EXPECT_TRUE(read(reader, text, 3, done));
    EXPECT_STREQ(text, "old");
    close(reader);

    file* writer = Open("a", file_access::write);
    // A writer does keep others from replacing the file, and the refusal leaves "new" in place.
    EXPECT_FALSE(write_file(path.c_str(), "newest", true));
    EXPECT_EQ(last_error(), error_in_use);
    close(writer);
    EXPECT_EQ(folder.Read("a"), "new");
}

/// Root may write everywhere, unless this thread gives that up for a while.
class LikeEverybody {
public:
    LikeEverybody() {
        // Asks the kernel directly. Process id 0 in the header means the calling thread, and this
        // header version needs two data sets, one for each 32 capabilities.
        syscall(SYS_capget, &m_Header, m_Before);
        __user_cap_data_struct sets[2] = {m_Before[0], m_Before[1]};
        // Only the effective bit goes. The capability stays permitted, which is what lets the
        // destructor raise it again.
        sets[0].effective &= ~(1u << CAP_DAC_OVERRIDE);
        syscall(SYS_capset, &m_Header, sets);
    }
    ~LikeEverybody() { syscall(SYS_capset, &m_Header, m_Before); }

private:
    __user_cap_header_struct m_Header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct m_Before[2]{};
};

TEST_F(Files, AFileIsWrittenInPlaceWhereItsFolderTakesNoOther) {
    for (const char* name : {"a", "full"}) {
        folder.Write(name, "the old content");
        chmod((folder / name).c_str(), 0666);
    }
    folder.Write("source", "copied");
    // Nobody can add or rename entries in the folder now, but its files, with mode 0666, can still
    // be written. Replacing by a new file is thus ruled out.
    chmod(folder.Text().c_str(), 0555);
    const LikeEverybody noRoot;
    EXPECT_TRUE(write_file((folder / "a").c_str(), "new", true));
    EXPECT_EQ(folder.Read("a"), "new");
    EXPECT_TRUE(copy_file((folder / "source").c_str(), (folder / "a").c_str()));
    EXPECT_EQ(folder.Read("a"), "copied");
    file* reader = Open("a", file_access::read);
    // Writing in place would change the text under the reader, so here an open reader does count.
    EXPECT_FALSE(write_file((folder / "a").c_str(), "new"));
    EXPECT_EQ(last_error(), error_in_use);
    close(reader);

    rlimit room{}, before{};
    getrlimit(RLIMIT_FSIZE, &before);
    room = before;
    room.rlim_cur = 100;
    // Exceeding the limit normally ends the process by this signal. Ignored, it becomes a failed
    // write that can be tested.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &room);
    // 1000 bytes don't fit under the limit of 100. The result is kept in a variable so that the
    // old limit is back before anything else gets written, such as a test report.
    const bool fits = write_file((folder / "full").c_str(), std::string(1000, 'x'));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(fits);
    EXPECT_EQ(folder.Read("full"), "the old content");
    // Without write permission on the folder its entries couldn't be removed afterwards.
    chmod(folder.Text().c_str(), 0755);
}

std::string Where(folder which) {
    std::string path;
    return standard_folder(which, path) ? path : "none";
}

TEST_F(Files, ALockIsGivenUpWhenItsHolderHangs) {
    const std::string path = folder / "lock";
    {
        // The second lock gives up after its short wait instead of blocking forever, and says so
        // through held().
        const file_lock holder(path), late(path, 10);
        EXPECT_TRUE(holder.held());
        EXPECT_FALSE(late.held());
    }
    // Both locks went with the block, so the same path can be taken again.
    EXPECT_TRUE(file_lock(path, 10).held());
    EXPECT_FALSE(file_lock(folder / "missing/lock").held());
}

TEST_F(Files, StandardFoldersFollowTheUsersSettings) {
    // The slash at the end of HOME must not show in the results, and a data folder that isn't
    // absolute is ignored in favour of the default under HOME.
    ScopedEnvironment root("KELVO_PLATFORM_ROOT", nullptr), home("HOME", (folder / "me/").c_str()),
        config("XDG_CONFIG_HOME", nullptr), data("XDG_DATA_HOME", "not/absolute");
    folder.Write("me/.config/user-dirs.dirs", "# mine\nXDG_DESKTOP_DIR=\"$HOME/Table top\"\n");
    EXPECT_EQ(Where(folder::home), folder / "me");
    EXPECT_EQ(Where(folder::desktop), folder / "me/Table top");
    // The settings file names just the desktop, so documents falls back to its usual name.
    EXPECT_EQ(Where(folder::documents), folder / "me/Documents");
    EXPECT_EQ(Where(folder::local_data), folder / "me/.local/share");
    EXPECT_EQ(Where(folder::start_up), folder / "me/.config/autostart");
    // The fixture's member hides the type of the same name, so the cast needs the namespace.
    EXPECT_EQ(Where(platform::folder(99)), "none");
}

TEST_F(Files, SharedCodeNeverComesFromAFolderThatEverybodyWrites) {
    folder.Write("open/Kelvo Audio/x", "");
    folder.Write("kept/x", "");
    chmod((folder / "open").c_str(), 0777);
    ScopedEnvironment root("KELVO_PLATFORM_ROOT", nullptr),
        data("XDG_DATA_DIRS", ("relative:" + folder / "open:" + folder / "kept/:/usr/share").c_str());
    // The relative entry and the folder with mode 0777 are passed over, although the latter holds
    // the subfolder that is looked for. The next one is taken, without its slash.
    EXPECT_EQ(Where(folder::machine_data), folder / "kept");
    folder.Write("later/Kelvo Audio/x", "");
    ScopedEnvironment session("XDG_DATA_DIRS",
                              (folder / "open:" + folder / "kept:" + folder / "later").c_str());
    // "kept" comes first in the list, but "later" has the subfolder and wins. Without such a
    // folder the first acceptable one is used, as above.
    EXPECT_EQ(Where(folder::machine_data), folder / "later") << "where our modules were installed";
}

TEST_F(Files, OneRootMovesAllStandardFolders) {
    ScopedEnvironment root("KELVO_PLATFORM_ROOT", folder.Text().c_str());
    std::string path;
    // Covers all folders as long as their values run from 0 without gaps and temporary stays the
    // last.
    for (int which = 0; which <= int(folder::temporary); ++which) {
        ASSERT_TRUE(standard_folder(platform::folder(which), path, true));
        EXPECT_TRUE(path.starts_with(folder.Text() + "/") && std::filesystem::is_directory(path)) << path;
    }
}

TEST_F(Files, ShortcutsKeepWhatTheyHold) {
    // The file holds one "name=value" on each line, so these texts try what could break it: an
    // equals sign, a real line break, a backslash before an n, and quotes.
    shortcut saved{"/a b/x=1.bundle", "two\nlines \\n", "--name \"a\\b\"", "Kelvo.App", "{1}"}, loaded;
    std::string path = folder / "x.lnk";
    ASSERT_TRUE(save_shortcut(path.c_str(), saved) && load_shortcut(path.c_str(), loaded));
    EXPECT_EQ(loaded.target, saved.target);
    EXPECT_EQ(loaded.description, saved.description);
    EXPECT_EQ(loaded.arguments, saved.arguments);
    EXPECT_EQ(loaded.app_id + loaded.activator_id, "Kelvo.App{1}");

    folder.Write("other.lnk", "target=/a\n");
    EXPECT_FALSE(load_shortcut((folder / "other.lnk").c_str(), loaded));
    // A refused file must leave the caller's shortcut as it was, even though its target could be
    // read.
    EXPECT_EQ(loaded.target, saved.target);
    EXPECT_FALSE(save_shortcut(path.c_str(), {}));
}

} // namespace
