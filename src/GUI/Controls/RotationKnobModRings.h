#pragma once

#include "GUI/Controls/ModSources.h"
#include "GUI/Controls/RotationKnob.h"

/// "RotationKnobModRings": a knob with four rings, the innermost first. Each shows how far one source
/// modulates the value, in the colour of the source, and a dot on the last ring shows what comes of it.
///
/// Registrations for User1 to User4 choose the sources, those for User5 to User8 are the depths, and User10
/// is the value. A ring that lacks one of them isn't drawn.
class KELVO_API CRotationKnobModRings : public CRotationKnob {
public:
    using CRotationKnob::CRotationKnob;
    KCBaseControl* Clone() const override;

    KURect<short> GetShapeRect() override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    int ReadFromXMLCustom(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

private:
    /// What the rings have in common. Points on them have an index, one for every two degrees.
    struct FilledRingDataMod {
        short innerRadius = 0, radiusStep = 0; ///< in pixels; a radius of 0 is the control's width
        float thickness = 2;
        KCPoint2D<short> offset; ///< of the centre, from that of the control
        short startDegree = 0, endDegree = 360;

        int GetRadius(int ring) const { return innerRadius + ring * radiusStep; }
        int GetFirstIndex() const;
        int GetLastIndex() const;
        /// Of a value between the first and the last one.
        int GetIndex(double fraction) const;
    };

    double GetValueFraction() const;
    KURect<short> GetMiddle(int ring) const;
    void DrawRing(kvGS::KCGraphicStreamBinaryWriter& writer, int ring, const KSModulation& modulation);
    /// From one index towards another, which isn't drawn.
    void DrawArc(kvGS::KCGraphicStreamBinaryWriter& writer, const KURect<short>& rect, int from, int to,
                 const KCRGBAColor& color);
    void DrawDot(kvGS::KCGraphicStreamBinaryWriter& writer);
    /// Of the square in which the dot goes round.
    int GetDotSize() const;
    /// Its bottom left corner, from that of the control.
    KCPoint2D<short> GetDotCorner() const;

    const KSModSourceTable* m_Sources = nullptr;
    FilledRingDataMod m_Rings;
    int m_DotSize = 0; ///< as described; 0: that of the last ring
    KCRGBAColor m_DotColor = kModDotColor;
    KCRingBand m_Band;
};
