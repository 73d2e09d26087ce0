/*
 * Runs small documents through the templatizer and compares the output with exact strings. Expand
 * does the shared work: it wraps the contents in a root element, reads that, sets the depth,
 * writes the result back into the same string and hands out what lies between the root's tags. The
 * last test keeps a single templatizer for two documents instead, because templates learnt from
 * the first have to serve the second.
 */
#include "XML/Templatizer.h"

#include "Core/MemObj.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

/// The expansion of a document element "R" with these contents, without its own tags.
std::string Expand(const std::string& contents, int depth = 0) {
    PugiXML::KCXMLTemplatizer templatizer;
    std::string text = "<R>" + contents + "</R>";
    templatizer.read_from_str(text);
    templatizer.set_depth(depth);
    templatizer.write_to_str(text);
    // The slice at the end relies on these exact tags: the opening one with its line break is 4
    // characters, the closing one 5, together the 9 taken off the size.
    EXPECT_TRUE(text.starts_with("<R>\n") && text.ends_with("</R>\n")) << text;
    pugi::xml_document parsed;
    EXPECT_EQ(PugiXML::read_xml_from_string(text, parsed), 0) << text;
    return text.substr(4, text.size() - 9);
}

// Template T with one variable x. It goes in front of the instances that use it, because order
// matters.
const std::string item = "<Template Name='T'><Item n='$(x)'/></Template>";

} // namespace

TEST(Templatizer, ExpandsInstances) {
    // An instance ahead of its template gives nothing, and a second template of the same name is
    // ignored. A default as in $(x=7) holds for that place alone: the next $(x) stays as it is. In
    // the accumulating case, 100 + 5 + 2 gives 107.
    const struct {
        std::string document, expansion;
    } cases[] = {
        {item + "<Instance Template='T' x='5'/>", "<Item n=\"5\" />\n"},
        {"<Instance Template='T' x='5'/>" + item, ""},
        {item + "<Template Name='T'><Other/></Template><Instance Template='T' x='1'/>", "<Item n=\"1\" />\n"},
        {item + "<Item n='$(x)'><b/></Item>", "<Item n=\"$(x)\">\n <b />\n</Item>\n"},
        {"<Template Name='T'>lost<a>$(x=7) $(x) $(x=) $5 $(a b) $(Template)</a></Template><Instance "
         "Template='T'/>",
         "<a>7 $(x) $(x=) $5 $(a b) T</a>\n"},
        // Arrays write all copies of a child before the next one.
        {"<Template Name='T'><A i='$(i)'/><B i='$(i)'/></Template>"
         "<InstanceArray Template='T' ArraySize='2' ArrayVar='i' i='10'/>",
         "<A i=\"10\" />\n<A i=\"11\" />\n<B i=\"10\" />\n<B i=\"11\" />\n"},
        {item + "<InstanceArray Template='T' ArraySize='many' ArrayVar='x'/>", ""},
        {item + "<Template Name='L'><InstanceArray Template='T' ArraySize='1' ArrayVar='x'/></Template>"
                "<InstanceArray Template='L' ArraySize='2' ArrayVar='x'/><Instance Template='L'/>",
         "<Item n=\"0\" />\n<Item n=\"1\" />\n"
         "<InstanceArray Template=\"T\" ArraySize=\"1\" ArrayVar=\"x\" />\n"},
        // An accumulating variable adds up; a configured one is replaced.
        {"<AccumVar init='100'>y</AccumVar><Template Name='In'><a>$(y)</a></Template>"
         "<Template Name='Out'><Instance Template='In' y='2'/></Template><Instance Template='Out' y='5'/>",
         "<a>107</a>\n"},
        {"<ConfigVar init='a'>x</ConfigVar>" + item +
             "<Instance Template='T' x='b'/><Instance Template='T'/>",
         "<Item n=\"b\" />\n<Item n=\"a\" />\n"},
    };
    for (const auto& [document, expansion] : cases) EXPECT_EQ(Expand(document), expansion) << document;
}

TEST(Templatizer, OutputIsWellFormed) {
    const std::string values = "<Template Name='T'><a v='$(x)'>$(x)</a><c><![CDATA[$(x)]]></c></Template>";
    EXPECT_EQ(Expand(values + "<Instance Template='T' x='A&amp;B'/>"),
              "<a v=\"A&amp;B\">A&amp;B</a>\n<c><![CDATA[A&B]]></c>\n");
    // Once read, the value is markup that holds entities itself. The attribute escapes the angle
    // bracket and quotes but keeps existing entities, the text takes it in as an element, and
    // CDATA takes it raw.
    EXPECT_EQ(Expand(values + "<Instance Template='T' x='&lt;b v=&quot;&amp;amp;&amp;#9;&quot;/>'/>"),
              "<a v=\"&lt;b v=&quot;&amp;&#9;&quot;/>\"><b v=\"&amp;&#9;\"/></a>\n"
              "<c><![CDATA[<b v=\"&amp;&#9;\"/>]]></c>\n");
    // Values end after 127 bytes, but not inside a character.
    const std::string most(126, 'x');
    // The é needs two bytes, 127 and 128, so it is dropped whole and 126 letters remain.
    EXPECT_EQ(Expand(item + "<Instance Template='T' x='" + most + "é'/>"), "<Item n=\"" + most + "\" />\n");
}

TEST(Templatizer, TemplatesInsideThemselvesEnd) {
    // An instance of a template that is already being expanded gives nothing. T writes a, then b
    // through U, and stops; U writes b, then a through T.
    EXPECT_EQ(Expand("<Template Name='T'><a/><Instance Template='U'/></Template>"
                     "<Template Name='U'><b/><Instance Template='T'/><Instance Template='U'/></Template>"
                     "<Instance Template='T'/><Instance Template='U'/>"),
              "<a />\n<b />\n<b />\n<a />\n");
    std::string chain;
    // Every link opens the next, 20000 deep, and the last one names a template that doesn't exist,
    // so the output is empty.
    for (int i = 0; i < 20000; ++i)
        chain += "<Template Name='" + std::to_string(i) + "'><Instance Template='" + std::to_string(i + 1) +
                 "'/></Template>";
    EXPECT_EQ(Expand(chain + "<Instance Template='0'/>"), "");
}

TEST(Templatizer, CopiesLevelsAroundTheTemplates) {
    // Depth 1 copies W with its attributes, drops its own text and expands the templates inside
    // it.
    const std::string document = "<W v='A&amp;B'>lost" + item + "<Instance Template='T' x='1'/></W>";
    EXPECT_EQ(Expand(document, 1), "<W v=\"A&amp;B\">\n<Item n=\"1\" />\n</W>\n");
    EXPECT_EQ(Expand("<a><b/></a><c/>", 250), "<a>\n<b>\n</b>\n</a>\n<c>\n</c>\n");
    // With a negative depth even a Template element is copied as a plain level.
    EXPECT_EQ(Expand("<Template/>", -1), "<Template>\n</Template>\n");
    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    for (int i = 0; i < 100000; ++i) deep += "</a>";
    // Each level takes 4 characters to open and 5 to close, so 100000 levels make 900000.
    EXPECT_EQ(Expand(deep, INT32_MIN).size(), 900000u);
}

TEST(Templatizer, KeepsTemplatesForTheNextDocument) {
    const TempFolder folder;
    pugi::xml_document doc;
    PugiXML::KCXMLTemplatizer templatizer(doc);
    templatizer.read_from_file(folder.Write("a.xml", "<R>" + item + "<Instance Template='T' x='1'/></R>"));
    templatizer.write_to_file(folder.Path("b.xml"));
    EXPECT_EQ(folder.Read("b.xml"), "<R>\n<Item n=\"1\" />\n</R>\n");

    // This document defines no T, so the 2 in the output proves that the template outlived the
    // first document.
    const std::string next = "<R a='&lt;'><Instance Template='T' x='2'/></R>";
    templatizer.read_from_mem_obj(Utils::KCStConstMemObj(next.data(), next.size()));
    std::ostringstream out, templates;
    templatizer.write_to_ostream(out);
    EXPECT_EQ(out.str(), "<R a=\"&lt;\">\n<Item n=\"2\" />\n</R>\n");
    // The stored template still has its placeholder: expanding it twice didn't change it.
    templatizer.templates_to_stream(templates);
    EXPECT_EQ(templates.str(), "---\nT:\n<Template Name=\"T\">\n <Item n=\"$(x)\" />\n</Template>\n\n...\n");
}
