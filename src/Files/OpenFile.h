#pragma once

#include "Export.h"

#include <cstdint>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

namespace Utils {
class KCStMemObj;
}

struct KTPathType;

/// An open file as the system hands it out. The classes in "Files/File.h" close it by themselves.
struct KTOpenFileType;

enum KEPermitions : int {
    eFileRead,      ///< others may read too
    eFileWrite,     ///< starts at the end of the file; nobody else may open it
    eFileReadWrite, ///< starts at the beginning; nobody else may open it
};

enum KECreateFlags : int {
    eFileOpenOrCreate,
    eFileCreateNew,    ///< fails when the file exists
    eFileCreateAlways, ///< empties a file that exists
};

enum KEPositionMode : int {
    eFileFromStart,
    eFileFromCursor,
    eFileFromEnd,
};

namespace FM {

/// What a failed open leaves: all bits set. Operations on it return eFMIllegalOpenFileRef.
KELVO_API KTOpenFileType* GetInvalidOpenFileRef();
KELVO_API bool IsValidOpenFileRef(KTOpenFileType* const file);

/// Never creates.
KELVO_API int OpenFile(KTPathType* const path, KEPermitions permissions, KTOpenFileType*& file);
/// Makes missing folders too. `mode` holds the permission bits of a new file.
KELVO_API int CreateAFile(KTPathType* const path, KECreateFlags flags, KEPermitions permissions,
                          KTOpenFileType*& file, unsigned short mode);
KELVO_API int CloseFile(KTOpenFileType*& file);

/// `done` is less than `count` only at the end of the file.
KELVO_API int ReadFromFile(KTOpenFileType* const file, const void* buffer, uint64_t count, uint64_t& done);
KELVO_API int WriteToFile(KTOpenFileType* const file, const void* data, uint64_t count, uint64_t& done);
KELVO_API int GetFileCursor(KTOpenFileType* const file, int32_t& position);
KELVO_API int SetFileCursor(KTOpenFileType* const file, int32_t offset, KEPositionMode mode);
/// Leaves the cursor at the new end.
KELVO_API int SetFileSize(KTOpenFileType* const file, uint64_t size);
KELVO_API int GetFileSizeFromOpenFileRef(KTOpenFileType* const file, uint64_t& size);
KELVO_API int FlushFileBuffers(KTOpenFileType* const file);

/// From its start, whatever the cursor; an empty file gives eMemNewFailed.
KELVO_API int ReadTheWholeFile(KTOpenFileType* const file, Utils::KCStMemObj& block);

/// Fills the block from the cursor on, with zeros behind the end of the file.
KELVO_API int ReadIntoBlock(KTOpenFileType* const file, Utils::KCStMemObj& block);

/// Writes a file as a whole, with all missing folders. The bytes go to a new file that takes the place of the
/// old one after the last of them, so a failure leaves the old file as it was.
KELVO_API int ReplaceFile(KTPathType* const path, std::string_view content);

/// Creates a file of a new name in the folder and opens it for reading and writing. Nobody deletes it here.
KELVO_API int CreateTempFile(KTPathType* const folder, KTOpenFileType*& file, KTPathType*& path);
/// The same in the user's temporary folder.
KELVO_API int CreateTempFile(KTOpenFileType*& file, KTPathType*& path);

} // namespace FM
} // namespace kvKelvoV13_1_0_186
