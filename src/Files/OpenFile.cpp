#include "Files/OpenFile.h"

#include "Core/Errors.h"
#include "Core/MemObj.h"
#include "Files/PathRef.h"
#include "Files/SystemFolders.h"
#include "Platform/files.h"

#include <cstring>
#include <string>

namespace kvKelvoV13_1_0_186::FM {
namespace {

platform::file* Native(KTOpenFileType* const file) { return reinterpret_cast<platform::file*>(file); }

int Result(bool succeeded) { return succeeded ? eNoErr : LastSystemError(); }

platform::file_access Access(KEPermitions permissions) {
    switch (permissions) {
    case eFileRead: return platform::file_access::read;
    case eFileWrite: return platform::file_access::write;
    case eFileReadWrite: return platform::file_access::read_write;
    default: return platform::file_access::none;
    }
}

int Open(KTPathType* const path, platform::file_creation creation, KEPermitions permissions, unsigned mode,
         KTOpenFileType*& file) {
    platform::file* opened = platform::open_file(GetStoredPath(path), Access(permissions), creation, mode);
    file = reinterpret_cast<KTOpenFileType*>(opened);
    if (!IsValidOpenFileRef(file)) return Result(false);
    if (permissions == eFileWrite) platform::seek(opened, 0, platform::file_origin::end);
    return eNoErr;
}

int CreateParent(KTPathType* const path) {
    KTPathType* parent = nullptr;
    CreatePathRef(path, "..", parent);
    const int error = CreateFolder(parent);
    DisposePathRef(parent);
    return error;
}

} // namespace

KTOpenFileType* GetInvalidOpenFileRef() {
    return reinterpret_cast<KTOpenFileType*>(platform::invalid_file());
}

bool IsValidOpenFileRef(KTOpenFileType* const file) { return file != GetInvalidOpenFileRef(); }

int OpenFile(KTPathType* const path, KEPermitions permissions, KTOpenFileType*& file) {
    file = GetInvalidOpenFileRef();
    if (!path) return eMemNullPointer;
    return Open(path, platform::file_creation::existing, permissions, 0, file);
}

int CreateAFile(KTPathType* const path, KECreateFlags flags, KEPermitions permissions, KTOpenFileType*& file,
                unsigned short mode) {
    file = GetInvalidOpenFileRef();
    if (!path) return eMemNullPointer;
    if (const int error = CreateParent(path)) return error;
    switch (flags) {
    case eFileOpenOrCreate:
        return Open(path, platform::file_creation::open_or_create, permissions, mode, file);
    case eFileCreateNew: return Open(path, platform::file_creation::create_new, permissions, mode, file);
    case eFileCreateAlways: return Open(path, platform::file_creation::replace, permissions, mode, file);
    default: return eGenericErr;
    }
}

int CloseFile(KTOpenFileType*& file) {
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    platform::close(Native(file));
    file = GetInvalidOpenFileRef();
    return eNoErr;
}

int ReadFromFile(KTOpenFileType* const file, const void* buffer, uint64_t count, uint64_t& done) {
    done = 0;
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    return Result(platform::read(Native(file), const_cast<void*>(buffer), count, done));
}

int WriteToFile(KTOpenFileType* const file, const void* data, uint64_t count, uint64_t& done) {
    done = 0;
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    return Result(platform::write(Native(file), data, count, done));
}

int GetFileCursor(KTOpenFileType* const file, int32_t& position) {
    position = 0;
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    int64_t found;
    if (!platform::seek(Native(file), 0, platform::file_origin::cursor, &found)) return Result(false);
    if (found > INT32_MAX) return eFMFileSizeTooBig;
    position = static_cast<int32_t>(found);
    return eNoErr;
}

int SetFileCursor(KTOpenFileType* const file, int32_t offset, KEPositionMode mode) {
    if (mode < eFileFromStart || mode > eFileFromEnd) return eFMWrongParameters;
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    constexpr platform::file_origin origins[] = {platform::file_origin::start, platform::file_origin::cursor,
                                                 platform::file_origin::end};
    return Result(platform::seek(Native(file), offset, origins[mode]));
}

int SetFileSize(KTOpenFileType* const file, uint64_t size) {
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    return Result(platform::resize(Native(file), size));
}

int GetFileSizeFromOpenFileRef(KTOpenFileType* const file, uint64_t& size) {
    size = 0;
    if (!IsValidOpenFileRef(file)) return eFMIllegalOpenFileRef;
    return Result(platform::size(Native(file), size));
}

int FlushFileBuffers(KTOpenFileType* const file) { return Result(platform::flush(Native(file))); }

int ReadTheWholeFile(KTOpenFileType* const file, Utils::KCStMemObj& block) {
    uint64_t size;
    if (const int error = GetFileSizeFromOpenFileRef(file, size)) return error;
    if (block.ResizePtr(size) != eNoErr || block.Empty()) return eMemNewFailed;
    if (const int error = SetFileCursor(file, 0, eFileFromStart)) return error;
    return ReadIntoBlock(file, block);
}

int ReadIntoBlock(KTOpenFileType* const file, Utils::KCStMemObj& block) {
    uint64_t done;
    const int error = ReadFromFile(file, block.GetPtr(), block.GetPtrSize(), done);
    if (!block.Empty()) std::memset(static_cast<char*>(block.GetPtr()) + done, 0, block.GetPtrSize() - done);
    return error;
}

int ReplaceFile(KTPathType* const path, std::string_view content) {
    if (!path) return eMemNullPointer;
    if (const int error = CreateParent(path)) return error;
    return Result(platform::write_file(GetStoredPath(path), content, true));
}

int CreateTempFile(KTPathType* const folder, KTOpenFileType*& file, KTPathType*& path) {
    file = GetInvalidOpenFileRef();
    path = nullptr;
    if (const int error = CreateFolder(folder)) return error;
    std::string name;
    file = reinterpret_cast<KTOpenFileType*>(platform::temporary_file(GetStoredPath(folder), "KS", name));
    if (!IsValidOpenFileRef(file)) return Result(false);
    return CreatePathRef(folder, name.c_str() + name.rfind('/'), path);
}

int CreateTempFile(KTOpenFileType*& file, KTPathType*& path) {
    file = GetInvalidOpenFileRef();
    path = nullptr;
    KTPathType* folder;
    if (const int error = CreateSystemFolderPathRef(eUserDomain, eTemporaryFolder, folder)) return error;
    const int result = CreateTempFile(folder, file, path);
    DisposePathRef(folder);
    return result;
}

} // namespace kvKelvoV13_1_0_186::FM
