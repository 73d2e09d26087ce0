#pragma once

#include "Export.h"

#include "GraphicStream/Writer.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {
namespace kvGS {

/// Collects the vertices of a drawing, and one colour for each if wanted, and writes them with one command
/// for every 32767 vertices. The kind of the point added last decides which points count.
///
/// Above the writer's threshold the stream refers to these arrays: leave them alone until it was executed.
class KELVO_API KCGSArrays {
public:
    enum KEVerticesType : uint32_t { eNoVerticesType, eShortVerticesType, eFloatVerticesType };

    // Filling. By reference the caller's array is used in place of all own points of its kind.
    KCGSArrays& AddPoint_2Ds(const KCPoint2D<short>& point) { return Add(m_Points2Ds, point); }
    KCGSArrays& AddPoint_2Ds(short x, short y) { return AddPoint_2Ds({x, y}); }
    KCGSArrays& AddPoint_3Ds(const KCPoint3D<short>& point) { return Add(m_Points3Ds, point); }
    KCGSArrays& AddPoint_3Ds(short x, short y, short z) { return AddPoint_3Ds({x, y, z}); }
    KCGSArrays& AddPoint_2Df(const KCPoint2D<float>& point) { return Add(m_Points2Df, point); }
    KCGSArrays& AddPoint_2Df(float x, float y) { return AddPoint_2Df({x, y}); }
    KCGSArrays& AddPoint_3Df(const KCPoint3D<float>& point) { return Add(m_Points3Df, point); }
    KCGSArrays& AddPoint_3Df(float x, float y, float z) { return AddPoint_3Df({x, y, z}); }
    KCGSArrays& AddPoints_2Ds(const std::vector<KCPoint2D<short>>& points);
    KCGSArrays& AddPoints_3Ds(const std::vector<KCPoint3D<short>>& points);
    KCGSArrays& AddPoints_2Df(const std::vector<KCPoint2D<float>>& points);
    KCGSArrays& AddPoints_3Df(const std::vector<KCPoint3D<float>>& points);
    KCGSArrays& AddPoints_2Ds(const KCPoint2D<short>* points, uint64_t count, bool byReference);
    KCGSArrays& AddPoints_3Ds(const KCPoint3D<short>* points, uint64_t count, bool byReference);
    KCGSArrays& AddPoints_2Df(const KCPoint2D<float>* points, uint64_t count, bool byReference);
    KCGSArrays& AddPoints_3Df(const KCPoint3D<float>* points, uint64_t count, bool byReference);
    /// `count` vertices of this colour.
    KCGSArrays& AddColor_3ub(const KCRGBColor& color, uint64_t count) {
        return AddColor(m_RGBColors, color, count);
    }
    KCGSArrays& AddColor_3ub(unsigned char r, unsigned char g, unsigned char b, uint64_t count) {
        return AddColor_3ub({r, g, b}, count);
    }
    KCGSArrays& AddColor_4ub(const KCRGBAColor& color, uint64_t count) {
        return AddColor(m_RGBAColors, color, count);
    }
    KCGSArrays& AddColor_4ub(unsigned char r, unsigned char g, unsigned char b, unsigned char a,
                             uint64_t count) {
        return AddColor_4ub({r, g, b, a}, count);
    }
    KCGSArrays& AddColors_3ub(const KCRGBColor* colors, uint64_t count, bool byReference);
    KCGSArrays& AddColors_4ub(const KCRGBAColor* colors, uint64_t count, bool byReference);

    /// Forgets all points and colours and keeps their room, the draw colour and the pattern.
    KCGSArrays& Start();
    KCGSArrays& ClearArrays() { return Start(); }

    KCGSArrays& SetDrawColor(const KCRGBAColor& color);
    KCGSArrays& SetStrokeWidth(float width);
    KCGSArrays& SetStrokePattern(unsigned short pattern);
    KCGSArrays& SetAntialias(bool antialias);
    KCGSArrays& SetXorMode(bool xorMode);
    /// Draws the vertices from `first` up to `end`; first >= end: all.
    KCGSArrays& SetRange(uint64_t first, uint64_t end);
    /// Own elements go into the stream whatever its threshold: for arrays that are filled again within a
    /// pass, or before the stream was executed.
    KCGSArrays& SetCopyOwnElements(bool copy);
    bool GetAntialias() const { return m_Antialias; }
    bool GetXorMode() const { return m_XorMode; }

    uint64_t GetNumVerticesTotal() const;
    /// Those in the range; 0 when it ends behind the last one.
    uint64_t GetNumVertices() const;
    const void* GetVerticesPtr() const;
    uint64_t GetSingleVerticeSizeInBytes() const;
    uint64_t GetVerticesSizeInBytes() const { return GetNumVertices() * GetSingleVerticeSizeInBytes(); }
    uint64_t GetNumColors() const;
    const void* GetColorPtr() const;
    uint64_t GetSingleColorSizeInBytes() const { return m_ColorComponents == 3 ? 3 : 4; }
    uint64_t GetColorsSizeInBytes() const { return GetNumColors() * GetSingleColorSizeInBytes(); }

    // Writing. Each returns 0, eGMNoVertices, or eGMNoColors when there are colours but too few.
    int GetDrawInstructionsArrays(KCGraphicStreamBinaryWriter& writer, int code, int method,
                                  const SGSScale& scale, const SGSSize& logicalSize);
    int GetDrawInstructionsLineStrip(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                     const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, eLineStrip, scale, logicalSize);
    }
    int GetDrawInstructionsPolygon(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                   const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, ePolygon, scale, logicalSize);
    }
    int GetDrawInstructionsTriangleFan(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                       const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, eTriangleFan, scale, logicalSize);
    }
    int GetDrawInstructionsTriangleStrip(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                         const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, eTriangleStrip, scale, logicalSize);
    }
    int GetDrawInstructionsStraightLines(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                         const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, eStraightLines, scale, logicalSize);
    }
    int GetDrawInstructionsPoints(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                  const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, ePoints, scale, logicalSize);
    }
    int GetDrawInstructionsPointSquares(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                        const SGSSize& logicalSize) {
        return GetDrawInstructionsArrays(writer, eDrawVertices, ePointSquares, scale, logicalSize);
    }
    int GetDrawInstructionsForClipLine(KCGraphicStreamBinaryWriter& writer, const SGSScale& scale,
                                       const SGSSize& logicalSize, int method) {
        return GetDrawInstructionsArrays(writer, eClipVertices, method, scale, logicalSize);
    }
    /// A filled oval, or a slice of it: degrees, 0 points up, growing clockwise. Replaces the points.
    int GetDrawInstructionsOval(KCGraphicStreamBinaryWriter& writer, const KURect<short>& rect,
                                unsigned int slices, float startAngle, float sweepAngle);

protected:
    int GiveVerticesToGS(KCGraphicStreamBinaryWriter& writer);
    int GiveColorsToGS(KCGraphicStreamBinaryWriter& writer, uint64_t count);
    /// Whether points of this kind can be added without making others useless.
    bool CheckVerticesAndDimensionsConsistancy(uint32_t type, int32_t dimensions) const;
    static const char* VerticesTypeToString(uint32_t type);

private:
    /// Own elements, or the caller's array in their place.
    template <class T> struct Store {
        std::vector<T> own;
        const T* outside = nullptr;
        uint64_t outsideCount = 0;

        const T* Data() const { return outside ? outside : own.data(); }
        uint64_t Size() const { return outside ? outsideCount : own.size(); }
        void Add(const T* values, uint64_t count, bool byReference);
        void Clear();
    };

    void SetSegment(uint64_t first, uint64_t end);
    template <class Point> void SetKind() {
        m_VerticesType = sizeof(Point().x) == sizeof(short) ? eShortVerticesType : eFloatVerticesType;
        m_Dimensions = sizeof(Point) / sizeof(Point().x);
    }
    template <class Point> KCGSArrays& Add(Store<Point>& store, const Point& point) {
        store.own.push_back(point);
        SetKind<Point>();
        return *this;
    }
    template <class Point>
    KCGSArrays& Add(Store<Point>& store, const Point* points, uint64_t count, bool byReference);
    template <class Color> KCGSArrays& AddColor(Store<Color>& store, const Color& color, uint64_t count) {
        for (; count > 0; --count) store.own.push_back(color); // mostly one or two
        m_ColorComponents = sizeof color;
        return *this;
    }
    /// Calls `visit` with the store that is drawn; without a kind of points that is an empty one.
    template <class Visitor> auto VisitVertices(Visitor visit) const;
    /// Writes the elements of the segment.
    template <class T>
    void Give(KCGraphicStreamBinaryWriter& writer, const Store<T>& store, int purpose) const;

    Store<KCPoint2D<short>> m_Points2Ds;
    Store<KCPoint3D<short>> m_Points3Ds;
    Store<KCPoint2D<float>> m_Points2Df;
    Store<KCPoint3D<float>> m_Points3Df;
    Store<KCRGBColor> m_RGBColors;
    Store<KCRGBAColor> m_RGBAColors;
    uint32_t m_VerticesType = eNoVerticesType;
    uint32_t m_ColorComponents = 0;
    uint32_t m_Dimensions = 0;
    uint64_t m_RangeFirst = 0, m_RangeEnd = 0;
    KCRGBAColor m_DrawColor{0, 0, 0, 255};
    bool m_Antialias = true;
    bool m_XorMode = false;
    float m_StrokeWidth = 1;
    uint16_t m_StrokePattern = 0xFFFF;
    uint64_t m_SegmentFirst = 0, m_SegmentEnd = 0; ///< what the present command draws
    bool m_CopyOwnElements = false;
};

} // namespace kvGS

namespace kvOGL::Draw {
/// The same arrays, as the renderer's drawing layer calls them.
using KCOGLArrays = kvGS::KCGSArrays;
} // namespace kvOGL::Draw
} // namespace kvKelvoV13_1_0_186
