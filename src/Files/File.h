#pragma once

#include "Files/OpenFile.h"
#include "Files/Path.h"

#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186::FM {

/// An open file that lives as long as its object. `IsValid()` says whether it is open and the last operation
/// worked; every operation returns its code and keeps it. Operations on a file that isn't open return
/// eFMIllegalOpenFileRef.
class KELVO_API KCStFile : public KUValidatable {
public:
    /// Opens an existing file.
    KCStFile(const KCStPath& path, KEPermitions permissions);
    KCStFile(const KCStFile&) = delete;
    KCStFile& operator=(const KCStFile&) = delete;
    ~KCStFile() override;

    uint64_t GetFileSize() const;
    int32_t GetCursor() const;
    void SetCursor(int32_t offset, KEPositionMode mode) const;
    int FlushBuffers() const;
    KTOpenFileType* GetFileRef() const { return m_File; }

protected:
    KCStFile();
    bool IsValidSelf() const override;
    /// Stores the code of an operation and returns it.
    int Keep(int code) const;

    int base_Read(const void* buffer, uint64_t count, uint64_t& done) const;
    int base_ReadToKCStMemObj(Utils::KCStMemObj& block) const;
    int base_Write(const void* data, uint64_t count, uint64_t& done) const;
    int base_WriteFromString(const std::string& text) const;
    int base_WriteFromString(const KCFixedStringBase& text) const;
    int base_WriteFromString(const char* text) const;
    int base_WriteFromKCStMemObj(const Utils::KCStMemObj& block) const;
    int base_SetFileSize(uint64_t size) const;

    KTOpenFileType* m_File;
    KCFixedString<1023> m_PathText;
};

/// Reads an existing file.
class KELVO_API KCStFileRead : public KCStFile {
public:
    explicit KCStFileRead(const KCStPath& path);

    /// `done` is less than `count` only at the end of the file.
    int Read(const void* buffer, uint64_t count, uint64_t& done) const {
        return base_Read(buffer, count, done);
    }
    /// Appends as many bytes as the file has, read from the cursor on.
    int ReadToStdString(std::string& text) const;
    /// Gives the block the file's size and reads from the cursor on.
    int ReadToKCStMemObj(Utils::KCStMemObj& block) const { return base_ReadToKCStMemObj(block); }
};

/// Appends to an existing file; never creates one.
class KELVO_API KCStFileWrite : public KCStFile {
public:
    explicit KCStFileWrite(const KCStPath& path);

    int Write(const void* data, uint64_t count, uint64_t& done) const {
        return base_Write(data, count, done);
    }
    int WriteFromString(const std::string& text) const { return base_WriteFromString(text); }
    int WriteFromString(const KCFixedStringBase& text) const { return base_WriteFromString(text); }
    int WriteFromString(const char* text) const { return base_WriteFromString(text); }
    int WriteFromKCStMemObj(const Utils::KCStMemObj& block) const { return base_WriteFromKCStMemObj(block); }
    int SetFileSize(uint64_t size) const { return base_SetFileSize(size); }
};

/// Creates or opens a file, with all missing folders. An existing file is changed in place, piece by piece;
/// to replace one as a whole, take `ReplaceFile`.
class KELVO_API KCStFileCreate : public KCStFile {
public:
    KCStFileCreate(const KCStPath& path, KECreateFlags flags, KEPermitions permissions, unsigned short mode);

    int Read(const void* buffer, uint64_t count, uint64_t& done) const {
        return base_Read(buffer, count, done);
    }
    int ReadToKCStMemObj(Utils::KCStMemObj& block) const { return base_ReadToKCStMemObj(block); }
    int Write(const void* data, uint64_t count, uint64_t& done) const {
        return base_Write(data, count, done);
    }
    int WriteFromString(const std::string& text) const { return base_WriteFromString(text); }
    int WriteFromString(const KCFixedStringBase& text) const { return base_WriteFromString(text); }
    int WriteFromString(const char* text) const { return base_WriteFromString(text); }
    int WriteFromKCStMemObj(const Utils::KCStMemObj& block) const { return base_WriteFromKCStMemObj(block); }
    int SetFileSize(uint64_t size) const { return base_SetFileSize(size); }
};

/// A new file of its own name, open for reading and writing. It stays on disk when the object goes.
class KELVO_API KCStTempFile : public KCStFile {
public:
    /// In the user's temporary folder.
    KCStTempFile();
    explicit KCStTempFile(const KCStPath& folder);

    int Write(const void* data, uint64_t count, uint64_t& done) const {
        return base_Write(data, count, done);
    }
    int WriteFromKCStMemObj(const Utils::KCStMemObj& block) const { return base_WriteFromKCStMemObj(block); }
    const KCStPath& GetPath() const { return m_Path; }

private:
    KCStPath m_Path;
};

KELVO_API int ReadFileToKCStMemObj(const KCStPath& path, Utils::KCStMemObj& block);
/// Both write a file as a whole, with all missing folders; a failure leaves the old file as it was.
KELVO_API int ReplaceFile(const KCStPath& path, std::string_view content);
KELVO_API int WriteFileFromKCStMemObj(const KCStPath& path, const Utils::KCStMemObj& block);

/// In nanoseconds since 1970; 0 for a missing file.
KELVO_API int64_t GetExactWriteTime(const KCStPath& path);
/// Replaces a file that holds what was made of another one, whoever reads it. It gets the time that its
/// source had, and belongs to the source as long as both times are equal.
KELVO_API int WriteCacheFile(const KCStPath& path, std::string_view content, int64_t sourceTime);

/// Makes all missing ancestors too.
KELVO_API int CreateFolder(const KCStPath& folder);
/// A file or an empty folder.
KELVO_API int DeleteFileSystemObject(const KCStPath& path);
KELVO_API int DeleteFileSystemObjectRecursively(const KCStPath& path);
/// Into `target`, or under the source's name when `target` is a folder.
KELVO_API int DuplicateFile(const KCStPath& source, const KCStPath& target, KECreateFlags flags);
KELVO_API int MoveFileSystemObject(const KCStPath& source, const KCStPath& target);

} // namespace kvKelvoV13_1_0_186::FM
