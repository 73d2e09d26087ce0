#pragma once

#include "Export.h"

#include "Drawing/GraphData.h"
#include "Drawing/Splines.h"

/// A plain curve through 16-bit points, in the graph colour.
class KELVO_API KCDrawGraph_LineStrip : public KCGraphData<KCPoint2D<short>> {
public:
    using KCGraphData::KCGraphData;

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void SetLineColor(KCRGBAColor color) { m_Color = color; }
    void SetLineThickness(float thickness) { m_LineThickness = thickness; }

protected:
    bool m_NoAntialiasing = false;
    bool m_Pattern = false; ///< dashed
    bool m_XOR = false;
    float m_LineThickness = 1;
};

/// How loud it is around the listener: a closed curve about the item's centre. The x of the first five points
/// are its distances at 0, 30, 120, 240 and 330 degrees, counter-clockwise from the top. With fewer points
/// nothing is drawn.
class KELVO_API KCDrawGraph_SurroundScope : public KCDrawGraph_LineStrip {
public:
    using KCDrawGraph_LineStrip::KCDrawGraph_LineStrip;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    /// The curve has this many vertices and one more, which closes it.
    void SetNumCurvePoints(unsigned int count) { m_NumCurvePoints = count; }

private:
    unsigned int m_NumCurvePoints = 0;
};

/// A curve with an outer line of its own colour around it, whole or in pieces. T is KCPoint2D<short> or
/// KCPoint2D<float>; a curve of float points may be smoothed. The first 65535 points are drawn.
template <class T> class KELVO_API TKCDrawGraph_LineStrip : public KCGraphData<T> {
public:
    explicit TKCDrawGraph_LineStrip(KTResContainerType*& container) : KCGraphData<T>(container) {}

    using KCGraphData<T>::ReadFromXML;
    using KCGraphData<T>::WriteToXML;
    /// A "Pattern" whose "Bits" are no binary number throws std::invalid_argument or std::out_of_range.
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    virtual void ReadFromXML_Interpolation(const XML::CXMLElement* element, sInterpolation& interpolation);
    virtual void WriteToXML_Interpolation(XML::CXMLElement* parent,
                                          const sInterpolation& interpolation) const;
    /// A label in the item's font.
    virtual int GetTextDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer, const char* text,
                                        KCPoint2D<short> position, KCRGBAColor color);
    virtual int GetDrawInstructionsSubStrip(kvGS::KCGraphicStreamBinaryWriter& writer, unsigned short first,
                                            unsigned short count);

    /// It goes before the "LineColor" of any description.
    void SetLineColor(KCRGBAColor color) { m_FGLineColor = m_LineColor = color; }
    void SetLineThickness(float thickness) { m_LineThickness = thickness; }
    /// Points for each piece; -1 and 0: all in one.
    void SetSubStripSize(short size) { m_SubStripSize = size; }
    short GetSubStripSize() const { return m_SubStripSize; }
    /// The description gives no line colour, so the owner chooses one.
    void SetIsRuntimeLineColor(bool isRuntime) { m_RuntimeLineColor = isRuntime; }
    bool GetIsRuntimeLineColor() const { return m_RuntimeLineColor; }

private:
    size_t DrawnPoints() const;
    void ReserveInterpolated();
    void ChooseColors();
    KCRGBAColor GetLineColor() const;

    std::vector<KCPoint2D<float>> m_Interpolated; ///< room for one smoothed piece
    sInterpolation m_Interpolation;
    bool m_NoAntialiasing = false;
    bool m_Pattern = false;
    bool m_XOR = false;
    bool m_RuntimeLineColor = false;
    KCRGBAColor m_FGLineColor{0, 0, 0, 255}, m_BGLineColor{0, 0, 0, 255};
    KCRGBAColor m_LineColor{0, 0, 0, 255}; ///< the last description's, for a missing m_FGLineColor
    float m_LineThickness = 1;
    bool m_HasOuterLine = false;
    KCRGBAColor m_OuterFGLineColor{0, 0, 0, 255}, m_OuterBGLineColor{0, 0, 0, 255};
    float m_OuterLineThickness = 3;
    unsigned short m_PatternBits = 0xAAAA;
    short m_SubStripSize = -1;
};

extern template class KELVO_API TKCDrawGraph_LineStrip<KCPoint2D<short>>;
extern template class KELVO_API TKCDrawGraph_LineStrip<KCPoint2D<float>>;
