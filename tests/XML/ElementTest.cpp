#include "XML/Element.h"

#include "XML/ElementIndex.h"
#include "support/AllocationCount.h"

#include <gmock/gmock.h>
#include <locale>

using testing::ElementsAre;
using XML::CXMLElement;

namespace {

std::vector<std::string> Names(const CXMLElement& element) {
    std::vector<std::string> names;
    for (const CXMLElement* child : element.m_SubElements) names.push_back(child->m_Name.c_str());
    return names;
}

CXMLElement WithChildren(std::initializer_list<const char*> names) {
    CXMLElement root("Root");
    for (const char* name : names) root.Add(name);
    return root;
}

std::string Attrib(const CXMLElement& element, const char* name) {
    std::string value;
    return element.GetAttrib(name, value) ? value : "(none)";
}

} // namespace

TEST(Element, SaysWhetherItHasBeenMade) {
    CXMLElement nameless, named("a");
    EXPECT_EQ(nameless.GetError(), eXMLElementUninitalized);
    EXPECT_TRUE(named.IsValid());
    nameless.Clear();
    named.Clear();
    EXPECT_FALSE(nameless.IsValid());
    EXPECT_TRUE(named.IsValid());
    EXPECT_EQ(CXMLElement(std::string(70, 'x').c_str()).m_Name.size(), 63u);
}

TEST(Element, WritesNumbersAsTheClassicStreamDoes) {
    struct Comma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    const std::locale before;
    for (const std::locale& locale : {before, std::locale(before, new Comma)}) {
        std::locale::global(locale);
        EXPECT_EQ(CXMLElement("n", 2.0, nullptr).m_Text, "2");
        EXPECT_EQ(CXMLElement("n", 1000000.0, nullptr).m_Text, "1e+06");
        EXPECT_EQ(CXMLElement("n", 0.5, nullptr).m_Text, "0.500000");
        EXPECT_EQ(CXMLElement("n", 4e9, nullptr).m_Text, "4000000000.000000");
        EXPECT_EQ(CXMLElement("n", 0.5, std::dec).m_Text, "0.5");
        EXPECT_EQ(CXMLElement("n", 0.5, std::scientific).m_Text, "5.000000e-01");
        EXPECT_EQ(CXMLElement("n", 1234567, std::dec).m_Text, "1234567");
        EXPECT_EQ(CXMLElement("n", int64_t{-5000000000}, std::dec).m_Text, "-5000000000");
        EXPECT_EQ(CXMLElement("n", short{-1}, std::hex).m_Text, "ffff");
    }
    std::locale::global(before);
    EXPECT_EQ(CXMLElement("n", true).m_Text, "true");
    EXPECT_EQ(CXMLElement("n", reinterpret_cast<const unsigned char*>("\3abcd")).m_Text, "abc");
    EXPECT_EQ(CXMLElement("n", "abcd", 2).m_Text, "ab");
}

TEST(Element, KeepsAttributesInOrder) {
    CXMLElement element("e");
    element.AddAttrib("Name", "1");
    element.AddAttrib("a", "1");
    element.AddAttrib("a", "2");
    element.AddAttrib("Na", -12);
    element.SetAttrib("a", "a&\"b\"");
    element.SetAttrib("f", 0.25f);
    element.SetAttrib("Name", 7);
    EXPECT_EQ(element.GetAttribString(), "Name=\"7\"\ra=\"a&\"b\"\"\ra=\"2\"\rNa=\"-12\"\rf=\"0.25000\"\r");
    EXPECT_EQ(Attrib(element, "a"), "a&\"b\"");
    EXPECT_EQ(Attrib(element, "Na"), "-12");
    EXPECT_EQ(Attrib(element, "N"), "(none)");
    EXPECT_FALSE(element.AttribExists("Name2"));
    EXPECT_STREQ(element.GetAttribString("Name").c_str(), "7");
}

TEST(Element, NoValueCanForgeAnAttribute) {
    const char* value = "1\"\rID=\"7";
    CXMLElement added("e"), set("e"), listed("e");
    added.AddAttrib("x", value);
    set.AddAttrib("x", "");
    set.SetAttrib("x", value);
    std::vector<KCFixedStringPair<31, 255>> pairs;
    std::vector<std::pair<KCFixedString<31>, std::string>> strings;
    for (const CXMLElement* element : {&added, &set}) {
        EXPECT_EQ(Attrib(*element, "x"), value);
        EXPECT_STREQ(element->GetAttribString("x").c_str(), value);
        EXPECT_FALSE(element->AttribExists("ID"));
    }
    EXPECT_EQ(CXMLElement::StringToAttribVec(added.GetAttribString(), pairs), 0);
    EXPECT_EQ(CXMLElement::StringToAttribStdStringVec(added.GetAttribString(), strings), 0);
    ASSERT_EQ(pairs.size() + strings.size(), 2u);
    EXPECT_STREQ(pairs[0].m_Value.c_str(), value);
    EXPECT_EQ(strings[0].second, value);
    std::string written;
    CXMLElement::AttribVecToString(pairs, written);
    EXPECT_EQ(written, added.GetAttribString());
}

TEST(Element, FindsTheFirstOfTwoAttributesBehindAnyValue) {
    for (const char* value : {"", "=", "a=", "\r", "\rID=\"7", "\rID=\"7="}) {
        CXMLElement element("e");
        element.AddAttrib("x", value);
        element.AddAttrib("ID", 1);
        element.AddAttrib("ID", 2);
        EXPECT_EQ(element.GetAttribInt("ID"), 1) << value;
        EXPECT_EQ(Attrib(element, "x"), value);
    }
}

TEST(Element, SplitsAttributesUntilOneDoesNotEnd) {
    std::vector<KCFixedStringPair<31, 255>> pairs(1);
    EXPECT_EQ(CXMLElement::StringToAttribVec("", pairs), 0);
    EXPECT_EQ(CXMLElement::StringToAttribVec("a=\"1\"\rb=\"2\"\rrest", pairs), 0);
    EXPECT_EQ(pairs.size(), 3u);
    EXPECT_EQ(CXMLElement::StringToAttribVec("a=\"1\"\rb=\"2", pairs), eXMLAttribMissing);
    EXPECT_EQ(pairs.size(), 4u);
}

TEST(Element, ReadsNumbersFromAttributes) {
    CXMLElement element("e");
    for (const auto& [name, value] : {std::pair{"blank", " 42"},
                                      {"more", "12abc"},
                                      {"text", "abc"},
                                      {"large", "70000"},
                                      {"half", "0.5"},
                                      {"ID", "9"}})
        element.AddAttrib(name, value);
    int number = 5;
    short small = 5;
    float real = 5;
    EXPECT_TRUE(element.GetAttrib("blank", number));
    EXPECT_EQ(number, 42);
    EXPECT_FALSE(element.GetAttrib("more", number));
    EXPECT_FALSE(element.GetAttrib("missing", number));
    EXPECT_EQ(number, 42);
    EXPECT_FALSE(element.GetAttrib("large", small));
    EXPECT_EQ(small, 5);
    EXPECT_FALSE(element.GetAttrib("missing", real));
    EXPECT_EQ(real, 5);
    EXPECT_TRUE(element.GetAttrib("half", real));
    EXPECT_EQ(real, 0.5f);
    EXPECT_TRUE(element.GetAttrib("text", real));
    EXPECT_EQ(real, 0);
    EXPECT_EQ(element.GetAttribInt("more") + element.GetAttribInt("missing"), 0);
    EXPECT_TRUE(element.GetID(number));
    EXPECT_EQ(number, 9);
    KCFixedString<3> text("old");
    EXPECT_FALSE(element.GetAttrib("missing", text));
    EXPECT_TRUE(text.empty());
    EXPECT_TRUE(element.GetAttrib("large", text));
    EXPECT_STREQ(text.c_str(), "700");
}

TEST(Element, ReadingAnAttributeAllocatesNothing) {
    CXMLElement element("e");
    element.AddAttrib("text", std::string(200, 'x').c_str());
    element.AddAttrib("number", 5);
    KCFixedString<255> text;
    int number = 0;
    const int before = allocationCount;
    EXPECT_TRUE(element.GetAttrib("text", text) && element.GetAttrib("number", number));
    EXPECT_EQ(allocationCount, before);
}

TEST(Element, FindsCountsAndMovesChildren) {
    CXMLElement root = WithChildren({"P", "Q", "P", "R"}), target = WithChildren({"T"});
    root.m_SubElements[2]->m_Text = "second";
    EXPECT_EQ(root.SubElement("P"), root.m_SubElements[0]);
    EXPECT_EQ(root.SubElement("p"), nullptr);
    EXPECT_EQ(root.SubElement(nullptr), nullptr);
    EXPECT_EQ(root.SubElementText("none"), nullptr);
    EXPECT_EQ(root.MoveChildrenByName(target, "P"), 2);
    EXPECT_THAT(Names(root), ElementsAre("Q", "R"));
    EXPECT_THAT(Names(target), ElementsAre("T", "P", "P"));
    EXPECT_EQ(target.m_SubElements[2]->m_Text, "second");
    EXPECT_EQ(target.MoveChildrenByName(target, "T"), 1);
    EXPECT_THAT(Names(target), ElementsAre("P", "P", "T"));

    for (CXMLElement* child : root.m_SubElements)
        for (int i = 0; i < 3; ++i) child->Add(i == 2 ? "last" : "x");
    EXPECT_EQ(root.CountSubElements(0), 0u);
    EXPECT_EQ(root.CountSubElements(1), 2u);
    EXPECT_EQ(root.CountSubElements(2), 8u);
    EXPECT_GE(root.GetMemoryUsage(), 9 * sizeof(CXMLElement));
    root.PromoteSubElements();
    EXPECT_THAT(Names(root), ElementsAre("x", "x", "last", "x", "x", "last"));
    root.PromoteSubElements();
    EXPECT_TRUE(root.m_SubElements.empty());
}

TEST(Element, CopiesAreIndependentAndMovesTakeOver) {
    CXMLElement root = WithChildren({"a", "b"});
    root.m_SubElements[1]->m_IsCDATA = true;
    root.m_SubElements[1]->Add("c", "deep");
    root.m_SubElements[1]->AddAttrib("x", 1);
    root.SetError(eXMLElementIncomplete);

    CXMLElement copy = root, assigned = WithChildren({"old"});
    assigned = root;
    root.Clear();
    for (const CXMLElement* one : {&copy, &assigned}) {
        EXPECT_EQ(one->GetError(), eXMLElementIncomplete);
        ASSERT_THAT(Names(*one), ElementsAre("a", "b"));
        const CXMLElement& b = *one->SubElement("b");
        EXPECT_TRUE(b.m_IsCDATA);
        EXPECT_EQ(b.GetAttribInt("x"), 1);
        EXPECT_STREQ(b.SubElementText("c"), "deep");
    }
    assigned = std::move(copy);
    EXPECT_TRUE(copy.m_SubElements.empty());
    assigned = *assigned.SubElement("b"); // from inside itself
    EXPECT_STREQ(assigned.m_Name.c_str(), "b");
    assigned = std::move(*assigned.SubElement("c"));
    EXPECT_EQ(assigned.m_Text, "deep");
    EXPECT_TRUE(assigned.m_SubElements.empty());
}

TEST(Element, StandsAnyDepth) {
    constexpr int depth = 200000;
    CXMLElement root("a");
    CXMLElement* deepest = &root;
    for (int i = 0; i < depth; ++i) deepest = deepest->Add("a");
    deepest->AddAttrib("only", "Mono");
    CXMLElement copy = root;
    EXPECT_EQ(copy.CountSubElements(INT32_MAX), depth);
    EXPECT_EQ(FilterXMLTreeByAttrib(copy, {"only", "Stereo"}), depth - 1);
    EXPECT_EQ(XML::CMapNames(&copy).Count("a"), depth - 1);
}
