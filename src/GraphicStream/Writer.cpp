#include "GraphicStream/Writer.h"

#include "PluginView/FontDescription.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <numbers>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {

using Flags = TBitVector<unsigned int>;
constexpr Flags kNoAntialias = Flags().Set(SGSDrawVertices::eNoAntialias);
constexpr unsigned short kSolid = 0xFFFF;
constexpr uint64_t kLongestRecord = std::numeric_limits<int32_t>::max();

constexpr uint64_t Padded(uint64_t bytes) { return (bytes + 3) & ~uint64_t{3}; }

SGSRect At(const KCPoint2D<short>& position) { return {position.x, position.y, 0, 0}; }

} // namespace

KCGraphicStreamBinaryWriter::KCGraphicStreamBinaryWriter(Utils::KCStMemObj& target, uint64_t dataPtrThreshold)
    : m_Target(&target), m_DataPtrThreshold(dataPtrThreshold) {}

KCGraphicStreamBinaryWriter::KCGraphicStreamBinaryWriter(uint64_t dataPtrThreshold)
    : KCGraphicStreamBinaryWriter(m_OwnStream, dataPtrThreshold) {}

void KCGraphicStreamBinaryWriter::ClearStream() { m_Target->ResizePtr(0); }

bool KCGraphicStreamBinaryWriter::WriteData(const SGSData& header, const void* data) {
    const uint64_t payload = header.code == eDataPtr ? 0 : header.PayloadSize();
    const uint64_t padded = Padded(payload);
    auto* room = static_cast<char*>(m_Target->InPlaceAppendAndReserve(sizeof header + padded));
    if (!room) return false;
    std::memcpy(room, &header, sizeof header);
    room += sizeof header;
    const uint64_t copied = data ? payload : 0;
    if (copied != 0) std::memcpy(room, data, copied);
    if (copied != padded) std::memset(room + copied, 0, padded - copied);
    if (m_Target->GetPtrSize() % 4 != 0) m_Target->ResizePtrAlign(4, '_');
    return true;
}

bool KCGraphicStreamBinaryWriter::WriteData(int purpose, int dataType, const void* data, uint64_t count) {
    if (count > kLongestRecord) return false;
    const uint64_t size = sizeof(SGSData) + Padded(count * DataElementSize(dataType));
    if (size > kLongestRecord) return false;
    return WriteData(
        {{eDataHere, static_cast<int32_t>(size)}, dataType, purpose, static_cast<int32_t>(count)}, data);
}

bool KCGraphicStreamBinaryWriter::WriteText(int purpose, const char* text) {
    return WriteData(purpose, eCharData, text, text ? std::strlen(text) : 0);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataHere(int purpose, int dataType,
                                                                   const void* data, uint64_t count) {
    WriteData(purpose, dataType, data, count);
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataPtr(int purpose, int dataType, const void* data,
                                                                  uint64_t count) {
    if (count > kLongestRecord) return *this;
    SGSData header{{eDataPtr, sizeof(SGSData)},
                   dataType,
                   purpose,
                   static_cast<int32_t>(count),
                   reinterpret_cast<uint64_t>(data)};
    return DataPtr(header);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataHere(SGSData& header, const void* data) {
    WriteData(header, data);
    return *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DataPtr(SGSData& header) { return Write(header); }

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

template <class T, size_t N>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Shape(const T (&numbers)[N], int method,
                                                                const KCRGBAColor& color, float width,
                                                                unsigned short pattern, Flags flags) {
    if (!WriteData(ePoint2D, KSStreamValue<T>::data_type, numbers, N)) return *this;
    SGSDrawVertices command;
    command.method = method;
    command.stroke_width = width;
    command.stroke_pattern = pattern;
    command.flags = flags;
    KCRGBAColorToSGSRGBAColor(color, command.draw_color);
    return Write(command);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawLine(const KCRGBAColor& color,
                                                                   KCPoint2D<short> from, KCPoint2D<short> to,
                                                                   float width, bool antialias,
                                                                   unsigned short pattern) {
    const short points[] = {from.x, from.y, to.x, to.y};
    return Shape(points, eLineStrip, color, width, pattern, antialias ? Flags() : kNoAntialias);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawArcLine(const KCRGBAColor& color,
                                                                      double angleDegrees,
                                                                      const KURect<short>& rect, float width,
                                                                      bool antialias,
                                                                      unsigned short pattern) {
    const int radius = rect.Width() / 2;
    const int x = rect.left + radius;
    const int y = rect.top + radius;
    const double angle = angleDegrees * std::numbers::pi / 180;
    const auto pixel = [](double value) { return static_cast<short>(static_cast<int>(value)); };
    return DrawLine(color, {static_cast<short>(x), static_cast<short>(y)},
                    {pixel(x + radius * std::sin(angle)), pixel(y - radius * std::cos(angle))}, width,
                    antialias, pattern);
}

template <class T>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::SolidRect(const KCRGBAColor& color,
                                                                    const KURect<T>& r) {
    const T corners[] = {r.left, r.top, r.right, r.top, r.right, r.bottom, r.left, r.bottom};
    return Shape(corners, ePolygon, color, 1, kSolid, kNoAntialias);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawSolidRect(const KCRGBAColor& color,
                                                                        const KURect<short>& rect) {
    return SolidRect(color, rect);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawSolidRect(const KCRGBAColor& color,
                                                                        const KURect<float>& rect) {
    return SolidRect(color, rect);
}

template <class T>
KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::WireRect(const KCRGBAColor& color,
                                                                   const KURect<T>& r, float width,
                                                                   unsigned short pattern, Flags* flags) {
    const T corners[] = {r.left, r.top, r.right, r.top, r.right, r.bottom, r.left, r.bottom, r.left, r.top};
    return Shape(corners, eLineStrip, color, width, pattern, flags ? *flags : kNoAntialias);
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

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawXORRect(const KURect<short>& r) {
    const short corners[] = {r.left, r.top, r.right, r.top, r.right, r.bottom, r.left, r.bottom};
    return Shape(corners, ePolygon, {255, 255, 255, 255}, 1, kSolid,
                 Flags(kNoAntialias).Set(SGSDrawVertices::eDrawInXORMode));
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Image(int id, const SGSRect& drawRect,
                                                                const SGSRect& clipRect, Flags state) {
    if (id == -1) return *this;
    SGSDrawImage command;
    command.ResID = id;
    command.draw_rect = drawRect;
    command.clip_rect = clipRect;
    command.state = state;
    return Write(command);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Image(const char* name, const SGSRect& drawRect,
                                                                const SGSRect& clipRect) {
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

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawPNGAtPositionMultipleClips(
    short id, const KCPoint2D<short>& at, const std::vector<KURect<short>>& clips, Flags state) {
    if (clips.empty()) return DrawPNGAtPosition(id, at, state);
    if (clips.size() == 1) return DrawPNGAtPositionClipped(id, at, clips.front(), state);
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

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawTheText(const char* text, int64_t owner,
                                                                      int horizontal, int vertical) {
    return WriteText(eText, text) ? DrawTheText(owner, horizontal, vertical) : *this;
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::DrawTheText(int64_t owner, int horizontal,
                                                                      int vertical) {
    SGSDrawText command;
    command.owner = owner;
    command.horizontal = horizontal;
    command.vertical = vertical;
    return Write(command);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Font(PluginViewManager::KCFontDescription& font,
                                                               const KCRGBAColor& color) {
    return Font(font.name.c_str(), font.size, color, static_cast<int>(font.style));
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::Font(const char* name, int size,
                                                               const KCRGBAColor& color, int flags) {
    SGSFont font;
    if (name) std::memcpy(font.name, name, strnlen(name, sizeof font.name - 1));
    font.font_size = size;
    KCRGBAColorToSGSRGBAColor(color, font.color);
    font.flags = flags;
    return Write(font);
}

KCGraphicStreamBinaryWriter& KCGraphicStreamBinaryWriter::ClipRect(const KURect<short>& rect) {
    SGSClipRect command;
    command.rect = KTRectsToSGSRect(rect);
    return Write(command);
}

KCGraphicStreamBinaryWriter&
KCGraphicStreamBinaryWriter::ClipMultipleRects(const std::vector<KURect<short>>& rects,
                                               const KURect<short>& relativeTo) {
    if (rects.empty() || !WriteRects(rects, relativeTo.TopLeft())) return *this;
    return Write(SGSClipMultipleRects());
}

bool KCGraphicStreamBinaryWriter::WriteRects(const std::vector<KURect<short>>& rects,
                                             const KCPoint2D<short>& origin) {
    const uint64_t payload = m_Target->GetPtrSize() + sizeof(SGSData);
    if (!WriteData(eClipRectangles, eRectData, nullptr, rects.size())) return false;
    char* room = static_cast<char*>(m_Target->GetPtr()) + payload;
    for (const KURect<short>& rect : rects) {
        SGSRect moved = KTRectsToSGSRect(rect);
        moved.x -= origin.x;
        moved.y -= origin.y;
        std::memcpy(room, &moved, sizeof moved);
        room += sizeof moved;
    }
    return true;
}

KCStGSStreamStructWriter::KCStGSStreamStructWriter(KCGraphicStreamBinaryWriter& writer,
                                                   const SGSStream& stream)
    : m_Writer(writer) {
    m_Writer.OpenStream(stream);
}

KCStGSStreamStructWriter::~KCStGSStreamStructWriter() {
    if (m_ShouldClose) m_Writer.CloseFrame(eEndStream);
}

KCStGSFrameStructWriter::KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const SGSFrame& frame)
    : m_Writer(writer) {
    const uint64_t before = writer.GetStreamMemObj().GetPtrSize();
    writer.OpenFrame(frame);
    m_LengthAfterOpening = writer.GetStreamMemObj().GetPtrSize();
    m_ShouldClose = m_LengthAfterOpening != before; // without memory there is no frame to close
}

KCStGSFrameStructWriter::KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const KURect<int>& rect,
                                                 int64_t owner)
    : KCStGSFrameStructWriter(writer, SGSFrame({rect.left, rect.top, rect.Width(), rect.Height()}, owner)) {}

KCStGSFrameStructWriter::~KCStGSFrameStructWriter() {
    if (!m_ShouldClose) return;
    Utils::KCStMemObj& stream = m_Writer.GetStreamMemObj();
    const uint64_t length = stream.GetPtrSize();
    if (length > m_LengthAfterOpening) {
        m_Writer.CloseFrame(eEndFrame);
    } else if (length == m_LengthAfterOpening) {
        std::memset(static_cast<char*>(stream.GetPtrEnd()) - sizeof(SGSFrame), 0, sizeof(SGSFrame));
        stream.ResizePtr(length - sizeof(SGSFrame));
    }
}

void KCStGSFrameStructWriter::CloseFrame(int code) {
    m_Writer.CloseFrame(code);
    m_ShouldClose = false;
}

} // namespace kvKelvoV13_1_0_186::kvGS
