#pragma once

#include "Files/Path.h"
#include "XML/Element.h"

namespace kvKelvoV13_1_0_186 {

/// An XML file and its contents. The error code is the result of the last read or write.
class KELVO_API KCXMLFile : public KUValidatable {
public:
    /// Reads nothing yet: the root is an empty element named after the file.
    explicit KCXMLFile(const FM::KCStPath& path);
    KCXMLFile(const KCXMLFile&) = default;
    KCXMLFile(KCXMLFile&&) = default;
    KCXMLFile& operator=(const KCXMLFile&) = default;
    KCXMLFile& operator=(KCXMLFile&&) = default;
    ~KCXMLFile() override;

    /// Replaces the root by the document. One that ends early gives 0 and an invalid root.
    virtual int Read();
    /// Replaces the file as a whole. The root is marked incomplete after it.
    virtual int Write();

    const FM::KCStPath& GetFilePath() const { return m_Path; }
    XML::CXMLElement& GetXML() { return m_Root; }

protected:
    KCXMLFile();

private:
    FM::KCStPath m_Path;
    XML::CXMLElement m_Root;
};

namespace XML {

class KCXMLable;

/// The record keeps what the file has nothing for, also when the file can't be read. A document that ends
/// early gives eXMLElementIncomplete.
KELVO_API int ReadKCXMLableFromFile(const FM::KCStPath& path, KCXMLable& record);
/// Replaces the file by the record, in a root element of that name.
KELVO_API int WriteKCXMLableToFile(const FM::KCStPath& path, const KCXMLable& record, const char* rootName);

} // namespace XML
} // namespace kvKelvoV13_1_0_186
