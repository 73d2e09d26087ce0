#include "XML/Serializer.h"

#include "Core/Base64.h"
#include "Core/Color.h"
#include "Core/FourCC.h"
#include "Files/Path.h"
#include "XML/TreeBuilder.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct KSItem : XML::KCXMLable {
    KSItem() = default;
    KSItem(const char* name, size_t size) : m_Name(name), m_Size(size) {}
    bool operator==(const KSItem& other) const { return m_Name == other.m_Name && m_Size == other.m_Size; }

    void SerializeXML(XML::KCXMLSerializer& serializer) override {
        XML::KTIntConvertor size(m_Size);
        serializer.attrib_content("Name", m_Name).attrib_content("size", &size, 0);
    }

    KCFixedString<15> m_Name;
    size_t m_Size = 0;
};

struct KSRecord : XML::KCXMLable {
    void SerializeXML(XML::KCXMLSerializer& serializer) override {
        serializer.attrib_content("version", m_Version);
        serializer.element_name("Text", 0).element_content(m_Text);
        serializer.element_name("Group", 0).level_down();
        serializer.element_name("Gain", 0).element_content(m_Gain);
        serializer.element_name("Code", 0).element_content(m_Code);
        serializer.level_up().element_name("ID", 0).element_content(m_ID);
        serializer.element_name_and_bool_if_exist("Bold", m_Bold, true);
        serializer.element_name("Kind", 0).element_content_enum(m_Kind,
                                                                {{"one", 1}, {"two", 2}, {"zwei", 2}});
        serializer.element_name("First", 0).element_content(m_First);
        XML::KCStlContainerXMLSerializer("Item", m_Items).SerializeXML(serializer);
        serializer.element_name("Lines", 0).level_down();
        XML::KCFixedArrayXMLSerializer("string", m_Lines, 4, m_NumLines).SerializeXML(serializer);
        serializer.level_up();
    }

    KCFixedString<15> m_Version;
    std::string m_Text = "none";
    double m_Gain = 0;
    KCFourCC m_Code;
    KC16BytesID m_ID;
    bool m_Bold = false;
    int m_Kind = 0;
    KSItem m_First;
    std::vector<KSItem> m_Items;
    KCFixedString<15> m_Lines[4];
    size_t m_NumLines = 0;
};

/// Reads one field from the text of an element.
template <class T> T Content(const char* text, T start = {}) {
    XML::CXMLElement element("e", text);
    XML::KCXMLSerializerReader(&element).element_content(start);
    return start;
}

} // namespace

TEST(Serializer, ARecordReadsBackWhatItWrote) {
    KSRecord record;
    record.m_Version = "1.0";
    record.m_Text = "a & b";
    record.m_Gain = 1.5;
    record.m_Code = "abcd";
    record.m_ID = KC16BytesID("0123456789abcdef");
    record.m_Bold = true;
    record.m_Kind = 2;
    record.m_First = {"x", 9};
    record.m_Items = {{"a", 3}, {"b", 0}};
    record.m_Lines[0] = "first";
    record.m_Lines[1] = "second";
    record.m_NumLines = 2;

    XML::CXMLElement element("Record");
    EXPECT_EQ(std::as_const(record).WriteToXML(&element), &element);
    EXPECT_EQ(XMLText::Text(element),
              R"(<Record version="1.0"><Text>a &amp; b</Text><Group><Gain>1.5000000000</Gain>)"
              "<Code>abcd</Code></Group><ID>MDEy\nMzQ1Njc4OWFiY2RlZg==</ID><Bold/><Kind>two</Kind>"
              R"(<First Name="x" size="9"/><Item Name="a" size="3"/><Item Name="b"/>)"
              "<Lines><string>first</string><string>second</string></Lines></Record>");

    KSRecord read;
    read.m_Items = {{"kept", 1}};
    read.ReadFromXML(&element);
    EXPECT_EQ(read.m_Version, "1.0");
    EXPECT_EQ(read.m_Text, "a & b");
    EXPECT_EQ(read.m_Gain, 1.5);
    EXPECT_EQ(read.m_Code, KCFourCC("abcd"));
    EXPECT_EQ(read.m_ID, record.m_ID);
    EXPECT_TRUE(read.m_Bold);
    EXPECT_EQ(read.m_Kind, 2);
    EXPECT_EQ(read.m_First, record.m_First);
    EXPECT_THAT(read.m_Items, ElementsAre(KSItem("kept", 1), KSItem("a", 3), KSItem("b", 0)));
    EXPECT_EQ(read.m_NumLines, 2u);
    EXPECT_EQ(read.m_Lines[1], "second");
}

TEST(Serializer, AnEmptyElementChangesNothing) {
    KSRecord record;
    record.m_Version = "1.0";
    record.m_Gain = 1.5;
    record.m_Kind = 1;
    record.m_First = {"x", 9};
    record.m_Items = {{"a", 3}};
    XML::CXMLElement element("Record");
    record.ReadFromXML(&element);
    EXPECT_EQ(record.m_Version, "1.0");
    EXPECT_EQ(record.m_Text, "none");
    EXPECT_EQ(record.m_Gain, 1.5);
    EXPECT_EQ(record.m_Kind, 1);
    EXPECT_EQ(record.m_First, KSItem("x", 9));
    EXPECT_EQ(record.m_Items.size(), 1u);
}

TEST(Serializer, NumbersInElementsAndAttributesAreReadByTheirOwnRules) {
    EXPECT_EQ(Content<int>("12x", 5), 12);
    EXPECT_EQ(Content<int>("", 5), 0);
    EXPECT_EQ(Content<uint64_t>("18446744073709551615"), UINT64_MAX);
    EXPECT_EQ(Content<float>("0.5"), 0.5f);
    EXPECT_TRUE(Content<bool>(""));
    EXPECT_FALSE(Content<bool>("no", true));
    EXPECT_TRUE(Content<bool>("False"));
    EXPECT_EQ(Content<KCFourCC>("'abcd"), KCFourCC("abcd"));
    EXPECT_EQ(Content<KCFourCC>("abcde", "good"), KCFourCC("????"));
    EXPECT_EQ(Content<KCFourCC>("", "good"), KCFourCC("good"));

    for (const auto& [text, expected] :
         {std::pair{"12x", size_t{5}}, {"-7", size_t(-7)}, {"", 5}, {" 8", 8}}) {
        XML::CXMLElement element("e");
        element.AddAttrib("size", text);
        KSItem item("", 5);
        item.ReadFromXML(&element);
        EXPECT_EQ(item.m_Size, expected) << text;
    }
}

TEST(Serializer, NumbersAreWrittenWhole) {
    XML::CXMLElement element("e");
    XML::KCXMLSerializerWriter writer(&element);
    const auto written = [&](auto value) {
        writer.element_content(value);
        return element.m_Text;
    };
    EXPECT_EQ(written(0.1f), "0.1000000015");
    EXPECT_EQ(written(1e30), "1e+30");
    EXPECT_EQ(written(INT64_MIN), "-9223372036854775808");
    EXPECT_EQ(written(static_cast<unsigned short>(65535)), "65535");
    EXPECT_EQ(written(true), "true");
}

TEST(Serializer, CodesKeepTheirBlanksInAFile) {
    for (const KCFourCC code : {"AU  ", "    ", "ab c"}) {
        KCFourCC written = code, fromTree, fromFile;
        XML::CXMLElement tree("e"), file;
        XML::KCXMLSerializerWriter(&tree).element_content(written);
        XML::KCXMLSerializerReader(&tree).element_content(fromTree);
        EXPECT_EQ(fromTree, code);

        std::string text;
        XML::CXMLTreeBuilder(tree).WriteToString(text);
        XML::CXMLTreeBuilder(file).BuildFromSingleBuffer(text.data(), text.size());
        XML::KCXMLSerializerReader(&file).element_content(fromFile);
        EXPECT_EQ(fromFile, code) << text;
    }
}

TEST(Serializer, ListsAreReadByPositionAmongEqualNames) {
    XML::CXMLElement element = XMLText::Element("<e><a>1</a><b>2</b><a>3</a><b>4</b><a>5</a></e>");
    XML::KCXMLSerializerReader reader(&element);
    EXPECT_EQ(reader.get_num_array_elements("a", 9), 3u);
    const auto read = [&](const char* name, size_t index) {
        int value = 0;
        reader.element_name(name, index).element_content(value);
        return value;
    };
    EXPECT_EQ(read("a", 0), 1);
    EXPECT_EQ(read("a", 2), 5);
    EXPECT_EQ(read("a", 1), 3);
    EXPECT_EQ(read("b", 1), 4);
    EXPECT_EQ(read("a", 1), 3);
    EXPECT_EQ(read("a", 3), 0);
    EXPECT_EQ(reader.CurrentElement(), nullptr);
    EXPECT_EQ(reader.level_down().get_num_array_elements("a", 9), 0u);
}

TEST(Serializer, AFixedArrayTakesWhatItHolds) {
    XML::CXMLElement element = XMLText::Element("<e><s>1</s><s>2</s><s>3</s><s>4</s><s>5</s><s>6</s></e>");
    int items[4] = {};
    size_t count = 0;
    XML::KCFixedArrayXMLSerializer("s", items, 4, count).ReadFromXML(&element);
    EXPECT_EQ(count, 4u);
    EXPECT_THAT(items, ElementsAre(1, 2, 3, 4));
}

TEST(Serializer, ElementsAreFilteredByAttribute) {
    const auto accepts = [](const char* xml, const char* value) {
        XML::CXMLElement element = XMLText::Element(xml);
        XML::KCXMLSerializerReader reader(&element);
        reader.filter_by_attrib("os", value);
        return reader.CurrentElement() != nullptr;
    };
    EXPECT_TRUE(accepts(R"(<e os="Win"/>)", "Win"));
    EXPECT_FALSE(accepts(R"(<e os="win"/>)", "Win"));
    EXPECT_FALSE(accepts(R"(<e os=""/>)", nullptr));
    EXPECT_TRUE(accepts("<e/>", "Win"));

    XML::CXMLElement element("e");
    XML::KCXMLSerializerWriter(&element).filter_by_attrib("os", "Win");
    EXPECT_EQ(XMLText::Text(element), R"(<e os="Win"/>)");
}

TEST(Serializer, ARecordCannotLeaveItsLevel) {
    struct KSLost : XML::KCXMLable {
        void SerializeXML(XML::KCXMLSerializer& serializer) override {
            serializer.level_up().level_up().element_name("inner", 0).level_down();
        }
    } lost;
    XML::CXMLElement element("e");
    XML::KCXMLSerializerWriter writer(&element);
    writer.level_up().element_name("lost", 0).element_content(lost);
    writer.element_name("next", 0);
    EXPECT_EQ(XMLText::Text(element), "<e><lost><inner/></lost><next/></e>");
}

TEST(Serializer, PathsAndColors) {
    FM::KCStPath path("/tmp/some/file.txt");
    KCRGBAColor color(1, 2, 3, 4);
    XML::CXMLElement element("e");
    XML::KCXMLSerializerWriter writer(&element);
    SerializeXML(SerializeXML(writer, path), color);
    FM::KCStPath readPath;
    KCRGBAColor readColor;
    XML::KCXMLSerializerReader reader(&element);
    SerializeXML(SerializeXML(reader, readPath), readColor);
    EXPECT_EQ(readPath, path);
    EXPECT_EQ(readColor, color);
    EXPECT_EQ(element.GetAttribString("blue"), "3");
}
