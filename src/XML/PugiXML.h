#pragma once

#include "Export.h"

#include <cstddef>
#include <iosfwd>
#include <pugixml.hpp>
#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186 {

namespace FM {
class KCStPath;
}
namespace Utils {
class KCStConstMemObj;
class KCStMemObj;
} // namespace Utils
namespace XML {
class CXMLElement;
}

/// pugixml documents, for descriptions that are filtered, expanded or edited as a whole: always read with the
/// same options (texts trimmed and held by their element, 'ABCD' without its quotes) and written with the
/// same format (one space a level).
namespace PugiXML {

/// Reading replaces the document. From memory the result is pugixml's own status: 0 or a positive number.
/// After an in-place read the document lives in the caller's buffer.
KELVO_API int read_xml_from_buffer(const char* data, size_t size, pugi::xml_document& doc);
KELVO_API int read_xml_from_buffer_inplace(char* data, size_t size, pugi::xml_document& doc);
KELVO_API int read_xml_from_mem_obj(const Utils::KCStMemObj& block, pugi::xml_document& doc);
KELVO_API int read_xml_from_mem_obj_inplace(Utils::KCStMemObj& block, pugi::xml_document& doc);
KELVO_API int read_xml_from_string(std::string_view text, pugi::xml_document& doc);
KELVO_API int read_xml_from_string_inplace(std::string_view text, pugi::xml_document& doc);
/// The result is an error code of the library.
KELVO_API int read_xml_from_file(const FM::KCStPath& path, pugi::xml_document& doc);

/// Replaces the file as a whole, with all missing folders. The flags are pugixml's; 0 means indented. Files
/// and streams start with an XML declaration.
KELVO_API int write_xml_to_file(const pugi::xml_document& doc, const FM::KCStPath& path, unsigned int flags);
KELVO_API void write_xml_to_stream(const pugi::xml_document& doc, std::ostream& out);
/// A document replaces what the target holds, a node is appended.
KELVO_API void write_xml_to_mem_obj(const pugi::xml_document& doc, Utils::KCStMemObj& block);
KELVO_API void write_xml_to_mem_obj(pugi::xml_node node, Utils::KCStMemObj& block);
KELVO_API void write_xml_to_string(const pugi::xml_document& doc, std::string& text);
KELVO_API void write_xml_to_string(pugi::xml_node node, std::string& text);

/// Fills the node with the element and all below it. Values are cut at 255 bytes.
KELVO_API void CXMLElement_to_pugi(XML::CXMLElement* element, pugi::xml_node node);
/// Adds the node and what is below it, to a depth of 512, to the element.
KELVO_API void pugi_to_CXMLElement(pugi::xml_node node, XML::CXMLElement* element);
/// Takes the quotes from each text such as 'ABCD' below the node.
KELVO_API void normalize_KCFourCC_values(pugi::xml_node& node);

class KELVO_API pugi_xml_std_str_writer : public pugi::xml_writer {
public:
    explicit pugi_xml_std_str_writer(std::string& text) : m_Text(text) {}
    void write(const void* data, size_t size) override;

private:
    std::string& m_Text;
};

class KELVO_API pugi_xml_mem_obj_writer : public pugi::xml_writer {
public:
    explicit pugi_xml_mem_obj_writer(Utils::KCStMemObj& block) : m_Block(block) {}
    void write(const void* data, size_t size) override;

private:
    Utils::KCStMemObj& m_Block;
};

/// These functions over one document.
class KELVO_API KCPugiXMLBuilder {
public:
    explicit KCPugiXMLBuilder(pugi::xml_document& doc) : m_Doc(doc) {}

    int BuildFromConstKCStMemObj(const Utils::KCStConstMemObj& block);
    int BuildFromSingleBuffer(const char* data, size_t size);
    int BuildFromKCStMemObj_inplace(Utils::KCStMemObj& block);
    int BuildFromFile(const FM::KCStPath& path);
    int WriteToFile(const FM::KCStPath& path);
    void WriteToString(std::string& text) const;
    void WriteToKCStMemObj(Utils::KCStMemObj& block) const;

private:
    pugi::xml_document& m_Doc;
};

} // namespace PugiXML
} // namespace kvKelvoV13_1_0_186

/// For debugging: writes "XMLWrite/<subfolder>/0.xml" on the user's desktop, then "1.xml" and so on.
KELVO_API void write_xml_to_desktop(XML::CXMLElement* element, const char* subfolder);
KELVO_API void write_xml_to_desktop(pugi::xml_node node, const char* subfolder);
