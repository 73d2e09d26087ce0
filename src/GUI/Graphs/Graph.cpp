/*
 * Draws the graphs of its parameters into a clipped area and lays markers and other dependent
 * controls over them. Each layer is written into a frame whose position is relative to the frame
 * around it, so every rectangle in GUI coordinates has the right origin subtracted first. The draw
 * area falls back to the whole control and the clipping area to the draw area, and drawing, moving
 * and saving all rely on that. Creation finishes the areas, then gathers the markers from the
 * dependent controls.
 */
#include "GUI/Graphs/Graph.h"

#include "Algorithm/Algorithm.h"
#include "Drawing/GraphData.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Graphs/Marker.h"
#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>

using kvGS::KCGraphicStreamBinaryWriter;

namespace {

// The rectangle is a copy, so the caller's stays in GUI coordinates. The address of the owner goes
// along as the number of the frame.
kvGS::SGSFrame FrameAt(KURect<short> rect, KCPoint2D<short> origin, const CDrawable* owner) {
    rect -= origin;
    return {kvGS::KTRectsToSGSRect(rect), reinterpret_cast<int64_t>(owner)};
}

void WriteRemark(KCGraphicStreamBinaryWriter& writer, const char* kind, const KCGUIControl& control) {
    // Leaves before any text is put together, as this runs for each visible dependent in every
    // drawing.
    if (!writer.AreRemarksActive()) return;
    KCFixedString<63> text(kind);
    text << "  \"" << control.GetName() << "\" (" << control.GetControlClass() << ')';
    writer.Remark(text.c_str());
}

} // namespace

KCGraph::KCGraph(CStandardGUI_X* gui) : KCGUIControl(gui), m_GlossImages(ResourceContainer(), 0) {}

KCBaseControl* KCGraph::Clone() const { return new KCGraph(*this); }

void KCGraph::ForgetControl(KCGUIControl* control) {
    KCGUIControl::ForgetControl(control);
    // Runs for every control that goes away. One that is no marker arrives as null.
    RemoveMarker(dynamic_cast<CMarker_X*>(control));
}

void KCGraph::SetParamToUpdateFlag() {
    if (KCParamRegistrationData* lead = GetLeadParamRegData()) lead->SetParamToUpdateFlag();
}

KTBuffers* KCGraph::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                                  bool& hideCursor) {
    // The step comes after the base class has handled the click, and the buffers of both are
    // returned as one chain.
    KTBuffers* chain = KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    return GetGUI()->ChainBuffers(chain, StepOnMouseDown(event));
}

// ---- Its areas ----

KURect<short> KCGraph::GetDrawArea() const {
    const KURect<short> area = m_DrawArea.GetInGUI(GetDrawableRect());
    return area.IsEmpty() ? GetDrawableRect() : area;
}

KURect<short> KCGraph::GetClippingArea() const {
    const KURect<short> area = m_ClippingArea.GetInGUI(GetDrawableRect());
    return area.IsEmpty() ? GetDrawArea() : area;
}

void KCGraph::Move(int x, int y) {
    // Both areas are given the control's rectangle as it was before the move, so they go first.
    // The markers' bounds come last, because they need the new place.
    m_DrawArea.Move(GetDrawableRect(), x, y);
    m_ClippingArea.Move(GetDrawableRect(), x, y);
    KCGUIControl::Move(x, y);
    SetMarkersBoundsRect(GetDrawArea());
}

// ---- Drawing ----

int KCGraph::GetDrawInstructions(KCGraphicStreamBinaryWriter& writer) {
    // A nested call writes nothing and leaves the flag set for the outer one, which clears it at
    // its end. Any new way out in between must clear it too, or the graph would never be drawn
    // again.
    if (std::exchange(m_IsDrawing, true)) return 0; // it depends on itself
    GetBGDrawInstructions(writer);
    KCGUIControl::GetDrawInstructions(writer);
    {
        // The order is from back to front. This block ends the clipped frame, so what follows is
        // placed in the control's own frame and may reach beyond the clipping area.
        const KURect<short> clip = GetClippingArea();
        const kvGS::KCStGSFrameStructWriter frame(writer, FrameAt(clip, GetDrawableRect().TopLeft(), this));
        writer.ClipRect({0, 0, clip.Height(), clip.Width()});
        DrawGraphData(writer);
        if (!m_DependentsOutsideClipping) GetDrawInstructionsDependents(writer);
    }
    if (m_DependentsOutsideClipping) GetDrawInstructionsDependents(writer);
    if (KCBaseImage* gloss = m_GlossImages.GetCurrentImage())
        writer.DrawPNGAtPosition(gloss->GetResID(), gloss->GetPosition(), {});
    m_IsDrawing = false;
    return 0;
}

int KCGraph::GetBGDrawInstructions(KCGraphicStreamBinaryWriter& writer) {
    const KURect<short>& rect = GetDrawableRect();
    // The polygon is kept in a box of 1000 by 1000 and stretched to the control: a width of 200
    // gives a scale of 0.2. The vertical scale is negative because the box counts upwards. A fully
    // transparent colour draws nothing.
    if (m_BackgroundColor.alpha != 0)
        m_BackgroundArrays.GetDrawInstructionsPolygon(
            writer, {rect.Width() * 0.001f, (rect.top - rect.bottom) * 0.001f, 1}, {1000, 1000});
    writer.DrawPNG(m_BackgroundImages.GetCurrentImageResID(), {});
    return 0;
}

void KCGraph::DrawGraphData(KCGraphicStreamBinaryWriter& writer) {
    KURect<short> area = GetDrawArea();
    // Graphs are placed within the clipped frame. A draw area that begins at 20 in a clipping area
    // that begins at 15 is at 5 here; when both are the same it is at 0.
    area -= GetClippingArea().TopLeft();
    for (const KCParamRegistrationData& registration : GetParamRegDataVec()) {
        if (!registration.GetParam()) continue;
        const size_t param = registration.GetParamID();
        const KCAlgorithmLocker lock(*registration.GetAlg()); // a copied setup replaces its graphs
        KCGraphDataBase* graph = registration.GetAlg()->GetParamGraphData(param);
        if (!graph || graph->IsHidden(true)) continue;
        writer.MetaData((KCFixedString<63>("ParamID: ") << param).c_str());
        const kvGS::KCStGSFrameStructWriter frame(writer, FrameAt(area, {}, graph));
        // Has to come before the drawing, so that the graph uses the current area. All parameters
        // share it, one over the other.
        graph->SetDrawableRect(area);
        graph->DrawCopied(writer);
    }
}

int KCGraph::GetDrawInstructionsDependents(KCGraphicStreamBinaryWriter& writer) {
    // Markers have an order of their own and lie below the other dependents. They are dependents
    // as well, so the second loop passes over them; otherwise they would be drawn twice.
    for (CMarker_X* marker : m_ZOrder) {
        if (marker->IsHidden(true)) continue;
        WriteRemark(writer, "Graph Marker", *marker);
        DrawDependent(writer, *marker);
    }
    for (KCGUIControl* control : GetControlDependentsVector()) {
        if (control->IsHidden(true) || dynamic_cast<CMarker_X*>(control)) continue;
        WriteRemark(writer, "Graph Dependent", *control);
        DrawDependent(writer, *control);
    }
    return 0;
}

void KCGraph::DrawDependent(KCGraphicStreamBinaryWriter& writer, KCGUIControl& control) const {
    // The origin has to be that of the frame that is open at the moment. For a graph at 100 whose
    // clipping area begins at 110, a control at 120 is placed at 10 inside the clipping and at 20
    // outside it.
    const KURect<short> around = m_DependentsOutsideClipping ? GetDrawableRect() : GetClippingArea();
    const kvGS::KCStGSFrameStructWriter frame(writer,
                                              FrameAt(control.GetDrawableRect(), around.TopLeft(), &control));
    control.GetDrawInstructions(writer);
}

// ---- Its description ----

void KCGraph::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        KURect<short> area;
        if (name == "BKGColor") {
            XML::ReadFromXML_KCRGBAColor(child, m_BackgroundColor);
        } else if (name == "ImageList" && child->GetAttribString("Type") == "Gloss") {
            // The value "off" removes the gloss images instead of reading new ones.
            child->GetAttribString("Value") == "off" ? m_GlossImages.Clear()
                                                     : m_GlossImages.ReadFromXML(child);
        } else if (name == "DrawArea") {
            XML::ReadFromXML_KURect(child, area);
            m_DrawArea.Set(area);
        } else if (name == "ClippingArea") {
            XML::ReadFromXML_KURect(child, area);
            m_ClippingArea.Set(area);
        } else if (name == "DrawDependentsOutsideClippingRect") {
            m_DependentsOutsideClipping = true;
        } else if (name == "FixedMarkersZOrder") {
            m_FixedZOrder = true;
        }
    }
}

void KCGraph::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // Reading sets what it finds but never takes back an area or the flag for dependents. Without
    // this reset, an element that is gone from the description would keep its old effect.
    m_DrawArea = m_ClippingArea = {};
    m_DependentsOutsideClipping = false;
    ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* KCGraph::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    const KCRGBAColor& color = m_BackgroundColor;
    if (color.red != 0 || color.green != 0 || color.blue != 0)
        XML::WriteToXML_KCRGBAColor(color, element->Add("BKGColor"));
    if (!m_GlossImages.Empty()) {
        XML::CXMLElement* gloss = element->Add("ImageList");
        gloss->SetAttrib("Type", "Gloss");
        m_GlossImages.WriteToXML(gloss);
    }
    // These are the areas after their fallbacks. One that equals its fallback is left out, since
    // reading a description without it leads to the same result.
    const KURect<short> drawArea = GetDrawArea(), clippingArea = GetClippingArea();
    if (drawArea != GetDrawableRect()) XML::WriteToXML_KURect(drawArea, element->Add("DrawArea"));
    if (clippingArea != drawArea) XML::WriteToXML_KURect(clippingArea, element->Add("ClippingArea"));
    if (m_DependentsOutsideClipping) element->Add("DrawDependentsOutsideClippingRect");
    if (m_FixedZOrder) element->Add("FixedMarkersZOrder");
    return element;
}

void KCGraph::FinishCreateSelf() {
    // The areas are finished first because the markers' bounds are taken from the draw area.
    m_DrawArea.Finish(GetDrawableRect());
    m_ClippingArea.Finish(GetDrawableRect());
    SetMarkersBoundsRect(GetDrawArea());
    // Emptied before the loop fills it, so that a second run does not list a marker twice.
    ClearMarkers();
    for (KCGUIControl* control : GetControlDependentsVector()) {
        control->SetFatherControl(this);
        if (auto* marker = dynamic_cast<CMarker_X*>(control)) AddMarker(marker);
    }
}
