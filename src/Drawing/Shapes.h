#pragma once

#include "Export.h"

#include "Drawing/GraphData.h"

#include <span>

// Who sets or gets a single element appends default ones until its index exists.

/// Fills the drawable rectangle's size with one colour.
class KELVO_API KCDrawGraph_ColorRect : public KCGraphDataBase {
public:
    using KCGraphDataBase::KCGraphDataBase;

    using KCGraphDataBase::ReadFromXML;
    using KCGraphDataBase::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void SetFillColor(KCRGBAColor& color) { m_FillColor = color; }

private:
    KCRGBAColor m_FillColor{0, 0, 0, 255};
};

/// Filled polygons with a colour for each point, and their outlines. The point (-1000, -1000) separates one
/// polygon from the next.
class KELVO_API KCDrawGraph_Polygon : public KCGraphData<KCPoint2D<short>> {
public:
    using KCGraphData::KCGraphData;

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void SetPoint(unsigned int index, sPointDescription point) { GetPoint(index) = point; }
    sPointDescription& GetPoint(unsigned int index);
    /// Kept for the owner; polygons are filled with the colours of their points.
    KCRGBAColor GetFillColor() const { return m_FillColor; }
    /// Transparent black: no outline.
    KCRGBAColor GetOutlineColor() const { return m_OutlineColor; }

private:
    void DrawPolygon(kvGS::KCGraphicStreamBinaryWriter& writer, const kvGS::SGSScale& scale,
                     std::span<const sPointDescription> points);

    std::vector<sPointDescription> m_Points;
    std::vector<KCPoint2D<short>> m_Outline; ///< of the polygon being drawn
    bool m_NoAntialiasing = false;
    float m_OutlineThickness = 1;
    KCRGBAColor m_OutlineColor, m_FillColor;
};

/// The area between two lines, filled with a gradient and with a border along each line. Its four colours
/// come from the current one of several sets.
class KELVO_API KCDrawGraph_GradientPipe : public KCGraphDataBase {
public:
    using KCGraphDataBase::KCGraphDataBase;
    /// The copy starts with colour set 0.
    KCDrawGraph_GradientPipe(const KCDrawGraph_GradientPipe& other);
    KCDrawGraph_GradientPipe& operator=(const KCDrawGraph_GradientPipe&) = default;

    using KCGraphDataBase::ReadFromXML;
    using KCGraphDataBase::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    /// The colour sets that it doesn't name stay, too.
    void ReadFromXMLForGUI(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;
    /// Both lines; points that exist stay.
    void ResizeGraph(unsigned int count) override;
    /// The shorter line's.
    size_t GetGraphSize() const override;
    size_t GetGraphSizeInBytes() const override;
    /// Of the top line.
    double GetAmpOfFreq(double x) override;
    /// The top line, then the bottom line.
    int GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    // An index without a colour set changes nothing. Mind the order of the colours: the getter's differs.
    virtual void SetColorIndex(unsigned int index);
    virtual void SetColorForIndex(unsigned int index, KCRGBAColor borderTop, KCRGBAColor borderBottom,
                                  KCRGBAColor fillTop, KCRGBAColor fillBottom);
    void GetColorForIndex(unsigned int index, KCRGBAColor& fillTop, KCRGBAColor& fillBottom,
                          KCRGBAColor& borderTop, KCRGBAColor& borderBottom) const;
    unsigned int GetColorIndex() const { return m_ColorIndex; }

    /// The first point; null when there is none.
    KCPoint2D<short>* GetTopLine() { return m_TopLine.empty() ? nullptr : m_TopLine.data(); }
    KCPoint2D<short>* GetBottomLine() { return m_BottomLine.empty() ? nullptr : m_BottomLine.data(); }
    /// Of the borders; 0: none.
    void SetLineThickness(float thickness) { m_BorderLineThickness = thickness; }
    float GetLineThickness() const { return m_BorderLineThickness; }

private:
    struct KSColorSet {
        KCRGBAColor borderTop{0, 0, 0, 255}, borderBottom{0, 0, 0, 255};
        KCRGBAColor fillTop{0, 0, 0, 255}, fillBottom{0, 0, 0, 255};
    };

    static void ReadColor(const XML::CXMLElement& child, KSColorSet& colors);
    void ReadColorSet(const XML::CXMLElement& element);
    /// The current set, or the first one when that doesn't exist.
    KSColorSet& CurrentColors() { return m_ColorSets[m_ColorIndex < m_ColorSets.size() ? m_ColorIndex : 0]; }

    std::vector<KCPoint2D<short>> m_BottomLine, m_TopLine;
    double m_XScale = 0, m_YScale = 0; ///< pixels for a graph unit; 0: as the drawable rectangle has it
    bool m_NoAntialiasing = false;
    float m_BorderLineThickness = 1;
    std::vector<KSColorSet> m_ColorSets; ///< without any the pipe is black
    unsigned int m_ColorIndex = 0;
};

/// Separate straight lines, each with a colour.
class KELVO_API KCDrawGraph_LineSeries : public KCGraphData<sLineDescription> {
public:
    using KCGraphData::KCGraphData;

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void SetLine(unsigned int index, sLineDescription line) { GetLine(index) = line; }
    sLineDescription& GetLine(unsigned int index);
    void SetLineThickness(float thickness) { m_LineThickness = thickness; }

private:
    float m_LineThickness = 2;
};

/// Dots, round or square, each with a colour.
class KELVO_API KCDrawGraph_PointSeries : public KCGraphData<sPointDescription> {
public:
    using KCGraphData::KCGraphData;

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void AddPoint(unsigned int index, sPointDescription point);
    void SetPointSize(float size) { m_PointSize = size; }
    /// The graph colour; points are drawn in their own ones.
    void SetPointsColor(KCRGBAColor color) { m_Color = color; }

private:
    float m_PointSize = 1;
    bool m_DrawSquarePoints = false;
};

/// Ovals, each with a colour. Those without an extent aren't drawn.
class KELVO_API KCDrawGraph_OvalSeries : public KCGraphData<sOvalDescription> {
public:
    using KCGraphData::KCGraphData;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

    void SetOval(unsigned int index, sOvalDescription oval) { GetOval(index) = oval; }
    sOvalDescription& GetOval(unsigned int index);
};
