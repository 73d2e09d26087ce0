/*
 * Reads and writes pugixml documents through memory, strings and files, and converts between
 * pugixml nodes and CXMLElement trees. The readers share one set of parse options and end in
 * Finish, which unquotes four-character codes. Buffer readers return pugixml's own status number,
 * while the file reader translates it into the program's error codes. Printing goes through two
 * small writer classes that append to a string or a memory block. KCPugiXMLBuilder offers the same
 * functions for a document of its own.
 */
#include "XML/PugiXML.h"

#include "Core/MemObj.h"
#include "Files/File.h"
#include "Files/PathRef.h"
#include "Platform/files.h"
#include "XML/TreeBuilder.h"
#include "XML/TreeText.h"

#include <atomic>

namespace kvKelvoV13_1_0_186::PugiXML {

namespace {

// Embedding stores the text before an element's first child in the element itself, without a text
// node, so code that walks children must also look at the element's value.
constexpr unsigned int parseOptions =
    pugi::parse_default | pugi::parse_trim_pcdata | pugi::parse_embed_pcdata;
constexpr const char* indent = " ";
constexpr int deepestLevel = 512;

class normalize_4cc_walker : public pugi::xml_tree_walker {
    bool for_each(pugi::xml_node& node) override {
        pugi::xml_text text = node.text();
        const std::string_view quoted = text.get();
        // The blanks of a code such as 'ab  ' survive trimming because of the quotes. What remains
        // has four characters and cannot match again when the walk reaches the text node. The copy
        // is needed because the view points into the text being replaced.
        if (quoted.size() == 6 && quoted.front() == '\'' && quoted.back() == '\'')
            text.set(std::string(quoted.substr(1, 4)).c_str());
        return true;
    }
};

int Finish(const pugi::xml_parse_result& result, pugi::xml_document& doc) {
    // This also runs after a failed parse, on whatever part of the tree pugixml has kept.
    normalize_KCFourCC_values(doc);
    return result.status;
}

int ErrorCode(int status) {
    switch (status) {
    case pugi::status_file_not_found: return eFMFileNotFound;
    case pugi::status_io_error: return eFMReadFailed;
    case pugi::status_out_of_memory: return eMemOutOfMemory;
    case pugi::status_internal_error: return eXMLParserFailed;
    case pugi::status_no_document_element: return eXMLTreeEmpty;
    default:
        // The range covers the syntax errors, from an unknown tag to an end tag that does not
        // match, as in <a></b>. It relies on the order of pugixml's enumerators; status_ok lies
        // below it and gives eNoErr.
        return status >= pugi::status_unrecognized_tag && status <= pugi::status_end_element_mismatch
                   ? eXMLTreeNotValid
                   : eNoErr;
    }
}

void Print(pugi::xml_node node, pugi::xml_writer& writer) { node.print(writer, indent, pugi::format_indent); }

/// Takes the rest of a character from the end of a text that was cut.
const char* EndWhole(KCFixedStringBase& text) {
    // If 62 one-byte characters and a two-byte one are cut to 63 bytes, half a character is left
    // at the end; it is dropped and 62 bytes remain.
    text.resize(XML::WholeCharacters(text.view(), text.capacity()).size());
    return text.c_str();
}

// Calls itself for each child element, so the level limit also bounds the use of the stack.
// Elements more than 512 levels below the first are left out with all they contain.
void ToElement(pugi::xml_node node, XML::CXMLElement& element, int level) {
    element.m_Name = node.name();
    for (const pugi::xml_attribute attrib : node.attributes())
        element.AddAttrib(attrib.name(), attrib.value());

    std::string text = node.value(); // what comes before the first child, or a text node's own
    bool isCDATA = false;
    for (const pugi::xml_node child : node.children()) {
        if (child.type() == pugi::node_pcdata || child.type() == pugi::node_cdata) {
            // Texts between the children are joined, and one CDATA section marks the whole: "a"
            // followed by a CDATA "b" gives "ab" with the flag set.
            text += child.value();
            isCDATA |= child.type() == pugi::node_cdata;
        } else if (child.type() == pugi::node_element && level < deepestLevel) {
            ToElement(child, *element.Add(""), level + 1);
        }
    }
    // Without text the target keeps the text and flag it had.
    if (text.empty()) return;
    element.m_Text = std::move(text);
    element.m_IsCDATA |= isCDATA;
}

FM::KCStPath NextDesktopFile(const char* subfolder, std::atomic<int>& counter) {
    FM::KCStPath path(eUserDomain, eDesktopFolder, "XMLWrite");
    path.Append(subfolder);
    KCFixedString<127> name;
    // The atomic increment gives threads that write at once different numbers; the first file is
    // 0.xml.
    path.Append((name << counter++ << ".xml").c_str());
    return path;
}

} // namespace

void normalize_KCFourCC_values(pugi::xml_node& node) {
    normalize_4cc_walker walker;
    // traverse visits what lies below the node, not the node itself.
    node.traverse(walker);
}

int read_xml_from_buffer(const char* data, size_t size, pugi::xml_document& doc) {
    return Finish(doc.load_buffer(data, size, parseOptions), doc);
}

// pugixml parses inside the caller's buffer: it changes the characters and its nodes point into
// them. The buffer must be writable and must stay in place as long as the document is used.
int read_xml_from_buffer_inplace(char* data, size_t size, pugi::xml_document& doc) {
    return Finish(doc.load_buffer_inplace(data, size, parseOptions), doc);
}

int read_xml_from_mem_obj(const Utils::KCStMemObj& block, pugi::xml_document& doc) {
    return read_xml_from_buffer(static_cast<const char*>(block.GetPtr()), block.GetPtrSize(), doc);
}

int read_xml_from_mem_obj_inplace(Utils::KCStMemObj& block, pugi::xml_document& doc) {
    return read_xml_from_buffer_inplace(static_cast<char*>(block.GetPtr()), block.GetPtrSize(), doc);
}

int read_xml_from_string(std::string_view text, pugi::xml_document& doc) {
    return read_xml_from_buffer(text.data(), text.size(), doc);
}

int read_xml_from_string_inplace(std::string_view text, pugi::xml_document& doc) {
    // The view's characters are written to despite their const type, so it must not refer to a
    // literal or to a string that others still read.
    return read_xml_from_buffer_inplace(const_cast<char*>(text.data()), text.size(), doc);
}

int read_xml_from_file(const FM::KCStPath& path, pugi::xml_document& doc) {
    const char* const file = FM::GetStoredPath(path.GetPathRef());
    if (platform::has_content(file)) return ErrorCode(Finish(doc.load_file(file, parseOptions), doc));
    // load_file would have emptied the document; without that call an earlier content would
    // remain.
    doc.reset();
    return eFMFileNotFound;
}

int write_xml_to_file(const pugi::xml_document& doc, const FM::KCStPath& path, unsigned int flags) {
    std::string text;
    pugi_xml_std_str_writer writer(text);
    // Flags of 0 select indented output. Unlike print, save puts an XML declaration in front when
    // the document has none, so files have one and the string and memory writers add none.
    doc.save(writer, indent, flags != 0 ? flags : pugi::format_indent);
    return FM::ReplaceFile(path, text) == eNoErr ? eNoErr : eFMWriteFailed;
}

void write_xml_to_stream(const pugi::xml_document& doc, std::ostream& out) {
    doc.save(out, indent, pugi::format_indent);
}

void write_xml_to_mem_obj(const pugi::xml_document& doc, Utils::KCStMemObj& block) {
    // The writer appends, so the old content must go first. The overload for a node keeps it.
    block.ResizePtr(0);
    // The cast selects the node overload; without it this function would call itself without end.
    write_xml_to_mem_obj(static_cast<pugi::xml_node>(doc), block);
}

void write_xml_to_mem_obj(pugi::xml_node node, Utils::KCStMemObj& block) {
    pugi_xml_mem_obj_writer writer(block);
    Print(node, writer);
}

void write_xml_to_string(const pugi::xml_document& doc, std::string& text) {
    text.clear();
    write_xml_to_string(static_cast<pugi::xml_node>(doc), text);
}

void write_xml_to_string(pugi::xml_node node, std::string& text) {
    pugi_xml_std_str_writer writer(text);
    Print(node, writer);
}

// Works with a list of waiting elements instead of recursion, so a deep tree does not exhaust the
// stack. Names are limited to 63 bytes, attribute names to 31 and their values to 255.
void CXMLElement_to_pugi(XML::CXMLElement* element, pugi::xml_node node) {
    if (!element || !node) return;
    std::vector<std::pair<const XML::CXMLElement*, pugi::xml_node>> waiting{{element, node}};
    while (!waiting.empty()) {
        // Copied, because the entry is gone after pop_back.
        const auto [source, target] = waiting.back();
        waiting.pop_back();
        pugi::xml_node made = target;
        KCFixedString<63> elementName = source->m_Name;
        made.set_name(EndWhole(elementName));
        std::vector<KCFixedStringPair<31, 255>> attribs;
        XML::CXMLElement::StringToAttribVec(source->GetAttribString(), attribs);
        for (auto& [name, value] : attribs) made.append_attribute(EndWhole(name)).set_value(EndWhole(value));
        const char* text = source->m_Text.c_str();
        if (source->m_IsCDATA && *text)
            made.append_child(pugi::node_cdata).set_value(text);
        else if (*text)
            made.text().set(text);
        // The nodes are made here, in document order, so the order holds although the last one
        // waiting is filled first. The text was added before and precedes them.
        for (const XML::CXMLElement* child : source->m_SubElements)
            waiting.emplace_back(child, made.append_child(pugi::node_element));
    }
}

void pugi_to_CXMLElement(pugi::xml_node node, XML::CXMLElement* element) {
    if (element && node) ToElement(node, *element, 0);
}

void pugi_xml_std_str_writer::write(const void* data, size_t size) {
    // pugixml may deliver a long output in several chunks, hence the appending.
    m_Text.append(static_cast<const char*>(data), size);
}

void pugi_xml_mem_obj_writer::write(const void* data, size_t size) {
    m_Block.AppendAndReserve(static_cast<const char*>(data), size);
}

int KCPugiXMLBuilder::BuildFromConstKCStMemObj(const Utils::KCStConstMemObj& block) {
    return read_xml_from_buffer(static_cast<const char*>(block.GetPtr()), block.GetPtrSize(), m_Doc);
}

int KCPugiXMLBuilder::BuildFromSingleBuffer(const char* data, size_t size) {
    return read_xml_from_buffer(data, size, m_Doc);
}

// The block must outlive the builder's use of the document, which points into it. The other Build
// functions leave the caller's data alone.
int KCPugiXMLBuilder::BuildFromKCStMemObj_inplace(Utils::KCStMemObj& block) {
    return read_xml_from_mem_obj_inplace(block, m_Doc);
}

int KCPugiXMLBuilder::BuildFromFile(const FM::KCStPath& path) { return read_xml_from_file(path, m_Doc); }

int KCPugiXMLBuilder::WriteToFile(const FM::KCStPath& path) { return write_xml_to_file(m_Doc, path, 0); }

void KCPugiXMLBuilder::WriteToString(std::string& text) const { write_xml_to_string(m_Doc, text); }

void KCPugiXMLBuilder::WriteToKCStMemObj(Utils::KCStMemObj& block) const {
    write_xml_to_mem_obj(m_Doc, block);
}

} // namespace kvKelvoV13_1_0_186::PugiXML

void write_xml_to_desktop(XML::CXMLElement* element, const char* subfolder) {
    static std::atomic<int> counter;
    if (!element) return;
    const FM::KCStPath path = PugiXML::NextDesktopFile(subfolder, counter);
    XML::CXMLTreeBuilder(*element).WriteToDataFork(path);
}

// A null node prints nothing, so ReplaceFile gets an empty text, whereas the overload above
// returns early for a null element. Each overload counts its files separately.
void write_xml_to_desktop(pugi::xml_node node, const char* subfolder) {
    static std::atomic<int> counter;
    std::string text;
    PugiXML::write_xml_to_string(node, text);
    FM::ReplaceFile(PugiXML::NextDesktopFile(subfolder, counter), text);
}
