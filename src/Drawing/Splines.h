#pragma once

#include "Export.h"

#include "Core/Geometry.h"

namespace kvKelvoV13_1_0_186 {
namespace XML {
class CXMLElement;
}

/// How a curve is smoothed: its kind, and the even x distance at which it is drawn.
struct KELVO_API sInterpolation {
    enum KEKind : int { eOff, eSpline1, eSpline2, eCosine };

    /// Reads the attributes of an "Interpolation" element. Without "NumPoints" the step stays.
    void ReadFromXML(const XML::CXMLElement* element);
    /// Appends an "Interpolation" element, unless the kind is eOff. A kind without a name throws
    /// std::out_of_range.
    void WriteToXML(XML::CXMLElement* parent) const;
    /// From one end of the graph to the other.
    int CountSamples() const;

    int kind = eOff;
    int pointBudget = 1000; ///< room for so many points
    float step = 1;         ///< in graph units
    bool adaptToResolution = false;
};

/// Resamples points with ascending x at x = 0, step, 2 step ... up to xRange and returns how many points of
/// `out` to draw, at least 1. `kind` is a sInterpolation::KEKind. With `adapt`, points that lie closer than
/// the step are copied instead. Writes at most `nOutMax` points.
KELVO_API int CalcPointsForSpline(const KCPoint2D<float>* in, KCPoint2D<float>* out, int nIn, int nOutMax,
                                  float step, float xRange, int kind, bool adapt);

/// The natural cubic spline through four points, between the second and the third.
KELVO_API float NonUniformXDistSpline_Vosk(const KCPoint2D<float>* window, float x);
/// The same way round a circle: each point holds a radius and an angle in radians; 0 points up, clockwise
/// angles give a negative x.
KELVO_API KCPoint2D<float> CatmullCirclePoint(const KCPoint2D<float>* window, double angle);
/// From p1 (t = 0) to p2 (t = 1).
KELVO_API float CatmullSpline(float p0, float p1, float p2, float p3, double t);
/// The curve of degree n over points[0] to points[n], from mu = 0 to 1.
KELVO_API KCPoint2D<float> Bezier(const KCPoint2D<float>* points, int n, double mu);

/// B-splines of order t over n + 1 control points. `knots` holds n + t + 1 values.
KELVO_API void SplineKnots(int* knots, int n, int t);
KELVO_API double SplineBlend(int k, int t, const int* knots, double v);
KELVO_API void SplinePoint(const int* knots, int n, int t, double v, const KCPoint2D<float>* control,
                           KCPoint2D<float>* output);
/// Writes `res` points of the whole curve.
KELVO_API void SplineCurve(const KCPoint2D<float>* in, int n, const int* knots, int t, KCPoint2D<float>* out,
                           int res);

} // namespace kvKelvoV13_1_0_186
