/*
 * Builds parts of a ring as a triangle strip with a line strip along each side. Start takes the
 * rectangle and turns the thickness into units, Add appends points for one degree to all three
 * arrays, and Draw scales them from the box to the rectangle. Start has to precede Add, which uses
 * its half thickness.
 */
#include "GUI/ControlBase/RingBand.h"

#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr int kFullCircle = 360;

/// Of the whole degrees, on a circle around 0.
const std::array<KCPoint2D<double>, kFullCircle>& GetDirections() {
    static const auto directions = [] {
        std::array<KCPoint2D<double>, kFullCircle> points;
        for (int degree = 0; degree < kFullCircle; ++degree) {
            const double angle = degree * std::numbers::pi / 180;
            // Degree 0 gives (0, -1), the bottom with y upwards, and 90 gives (-1, 0), the left.
            points[size_t(degree)] = {-std::sin(angle), -std::cos(angle)};
        }
        return points;
    }();
    return directions;
}

} // namespace

KCPoint2D<short> GetRingPoint(int degree, double radius) {
    const int place = degree % kFullCircle;
    // The remainder keeps the sign of the degree: -300 stays -300 and needs the full circle added
    // to become index 60.
    const KCPoint2D<double>& direction = GetDirections()[size_t(place < 0 ? place + kFullCircle : place)];
    return {Coordinate::ToShort(kRingRadius + radius * direction.x),
            Coordinate::ToShort(kRingRadius + radius * direction.y)};
}

KURect<short> GetRingRect(KURect<short> rect, double thickness) {
    if (rect.IsEmpty()) return rect;
    const double half = thickness / 2, edge = 1;
    // The thickness follows the height, so the stretch to the rectangle changes it sideways. At
    // 200 wide, 100 high and thickness 10, the sides grow by 11 and top and bottom by 6.
    rect.Expand(Coordinate::ToShort(std::ceil(half * rect.Width() / rect.Height() + edge)),
                Coordinate::ToShort(std::ceil(half + edge)));
    return rect;
}

KCRingBand::KCRingBand() {
    for (kvGS::KCGSArrays* arrays : {&m_Fill, &m_InnerEdge, &m_OuterEdge}) arrays->SetCopyOwnElements(true);
}

void KCRingBand::Start(const KURect<short>& rect, double thickness) {
    m_Rect = rect;
    // A thickness of 10 at a height of 100 gives 819.2 units. An empty rectangle must not reach
    // the division.
    m_HalfThickness = rect.IsEmpty() ? 0 : thickness * kRingBox / rect.Height() / 2;
    m_Fill.Start().SetAntialias(false);
    m_InnerEdge.Start();
    m_OuterEdge.Start();
}

void KCRingBand::Add(int degree) {
    const KCPoint2D<short> inner = GetRingPoint(degree, kRingRadius - m_HalfThickness);
    const KCPoint2D<short> outer = GetRingPoint(degree, kRingRadius + m_HalfThickness);
    // Inner and outer points alternate, so that each new pair closes two triangles across the
    // band.
    m_Fill.AddPoint_2Ds(inner).AddPoint_2Ds(outer);
    m_InnerEdge.AddPoint_2Ds(inner);
    m_OuterEdge.AddPoint_2Ds(outer);
}

void KCRingBand::Draw(kvGS::KCGraphicStreamBinaryWriter& writer, const KCRGBAColor& color) {
    if (m_Rect.IsEmpty()) return;
    const kvGS::KCStGSFrameStructWriter frame(writer, {m_Rect.top, m_Rect.left, m_Rect.bottom, m_Rect.right},
                                              reinterpret_cast<int64_t>(this));
    // The height is negative because the units grow upwards and the frame downwards.
    const kvGS::SGSScale scale{float(m_Rect.Width()) / kRingBox, -float(m_Rect.Height()) / kRingBox, 1};
    const kvGS::SGSSize box{kRingBox, kRingBox};
    m_Fill.SetDrawColor(color).GetDrawInstructionsTriangleStrip(writer, scale, box);
    m_InnerEdge.SetDrawColor(color).GetDrawInstructionsLineStrip(writer, scale, box);
    m_OuterEdge.SetDrawColor(color).GetDrawInstructionsLineStrip(writer, scale, box);
}
