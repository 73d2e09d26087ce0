#include "Files/FolderIterator.h"
#include "Scanner/ScanViewSpec.h"

#include <sstream>

namespace {

struct Folder : FM::KCStFolderIterator {
    using KCStFolderIterator::ReadItemOrderFromIstream;
};

} // namespace

/// A folder's settings file or scan view from anywhere: it ends with a list or a failure.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::istringstream text(std::string(reinterpret_cast<const char*>(data), size));
    std::vector<KCFixedString<255>> names;
    if (Folder::ReadItemOrderFromIstream(text, names) != 0 && !names.empty()) std::abort();

    text.clear();
    text.seekg(0);
    KSC::KCScanViewSpec view;
    view.ReadScanViewSpecFromIstream(text);
    if (view.HasFailed() && !view.GetFolders().empty()) std::abort();
    return 0;
}
