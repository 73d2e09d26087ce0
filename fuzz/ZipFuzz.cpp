/*
 * Puts the input into an in-memory file opened through its descriptor's path, reads each listed
 * entry as a block and as a string, and aborts if a result contradicts the entry's declared size
 * or error code.
 */
#include "Core/MemObj.h"
#include "Files/Path.h"
#include "Files/Zip.h"

#include <cstdint>
#include <cstdlib>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

/// An archive from anywhere: whatever it holds, an entry arrives whole or not at all.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int file = memfd_create("archive", MFD_CLOEXEC);
    static const FM::KCStPath path(("/proc/self/fd/" + std::to_string(file)).c_str());
    // All runs share the file, so without truncation a short input would keep a longer one's tail.
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != static_cast<ssize_t>(size)) return 0;

    const FM::KCStFileReadFromZip archive(path);
    FM::KCStZipFileIterator names(path);
    for (KCFixedString<255> name; names.GetNextItemFromZip(name);) {
        uint64_t compressed, declared;
        Utils::KCStMemObj block;
        std::string text;
        const int found = archive.GetEntrySize(name, compressed, declared);
        if (archive.ReadToKCStMemObj(name, block) == 0 && (found != 0 || block.GetPtrSize() != declared))
            abort();
        if (archive.ReadToStdString(name, text) != 0 && !text.empty()) abort();
    }
    return 0;
}
