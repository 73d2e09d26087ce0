#pragma once
// Files that keep a second writer out, whole files at once, the user's folders, and shortcuts. Paths are
// UTF-8. What fails answers false (or null) and leaves its reason in last_error().

#include "Platform/errors.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

/// An open file: a value, not an object. Null and `invalid_file()` are never open.
struct file;
inline file* invalid_file() { return reinterpret_cast<file*>(~uintptr_t{0}); }

/// Readers share a file. Whoever writes has it alone: another opener gets error_in_use.
enum class file_access { read, write, read_write, none };
enum class file_creation {
    existing,       ///< it must be there
    open_or_create, ///< keeps what is there
    create_new,     ///< error_file_exists when it is there
    replace,        ///< empties what is there, once nobody else has it open
};

/// Opens with the cursor at the start; `invalid_file()` when it fails. Never waits: pipes and devices can
/// only be written, and a pipe only while somebody reads it. `mode`: permission bits of a new file.
KELVO_API file* open_file(const char* path, file_access, file_creation = file_creation::existing,
                          unsigned mode = 0666);
KELVO_API bool close(file*);

/// Both go on until `count` bytes are done; fewer arrive only at the end of the file or with a failure.
KELVO_API bool read(file*, void* buffer, size_t count, size_t& done);
KELVO_API bool write(file*, const void* data, size_t count, size_t& done);

enum class file_origin { start, cursor, end };
KELVO_API bool seek(file*, int64_t offset, file_origin, int64_t* position = nullptr);
KELVO_API bool size(file*, uint64_t& bytes);
KELVO_API bool resize(file*, uint64_t bytes); ///< the cursor goes to the new end
KELVO_API bool flush(file*);                  ///< down to the disk

/// A new empty file of a name nobody has, open for reading and writing, for this user's eyes only.
KELVO_API file* temporary_file(const char* folder, const char* prefix, std::string& path);

/// Whether it is a file that can be read: no folder, pipe or device. Ask it before a library opens the path.
KELVO_API bool has_content(const char* path);
/// The same for all paths that lead to one file or folder; zeros for none.
struct file_id {
    uint64_t device = 0, number = 0;
    auto operator<=>(const file_id&) const = default;
};
KELVO_API file_id id_of(const char* path);
/// Whether the path is the name of a link, and not that of what it leads to.
KELVO_API bool is_link(const char* path);
/// Whether the user has the right to; somebody else may have it open at this moment.
KELVO_API bool may_write(const char* path);
/// Of the last change, in nanoseconds since 1970; 0 for no file.
KELVO_API int64_t write_time(const char* path);

/// The whole file as it is.
KELVO_API bool read_file(const char* path, std::string& content);
/// Replaces the whole file or leaves the old one as it was. The folder must be there. Whoever has the old
/// file open keeps it as it is; with `unless_written` it isn't taken from somebody who writes it
/// (error_in_use). A `time` other than 0 becomes the file's own.
///
/// In a folder that takes no new files, the old file itself is written; nobody else may have it open then.
KELVO_API bool write_file(const char* path, std::string_view content, bool unless_written = false,
                          int64_t time = 0);
/// Writes what another file holds, however much that is, unless somebody writes the old file.
KELVO_API bool copy_file(const char* from, const char* to);

/// Keeps others out, of this process and of others, that lock the same file. It is made when it is missing,
/// and stays. Not for files that are opened as above.
class KELVO_API file_lock {
public:
    /// Waits as long as it takes; with `patience` only while nobody has the lock for more milliseconds than
    /// that.
    explicit file_lock(const std::string& path, int patience = -1);
    file_lock(const file_lock&) = delete;
    file_lock& operator=(const file_lock&) = delete;
    ~file_lock();
    bool held() const { return m_descriptor >= 0; }

private:
    int m_descriptor;
};

enum class folder {
    system,         ///< the system's own libraries
    machine_data,   ///< for all users; code is loaded from below it
    roaming_data,   ///< the user's, on every machine
    local_data,     ///< the user's, on this machine
    common_desktop, ///< for all users
    desktop,
    documents,
    shared_files, ///< what the user shares with others
    home,
    start_up, ///< what starts with the user's session
    common_programs,
    temporary,
};

/// Without a "/" at its end. `create` makes it when it is missing. KELVO_PLATFORM_ROOT, when set, names a
/// folder that holds all of them instead.
KELVO_API bool standard_folder(folder, std::string& path, bool create = false);

/// A file that stands for another one.
struct shortcut {
    std::string target, description, arguments;
    std::string app_id, activator_id; ///< of a program that shows notifications
};

/// Whether the target is there is for the caller to ask.
KELVO_API bool load_shortcut(const char* path, shortcut&);
KELVO_API bool save_shortcut(const char* path, const shortcut&);

} // namespace platform
