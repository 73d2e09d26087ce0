/*
 * Smooths curves by resampling them: CalcPointsForSpline advances x in even steps, the Resampler
 * finds the input segment for each x and builds a window of four points round it, and Interpolate
 * turns the window into a y. The Resampler only searches forwards, so the input must have
 * ascending x. The sInterpolation methods read and write the settings and derive the number of
 * samples from the step. The circle, Bezier and B-spline functions stand apart from that path and
 * keep no state; SplineKnots fills the knots that the other B-spline functions read.
 */
#include "Drawing/Splines.h"

#include "Drawing/GraphData.h"
#include "XML/Element.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>
#include <stdexcept>

namespace kvKelvoV13_1_0_186 {
namespace {

using Point = KCPoint2D<float>;
using Window = std::array<Point, 4>;

// Indexed by KEKind, for reading as well as writing, so the order must match the enum.
constexpr const char* kKindNames[] = {"Off", "Spline1", "Spline2", "Cosine"};
constexpr float kSamePlace = 0.001f;
constexpr float kTop = 999.99994f; // extrapolated points stay below
constexpr float kSteepPeak = 75;   // rises by more beside a peak are cut down to this

/// The line through two points at x, or `close` when they lie too near each other.
float LineAt(const Point& a, const Point& b, float x, float close) {
    // This also catches a b that lies before a, so the division below never sees a zero or
    // negative distance.
    if (b.x - a.x < kSamePlace) return close;
    return std::min(kTop, a.y + (b.y - a.y) * (x - a.x) / (b.x - a.x));
}

/// The point that continues two others at the same distance.
Point Next(const Point& a, const Point& b) {
    const float x = 2 * b.x - a.x;
    return {x, LineAt(a, b, x, b.y)};
}

// Replaces only an exact zero, to keep divisions finite; a negative distance passes through.
float NotZero(float distance) { return distance == 0 ? 1e-7f : distance; }

// The window comes by value because eSpline1 changes its outer points.
float Interpolate(Window p, float x, int kind) {
    auto& [p0, p1, p2, p3] = p;
    const float t = (x - p1.x) / NotZero(p2.x - p1.x);
    if (kind == sInterpolation::eCosine) {
        // Eases in and out between p1 and p2 alone: t = 0.25 gives mu = 0.146, t = 0.5 gives 0.5.
        const float mu = (1 - std::cos(t * std::numbers::pi_v<float>)) / 2;
        return (1 - mu) * p1.y + mu * p2.y;
    }
    if (x < p1.x) return LineAt(p0, p1, x, p1.y); // a cubic curve would shoot off before the first point
    if (kind == sInterpolation::eSpline1) {
        // It would leave a vertical step at that slope.
        if (p1.x - p0.x < kSamePlace) p0.y = p1.y;
        if (p3.x - p2.x < kSamePlace) p3.y = p2.y;
        return NonUniformXDistSpline_Vosk(p.data(), x);
    }
    // A Catmull-Rom cubic in t that passes through p1 at t = 0 and p2 at t = 1. The x of p0 and p3
    // plays no part, unlike with eSpline1.
    const double a = 1.5 * p1.y - 0.5 * p0.y - 1.5 * p2.y + 0.5 * p3.y;
    const double b = p0.y - 2.5 * p1.y + 2.0 * p2.y - 0.5 * p3.y;
    const double c = 0.5 * p2.y - 0.5 * p0.y;
    return static_cast<float>(((a * t + b) * t + c) * t + p1.y);
}

double CatmullRom(float p0, float p1, float p2, float p3, double t) {
    const float a = 3 * p1 - p0 - 3 * p2 + p3;
    const float b = 2 * p0 - 5 * p1 + 4 * p2 - p3;
    return 0.5 * (2 * p1 + t * ((p2 - p0) + t * (b + t * a)));
}

/// The points up to the end of the range, as many as there is room for.
int CopyPoints(std::span<const Point> in, std::span<Point> out, float xRange) {
    size_t copied = 0;
    while (copied < in.size() && copied < out.size() && in[copied].x <= xRange) {
        out[copied] = in[copied];
        ++copied;
    }
    return static_cast<int>(copied);
}

/// Walks the input from sample to sample.
class Resampler {
public:
    Resampler(std::span<const Point> in, float step, float xRange)
        : m_In(in), m_Step(step), m_XRange(xRange) {}

    size_t Segment() const { return m_Segment; }

    /// Moves on to the segment that holds x. Segments that start at a negative x are passed over.
    void MoveTo(float x) {
        // With points at x = 0, 10 and 20, a sample at 11 moves the search to the last point and
        // the segment to the pair 10, 20. A sample at 21 lies behind all points and keeps that
        // last pair. Since m_Search never goes back, x must not fall from call to call.
        const size_t last = m_In.size() - 1;
        const auto behind = [&] { return x > m_In[m_Search].x || m_In[m_Segment].x < 0; };
        for (; m_Search < last && behind(); ++m_Search)
            if (m_In[m_Search + 1].x >= x) m_Segment = m_Search;
        if (m_Search == last && behind()) m_Segment = last - 1;
    }

    /// The four points around the segment, for the sample `left` samples before the last one. False: the
    /// input is denser than the samples, and copying it is better.
    bool GetWindow(bool first, int left, bool adapt, Window& p) const {
        const size_t j = m_Segment;
        const Point& p1 = m_In[j];
        const Point& p2 = m_In[j + 1];
        const bool hasP3 = j + 2 < m_In.size();
        if (j == 0 || first || m_In[j - 1].x < 0) {
            // There is no usable point before p1, so one is made up at x = -1 on the line through
            // p1 and p2.
            p = {Point(-1, LineAt(p1, p2, -1, p2.y)), p1, p2, hasP3 ? m_In[j + 2] : Next(p1, p2)};
            return true;
        }
        Point p0 = m_In[j - 1];
        if (!hasP3 || left == 0 || p1.x >= m_XRange) {
            if (p1.x - p0.x < kSamePlace) p0.y = p1.y; // level behind a vertical step
            const Point next = Next(p0, p1);
            p = {p0, p1, next, Next(p1, next)};
            return true;
        }
        if (left == 1 || p2.x >= m_XRange) {
            p = {p0, p1, p2, Next(p1, p2)};
            return true;
        }
        const Point& p3 = m_In[j + 2];
        const bool close = p3.x - p2.x < kSamePlace;
        // The whole window fits between two samples: with points 1 apart it spans 3, so a step of
        // 4 ends the resampling. A vertical step between p2 and p3 is exempt.
        if (!close && adapt && m_Step > p3.x - p0.x) return false;
        p = {p0, p1, p2, close ? Next(p1, p2) : p3};
        // Lower outer points make the curve overshoot between p1 and p2. For the heights 100, 400,
        // 400, 100 both outer ones become 325, and the middle of an eSpline2 curve drops from
        // 437.5 to about 409.4.
        if (p[1].y - p[0].y > kSteepPeak && p[2].y - p[3].y > kSteepPeak) {
            p[0].y = p[1].y - kSteepPeak;
            p[3].y = p[2].y - kSteepPeak;
        }
        return true;
    }

private:
    std::span<const Point> m_In;
    float m_Step, m_XRange;
    size_t m_Segment = 0; // in[m_Segment] and the next one, never beyond the last pair
    size_t m_Search = 0;
};

} // namespace

void sInterpolation::ReadFromXML(const XML::CXMLElement* element) {
    KCFixedString<31> type;
    // Stays when the type is absent or has an unknown name.
    kind = eSpline2;
    if (element->GetAttrib("Type", type))
        for (int i = 0; i < static_cast<int>(std::size(kKindNames)); ++i)
            if (type == kKindNames[i]) kind = i;
    int points = 0;
    // 500 points give a step of 2. A count outside the range leaves the step as it was.
    if (element->GetAttrib("NumPoints", points) && points > 0 && points <= static_cast<int>(kMaxGraphSize))
        step = static_cast<float>(1000.0 / points);
    adaptToResolution = element->AttribExists("AdaptToResolution");
    // Must follow the step, from which it is derived.
    pointBudget = CountSamples();
}

int sInterpolation::CountSamples() const {
    // The extra one is for the far end: a step of 1 gives samples at 0 to 1000, so 1001 unless
    // kMaxGraphSize is lower. The step must not be 0.
    return std::min(static_cast<int>(std::ceil(1000.0 / step)) + 1, static_cast<int>(kMaxGraphSize));
}

void sInterpolation::WriteToXML(XML::CXMLElement* parent) const {
    if (kind == eOff) return;
    // Checked before the element is added, so that a throw leaves the parent unchanged.
    if (kind < 0 || kind >= static_cast<int>(std::size(kKindNames)))
        throw std::out_of_range("invalid map<K, T> key");
    XML::CXMLElement* element = parent->Add("Interpolation");
    element->AddAttrib("Type", kKindNames[kind]);
    element->AddAttrib("NumPoints", pointBudget);
    if (adaptToResolution) element->AddAttrib("AdaptToResolution", "True");
}

int CalcPointsForSpline(const Point* in, Point* out, int nIn, int nOutMax, float step, float xRange, int kind,
                        bool adapt) {
    // The negated comparison refuses a NaN, too. Nothing is written to `out` in this case,
    // although 1 is returned.
    if (nIn < 1 || nOutMax < 1 || !(in[0].x < xRange)) return 1;
    const std::span input(in, static_cast<size_t>(nIn));
    const std::span output(out, static_cast<size_t>(nOutMax));
    // Too few points for a window, or no valid step: the input is passed on unsmoothed.
    if (nIn < 3 || !(step > 0)) return std::max(CopyPoints(input, output, xRange), 1);

    // The limit is applied while the number is still a float, so a tiny step can't overflow the
    // int.
    const int samples =
        static_cast<int>(std::min<float>(static_cast<float>(nOutMax), std::ceil(xRange / step) + 1));
    if (samples < 1) return 1;
    Resampler resampler(input, step, xRange);
    float x = 0;
    for (int sample = 0; sample < samples; ++sample, x += step) {
        resampler.MoveTo(x);
        Window window;
        if (!resampler.GetWindow(sample == 0, samples - 1 - sample, adapt, window)) {
            const auto done = static_cast<size_t>(sample);
            // The samples made so far stay, and the input follows them from the first point of the
            // current segment; resampling doesn't resume.
            return std::max(
                sample + CopyPoints(input.subspan(resampler.Segment()), output.subspan(done), xRange), 1);
        }
        output[static_cast<size_t>(sample)] = {x, Interpolate(window, x, kind)};
    }
    return std::max(samples - 1, 1);
}

float NonUniformXDistSpline_Vosk(const Point* p, float x) {
    const float h0 = NotZero(p[1].x - p[0].x), h1 = NotZero(p[2].x - p[1].x), h2 = NotZero(p[3].x - p[2].x);
    // Solves the two equations for the second derivatives, those at the outer points being 0. For
    // points at x = 0, 1, 2, 3 with y = 0, 1, 1, 0 both r are -6 and both m are -1.2, so the curve
    // reaches 1.15 at x = 1.5.
    const float r1 = 6 * ((p[0].y - p[1].y) / h0 + (p[2].y - p[1].y) / h1);
    const float r2 = 6 * ((p[3].y - p[2].y) / h2 + (p[1].y - p[2].y) / h1);
    // The second derivatives at the two inner points.
    const float m2 = (h1 * r1 - 2 * (h0 + h1) * r2) / (h1 * h1 - 4 * (h0 + h1) * (h1 + h2));
    const float m1 = (r2 - 2 * (h1 + h2) * m2) / h1;
    const float d = x - p[1].x;
    return p[1].y + d * ((p[2].y - p[1].y) / h1 - h1 * (2 * m1 + m2) / 6) + d * d * m1 / 2 +
           d * d * d * (m2 - m1) / (6 * h1);
}

Point CatmullCirclePoint(const Point* p, double angle) {
    // The angles of p[1] and p[2] must differ. Those of the outer points aren't read; only their
    // radii shape the curve.
    const double t = (angle - p[1].y) / (static_cast<double>(p[2].y) - p[1].y);
    const double radius = CatmullRom(p[0].x, p[1].x, p[2].x, p[3].x, t);
    return {static_cast<float>(-std::sin(angle) * radius), static_cast<float>(std::cos(angle) * radius)};
}

float CatmullSpline(float p0, float p1, float p2, float p3, double t) {
    return static_cast<float>(CatmullRom(p0, p1, p2, p3, t));
}

Point Bezier(const Point* points, int n, double mu) {
    if (n < 0) return {};
    // The weights below are derived by dividing by 1 - mu, which would be 0 here.
    if (mu == 1) return points[n];
    double x = 0, y = 0;
    double weight = std::pow(1 - mu, n);
    for (int k = 0; k <= n; ++k) {
        x += weight * points[k].x;
        y += weight * points[k].y;
        // Goes from one Bernstein weight to the next without factorials: n = 2 and mu = 0.5 give
        // 0.25, 0.5, 0.25.
        weight *= mu / (1 - mu) * (n - k) / (k + 1);
    }
    return {static_cast<float>(x), static_cast<float>(y)};
}

void SplineKnots(int* knots, int n, int t) {
    // Repeated knots at both ends make the curve start and end at the outer control points: n = 4,
    // t = 3 gives 0 0 0 1 2 3 3 3.
    for (int j = 0; j <= n + t; ++j) knots[j] = j < t ? 0 : j <= n ? j - t + 1 : n - t + 2;
}

double SplineBlend(int k, int t, const int* knots, double v) {
    // The interval is half open, so at the very last knot every weight is 0.
    if (t == 1) return knots[k] <= v && v < knots[k + 1] ? 1 : 0;
    const int rising = knots[k + t - 1] - knots[k];
    const int falling = knots[k + t] - knots[k + 1];
    double value = 0;
    // Repeated knots make a distance of 0; that term counts as 0 instead of being divided.
    if (rising != 0) value += (v - knots[k]) / rising * SplineBlend(k, t - 1, knots, v);
    if (falling != 0) value += (knots[k + t] - v) / falling * SplineBlend(k + 1, t - 1, knots, v);
    return value;
}

void SplinePoint(const int* knots, int n, int t, double v, const Point* control, Point* output) {
    *output = {};
    // The output has been cleared already, so it must not be one of the control points.
    for (int k = 0; k <= n; ++k) {
        const double weight = SplineBlend(k, t, knots, v);
        output->x = static_cast<float>(output->x + weight * control[k].x);
        output->y = static_cast<float>(output->y + weight * control[k].y);
    }
}

void SplineCurve(const Point* in, int n, const int* knots, int t, Point* out, int res) {
    if (res < 1) return;
    const double increment = (n - t + 2) / static_cast<double>(res - 1);
    double v = 0;
    for (int i = 0; i < res - 1; ++i, v += increment) SplinePoint(knots, n, t, v, in, &out[i]);
    // Set directly, since the weights vanish at the end of the range. With `res` = 1 this is the
    // only point, and the infinite increment goes unused.
    out[res - 1] = in[n];
}

} // namespace kvKelvoV13_1_0_186
