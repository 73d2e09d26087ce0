/*
 * Checks a textured area under a curve and a list of texts by the drawing commands they put into a
 * binary stream and by the XML they write. A test builds the item from an XML description, draws
 * it into a writer and looks up the records by position, so the expected order of names also fixes
 * the indices used after it. The writer is cleared before it is used for another drawing.
 */
#include "Drawing/TextAndTexture.h"

#include "support/DrawItemCase.h"

#include <utility>

namespace {

using ShortPoint = KCPoint2D<short>;
using Texture = DrawItemCase<KCDrawGraph_ClippedTexture>;
using Texts = DrawItemCase<KCDrawGraph_Text>;

TEST(ClippedTexture, ShowsBelowTheCurve) {
    Texture texture(R"(<DrawClass><Image ResID="7"/><LineThickness>2</LineThickness></DrawClass>)");
    texture.SetPoints<ShortPoint>({{0, 500}, {1000, 600}});
    kvGS::KCGraphicStreamBinaryWriter writer;
    EXPECT_EQ(texture.GetDrawInstructions(writer), 0);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "BeginFrame DataHere ClipVertices DrawImage EndFrame DataHere DrawVertices");
    EXPECT_EQ(records.As<kvGS::SGSFrame>(0).rect, (kvGS::SGSRect{0, 0, 200, 100}));
    // Every curve point yields two vertices, one at the bottom, y = -1000, and one on the curve.
    // As a triangle strip these pairs cover the area below the line, and the image is clipped to
    // it.
    EXPECT_EQ(records.Values(1), (std::vector<short>{0, -1000, 0, 500, 1000, -1000, 1000, 600}));
    EXPECT_EQ(records.As<kvGS::SGSDrawVertices>(2).method, kvGS::eTriangleStrip);
    EXPECT_EQ(records.As<kvGS::SGSDrawImage>(3).ResID, 7);
    EXPECT_EQ(records.Values(5), (std::vector<short>{0, 500, 1000, 600}));
    EXPECT_EQ(records.As<kvGS::SGSDrawVertices>(6).stroke_width, 2);
    EXPECT_TRUE(texture.Written().find(R"(<Image ResID="7"/><LineColor )") != std::string::npos);

    texture.SetDrawableRect({0, 0, 7, 200}); // whose scale is no exact number
    writer.ClearStream();
    texture.GetDrawInstructions(writer);
    EXPECT_EQ(StreamRecords(writer).Values(1)[1], -1000);

    Texture empty;
    // Without an image, points or an area there is nothing to clip, but the frame and the line
    // commands still come.
    empty.SetDrawableRect({});
    writer.ClearStream();
    empty.GetDrawInstructions(writer);
    EXPECT_EQ(StreamRecords(writer).Names(), "BeginFrame EndFrame DataHere DrawVertices");
    EXPECT_EQ(empty.Written().find("<Image"), std::string::npos);
}

TEST(GraphTexts, AreDrawnOverTheirImage) {
    Texts texts(R"(<DrawClass><Image Type="BackGround" ResID="3"/><Image Type="Other" ResID="4"/>
        <ImageRect left="5" top="6" width="10" height="20"/>
        <TextItem><String>one</String></TextItem><TextItem><String>two</String></TextItem></DrawClass>)");
    kvGS::KCGraphicStreamBinaryWriter writer;
    EXPECT_EQ(texts.GetDrawInstructions(writer), 0);
    const StreamRecords records(writer);
    // A text takes three records, so the strings are at 3 and 6. The image of type "Other" isn't
    // drawn.
    ASSERT_EQ(records.Names(), "BeginFrame DrawImage font DataHere DrawText font DataHere DrawText EndFrame");
    EXPECT_EQ(records.As<kvGS::SGSFrame>(0).rect, (kvGS::SGSRect{5, 6, 10, 20}));
    EXPECT_EQ(records.As<kvGS::SGSDrawImage>(1).ResID, 3);
    EXPECT_EQ(records.Text(3), "one");
    EXPECT_EQ(records.Text(6), "two");
}

/// The plug-in finds its own texts where they were.
TEST(GraphTexts, AreThoseOfTheLastWindow) {
    const auto item = [](const char* text) {
        return std::string("<TextItem><String>") + text + "</String></TextItem>";
    };
    Texts texts(("<DrawClass>" + item("own") + "</DrawClass>").c_str());
    const auto all = [&texts] {
        std::string all;
        for (unsigned i = 0; i < texts.GetGraphSize(); ++i)
            all += texts.GetText(i)->GetText() + std::string(";");
        return all;
    };
    // The second reading replaces the text of the first instead of adding one, so "later" fits at
    // index 2. The description with just an ImageRect then leaves the texts alone.
    for (int i = 0; i < 2; ++i) texts.ReadForGUI(item("20 Hz"));
    KCFixedString<31> later("later");
    texts.SetText(2, later);
    texts.ReadForGUI("<ImageRect width='9' height='9'/>");
    EXPECT_EQ(all(), "own;20 Hz;later;");
    texts.ReadForGUI(item("low") + item("high"));
    EXPECT_EQ(all(), "own;low;high;later;");
    // This removes "later" and "high", the second of the two texts that were read. The next
    // reading must therefore replace one text, "low"; replacing two would take the new "later"
    // with it.
    for (int i = 0; i < 2; ++i) texts.PopBack();
    texts.SetText(2, later);
    texts.ReadForGUI(item("20 Hz"));
    EXPECT_EQ(all(), "own;20 Hz;later;");
    texts.Clear();
    // Clearing also forgets where the read texts were, so the next one goes to the end. Index 0 is
    // an empty text that fills the gap.
    texts.SetText(1, later);
    texts.ReadForGUI(item("20 Hz"));
    EXPECT_EQ(all(), ";later;20 Hz;");
}

TEST(GraphTexts, SurviveWritingAndReading) {
    Texts texts;
    KCFixedString<31> fourth("fourth");
    // Setting index 3 in an empty list makes four texts. The written DataSize keeps that number,
    // although three of them are empty.
    texts.SetText(3, fourth);
    ASSERT_EQ(texts.GetGraphSize(), 4u);
    texts.GetText(3)->SetCurrentDrawPosition({3, 4});
    EXPECT_EQ(texts.GetText(4), nullptr);
    EXPECT_STREQ(std::as_const(texts).GetText(4).GetText(), "");

    const std::string written = texts.Written();
    EXPECT_NE(written.find("<DataSize>4</DataSize>"), std::string::npos);
    Texts again(written.c_str());
    ASSERT_EQ(again.GetGraphSize(), 4u);
    EXPECT_STREQ(again.GetText(3)->GetText(), "fourth");
    EXPECT_EQ(again.GetText(3)->GetCurrentDrawPosition(), ShortPoint(3, 4));
    EXPECT_EQ(Texts("<DrawClass><DataSize>2</DataSize></DrawClass>").GetGraphSize(), 2u);

    PluginViewManager::KCTextObject copied = *again.GetText(3);
    // The list grows from four texts to six, and index 4, which the call skips, gets the text as
    // well. A copy is passed, not a reference into the list that is growing.
    again.SetText(5, copied);
    EXPECT_STREQ(again.GetText(4)->GetText(), "fourth");
    again.PopBack();
    EXPECT_EQ(again.GetGraphSize(), 5u);
    again.Clear();
    again.PopBack();

    Texts image(
        R"(<DrawClass><Image Type="BackGround" ResID="3"/><Flags><RelativeToGraphWin/></Flags></DrawClass>)");
    EXPECT_TRUE(
        image.Written().find(R"(<Image Type="BackGround" ResID="3"/><Flags><RelativeToGraphWin/></Flags>)") !=
        std::string::npos)
        << image.Written();
}

} // namespace
