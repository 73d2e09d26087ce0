#include "Files/File.h"

#include "Core/MemObj.h"
#include "Files/PathRef.h"
#include "Platform/files.h"

#include <new>

namespace kvKelvoV13_1_0_186::FM {

KCStFile::KCStFile() : KUValidatable(eNoErr), m_File(GetInvalidOpenFileRef()) {}

KCStFile::KCStFile(const KCStPath& path, KEPermitions permissions) : KCStFile() {
    m_PathText = path.GetPathString();
    SetError(OpenFile(path.GetPathRef(), permissions, m_File));
}

KCStFile::~KCStFile() {
    if (IsValidOpenFileRef(m_File)) SetError(CloseFile(m_File));
}

bool KCStFile::IsValidSelf() const { return IsValidOpenFileRef(m_File); }

int KCStFile::Keep(int code) const {
    SetError(code);
    return code;
}

uint64_t KCStFile::GetFileSize() const {
    uint64_t size;
    Keep(GetFileSizeFromOpenFileRef(m_File, size));
    return size;
}

int32_t KCStFile::GetCursor() const {
    int32_t position;
    Keep(GetFileCursor(m_File, position));
    return position;
}

void KCStFile::SetCursor(int32_t offset, KEPositionMode mode) const {
    Keep(SetFileCursor(m_File, offset, mode));
}

int KCStFile::FlushBuffers() const {
    return Keep(IsValidOpenFileRef(m_File) ? FlushFileBuffers(m_File) : eFMIllegalOpenFileRef);
}

int KCStFile::base_Read(const void* buffer, uint64_t count, uint64_t& done) const {
    return Keep(ReadFromFile(m_File, buffer, count, done));
}

int KCStFile::base_ReadToKCStMemObj(Utils::KCStMemObj& block) const {
    const uint64_t size = GetFileSize();
    if (block.ResizePtr(size) != eNoErr) return Keep(eMemNewFailed);
    if (!IsValid()) return GetError();
    return Keep(size != 0 ? ReadIntoBlock(m_File, block) : eNoErr);
}

int KCStFile::base_Write(const void* data, uint64_t count, uint64_t& done) const {
    return Keep(WriteToFile(m_File, data, count, done));
}

int KCStFile::base_WriteFromString(const std::string& text) const {
    uint64_t done;
    return base_Write(text.data(), text.size(), done);
}

int KCStFile::base_WriteFromString(const KCFixedStringBase& text) const {
    uint64_t done;
    return base_Write(text.data(), text.size(), done);
}

int KCStFile::base_WriteFromString(const char* text) const {
    uint64_t done;
    return text ? base_Write(text, std::strlen(text), done) : GetError();
}

int KCStFile::base_WriteFromKCStMemObj(const Utils::KCStMemObj& block) const {
    uint64_t done;
    return base_Write(block.GetPtr(), block.GetPtrSize(), done);
}

int KCStFile::base_SetFileSize(uint64_t size) const { return Keep(FM::SetFileSize(m_File, size)); }

KCStFileRead::KCStFileRead(const KCStPath& path) : KCStFile(path, eFileRead) {}

int KCStFileRead::ReadToStdString(std::string& text) const {
    const uint64_t size = GetFileSize();
    if (!IsValid()) return GetError();
    const size_t old = text.size();
    if (size > text.max_size() - old) return Keep(eMemNewFailed);
    try {
        text.resize(old + size);
    } catch (const std::bad_alloc&) {
        return Keep(eMemNewFailed);
    }
    uint64_t done;
    return Read(text.data() + old, size, done);
}

KCStFileWrite::KCStFileWrite(const KCStPath& path) : KCStFile(path, eFileWrite) {}

KCStFileCreate::KCStFileCreate(const KCStPath& path, KECreateFlags flags, KEPermitions permissions,
                               unsigned short mode) {
    m_PathText = path.GetPathString();
    SetError(CreateAFile(path.GetPathRef(), flags, permissions, m_File, mode));
}

KCStTempFile::KCStTempFile() : KCStTempFile(KCStPath(eUserDomain, eTemporaryFolder)) {}

KCStTempFile::KCStTempFile(const KCStPath& folder) {
    KTPathType* path = nullptr;
    SetError(folder.GetPathRef() ? CreateTempFile(folder.GetPathRef(), m_File, path) : folder.GetError());
    if (path) m_Path.TakeOver(path);
    m_PathText = m_Path.GetPathString();
}

int ReadFileToKCStMemObj(const KCStPath& path, Utils::KCStMemObj& block) {
    const KCStFileRead file(path);
    return file.IsValid() ? file.ReadToKCStMemObj(block) : file.GetError();
}

int WriteFileFromKCStMemObj(const KCStPath& path, const Utils::KCStMemObj& block) {
    return ReplaceFile(path, {static_cast<const char*>(block.GetPtr()), block.GetPtrSize()});
}

int ReplaceFile(const KCStPath& path, std::string_view content) {
    return ReplaceFile(path.GetPathRef(), content);
}

int64_t GetExactWriteTime(const KCStPath& path) {
    return platform::write_time(GetStoredPath(path.GetPathRef()));
}

int WriteCacheFile(const KCStPath& path, std::string_view content, int64_t sourceTime) {
    if (const int error = CreateFolder(KCStPath(path, ".."))) return error;
    const bool isWritten = platform::write_file(GetStoredPath(path.GetPathRef()), content, false, sourceTime);
    return isWritten ? eNoErr : LastSystemError();
}

int CreateFolder(const KCStPath& folder) { return CreateFolder(folder.GetPathRef()); }

int DeleteFileSystemObject(const KCStPath& path) { return DeleteFileSystemObject(path.GetPathRef()); }

int DeleteFileSystemObjectRecursively(const KCStPath& path) {
    return DeleteFileSystemObjectRecursively(path.GetPathRef());
}

int DuplicateFile(const KCStPath& source, const KCStPath& target, KECreateFlags flags) {
    return DuplicateFile(source.GetPathRef(), target.GetPathRef(), flags);
}

int MoveFileSystemObject(const KCStPath& source, const KCStPath& target) {
    return MoveFileSystemObject(source.GetPathRef(), target.GetPathRef());
}

} // namespace kvKelvoV13_1_0_186::FM
