/*
 * Checks what the stream writer puts into its block, byte by byte once and otherwise by reading
 * records back. Calls append records in order, and data comes before the command that uses it.
 * Large values can be referred to by address instead of copied, so the tests keep them alive until
 * the records are read. Scoped frame and stream writers add the end records, drop frames without
 * content and undo what they cannot finish. The last tests drive the writer into impossible sizes
 * and exhausted memory, where it has to leave a readable stream or none.
 */
#include "GraphicStream/Writer.h"

#include "GraphicStream/FontDescription.h"
#include "support/StreamRecords.h"

#include <optional>

#include <sys/resource.h>

namespace {

using namespace kvGS;
using Shorts = std::vector<short>;
using State = TBitVector<unsigned int>;

const KCRGBAColor Red(255, 0, 0, 255);

// Returns a copy, which stays valid when later writes move the writer's block.
std::vector<uint8_t> Bytes(KCGraphicStreamBinaryWriter& writer) {
    const Utils::KCStMemObj& stream = writer.GetStreamMemObj();
    const auto* first = static_cast<const uint8_t*>(stream.GetPtr());
    return {first, first + stream.GetPtrSize()};
}

TEST(StreamWriter, WritesALineToTheByte) {
    KCGraphicStreamBinaryWriter writer;
    writer.DrawLine(Red, {1, 2}, {3, 4}, 1, false, 0xFFFF);
    const uint8_t one[] = {0, 0, 0x80, 0x3F};
    // Numbers are stored low byte first. The data record takes 36 bytes: 28 of record, with the
    // count 4 and an address of zero, then four shorts. The draw command takes 48, and its last 12
    // are the scale factors appended below.
    std::vector<uint8_t> expected = {
        0x0D, '>', '>', '>', 36, 0, 0,   0, '1', '6', 'i', 'n', 'p', 'n', 't',  '2',  4,    0,
        0,    0,   0,   0,   0,  0, 0,   0, 0,   0,   1,   0,   2,   0,   3,    0,    4,    0,
        'd',  'V', 'I', 'N', 48, 0, 0,   0, 'p', 'r', 't', 's', 0,   0,   0x80, 0x3F, 0xFF, 0xFF,
        0,    0,   1,   0,   0,  0, 255, 0, 0,   255, 0,   0,   0,   0,   0,    0,    0,    0};
    for (int axis = 0; axis < 3; ++axis) expected.insert(expected.end(), one, one + 4);
    EXPECT_EQ(Bytes(writer), expected);
}

TEST(StreamWriter, RefersToLargeValues) {
    const short values[] = {1, 2, 3};
    // Three shorts are 6 bytes. Reaching the threshold makes the record refer to them, so 6 does
    // and 7 does not, while 0 switches referring off. Inline, 28 + 6 = 34 bytes are padded to 36.
    const struct {
        uint64_t threshold;
        int code, size;
    } cases[] = {{0, eDataHere, 36}, {6, eDataPtr, 28}, {7, eDataHere, 36}};
    for (const auto& c : cases) {
        KCGraphicStreamBinaryWriter writer(c.threshold);
        writer.Data(values, 3, ePoint2D);
        const StreamRecords records(writer);
        EXPECT_EQ(records.As<SGSData>(0).code, c.code);
        EXPECT_EQ(records.As<SGSData>(0).size, c.size);
        EXPECT_EQ(records.As<SGSData>(0).count, 3);
        EXPECT_EQ(records.Values(0), (Shorts{1, 2, 3}));
        EXPECT_EQ(records.As<SGSData>(0).Payload() == values, c.code == eDataPtr);
    }
    KCGraphicStreamBinaryWriter writer(1);
    const KCPoint2D<float> points[] = {{1, 2}, {3, 4}};
    // With a threshold of 1, values without any bytes still go inline, and DataHereStr ignores the
    // threshold. The others are referred to, so the array must outlive the reading.
    writer.Data(points, 2, ePoint2D)
        .DataStr("")
        .DataStr("abc")
        .DataHereStr("abcde")
        .Data(points, 0, ePoint2D);
    const StreamRecords records(writer);
    EXPECT_EQ(records.Names(), "DataPtr DataHere DataPtr DataHere DataHere");
    EXPECT_EQ(records.Values<float>(0), (std::vector<float>{1, 2, 3, 4}));
    EXPECT_EQ(records.As<SGSData>(1).size, 28);
    EXPECT_EQ(records.Text(2), "abc");
    EXPECT_EQ(records.As<SGSData>(3).size, 36);
    // Three records of 28 bytes come first. The fourth is 28 + 5 bytes padded to 36, and its last
    // byte is at offset 35.
    EXPECT_EQ(Bytes(writer).at(28 * 3 + 35), 0); // padding
}

TEST(StreamWriter, DrawsShapes) {
    KCGraphicStreamBinaryWriter writer;
    State antialias;
    writer.DrawArcLine(Red, 0, {0, 0, 40, 100}, 2, true, 0xAAAA)
        .DrawArcLine(Red, 180, {0, 0, 40, 100}, 2, false, 0xAAAA)
        .DrawSolidRect(Red, KURect<short>(1, 2, 3, 4))
        .DrawWireRect(Red, KURect<float>(1, 2, 3, 4), 3, 0xF0F0, &antialias)
        .DrawWireRect(Red, KURect<short>(1, 2, 3, 4), 3, 0xF0F0, nullptr)
        .DrawXORRect({1, 2, 3, 4});
    const StreamRecords records(writer);
    const Shorts corners{2, 1, 4, 1, 4, 3, 2, 3};
    // Angle 0 points up from (50, 50) and angle 180 points down.
    EXPECT_EQ(records.Values(0), (Shorts{50, 50, 50, 0}));
    EXPECT_EQ(records.Values(2), (Shorts{50, 50, 50, 100}));
    EXPECT_EQ(records.Values(4), corners);
    // The wire rectangle is a line strip, so it repeats the first corner to close. The solid one
    // is a polygon and needs four corners.
    EXPECT_EQ(records.Values<float>(6), (std::vector<float>{2, 1, 4, 1, 4, 3, 2, 3, 2, 1}));
    EXPECT_EQ(records.Values(8), (Shorts{2, 1, 4, 1, 4, 3, 2, 3, 2, 1}));
    EXPECT_EQ(records.Values(10), corners);
    // Flag 1 means no antialiasing. A null state for the wire rectangle sets it, while a state
    // with no bits set does not. XOR adds 4.
    const struct {
        int method;
        float width;
        unsigned pattern, flags;
    } commands[] = {{eLineStrip, 2, 0xAAAA, 0}, {eLineStrip, 2, 0xAAAA, 1}, {ePolygon, 1, 0xFFFF, 1},
                    {eLineStrip, 3, 0xF0F0, 0}, {eLineStrip, 3, 0xF0F0, 1}, {ePolygon, 1, 0xFFFF, 5}};
    for (size_t i = 0; i < std::size(commands); ++i) {
        // Each shape wrote its data first and its command second, so the commands have the odd
        // positions.
        const auto& command = records.As<SGSDrawVertices>(2 * i + 1);
        EXPECT_EQ(command.method, commands[i].method) << i;
        EXPECT_EQ(command.stroke_width, commands[i].width) << i;
        EXPECT_EQ(command.stroke_pattern, commands[i].pattern) << i;
        EXPECT_EQ(command.flags.Word(), commands[i].flags) << i;
    }
    EXPECT_EQ(records.As<SGSDrawVertices>(11).draw_color, (SGSRGBAColor{255, 255, 255, 255}));
}

TEST(StreamWriter, DrawsImages) {
    KCGraphicStreamBinaryWriter writer;
    const KURect<short> clip(1, 2, 11, 22);
    const State state(4);
    // A negative image number writes nothing, whatever the clips.
    writer.DrawPNG(short{-1}, state).DrawPNGAtPositionMultipleClips(-1, {5, 6}, {clip, clip}, state);
    EXPECT_TRUE(Bytes(writer).empty());

    // A single clip fits into the plain image command. Two or more are written as a data record of
    // rectangles in front of a command of another kind.
    writer.DrawPNGAtPositionMultipleClips(7, {5, 6}, {clip}, state)
        .DrawPNGAtPositionMultipleClips(7, {5, 6}, {clip, {0, 0, 1, 1}}, state)
        .DrawPNGScaledAndClipped("knob", {0, 0, 3, 4}, clip);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "DrawImage DataHere DrawImageMultipleClips DataHere DrawImage");
    const auto& clipped = records.As<SGSDrawImage>(0);
    EXPECT_EQ(clipped.draw_rect, (SGSRect{5, 6, 0, 0}));
    EXPECT_EQ(clipped.clip_rect, (SGSRect{2, 1, 20, 10}));
    EXPECT_EQ(clipped.state, state);
    EXPECT_EQ(records.Values<SGSRect>(1), (std::vector<SGSRect>{{2, 1, 20, 10}, {0, 0, 1, 1}}));
    EXPECT_EQ(records.As<SGSDrawImageMultipleClips>(2).position.y, 6);
    EXPECT_EQ(records.Text(3), "knob");
    // An image given by name has the name in the data record before it, and -100 in place of its
    // number.
    EXPECT_EQ(records.As<SGSDrawImage>(4).ResID, -100);
    EXPECT_EQ(records.As<SGSDrawImage>(4).draw_rect, (SGSRect{0, 0, 4, 3}));
}

TEST(StreamWriter, ClipsToRectangles) {
    KCGraphicStreamBinaryWriter writer;
    writer.ClipMultipleRects({}, {});
    EXPECT_TRUE(Bytes(writer).empty());
    // The second rectangle's top and left, 1 and 2, become the origin. {5, 6, 7, 8} has x 6 and y
    // 5, which turn into 4 and 4; width and height stay 2.
    writer.ClipMultipleRects({{1, 2, 3, 4}, {5, 6, 7, 8}}, {1, 2, 100, 100});
    const StreamRecords records(writer);
    EXPECT_EQ(records.Names(), "DataHere ClipMultipleRects");
    EXPECT_EQ(records.As<SGSData>(0).size, 60);
    EXPECT_EQ(records.Values<SGSRect>(0), (std::vector<SGSRect>{{0, 0, 2, 2}, {4, 4, 2, 2}}));
}

TEST(StreamWriter, WritesTextsAndFonts) {
    KCGraphicStreamBinaryWriter writer;
    const std::string longName(40, 'n');
    PluginViewManager::KCFontDescription font("Tahoma", 12);
    font.SetStyle(font.eBold, true);
    // Remarks must be switched on before they are written, while metadata is written until it is
    // switched off.
    writer.Remark("not yet");
    writer.ActivateRemarks(true);
    writer.Font(longName.c_str(), 9, Red, 1)
        .Font(font, Red)
        .DrawTheText("Gain", 77, eLeft, eTop)
        .Remark("r")
        .MetaData("m");
    writer.ActivateMeatData(false);
    writer.MetaData("no longer");
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "font font DataHere DrawText DataHere DataHere");
    // The record has room for 31 characters and the closing zero, so a longer name is cut.
    EXPECT_STREQ(records.As<SGSFont>(0).name, std::string(31, 'n').c_str());
    EXPECT_EQ(records.As<SGSFont>(1).font_size, 12);
    EXPECT_EQ(records.As<SGSFont>(1).flags, 8);
    EXPECT_EQ(records.As<SGSDrawText>(3).owner, 77);
    EXPECT_EQ(records.As<SGSData>(4).purpose, eRemark);
    EXPECT_EQ(records.As<SGSData>(5).purpose, eMetaData);
}

TEST(StreamWriter, FramesWithoutContentVanish) {
    Utils::KCStMemObj block;
    KCGraphicStreamBinaryWriter writer(block, 0);
    {
        // The scoped writers open in the constructor and close in the destructor, so the braces
        // decide where the end records go.
        const KCStGSStreamStructWriter stream(writer, SGSStream());
        { const KCStGSFrameStructWriter empty(writer, KURect<int>(1, 2, 3, 4), 0); }
        {
            const KCStGSFrameStructWriter outer(writer, KURect<int>(1, 2, 3, 40000), 5);
            { const KCStGSFrameStructWriter inner(writer, SGSFrame()); }
            // This record keeps the outer frame. The inner frame has already vanished and would
            // not have counted as content.
            writer.ClipRect({});
        }
        KCStGSFrameStructWriter closed(writer, SGSFrame());
        // An explicit close keeps the frame although it is empty. It also stops the destructor
        // from writing a second end.
        closed.CloseFrame(eEndFrame);
        EXPECT_FALSE(closed.ShouldClose());
    }
    {
        const StreamRecords records(writer);
        ASSERT_EQ(records.Names(), "BeginStream BeginFrame ClipRect EndFrame BeginFrame EndFrame EndStream");
        // The width 40000 - 2 = 39998 does not fit into a short, so frames must keep the full int
        // range.
        EXPECT_EQ(records.As<SGSFrame>(1).rect, (SGSRect{2, 1, 39998, 2}));
        EXPECT_EQ(records.As<SGSFrame>(1).owner, 5);
    }
    {
        const KCStGSFrameStructWriter cleared(writer, SGSFrame());
        // The frame's begin is gone when its destructor runs. The destructor must not add an end
        // to the emptied block.
        writer.ClearStream();
    }
    EXPECT_EQ(block.GetPtrSize(), 0u);
}

TEST(StreamWriter, LeavesOutWhatHasNoRoom) {
    class Writer : public KCGraphicStreamBinaryWriter {
    public:
        using KCGraphicStreamBinaryWriter::DataHere;
        using KCGraphicStreamBinaryWriter::DataPtr;
    } writer;
    // This exceeds what the 32-bit count and size of a record can express, so the record is left
    // out whole.
    const uint64_t tooMany = uint64_t{1} << 40;
    writer.DataHere(ePoint2D, eInt16Data, nullptr, tooMany)
        .Data(static_cast<short*>(nullptr), tooMany, ePoint2D);
    EXPECT_TRUE(Bytes(writer).empty());
    // Without a source, inline values are filled with zeros.
    writer.DataHere(ePoint2D, eInt16Data, nullptr, 3);
    EXPECT_EQ(StreamRecords(writer).Values(0), (Shorts{0, 0, 0}));

    // A block that others left unaligned is aligned again behind the record.
    writer.ClearStream();
    writer.GetStreamMemObj().Append("x", 1);
    writer.DataHereStr("abcd");
    // 1 + 28 + 4 = 33 bytes are filled up to 36, here with underscores.
    EXPECT_EQ(Bytes(writer).size(), 36u);
    EXPECT_EQ(Bytes(writer).back(), '_');
}

/// Until it goes, the process gets no more memory from the system.
class NoMoreMemory {
public:
    NoMoreMemory() {
        getrlimit(RLIMIT_AS, &m_Before);
        // Just the soft limit drops to one byte. Memory the process already has stays usable, and
        // the untouched hard limit lets the destructor raise the soft one again.
        const rlimit none{1, m_Before.rlim_max};
        setrlimit(RLIMIT_AS, &none);
    }
    ~NoMoreMemory() { setrlimit(RLIMIT_AS, &m_Before); }

private:
    rlimit m_Before;
};

// A reader that misses an end runs on behind the stream.
TEST(StreamWriter, TakesBackWhatItCannotEnd) {
    Utils::KCStMemObj block;
    KCGraphicStreamBinaryWriter writer(block, 0);
    block.ReservePtr(64 << 20); // more than the process can have free already
    // Declared outside the scopes below, so the limit still holds while the scoped writers try to
    // write their ends.
    std::optional<NoMoreMemory> limit;
    const auto fill = [&] {
        limit.emplace();
        // Uses up the reserved room at once. The loop then adds bare headers until the size stops
        // growing, since memory freed earlier may still let the block grow a little.
        block.ResizePtr(block.GetAllocatedPtrSize());
        uint64_t length;
        do {
            length = block.GetPtrSize();
            writer.CommandHeader(eIgnore);
        } while (block.GetPtrSize() != length);
    };
    {
        const KCStGSStreamStructWriter stream(writer, SGSStream());
        writer.ClipRect({});
        const KCStGSFrameStructWriter frame(writer, SGSFrame());
        // The frame is destroyed first and finds no room for its end, so everything from its begin
        // onwards is removed, filler included. That leaves room for the end of the stream, and the
        // earlier ClipRect survives.
        fill();
    }
    // Reading the records allocates memory, so the limit has to go first.
    limit.reset();
    EXPECT_EQ(StreamRecords(writer).Names(), "BeginStream ClipRect EndStream");

    writer.ClearStream();
    {
        const KCStGSStreamStructWriter stream(writer, SGSStream());
        fill();
    }
    limit.reset();
    // Here the stream itself could not be ended, so nothing of it may stay. The block keeps its
    // memory, and the code 0 at its start means that a reader who ignores the size does not meet
    // the old begin.
    EXPECT_EQ(block.GetPtrSize(), 0u);
    EXPECT_EQ(static_cast<const SGSCommandHeader*>(block.GetPtr())->code, 0);
}

} // namespace
