#pragma once

#include "Core/FixedString.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace XML {
class CXMLElement;
}

/// How a parameter's state becomes its real-world value and back: what the scale functions read.
struct KELVO_API sSCALE_INFO {
    /// 0, NaN and infinity count as 1.
    void SetResolution(double resolution);

    double a = 0; // the minimum, or the number of states
    double b = 0; // the step or the ratio for each state
    double c = 0; // free for a plug-in's own functions
    double Quantize = 1;
    double OverQuantize = 1; // 1 / Quantize: set both
    std::vector<double> m_dvRealWorld;
    std::vector<double> m_dvState; // the state of each real-world point, ascending for the ranges
    KCFixedString<31> m_ScaleType;
    int m_Spare = 0;
};

/// Forward functions turn a state into a real-world value, inverse ones a real-world value into a state.
/// States run from 0 to 1000, of discrete parameters from 0 to the number of states - 1.
using KTScaleFunc = double (*)(double value, sSCALE_INFO* scale);

KELVO_API double LinearScale(double state, sSCALE_INFO* scale);
KELVO_API double ExtendedResLinearScale(double state, sSCALE_INFO* scale); // for resolutions above 1
KELVO_API double InverseLinearScale(double realWorld, sSCALE_INFO* scale);

KELVO_API double LogScale(double state, sSCALE_INFO* scale);
KELVO_API double ExtendedResLogScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseLogScale(double realWorld, sSCALE_INFO* scale);

/// 20 Hz to 20 kHz, with half of the states between 200 Hz and 5 kHz.
KELVO_API double FrqScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseFrqScale(double realWorld, sSCALE_INFO* scale);

/// Straight lines between the points. Outside them the inverse answers 0 or 1000.
KELVO_API double LinearRangesScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseLinearRangesScale(double realWorld, sSCALE_INFO* scale);
KELVO_API double InverseLinearRangesScaleWithRounding(double realWorld, sSCALE_INFO* scale);

/// The state itself, in a circle.
KELVO_API double ToggleScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseToggleScale(double realWorld, sSCALE_INFO* scale);

/// The state is the index of a point, in a circle; the inverse finds the nearest point.
KELVO_API double ToggleRangesScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseToggleRangesScale(double realWorld, sSCALE_INFO* scale);

/// Exact pairs; what has no pair is 0.
KELVO_API double ToggleMapScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseToggleMapScale(double realWorld, sSCALE_INFO* scale);

KELVO_API double DummyScale(double state, sSCALE_INFO* scale);
KELVO_API double InverseDummyScale(double realWorld, sSCALE_INFO* scale);

/// A kind of scale that is made of points.
struct KSPointScale {
    const char* m_Name;
    KTScaleFunc m_Scale, m_Inverse;
    bool m_Discrete;
    bool m_HasStates; // without them a point's index is its state
};
/// Null for the kinds that are made of coefficients.
KELVO_API const KSPointScale* FindPointScale(std::string_view scaleType);

/// For a "toggleMap": a list that is missing counts up from 0, lists of unequal length become empty.
KELVO_API void MatchMapPoints(std::vector<double>& realWorld, std::vector<double>& states);

/// Reads the children of a "Scale" element; what it lacks stays as it is.
KELVO_API void ReadFromXML_sSCALE_INFO(const XML::CXMLElement* element, sSCALE_INFO& scale);
KELVO_API XML::CXMLElement* WriteToXML_sSCALE_INFO(const sSCALE_INFO& scale, XML::CXMLElement* parent);

/// The "ScaleType" element alone: the kind with its points.
KELVO_API void ReadFromXML_ScaleType(const XML::CXMLElement* element, KCFixedStringBase& scaleType,
                                     std::vector<double>& realWorld, std::vector<double>& states);
KELVO_API XML::CXMLElement* WriteToXML_ScaleType(const KCFixedStringBase& scaleType,
                                                 const std::vector<double>& realWorld,
                                                 const std::vector<double>& states, XML::CXMLElement* parent);

} // namespace kvKelvoV13_1_0_186
