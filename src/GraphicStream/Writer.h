#pragma once

#include "Export.h"

#include "Core/MemObj.h"
#include "GraphicStream/Format.h"

#include <cstring>
#include <utility>
#include <vector>

namespace kvKelvoV13_1_0_186 {
namespace PluginViewManager {
class KCFontDescription;
}

namespace kvGS {

/// How a value is kept in a data record: the type of its numbers, and how many it has.
template <class T> struct KSStreamValue;
template <> struct KSStreamValue<signed char> {
    static constexpr int32_t data_type = eInt8Data, numbers = 1;
};
template <> struct KSStreamValue<unsigned char> {
    static constexpr int32_t data_type = eUInt8Data, numbers = 1;
};
template <> struct KSStreamValue<short> { static constexpr int32_t data_type = eInt16Data, numbers = 1; };
template <> struct KSStreamValue<int> { static constexpr int32_t data_type = eInt32Data, numbers = 1; };
template <> struct KSStreamValue<float> { static constexpr int32_t data_type = eFloatData, numbers = 1; };
template <class T> struct KSStreamValue<KCPoint2D<T>> {
    static constexpr int32_t data_type = KSStreamValue<T>::data_type, numbers = 2;
};
template <class T> struct KSStreamValue<KCPoint3D<T>> {
    static constexpr int32_t data_type = KSStreamValue<T>::data_type, numbers = 3;
};
template <> struct KSStreamValue<KCRGBColor> {
    static constexpr int32_t data_type = eUInt8Data, numbers = 3;
};
template <> struct KSStreamValue<KCRGBAColor> {
    static constexpr int32_t data_type = eUInt8Data, numbers = 4;
};

/// Everything that is drawn receives this: it appends draw commands to a byte block. Nothing is painted here;
/// an engine walks the finished stream later. No operation fails: a record for which there is no memory is
/// left out whole. A writer and its block belong to one thread.
///
/// Values of at least the threshold's bytes are not copied: the stream holds their address, and the caller
/// keeps them alive and unchanged until the stream was executed for the last time.
class KELVO_API KCGraphicStreamBinaryWriter {
public:
    /// Writes behind what `target` holds already; the block must outlive the writer.
    KCGraphicStreamBinaryWriter(Utils::KCStMemObj& target, uint64_t dataPtrThreshold);
    /// Writes into a block of its own. Threshold 0: values are always copied.
    explicit KCGraphicStreamBinaryWriter(uint64_t dataPtrThreshold = 128);
    KCGraphicStreamBinaryWriter(const KCGraphicStreamBinaryWriter&) = delete;
    KCGraphicStreamBinaryWriter& operator=(const KCGraphicStreamBinaryWriter&) = delete;

    Utils::KCStMemObj& GetStreamMemObj() { return *m_Target; }
    /// Empties the block and keeps its room.
    void ClearStream();
    /// Returns the former one.
    uint64_t SetDataPtrThreshold(uint64_t bytes) { return std::exchange(m_DataPtrThreshold, bytes); }
    bool WillBeWrittenAsDataPtr(uint64_t bytes) const {
        return m_DataPtrThreshold != 0 && bytes >= m_DataPtrThreshold;
    }
    bool WillBeWrittenAsDataHere(uint64_t bytes) const { return !WillBeWrittenAsDataPtr(bytes); }
    void ActivateRemarks(bool active) { m_RemarksActive = active; }
    bool AreRemarksActive() const { return m_RemarksActive; }
    void ActivateMeatData(bool active) { m_MetaDataActive = active; }

    // Records as the caller filled them.
    KCGraphicStreamBinaryWriter& OpenStream(const SGSStream& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& OpenFrame(const SGSFrame& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& RotateFrame(const SGSFrameRotate& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& DrawPNG(const SGSDrawImage& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& DrawPNGMultipleClips(const SGSDrawImageMultipleClips& record) {
        return Write(record);
    }
    KCGraphicStreamBinaryWriter& DrawTheText(const SGSDrawText& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& DrawOldStylePlugin(const SGSOldStyleDraw& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& DrawOval(const SGSDrawOval& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& DrawVertices(const SGSDrawVertices& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& ClipVertices(const SGSDrawVertices& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& Font(const SGSFont& record) { return Write(record); }
    KCGraphicStreamBinaryWriter& CommandHeader(int code) {
        return Write(SGSCommandHeader{code, sizeof(SGSCommandHeader)});
    }
    KCGraphicStreamBinaryWriter& CloseFrame(int code) { return CommandHeader(code); }

    /// Values for the next command, copied or referred to by the threshold: signed and unsigned char, short,
    /// int, float, points of short or float, and colours.
    template <class T> KCGraphicStreamBinaryWriter& Data(const T* values, uint64_t count, int purpose) {
        return WillBeWrittenAsDataPtr(count * sizeof(T)) ? DataPtr(values, count, purpose)
                                                         : DataHere(values, count, purpose);
    }
    /// Always copied.
    template <class T> KCGraphicStreamBinaryWriter& DataHere(const T* values, uint64_t count, int purpose) {
        using Value = KSStreamValue<T>;
        return DataHere(purpose, Value::data_type, values, count * Value::numbers);
    }
    /// Appends the header as it is, and the elements of `data` behind an inline one.
    KCGraphicStreamBinaryWriter& DataHere(SGSData& header, const void* data);
    KCGraphicStreamBinaryWriter& DataStr(const char* text);
    KCGraphicStreamBinaryWriter& DataHereStr(const char* text);
    /// A text with a purpose of its own, always copied.
    KCGraphicStreamBinaryWriter& SpecialText(int purpose, const char* text);
    /// Written only while remarks are active; they are not at first.
    KCGraphicStreamBinaryWriter& Remark(const char* text);
    /// Written only while metadata is active; it is at first.
    KCGraphicStreamBinaryWriter& MetaData(const char* text);

    // Shapes, in pixels of the current frame.
    KCGraphicStreamBinaryWriter& DrawLine(const KCRGBAColor& color, KCPoint2D<short> from,
                                          KCPoint2D<short> to, float width, bool antialias,
                                          unsigned short pattern);
    /// The hand of a dial in the circle over the rectangle's width: 0 degrees points up, growing clockwise.
    KCGraphicStreamBinaryWriter& DrawArcLine(const KCRGBAColor& color, double angleDegrees,
                                             const KURect<short>& rect, float width, bool antialias,
                                             unsigned short pattern);
    KCGraphicStreamBinaryWriter& DrawSolidRect(const KCRGBAColor& color, const KURect<short>& rect);
    KCGraphicStreamBinaryWriter& DrawSolidRect(const KCRGBAColor& color, const KURect<float>& rect);
    /// `flags` null: not antialiased.
    KCGraphicStreamBinaryWriter& DrawWireRect(const KCRGBAColor& color, const KURect<short>& rect,
                                              float width, unsigned short pattern,
                                              TBitVector<unsigned int>* flags);
    KCGraphicStreamBinaryWriter& DrawWireRect(const KCRGBAColor& color, const KURect<float>& rect,
                                              float width, unsigned short pattern,
                                              TBitVector<unsigned int>* flags);
    KCGraphicStreamBinaryWriter& DrawXORRect(const KURect<short>& rect);

    // Images by resource id; -1 draws nothing.
    KCGraphicStreamBinaryWriter& DrawPNG(short id, TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& DrawPNGAtPosition(short id, const KCPoint2D<short>& at,
                                                   TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& DrawPNGAtPositionClipped(short id, const KCPoint2D<short>& at,
                                                          const KURect<short>& clip,
                                                          TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& DrawPNGScaled(short id, const KURect<short>& rect,
                                               TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& DrawPNGScaledAndClipped(short id, const KURect<short>& rect,
                                                         const KURect<short>& clip,
                                                         TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& DrawPNGAtPositionMultipleClips(short id, const KCPoint2D<short>& at,
                                                                const std::vector<KURect<short>>& clips,
                                                                TBitVector<unsigned int> state);

    // Images by name.
    KCGraphicStreamBinaryWriter& DrawPNG(const char* name);
    KCGraphicStreamBinaryWriter& DrawPNGAtPosition(const char* name, const KCPoint2D<short>& at);
    KCGraphicStreamBinaryWriter& DrawPNGAtPositionClipped(const char* name, const KCPoint2D<short>& at,
                                                          const KURect<short>& clip);
    KCGraphicStreamBinaryWriter& DrawPNGScaled(const char* name, const KURect<short>& rect);
    KCGraphicStreamBinaryWriter& DrawPNGScaledAndClipped(const char* name, const KURect<short>& rect,
                                                         const KURect<short>& clip);

    // Texts in the current font; `owner` identifies who draws, the alignments are KETextAlignment.
    KCGraphicStreamBinaryWriter& DrawTheText(const char* text, int64_t owner, int horizontal, int vertical);
    /// Draws the latest text record again.
    KCGraphicStreamBinaryWriter& DrawTheText(int64_t owner, int horizontal, int vertical);
    KCGraphicStreamBinaryWriter& Font(PluginViewManager::KCFontDescription& font, const KCRGBAColor& color);
    KCGraphicStreamBinaryWriter& Font(const char* name, int size, const KCRGBAColor& color, int flags);

    KCGraphicStreamBinaryWriter& ClipRect(const KURect<short>& rect);
    /// The rectangles move with the origin of `relativeTo`; without any nothing is written.
    KCGraphicStreamBinaryWriter& ClipMultipleRects(const std::vector<KURect<short>>& rects,
                                                   const KURect<short>& relativeTo);

protected:
    KCGraphicStreamBinaryWriter& DataHere(int purpose, int dataType, const void* data, uint64_t count);
    KCGraphicStreamBinaryWriter& DataPtr(int purpose, int dataType, const void* data, uint64_t count);
    template <class T> KCGraphicStreamBinaryWriter& DataPtr(const T* values, uint64_t count, int purpose) {
        using Value = KSStreamValue<T>;
        return DataPtr(purpose, Value::data_type, values, count * Value::numbers);
    }
    KCGraphicStreamBinaryWriter& DataPtr(SGSData& header);
    KCGraphicStreamBinaryWriter& DataPtrStr(const char* text);

private:
    template <class Record> KCGraphicStreamBinaryWriter& Write(const Record& record) {
        if (void* room = m_Target->InPlaceAppendAndReserve(sizeof record))
            std::memcpy(room, &record, sizeof record);
        return *this;
    }
    /// A new record in the stream, for the caller to fill there: copying one that was just filled is slow.
    /// Null without memory.
    template <class Record> Record* Append() {
        void* room = m_Target->InPlaceAppendAndReserve(sizeof(Record));
        return room ? new (room) Record : nullptr;
    }
    /// Whether there was room for the record. A command without its values would use older ones.
    bool WriteData(const SGSData& header, const void* data);
    bool WriteData(int purpose, int dataType, const void* data, uint64_t count);
    bool WriteText(int purpose, const char* text);
    bool WriteRects(const std::vector<KURect<short>>& rects, const KCPoint2D<short>& origin);
    /// Points and the command that draws them.
    template <class... Points>
    KCGraphicStreamBinaryWriter& Shape(int method, const KCRGBAColor& color, float width,
                                       unsigned short pattern, TBitVector<unsigned int> flags,
                                       Points... points);
    template <class T>
    KCGraphicStreamBinaryWriter& SolidRect(const KCRGBAColor& color, const KURect<T>& rect,
                                           TBitVector<unsigned int> flags);
    template <class T>
    KCGraphicStreamBinaryWriter& WireRect(const KCRGBAColor& color, const KURect<T>& rect, float width,
                                          unsigned short pattern, TBitVector<unsigned int>* flags);
    KCGraphicStreamBinaryWriter& Image(int id, const SGSRect& drawRect, const SGSRect& clipRect,
                                       TBitVector<unsigned int> state);
    KCGraphicStreamBinaryWriter& Image(const char* name, const SGSRect& drawRect, const SGSRect& clipRect);

    Utils::KCStMemObj* m_Target;
    bool m_RemarksActive = false;
    bool m_MetaDataActive = true;
    uint64_t m_DataPtrThreshold;
    Utils::KCStMemObj m_OwnStream;
};

/// Opens a stream and closes it at the end of the scope.
class KELVO_API KCStGSStreamStructWriter {
public:
    KCStGSStreamStructWriter(KCGraphicStreamBinaryWriter& writer, const SGSStream& stream);
    virtual ~KCStGSStreamStructWriter();
    KCStGSStreamStructWriter(const KCStGSStreamStructWriter&) = delete;
    KCStGSStreamStructWriter& operator=(const KCStGSStreamStructWriter&) = delete;

    bool ShouldClose() const { return m_ShouldClose; }

private:
    KCGraphicStreamBinaryWriter& m_Writer;
    uint64_t m_Begin;
    bool m_ShouldClose = true;
};

/// Opens a frame and closes it at the end of the scope; a frame in which nothing was drawn leaves no trace.
/// Frames end in reverse order of their beginning.
class KELVO_API KCStGSFrameStructWriter {
public:
    KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const SGSFrame& frame);
    KCStGSFrameStructWriter(KCGraphicStreamBinaryWriter& writer, const KURect<int>& rect, int64_t owner);
    virtual ~KCStGSFrameStructWriter();
    KCStGSFrameStructWriter(const KCStGSFrameStructWriter&) = delete;
    KCStGSFrameStructWriter& operator=(const KCStGSFrameStructWriter&) = delete;

    /// Ends the frame now, with this code.
    void CloseFrame(int code);
    bool ShouldClose() const { return m_ShouldClose; }

private:
    KCGraphicStreamBinaryWriter& m_Writer;
    uint64_t m_Begin; ///< where its record stands in the stream
    bool m_ShouldClose = true;
};

} // namespace kvGS
} // namespace kvKelvoV13_1_0_186
