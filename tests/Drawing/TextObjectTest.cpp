/*
 * Checks how a text object measures, shortens, draws and stores its text, and how font
 * descriptions compare. The fixture gives each of its tests a fresh text and a fresh stream
 * writer. Expected widths come from measuring other strings with the same object instead of from
 * fixed numbers, so the tests don't depend on the exact widths of a font's letters. The drawing
 * tests read the commands back from the stream, which is cleared between drawings.
 */
#include "Drawing/TextObject.h"

#include "XML/Element.h"
#include "support/StreamRecords.h"

namespace {

using namespace PluginViewManager;

struct Truncated {
    std::string text;
    unsigned int width;
};

struct TextObject : testing::Test {
    unsigned int Width(const std::string& of) {
        return static_cast<unsigned int>(text.CalculateTextBox(of.c_str()).Width());
    }
    Truncated Truncate(const char* what, const char* replacement, unsigned int pixels, int mode,
                       bool spaces = false) {
        // The result starts as "before", so a call that leaves it untouched can be told from one
        // that empties it. The mode is a plain number here so that a test can pass one that
        // doesn't exist, such as 9.
        KCFixedString<1023> result("before");
        const unsigned int width =
            text.TruncateStringToPixelsSize(what, replacement, pixels, static_cast<ETruncationTextMode>(mode),
                                            spaces ? eRemoveSpaces : eLeaveSpaces, result);
        return {result.c_str(), width};
    }

    KCTextObject text;
    kvGS::KCGraphicStreamBinaryWriter writer;
};

TEST_F(TextObject, MeasuresTexts) {
    EXPECT_EQ(text.CalculateTextBox(""), KCSize2D<short>());
    EXPECT_EQ(text.CalculateTextBox("i").Height(), 12);
    EXPECT_LT(Width("i"), Width("W"));
    EXPECT_LT(Width("Gr"), Width("Grö"));
    EXPECT_GT(Width(std::string(250, 'W')), 200 * Width("i"));
    const unsigned int regular = Width("Threshold");
    text.SetBold(true);
    EXPECT_GT(Width("Threshold"), regular);

    // The own text is measured only when it changes.
    text.SetText("Gain");
    const short width = text.GetTextWidth(nullptr);
    // Setting the same text again doesn't count as a change, so the stored width is still that of
    // size 12. Passing the text as an argument measures it afresh, at 48.
    text.SetTextSize(48);
    text.SetText("Gain");
    EXPECT_EQ(text.GetTextWidth(nullptr), width);
    EXPECT_GT(text.GetTextWidth("Gain"), 2 * width);
    EXPECT_EQ(text.GetTextHeight("Gain"), 48);
    // In UTF-8 the "ö" takes two bytes, which makes 256 in all. A cut after 255 would keep half of
    // it, so both of its bytes go.
    text.SetText((std::string(254, 'i') + "ö").c_str());
    EXPECT_EQ(text.GetText(), std::string(254, 'i')) << "it is cut after a whole character";
}

TEST_F(TextObject, MeasuresWhatTheFontLacksInAnotherOne) {
    text.SetTextSize(48);
    text.SetFontName("DejaVu Sans");
    const unsigned int width = Width("ששש");
    // The widths can agree only if the missing letters are measured with a font that has them, not
    // as this font's placeholder boxes.
    text.SetFontName("DejaVu Serif"); // without Hebrew
    EXPECT_EQ(Width("ששש"), width);
}

TEST_F(TextObject, LeavesTextsThatFit) {
    const unsigned int width = Width("Out put");
    for (const int mode : {0, 1, 2, 3, 4}) {
        EXPECT_EQ(Truncate("Out put", "...", width, mode).text, "Out put");
        // A width of 0 means no limit, whatever the mode.
        EXPECT_EQ(Truncate("Out put", "...", 0, mode).text, "Out put");
    }
    EXPECT_EQ(Truncate("Out put", "...", 1, 0, true).text, "Out put");
    EXPECT_EQ(Truncate("Out put", "...", Width("Output"), 2, true).text, "Output");
    EXPECT_EQ(Truncate("Out put", "...", 1, 9).text, "before");
}

TEST_F(TextObject, CutsInTheMiddleAndAtTheEnd) {
    const std::string name = "abcdefghijk"; // 5 and 6 characters
    // One pixel too few costs one character, the "f" right after the first five. With still less
    // room the "g" goes next, so the gap grows to the right at first.
    const Truncated first = Truncate(name.c_str(), "", Width(name) - 1, 1);
    EXPECT_EQ(first.text, "abcdeghijk");
    EXPECT_EQ(first.width, Width("abcdeghijk"));
    EXPECT_EQ(Truncate(name.c_str(), "", Width("abcdeghijk") - 1, 1).text, "abcdehijk");
    // If nothing of the name fits, the replacement remains, even where it is itself wider than the
    // limit.
    EXPECT_EQ(Truncate(name.c_str(), "..", 1, 1).text, "..");

    // The replacement counts towards the width: eight letters and the two dots fit here, a ninth
    // letter doesn't.
    EXPECT_EQ(Truncate(name.c_str(), "..", Width("abcdefgh..") + 1, 2).text, "abcdefgh..");
    EXPECT_EQ(Truncate(name.c_str(), "", 1, 2).text, "");
    EXPECT_EQ(Truncate("ööö", "", Width("ööö") - 1, 2).text, "öö");
}

TEST_F(TextObject, ShortensNames) {
    EXPECT_EQ(Truncate("Größe", "", 1, 3).text, "");
    // Mode 4 keeps the part up to the colon even when that alone is too wide, and shortens what
    // follows. Without a colon it gives the same as mode 3.
    EXPECT_EQ(Truncate("Gain: Größe", "", 1, 4).text, "Gain:");
    EXPECT_EQ(Truncate("Gain:", "", 1, 4).text, "Gain:");
    const Truncated labelled = Truncate("Gain: Output Level", "", Width("Gain: Output"), 4);
    EXPECT_TRUE(labelled.text.starts_with("Gain:")) << labelled.text;
    EXPECT_GT(labelled.text.size(), 8u);
    EXPECT_LE(labelled.width, Width("Gain: Output"));
    EXPECT_EQ(Truncate("Output Level", "", 40, 4).text, Truncate("Output Level", "", 40, 3).text);
}

TEST_F(TextObject, AlwaysEnds) {
    // These are malformed UTF-8: a lead byte without its follower, followers without a lead byte,
    // and bytes that UTF-8 doesn't use. A loop that steps by whole characters must still move on.
    // The last string is valid but 1024 bytes long, and byte 1023 falls inside its "ö".
    const std::string broken[] = {"\xC3", "\x80\x80\x80", "ab\xC3\xC3: \xFF\xFE z",
                                  std::string(1022, 'a') + "\xC3\xB6"};
    for (const std::string& what : broken)
        for (const int mode : {1, 2, 3, 4})
            EXPECT_LT(Truncate(what.c_str(), "", 1, mode).text.size(), what.size() + 1);
}

TEST_F(TextObject, Draws) {
    text.SetText("Hello");
    text.GetDrawInstructions(writer);
    {
        const StreamRecords records(writer);
        ASSERT_EQ(records.Names(), "font DataHere DrawText");
        const auto& font = records.As<kvGS::SGSFont>(0);
        EXPECT_STREQ(font.name, "Tahoma");
        EXPECT_EQ(font.font_size, 12);
        EXPECT_EQ(font.flags, 0);
        EXPECT_EQ(font.color, (kvGS::SGSRGBAColor{0, 0, 0, 255}));
        const auto& command = records.As<kvGS::SGSDrawText>(2);
        EXPECT_EQ(command.owner, reinterpret_cast<int64_t>(&text));
        EXPECT_EQ(command.horizontal, 0x68637472);
        EXPECT_EQ(command.vertical, 0x76637472);
    }
    writer.ClearStream();
    text.SetCurrentDrawPosition({3, 4});
    text.GetDrawInstructions(writer);
    {
        const StreamRecords records(writer);
        ASSERT_EQ(records.Names(), "font BeginFrame DataHere DrawText EndFrame");
        EXPECT_EQ(records.As<kvGS::SGSFrame>(1).rect, (kvGS::SGSRect{3, 4, text.GetTextWidth(nullptr), 12}));
    }
    writer.ClearStream();
    text.SetHidden(true);
    text.GetDrawInstructions(writer);
    EXPECT_EQ(StreamRecords(writer).size(), 0u);
}

TEST_F(TextObject, KeepsWhatADescriptionSays) {
    XML::CXMLElement font("Font");
    font.Add("Name", "Arial");
    font.Add("Size", "20");
    font.Add("Bold");
    // An entry with an OS attribute counts only if the list names Win. So the size stays 20 and
    // the text stays visible, while "Mac,Win" makes it italic.
    font.Add("Size", "30")->AddAttrib("OS", "Mac");
    font.Add("Hidden")->AddAttrib("OS", "Mac");
    font.Add("Italic")->AddAttrib("OS", "Mac,Win");
    font.Add("Alignment")->AddAttrib("Horizontal", "Right");
    // A colour that names just one channel gets 255 for the others, not the 0 of the default
    // black.
    font.Add("Color")->AddAttrib("red", 9);
    text.ReadFromXML(&font);
    EXPECT_FALSE(text.IsHidden());

    XML::CXMLElement written("Font");
    EXPECT_EQ(text.WriteToXML(&written), &written);
    KCTextObject again;
    again.ReadFromXML(&written);
    for (KCTextObject* object : {&text, &again}) {
        object->SetText("x");
        writer.ClearStream();
        object->GetDrawInstructions(writer);
        const StreamRecords records(writer);
        const auto& drawn = records.As<kvGS::SGSFont>(0);
        EXPECT_STREQ(drawn.name, "Arial");
        EXPECT_EQ(drawn.font_size, 20);
        EXPECT_EQ(drawn.flags, KCFontDescription::eBold | KCFontDescription::eItalic);
        EXPECT_EQ(drawn.color, (kvGS::SGSRGBAColor{9, 255, 255, 255}));
        EXPECT_EQ(records.As<kvGS::SGSDrawText>(2).horizontal, kvGS::eRight);
        EXPECT_EQ(records.As<kvGS::SGSDrawText>(2).vertical, kvGS::eVCenter);
    }
    EXPECT_EQ(text, again);
}

TEST(FontDescription, ComparesAndOrders) {
    const KCFontDescription small("Arial", 10), large("Arial", 12), other("Tahoma", 4);
    EXPECT_EQ(small, KCFontDescription("Arial", 10));
    EXPECT_NE(small, large);
    // A description without a name equals nothing, not even one built from the same values.
    // Ordering looks at the name first: "Arial" at 12 comes before "Tahoma" at 4.
    EXPECT_NE(KCFontDescription("", 10), KCFontDescription("", 10));
    EXPECT_LT(small, large);
    EXPECT_LT(large, other);
    EXPECT_TRUE(small.IsValid());
    EXPECT_FALSE(other.IsValid());
    EXPECT_FALSE(KCFontDescription("", 10).IsValid());
}

} // namespace
