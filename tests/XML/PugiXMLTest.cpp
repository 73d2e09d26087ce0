#include "XML/PugiXML.h"

#include "Core/MemObj.h"
#include "XML/TreeBuilder.h"
#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

pugi::xml_document Read(std::string_view text) {
    pugi::xml_document doc;
    EXPECT_EQ(PugiXML::read_xml_from_string(text, doc), 0) << text;
    return doc;
}

std::string Written(pugi::xml_node node) {
    std::string text;
    PugiXML::write_xml_to_string(node, text);
    return text;
}

} // namespace

TEST(PugiXML, TrimsAndUnquotesTexts) {
    const struct {
        const char *document, *text;
    } cases[] = {
        {"<a>  42  </a>", "42"},
        {"<a>'ab  '</a>", "ab  "},
        {"<a>'abc'</a>", "'abc'"},
        {"<a>'abcde'</a>", "'abcde'"},
        {"<a><![CDATA['a<b ']]></a>", "a<b "},
    };
    for (const auto& [document, text] : cases)
        EXPECT_STREQ(Read(document).document_element().text().get(), text) << document;
}

TEST(PugiXML, ReadsFromEverywhere) {
    const TempFolder folder;
    pugi::xml_document doc;
    EXPECT_EQ(PugiXML::read_xml_from_buffer("", 0, doc), pugi::status_no_document_element);
    EXPECT_EQ(PugiXML::read_xml_from_file(folder.Path("missing.xml"), doc), eFMFileNotFound);
    EXPECT_EQ(PugiXML::read_xml_from_file(folder.Path(), doc), eFMFileNotFound);
    EXPECT_EQ(PugiXML::read_xml_from_file(folder.Write("text.xml", "abc"), doc), eXMLTreeEmpty);
    EXPECT_EQ(PugiXML::read_xml_from_file(folder.Write("bad.xml", "<a><b></a>"), doc), eXMLTreeNotValid);
    EXPECT_EQ(PugiXML::read_xml_from_file(folder.Write("é.xml", "<a>'abcd'</a>"), doc), 0);
    EXPECT_EQ(Written(doc), "<a>abcd</a>\n");

    std::string text = "<b>'abcd'</b>";
    EXPECT_EQ(PugiXML::read_xml_from_string_inplace(text, doc), 0);
    EXPECT_EQ(Written(doc), "<b>abcd</b>\n");
    Utils::KCStMemObj block("<c/>", 4);
    EXPECT_EQ(PugiXML::read_xml_from_mem_obj(block, doc), 0);
    EXPECT_EQ(PugiXML::KCPugiXMLBuilder(doc).BuildFromKCStMemObj_inplace(block), 0);
    EXPECT_EQ(Written(doc), "<c />\n");
}

TEST(PugiXML, WritesToEverywhere) {
    const TempFolder folder;
    const pugi::xml_document doc = Read("<a><b/></a>");
    const std::string plain = "<a>\n <b />\n</a>\n", declared = "<?xml version=\"1.0\"?>\n" + plain;
    EXPECT_EQ(PugiXML::write_xml_to_file(doc, folder.Path("new/a.xml"), 0), 0);
    EXPECT_EQ(folder.Read("new/a.xml"), declared);
    EXPECT_EQ(PugiXML::write_xml_to_file(doc, folder.Path("new"), 0), eFMWriteFailed);
    std::ostringstream stream;
    PugiXML::write_xml_to_stream(doc, stream);
    EXPECT_EQ(stream.str(), declared);

    std::string text = "old";
    Utils::KCStMemObj block("old", 3);
    PugiXML::write_xml_to_string(doc, text);
    PugiXML::write_xml_to_mem_obj(doc, block);
    EXPECT_EQ(text, plain);
    PugiXML::write_xml_to_string(doc.document_element().first_child(), text);
    PugiXML::write_xml_to_mem_obj(doc.document_element().first_child(), block);
    EXPECT_EQ(text, plain + "<b />\n");
    EXPECT_EQ(std::string(static_cast<char*>(block.GetPtr()), block.GetPtrSize()), text);
}

TEST(PugiXML, BecomesAnElementTreeAndBack) {
    const struct {
        const char *document, *tree;
    } cases[] = {
        {"<a x='1&amp;2'><b>t</b><c/></a>", "<a x=\"1&amp;2\">\n<b>t</b>\n<c/>\n</a>\n"},
        {"<a>one<b/>two<b/>three</a>", "<a>\nonetwothree\n<b/>\n<b/>\n</a>\n"},
        {"<a><![CDATA[x]]]]><![CDATA[>y]]></a>", "<a>\n<![CDATA[\nx]]]]><![CDATA[>y\n]]>\n</a>\n"},
    };
    for (const auto& [document, tree] : cases) {
        XML::CXMLElement element("old"), again("old");
        PugiXML::pugi_to_CXMLElement(Read(document).document_element(), &element);
        std::ostringstream written, rewritten;
        XML::WriteXMLToStream(written, element, true, false, 0);
        EXPECT_EQ(written.str(), tree);

        pugi::xml_document doc;
        PugiXML::CXMLElement_to_pugi(&element, doc.append_child("old"));
        PugiXML::pugi_to_CXMLElement(doc.document_element(), &again);
        XML::WriteXMLToStream(rewritten, again, true, false, 0);
        EXPECT_EQ(rewritten.str(), tree) << Written(doc);
    }
    // Values are cut after a whole character.
    XML::CXMLElement element("a");
    const std::string fits(254, 'x');
    element.AddAttrib("v", (fits + "é").c_str());
    pugi::xml_document doc;
    PugiXML::CXMLElement_to_pugi(&element, doc.append_child("old"));
    EXPECT_EQ(doc.document_element().attribute("v").value(), fits);

    PugiXML::pugi_to_CXMLElement({}, nullptr);
    PugiXML::CXMLElement_to_pugi(nullptr, {});
}

TEST(PugiXML, DeepTreesEndAtALimit) {
    std::string document;
    for (int i = 0; i < 100000; ++i) document += "<a>";
    for (int i = 0; i < 100000; ++i) document += "</a>";
    XML::CXMLElement element;
    PugiXML::pugi_to_CXMLElement(Read(document).document_element(), &element);
    EXPECT_EQ(element.CountSubElements(INT32_MAX), 512u);
}

TEST(PugiXML, DumpsToTheDesktop) {
    const TempFolder home;
    const ScopedEnvironment environment("HOME", home.Text().c_str());
    XML::CXMLElement element("a");
    for (int i = 0; i < 3; ++i) write_xml_to_desktop(&element, "Sub");
    write_xml_to_desktop(Read("<b/>").document_element(), "Nodes");
    const FM::KCStPath folder(eUserDomain, eDesktopFolder, "XMLWrite");
    EXPECT_TRUE(FM::KCStPath(folder, "Sub/2.xml").IsFile());
    EXPECT_TRUE(FM::KCStPath(folder, "Nodes/0.xml").IsFile());
}
