/*
 * Pins the exact names, hashes and texts that the format functions give for stream records. Tables
 * of input and expected output drive the name lookups, while the checksum and text tests feed in
 * records built on the spot, inline or pointing to a vector. The tests share no state, so their
 * order does not matter.
 */
#include "GraphicStream/Format.h"

#include "Core/FixedString.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using namespace kvGS;

// The record borrows the vector's memory and must be used while the vector lives. A temporary
// passed in the calls below lasts until its full expression ends, which covers the function that
// reads it.
template <class T> SGSData Pointing(const std::vector<T>& values, int type, int purpose) {
    return {{eDataPtr, sizeof(SGSData)},
            type,
            purpose,
            static_cast<int32_t>(values.size()),
            reinterpret_cast<uint64_t>(values.data())};
}

TEST(StreamFormat, NamesItsCodes) {
    const struct {
        uint32_t code;
        const char* name;
        // Two codes share the alternate name DataHere. An unknown code's text ends in its four
        // bytes, highest first.
        const char* alternate;
    } rows[] = {
        {0x4D545342, "BeginStream", "stream"},
        {0x4D524642, "BeginFrame", "frame"},
        {0x2A2A2A2A, "DataPtr", "DataHere"},
        {0x3E3E3E0D, "DataHere", "DataHere"},
        {0x4D455223, "Remark", "Remark"},
        {0x4C525552, "ResourcesBaseURL", "resources_base_url"},
        {0x636C7072, "Clip Rectangles", "Clip Rectangles"},
        {0x12345678, "Unknown GraphicStreamCommand \x12\x34\x56\x78",
         "Unknown GraphicStreamCommand \x12\x34\x56\x78"},
    };
    for (const auto& row : rows) {
        const auto code = static_cast<int32_t>(row.code);
        EXPECT_STREQ(GraphicStreamCommandToText(code, 0), row.name);
        EXPECT_STREQ(GraphicStreamCommandToText(code, 1), row.alternate);
    }
}

TEST(StreamFormat, FindsCodesByName) {
    // Column 0 does not find frame, while column 1 finds both frame and BeginFrame. DataHere in
    // column 1 must give 0x3E3E3E0D, although 0x2A2A2A2A has the same alternate name.
    const struct {
        const char* text;
        int column;
        uint32_t code;
    } cases[] = {{"frame", 1, 0x4D524642},    {"frame", 0, 0xBAADF00D},    {"DataPtr", 0, 0x2A2A2A2A},
                 {"DataHere", 0, 0x3E3E3E0D}, {"DataHere", 1, 0x3E3E3E0D}, {"BeginFrame", 1, 0x4D524642},
                 {"nothing", 1, 0xBAADF00D},  {nullptr, 0, 0xBAADF00D},    {"", 1, 0xBAADF00D}};
    for (const auto& c : cases)
        EXPECT_EQ(static_cast<uint32_t>(GraphicStreamTextToCommand(c.text, c.column)), c.code)
            << (c.text ? c.text : "");
}

TEST(StreamFormat, NamesLineFlags) {
    for (const auto flag :
         {SGSDrawVertices::eNoAntialias, SGSDrawVertices::eColorsInData, SGSDrawVertices::eDrawInXORMode})
        EXPECT_EQ(GraphicStreamTextToDrawLineFlags(GraphicStreamDrawLineFlagsToText(flag)), flag);
    EXPECT_STREQ(GraphicStreamDrawLineFlagsToText(SGSDrawVertices::eDrawInXORMode), "eDrawInXORMode");
    // Two flags combined, here 1 and 2, have no name of their own.
    EXPECT_EQ(GraphicStreamDrawLineFlagsToText(static_cast<SGSDrawVertices::EGSDrawLineFlags>(3)), nullptr);
    EXPECT_EQ(GraphicStreamTextToDrawLineFlags("none"), -1);
}

TEST(StreamFormat, ChecksumsCoverWhatARecordSays) {
    EXPECT_EQ(GSStructChecksum(SGSCommandHeader{eEndFrame, 8}), 0u);
    SGSFrameRotate rotate;
    rotate.angleDegrees = 90;
    rotate.xOffset = 10;
    rotate.yOffset = -20;
    EXPECT_EQ(GSStructChecksum(rotate), 0x467b49bb7e73fa81u);
    EXPECT_EQ(MurmurHash64A("\x01\x02", 2, 17), 0x0201u);
    EXPECT_EQ(MurmurHash64A("0123456789abcdef", 16, 17), 0xb19d325f5cc5469au);

    // Values inline and elsewhere count alike.
    const std::vector<short> values{1, 2, 3};
    // Size 36 is 28 bytes of record and 8 of payload. Count 3 covers 6 of those 8, so the 77 is
    // padding and must not enter the checksum.
    struct {
        SGSData header{{eDataHere, 36}, eInt16Data, ePoint2D, 3};
        short payload[4] = {1, 2, 3, 77};
    } here;
    EXPECT_EQ(GSStructChecksum(here.header), 0x10bdbe6249b3737fu);
    EXPECT_EQ(GSStructChecksum(Pointing(values, eInt16Data, ePoint2D)), 0x10bdbe6249b3737fu);

    // These sizes are below the 8 bytes of the header itself, so the checksum is 0.
    for (const int size : {7, 0, -100}) EXPECT_EQ(GSStructChecksum(SGSCommandHeader{eDrawOval, size}), 0u);
    here.header.count = -1;
    EXPECT_EQ(GSStructChecksum(here.header), 0u);
}

TEST(StreamFormat, WritesDataAsText) {
    const std::vector<short> twelve{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, -11, 12};
    // Starts with a character in it to show that output is appended. After ten values a line break
    // replaces the separator.
    std::string text = ">";
    EXPECT_STREQ(SGSDataToText(Pointing(twelve, eInt16Data, ePoint2D), " ", text),
                 ">1 2 3 4 5 6 7 8 9 10\n-11 12");
    text.clear();
    SGSDataToText(Pointing(std::vector<unsigned char>(20, 200), eUInt8Data, eRGBColor), ",", text);
    EXPECT_EQ(text, "200,200,200,200,200,200,200,200,200,200\n200,200,200,200,200,200,200,200,200,200");
    SGSDataToText(Pointing(std::vector<char>{'a', 'b'}, eCharData, eText), ",", text);
    EXPECT_EQ(text, "ab");
    SGSDataToText(Pointing(std::vector<float>{}, eFloatData, ePoint2D), ",", text);
    EXPECT_EQ(text, "ab");
    SGSDataToText(Pointing(std::vector<float>{0.5f}, eFloatData, ePoint2D), ",", text);
    EXPECT_EQ(text, "ab0.5");
    for (const int type : {int(eFloatData), int(eInt8Data)}) // values that are nowhere
        SGSDataToText({{eDataPtr, sizeof(SGSData)}, type, ePoint2D, 100}, ",", text);
    // The characters of an unknown type come out in reverse, rsid as disr. The text in front shows
    // that the two records without an address added nothing.
    SGSDataToText(Pointing(std::vector<int>{1}, StreamCode("rsid"), eText), ",", text);
    EXPECT_EQ(text, "ab0.5unknown data type disr");
}

TEST(StreamFormat, MatchesTypesAndPurposes) {
    EXPECT_TRUE(DataTypeToPurposeMatch(eInt16Data, ePoint3D));
    EXPECT_TRUE(DataTypeToPurposeMatch(eRectData, eClipRectangles));
    EXPECT_TRUE(DataTypeToPurposeMatch(eCharData, eMetaData));
    EXPECT_FALSE(DataTypeToPurposeMatch(eInt32Data, ePoint2D));
    EXPECT_FALSE(DataTypeToPurposeMatch(eInt8Data, eRGBColor));
    EXPECT_EQ(CloseCommandFromOpenCommand(eBeginStream), eEndStream);
    EXPECT_EQ(CloseCommandFromOpenCommand(eBeginFrame), eEndFrame);
    EXPECT_EQ(CloseCommandFromOpenCommand(eEndFrame), eIllegalCommand);
    // 60 less the 28 of the record leaves 32, two rectangles of 16 bytes. At size 28 nothing
    // follows the record, so there is no payload whatever the count says.
    EXPECT_EQ(SGSData({{eDataHere, 60}, eRectData, eClipRectangles, 2}).PayloadSize(), 32u);
    EXPECT_EQ(SGSData({{eDataHere, 28}, eText, eText, 2}).Payload(), nullptr);
}

TEST(StreamFormat, ConvertsCoreTypes) {
    // Core rectangles run top, left, bottom, right. So x is 20, y is 10, the width is 25 - 20 and
    // the height 5 - 10, which stays negative.
    EXPECT_EQ(KTRectsToSGSRect({10, 20, 5, 25}), (SGSRect{20, 10, 5, -5}));
    EXPECT_EQ(SGSRectToKTRects({20, 10, 5, -5}), (KURect<short>(10, 20, 5, 25)));
    KCFixedString<15> html;
    EXPECT_STREQ(SGSRGBAColorToHTMLColor({255, 16, 0, 7}, html), "#ff1000");
}

} // namespace
