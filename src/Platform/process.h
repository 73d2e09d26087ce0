#pragma once
// Other programs, the desktop that opens documents for us, and the memory of this process.

#include "Platform/errors.h"
#include "Platform/threads.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct start_options {
    /// The program, then its arguments; what has blanks stands in double quotes.
    std::string command_line;
    std::string folder;                   ///< where it works; empty: where we do
    std::optional<std::string> path;      ///< its "PATH", in which it is also looked for; ours stays as it is
    std::vector<std::string> variables{}; ///< more of its environment, such as "NAME=value"
    bool ends_with_thread = false;        ///< it is asked to end when the thread that starts it does
};

/// Starts a program that nobody waits for. It has no output. Returns its number, 0: failed.
KELVO_API int start(const start_options&);
/// Asks a program that start() has started to end, if it still runs.
KELVO_API void end_program(int number);

struct outcome {
    std::optional<int> code; ///< unknown when the host takes its children's results itself
    std::string output;      ///< of both of its output channels, the first `output_limit` bytes
};

/// Starts a program and waits for its end. After `ms` it runs on alone, and the reason is error_timeout.
KELVO_API bool run(const start_options&, unsigned ms, outcome&, size_t output_limit = SIZE_MAX);

/// Opens a URL, a document or a folder as the user's desktop does. Never through a shell.
KELVO_API bool open_with_desktop(const char* url_or_path);
/// The address of a file, with everything escaped that could mean something to whoever reads it.
KELVO_API std::string file_url(const std::string& path);
/// Opens the folder that holds the file, and selects it.
KELVO_API bool show_in_folder(const char* path);

/// What takes the place of the user's desktop; `select`: show_in_folder asked.
using desktop_opener = bool (*)(const char* url_or_path, bool select);
KELVO_API desktop_opener set_desktop_opener(desktop_opener); ///< null: the desktop. Returns the previous one

/// In bytes.
struct memory_figures {
    uint64_t physical_total = 0, physical_free = 0;
    uint64_t paging_total = 0, paging_free = 0; ///< with the physical memory
    uint64_t address_total = 0, address_free = 0;
};
KELVO_API memory_figures memory();

/// Memory that this user's processes share under a name, at first all zero. It goes when the last one unmaps
/// it. Null: refused, also when it is there with fewer pages than asked for.
KELVO_API void* map_shared(const char* name, size_t bytes, void*& handle);
KELVO_API void unmap_shared(void*& handle); ///< sets it to null

} // namespace platform
