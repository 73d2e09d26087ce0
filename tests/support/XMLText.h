/*
 * Converts between XML text, pugixml documents and XML::CXMLElement trees, so that a test can
 * state its input and check its output as one line. Element goes by way of Document and
 * NewElement; Text goes back by way of Copy.
 */
#pragma once

#include "XML/Element.h"

#include <memory>
#include <pugixml.hpp>
#include <sstream>

/// Element trees and pugixml documents from a line of XML, and back.
namespace XMLText {

inline pugi::xml_document Document(const char* text) {
    pugi::xml_document document;
    document.load_string(text);
    return document;
}

// The caller owns the element. Children that aren't elements, such as comments, are skipped, and
// the text is the first piece only: "<a>x<b/>y</a>" gives "x".
inline XML::CXMLElement* NewElement(pugi::xml_node node) {
    auto* element = new XML::CXMLElement(node.name(), node.text().as_string());
    for (const pugi::xml_attribute attribute : node.attributes())
        element->AddAttrib(attribute.name(), attribute.value());
    for (const pugi::xml_node child : node.children())
        if (child.type() == pugi::node_element) element->push_back(NewElement(child));
    return element;
}

inline XML::CXMLElement Element(const char* text) {
    const std::unique_ptr<XML::CXMLElement> element(NewElement(Document(text).document_element()));
    // The content moves out into the result, and the pointer deletes the shell that is left.
    return std::move(*element);
}

inline void Copy(const XML::CXMLElement& element, pugi::xml_node node) {
    node.set_name(element.m_Name.c_str());
    std::vector<std::pair<KCFixedString<31>, std::string>> attributes;
    XML::CXMLElement::StringToAttribStdStringVec(element.GetAttribString(), attributes);
    for (const auto& [name, value] : attributes) node.append_attribute(name.c_str()) = value.c_str();
    // Text goes in ahead of the child elements, so it is printed first wherever it stood in the
    // source.
    if (!element.m_Text.empty()) node.text() = element.m_Text.c_str();
    for (const XML::CXMLElement* child : element.m_SubElements) Copy(*child, node.append_child());
}

inline std::string Text(pugi::xml_node node) {
    std::ostringstream stream;
    // Raw format adds no indents or line breaks, so results compare as plain strings.
    node.print(stream, "", pugi::format_raw | pugi::format_no_declaration);
    return stream.str();
}
inline std::string Text(const XML::CXMLElement& element) {
    pugi::xml_document document;
    Copy(element, document.append_child());
    return Text(document.document_element());
}

} // namespace XMLText
