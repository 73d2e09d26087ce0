#include "Files/FolderIterator.h"

#include <sstream>

namespace {

struct Folder : FM::KCStFolderIterator {
    using KCStFolderIterator::ReadItemOrderFromIstream;
};

} // namespace

/// A folder's settings file from anywhere: it ends with a list or a code.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::istringstream text(std::string(reinterpret_cast<const char*>(data), size));
    std::vector<KCFixedString<255>> names;
    if (Folder::ReadItemOrderFromIstream(text, names) != 0 && !names.empty()) std::abort();
    return 0;
}
