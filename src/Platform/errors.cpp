/*
 * Keeps one failure number for each thread and translates errno values into the same numbering. A
 * service that fails hands its reason to fail or fail_with_errno, whose false it can return at
 * once; nothing here resets the number after a success.
 */
#include "Platform/errors.h"

#include <cerrno>

namespace platform {

static thread_local uint32_t t_last_error = error_none;

uint32_t last_error() { return t_last_error; }

void set_last_error(uint32_t number) { t_last_error = number; }

uint32_t from_errno(int number) {
    switch (number) {
    case ENOENT: return error_missing_file;
    case ENOTDIR: return error_missing_path;
    case EACCES:
    case EPERM:
    case EROFS: return error_denied;
    case EBADF: return error_bad_handle;
    case ENOMEM: return error_memory;
    case EAGAIN:
    case EBUSY:
    case ETXTBSY: return error_in_use;
    case EINVAL: return error_bad_argument;
    case ENOSPC:
    case EDQUOT: return error_disk_full;
    case ENOTEMPTY: return error_not_empty;
    case EEXIST: return error_exists;
    case ENOEXEC: return error_not_a_module;
    case ETIMEDOUT: return error_timeout;
    default: return error_general;
    }
}

bool fail(uint32_t number) {
    t_last_error = number ? number : error_general;
    return false;
}

// Call it right after the call that failed: a cleanup in between may overwrite errno.
bool fail_with_errno() { return fail(from_errno(errno)); }

} // namespace platform
