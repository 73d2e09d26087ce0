#include "Files/FileSystemError.h"

#include "Core/Errors.h"

#include <cerrno>

namespace kvKelvoV13_1_0_186::FM {

int FileSystemError(int number) {
    switch (number) {
    case EACCES:
    case EPERM:
    case EROFS: return eFMPermissionErr;
    case ENOENT:
    case ENOTDIR: return eFMFileNotFound;
    case EIO: return eFMIOError;
    case EBUSY:
    case ETXTBSY: return eFMBusyErr;
    case EEXIST: return eFMFileAllreadyExists;
    case ENOTEMPTY: return eFMFileNotEmpty;
    case EISDIR: return eFMIsAFolder;
    case ENOSPC:
    case EDQUOT: return eFMDiskFull;
    case ENOMEM: return eMemOutOfMemory;
    default: return eGenericErr;
    }
}

} // namespace kvKelvoV13_1_0_186::FM
