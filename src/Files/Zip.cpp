/*
 * Reads zip archives through libzip and copies entries into a string or a memory block. The
 * reader, the iterator and DoesZipEntryExist open archives with the same helper, and each closes
 * its own handle. Both read methods share ReadEntry and differ in how they look the entry up and
 * in the callback that supplies the memory.
 */
#include "Files/Zip.h"

#include "Core/MemObj.h"
#include "Files/Path.h"
#include "Files/PathRef.h"
#include "Platform/files.h"

#include <zip.h>

#include <algorithm>
#include <memory>
#include <new>
#include <string_view>

namespace kvKelvoV13_1_0_186::FM {
namespace {

zip_t* Open(const KCStPath& archive, int& error) {
    const char* const file = GetStoredPath(archive.GetPathRef());
    // Set beforehand because zip_open writes the code only when it fails.
    error = eNoErr;
    if (platform::has_content(file) || platform::last_error() != platform::error_denied)
        return zip_open(file, 0, &error);
    error = ZIP_ER_OPNOTSUPP; // a folder, a pipe or a device
    return nullptr;
}

/// Reads a whole entry into memory that grows as the data comes: the size that an archive declares may be a
/// lie. `resize` makes room for so many bytes and returns where they start, or null.
template <typename Resize> int ReadEntry(zip_t* archive, int64_t index, Resize resize) {
    constexpr uint64_t firstPiece = 1 << 20;
    zip_stat_t entry;
    // A negative index is what zip_name_locate returns for an unknown name, so callers pass its
    // result on unchecked.
    if (index < 0 || zip_stat_index(archive, index, 0, &entry) != 0 || !(entry.valid & ZIP_STAT_SIZE))
        return eFMReadFailed;
    const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> file(zip_fopen_index(archive, index, 0),
                                                                 zip_fclose);
    if (!file || entry.size == 0) return eFMReadFailed;

    uint64_t room = 0;
    char* start = nullptr;
    for (uint64_t done = 0; done < entry.size;) {
        if (done == room) {
            // Doubles up to the declared size: an entry of 5 MiB gets 1, 2, 4 and then 5 MiB. The
            // start is taken anew each time, as growing may move the memory.
            room = std::min<uint64_t>(entry.size, std::max(firstPiece, 2 * room));
            start = resize(room);
            if (!start) return eFMReadFailed;
        }
        const int64_t read = zip_fread(file.get(), start + done, room - done);
        // Zero counts as a failure too: the data ended before the declared size.
        if (read <= 0) return eFMReadFailed;
        done += static_cast<uint64_t>(read);
    }
    // The check sum is compared when the end is read.
    char beyond;
    // A byte that can still be read here means that the entry is longer than declared.
    return zip_fread(file.get(), &beyond, 1) == 0 ? eNoErr : eFMReadFailed;
}

} // namespace

KCStFileReadFromZip::KCStFileReadFromZip(const KCStPath& archive) : KUValidatable(eNoErr) {
    int error;
    m_Archive = Open(archive, error);
    SetError(error);
}

KCStFileReadFromZip::~KCStFileReadFromZip() {
    // Nothing was changed, so the archive is closed without writing.
    if (m_Archive) zip_discard(m_Archive);
}

bool KCStFileReadFromZip::IsValidSelf() const { return m_Archive; }

int KCStFileReadFromZip::GetEntrySize(const KCFixedString<255>& name, uint64_t& compressedSize,
                                      uint64_t& size) const {
    if (!IsValid()) return GetError();
    zip_stat_t entry;
    if (zip_stat(m_Archive, name.c_str(), ZIP_FL_NODIR, &entry) != 0) return eGenericErr;
    compressedSize = entry.comp_size;
    size = entry.size;
    return eNoErr;
}

int KCStFileReadFromZip::ReadToStdString(const KCFixedString<255>& name, std::string& text) const {
    if (!m_Archive) return eFMReadFailed;
    const size_t old = text.size();
    const int result =
        ReadEntry(m_Archive, zip_name_locate(m_Archive, name.c_str(), 0), [&](uint64_t size) -> char* {
            // Compared by subtraction because old + size could wrap around. A size beyond max_size
            // would make resize throw length_error, which the handler below doesn't catch.
            if (size > text.max_size() - old) return nullptr;
            try {
                text.resize(old + size);
            } catch (const std::bad_alloc&) {
                return nullptr;
            }
            return text.data() + old;
        });
    // Cuts off what a failed read has appended so far.
    if (result != eNoErr) text.resize(old);
    return result;
}

int KCStFileReadFromZip::ReadToKCStMemObj(const KCFixedString<255>& name, Utils::KCStMemObj& block) const {
    if (!m_Archive) return eFMReadFailed;
    // Collects the data apart from the target, which is replaced only after the whole entry has
    // been read.
    Utils::KCStMemObj content;
    const int result = ReadEntry(m_Archive, zip_name_locate(m_Archive, name.c_str(), ZIP_FL_NODIR),
                                 [&](uint64_t size) -> char* {
                                     if (content.ResizePtr(size) != eNoErr) return nullptr;
                                     return static_cast<char*>(content.GetPtr());
                                 });
    if (result == eNoErr) block.TakeOver(content);
    return result;
}

KCStZipFileIterator::KCStZipFileIterator(const KCStPath& archive) : KUValidatable(eNoErr) {
    int error;
    m_Archive = Open(archive, error);
    SetError(error);
    // Without an archive the count stays at -1, so GetNextItemFromZip returns false at once.
    if (m_Archive)
        m_Count = static_cast<int>(std::min<int64_t>(zip_get_num_entries(m_Archive, 0), INT32_MAX));
}

KCStZipFileIterator::~KCStZipFileIterator() {
    if (m_Archive) zip_discard(m_Archive);
}

bool KCStZipFileIterator::IsValidSelf() const { return m_Archive; }

bool KCStZipFileIterator::GetNextItemFromZip(KCFixedString<255>& leaf) {
    while (m_Next < m_Count) {
        const char* name = zip_get_name(m_Archive, m_Next++, 0);
        std::string_view text(name ? name : "");
        text = text.substr(0, leaf.capacity());
        // For "a/b.txt" rfind gives 1 and two characters go, which leaves "b.txt". Without a slash
        // it gives npos, and npos + 1 is 0, so the name stays whole. A folder entry such as "a/"
        // becomes empty and is skipped.
        text.remove_prefix(text.rfind('/') + 1);
        if (text.empty()) continue;
        leaf.assign(text.data(), text.size());
        return true;
    }
    return false;
}

bool DoesZipEntryExist(const KCStPath& archive, const KCFixedString<255>& name) {
    int error;
    zip_t* opened = Open(archive, error);
    // An archive that doesn't open counts as one without the entry.
    if (!opened) return false;
    const bool found = zip_name_locate(opened, name.c_str(), ZIP_FL_NODIR) >= 0;
    zip_discard(opened);
    return found;
}

} // namespace kvKelvoV13_1_0_186::FM
