#pragma once

// What a click around a knob means. Angles are in radians, clockwise from six o'clock.

#include "Core/Geometry.h"
#include "GUI/Frame/Forward.h"

#include <vector>

/// The angles through which a knob turns.
class KELVO_API KCKnobRange {
public:
    /// Of a point as seen from the centre: above 0, up to a full turn. The centre itself is at twelve
    /// o'clock.
    static double GetAngle(const KCPoint2D<short>& fromCenter);
    /// Where a click there turns the knob. Below the range that is the nearer end; above it, the angle stays.
    double Limit(double angle) const;
    /// How far a limited angle is from the first to the last value: 0 to 1.
    double GetFraction(double angle) const;

    /// What the element lacks stays.
    void ReadFromXML(const XML::CXMLElement& element);
    /// Nothing for a full turn that begins at six o'clock.
    void WriteToXML(XML::CXMLElement& parent) const;

private:
    double GetStart() const;
    double GetEnd() const;

    int m_MinAngle = 0, m_MaxAngle = 360; ///< in degrees; the second may be the smaller one
    bool m_IsCounterClockwise = false;
};

/// The marks around a knob, at which clicks make it stop.
class KELVO_API KCScaleMarks {
public:
    /// The state of the mark that is nearest to a state, or to the angle that was clicked. Without marks it
    /// is the state itself.
    double GetNearestState(double state, double angle, const KCParamRegistrationData& registration) const;
    /// The marks' values are in order.
    double FindClosestScaleMarksValue(double value) const;
    double AngleToRealWorldScaleMarksValue(double angle) const;

    void ReadFromXML(const XML::CXMLElement& element);
    /// Lists of marks aren't written.
    void WriteToXML(XML::CXMLElement& parent) const;

private:
    enum KEMode { eNoMarks, eRealWorldSteps, eStatesSteps, ePredefined, eArbitraryAngles };

    /// Marks at angles need both.
    size_t GetCount() const;

    KEMode m_Mode = eNoMarks;
    double m_Step = 1;
    std::vector<double> m_Values; ///< real-world ones
    std::vector<double> m_Angles; ///< where they stand
};
