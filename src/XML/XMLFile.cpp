/*
 * Reads and writes whole documents through `CXMLTreeBuilder`, either with the tree that
 * `KCXMLFile` keeps beside its path or with a temporary root for a single record. The class also
 * stores each result as its error code; the two functions only return it.
 */
#include "XML/XMLFile.h"

#include "XML/TreeBuilder.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

KCXMLFile::KCXMLFile() : KUValidatable(eNoErr) {}

KCXMLFile::KCXMLFile(const FM::KCStPath& path)
    : KUValidatable(eNoErr), m_Path(path), m_Root(path.GetBase().c_str()) {}

KCXMLFile::~KCXMLFile() = default;

int KCXMLFile::Read() {
    int result = eFMFileNotFound;
    if (!m_Path.IsValid()) {
        result = m_Path.GetError();
    } else if (m_Path.IsFile()) {
        // Cleared only once the file is known to exist, so a missing one leaves the old tree.
        m_Root.Clear();
        result = XML::CXMLTreeBuilder(m_Root).BuildFromFile(m_Path);
    }
    SetError(result);
    return result;
}

int KCXMLFile::Write() {
    const int result =
        m_Path.IsValid() ? XML::CXMLTreeBuilder(m_Root).WriteToDataFork(m_Path) : m_Path.GetError();
    SetError(result);
    return result;
}

namespace XML {

int ReadKCXMLableFromFile(const FM::KCStPath& path, KCXMLable& record) {
    CXMLElement root("Untitled");
    const int result = CXMLTreeBuilder(root).BuildFromFile(path);
    // Asked before the record gets the root, which it may change.
    const bool isComplete = root.IsValid();
    record.ReadFromXML(&root);
    return result == eNoErr && !isComplete ? eXMLElementIncomplete : result;
}

int WriteKCXMLableToFile(const FM::KCStPath& path, const KCXMLable& record, const char* rootName) {
    CXMLElement root(rootName);
    record.WriteToXML(&root);
    return CXMLTreeBuilder(root).WriteToDataFork(path);
}

} // namespace XML
} // namespace kvKelvoV13_1_0_186
