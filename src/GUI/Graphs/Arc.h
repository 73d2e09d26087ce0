#pragma once

#include "GUI/Graphs/ValueShape.h"
#include "GraphicStream/VertexArrays.h"

/// Arcs lie on the circle, or ellipse, in "GeneralRect1". Their degrees are those of RingBand.h: 0 is at the
/// bottom, and they grow clockwise.
class KELVO_API CArcBase_X : public KCValueShape {
public:
    explicit CArcBase_X(CStandardGUI_X* gui);

    void Move(int x, int y) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void FinishCreateSelf() override;

    /// The circle has moved.
    virtual void SetCenter();

protected:
    /// Into a frame that covers the circle.
    virtual void DrawLines(kvGS::KCGraphicStreamBinaryWriter& writer) = 0;
    /// The points of `m_Points`.
    void DrawLine(kvGS::KCGraphicStreamBinaryWriter& writer, const KCRGBAColor& color, float width);

    /// From the start to where a state is.
    double GetDegrees(double state) const { return (m_EndDegree - m_StartDegree) * state * 0.001; }
    /// Where a point is, seen from the centre.
    double GetDegreeOf(const KCPoint2D<short>& point) const;
    /// Half of what a mark covers, and what a click may miss the arc by.
    double GetMarkAngle() const;
    /// Of a point on the circle, in pixels from the bottom left corner.
    KCPoint2D<double> GetPlace(int degree) const;

    unsigned short m_StartDegree = 5, m_EndDegree = 355;
    float m_ArcThickness = 5, m_MarkThickness = 3, m_MarkLength = 6; ///< pixels
    KCPoint2D<short> m_Center;
    kvGS::KCGSArrays m_Points;
};

/// "Arc": a band from the start to a value, or from one value to another.
class KELVO_API CArc_X : public CArcBase_X {
public:
    using CArcBase_X::CArcBase_X;
    KCBaseControl* Clone() const override;

    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;
    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
    KTBuffers* MouseWheel(PluginViewManager::KCEventData* event, double dx, double dy,
                          KURect<double>* limits) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;

    KURect<short> GetShapeRect() override;

protected:
    void DrawLines(kvGS::KCGraphicStreamBinaryWriter& writer) override;

private:
    struct KSBand {
        int start, length; ///< degrees
        bool isSwapped;
    };
    KSBand GetBand() const;
};

/// "ArcMarker": a short line across the circle, where its value is.
class KELVO_API CArcMarker_X : public CArcBase_X {
public:
    using CArcBase_X::CArcBase_X;
    KCBaseControl* Clone() const override;

    void UpdatePointerSelf(size_t registration) override;
    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    KURect<short> GetShapeRect() override;

protected:
    void DrawLines(kvGS::KCGraphicStreamBinaryWriter& writer) override;

private:
    double GetMarkDegree() const;
};
