/*
 * Gathers points and colours in one store per element type and writes them to a stream in pieces
 * of limited size. Adding points sets the kind, which decides the store that is counted and drawn;
 * adding colours does the same for the two colour stores. Drawing narrows the vertices to the
 * range, cuts that into segments, and for each segment writes vertices, then colours, then the
 * command. The segment is shared state that has to be set before either kind of data is given.
 * Ovals are built in the same stores and drawn the same way.
 */
#include "GraphicStream/VertexArrays.h"

#include "Core/Errors.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {
constexpr uint64_t kMostVertices = 32767; // for one command
}

// A caller's array hides the own elements but doesn't delete them. Elements copied in later go to
// `own` and stay hidden until `Clear`, or until a null reference is set.
template <class T> void KCGSArrays::Store<T>::Add(const T* values, uint64_t count, bool byReference) {
    if (byReference) {
        outside = values;
        outsideCount = count;
    } else if (values) {
        // `values` must not point into `own` itself, as the insertion may move that memory.
        own.insert(own.end(), values, values + count);
    }
}

// The vector keeps its capacity for the next filling. The caller's array is only forgotten, never
// freed.
template <class T> void KCGSArrays::Store<T>::Clear() {
    own.clear();
    outside = nullptr;
    outsideCount = 0;
}

// Sets the kind even when `count` is 0. Points of another kind stay in their store but no longer
// count.
template <class Point>
KCGSArrays& KCGSArrays::Add(Store<Point>& store, const Point* points, uint64_t count, bool byReference) {
    store.Add(points, count, byReference);
    SetKind<Point>();
    return *this;
}

KCGSArrays& KCGSArrays::AddPoints_2Ds(const std::vector<KCPoint2D<short>>& points) {
    return Add(m_Points2Ds, points.data(), points.size(), false);
}

KCGSArrays& KCGSArrays::AddPoints_3Ds(const std::vector<KCPoint3D<short>>& points) {
    return Add(m_Points3Ds, points.data(), points.size(), false);
}

KCGSArrays& KCGSArrays::AddPoints_2Df(const std::vector<KCPoint2D<float>>& points) {
    return Add(m_Points2Df, points.data(), points.size(), false);
}

KCGSArrays& KCGSArrays::AddPoints_3Df(const std::vector<KCPoint3D<float>>& points) {
    return Add(m_Points3Df, points.data(), points.size(), false);
}

KCGSArrays& KCGSArrays::AddPoints_2Ds(const KCPoint2D<short>* points, uint64_t count, bool byReference) {
    return Add(m_Points2Ds, points, count, byReference);
}

KCGSArrays& KCGSArrays::AddPoints_3Ds(const KCPoint3D<short>* points, uint64_t count, bool byReference) {
    return Add(m_Points3Ds, points, count, byReference);
}

KCGSArrays& KCGSArrays::AddPoints_2Df(const KCPoint2D<float>* points, uint64_t count, bool byReference) {
    return Add(m_Points2Df, points, count, byReference);
}

KCGSArrays& KCGSArrays::AddPoints_3Df(const KCPoint3D<float>* points, uint64_t count, bool byReference) {
    return Add(m_Points3Df, points, count, byReference);
}

// The component count selects the colour store, so after this call RGBA colours added earlier are
// ignored, and the other way round.
KCGSArrays& KCGSArrays::AddColors_3ub(const KCRGBColor* colors, uint64_t count, bool byReference) {
    m_RGBColors.Add(colors, count, byReference);
    m_ColorComponents = 3;
    return *this;
}

KCGSArrays& KCGSArrays::AddColors_4ub(const KCRGBAColor* colors, uint64_t count, bool byReference) {
    m_RGBAColors.Add(colors, count, byReference);
    m_ColorComponents = 4;
    return *this;
}

// Also resets antialiasing, XOR mode, stroke width and the range, so set these after this call.
// The copy setting survives.
KCGSArrays& KCGSArrays::Start() {
    m_Points2Ds.Clear();
    m_Points3Ds.Clear();
    m_Points2Df.Clear();
    m_Points3Df.Clear();
    m_RGBColors.Clear();
    m_RGBAColors.Clear();
    m_VerticesType = eNoVerticesType;
    m_ColorComponents = 0;
    m_Dimensions = 0;
    m_Antialias = true;
    m_XorMode = false;
    m_StrokeWidth = 1;
    SetSegment(0, 0);
    return SetRange(0, 0);
}

KCGSArrays& KCGSArrays::SetDrawColor(const KCRGBAColor& color) {
    m_DrawColor = color;
    return *this;
}

KCGSArrays& KCGSArrays::SetStrokeWidth(float width) {
    m_StrokeWidth = width;
    return *this;
}

KCGSArrays& KCGSArrays::SetStrokePattern(unsigned short pattern) {
    m_StrokePattern = pattern;
    return *this;
}

KCGSArrays& KCGSArrays::SetAntialias(bool antialias) {
    m_Antialias = antialias;
    return *this;
}

KCGSArrays& KCGSArrays::SetXorMode(bool xorMode) {
    m_XorMode = xorMode;
    return *this;
}

KCGSArrays& KCGSArrays::SetCopyOwnElements(bool copy) {
    m_CopyOwnElements = copy;
    return *this;
}

KCGSArrays& KCGSArrays::SetRange(uint64_t first, uint64_t end) {
    m_RangeFirst = first;
    m_RangeEnd = end;
    return *this;
}

// The indexes count from the start of the store, not from the start of the range.
void KCGSArrays::SetSegment(uint64_t first, uint64_t end) {
    m_SegmentFirst = first;
    m_SegmentEnd = end;
}

// Without a kind both tests fail and the empty 3D float store is visited. All four calls of
// `visit` must return the same type. The definition stands ahead of its callers because its return
// type has to be deduced first.
template <class Visitor> auto KCGSArrays::VisitVertices(Visitor visit) const {
    if (m_VerticesType == eShortVerticesType)
        return m_Dimensions == 2 ? visit(m_Points2Ds) : visit(m_Points3Ds);
    return m_Dimensions == 2 ? visit(m_Points2Df) : visit(m_Points3Df);
}

uint64_t KCGSArrays::GetNumVerticesTotal() const {
    return VisitVertices([](const auto& store) { return store.Size(); });
}

// With 100 points, the range 20 to 50 gives 30, the range 20 to 150 gives 0, and 50 to 50 counts
// as no range and gives 100.
uint64_t KCGSArrays::GetNumVertices() const {
    const uint64_t total = GetNumVerticesTotal();
    if (m_RangeFirst >= m_RangeEnd) return total;
    return total >= m_RangeEnd ? m_RangeEnd - m_RangeFirst : 0;
}

const void* KCGSArrays::GetVerticesPtr() const {
    if (m_VerticesType == eNoVerticesType) return nullptr;
    // The return type is spelled out because the stores' own pointer types differ.
    return VisitVertices([](const auto& store) -> const void* { return store.Data(); });
}

uint64_t KCGSArrays::GetSingleVerticeSizeInBytes() const {
    if (m_VerticesType == eNoVerticesType) return 0;
    // `sizeof` doesn't evaluate its operand, so this works for an empty store too.
    return VisitVertices([](const auto& store) -> uint64_t { return sizeof(*store.Data()); });
}

// With no colours added the component count is 0 and the RGBA store is asked, which is empty then.
uint64_t KCGSArrays::GetNumColors() const {
    return m_ColorComponents == 3 ? m_RGBColors.Size() : m_RGBAColors.Size();
}

const void* KCGSArrays::GetColorPtr() const {
    if (m_ColorComponents == 0) return nullptr;
    return m_ColorComponents == 3 ? static_cast<const void*>(m_RGBColors.Data()) : m_RGBAColors.Data();
}

bool KCGSArrays::CheckVerticesAndDimensionsConsistancy(uint32_t type, int32_t dimensions) const {
    if (m_VerticesType == eNoVerticesType && m_Dimensions == 0) return true;
    return m_VerticesType == type && m_Dimensions == static_cast<uint32_t>(dimensions);
}

const char* KCGSArrays::VerticesTypeToString(uint32_t type) {
    switch (type) {
    case eNoVerticesType: return "No vertices type set";
    case eShortVerticesType: return "eShortVerticesType";
    case eFloatVerticesType: return "eFloatVerticesType";
    default: return "Unknown vertices type";
    }
}

template <class T>
void KCGSArrays::Give(KCGraphicStreamBinaryWriter& writer, const Store<T>& store, int purpose) const {
    // Nothing is checked here: the callers make sure that the segment lies within the store.
    const T* first = store.Data() + m_SegmentFirst;
    const uint64_t count = m_SegmentEnd - m_SegmentFirst;
    // Only own elements are forced into the stream. A caller's array goes through `Data` even when
    // copying is on.
    if (m_CopyOwnElements && !store.outside)
        writer.DataHere(first, count, purpose);
    else
        writer.Data(first, count, purpose);
}

int KCGSArrays::GiveVerticesToGS(KCGraphicStreamBinaryWriter& writer) {
    if (!GetVerticesPtr()) return eGMNoVertices;
    VisitVertices([&](const auto& store) { Give(writer, store, m_Dimensions == 2 ? ePoint2D : ePoint3D); });
    return eNoErr;
}

// Colours are optional: without any this succeeds and writes nothing. If there are some, they must
// reach the end of the segment: a segment from 32766 with 100 vertices needs 32866 colours.
int KCGSArrays::GiveColorsToGS(KCGraphicStreamBinaryWriter& writer, uint64_t count) {
    if (m_ColorComponents == 0 || count == 0) return eNoErr;
    if (!GetColorPtr() || GetNumColors() < m_SegmentFirst + count) return eGMNoColors;
    if (m_ColorComponents == 3)
        Give(writer, m_RGBColors, eRGBColor);
    else
        Give(writer, m_RGBAColors, eRGBAColor);
    return eNoErr;
}

// The command is filled once and written again for each piece. An error stops the work at that
// piece; the pieces before it are already in the writer. With no vertices to draw nothing is
// written and the result is `eNoErr`.
int KCGSArrays::GetDrawInstructionsArrays(KCGraphicStreamBinaryWriter& writer, int code, int method,
                                          const SGSScale& scale, const SGSSize& logicalSize) {
    SGSDrawVertices command(code);
    command.method = method;
    command.stroke_width = m_StrokeWidth;
    command.stroke_pattern = m_StrokePattern;
    if (!m_Antialias) command.flags.Set(SGSDrawVertices::eNoAntialias);
    if (m_XorMode) command.flags.Set(SGSDrawVertices::eDrawInXORMode);
    if (GetNumColors() > 0) command.flags.Set(SGSDrawVertices::eColorsInData);
    KCRGBAColorToSGSRGBAColor(m_DrawColor, command.draw_color);
    command.logical_size = logicalSize;
    command.scale = scale;

    const uint64_t vertices = GetNumVertices();
    // An empty range means all vertices, so a leftover `m_RangeFirst` must not shift the start.
    const uint64_t first = m_RangeFirst < m_RangeEnd ? m_RangeFirst : 0;
    // 40000 vertices make two pieces, 0 to 32767 and 32766 to 40000, with vertex 32766 in both.
    // Another round has at least two vertices left, so the loop moves on despite the step back.
    for (uint64_t start = 0; start < vertices;) {
        const uint64_t count = std::min(kMostVertices, vertices - start);
        SetSegment(first + start, first + start + count);
        if (const int error = GiveVerticesToGS(writer)) return error;
        if (const int error = GiveColorsToGS(writer, count)) return error;
        writer.DrawVertices(command);
        start += count;
        if (start < vertices) --start; // strips stay joined
    }
    return eNoErr;
}

// Builds a triangle fan around (0, 0) and places it with a frame at the centre of `rect`.
int KCGSArrays::GetDrawInstructionsOval(KCGraphicStreamBinaryWriter& writer, const KURect<short>& rect,
                                        unsigned int slices, float startAngle, float sweepAngle) {
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    // Whole-number halves: a width of 101 gives a radius of 50.
    const int rx = rect.Width() / 2;
    const int ry = rect.Height() / 2;
    // In radians: 360 degrees in 36 slices is a step of 10 degrees, about 0.1745. `slices` is the
    // divisor and has to be at least 1.
    const float step = sweepAngle * turn / 360 / static_cast<float>(slices);
    // The quarter turn moves 0 degrees from the right to the top: the first point is then (0,
    // -ry), and 90 degrees gives (rx, 0).
    float angle = startAngle * turn / 360 - turn / 4;

    // Puts antialiasing, XOR mode and stroke width back to their defaults as well, so of those
    // settings made earlier only the draw colour still shows in the oval.
    ClearArrays();
    AddPoint_2Df(0, 0);
    // One rim point more than slices, to close the last one: 36 slices make 38 vertices with the
    // centre. The 64-bit counter lets the loop end even for the largest `slices`.
    for (uint64_t i = 0; i <= slices; ++i, angle += step)
        AddPoint_2Df(std::cos(angle) * static_cast<float>(rx), std::sin(angle) * static_cast<float>(ry));

    const int x = rect.left + rx;
    const int y = rect.top + ry;
    KCStGSFrameStructWriter frame(writer, KURect<int>(y, x, y, x), 0);
    // The next oval replaces these points before the stream is executed.
    const bool copy = std::exchange(m_CopyOwnElements, true);
    const int error = GetDrawInstructionsArrays(writer, eDrawVertices, eTriangleFan, {}, {});
    // The result is kept in a variable so that the caller's copy setting is restored after an
    // error too.
    m_CopyOwnElements = copy;
    return error;
}

} // namespace kvKelvoV13_1_0_186::kvGS
