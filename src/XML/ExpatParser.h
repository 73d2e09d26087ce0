#pragma once

#include "XML/Element.h"

struct XML_ParserStruct;

namespace kvKelvoV13_1_0_186::XML {

/// The tree builder's parser: fills a root while Expat reads one document. For the XML room itself.
class KCExpatXMLParser {
public:
    explicit KCExpatXMLParser(CXMLElement& root);
    KCExpatXMLParser(const KCExpatXMLParser&) = delete;
    KCExpatXMLParser& operator=(const KCExpatXMLParser&) = delete;
    ~KCExpatXMLParser();

    void SetParseLevel(unsigned int level) { m_ParseLevel = level; }
    /// The next piece of the document. After a failure every other piece fails too.
    int ParseBuffer(const char* data, uint64_t size);

    /// The root has ended.
    bool IsDone() const { return m_Done; }
    const KCFixedStringBase& GetVersion() const { return m_Version; }
    bool HasEncoding() const { return !m_Encoding.empty(); }

private:
    struct Handlers;

    void StartElement(const char* name, const char** attribs);
    void EndElement();
    void AddText(std::string_view text);
    bool IsTooDeep() const { return m_Depth > int64_t{m_ParseLevel}; }

    KCFixedString<31> m_Version;
    KCFixedString<31> m_Encoding;
    CXMLElement* m_Root;
    CXMLElement* m_Current = nullptr; // the innermost open element
    XML_ParserStruct* m_Expat;
    std::string m_Attribs; // of the element that starts
    bool m_Done = false;
    bool m_OutOfMemory = false;
    unsigned int m_ParseLevel = 512;
    int m_Depth = 0;
};

} // namespace kvKelvoV13_1_0_186::XML
