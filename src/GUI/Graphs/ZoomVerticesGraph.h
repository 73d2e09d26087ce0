#pragma once

#include "GUI/Graphs/Graph.h"

#include <array>

namespace kvKelvoV13_1_0_186 {
class KCParamExtensionDynamicMarkers;
}

/// "ZoomVerticesGraph": a graph in which the user zooms, and moves the points of an envelope.
///
/// The plug-in owns both, in parameters. A drag with Alt opens a rectangle and asks for its zoom and scroll
/// values; the view follows when the parameters do. The envelope belongs to the parameter for "Vertices":
/// each vertex has a marker, made from a template. A double click adds or removes one, drags and keys move
/// them, and the parameter changes its state to tell the plug-in.
///
/// A template with "NoHideMouse" lets vertices follow the mouse. The parameters for "MouseHorizontal" and
/// "MouseVertical" say which places they can have, and never move themselves.
class KELVO_API KCZoomVerticesGraph : public KCGraph {
public:
    /// From graph coordinates, 0 to 1000 on both axes with y growing upwards, to GUI units and back.
    struct KELVO_API DisplayCoordinateSystem {
        /// At most 50 pixels outside the display area.
        KCPoint2D<short> convert(KCPoint2D<double> point) const;
        /// Without a limit; 0 on an axis on which the display area is empty.
        KCPoint2D<double> convert(KCPoint2D<short> point) const;
        /// Its top is the lower edge.
        KURect<double> convert(KURect<short> rect) const;

        void SetZoom(KCPoint2D<double> newZoom) { zoom = newZoom; }
        void SetPosition(KCPoint2D<double> newPosition) { position = newPosition; }
        void SetDisplayArea(KURect<double> area) { displayArea = area; }

        KCPoint2D<double> zoom;     ///< 1 shows everything; what isn't above 0 counts as 1
        KCPoint2D<double> position; ///< of the view's centre, from the middle: -0.5 to 0.5
        KURect<double> displayArea; ///< in GUI units
    };

    /// No vertex.
    static constexpr int32_t invalidMarker = -1;

    explicit KCZoomVerticesGraph(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// Over the whole draw area.
    void UpdateDisplayCoordinateSystem(double zoomX, double zoomY, double positionX, double positionY);
    void UpdateDisplayArea(KURect<double> area) { m_Display.SetDisplayArea(area); }

    // The vertices
    /// Null: there are none.
    KCParamExtensionDynamicMarkers* GetDynamicMarkersData();
    /// Makes or deletes markers until each vertex has one, and puts them there.
    void UpdateMarkersList();
    /// For whoever deletes the graph before its GUI.
    void ClearAllMarkers();
    /// Adds a marker for each registration for "Vertices"; none when the template is missing. It can be
    /// selected when the caller has built the GUI's list anew.
    virtual void CreateDynamicMarker();

    void Move(int x, int y) override;
    void SetDisabled() override;
    void ClearDisabled() override;
    void UpdatePointerSelf(size_t registration) override;
    void OnLRBChange() override { FindRoles(); }
    /// A plain click falls through to what lies below.
    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseDragSelf(PluginViewManager::KCEventData* event, double dx, double dy,
                             KURect<double>* limits) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void Release() override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    int GetDrawInstructionsDependents(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

    // The home of its markers. The master is the vertex that was chosen last; the plug-in knows it, too.
    int64_t GetMasterMarker() override;
    void SetMasterMarker(int64_t index) override;
    void UpdateMarkersFocus(CMarker_X* marker, bool focused) override;
    using KCMarkerHome::UpdateMarkersPosition;
    void UpdateMarkersPosition(CMarker_X* marker, KCPoint2D<short> point) override;
    void UpdateMarkersRelease(CMarker_X* marker, bool moved) override;
    void UpdateMarkersKey(CMarker_X* marker, PluginViewManager::KEKeyCode key, bool& handled) override;
    void UpdateMarkersIndex() override;
    /// Markers report each change themselves, so their gestures needn't mark anything.
    void SetParamToUpdateFlag() override {}

private:
    /// What a registration is for.
    enum KERole : size_t {
        eVertices,
        eZoomX,
        eZoomY,
        eScrollX,
        eScrollY,
        eMouseVertical,
        eMouseHorizontal,
        eNumRoles
    };

    void FindRoles();
    /// Null: there is none, or it has no parameter.
    KCParamRegistrationData* GetRole(KERole role);
    double GetRealWorld(KERole role, double otherwise);
    bool HasZoom(KERole zoom, KERole scroll) { return GetRole(zoom) && GetRole(scroll); }

    KURect<short> GetZoomRectForAlg(KCPoint2D<short> mouse);
    KTBuffers* CallAlgTodoZoom(const KURect<short>& rect);
    void StopZooming();

    KTBuffers* AddOrRemoveVertices(PluginViewManager::KCEventData* event);
    KTBuffers* DisposeSelectedMarkers();
    KTBuffers* CallAlgToUpdateVertexList();
    void MoveVertex(KCParamExtensionDynamicMarkers& data, CMarker_X& marker, KCPoint2D<double> point);
    /// The nearest place that the parameter's scale has.
    double FitToScale(KERole role, double state);

    void CreateOrDisposePendingMarkers();
    void CreateMarkerFromTemplate(const CMarker_X& look);
    void DisposeDynamicMarker(size_t index);
    void ActivatePendingMarker();
    /// Those that are no dependents: no group or skin knows them.
    std::vector<CMarker_X*> GetOwnMarkers() const;

    std::array<int, eNumRoles> m_Roles; ///< indices of registrations; -1: none
    DisplayCoordinateSystem m_Display;
    KCPoint2D<short> m_ZoomAnchor; ///< the last click
    KURect<short> m_ZoomRect;      ///< while it is dragged, in GUI units
    bool m_IsZooming = false;
    int32_t m_PendingMarker = invalidMarker; ///< a new vertex, selected as soon as it has its marker
};
