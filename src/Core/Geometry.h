/*
 * Provides points, sizes and rectangles as plain values whose arithmetic goes through a few shared
 * helpers, so that whole-number overflow has a defined result. A rectangle stores four edges
 * rather than a position and a size, and its width, height and center are computed on demand. Only
 * construction from two corners puts edges in order; elsewhere an inverted rectangle is kept as it
 * is and counts as empty.
 */
#pragma once

#include "Export.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

namespace kvKelvoV13_1_0_186 {

/// The arithmetic of points, sizes and rectangles: whole-number coordinates wrap in their own width.
namespace Coordinate {

// Signed overflow would be undefined, so the sum is made unsigned and cut back to T: 32767 + 1 as
// a `short` is -32768.
template <typename T> constexpr T Add(T a, T b) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<T>(static_cast<std::uint64_t>(a) + static_cast<std::uint64_t>(b));
    else
        return a + b;
}

template <typename T> constexpr T Subtract(T a, T b) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<T>(static_cast<std::uint64_t>(a) - static_cast<std::uint64_t>(b));
    else
        return a - b;
}

/// The product, truncated toward zero for whole-number coordinates.
template <typename T> constexpr T Scale(T value, double factor) {
    const double product = value * factor;
    if constexpr (std::is_integral_v<T>) {
        constexpr double low = std::numeric_limits<std::int32_t>::min();
        // Converting a double outside the range of the target is undefined. The bounds admit what
        // truncates into range, such as 2147483647.9, and NaN fails both comparisons.
        const bool fits = product > low - 1 && product < -low;
        // The result passes through 32 bits before T, so a `short` of 30000 scaled by 2 wraps to
        // -5536.
        return static_cast<T>(fits ? static_cast<std::int32_t>(product)
                                   : std::numeric_limits<std::int32_t>::min());
    } else {
        return static_cast<T>(product);
    }
}

/// The whole-number part, or the nearest `short`.
constexpr short ToShort(double value) { return static_cast<short>(std::clamp(value, -32768.0, 32767.0)); }

/// So that the value lies between them.
constexpr void Widen(double& lowest, double& highest, double value) {
    // A NaN value changes neither bound, since `min` and `max` return their first argument when
    // the comparison is false.
    lowest = std::min(lowest, value);
    highest = std::max(highest, value);
}

} // namespace Coordinate

template <typename T> struct KCPoint2D {
    constexpr KCPoint2D() = default;
    constexpr KCPoint2D(T x, T y) : x(x), y(y) {}

    constexpr T GetX() const { return x; }
    constexpr T GetY() const { return y; }
    constexpr bool operator==(const KCPoint2D&) const = default;

    constexpr KCPoint2D operator+(KCPoint2D p) const {
        return {Coordinate::Add(x, p.x), Coordinate::Add(y, p.y)};
    }
    constexpr KCPoint2D operator-(KCPoint2D p) const {
        return {Coordinate::Subtract(x, p.x), Coordinate::Subtract(y, p.y)};
    }
    // Subtracting from zero lets the smallest whole number wrap to itself instead of overflowing.
    constexpr KCPoint2D operator-() const {
        return {Coordinate::Subtract(T(), x), Coordinate::Subtract(T(), y)};
    }
    /// Both coordinates shifted right; only the low five bits of the count matter.
    constexpr KCPoint2D operator>>(short n) const {
        // Negative coordinates round down: -3 >> 1 is -2, whereas `Scale(0.5)` truncates to -1.
        return {static_cast<T>(x >> (n & 31)), static_cast<T>(y >> (n & 31))};
    }
    /// The distances along the two axes, never below 0 (but -32768 of a `short` has no positive form).
    constexpr KCPoint2D GetDistanceFrom(KCPoint2D p) const {
        const KCPoint2D d = *this - p;
        return {d.x < 0 ? Coordinate::Subtract(T(), d.x) : d.x,
                d.y < 0 ? Coordinate::Subtract(T(), d.y) : d.y};
    }
    // Flipping negates only the vertical part, for an axis that runs the other way: (2, 9) against
    // (5, 5) gives (-3, 4), or (-3, -4) flipped.
    constexpr KCPoint2D GetDifference(KCPoint2D p, bool flipY) const {
        const KCPoint2D d = *this - p;
        return {d.x, flipY ? Coordinate::Subtract(p.y, y) : d.y};
    }

    constexpr KCPoint2D& operator+=(KCPoint2D p) { return *this = *this + p; }
    constexpr KCPoint2D& operator-=(KCPoint2D p) { return *this = *this - p; }
    constexpr void Offset(KCPoint2D p) { *this += p; }
    constexpr KCPoint2D& Scale(double factor) {
        // The qualifier is needed because this member hides the free function of the same name.
        return *this = {Coordinate::Scale(x, factor), Coordinate::Scale(y, factor)};
    }

    T x{}, y{};
};

template <typename T> struct KCPoint3D {
    constexpr KCPoint3D() = default;
    constexpr KCPoint3D(T x, T y, T z) : x(x), y(y), z(z) {}
    constexpr bool operator==(const KCPoint3D&) const = default;

    T x{}, y{}, z{};
};

template <typename T> class KCSize2D {
public:
    constexpr KCSize2D() = default;
    constexpr KCSize2D(T width, T height) : m_Width(width), m_Height(height) {}

    constexpr T Width() const { return m_Width; }
    constexpr T Height() const { return m_Height; }
    // Returns a reference for assignment; no value is rejected, not even a negative one.
    constexpr T& Width() { return m_Width; }
    constexpr T& Height() { return m_Height; }
    constexpr bool operator==(const KCSize2D&) const = default;

private:
    T m_Width{}, m_Height{};
};

/// Holds the points with left <= x < right and top <= y < bottom.
template <typename T> struct KURect {
    using Point = KCPoint2D<T>;

    constexpr KURect() = default;
    // Vertical comes before horizontal, the reverse of a point's x, y, and the edges are stored
    // unsorted.
    constexpr KURect(T top, T left, T bottom, T right) : top(top), left(left), bottom(bottom), right(right) {}
    /// Spans two corners, given in either order.
    constexpr KURect(Point a, Point b)
        : top(std::min(a.y, b.y)), left(std::min(a.x, b.x)), bottom(std::max(a.y, b.y)),
          right(std::max(a.x, b.x)) {}

    // Negative when the edges are inverted, and also when the distance passes T: from -20000 to
    // 20000 a `short` gives -25536.
    constexpr T Width() const { return Coordinate::Subtract(right, left); }
    constexpr T Height() const { return Coordinate::Subtract(bottom, top); }
    constexpr Point TopLeft() const { return {left, top}; }
    constexpr Point TopRight() const { return {right, top}; }
    constexpr Point BottomLeft() const { return {left, bottom}; }
    constexpr Point BottomRight() const { return {right, bottom}; }
    constexpr Point Center() const {
        using Wide = std::conditional_t<std::is_integral_v<T>, std::int64_t, T>;
        // The sum is made in 64 bits so that narrower coordinates can't overflow. Halving
        // truncates toward zero: edges -3 and 0 give -1.
        return {static_cast<T>((Wide(left) + Wide(right)) / 2),
                static_cast<T>((Wide(top) + Wide(bottom)) / 2)};
    }

    constexpr bool operator==(const KURect&) const = default;
    /// All four fields are 0.
    constexpr bool IsReset() const { return *this == KURect(); }
    constexpr bool IsEmpty() const { return left >= right || bottom <= top; }
    // Leaving out the right and bottom edges gives a point on a shared edge to just one of two
    // neighbours.
    constexpr bool PointInRect(Point p) const {
        return left <= p.x && p.x < right && top <= p.y && p.y < bottom;
    }
    /// Whether `r` lies inside; edges may coincide.
    constexpr bool RectInRect(const KURect& r) const {
        return left <= r.left && top <= r.top && r.right <= right && r.bottom <= bottom;
    }
    /// Touching edges don't intersect.
    constexpr bool IsIntersecting(const KURect& r) const {
        // Only edges are compared, so a rectangle of zero width strictly inside another does
        // intersect it.
        return left < r.right && top < r.bottom && r.left < right && r.top < bottom;
    }
    /// Without an intersection `out` is reset.
    constexpr bool GetIntersection(const KURect& r, KURect& out) const {
        // Decided before `out` is written, so `out` may be `r` or this rectangle itself.
        const bool intersecting = IsIntersecting(r);
        out = intersecting ? KURect(std::max(top, r.top), std::max(left, r.left), std::min(bottom, r.bottom),
                                    std::min(right, r.right))
                           : KURect();
        return intersecting;
    }

    constexpr void Set(T newTop, T newLeft, T newBottom, T newRight) {
        *this = {newTop, newLeft, newBottom, newRight};
    }
    constexpr void Set(const KURect& r) { *this = r; }
    constexpr void Set(Point a, Point b) { *this = {a, b}; }
    constexpr void SetTopLeftWidthHeight(T newTop, T newLeft, T width, T height) {
        top = newTop;
        left = newLeft;
        // Must come last, since it derives the far edges from the new `top` and `left`.
        SetWidthHeight(width, height);
    }
    constexpr void SetWidthHeight(T width, T height) {
        bottom = Coordinate::Add(top, height);
        right = Coordinate::Add(left, width);
    }
    constexpr void Reset() { *this = KURect(); }

    /// The smallest rectangle around both. Empty ones take part like any other.
    constexpr void Union(const KURect& r) {
        *this = {std::min(top, r.top), std::min(left, r.left), std::max(bottom, r.bottom),
                 std::max(right, r.right)};
    }
    constexpr void Union(const KURect* r, KURect* out) const {
        // Working on a copy leaves this rectangle alone and lets `out` point to either input. Both
        // pointers must be valid.
        KURect both = *this;
        // A reset rectangle pulls the result to the origin: with 5, 5, 9, 9 it gives 0, 0, 9, 9.
        both.Union(*r);
        *out = both;
    }

    constexpr void Offset(T dx, T dy) {
        *this = {Coordinate::Add(top, dy), Coordinate::Add(left, dx), Coordinate::Add(bottom, dy),
                 Coordinate::Add(right, dx)};
    }
    constexpr void Offset(Point p) { Offset(p.x, p.y); }
    constexpr KURect& operator-=(Point p) {
        Offset(-p);
        return *this;
    }
    /// Puts the top left corner there and keeps the size.
    constexpr void MoveTo(T x, T y) { SetTopLeftWidthHeight(y, x, Width(), Height()); }
    constexpr void MoveTo(Point p) { MoveTo(p.x, p.y); }
    // Top 2, left 3, bottom 7, right 10 becomes 0, 0, 5, 7.
    constexpr void MoveToOrigin() { MoveTo(T(), T()); }
    // Both opposite edges move, so the width grows by twice `dx`. Negative amounts shrink, and
    // past half the size they invert the rectangle.
    constexpr void Expand(T dx, T dy) {
        *this = {Coordinate::Subtract(top, dy), Coordinate::Subtract(left, dx), Coordinate::Add(bottom, dy),
                 Coordinate::Add(right, dx)};
    }
    // Scales about the origin, so the position moves too. Each edge is truncated by itself: left 1
    // and right 4 at 0.5 become 0 and 2, a width of 2 although half of 3 truncates to 1.
    constexpr void Scale(double factor) {
        *this = {Coordinate::Scale(top, factor), Coordinate::Scale(left, factor),
                 Coordinate::Scale(bottom, factor), Coordinate::Scale(right, factor)};
    }

    T top{}, left{}, bottom{}, right{};
};

} // namespace kvKelvoV13_1_0_186
