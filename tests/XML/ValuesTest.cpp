/*
 * Checks the readers and writers for single values in two flavours, one for XML::CXMLElement and
 * one for pugi nodes. READ_BOTH gives the same XML and start value to both readers; WRITTEN and
 * WRITTEN_PUGI give an empty element to a writer and return its text. Tables with a tree and a
 * pugi column record where the flavours differ, so a change to one of them shows up as a
 * difference here. Start values are chosen to tell a value that was read from one that was left
 * alone.
 */
#include "XML/Values.h"

#include "Files/Path.h"
#include "XML/PugiValues.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

#include <locale>

using testing::ElementsAre;

namespace {

/// Reads the same XML with both flavours; each starts from the value given.
template <class T, class ReadTree, class ReadNode> struct KSBoth {
    // Both begin as copies of start, so a reader that leaves its value alone shows the start value
    // in the result.
    T m_Tree, m_Pugi;
    KSBoth(const char* xml, T start, ReadTree readTree, ReadNode readNode) : m_Tree(start), m_Pugi(start) {
        const XML::CXMLElement element = XMLText::Element(xml);
        readTree(&element, m_Tree);
        const pugi::xml_document document = XMLText::Document(xml);
        readNode(document.document_element(), m_Pugi);
    }
};
// The readers take many types, and such a name can't be passed as an argument by itself, so
// generic lambdas wrap the calls. The types of KSBoth are deduced from them.
#define READ_BOTH(function, xml, start)                                                                      \
    KSBoth(                                                                                                  \
        xml, start, [](auto element, auto& value) { XML::function(element, value); },                        \
        [](auto node, auto& value) { PugiXML::function(node, value); })

/// What a writer makes of an empty element "e".
std::string Written(auto write) {
    // The writer's parameter type picks the branch: a lambda that takes an element pointer goes
    // here, one that takes a node goes below. The other branch isn't instantiated, so it needn't
    // compile for that writer.
    if constexpr (requires(XML::CXMLElement * element) { write(element); }) {
        XML::CXMLElement element("e");
        // Writers return their target, so that calls can be nested.
        EXPECT_EQ(write(&element), &element);
        return XMLText::Text(element);
    } else {
        pugi::xml_document document;
        const pugi::xml_node node = document.append_child("e");
        EXPECT_EQ(write(node), node);
        return XMLText::Text(node);
    }
}
// The target comes last in the writers, after however many arguments the value needs.
#define WRITTEN(function, ...)                                                                               \
    Written([&](XML::CXMLElement* target) { return XML::function(__VA_ARGS__, target); })
#define WRITTEN_PUGI(function, ...)                                                                          \
    Written([&](pugi::xml_node target) { return PugiXML::function(__VA_ARGS__, target); })

template <class T> void ExpectInt(const char* text, T start, T expected) {
    const std::string xml = std::string("<e>") + text + "</e>";
    const auto read = READ_BOTH(ReadFromXML_Int, xml.c_str(), start);
    EXPECT_EQ(read.m_Tree, expected) << text;
    EXPECT_EQ(read.m_Pugi, expected) << text;
}

} // namespace

TEST(Values, ANumberIsReadAsFarAsItGoes) {
    // Numbers out of range stop at the limit, so 40000 gives 32767. Reading ends at the first
    // character that doesn't fit: 12abc gives 12, and 0x10 gives 0 because only the digit before
    // the x counts. Text without a number gives 0, but an empty element keeps the 7.
    ExpectInt<short>("40000", 7, 32767);
    ExpectInt<short>("12abc", 7, 12);
    ExpectInt<int>("abc", 7, 0);
    ExpectInt<int>("0x10", 7, 0);
    ExpectInt<int>("", 7, 7);
    ExpectInt<int64_t>("-9223372036854775808", 7, INT64_MIN);
    ExpectInt<uint64_t>("18446744073709551615", 7, UINT64_MAX);
}

TEST(Values, TheFlavoursDifferInTruth) {
    // The tree flavour compares exact spelling, so False is true there, while pugi takes it as
    // false. On 1 the pugi flavour leaves the value as it was, which is why 1 stands here with
    // both start values. An empty element means true in both.
    const struct {
        const char* xml;
        bool start, tree, pugi;
    } cases[] = {
        {"<e>false</e>", true, false, false}, {"<e>no</e>", true, false, false},
        {"<e>False</e>", true, true, false},  {"<e>YES</e>", false, true, true},
        {"<e>1</e>", false, true, false},     {"<e>1</e>", true, true, true},
        {"<e/>", false, true, true},
    };
    for (const auto& c : cases) {
        const auto read = READ_BOTH(ReadFromXML_Bool, c.xml, c.start);
        EXPECT_EQ(read.m_Tree, c.tree) << c.xml;
        EXPECT_EQ(read.m_Pugi, c.pugi) << c.xml;
    }
    bool value = true;
    // A missing node means false, unlike an empty element.
    PugiXML::ReadFromXML_Bool({}, value);
    EXPECT_FALSE(value);

    const pugi::xml_document document = XMLText::Document("<e><Bold/></e>");
    PugiXML::ReadFromXML_SetBoolTrueIfSubElementExists(document.document_element(), "Thin", value);
    EXPECT_FALSE(value);
    PugiXML::ReadFromXML_SetBoolTrueIfSubElementExists(document.document_element(), "Bold", value);
    EXPECT_TRUE(value);
}

TEST(Values, NumberListsAreReadAppending) {
    // The 9 was there before and must stay in front. A minus ends the number before it, so 3-4 is
    // two numbers, and so is 1.5. Signs in a row combine: one minus in +-+3 gives -3, two in --6
    // give 6. A blank after a sign cancels it, and a sign at the end adds nothing.
    const struct {
        const char* xml;
        std::vector<int> expected;
    } ints[] = {
        {"<e>3-4</e>", {9, 3, -4}},
        {"<e>1.5</e>", {9, 1, 5}},
        {"<e>+-+3, 4 ;x5</e>", {9, -3, 4, 5}},
        {"<e>- 5 --6 -</e>", {9, 5, 6}},
        {"<e/>", {9}},
    };
    for (const auto& c : ints) {
        const auto read = READ_BOTH(ReadFromXML_Int_Vector, c.xml, std::vector<int>{9});
        EXPECT_EQ(read.m_Tree, c.expected) << c.xml;
        EXPECT_EQ(read.m_Pugi, c.expected) << c.xml;
    }
    // List entries wrap instead of stopping at the limit as single numbers do: 300 - 256 = 44.
    EXPECT_THAT(READ_BOTH(ReadFromXML_Int_Vector, "<e>300</e>", std::vector<signed char>{}).m_Tree,
                ElementsAre(44));

    // Runs of separators count as one, but a word counts as an entry and gives 0. Unlike the
    // integer readers, this one understands hexadecimal, so 0x10 is 16.
    const auto reals =
        READ_BOTH(ReadFromXML_Float_Vector, "<e>1,,2;;3\nabc 1.5e3\t0x10</e>", std::vector<double>{9});
    EXPECT_THAT(reals.m_Tree, ElementsAre(9, 1, 2, 3, 0, 1500, 16));
    EXPECT_EQ(reals.m_Pugi, reals.m_Tree);
}

TEST(Values, NumberListsBreakAfterTenAndReadBackEqual) {
    const std::vector<int> twelve{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const char* lines = "<e>1 2 3 4 5 6 7 8 9 10\n11 12</e>";
    EXPECT_EQ(WRITTEN(WriteToXML_Int_Array, twelve.data(), twelve.size()), lines);
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_Int_Array, twelve.data(), twelve.size()), lines);
    // Exactly ten numbers end without a line break: it is written before the eleventh, not after
    // the tenth. The vector writers never break these lines.
    EXPECT_EQ(WRITTEN(WriteToXML_Int_Array, twelve.data(), 10), "<e>1 2 3 4 5 6 7 8 9 10</e>");
    EXPECT_EQ(WRITTEN(WriteToXML_Int_Vector, twelve), "<e>1 2 3 4 5 6 7 8 9 10 11 12</e>");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_Int_Vector, twelve), "<e>1 2 3 4 5 6 7 8 9 10 11 12</e>");

    // Numbers are written with up to twenty significant digits, more than the 17 that bring back
    // any double exactly. A float is widened first, which shows the digits of its real value.
    const std::vector<float> floats{0.1f, 0.5f};
    const std::vector<double> doubles{0.1, 1e21};
    EXPECT_EQ(WRITTEN(WriteToXML_Float_Vector, floats), "<e>0.10000000149011611938 0.5</e>");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_Float_Vector, doubles), "<e>0.10000000000000000555 1e+21</e>");
}

TEST(Values, AnElementKeepsItsTextBeforeAListAndANodeDoesNot) {
    const std::vector<int> values{1, 2}, none;
    XML::CXMLElement element("e", "0 ");
    // The inner call runs first and returns the element for the outer one. An empty list adds
    // nothing, so the text goes from "0 " to "0 1 2".
    XML::WriteToXML_Int_Vector(values, XML::WriteToXML_Int_Vector(none, &element));
    EXPECT_EQ(element.m_Text, "0 1 2");
    pugi::xml_document document = XMLText::Document("<e>0</e>");
    PugiXML::WriteToXML_Int_Vector(values, document.document_element());
    EXPECT_STREQ(document.document_element().text().get(), "1 2");
    // In the pugi flavour an empty list clears the text.
    PugiXML::WriteToXML_Int_Vector(none, document.document_element());
    EXPECT_STREQ(document.document_element().text().get(), "");
}

TEST(Values, GeometryIsWrittenInFixedNamesAndOrder) {
    const KCPoint2D<short> point(3, -4);
    EXPECT_EQ(WRITTEN(WriteToXML_KCPoint, point), R"(<e h="3" v="-4"/>)");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KCPoint, point), R"(<e h="3" v="-4"/>)");
    // The tree flavour writes a fixed number of decimals, 5 for float and 10 for double
    // coordinates, but 6 for sizes. Pugi leaves out the zeros at the end.
    const KCPoint2D<float> floatPoint(12.5f, 0);
    EXPECT_EQ(WRITTEN(WriteToXML_KCPoint, floatPoint), R"(<e h="12.50000" v="0.00000"/>)");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KCPoint, floatPoint), R"(<e h="12.5" v="0"/>)");
    // A number this large gets an exponent instead of 41 digits.
    const KCPoint2D<double> hugePoint(1e40, 0.25);
    EXPECT_EQ(WRITTEN(WriteToXML_KCPoint, hugePoint), R"(<e h="1e+40" v="0.2500000000"/>)");

    // Rectangles store edges but are written as extents: width 110 - 10 = 100, height 70 - 20 =
    // 50.
    const KURect<short> rect(20, 10, 70, 110);
    const char* rectText = R"(<e left="10" top="20" width="100" height="50"/>)";
    EXPECT_EQ(WRITTEN(WriteToXML_KURect, rect), rectText);
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KURect, rect), rectText);

    const KCSize2D<double> size(12.5, 3);
    EXPECT_EQ(WRITTEN(WriteToXML_KCSize, size), "<e><Width>12.500000</Width><Height>3.000000</Height></e>");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KCSize, size), "<e><Width>12.5</Width><Height>3</Height></e>");
    // This width doesn't fit a signed 32-bit number, so it has to be written as unsigned.
    const KCSize2D<unsigned int> intSize(4000000000u, 3);
    EXPECT_EQ(WRITTEN(WriteToXML_KCSize, intSize), "<e><Width>4000000000</Width><Height>3</Height></e>");
}

TEST(Values, PointsAreReadFromEitherName) {
    const KCPoint2D<double> start(1, 2);
    // The name h goes before x. If a coordinate is missing among the attributes, the tree flavour
    // sets it to 0 and pugi keeps it. With sub-elements present the tree flavour reads those and
    // ignores the attributes, and the last of a repeated name counts: h becomes 6, while pugi
    // stays with the attribute's 3.
    const struct {
        const char* xml;
        KCPoint2D<double> tree, pugi;
    } cases[] = {
        {R"(<e h="3.5" x="9" v="-4"/>)", {3.5, -4}, {3.5, -4}},
        {R"(<e x="7"/>)", {7, 0}, {7, 2}},
        {R"(<e h="3" v="4"><other/></e>)", {1, 2}, {3, 4}},
        {R"(<e h="3"><h>5</h><h>6</h></e>)", {6, 2}, {3, 2}},
        {R"(<e h="nan" v="x"/>)", {0, 0}, {0, 0}},
    };
    for (const auto& c : cases) {
        const auto read = READ_BOTH(ReadFromXML_KCPoint, c.xml, start);
        EXPECT_EQ(read.m_Tree, c.tree) << c.xml;
        EXPECT_EQ(read.m_Pugi, c.pugi) << c.xml;
    }
    KCPoint2D<short> point(1, 2);
    // Without a node the reader returns false and leaves the point alone.
    EXPECT_FALSE(PugiXML::ReadFromXML_KCPoint({}, point));
    EXPECT_EQ(point, KCPoint2D<short>(1, 2));
}

TEST(Values, SizesAreReadFromSubElements) {
    // Of two Width elements the tree flavour takes the last and pugi the first. The lower-case
    // name doesn't match, and the missing Height keeps its 6.
    const auto read = READ_BOTH(ReadFromXML_KCSize, "<e><Width>1</Width><width>8</width><Width>2</Width></e>",
                                KCSize2D<int>(5, 6));
    EXPECT_EQ(read.m_Tree, KCSize2D<int>(2, 6));
    EXPECT_EQ(read.m_Pugi, KCSize2D<int>(1, 6));
}

TEST(Values, RectanglesTakeEdgesOrExtents) {
    const KURect<int> start(1, 2, 3, 4); // top, left, bottom, right
    // An extent goes before the opposite edge: left 10 and width 30 give right 40, not 50. A width
    // of 0 counts as absent in the tree flavour, so right stays 50, but pugi uses it and gets 10.
    // Pugi also sets a missing top to 0, where the tree flavour keeps 1. In the last case the
    // sub-elements give bottom 1 + 5 = 6, which pugi doesn't see.
    const struct {
        const char* xml;
        KURect<int> tree, pugi;
    } cases[] = {
        {R"(<e left="10" top="20" width="100" height="50"/>)", {20, 10, 70, 110}, {20, 10, 70, 110}},
        {R"(<e left="10" right="50" width="0"/>)", {1, 10, 3, 50}, {0, 10, 3, 10}},
        {R"(<e left="10" right="50" width="30"/>)", {1, 10, 3, 40}, {0, 10, 3, 40}},
        {R"(<e left="9"><left>10</left><height>5</height></e>)", {1, 10, 6, 4}, {0, 9, 3, 4}},
    };
    for (const auto& c : cases) {
        const auto read = READ_BOTH(ReadFromXML_KURect, c.xml, start);
        EXPECT_EQ(read.m_Tree, c.tree) << c.xml;
        EXPECT_EQ(read.m_Pugi, c.pugi) << c.xml;
    }
    // Sums keep their fractions: 0.5 + 1.25 = 1.75.
    const auto exact = READ_BOTH(ReadFromXML_KURect, R"(<e left="0.5" width="1.25"/>)", KURect<double>());
    EXPECT_EQ(exact.m_Tree, KURect<double>(0, 0.5, 0, 1.75));
    EXPECT_EQ(exact.m_Pugi, exact.m_Tree);
}

TEST(Values, ImagesHaveANumberAndAType) {
    // The number -1 stands for no image, and nothing is written for it.
    const short none = -1, image = 130;
    const KCFixedString<63> type("PNG_");
    EXPECT_EQ(WRITTEN(WriteToXML_Image, none, type), "<e/>");
    EXPECT_EQ(WRITTEN(WriteToXML_Image, image, type), R"(<e><Image ResID="130" Type="PNG_"/></e>)");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_Image, none, type), "<e/>");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_Image, image, type), R"(<e><Image ResID="130" Type="PNG_"/></e>)");

    // Pugi accepts the name Images as well. A missing ResID gives 0, while an element of another
    // name leaves the number alone.
    const struct {
        const char* xml;
        short tree, pugi;
    } cases[] = {{R"(<Image ResID="130" Type="PNG_"/>)", 130, 130},
                 {R"(<Images ResID="130" Type="PNG_"/>)", 5, 130},
                 {R"(<Image Type="PNG_"/>)", 0, 0},
                 {R"(<Picture ResID="130"/>)", 5, 5}};
    for (const auto& c : cases) {
        short tree = 5, pugi = 5;
        KCFixedString<63> type;
        const XML::CXMLElement element = XMLText::Element(c.xml);
        XML::ReadFromXML_Image(&element, tree, type);
        // None of the elements holds a 5, so a 5 means that nothing was read and the type must
        // still be empty. This check has to come before the pugi reader, which fills the same
        // variable.
        EXPECT_EQ(type, tree == 5 ? "" : "PNG_") << c.xml;
        PugiXML::ReadFromXML_Image(XMLText::Document(c.xml).document_element(), pugi, type);
        EXPECT_EQ(tree, c.tree) << c.xml;
        EXPECT_EQ(pugi, c.pugi) << c.xml;
    }
    short resID = 5;
    KCFixedString<63> unchanged("x");
    XML::ReadFromXML_Image(nullptr, resID, unchanged);
    PugiXML::ReadFromXML_Image({}, resID, unchanged);
    EXPECT_EQ(resID, 5);
    EXPECT_EQ(unchanged, "x");
}

TEST(Values, TextsAreCutAtDelimiters) {
    // Several delimiters in a row, or one at either end, make no empty pieces. Blanks are kept, as
    // in " c". Without delimiters the whole text is one piece, and an empty text gives none.
    const struct {
        const char *text, *delimiters;
        std::vector<std::string> pieces;
    } cases[] = {
        {"a,,b; c", ",;", {"a", "b", " c"}}, {";a,", ",;", {"a"}}, {"a b", "", {"a b"}}, {"", ",", {}}};
    for (const auto& c : cases) {
        std::vector<std::string> tree, pugi;
        const XML::CXMLElement element("e", c.text);
        XML::ReadFromXML_String_Vector(&element, tree, c.delimiters);
        pugi::xml_document document;
        document.append_child("e").text() = c.text;
        PugiXML::ReadFromXML_String_Vector(document.document_element(), pugi, c.delimiters);
        EXPECT_EQ(tree, c.pieces) << c.text;
        EXPECT_EQ(pugi, c.pieces) << c.text;
    }
}

TEST(Values, CodesAreReadInApostrophesAndWithout) {
    EXPECT_EQ(WRITTEN(WriteToXML_KCFourCC, "XMLR"), "<e>'XMLR'</e>");
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KCFourCC, "XMLR"), "<e>XMLR</e>");
    const struct {
        const char *text, *tree, *pugi;
    } cases[] = {{"'XMLR'", "XMLR", "XMLR"}, {"XMLR", "XMLR", "XMLR"},   {"ABCDE", "????", "ABCD"},
                 {"'AB'", "????", "????"},   {"'ABCDE", "ABCD", "ABCD"}, {"", "????", "????"}};
    for (const auto& c : cases) {
        KCFourCC tree;
        const XML::CXMLElement element("e", c.text);
        XML::ReadFromXML_KCFourCC(&element, tree);
        pugi::xml_document document;
        document.append_child("e").text() = c.text;
        EXPECT_EQ(tree, KCFourCC(c.tree)) << c.text;
        EXPECT_EQ(PugiXML::ReadFromXML_KCFourCC(document.document_element()), KCFourCC(c.pugi)) << c.text;
    }
}

TEST(Values, ColorsAreReadByChannel) {
    const KCRGBAColor color(1, 2, 3, 255);
    const char* text = R"(<e red="1" green="2" blue="3" alpha="255"/>)";
    EXPECT_EQ(WRITTEN(WriteToXML_KCRGBAColor, color), text);
    EXPECT_EQ(WRITTEN_PUGI(WriteToXML_KCRGBAColor, color), text);
    // With attributes, a missing channel becomes 255 and one that isn't a number becomes 0. Names
    // are matched by case, so Green is missing. With sub-elements the tree flavour reads those
    // alone and keeps the other channels; 300 wraps to 300 - 256 = 44. Pugi looks at attributes
    // alone, so Red leaves it all at 255.
    const struct {
        const char* xml;
        KCRGBAColor tree, pugi;
    } cases[] = {
        {text, color, color},
        {R"(<e red="10" green="20"/>)", {10, 20, 255, 255}, {10, 20, 255, 255}},
        {R"(<e red="x" Green="20"/>)", {0, 255, 255, 255}, {0, 255, 255, 255}},
        {R"(<e><Red>300</Red></e>)", {44, 2, 3, 255}, {255, 255, 255, 255}},
        {R"(<e red="10"><other/></e>)", color, {10, 255, 255, 255}},
    };
    for (const auto& c : cases) {
        const auto read = READ_BOTH(ReadFromXML_KCRGBAColor, c.xml, color);
        EXPECT_EQ(read.m_Tree, c.tree) << c.xml;
        EXPECT_EQ(read.m_Pugi, c.pugi) << c.xml;
    }
}

TEST(Values, OnlyValidPathsReplaceAPath) {
    const FM::KCStPath path("/tmp/some/file.txt");
    // The written form isn't spelled out here: both flavours have to agree on it and read it back
    // to the same path.
    const std::string written = WRITTEN(WriteToXML_KTPathRef, path);
    EXPECT_EQ(written, WRITTEN_PUGI(WriteToXML_KTPathRef, path));
    const FM::KCStPath other("/tmp/other");
    const auto same = READ_BOTH(ReadFromXML_KTPathRef, written.c_str(), other);
    EXPECT_EQ(same.m_Tree, path);
    EXPECT_EQ(same.m_Pugi, path);
    // A relative path isn't accepted, so the path from before stays.
    const auto relative = READ_BOTH(ReadFromXML_KTPathRef, "<e>some/file.txt</e>", other);
    EXPECT_EQ(relative.m_Tree, other);
    EXPECT_EQ(relative.m_Pugi, other);
}

TEST(Values, SquareBracketsAsEntities) {
    // The ampersand isn't escaped, so this alone doesn't make text ready for XML.
    EXPECT_EQ(XML::InsertCDATAEntities("a[1]&"), "a&lsqb;1&rsqb;&");
    // Entities are matched by case and need their semicolon; anything else is kept as it is.
    EXPECT_EQ(PugiXML::RemoveCDATAEntities("a&lsqb;1&rsqb;&LSQB;&lsqb"), "a[1]&LSQB;&lsqb");
}

TEST(Values, TheLocaleOfTheProcessDoesNotMatter) {
    // With this locale, plain stream output would write 0,5 for a half and 1.000 for a thousand.
    struct Comma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    // The locale takes over the new facet and deletes it, so nothing has to be freed here.
    const std::locale before = std::locale::global(std::locale(std::locale::classic(), new Comma));
    const KURect<double> rect(0.5, 1000, 2000.5, 3000);
    const std::string tree = WRITTEN(WriteToXML_KURect, rect), pugi = WRITTEN_PUGI(WriteToXML_KURect, rect);
    const auto read = READ_BOTH(ReadFromXML_KURect, tree.c_str(), KURect<double>());
    // The old locale comes back after all writing and reading but before the checks, so a failed
    // check can't leave the comma to later tests.
    std::locale::global(before);
    EXPECT_EQ(pugi, R"(<e left="1000" top="0.5" width="2000" height="2000"/>)");
    EXPECT_EQ(read.m_Tree, rect);
    EXPECT_EQ(read.m_Pugi, rect);
}
