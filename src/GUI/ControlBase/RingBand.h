#pragma once

// Round displays: the rings of knobs, and arcs. They are described in a box of 16384 by 16384 units, which is
// stretched over the rectangle around the ring's middle line.
//
// Degree 0 is at the bottom and degrees grow clockwise. They go round: 420 is 60, and so is -300.

#include "GraphicStream/VertexArrays.h"

inline constexpr int kRingBox = 16384;
inline constexpr double kRingRadius = kRingBox / 2; ///< of the middle line

/// A description may have any number of pixels.
inline float LimitRingThickness(float pixels) { return pixels > 0 ? std::min(pixels, 16384.0f) : 0; }

/// `radius` is in units, and y grows upwards.
KELVO_API KCPoint2D<short> GetRingPoint(int degree, double radius);
/// All that a ring of this thickness covers. Its middle line touches the sides of `rect`.
KELVO_API KURect<short> GetRingRect(KURect<short> rect, double thickness);

/// A part of a ring, filled and with smooth edges. It may draw any number of them, one after the other, and
/// keeps its room.
class KELVO_API KCRingBand {
public:
    KCRingBand();

    /// The middle line touches the sides of the rectangle, whose place is that in the open frame. `thickness`
    /// is in pixels.
    void Start(const KURect<short>& rect, double thickness);
    /// The next degree, in either direction.
    void Add(int degree);
    /// What was added since the start. Nothing for an empty rectangle.
    void Draw(kvGS::KCGraphicStreamBinaryWriter& writer, const KCRGBAColor& color);

private:
    KURect<short> m_Rect;
    double m_HalfThickness = 0; ///< in units
    kvGS::KCGSArrays m_Fill, m_InnerEdge, m_OuterEdge;
};
