#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"

#include <cstdint>
#include <string>

struct zip;

namespace kvKelvoV13_1_0_186 {

namespace Utils {
class KCStMemObj;
}

/// Zip archives, for reading only. An archive that doesn't open leaves an invalid object whose code is
/// libzip's own positive number. A leaf name is an entry's name without its folders: it means the first such
/// entry.
namespace FM {

class KCStPath;

/// Reads whole entries. What fails, is damaged or is empty gives eFMReadFailed and leaves the target as it
/// was.
class KELVO_API KCStFileReadFromZip : public KUValidatable {
public:
    explicit KCStFileReadFromZip(const KCStPath& archive);
    KCStFileReadFromZip(const KCStFileReadFromZip&) = delete;
    KCStFileReadFromZip& operator=(const KCStFileReadFromZip&) = delete;
    ~KCStFileReadFromZip() override;

    /// By leaf name; eGenericErr when there is none.
    int GetEntrySize(const KCFixedString<255>& name, uint64_t& compressedSize, uint64_t& size) const;
    /// By full name. Appends.
    int ReadToStdString(const KCFixedString<255>& name, std::string& text) const;
    /// By leaf name. Replaces.
    int ReadToKCStMemObj(const KCFixedString<255>& name, Utils::KCStMemObj& block) const;

protected:
    bool IsValidSelf() const override;

private:
    zip* m_Archive;
};

/// Hands out the leaf names of an archive's entries, in its order and without the folders.
class KELVO_API KCStZipFileIterator : public KUValidatable {
public:
    explicit KCStZipFileIterator(const KCStPath& archive);
    KCStZipFileIterator(const KCStZipFileIterator&) = delete;
    KCStZipFileIterator& operator=(const KCStZipFileIterator&) = delete;
    ~KCStZipFileIterator() override;

    /// False when there is no more.
    bool GetNextItemFromZip(KCFixedString<255>& leaf);

protected:
    bool IsValidSelf() const override;

private:
    zip* m_Archive;
    int m_Next = 0;
    int m_Count = -1;
};

/// By leaf name.
KELVO_API bool DoesZipEntryExist(const KCStPath& archive, const KCFixedString<255>& name);

} // namespace FM
} // namespace kvKelvoV13_1_0_186
