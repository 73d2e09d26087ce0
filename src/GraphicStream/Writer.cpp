/*
 * Appends graphic records to a memory block: values first, then the command that uses them. Inline
 * values pass through WriteData, which reports whether there was room, so that text, image and
 * multiple-clip commands are added only behind their own values; shapes get their points and
 * command in a single reservation. The drawing methods return the writer for chaining and give no
 * sign of missing memory, which shows just in the unchanged length of the block. The two scope
 * classes at the end build on that: they note the length before their opening record, and on
 * destruction either append the end or cut the block back to the noted length.
 */
#include "GraphicStream/Writer.h"

#include "GraphicStream/FontDescription.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <numbers>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {

using Flags = TBitVector<unsigned int>;
constexpr Flags kNoAntialias = Flags().Set(SGSDrawVertices::eNoAntialias);
constexpr unsigned short kSolid = 0xFFFF;
// Sizes and counts are stored as int32_t in the records, so a larger one could not be represented
// there.
constexpr uint64_t kLongestRecord = std::numeric_limits<int32_t>::max();

// Rounds up to the next multiple of 4: 0 stays 0, 5 becomes 8, 8 stays 8.
constexpr uint64_t Padded(uint64_t bytes) { return (bytes + 3) & ~uint64_t{3}; }

// Carries a position alone; width and height are 0 because the caller has no size to give.
SGSRect At(const KCPoint2D<short>& position) { return {position.x, position.y, 0, 0}; }

#pragma pack(push, 4)
/// A shape in the stream.
template <class Point, size_t N> struct ShapeRecords {
    // The size covers header and points, while the last value counts single numbers, two for each
    // point: a line between two short points has N = 2 and thus 4 numbers.
    SGSData data{
        {eDataHere, sizeof(SGSData) + sizeof(Point[N])}, KSStreamValue<Point>::data_type, ePoint2D, 2 * N};
    Point points[N];
    SGSDrawVertices command;
};
#pragma pack(pop)

/// Removes all from the opening record on: nothing follows it, or there is no memory for its end, and a
/// reader would run on behind the stream. The record is cleared, so that nobody finds a beginning in the
/// block.
template <class Opening> void TakeBack(KCGraphicStreamBinaryWriter& writer, uint64_t begin) {
    // The opening record is given by its offset, not by a pointer, because appending may have
    // moved the block since.
    Utils::KCStMemObj& stream = writer.GetStreamMemObj();
    if (stream.GetPtrSize() < begin + sizeof(Opening)) return; // cleared meanwhile
    // Clearing comes before shortening, while the record still belongs to the used part of the
    // block.
    std::memset(static_cast<char*>(stream.GetPtr()) + begin, 0, sizeof(Opening));
    stream.ResizePtr(begin);
}

} // namespace

KCGraphicStreamBinaryWriter::KCGraphicStreamBinaryWriter(Utils::KCStMemObj& target, uint64_t dataPtrThreshold)
    : m_Target(&target), m_DataPtrThreshold(dataPtrThreshold) {}

// The other constructor merely takes the address of m_OwnStream, which is not constructed yet at
// that moment; it must not read or write the block.
KCGraphicStreamBinaryWriter::KCGraphicStreamBinaryWriter(uint64_t dataPtrThreshold)
    : KCGraphicStreamBinaryWriter(m_OwnStream, dataPtrThreshold) {}

// For a block handed in by the caller this also drops what it held before the writer was made.
// Offsets noted earlier, such as m_Begin in the scope classes, may then point behind the end.
void KCGraphicStreamBinaryWriter::ClearStream() { m_Target->ResizePtr(0); }

// Appends one data record. With null `data` the room for the values is still reserved but zeroed,
// which WriteRects uses to fill it in afterwards. If there is no memory, nothing is appended and
// the result is false.
bool KCGraphicStreamBinaryWriter::WriteData(const SGSData& header, const void* data) {
    // A record of kind eDataPtr holds the address within its header, so no values follow it.
    const uint64_t payload = header.code == eDataPtr ? 0 : header.PayloadSize();
    const uint64_t padded = Padded(payload);
    // Header and values are reserved together: either both find room or neither is written.
    auto* room = static_cast<char*>(m_Target->InPlaceAppendAndReserve(sizeof header + padded));
    if (!room) return false;
    std::memcpy(room, &header, sizeof header);
    room += sizeof header;
    const uint64_t copied = data ? payload : 0;
    if (copied != 0) std::memcpy(room, data, copied);
    // Fills what was not copied: with 5 bytes of payload and 8 padded, the last 3 become zero;
    // with null data, all 8. Otherwise the stream would carry leftover memory.
    if (copied != padded) std::memset(room + copied, 0, padded - copied);
    if (m_Target->GetPtrSize() % 4 != 0) m_Target->ResizePtrAlign(4, '_');
    return true;
}

// Builds the header for inline values. The size includes the padding and the count does not, so a
// reader can tell values from fill: 5 elements of one byte give a size of sizeof(SGSData) + 8 and
// a count of 5.
bool KCGraphicStreamBinaryWriter::WriteData(int purpose, int dataType, const void* data, uint64_t count) {
    // Must come before the multiplication, which could wrap: 2^62 elements of 4 bytes would come
    // out as 0 and pass the check on the size.
    if (count > kLongestRecord) return false;
    const uint64_t size = sizeof(SGSData) + Padded(count * DataElementSize(dataType));
    if (size > kLongestRecord) return false;
    return WriteData(
        {{eDataHere, static_cast<int32_t>(size)}, dataType, purpose, static_cast<int32_t>(count)}, data);
}

// The terminating zero is not counted. A null text becomes a record without elements rather than
// no record, so the command behind it does not fall back on an older text.
bool KCGraphicStreamBinaryWriter::WriteText(int purpose, const char* text) {
    return WriteData(purpose, eCharData, text, text ? std::strlen(text) : 0);
}

// Drops the result of WriteData to allow chaining. A method that adds a command itself should call
// WriteData and test it instead.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataHere(int purpose, int dataType,
                                                                   const void* data, uint64_t count) {
    WriteData(purpose, dataType, data, count);
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataPtr(int purpose, int dataType, const void* data,
                                                                  uint64_t count) {
    // The values are not copied, so only the count has to fit its 32-bit field; the size is that
    // of the header, however many values there are.
    if (count > kLongestRecord) return *this;
    SGSData header{{eDataPtr, sizeof(SGSData)},
                   dataType,
                   purpose,
                   static_cast<int32_t>(count),
                   reinterpret_cast<uint64_t>(data)};
    return DataPtr(header);
}

// The header is taken as the caller filled it, without the range checks of the other overload.
// Unless `data` is null or the header is of kind eDataPtr, `data` must hold at least the payload
// that the header states.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataHere(SGSData& header, const void* data) {
    WriteData(header, data);
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataPtr(SGSData& header) { return Write(header); }

// The threshold is compared with the length without the terminating zero: at 128, a text of 127
// characters is copied and one of 128 is referred to, so its caller must keep it alive. A null
// text takes the copying path and gives an empty record.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataStr(const char* text) {
    return text && WillBeWrittenAsDataPtr(std::strlen(text)) ? DataPtrStr(text) : DataHereStr(text);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataHereStr(const char* text) {
    return SpecialText(eText, text);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataPtrStr(const char* text) {
    return DataPtr(eText, eCharData, text, text ? std::strlen(text) : 0);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::SpecialText(int purpose, const char* text) {
    WriteText(purpose, text);
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Remark(const char* text) {
    return m_RemarksActive ? SpecialText(eRemark, text) : *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::MetaData(const char* text) {
    return m_MetaDataActive ? SpecialText(eMetaData, text) : *this;
}

// Reserves points and command in one piece, so the command cannot end up in the stream without its
// points. The type and number of the points select the record layout, and the data header gets its
// values from the initialiser in ShapeRecords. As the definition stands in this source file, other
// source files cannot instantiate it.
template <class... Points>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Shape(int method, const KCRGBAColor& color,
                                                                float width, unsigned short pattern,
                                                                Flags flags, Points... points) {
    using Records = ShapeRecords<std::common_type_t<Points...>, sizeof...(points)>;
    if (auto* shape = Append<Records>()) {
        // The fold over the comma runs from left to right, so the points keep the order of the
        // arguments, which decides the outline.
        auto* next = shape->points;
        ((*next++ = points), ...);
        shape->command.method = method;
        shape->command.stroke_width = width;
        shape->command.stroke_pattern = pattern;
        shape->command.flags = flags;
        KCRGBAColorToSGSRGBAColor(color, shape->command.draw_color);
    }
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawLine(const KCRGBAColor& color,
                                                                   KCPoint2D<short> from, KCPoint2D<short> to,
                                                                   float width, bool antialias,
                                                                   unsigned short pattern) {
    return Shape(eLineStrip, color, width, pattern, antialias ? Flags() : kNoAntialias, from, to);
}

// Draws a line from the centre to the circle. Only the width sets the radius, and the centre lies
// one radius below the top even if the rectangle is not square. With left 10, top 20 and width 100
// the radius is 50 and the centre (60, 70); 0 degrees ends at (60, 20), 90 degrees at (110, 70).
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawArcLine(const KCRGBAColor& color,
                                                                      double angleDegrees,
                                                                      const KURect<short>& rect, float width,
                                                                      bool antialias,
                                                                      unsigned short pattern) {
    // Integer division: a width of 101 also gives a radius of 50.
    const int radius = rect.Width() / 2;
    const int x = rect.left + radius;
    const int y = rect.top + radius;
    const double angle = angleDegrees * std::numbers::pi / 180;
    // Cuts off the fraction towards zero. The way through int matters, since converting a double
    // directly to short is undefined when the value does not fit a short.
    const auto pixel = [](double value) { return static_cast<short>(static_cast<int>(value)); };
    return DrawLine(color, {static_cast<short>(x), static_cast<short>(y)},
                    {pixel(x + radius * std::sin(angle)), pixel(y - radius * std::cos(angle))}, width,
                    antialias, pattern);
}

// The corners go round the outline; exchanging two neighbours would make the polygon cross itself.
// Four points are enough here, as a polygon closes itself.
template <class T>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::SolidRect(const KCRGBAColor& color,
                                                                    const KURect<T>& r, Flags flags) {
    return Shape(ePolygon, color, 1, kSolid, flags, r.TopLeft(), r.TopRight(), r.BottomRight(),
                 r.BottomLeft());
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawSolidRect(const KCRGBAColor& color,
                                                                        const KURect<short>& rect) {
    return SolidRect(color, rect, kNoAntialias);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawSolidRect(const KCRGBAColor& color,
                                                                        const KURect<float>& rect) {
    return SolidRect(color, rect, kNoAntialias);
}

// A line strip does not close itself, so the top left corner is given twice. Without the fifth
// point the left side would be missing.
template <class T>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::WireRect(const KCRGBAColor& color,
                                                                   const KURect<T>& r, float width,
                                                                   unsigned short pattern, Flags* flags) {
    return Shape(eLineStrip, color, width, pattern, flags ? *flags : kNoAntialias, r.TopLeft(), r.TopRight(),
                 r.BottomRight(), r.BottomLeft(), r.TopLeft());
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawWireRect(const KCRGBAColor& color,
                                                                       const KURect<short>& rect, float width,
                                                                       unsigned short pattern, Flags* flags) {
    return WireRect(color, rect, width, pattern, flags);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawWireRect(const KCRGBAColor& color,
                                                                       const KURect<float>& rect, float width,
                                                                       unsigned short pattern, Flags* flags) {
    return WireRect(color, rect, width, pattern, flags);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawXORRect(const KURect<short>& rect) {
    return SolidRect({255, 255, 255, 255}, rect, Flags(kNoAntialias).Set(SGSDrawVertices::eDrawInXORMode));
}

// Common end of the image methods, for ids and names alike. The check for -1 also sees the
// kImageNamedByText that the overload for names passes, so that constant must differ from -1.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Image(int id, const SGSRect& drawRect,
                                                                const SGSRect& clipRect, Flags state) {
    if (id == -1) return *this;
    if (auto* command = Append<SGSDrawImage>()) {
        command->ResID = id;
        command->draw_rect = drawRect;
        command->clip_rect = clipRect;
        command->state = state;
    }
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Image(const char* name, const SGSRect& drawRect,
                                                                const SGSRect& clipRect) {
    // The command carries a marker in place of an id and relies on the text record right before
    // it; without that record it would pick up an older text. The name has the same purpose as the
    // texts to draw, so afterwards it is the latest text for the DrawTheText overload that takes
    // none.
    return WriteText(eText, name) ? Image(kImageNamedByText, drawRect, clipRect, Flags()) : *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNG(short id, Flags state) {
    return Image(id, {}, {}, state);
}

KCGraphicStreamBinaryWriter&
KCGraphicStreamBinaryWriter::DrawPNGAtPosition(short id, const KCPoint2D<short>& at, Flags state) {
    return Image(id, At(at), {}, state);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGAtPositionClipped(short id,
                                                                                   const KCPoint2D<short>& at,
                                                                                   const KURect<short>& clip,
                                                                                   Flags state) {
    return Image(id, At(at), KTRectsToSGSRect(clip), state);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGScaled(short id, const KURect<short>& rect,
                                                                        Flags state) {
    return Image(id, KTRectsToSGSRect(rect), {}, state);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGScaledAndClipped(short id,
                                                                                  const KURect<short>& rect,
                                                                                  const KURect<short>& clip,
                                                                                  Flags state) {
    return Image(id, KTRectsToSGSRect(rect), KTRectsToSGSRect(clip), state);
}

// Without clips the image is drawn unclipped, and a single clip fits into the ordinary image
// command; only from two on are the rectangles written as a data record before the command.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGAtPositionMultipleClips(
    short id, const KCPoint2D<short>& at, const std::vector<KURect<short>>& clips, Flags state) {
    if (clips.empty()) return DrawPNGAtPosition(id, at, state);
    if (clips.size() == 1) return DrawPNGAtPositionClipped(id, at, clips.front(), state);
    // The id is tested first, because otherwise the rectangles would stand in the stream without a
    // command. This path does not go through Image, so it needs a test of its own. The empty
    // origin leaves the rectangles unmoved.
    if (id == -1 || !WriteRects(clips, {})) return *this;
    SGSDrawImageMultipleClips command;
    command.ResID = id;
    command.position = {at.x, at.y};
    command.state = state;
    return Write(command);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNG(const char* name) {
    return Image(name, {}, {});
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGAtPosition(const char* name,
                                                                            const KCPoint2D<short>& at) {
    return Image(name, At(at), {});
}

KCGraphicStreamBinaryWriter&
KCGraphicStreamBinaryWriter::DrawPNGAtPositionClipped(const char* name, const KCPoint2D<short>& at,
                                                      const KURect<short>& clip) {
    return Image(name, At(at), KTRectsToSGSRect(clip));
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGScaled(const char* name,
                                                                        const KURect<short>& rect) {
    return Image(name, KTRectsToSGSRect(rect), {});
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGScaledAndClipped(const char* name,
                                                                                  const KURect<short>& rect,
                                                                                  const KURect<short>& clip) {
    return Image(name, KTRectsToSGSRect(rect), KTRectsToSGSRect(clip));
}

// The text record has to precede the command. If it finds no room, the command is left out too, as
// it would draw the text before it.
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawTheText(const char* text, int64_t owner,
                                                                      int horizontal, int vertical) {
    return WriteText(eText, text) ? DrawTheText(owner, horizontal, vertical) : *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawTheText(int64_t owner, int horizontal,
                                                                      int vertical) {
    if (auto* command = Append<SGSDrawText>()) {
        command->owner = owner;
        command->horizontal = horizontal;
        command->vertical = vertical;
    }
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Font(PluginViewManager::KCFontDescription& font,
                                                               const KCRGBAColor& color) {
    return Font(font.name.c_str(), font.size, color, static_cast<int>(font.style));
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Font(const char* name, int size,
                                                               const KCRGBAColor& color, int flags) {
    if (auto* font = Append<SGSFont>()) {
        // Longer names are cut to one byte less than the field. No terminating zero is written
        // here, so the name in a new SGSFont must start out zeroed; a null name leaves it as it
        // is.
        if (name) std::memcpy(font->name, name, strnlen(name, sizeof font->name - 1));
        font->font_size = size;
        KCRGBAColorToSGSRGBAColor(color, font->color);
        font->flags = flags;
    }
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::ClipRect(const KURect<short>& rect) {
    if (auto* command = Append<SGSClipRect>()) command->rect = KTRectsToSGSRect(rect);
    return *this;
}

KCGraphicStreamBinaryWriter&
KCGraphicStreamBinaryWriter::ClipMultipleRects(const std::vector<KURect<short>>& rects,
                                               const KURect<short>& relativeTo) {
    // An empty list appends neither record, so the clipping in force is not touched by it.
    if (rects.empty() || !WriteRects(rects, relativeTo.TopLeft())) return *this;
    return Write(SGSClipMultipleRects());
}

// Appends a zeroed record of the right size and then fills it in place, which saves building a
// second array of converted rectangles. The element size of eRectData must equal sizeof(SGSRect),
// since the loop advances by that.
bool KCGraphicStreamBinaryWriter::WriteRects(const std::vector<KURect<short>>& rects,
                                             const KCPoint2D<short>& origin) {
    // Offset of the first rectangle, behind the header about to be appended. It is taken before
    // appending, and the pointer is fetched only afterwards, because the block may move when it
    // grows.
    const uint64_t payload = m_Target->GetPtrSize() + sizeof(SGSData);
    if (!WriteData(eClipRectangles, eRectData, nullptr, rects.size())) return false;
    char* room = static_cast<char*>(m_Target->GetPtr()) + payload;
    for (const KURect<short>& rect : rects) {
        SGSRect moved = KTRectsToSGSRect(rect);
        // Makes the position relative to the origin and keeps the size: x 15 and y 30 with the
        // origin (10, 20) become 5 and 10.
        moved.x -= origin.x;
        moved.y -= origin.y;
        std::memcpy(room, &moved, sizeof moved);
        room += sizeof moved;
    }
    return true;
}

// The length is noted in the initialiser list, before the opening record is appended, so m_Begin
// is where that record starts.
KCStGSStreamStructWriter::KCStGSStreamStructWriter(KCGraphicStreamBinaryWriter& writer,
                                                   const SGSStream& stream)
    : m_Writer(writer), m_Begin(writer.GetStreamMemObj().GetPtrSize()) {
    m_Writer.OpenStream(stream);
}

KCStGSStreamStructWriter::~KCStGSStreamStructWriter() {
    if (!m_ShouldClose) return;
    const uint64_t length = m_Writer.GetStreamMemObj().GetPtrSize();
    m_Writer.CloseFrame(eEndStream);
    // CloseFrame reports no failure; an unchanged length means that the end found no room. Then
    // everything from the opening record on is taken back.
    if (m_Writer.GetStreamMemObj().GetPtrSize() == length) TakeBack<SGSStream>(m_Writer, m_Begin);
}

KCStGSFrameStructWriter::KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const SGSFrame& frame)
    : m_Writer(writer), m_Begin(writer.GetStreamMemObj().GetPtrSize()) {
    writer.OpenFrame(frame);
    // With false here the destructor appends no end, which would otherwise close a frame that does
    // not belong to this object.
    m_ShouldClose = writer.GetStreamMemObj().GetPtrSize() != m_Begin; // without memory there is no frame
}

KCStGSFrameStructWriter::KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const KURect<int>& rect,
                                                 int64_t owner)
    : KCStGSFrameStructWriter(writer, SGSFrame({rect.left, rect.top, rect.Width(), rect.Height()}, owner)) {}

// Closes the frame only if something stands behind its opening record. An inner frame that removed
// itself leaves the length as it was, so an outer frame holding nothing but such frames vanishes
// as well.
KCStGSFrameStructWriter::~KCStGSFrameStructWriter() {
    if (!m_ShouldClose) return;
    const uint64_t length = m_Writer.GetStreamMemObj().GetPtrSize();
    if (length > m_Begin + sizeof(SGSFrame)) m_Writer.CloseFrame(eEndFrame);
    // Covers two cases: no end was attempted because the frame is empty, or the end found no room.
    // In both the length is unchanged and the block goes back to m_Begin.
    if (m_Writer.GetStreamMemObj().GetPtrSize() == length) TakeBack<SGSFrame>(m_Writer, m_Begin);
}

// Appends the end even if nothing was drawn, so here an empty frame stays in the stream. It is to
// be called once at most, as each call appends another end; the cleared flag keeps the destructor
// from adding one more.
void KCStGSFrameStructWriter::CloseFrame(int code) {
    m_Writer.CloseFrame(code);
    m_ShouldClose = false;
}

} // namespace kvKelvoV13_1_0_186::kvGS
