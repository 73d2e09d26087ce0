#pragma once

#include "Core/Geometry.h"

namespace platform {
struct region;
}

namespace kvKelvoV13_1_0_186 {

/// An area of the screen made of rectangles and polygons. Without a region (a failed copy, too few points)
/// most operations do nothing.
class KELVO_API KCRegion {
public:
    KCRegion();
    explicit KCRegion(const KURect<short>& rect);
    KCRegion(short left, short top, short right, short bottom);
    /// The polygon through the points, which closes itself; none with fewer than two points.
    KCRegion(const KCPoint2D<short>* points, int count);
    KCRegion(const KCRegion& other);
    ~KCRegion();

    /// Both keep what is there when the other side, or this one, has no region.
    KCRegion& operator=(const KCRegion& other);
    KCRegion& operator=(const KURect<short>& rect);

    platform::region* GetHandle() const { return m_Handle; }
    bool IsEmpty() const;
    /// All zero when empty.
    void GetBounds(KURect<short>& bounds) const;
    bool IsIntersecting(const KURect<short>& rect) const;
    /// Always true.
    bool PointInRegion(const KCPoint2D<short>&) const { return true; }

    bool operator==(const KCRegion& other) const;
    bool operator==(const KURect<short>& rect) const { return *this == KCRegion(rect); }

    KCRegion& operator+=(const KCRegion& other);
    KCRegion& operator+=(const KURect<short>& rect) { return *this += KCRegion(rect); }
    KCRegion& operator-=(const KCRegion& other);
    KCRegion& operator-=(const KURect<short>& rect) { return *this -= KCRegion(rect); }

    void Clear();
    void OffsetBy(const KCPoint2D<short>& distance);
    /// Grows the bounds by so many pixels, about the origin of the coordinates.
    void Scale(short dx, short dy);

private:
    void Replace(platform::region* region);

    platform::region* m_Handle;
};

} // namespace kvKelvoV13_1_0_186
