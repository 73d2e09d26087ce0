#pragma once
// Modules (ELF files under any name) and the resources that travel in them: images, dialog templates,
// cursors, version texts, each under a type and a name. Resources are read from the file; nothing of it runs
// for that.

#include "Platform/errors.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// A module of this process, under the same handle for every library in it, or one that was opened for its
/// resources alone.
struct module;

/// Once more for each call on the same file. Libraries it needs are also looked for beside it, and then in
/// the extra folder.
KELVO_API module* load_module(const char* path, bool data_only = false);
/// Gives one use back, whoever in the process took it.
KELVO_API void unload_module(module*);
/// For the rest of the process, whoever unloads it.
KELVO_API void keep_module(module*);
/// What the module itself exports, not what it needs; null: nothing of that name.
KELVO_API void* symbol(module*, const char* name);

/// Whose code or data is at the address. Counts no use, and needs no unload_module.
KELVO_API module* module_of(const void* address);
KELVO_API module* program(); ///< the process's executable
KELVO_API std::string module_path(module*);
/// Our uses through load_module; 1 for a module that others keep, 0 for one that is gone.
KELVO_API int use_count(module*);
/// Exported by the executable itself, else null.
KELVO_API void* program_symbol(const char* name);

/// For the whole process; null: none. The folder must be there when a module needs it.
KELVO_API void set_extra_module_folder(const char* path);

/// Types and names of resources are numbers below 65536 or texts; the case of letters doesn't matter.
struct resource_name {
    std::string_view text; ///< empty: a number
    uint16_t number = 0;

    resource_name(int n) : number(uint16_t(n)) {}
    resource_name(std::string_view t) : text(t) {}
    resource_name(const char* t) : text(t) {}
};

/// Types of resources that the platform itself reads.
enum resource_type : uint16_t { resource_cursor = 1, resource_dialog = 5, resource_version = 16 };

/// The bytes stay until the module is unloaded. Missing: error_missing_resource_type or
/// error_missing_resource; a module without any resources: error_missing_resource_data.
KELVO_API bool find_resource(module*, resource_name type, resource_name name, std::span<const uint8_t>&);
/// Texts first, then numbers, each in ascending order.
KELVO_API bool resource_types(module*, std::vector<resource_name>&);
KELVO_API bool resource_names(module*, resource_name type, std::vector<resource_name>&);

/// A text of a file's version resource: "FileVersion", "PrivateBuild". Empty texts count as missing.
KELVO_API bool version_text(const char* path, const char* field, std::string&);

} // namespace platform
