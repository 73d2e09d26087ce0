#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/InnerRect.h"
#include "GUI/Graphs/MarkerHome.h"
#include "GraphicStream/VertexArrays.h"

/// "Graph": draws the graph data of its parameters, and its dependents over them. Those of its dependents
/// that are markers have it as their home.
class KELVO_API KCGraph : public KCGUIControl, public KCMarkerHome {
public:
    explicit KCGraph(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    void ForgetControl(KCGUIControl* control) override;
    /// Marks the lead parameter.
    void SetParamToUpdateFlag() override;

    void Move(int x, int y) override;
    bool DoYouIntersectSelf(const KURect<short>&, PluginViewManager::KCEventData*) override { return false; }
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    // The parts of it. Always 0.
    virtual int GetBGDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer);
    virtual int GetDrawInstructionsDependents(kvGS::KCGraphicStreamBinaryWriter& writer);

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    // In GUI units
    /// The graph data fill it.
    KURect<short> GetDrawArea() const;
    /// Nothing of them shows outside.
    KURect<short> GetClippingArea() const;
    /// In a frame of its own, from `GetDrawInstructionsDependents`.
    void DrawDependent(kvGS::KCGraphicStreamBinaryWriter& writer, KCGUIControl& control) const;

    /// A polygon behind all else, in a square of 1000 by 1000 units whose y grows upwards. It is drawn if the
    /// description has a background colour and a plug-in has filled this.
    kvGS::KCGSArrays m_BackgroundArrays;

private:
    void DrawGraphData(kvGS::KCGraphicStreamBinaryWriter& writer);

    KCInnerRect m_DrawArea;     ///< empty: the whole control
    KCInnerRect m_ClippingArea; ///< empty: the draw area
    KCRGBAColor m_BackgroundColor;
    KCBaseImageVector m_GlossImages; ///< above all else
    bool m_DependentsOutsideClipping = false;
    bool m_IsDrawing = false;
};
