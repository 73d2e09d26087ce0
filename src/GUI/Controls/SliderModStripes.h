#pragma once

#include "GUI/Controls/ModSources.h"
#include "GUI/Controls/Slider.h"

/// "SliderModStripes": a slider with stripes along its way. Each shows how far one source modulates the
/// value, in the colour of the source, and a dot shows what comes of it.
///
/// With n stripes, the registrations for User1 to n choose the sources, the n after them are the depths, and
/// User10 is the value. A stripe that lacks one of them isn't drawn.
class KELVO_API CSliderModStripes_X : public CSlider_X {
public:
    using CSlider_X::CSlider_X;
    KCBaseControl* Clone() const override;

    KURect<short> GetShapeRect() override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    int ReadFromXMLCustom(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

private:
    struct FilledStripeDataMod {
        short position = 0; ///< across the control, as its thickness
    };

    bool HasVerticalStripes() const { return m_Direction == eDirectionVertical; }
    // In pixels, along the way
    short GetExtent() const;
    short GetLength() const;
    short GetPathLength() const;
    /// Its frame.
    KURect<int> GetRect(const FilledStripeDataMod& stripe) const;

    ERegisterType DepthOf(size_t stripe) const;
    std::optional<KSModulation> GetStripeModulation(size_t stripe) const;
    void DrawStripe(kvGS::KCGraphicStreamBinaryWriter& writer, const FilledStripeDataMod& stripe,
                    const KSModulation& modulation);
    void DrawDot(kvGS::KCGraphicStreamBinaryWriter& writer);

    const KSModSourceTable* m_Sources = nullptr;
    std::vector<FilledStripeDataMod> m_Stripes;
    short m_Thickness = 3;
    short m_Length = 0;        ///< of a full modulation; 0: the whole way
    short m_DotPathLength = 0; ///< 0: the same
    short m_DotPosition = 0;   ///< across its stripe
    KCRGBAColor m_DotColor = kModDotColor;
};
