#include "Platform/files.h"

#include "Platform/threads.h"

#include <boost/filesystem/operations.hpp>

#include <array>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace platform {

static constexpr int64_t k_second = 1'000'000'000; // in nanoseconds

// A descriptor is kept as its number + 1, so that the null handle is no open file.
static file* handle_of(int descriptor) { return reinterpret_cast<file*>(intptr_t{descriptor} + 1); }
static int descriptor_of(file* handle) { return int(reinterpret_cast<intptr_t>(handle) - 1); }

static int flags_of(file_access access) {
    switch (access) {
    case file_access::read: return O_RDONLY;
    case file_access::write: return O_WRONLY;
    case file_access::read_write: return O_RDWR;
    default: return O_WRONLY | O_RDWR; // neither read nor write
    }
}

static int flags_of(file_creation creation) {
    switch (creation) {
    case file_creation::existing: return 0;
    case file_creation::create_new: return O_CREAT | O_EXCL;
    default: return O_CREAT; // emptied only once it is ours alone
    }
}

static bool empty_descriptor(int descriptor, file_access access) {
    if (access == file_access::write || access == file_access::read_write)
        return ftruncate(descriptor, 0) == 0;
    return truncate(("/proc/self/fd/" + std::to_string(descriptor)).c_str(), 0) == 0;
}

/// Never waits for somebody at the other end of a pipe: writing into one that nobody reads is an error.
static int open_at_once(const char* path, int flags, unsigned mode = 0) {
    const int descriptor = open(path, flags | O_NONBLOCK | O_CLOEXEC | O_NOCTTY, mode);
    if (descriptor >= 0) fcntl(descriptor, F_SETFL, 0); // what is written later waits for its reader
    return descriptor;
}

/// Takes the file for this opener, and checks that it is one. Pipes and devices can only be written.
static bool claim(int descriptor, file_access access, struct stat& status) {
    int lock = access == file_access::read ? LOCK_SH : LOCK_EX;
    // Some file systems have no locks: there the file is simply open.
    if (flock(descriptor, lock | LOCK_NB) != 0 && errno == EWOULDBLOCK) return fail(error_in_use);
    if (fstat(descriptor, &status) != 0) return fail_with_errno();
    const bool reads = access == file_access::read || access == file_access::read_write;
    return S_ISREG(status.st_mode) || (!reads && !S_ISDIR(status.st_mode)) || fail(error_denied);
}

/// Whether somebody deleted the file, or put another in its place, before it was ours.
static bool is_gone(const char* path, const struct stat& opened) {
    struct stat now {};
    return opened.st_nlink == 0 &&
           (stat(path, &now) != 0 || now.st_ino != opened.st_ino || now.st_dev != opened.st_dev);
}

file* open_file(const char* path, file_access access, file_creation creation, unsigned mode) {
    if (!path || creation < file_creation::existing || creation > file_creation::replace) {
        fail(error_bad_argument);
        return invalid_file();
    }
    for (;;) {
        const int descriptor = open_at_once(path, flags_of(access) | flags_of(creation), mode);
        if (descriptor < 0) {
            fail(errno == EEXIST ? uint32_t{error_file_exists} : from_errno(errno));
            return invalid_file();
        }
        struct stat status {};
        bool ok = claim(descriptor, access, status);
        bool again = ok && is_gone(path, status);
        if (ok && !again && creation == file_creation::replace && status.st_size > 0)
            ok = empty_descriptor(descriptor, access) || fail_with_errno();
        if (ok && !again) return handle_of(descriptor);
        ::close(descriptor);
        if (!again) return invalid_file();
    }
}

bool close(file* handle) { return ::close(descriptor_of(handle)) == 0 || fail_with_errno(); }

bool read(file* handle, void* buffer, size_t count, size_t& done) {
    for (done = 0; done < count;) {
        ssize_t n = ::read(descriptor_of(handle), static_cast<char*>(buffer) + done, count - done);
        if (n == 0) break;
        if (n > 0)
            done += size_t(n);
        else if (errno != EINTR)
            return fail_with_errno();
    }
    return true;
}

bool write(file* handle, const void* data, size_t count, size_t& done) {
    const quiet_writes quiet; // the reader of a pipe may go
    for (done = 0; done < count;) {
        ssize_t n = ::write(descriptor_of(handle), static_cast<const char*>(data) + done, count - done);
        if (n >= 0)
            done += size_t(n);
        else if (errno != EINTR)
            return fail_with_errno();
    }
    return true;
}

bool seek(file* handle, int64_t offset, file_origin origin, int64_t* position) {
    static constexpr int k_whence[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    if (origin < file_origin::start || origin > file_origin::end) return fail(error_bad_argument);
    off_t at = lseek(descriptor_of(handle), offset, k_whence[int(origin)]);
    if (at < 0) return fail_with_errno();
    if (position) *position = at;
    return true;
}

bool size(file* handle, uint64_t& bytes) {
    struct stat status {};
    if (fstat(descriptor_of(handle), &status) != 0) return fail_with_errno();
    bytes = uint64_t(status.st_size);
    return true;
}

bool resize(file* handle, uint64_t bytes) {
    if (bytes > uint64_t(INT64_MAX)) return fail(error_bad_argument);
    if (ftruncate(descriptor_of(handle), off_t(bytes)) != 0) return fail_with_errno();
    return seek(handle, int64_t(bytes), file_origin::start);
}

bool flush(file* handle) { return fsync(descriptor_of(handle)) == 0 || fail_with_errno(); }

/// Tries names that begin with `start` until one is new.
static file* create_unique(const std::string& start, unsigned mode, std::string& path) {
    static constexpr char k_signs[] = "0123456789abcdefghijklmnopqrstuvwxyz";
    for (int attempt = 0; attempt < 100; ++attempt) {
        std::string name = start;
        for (int i = 0; i < 8; ++i) name += k_signs[arc4random_uniform(sizeof k_signs - 1)];
        name += ".tmp";
        file* made = open_file(name.c_str(), file_access::read_write, file_creation::create_new, mode);
        if (made == invalid_file() && last_error() == error_file_exists) continue;
        if (made != invalid_file()) path = std::move(name);
        return made;
    }
    return invalid_file();
}

file* temporary_file(const char* folder, const char* prefix, std::string& path) {
    return create_unique(std::string(folder) + "/" + prefix, 0600, path);
}

bool read_file(const char* path, std::string& content) {
    file* source = open_file(path, file_access::read);
    if (source == invalid_file()) return false;
    uint64_t bytes = 0;
    size_t done = 0;
    bool ok = size(source, bytes);
    std::string text;
    // Files that the system makes up say that they are empty: read on until nothing comes.
    for (size_t room = size_t(bytes) + 1; ok; room = text.size() + 4096) {
        size_t old = text.size();
        try {
            text.resize(room);
        } catch (const std::exception&) {
            ok = fail(error_memory);
            break;
        }
        ok = read(source, text.data() + old, room - old, done);
        text.resize(old + done);
        if (old + done < room) break;
    }
    ::close(descriptor_of(source));
    if (ok) content = std::move(text);
    return ok;
}

bool has_content(const char* path) {
    struct stat status {};
    if (stat(path, &status) != 0) return fail_with_errno();
    return S_ISREG(status.st_mode) || fail(error_denied);
}

file_id id_of(const char* path) {
    struct stat status {};
    return stat(path, &status) == 0 ? file_id{status.st_dev, status.st_ino} : file_id();
}

bool is_link(const char* path) {
    struct stat status {};
    return lstat(path, &status) == 0 && S_ISLNK(status.st_mode);
}

bool may_write(const char* path) { return access(path, W_OK) == 0 || fail_with_errno(); }

int64_t write_time(const char* path) {
    struct stat status {};
    if (stat(path, &status) != 0) return fail_with_errno();
    return status.st_mtim.tv_sec * k_second + status.st_mtim.tv_nsec;
}

/// From the cursor to the end.
static bool copy_rest(file* from, file* to) {
    std::array<char, 1 << 16> piece;
    for (size_t done = piece.size(); done == piece.size();)
        if (!read(from, piece.data(), piece.size(), done) || !write(to, piece.data(), done, done))
            return false;
    return true;
}

/// Devices and pipes have no content to replace.
template <typename Fill> static bool write_through(const char* path, Fill fill) {
    const int descriptor = open_at_once(path, O_WRONLY);
    if (descriptor < 0) return fail_with_errno();
    bool ok = fill(handle_of(descriptor));
    return close(handle_of(descriptor)) && ok;
}

/// Overwrites the file once all is there: the new content, and the room for it.
template <typename Fill> static bool write_in_place(const char* path, Fill fill) {
    std::FILE* complete = std::tmpfile();
    if (!complete) return fail_with_errno();
    file* source = handle_of(fileno(complete));
    uint64_t before = 0, bytes = 0;
    bool ok = fill(source) && size(source, bytes) && seek(source, 0, file_origin::start);
    file* target = ok ? open_file(path, file_access::write) : invalid_file();
    if (target != invalid_file()) {
        ok = size(target, before);
        const int error = bytes ? posix_fallocate(descriptor_of(target), 0, off_t(bytes)) : 0;
        if (ok && error) ok = resize(target, before) && fail(from_errno(error));
        ok = ok && copy_rest(source, target) && resize(target, bytes) && flush(target);
        ok = close(target) && ok;
    }
    std::fclose(complete);
    return ok && target != invalid_file();
}

/// The new file gets the old one's owner, as far as we may give files away, and its permissions.
static bool take_rights(int fresh, const struct stat& old) {
    [[maybe_unused]] int given = fchown(fresh, old.st_uid, old.st_gid);
    return fchmod(fresh, old.st_mode & 07777) == 0 || fail_with_errno();
}

static bool set_time(int descriptor, int64_t time) {
    const timespec both[] = {{time / k_second, time % k_second}, {time / k_second, time % k_second}};
    return futimens(descriptor, both) == 0 || fail_with_errno();
}

/// Waits while the lock changes hands, which the file's time shows, and then for so many milliseconds; -1:
/// for ever.
static bool take_lock(int descriptor, int patience) {
    using clock = std::chrono::steady_clock;
    struct stat status {};
    int64_t taken = -1;
    for (clock::time_point end; flock(descriptor, LOCK_EX | (patience < 0 ? 0 : LOCK_NB)) != 0;) {
        if (errno == EINTR) continue;
        if (errno != EWOULDBLOCK || fstat(descriptor, &status) != 0) return fail_with_errno();
        const int64_t latest = status.st_mtim.tv_sec * k_second + status.st_mtim.tv_nsec;
        if (std::exchange(taken, latest) != latest)
            end = clock::now() + std::chrono::milliseconds(patience);
        else if (clock::now() >= end)
            return fail(error_in_use);
        usleep(200);
    }
    return true;
}

/// Gives the complete file the name of the old one.
static bool put_in_place(const char* fresh, const char* path, bool unless_written) {
    // One at a time: a second one would replace what somebody has written into the first one's file.
    const std::string folder(path, std::string_view(path).rfind('/') + 1);
    const int turn = unless_written ? ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
    if (turn >= 0) take_lock(turn, 1000); // not for ever: a process may be stopped
    // Readers go on with the old file. While it is held, nobody begins to write it.
    file* held = unless_written ? open_file(path, file_access::read) : invalid_file();
    const bool is_written = unless_written && held == invalid_file() && last_error() == error_in_use;
    const bool ok = !is_written && (rename(fresh, path) == 0 || fail_with_errno());
    if (held != invalid_file()) ::close(descriptor_of(held));
    if (turn >= 0) ::close(turn);
    return ok;
}

/// Puts a new file, which `fill` writes, in the place of the old one.
template <typename Fill>
static bool replace_file(const char* path, bool unless_written, int64_t time, Fill fill) {
    // A link stays a link: what it leads to is replaced.
    boost::system::error_code missing;
    std::string target = boost::filesystem::canonical(path, missing).string();
    if (missing) target = path;
    struct stat old {};
    const bool replaces = stat(target.c_str(), &old) == 0;
    if (replaces && !may_write(target.c_str())) return false;
    if (replaces && !S_ISREG(old.st_mode)) return write_through(target.c_str(), fill);

    // Its name has nothing of the target's, which may be as long as names can be.
    std::string beside;
    file* fresh = create_unique(target.substr(0, target.rfind('/') + 1) + "KS", 0666, beside);
    bool ok = fresh != invalid_file();
    if (ok) {
        ok = fill(fresh) && flush(fresh) && (!replaces || take_rights(descriptor_of(fresh), old)) &&
             (!time || set_time(descriptor_of(fresh), time));
        ok = close(fresh) && ok && put_in_place(beside.c_str(), target.c_str(), unless_written);
        if (!ok) unlink(beside.c_str());
    }
    // The user may write the file, but not its folder.
    return ok || (replaces && last_error() == error_denied && write_in_place(target.c_str(), fill));
}

bool write_file(const char* path, std::string_view content, bool unless_written, int64_t time) {
    return replace_file(path, unless_written, time, [content](file* fresh) {
        size_t done = 0;
        return write(fresh, content.data(), content.size(), done);
    });
}

bool copy_file(const char* from, const char* to) {
    file* source = open_file(from, file_access::read);
    if (source == invalid_file()) return false;
    bool ok = replace_file(to, true, 0, [source](file* fresh) {
        return seek(source, 0, file_origin::start) && copy_rest(source, fresh);
    });
    ::close(descriptor_of(source));
    return ok;
}

file_lock::file_lock(const std::string& path, int patience)
    : m_descriptor(open(path.c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600)) {
    if (m_descriptor < 0) {
        fail_with_errno();
    } else if (take_lock(m_descriptor, patience)) {
        futimens(m_descriptor, nullptr);
    } else {
        ::close(m_descriptor);
        m_descriptor = -1;
    }
}
file_lock::~file_lock() {
    if (m_descriptor >= 0) ::close(m_descriptor);
}

} // namespace platform
