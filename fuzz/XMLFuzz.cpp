#include "XML/ElementIndex.h"
#include "XML/PugiXML.h"
#include "XML/TreeBuilder.h"

#include <algorithm>
#include <cstdlib>

namespace {

/// What a builder writes after it has read the document in pieces of that size; empty for an incomplete one.
std::string Rewrite(std::string_view document, size_t piece) {
    XML::CXMLElement root;
    XML::CXMLTreeBuilder builder(root);
    bool done = false;
    for (size_t begin = 0; begin < document.size(); begin += piece) {
        const std::string_view part = document.substr(begin, piece);
        if (builder.BuildFromBuffer(part.data(), part.size(), done) != eNoErr) return {};
    }
    if (done != root.IsValid()) std::abort();
    if (!done) return {};
    XML::CXMLElement copy = root;
    FilterXMLTreeByAttrib(root, {"a", "b"});
    std::string text;
    XML::CXMLTreeBuilder(copy).WriteToString(text);
    return text;
}

} // namespace

/// Any bytes end with a code or a tree, and what was written once can be read for ever.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view document(reinterpret_cast<const char*>(data), size);
    const std::string first = Rewrite(document, std::max<size_t>(size, 1));
    // Expat takes these letters in names in every encoding but UTF-8.
    const auto holds = [&](const char* letter) { return first.find(letter) != first.npos; };
    if (!first.empty() && !holds("ª") && !holds("µ") && !holds("º")) {
        // Blanks at the ends of a quoted code go with its quotes, so the first text may differ.
        const std::string second = Rewrite(first, 1024);
        if (second.empty() || Rewrite(second, 7) != second) std::abort();
    }

    pugi::xml_document doc;
    if (PugiXML::read_xml_from_string(document, doc) == 0) {
        XML::CXMLElement root;
        PugiXML::pugi_to_CXMLElement(doc.document_element(), &root);
        pugi::xml_document again;
        PugiXML::CXMLElement_to_pugi(&root, again.append_child("root"));
    }
    return 0;
}
