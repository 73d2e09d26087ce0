/*
 * Wraps one platform region handle per object, which owns it alone: copying duplicates the region,
 * and replacing or destroying drops it. A null handle means that there is no region. Assignment,
 * += and -= pass over such an object, so it stays without a region for the rest of its life.
 * Rectangles are converted on the way in and out because the two sides order their edges
 * differently.
 */
#include "Core/Region.h"

#include "Platform/region.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace {

platform::rect Rect(const KURect<short>& r) { return {r.left, r.top, r.right, r.bottom}; }

platform::region* Polygon(const KCPoint2D<short>* points, int count) {
    if (!points || count < 2) return nullptr;
    std::vector<platform::point> polygon;
    for (int i = 0; i < count; ++i) polygon.push_back({points[i].x, points[i].y});
    // Repeats the first point to close the outline; the check of the count above ensures that
    // there is one.
    polygon.push_back(polygon.front());
    return platform::make_region(polygon);
}

} // namespace

// Starts with an empty region and not with none, since the assignments only work on an existing
// handle.
KCRegion::KCRegion() : KCRegion(0, 0, 0, 0) {}
KCRegion::KCRegion(const KURect<short>& rect) : m_Handle(platform::make_region(Rect(rect))) {}
KCRegion::KCRegion(short left, short top, short right, short bottom)
    : m_Handle(platform::make_region({left, top, right, bottom})) {}
KCRegion::KCRegion(const KCPoint2D<short>* points, int count) : m_Handle(Polygon(points, count)) {}
KCRegion::KCRegion(const KCRegion& other) : m_Handle(platform::copy(other.m_Handle)) {}
KCRegion::~KCRegion() { platform::drop(m_Handle); }

void KCRegion::Replace(platform::region* region) {
    platform::drop(m_Handle);
    m_Handle = region;
}

KCRegion& KCRegion::operator=(const KCRegion& other) {
    // The copy is made before the old region is dropped. If it fails, this object has no region
    // from then on.
    if (other.m_Handle && &other != this) Replace(platform::copy(other.m_Handle));
    return *this;
}

KCRegion& KCRegion::operator=(const KURect<short>& rect) {
    if (m_Handle) Replace(platform::make_region(Rect(rect)));
    return *this;
}

bool KCRegion::IsEmpty() const { return platform::is_empty(m_Handle); }

void KCRegion::GetBounds(KURect<short>& bounds) const {
    const platform::rect r = platform::bounds(m_Handle);
    // KURect takes top before left, the platform's rectangle left before top.
    bounds = {short(r.top), short(r.left), short(r.bottom), short(r.right)};
}

bool KCRegion::IsIntersecting(const KURect<short>& rect) const {
    return platform::intersects(m_Handle, Rect(rect));
}

bool KCRegion::operator==(const KCRegion& other) const { return platform::equal(m_Handle, other.m_Handle); }

KCRegion& KCRegion::operator+=(const KCRegion& other) {
    // A failed union doesn't keep the old area: the object ends up without a region.
    if (m_Handle && other.m_Handle && !platform::unite(m_Handle, other.m_Handle)) Replace(nullptr);
    return *this;
}

KCRegion& KCRegion::operator-=(const KCRegion& other) {
    if (m_Handle && other.m_Handle && !platform::subtract(m_Handle, other.m_Handle)) Replace(nullptr);
    return *this;
}

// Goes through the assignment of a rectangle, so an object without a region stays that way.
void KCRegion::Clear() { *this = KURect<short>(); }

void KCRegion::OffsetBy(const KCPoint2D<short>& distance) {
    platform::offset(m_Handle, distance.x, distance.y);
}

void KCRegion::Scale(short dx, short dy) {
    KURect<short> bounds;
    GetBounds(bounds);
    const float width = bounds.Width(), height = bounds.Height();
    // Empty bounds have no factor to scale by, and the divisions below need a size other than 0.
    if (width == 0 || height == 0) return;
    // With bounds from 50 to 150 and a dx of 10 the factor is 110 / 100 = 1.1, so they become 55
    // to 165: the left edge moves too. If scaling fails, the old region stays.
    if (platform::region* scaled = platform::scaled(m_Handle, (width + dx) / width, (height + dy) / height))
        Replace(scaled);
}

} // namespace kvKelvoV13_1_0_186
