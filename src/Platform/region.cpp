#include "Platform/region.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
// After the two above: what a region holds.
#include <X11/Xregion.h>

#include <algorithm>
#include <memory>
#include <vector>

namespace platform {

// The client's half of the X library computes regions without a display.
struct region : _XRegion {};

namespace {

Region raw(const region* r) { return const_cast<region*>(r); }

short fit(double v) { return short(std::clamp(v, -32768.0, 32767.0)); }

void add(Region to, double left, double top, double right, double bottom) {
    const short x = fit(std::min(left, right)), y = fit(std::min(top, bottom));
    XRectangle r{x, y, (unsigned short)(fit(std::max(left, right)) - x),
                 (unsigned short)(fit(std::max(top, bottom)) - y)};
    if (r.width && r.height) XUnionRectWithRegion(&r, to, to);
}

region* made(Region r) { return static_cast<region*>(r); }

} // namespace

region* make_region(const rect& r) {
    Region to = XCreateRegion();
    if (to) add(to, r.left, r.top, r.right, r.bottom);
    return made(to);
}

region* make_region(std::span<const point> polygon) {
    std::vector<XPoint> points;
    for (const point p : polygon) points.push_back({fit(p.x), fit(p.y)});
    if (points.size() < 3) return made(XCreateRegion());
    return made(XPolygonRegion(points.data(), int(points.size()), EvenOddRule));
}

region* copy(const region* r) {
    if (!r) return nullptr;
    Region to = XCreateRegion();
    if (to) XUnionRegion(raw(r), to, to);
    return made(to);
}

void drop(region* r) {
    if (r) XDestroyRegion(r);
}

bool unite(region* to, const region* r) { return to && r && XUnionRegion(raw(r), to, to); }
bool subtract(region* from, const region* r) { return from && r && XSubtractRegion(from, raw(r), from); }

void offset(region* r, int dx, int dy) {
    if (r) XOffsetRegion(r, dx, dy);
}

region* scaled(const region* r, float x, float y) {
    if (is_empty(r)) return nullptr;
    Region to = XCreateRegion();
    for (long i = 0; to && i < r->numRects; ++i) {
        const Box& b = r->rects[i];
        add(to, b.x1 * x, b.y1 * y, b.x2 * x, b.y2 * y);
    }
    return made(to);
}

rect bounds(const region* r) {
    if (is_empty(r)) return {};
    return {r->extents.x1, r->extents.y1, r->extents.x2, r->extents.y2};
}

bool is_empty(const region* r) { return !r || XEmptyRegion(raw(r)); }

bool equal(const region* a, const region* b) { return a && b && XEqualRegion(raw(a), raw(b)); }

bool intersects(const region* r, const rect& with) {
    if (!r || with.empty()) return false;
    return std::any_of(r->rects, r->rects + r->numRects, [&](const Box& b) {
        return b.x1 < with.right && b.x2 > with.left && b.y1 < with.bottom && b.y2 > with.top;
    });
}

} // namespace platform
