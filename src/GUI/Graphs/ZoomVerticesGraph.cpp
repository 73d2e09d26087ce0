/*
 * Turns mouse and key input into changes of an envelope and its view, and shows each vertex as a
 * marker. Input doesn't change the view or the set of markers itself: it edits the envelope or
 * asks for parameter values, and UpdatePointerSelf brings coordinates and markers into line when
 * the parameters report. FindRoles has to run before that, because m_Roles leads to the
 * parameters. m_Display converts between pixels and states for both directions. Markers report
 * focus, moves, releases and keys back to the graph, and m_PendingMarker carries a new vertex from
 * the double click to the update that makes its marker.
 */
#include "GUI/Graphs/ZoomVerticesGraph.h"

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/ControlWalk.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Graphs/Marker.h"
#include "GraphicStream/Writer.h"
#include "Params/ParamExtensions.h"
#include "PluginView/EventData.h"
#include "Presets/UndoAPI.h"
#include "XML/Element.h"

#include <algorithm>
#include <cmath>
#include <limits>

using PluginViewManager::KCEventData;
using PluginViewManager::KEKeyCode;

// ---- Coordinates ----

namespace {

// NaN and infinity count as 1, too; a zoom of 0 would make the divisions by zoom below fail.
double GetValidZoom(double zoom) { return std::isfinite(zoom) && zoom > 0 ? zoom : 1; }

/// How far a state is from the lower end of a display area of this length.
double ToPixels(double state, double length, double zoom, double position) {
    zoom = GetValidZoom(zoom);
    // With 1000 states, a length of 200, zoom 2 and position 0, state 250 gives (0.25 - 0.5 +
    // 0.25) * 400 = 0 and state 750 gives 200, so the middle half fills the area.
    return (state / kMaxState - 0.5 - position + 0.5 / zoom) * length * zoom;
}
double ToState(double pixels, double length, double zoom, double position) {
    // An area without length has no scale, and the division below needs one.
    if (length == 0) return 0;
    zoom = GetValidZoom(zoom);
    // The inverse of ToPixels: pixel 0 of 200 at zoom 2 and position 0 gives (0 - 0.25 + 0.5) *
    // 1000 = 250.
    return (pixels / length / zoom + position - 0.5 / zoom + 0.5) * kMaxState;
}

// Rounds to a whole pixel and keeps it near the area. At high zoom a vertex can lie far outside,
// and a value beyond the range of short must not reach the cast. With an area from 0 to 200, 900
// becomes 250.
short ToPixel(double value, double low, double high) {
    constexpr double kMargin = 50;
    using Limits = std::numeric_limits<short>;
    low = std::max<double>(low - kMargin, Limits::min());
    high = std::min<double>(high + kMargin, Limits::max());
    return short(std::max(low, std::min(std::round(value), high)));
}

} // namespace

KCPoint2D<short> KCZoomVerticesGraph::DisplayCoordinateSystem::convert(KCPoint2D<double> point) const {
    const KURect<double>& area = displayArea;
    const double x = area.left + ToPixels(point.x, area.right - area.left, zoom.x, position.x);
    // States grow upwards and pixels downwards, so y is measured from the bottom edge.
    const double y = area.bottom - ToPixels(point.y, area.bottom - area.top, zoom.y, position.y);
    return {ToPixel(x, area.left, area.right), ToPixel(y, area.top, area.bottom)};
}

KCPoint2D<double> KCZoomVerticesGraph::DisplayCoordinateSystem::convert(KCPoint2D<short> point) const {
    const KURect<double>& area = displayArea;
    return {ToState(point.x - area.left, area.right - area.left, zoom.x, position.x),
            ToState(area.bottom - point.y, area.bottom - area.top, zoom.y, position.y)};
}

KURect<double> KCZoomVerticesGraph::DisplayCoordinateSystem::convert(KURect<short> rect) const {
    return {convert(rect.TopLeft()), convert(rect.BottomRight())};
}

// ---- What its registrations are for ----

namespace {

/// By KERole. A registration for the mouse loses its gesture, or drags would move its parameter; the word
/// keeps its role.
constexpr struct {
    // The entries must stand in the order of KERole, because FindRoles uses the position in this
    // table as the role. Its static_assert checks the number of entries, not their order.
    ERegisterType type;
    const char* word = nullptr;
} kRoles[] = {{eRegisterVertices},
              {eRegisterZoomX},
              {eRegisterZoomY},
              {eRegisterScrollX},
              {eRegisterScrollY},
              {eRegisterMouseVertical, "MouseVertical"},
              {eRegisterMouseHorizontal, "MouseHorizontal"}};

// Tells whether a change of this parameter moves the view. Vertices and the two mouse roles don't.
bool IsForView(const KCParamRegistrationData& registration) {
    constexpr ERegisterType kTypes[] = {eRegisterZoomX, eRegisterZoomY, eRegisterScrollX, eRegisterScrollY};
    return std::ranges::any_of(kTypes,
                               [&](ERegisterType type) { return registration.GetRegisterFlag(type); });
}

} // namespace

// Until FindRoles has run, each role is missing and GetRole gives null.
KCZoomVerticesGraph::KCZoomVerticesGraph(CStandardGUI_X* gui) : KCGraph(gui) { m_Roles.fill(-1); }

KCBaseControl* KCZoomVerticesGraph::Clone() const { return new KCZoomVerticesGraph(*this); }

// Rebuilds the table from the registrations, and can run again whenever they change. If two
// registrations have the same role, the later one wins; a role without one stays at -1.
void KCZoomVerticesGraph::FindRoles() {
    static_assert(std::size(kRoles) == eNumRoles);
    m_Roles.fill(-1);
    std::vector<KCParamRegistrationData>& registrations = GetParamRegDataVec();
    for (size_t i = 0; i < registrations.size(); ++i) {
        KCParamRegistrationData& registration = registrations[i];
        const auto role = std::ranges::find_if(kRoles, [&](const auto& candidate) {
            // The flag is found on the first run. It is cleared below, so later runs recognise the
            // mouse roles by their word.
            return registration.GetRegisterFlag(candidate.type) ||
                   (candidate.word && registration.GetRole() == candidate.word);
        });
        if (role == std::end(kRoles)) continue;
        m_Roles[size_t(role - kRoles)] = int(i);
        if (!role->word) continue;
        registration.SetRegisterFlag(role->type, false);
        registration.GetRole() = role->word;
    }
}

KCParamRegistrationData* KCZoomVerticesGraph::GetRole(KERole role) {
    // -1 becomes the largest size_t, so the one comparison with the size covers a missing role and
    // an outdated index.
    const size_t index = size_t(m_Roles[role]); // none: behind the end
    std::vector<KCParamRegistrationData>& registrations = GetParamRegDataVec();
    return index < registrations.size() && registrations[index].GetParam() ? &registrations[index] : nullptr;
}

// The fallback lets a graph without a zoom or scroll parameter keep a neutral value on that axis.
double KCZoomVerticesGraph::GetRealWorld(KERole role, double otherwise) {
    const KCParamRegistrationData* registration = GetRole(role);
    return registration ? registration->GetAlg()->GetParamRealWorld(registration->GetParamID()) : otherwise;
}

void KCZoomVerticesGraph::UpdatePointerSelf(size_t index) {
    if (index >= GetParamRegDataVec().size()) return;
    const KCParamRegistrationData& registration = GetParamRegDataVec()[index];
    // A change of the envelope can alter the number of vertices, so the markers are matched first;
    // UpdateMarkersList then places them as well.
    if (registration.GetRegisterFlag(eRegisterVertices)) return UpdateMarkersList();
    if (!IsForView(registration)) return;
    // All four values are read again, whichever of them has changed: zoom falls back to 1 and
    // scroll to 0, which shows the whole axis.
    UpdateDisplayCoordinateSystem(GetRealWorld(eZoomX, 1), GetRealWorld(eZoomY, 1), GetRealWorld(eScrollX, 0),
                                  GetRealWorld(eScrollY, 0));
    // Markers keep pixel positions, so a new view has to place them again although no vertex has
    // moved.
    UpdateMarkersIndex();
}

void KCZoomVerticesGraph::UpdateDisplayCoordinateSystem(double zoomX, double zoomY, double positionX,
                                                        double positionY) {
    const KURect<short> area = GetDrawArea();
    m_Display = {{zoomX, zoomY},
                 {positionX, positionY},
                 {double(area.top), double(area.left), double(area.bottom), double(area.right)}};
}

// ---- The mouse ----

bool KCZoomVerticesGraph::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    if (event) {
        const bool* keys = event->GetKeyModifiers();
        // Alt, a double click, or Shift together with Win lets the graph have the event. Without
        // an event only the geometry counts.
        if (!keys[eModifierAlt] && event->GetMouseClickCount() != PluginViewManager::eClickDouble &&
            !(keys[eModifierShift] && keys[eModifierWin]))
            return false;
    }
    return KCGraph::IsPointInsideSelf(point, event);
}

KTBuffers* KCZoomVerticesGraph::MouseDownSelf(KCEventData* event, KURect<double>*, bool& hideCursor) {
    hideCursor = false;
    const KCPoint2D<short> location = event->GetMouseLocation();
    // A double click edits the vertices, but only inside the draw area; it leaves the anchor and
    // m_IsZooming alone.
    if (event->GetMouseClickCount() != PluginViewManager::eClickSingle)
        return GetDrawArea().PointInRect(location) ? AddOrRemoveVertices(event) : nullptr;
    m_ZoomAnchor = location;
    // One axis with both a zoom and a scroll parameter is enough to start; the other one is then
    // left out of the request.
    m_IsZooming = event->GetKeyModifiers()[eModifierAlt] && GetControlFlag(eControlFlagZoomFromAlg) &&
                  (HasZoom(eZoomX, eScrollX) || HasZoom(eZoomY, eScrollY));
    if (m_IsZooming) GetGUI()->SetCaptureMouseUpEvent();
    return nullptr;
}

KTBuffers* KCZoomVerticesGraph::MouseDragSelf(KCEventData* event, double, double, KURect<double>*) {
    if (!m_IsZooming) return nullptr;
    // Only the rectangle changes during the drag. The parameters are asked once, when the button
    // goes up.
    m_ZoomRect = GetZoomRectForAlg(event->GetMouseLocation());
    SetNeedToRedrawControl();
    return nullptr;
}

KTBuffers* KCZoomVerticesGraph::MouseUpSelf(KCEventData*) {
    if (!m_IsZooming) return nullptr;
    KURect<short> rect;
    // The intersection must be taken before StopZooming, which resets m_ZoomRect. It also cuts off
    // the part that GetZoomRectForAlg lets stick out on an axis without zoom.
    m_ZoomRect.GetIntersection(GetDrawArea(), rect);
    StopZooming();
    return CallAlgTodoZoom(rect);
}

void KCZoomVerticesGraph::Release() {
    // A gesture that is broken off drops its rectangle without asking for a zoom.
    StopZooming();
    KCGraph::Release();
}

void KCZoomVerticesGraph::StopZooming() {
    // The exchange makes a second call harmless: it neither resets nor redraws anything.
    if (!std::exchange(m_IsZooming, false)) return;
    m_ZoomRect.Reset();
    SetNeedToRedrawControl();
}

/// An axis that doesn't zoom is covered whole.
KURect<short> KCZoomVerticesGraph::GetZoomRectForAlg(KCPoint2D<short> mouse) {
    constexpr short kOutside = 10;
    const KURect<short> area = GetDrawArea(), dragged(m_ZoomAnchor, mouse);
    KURect<short> rect = area;
    // On an axis that stays as it is, the rectangle reaches 10 units beyond the area on both
    // sides. An axis that zooms overwrites its two sides below.
    rect.Expand(kOutside, kOutside);
    if (HasZoom(eZoomX, eScrollX)) {
        // A drag that leaves the graph counts up to its edge, so no zoom reaches outside the
        // present view.
        rect.left = std::clamp(dragged.left, area.left, area.right);
        rect.right = std::clamp(dragged.right, area.left, area.right);
    }
    if (HasZoom(eZoomY, eScrollY)) {
        rect.top = std::clamp(dragged.top, area.top, area.bottom);
        rect.bottom = std::clamp(dragged.bottom, area.top, area.bottom);
    }
    return rect;
}

// Turns the rectangle into zoom and scroll requests, chained into one result for the caller to
// execute. m_Display stays as it is until the parameters report their new values.
KTBuffers* KCZoomVerticesGraph::CallAlgTodoZoom(const KURect<short>& rect) {
    constexpr short kClick = 2; // that wasn't meant as a drag
    // This also keeps the span in show away from 0, by which it divides.
    if (rect.Width() <= kClick || rect.Height() <= kClick) return nullptr;
    const KURect<double> view = m_Display.convert(rect);
    KTBuffers* chain = nullptr;
    const auto request = [&](KERole role, double value) {
        // The dereference relies on HasZoom in show, which has found both roles.
        const KCParamRegistrationData& registration = *GetRole(role);
        chain = GetGUI()->ChainBuffers(
            chain, registration.GetAlg()->UpdateParamRequestRealWorld(registration.GetParamID(), value));
    };
    const auto show = [&](KERole zoom, KERole scroll, double from, double to) {
        if (!HasZoom(zoom, scroll)) return;
        // A view from 0 to 250 of 1000 states asks for zoom 1000 / 250 = 4 and scroll 125 / 1000 -
        // 0.5 = -0.375. ToPixels then puts state 0 at pixel 0.
        request(zoom, kMaxState / (to - from));
        request(scroll, (from + to) * 0.5 / kMaxState - 0.5);
    };
    show(eZoomX, eScrollX, view.left, view.right);
    show(eZoomY, eScrollY, view.top, view.bottom);
    return chain;
}

// ---- Vertices ----

KCParamExtensionDynamicMarkers* KCZoomVerticesGraph::GetDynamicMarkersData() {
    const KCParamRegistrationData* vertices = GetRole(eVertices);
    if (!vertices) return nullptr;
    auto* data = dynamic_cast<KCParamExtensionDynamicMarkers*>(vertices->GetParam()->GetParamExtension());
    // The registration is handed over at each access, because the pointer leads into a vector that
    // can change.
    if (data) data->SetRefcon(vertices);
    return data;
}

KTBuffers* KCZoomVerticesGraph::AddOrRemoveVertices(KCEventData* event) {
    KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return nullptr;
    const KCPoint2D<short> location = event->GetMouseLocation();
    if (const CMarker_X* marker = GetFirstMarkerUnderPoint(location, event)) {
        // The marker's index serves as the vertex's index; UpdateMarkersIndex relies on the same
        // match.
        data->DisposeVertex(size_t(marker->GetIndex()));
    } else {
        KCPoint2D<double> vertex = m_Display.convert(location);
        // The conversion has no limit, so a click at the edge could give a state just outside the
        // range.
        vertex = {std::clamp(vertex.x, 0.0, kMaxState), std::clamp(vertex.y, 0.0, kMaxState)};
        data->CreateVertex(vertex);
        // The marker doesn't exist yet. ActivatePendingMarker selects it once the update has made
        // it.
        m_PendingMarker = int32_t(data->find(vertex));
    }
    return CallAlgToUpdateVertexList();
}

KTBuffers* KCZoomVerticesGraph::DisposeSelectedMarkers() {
    KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return nullptr;
    // Index of the vertex that belongs to the current marker, counting those already deleted. With
    // 1 and 2 of four selected, both calls delete vertex 1, because the old 2 has moved down; the
    // last marker then stands for vertex 2.
    size_t vertex = 0;
    for (const CMarker_X* marker : m_Markers) {
        const size_t count = data->size();
        if (marker->GetSelection() >= 1) data->DisposeVertex(vertex);
        if (data->size() == count) ++vertex; // some can't be deleted
    }
    return CallAlgToUpdateVertexList();
}

/// The parameter has no value of its own: another state says that the list has changed.
KTBuffers* KCZoomVerticesGraph::CallAlgToUpdateVertexList() {
    Undo::API::AddUndoEvent(GetGUI()->GetUndoManagerRef(), "Vertex changes");
    KTBuffers* chain = nullptr;
    for (KCParamRegistrationData& registration : GetParamRegDataVec()) {
        if (!registration.GetRegisterFlag(eRegisterVertices)) continue;
        const double step = registration.GetActiveControllerParameterStateStep();
        const double next = registration.GetValue() + step;
        const double last = (registration.GetNumStates() - 1) * step;
        // Past the last state it starts again at 0, so the state differs each time. With three
        // states and a step of 500 it goes 0, 500, 1000, then 1500 > 1250 gives 0. The half step
        // absorbs rounding errors.
        chain = GetGUI()->ChainBuffers(
            chain, registration.SetParamValue(next > last + step / 2 ? 0 : next, eRegisterNone, nullptr));
    }
    return chain;
}

double KCZoomVerticesGraph::FitToScale(KERole role, double state) {
    const KCParamRegistrationData* registration = GetRole(role);
    // The way through the real-world value and back drops whatever the parameter's scale can't
    // express. Without the parameter the state stays free.
    return registration ? registration->RealWorldToState(registration->StateToRealWorld(state)) : state;
}

void KCZoomVerticesGraph::MoveVertex(KCParamExtensionDynamicMarkers& data, CMarker_X& marker,
                                     KCPoint2D<double> point) {
    const size_t index = size_t(marker.GetIndex());
    data.UpdateVertex(index, point);
    marker.SetPosition(m_Display.convert(data.GetEnvelopePoint(index))); // neighbours may have stopped it
    // Calls the base class by name, because this class overrides the method to do nothing.
    KCGraph::SetParamToUpdateFlag();
}

// ---- What its markers report ----

int64_t KCZoomVerticesGraph::GetMasterMarker() {
    const KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    return data ? data->GetMasterVertex() : KCGraph::GetMasterMarker();
}

// Keeps three places in step: the lights of the markers, the base class and the envelope data. -1
// matches no vertex and so turns all markers off.
void KCZoomVerticesGraph::SetMasterMarker(int64_t index) {
    for (CMarker_X* marker : m_Markers)
        marker->SetOnOff(marker->GetIndex() == index ? eMarkerOn : eMarkerOff);
    KCGraph::SetMasterMarker(index);
    if (KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData()) data->SetMasterVertex(index);
    KCGraph::SetParamToUpdateFlag();
}

void KCZoomVerticesGraph::UpdateMarkersFocus(CMarker_X* marker, bool focused) {
    // Losing the focus changes nothing: the master stays until another one is chosen.
    if (focused) SetMasterMarker(marker->GetIndex());
}

void KCZoomVerticesGraph::UpdateMarkersPosition(CMarker_X* marker, KCPoint2D<short> point) {
    KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return;
    const KCPoint2D<double> vertex = m_Display.convert(point);
    // The point goes from pixels to states, onto the scales of the mouse parameters, and through
    // the envelope's own limits before the marker gets its final place.
    MoveVertex(*data, *marker,
               {FitToScale(eMouseHorizontal, vertex.x), FitToScale(eMouseVertical, vertex.y)});
}

void KCZoomVerticesGraph::UpdateMarkersRelease(CMarker_X* marker, bool moved) {
    // When several markers are released together, only the master reports, so the parameter
    // changes once for the whole gesture.
    if (marker->GetIndex() != GetMasterMarker()) return;
    if (m_ClearMasterOnRelease) SetMasterMarker(-1);
    KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!moved || !data || !data->TakeMoved()) return; // the host has restored another envelope
    KTBuffers* chain = CallAlgToUpdateVertexList();
    // This method returns nothing, so it has to execute the chain itself instead of passing it up
    // as the mouse handlers do.
    GetGUI()->ExecuteAndDisposeBuffer(chain);
}

void KCZoomVerticesGraph::UpdateMarkersKey(CMarker_X* marker, KEKeyCode key, bool& handled) {
    using namespace PluginViewManager;
    static constexpr struct {
        KEKeyCode key;
        KCPoint2D<double> distance;
    } kMoves[] = {{eKeyCodeUp, {0, 1}},    {eKeyCodeDown, {0, -1}},   {eKeyCodeLeft, {-1, 0}},
                  {eKeyCodeRight, {1, 0}}, {eKeyCodePageUp, {0, 10}}, {eKeyCodePageDown, {0, -10}}};
    KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return;
    KCGestureLock::Take();
    const auto finish = [this](KTBuffers* chain, Undo::EInsertToStackType insertType,
                               Undo::EUndoType undoType) {
        GetGUI()->ExecuteAndDisposeBuffer(chain);
        GetGUI()->RecordUndo(insertType, undoType);
    };
    if (key == eKeyCodeBackspace || key == eKeyCodeClear) {
        handled = true;
        // Each selected marker gets the key, but the first one deletes the vertices of all. The
        // markers are only matched later, so different sizes show that the work is done.
        if (data->size() != m_Markers.size()) return; // another selected marker has done it
        return finish(DisposeSelectedMarkers(), Undo::eSkipIfEqual, Undo::eUndoEdit);
    }
    for (const auto& move : kMoves) {
        if (move.key != key) continue;
        // The distance is in states, not pixels: an arrow key moves by 1 and a page key by 10 of
        // 1000 at any zoom. Unlike a drag, it doesn't pass through FitToScale.
        MoveVertex(*data, *marker, data->GetEnvelopePoint(size_t(marker->GetIndex())) + move.distance);
        finish(CallAlgToUpdateVertexList(), Undo::eMergeSameType, Undo::eUndoTextEntry);
    }
}

void KCZoomVerticesGraph::UpdateMarkersIndex() {
    KCGraph::UpdateMarkersIndex();
    const KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return;
    for (CMarker_X* marker : m_Markers) {
        // The loop reads each marker's index, so the base class has its turn first.
        marker->SetPosition(m_Display.convert(data->GetEnvelopePoint(size_t(marker->GetIndex()))));
        marker->SetOnOff(marker->GetIndex() == data->GetMasterVertex() ? eMarkerOn : eMarkerOff);
    }
}

// ---- A marker for each vertex ----

void KCZoomVerticesGraph::UpdateMarkersList() {
    // The two steps below rely on this check: CreateOrDisposePendingMarkers uses the data without
    // testing it again.
    if (!GetDynamicMarkersData()) return;
    CreateOrDisposePendingMarkers();
    // This needs the new marker in m_Markers, so it comes after the matching.
    ActivatePendingMarker();
    UpdateMarkersIndex();
}

void KCZoomVerticesGraph::CreateOrDisposePendingMarkers() {
    const size_t before = m_Markers.size(), wanted = GetDynamicMarkersData()->size();
    // Each call adds a marker for every registration for vertices, so the size is read again. With
    // two of them and three vertices it goes 0, 2, 4, and the loop below takes one away. That loop
    // removes the last but one in place of the last, as long as a vertex remains.
    for (size_t count = before; count < wanted; count = m_Markers.size()) {
        CreateDynamicMarker();
        if (m_Markers.size() == count) break; // there is no template
    }
    while (m_Markers.size() > wanted) DisposeDynamicMarker(wanted == 0 ? m_Markers.size() - 1 : wanted - 1);
    // The GUI's lists are only built anew when the set of markers has changed.
    if (m_Markers.size() == before) return;
    for (KCGUIControl* marker : KCControlWalk(*GetGUI(), {m_Markers.begin(), m_Markers.end()}))
        GetGUI()->LetGo(marker); // the user holds a vertex of another envelope
    GetGUI()->BuildSelectableList();
    GetGUI()->PrepareCurrSelectedList();
}

void KCZoomVerticesGraph::CreateDynamicMarker() {
    const KCParamExtensionDynamicMarkers* data = GetDynamicMarkersData();
    if (!data) return;
    const auto* look = dynamic_cast<const CMarker_X*>(
        GetGUI()->GetTemplateControlPtrByName(data->GetTemplateControlName().c_str()));
    if (!look) return;
    for (const KCParamRegistrationData& registration : GetParamRegDataVec())
        if (registration.GetRegisterFlag(eRegisterVertices)) CreateMarkerFromTemplate(*look);
}

void KCZoomVerticesGraph::CreateMarkerFromTemplate(const CMarker_X& look) {
    // AddNewControl hands the marker to the GUI, and DisposeDynamicMarker deletes it through the
    // GUI again; m_Markers only refers to it.
    auto* marker = new CMarker_X(look);
    marker->addParent(this); // hidden with the graph's group
    AddMarker(marker);
    if (IsDisabled()) marker->SetDisabled();
    marker->SetFatherControl(this); // draws it, also when it alone has changed
    marker->FinishCreate();
    marker->SetOnOff(eMarkerOff);
    GetGUI()->AddNewControl(marker, false);
}

// The index must be valid. Callers build the GUI's selectable list anew afterwards, once for all
// the markers they remove.
void KCZoomVerticesGraph::DisposeDynamicMarker(size_t index) {
    CMarker_X* const marker = m_Markers[index];
    RemoveMarker(marker); // first: its vertex has gone, and the end of a drag says nothing more
    GetGUI()->DeleteControl(marker, false);
    // If the master has gone, the first vertex takes over, or none if the master is cleared on
    // release.
    if (int64_t(index) == GetMasterMarker()) SetMasterMarker(m_ClearMasterOnRelease ? -1 : 0);
    KCGraph::SetParamToUpdateFlag();
}

void KCZoomVerticesGraph::ClearAllMarkers() {
    while (!m_Markers.empty()) DisposeDynamicMarker(m_Markers.size() - 1);
    GetGUI()->BuildSelectableList();
    GetGUI()->PrepareCurrSelectedList();
}

void KCZoomVerticesGraph::ActivatePendingMarker() {
    // The exchange uses up the request, so a later update doesn't select the vertex again.
    // invalidMarker becomes a huge index and ends at the check below.
    const size_t index = size_t(std::exchange(m_PendingMarker, invalidMarker));
    if (index >= m_Markers.size()) return;
    GetGUI()->GoHome(true);
    GetGUI()->MinSelect(); // the marker stands at the top now
    m_Markers[index]->MaxSelect();
    // This must follow the selection, which can make the vertex the master through
    // UpdateMarkersFocus.
    if (m_ClearMasterOnRelease) SetMasterMarker(-1);
}

std::vector<CMarker_X*> KCZoomVerticesGraph::GetOwnMarkers() const {
    const std::vector<KCGUIControl*>& dependents = GetControlDependentsVector();
    // Works on a copy, so callers can go on using the result while m_Markers changes.
    std::vector<CMarker_X*> own = m_Markers;
    std::erase_if(own, [&dependents](const CMarker_X* marker) {
        return std::ranges::find(dependents, marker) != dependents.end();
    });
    return own;
}

// ---- Its place and state, which its own markers share ----

void KCZoomVerticesGraph::Move(int x, int y) {
    // Read before the base class moves the graph; the difference afterwards is the shift for its
    // own markers. From (10, 20) to (15, 20) each moves by (5, 0).
    const KCPoint2D<short> before = GetDrawableRect().TopLeft();
    KCGraph::Move(x, y);
    // Zoom and position stay, but the display area has to follow the graph, or clicks and vertices
    // would be converted at the old place.
    UpdateDisplayCoordinateSystem(m_Display.zoom.x, m_Display.zoom.y, m_Display.position.x,
                                  m_Display.position.y);
    const KCPoint2D<short> distance = GetDrawableRect().TopLeft() - before;
    for (CMarker_X* marker : GetOwnMarkers()) {
        const KCPoint2D<short> place = marker->GetDrawableRect().TopLeft() + distance;
        marker->Move(place.x, place.y);
    }
}

void KCZoomVerticesGraph::SetDisabled() {
    for (CMarker_X* marker : m_Markers) marker->SetDisabled();
    KCGraph::SetDisabled();
}

void KCZoomVerticesGraph::ClearDisabled() {
    for (CMarker_X* marker : m_Markers) marker->ClearDisabled();
    KCGraph::ClearDisabled();
}

// ---- Drawing ----

int KCZoomVerticesGraph::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const int result = KCGraph::GetDrawInstructions(writer);
    if (m_ZoomRect.IsEmpty()) return result;
    KURect<short> rect = m_ZoomRect;
    // m_ZoomRect is in GUI units, while the drawing starts at the graph's own corner, so a copy is
    // shifted.
    rect -= GetDrawableRect().TopLeft();
    writer.DrawSolidRect({0x26, 0x93, 0xE7, 0x4D}, rect);
    writer.DrawWireRect({0xFF, 0xFF, 0xFF, 0x7D}, rect, 1, 0xFFFF, nullptr);
    return result;
}

/// What is disabled lies at the bottom.
int KCZoomVerticesGraph::GetDrawInstructionsDependents(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const auto draw = [&](KCGUIControl& control, bool isDisabled) {
        if (control.IsDisabled() != isDisabled) return;
        writer.Remark("Vertices Graph Dependent");
        DrawDependent(writer, control);
    };
    // Markers are left out here and follow in their own order from m_ZOrder, so they lie above all
    // other dependents and none is drawn twice.
    for (const bool isDisabled : {true, false})
        for (KCGUIControl* control : GetControlDependentsVector())
            if (!dynamic_cast<CMarker_X*>(control)) draw(*control, isDisabled);
    for (const bool isDisabled : {true, false})
        for (CMarker_X* marker : m_ZOrder) draw(*marker, isDisabled);
    return 0;
}

// ---- Its description ----

void KCZoomVerticesGraph::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // The element's presence is the whole setting, and writing mirrors that: it is added only when
    // the setting is on.
    if (element->SubElement("ClearMasterVertexOnMouseUp")) m_ClearMasterOnRelease = true;
    KCGraph::ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* KCZoomVerticesGraph::WriteToXMLWithAlgSelf(XML::CXMLElement* element,
                                                             cALGORITHM* alg) const {
    KCGraph::WriteToXMLWithAlgSelf(element, alg);
    if (m_ClearMasterOnRelease) element->Add("ClearMasterVertexOnMouseUp");
    return element;
}

void KCZoomVerticesGraph::FinishCreateSelf() {
    // Taken before the base class finishes, because these markers are added again at the end.
    const std::vector<CMarker_X*> own = GetOwnMarkers();
    KCGraph::FinishCreateSelf();
    FindRoles();
    // Shows the whole range until the zoom and scroll parameters report through UpdatePointerSelf.
    UpdateDisplayCoordinateSystem(1, 1, 0, 0);
    for (CMarker_X* marker : own) AddMarker(marker);
}
