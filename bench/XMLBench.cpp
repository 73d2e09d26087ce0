#include "Versus.h"

#include "XML/PugiXML.h"
#include "XML/TreeBuilder.h"

#include <expat.h>

/// A GUI description as plug-ins have it: 120 sub-views of 40 controls, 1.3 MB.
static const std::string description = [] {
    std::string text = "<GUI>\n";
    for (int view = 0; view < 120; ++view) {
        text += "  <SubView Name=\"View" + std::to_string(view) + "\">\n";
        for (int control = 0; control < 40; ++control) {
            const std::string id = std::to_string(view * 40 + control);
            text += "    <Control ID=\"" + id + "\" Class=\"Knob\" Param=\"Gain" + id +
                    "\" left=\"10\" top=\"20\" right=\"110\" bottom=\"70\" Skin=\"A &amp; B\">\n"
                    "      <Label>Output gain of band " +
                    id +
                    "</Label>\n"
                    "      <Range min=\"-60\" max=\"12\" step=\"0.1\"/>\n    </Control>\n";
        }
        text += "  </SubView>\n";
    }
    return text + "</GUI>\n";
}();

static XML::CXMLElement& Tree() {
    static XML::CXMLElement root = [] {
        XML::CXMLElement built;
        XML::CXMLTreeBuilder(built).BuildFromSingleBuffer(description.data(), description.size());
        return built;
    }();
    return root;
}

KELVO_BENCH("build a GUI description's tree", "ours", [](benchmark::State& state) {
    for (auto _ : state) {
        XML::CXMLElement root;
        XML::CXMLTreeBuilder(root).BuildFromSingleBuffer(description.data(), description.size());
        if (!root.IsValid()) state.SkipWithError("no tree");
        state.PauseTiming();
        root.Clear();
        state.ResumeTiming();
    }
});
KELVO_BENCH("build a GUI description's tree", "Expat without a tree", [](benchmark::State& state) {
    for (auto _ : state) {
        const XML_Parser parser = XML_ParserCreate(nullptr);
        XML_SetElementHandler(
            parser, [](void*, const char*, const char**) {}, [](void*, const char*) {});
        XML_SetCharacterDataHandler(parser, [](void*, const char*, int) {});
        if (XML_Parse(parser, description.data(), static_cast<int>(description.size()), XML_FALSE) !=
            XML_STATUS_OK)
            state.SkipWithError("no document");
        XML_ParserFree(parser);
    }
});

KELVO_BENCH("write the tree", "ours", [](benchmark::State& state) {
    const XML::CXMLTreeBuilder builder(Tree());
    for (auto _ : state) {
        std::string text;
        builder.WriteToString(text);
        benchmark::DoNotOptimize(text.data());
    }
});
KELVO_BENCH("write the tree", "pugixml", [](benchmark::State& state) {
    pugi::xml_document doc;
    doc.load_buffer(description.data(), description.size());
    for (auto _ : state) {
        std::string text;
        PugiXML::write_xml_to_string(doc, text);
        benchmark::DoNotOptimize(text.data());
    }
});

KELVO_BENCH("read an attribute", "ours", [](benchmark::State& state) {
    const XML::CXMLElement& control = *Tree().m_SubElements[7]->m_SubElements[7];
    for (auto _ : state) benchmark::DoNotOptimize(control.GetAttribInt("bottom"));
});
KELVO_BENCH("read an attribute", "pugixml", [](benchmark::State& state) {
    pugi::xml_document doc;
    doc.load_buffer(description.data(), description.size());
    const pugi::xml_node control = doc.document_element().first_child().first_child();
    for (auto _ : state) benchmark::DoNotOptimize(control.attribute("bottom").as_int());
});
