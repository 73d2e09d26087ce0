/*
 * Converts booleans, string lists, images, four-character codes, colors and paths between XML and
 * C++ values, once for the `CXMLElement` tree and once for pugixml nodes. Both halves split
 * strings, check paths and walk the color channels with the same helpers. They differ in which
 * texts they accept and in what an absent value does, so a change to a reader in one half may need
 * its own decision in the other. Writers return the node they were given, not the child they
 * added, so calls can be chained.
 */
#include "XML/Values.h"

#include "Files/Path.h"
#include "XML/PugiValues.h"

namespace kvKelvoV13_1_0_186 {

namespace {

// Each piece is a view into `text`, so it is copied into a string of its own.
void ReadStrings(const char* text, std::vector<std::string>& pieces, const char* delimiters) {
    XML::ValueText::ForEachPiece(text, delimiters,
                                 [&](std::string_view piece) { pieces.emplace_back(piece); });
}

// Parses into a separate path first; assigning at once would lose the caller's path when the text
// turns out to be invalid.
void ReadPath(const char* text, FM::KCStPath& path) {
    FM::KCStPath read(text, true);
    if (read.IsValid()) path = std::move(read);
}

} // namespace

namespace XML {

void ReadFromXML_Bool(const CXMLElement* element, bool& value) {
    // The comparison is exact: "False", "0" and an empty text read as true, unlike in the pugixml
    // reader below.
    value = element->m_Text != "false" && element->m_Text != "no";
}

void ReadFromXML_String_Vector(const CXMLElement* element, std::vector<std::string>& pieces,
                               const char* delimiters) {
    ReadStrings(element->m_Text.c_str(), pieces, delimiters);
}

void ReadFromXML_Image(const CXMLElement* element, short& resID, KCFixedString<63>& type) {
    if (!element || element->m_Name != "Image") return;
    resID = 0;
    element->GetAttrib("ResID", resID);
    element->GetAttrib("Type", type);
}

CXMLElement* WriteToXML_Image(const short& resID, const KCFixedString<63>& type, CXMLElement* element) {
    if (resID == -1) return element;
    CXMLElement* image = element->Add("Image");
    image->SetAttrib("ResID", resID);
    image->SetAttrib("Type", type.c_str());
    return element;
}

void ReadFromXML_KCFourCC(const CXMLElement* element, KCFourCC& code) {
    const char* text = element->m_Text.c_str();
    // `'ABCD'` loses its first apostrophe by the `+ 1` and its last one by the cut to four
    // characters.
    code = *text == '\'' ? KCFourCC(KCFixedString<4>(text + 1).c_str()) : KCFourCC(text);
}

CXMLElement* WriteToXML_KCFourCC(KCFourCC code, CXMLElement* element) {
    element->m_Text = std::string("'") + FourCCToString(code).c_str() + "'";
    return element;
}

void ReadFromXML_KCRGBAColor(const CXMLElement* element, KCRGBAColor& color) {
    const bool inAttributes = element->m_SubElements.empty();
    if (inAttributes) color = {255, 255, 255, 255};
    for (const ValueText::KSColorChannel& channel : ValueText::ColorChannels) {
        // `value` starts at 0, so a text without a number gives 0. The cast keeps the low eight
        // bits: 300 becomes 44.
        const auto read = [&](std::string_view text) {
            short value = 0;
            ValueText::ReadNumber(text, value);
            color.*channel.m_Value = static_cast<uint8_t>(value);
        };
        KCFixedString<127> attribute;
        if (inAttributes && element->GetAttrib(channel.m_Attribute, attribute)) read(attribute.view());
        for (const CXMLElement* child : element->m_SubElements)
            if (child->m_Name == channel.m_Element) read(child->m_Text);
    }
}

CXMLElement* WriteToXML_KCRGBAColor(const KCRGBAColor& color, CXMLElement* element) {
    for (const ValueText::KSColorChannel& channel : ValueText::ColorChannels)
        element->AddAttrib(channel.m_Attribute, int{color.*channel.m_Value});
    return element;
}

void ReadFromXML_KTPathRef(const CXMLElement* element, FM::KCStPath& path) {
    ReadPath(element->m_Text.c_str(), path);
}

CXMLElement* WriteToXML_KTPathRef(const FM::KCStPath& path, CXMLElement* element) {
    element->m_Text = path.GetPathString().c_str();
    return element;
}

// Without a `]` the text can't contain `]]>`, which would end a CDATA section. Each bracket grows
// by five characters, so the reserved size is only a lower bound.
std::string InsertCDATAEntities(const std::string& text) {
    std::string out;
    out.reserve(text.size());
    for (const char c : text) {
        if (c == '[')
            out += "&lsqb;";
        else if (c == ']')
            out += "&rsqb;";
        else
            out += c;
    }
    return out;
}

std::string RemoveCDATAEntities(const std::string& text) {
    std::string out;
    out.reserve(text.size());
    // One pass that doesn't look at its own output again. Both entities are six characters long,
    // hence the 6 below: `a&lsqb;0&rsqb;` becomes `a[0]`.
    for (std::string_view rest = text; !rest.empty();) {
        const bool isOpening = rest.starts_with("&lsqb;");
        const bool isEntity = isOpening || rest.starts_with("&rsqb;");
        out += !isEntity ? rest[0] : isOpening ? '[' : ']';
        rest.remove_prefix(isEntity ? 6 : 1);
    }
    return out;
}

} // namespace XML

namespace PugiXML {

void ReadFromXML_Bool(pugi::xml_node node, bool& value) {
    // Seven characters are enough: a longer text, even when cut, is still longer than "false" and
    // matches none of the words.
    const KCFixedString<7> text(node.text().as_string());
    const auto is = [&text](const char* word) { return text.case_insensitive_compare(word) == 0; };
    // The missing node is tested first, as its text is empty too and would otherwise read as true.
    // `<Flag/>` is true, `No` is false, and `maybe` leaves the value.
    if (!node || is("false") || is("no"))
        value = false;
    else if (node.text().empty() || is("true") || is("yes"))
        value = true;
}

void ReadFromXML_SetBoolTrueIfSubElementExists(pugi::xml_node node, const char* name, bool& flag) {
    // An absent child doesn't clear the flag, so the caller sets the default beforehand.
    if (node.child(name)) flag = true;
}

void ReadFromXML_String_Vector(pugi::xml_node node, std::vector<std::string>& pieces,
                               const char* delimiters) {
    ReadStrings(node.text().as_string(), pieces, delimiters);
}

void ReadFromXML_Image(pugi::xml_node node, short& resID, KCFixedString<63>& type) {
    // Here the beginning of the name is enough: `Image2` is read too. A null node has an empty
    // name and changes nothing.
    if (!std::string_view(node.name()).starts_with("Image")) return;
    resID = AttributeNumber<short>(node.attribute("ResID"));
    type = node.attribute("Type").as_string();
}

pugi::xml_node WriteToXML_Image(const short& resID, const KCFixedString<63>& type, pugi::xml_node node) {
    if (resID == -1) return node;
    pugi::xml_node image = node.append_child("Image");
    image.append_attribute("ResID") = resID;
    image.append_attribute("Type") = type.c_str();
    return node;
}

KCFourCC ReadFromXML_KCFourCC(pugi::xml_node node) {
    const char* text = node.text().as_string();
    // Skips tabs, spaces and quotation marks in front, then takes four characters, which also
    // drops a closing mark.
    return KCFourCC(KCFixedString<4>(text + std::strspn(text, "\t \"'")).c_str());
}

pugi::xml_node WriteToXML_KCFourCC(KCFourCC code, pugi::xml_node node) {
    node.text() = XML::ValueText::CodeText(code).c_str();
    return node;
}

// Looks at attributes only, not at sub-elements. A null node leaves the color as it was.
bool ReadFromXML_KCRGBAColor(pugi::xml_node node, KCRGBAColor& color) {
    if (!node) return false;
    for (const XML::ValueText::KSColorChannel& channel : XML::ValueText::ColorChannels)
        color.*channel.m_Value = static_cast<uint8_t>(node.attribute(channel.m_Attribute).as_uint(255));
    return true;
}

pugi::xml_node WriteToXML_KCRGBAColor(const KCRGBAColor& color, pugi::xml_node node) {
    // `append_attribute` doesn't look for an existing name, so a node that already has these
    // attributes would get them twice.
    for (const XML::ValueText::KSColorChannel& channel : XML::ValueText::ColorChannels)
        node.append_attribute(channel.m_Attribute) = int{color.*channel.m_Value};
    return node;
}

void ReadFromXML_KTPathRef(pugi::xml_node node, FM::KCStPath& path) {
    ReadPath(node.text().as_string(), path);
}

pugi::xml_node WriteToXML_KTPathRef(const FM::KCStPath& path, pugi::xml_node node) {
    node.text() = path.GetPathString().c_str();
    return node;
}

} // namespace PugiXML
} // namespace kvKelvoV13_1_0_186
