#pragma once

#include "Export.h"

#include <cstdint>

/// What the operating system does for us, in plain words: files, threads, modules, processes, settings, and
/// an in-process desktop. Each service answers with a bool, a pointer or a value; the reason of a failure is
/// here.
namespace platform {

/// The numbers that services set; `ConvertErrorWIN` knows some of them.
enum error_number : uint32_t {
    error_none = 0,
    error_missing_file = 2,
    error_missing_path = 3,
    error_denied = 5,
    error_bad_handle = 6,
    error_memory = 8,
    error_general = 31,
    error_in_use = 32,      ///< held by another opener
    error_file_exists = 80, ///< an exclusive create found the file
    error_bad_argument = 87,
    error_disk_full = 112,
    error_missing_module = 126,
    error_missing_symbol = 127,
    error_not_empty = 145,
    error_exists = 183,
    error_not_a_module = 193,
    error_bad_window = 1400,
    error_class_exists = 1410,
    error_no_class = 1411,
    error_timeout = 1460,
    error_missing_resource_data = 1812, ///< the module has no resources at all
    error_missing_resource_type = 1813,
    error_missing_resource = 1814,
};

/// The calling thread's number of its last failure. Services leave it alone when they succeed.
KELVO_API uint32_t last_error();
KELVO_API void set_last_error(uint32_t number);

/// The one translation of `errno` values. Never 0: a failure without a reason is still a failure.
KELVO_API uint32_t from_errno(int number);

/// Remembers the reason of a call that has just failed; false, so that a service can return it.
KELVO_API bool fail(uint32_t number);
KELVO_API bool fail_with_errno();

} // namespace platform
