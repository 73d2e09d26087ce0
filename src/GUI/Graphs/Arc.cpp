/*
 * Draws a value, or the span between two values, along part of a circle or ellipse, and turns
 * mouse positions back into degrees on it. States run in thousandths of the way from the start
 * degree to the end degree. The base class settles the rectangle, the degrees and the cached
 * centre when creation finishes, and writes the frame into which the band and the marker put their
 * own lines. Hit tests compare the degree of the point with the one computed from the values, so
 * drawing and clicking rest on the same numbers.
 */
#include "GUI/Graphs/Arc.h"

#include "GUI/ControlBase/RingBand.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using PluginViewManager::KCEventData;

namespace {

// The order matters: the band adds 1 to the index of the plain or highlighted colour when it is
// swapped, so each swapped colour stands right behind its partner.
constexpr const char* kColors[] = {"ArcColor",          "ArcSwappedColor",
                                   "ArcHighlightColor", "ArcSwappedHighlightColor",
                                   "MarkColor",         "MarkHighlightColor"};
constexpr unsigned short kLastDegree = 360;
constexpr double kDegreesPerRadian = 180 / std::numbers::pi;

} // namespace

// ---- What arcs and their markers have in common ----

CArcBase_X::CArcBase_X(CStandardGUI_X* gui) : KCValueShape(gui) {
    m_Direction = eDirectionVertical;
    m_Points.SetCopyOwnElements(true);
}

// The centre is derived from the rectangle, so it is taken again once the base class has moved. A
// stale centre would turn every degree that is measured from a point.
void CArcBase_X::Move(int x, int y) {
    KCValueShape::Move(x, y);
    SetCenter();
}

void CArcBase_X::SetCenter() { m_Center = m_GeneralRect1.Center(); }

// The arguments are arranged so that a point straight below the centre gives 0, one to the left 90
// and one above 180. One to the right gives -90, which becomes 270.
double CArcBase_X::GetDegreeOf(const KCPoint2D<short>& point) const {
    const double degree = std::atan2(m_Center.x - point.x, point.y - m_Center.y) * kDegreesPerRadian;
    return degree < 0 ? degree + 360 : degree;
}

// The radius is the mean of both half axes, so on an ellipse this is an approximation. With a
// circle of 100 by 100 pixels and a thickness of 3 it is atan(3 / 50), about 3.4 degrees.
double CArcBase_X::GetMarkAngle() const {
    const double radius = (m_GeneralRect1.Width() + m_GeneralRect1.Height()) * 0.25;
    return std::atan2(m_MarkThickness, radius) * kDegreesPerRadian;
}

// Ring points lie in a square of kRingBox units. Each axis is scaled by itself, which turns the
// circle into an ellipse where width and height differ.
KCPoint2D<double> CArcBase_X::GetPlace(int degree) const {
    const KCPoint2D<short> point = GetRingPoint(degree, kRingRadius);
    return {double(m_GeneralRect1.Width()) * point.x / kRingBox,
            double(m_GeneralRect1.Height()) * point.y / kRingBox};
}

int CArcBase_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    writer.DrawPNG(m_BackgroundImages.GetCurrentImageResID(), {});
    GetDrawInstructionsSelectionBitmap(writer);
    // Lines need a rectangle with a size, because drawing them divides by its width or height. The
    // background and the parameter data are written even for a disabled control.
    if (!IsDisabled() && !m_GeneralRect1.IsEmpty()) {
        KURect<short> circle = m_GeneralRect1;
        circle -= GetDrawableRect().TopLeft();
        const kvGS::KCStGSFrameStructWriter frame(writer,
                                                  {circle.top, circle.left, circle.bottom, circle.right}, 0);
        DrawLines(writer);
    }
    GetDrawInstructionsParamsData(writer);
    return 0;
}

void CArcBase_X::DrawLine(kvGS::KCGraphicStreamBinaryWriter& writer, const KCRGBAColor& color, float width) {
    // The vertical scale is negative because ring points count upwards from the bottom, while
    // pixels count downwards.
    const kvGS::SGSScale scale{float(m_GeneralRect1.Width()) / kRingBox,
                               -float(m_GeneralRect1.Height()) / kRingBox, 1};
    m_Points.SetDrawColor(color).SetStrokeWidth(width);
    m_Points.GetDrawInstructionsLineStrip(writer, scale, {kRingBox, kRingBox});
}

void CArcBase_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    const std::pair<const char*, float&> lengths[] = {
        {"ArcThickness", m_ArcThickness}, {"MarkThickness", m_MarkThickness}, {"MarkLength", m_MarkLength}};
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (ReadColor(*child, kColors)) continue;
        const auto length =
            std::ranges::find(lengths, child->m_Name, [](auto& entry) { return entry.first; });
        if (length != std::end(lengths))
            length->second = LimitRingThickness(TextToNumber<float>(child->m_Text));
        else if (child->m_Name == "ArcStartDeg")
            XML::ReadFromXML_Int(child, m_StartDegree);
        else if (child->m_Name == "ArcEndDeg")
            XML::ReadFromXML_Int(child, m_EndDegree);
        else
            ReadFromXMLCustom(child);
    }
}

void CArcBase_X::FinishCreateSelf() {
    if (m_GeneralRect1.IsEmpty()) {
        // Half of the line lies outside the circle, so the circle shrinks by that much, rounded,
        // to keep the band within the control. A thickness of 5 gives an inset of 3.
        const short inset = short(m_ArcThickness * 0.5 + 0.5);
        m_GeneralRect1 = GetDrawableRect();
        m_GeneralRect1.Expand(short(-inset), short(-inset));
    }
    // The start is limited first because it is the lower bound for the end, and clamp needs its
    // bounds in order. A start of 400 with an end of 100 makes both 360, an arc without length.
    m_StartDegree = std::min(m_StartDegree, kLastDegree);
    m_EndDegree = std::clamp(m_EndDegree, m_StartDegree, kLastDegree);
    FinishColors();
    SetCenter();
    ShowParams();
}

// ---- The band ----

KCBaseControl* CArc_X::Clone() const { return new CArc_X(*this); }

// Without values the band fills the whole arc. From 5 to 355 degrees, one value of 500 gives start
// 5 and length 175. Values of 700 and 200 lie 245 and 70 degrees along, which gives start 75,
// length 175 and a swapped band. Equal values count as swapped too.
CArc_X::KSBand CArc_X::GetBand() const {
    std::array<double, 2> values;
    const size_t count = GetGraphValues(values);
    const auto round = [this](double state) { return int(GetDegrees(state) + 0.5); };
    if (count == 0) return {m_StartDegree, m_EndDegree - m_StartDegree, false};
    if (count == 1) return {m_StartDegree, round(values[0]), false};
    const int first = round(values[0]), second = round(values[1]);
    return {m_StartDegree + std::min(first, second), std::abs(first - second), values[1] <= values[0]};
}

KURect<short> CArc_X::GetShapeRect() { return GetRingRect(m_GeneralRect1, m_ArcThickness); }

/// The band as a line that goes to and fro between its edges, and the edges themselves.
void CArc_X::DrawLines(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const KSBand band = GetBand();
    const KCRGBAColor& color = GetColor((IsMouseOver() ? eHighlight : eColor) + size_t(band.isSwapped));
    // The thickness is in pixels, but radii are in units of the ring box, so it is converted by
    // the height before it is halved.
    const double half = m_ArcThickness * kRingBox / m_GeneralRect1.Height() / 2;
    const double inner = kRingRadius - half, outer = kRingRadius + half;
    const auto draw = [&](std::initializer_list<double> radii) {
        m_Points.Start();
        // With two radii the strip crosses the band at each degree and so fills it; with one it
        // follows an edge. A band of length 0 adds no points.
        for (int degree = band.start; degree < band.start + band.length; ++degree)
            for (const double radius : radii) m_Points.AddPoint_2Ds(GetRingPoint(degree, radius));
        // A line needs two points, so the edge of a band that is one degree long repeats its
        // single point.
        if (m_Points.GetNumVerticesTotal() == 1)
            m_Points.AddPoint_2Ds(GetRingPoint(band.start, *radii.begin()));
        DrawLine(writer, color, 1);
    };
    draw({inner, outer});
    draw({inner});
    draw({outer});
}

bool CArc_X::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    if (!CArcBase_X::IsPointInsideSelf(point, event)) return false;
    const KSBand band = GetBand();
    // A band from 5 to 180 degrees with a mark angle of 3.4 is hit from 2 to 183. The margin keeps
    // a very short band within reach of the mouse.
    const double degree = std::floor(GetDegreeOf(point) + 0.5), margin = GetMarkAngle();
    return band.start - margin <= degree && degree <= band.start + band.length + margin;
}

KTBuffers* CArc_X::MouseDrag(KCEventData* event, double dx, double dy, KURect<double>* limits) {
    return DragDirectly(event, dx, dy, limits);
}

KTBuffers* CArc_X::MouseWheel(KCEventData* event, double dx, double dy, KURect<double>*) {
    // Both wheel axes are offered under several register types, since a parameter may be
    // registered for a drag, a scroll or a zoom.
    const std::pair<ERegisterType, double> steps[] = {
        {eRegisterMouseVertical, dy}, {eRegisterMouseHorizontal, dx}, {eRegisterScrollX, dx},
        {eRegisterScrollY, dy},       {eRegisterZoomX, dx},           {eRegisterZoomY, dy}};
    const std::array<bool, 4> modifiers = GetWheelModifiers(*event);
    // One wheel event plays a whole gesture: the matching parameters that can be edited are
    // touched before the first value changes, and the release follows after the last one.
    SetMouseDownOnHover();
    for (KCParamRegistrationData& registration : GetParamRegDataVec())
        if (registration.CompareParamModifiers(modifiers.data()) &&
            !registration.GetRegisterFlag(eRegisterDisplayOnly))
            TouchParam(registration);
    KCGestureLock::Take();
    KTBuffers* chain = nullptr;
    for (KCParamRegistrationData& registration : GetParamRegDataVec()) {
        registration.FinishDragParam();
        // Every change is added to one chain, so the caller gets the buffers of all parameters
        // together.
        for (const auto& [type, delta] : steps)
            if (delta != 0)
                chain = GetGUI()->ChainBuffers(chain,
                                               registration.OffsetParamValue(delta, type, modifiers.data()));
        registration.ResetDragParam();
    }
    KCGUIControl::Release();
    return chain;
}

KTBuffers* CArc_X::MouseUpSelf(KCEventData* event) {
    if (!ShouldCursorFollowValue(*event)) return nullptr;
    const KSBand band = GetBand();
    // The cursor goes to the middle of the band. Places are measured from the bottom left corner,
    // hence the subtraction from the bottom.
    const KCPoint2D<double> middle = GetPlace(band.start + band.length / 2);
    m_CursorPosOnRelease = {short(m_GeneralRect1.left + int(middle.x)),
                            short(m_GeneralRect1.bottom - int(middle.y))};
    return nullptr;
}

// ---- The marker ----

KCBaseControl* CArcMarker_X::Clone() const { return new CArcMarker_X(*this); }

void CArcMarker_X::UpdatePointerSelf(size_t) { UpdateSide(); }

/// A mark sticks out by a quarter of its length: the circle is stretched by half of it.
KURect<short> CArcMarker_X::GetShapeRect() {
    // With the default thickness of 3 and length of 6 this is 1.5 + 1.5 + 1, so 4 pixels on each
    // side.
    const short reach = short(std::ceil(m_MarkThickness / 2 + m_MarkLength / 4 + 1));
    KURect<short> all = m_GeneralRect1;
    all.Expand(reach, reach);
    return all;
}

double CArcMarker_X::GetMarkDegree() const {
    const auto& registrations = GetParamRegDataVec();
    return m_StartDegree + (registrations.empty() ? 0 : GetDegrees(registrations.front().GetValue()));
}

void CArcMarker_X::DrawLines(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const KCPoint2D<short> place = GetRingPoint(int(GetMarkDegree() + 0.5), kRingRadius);
    // Moves the place on the circle along its radius by scaling its offset from the centre. At a
    // width of 100, lengths of -3 and 3 give factors of 0.97 and 1.03, which is 1.5 pixels inwards
    // and outwards.
    const auto end = [&](double length) {
        const auto stretch = [length](short coordinate, short size) {
            return Coordinate::ToShort((coordinate - kRingRadius) * (1 + length / size) + kRingRadius);
        };
        return KCPoint2D<short>(stretch(place.x, m_GeneralRect1.Width()),
                                stretch(place.y, m_GeneralRect1.Height()));
    };
    m_Points.Start().AddPoint_2Ds(end(-m_MarkLength / 2)).AddPoint_2Ds(end(m_MarkLength / 2));
    DrawLine(writer, GetColor(IsMouseOver() || GetSelection() > 0 ? eMarkHighlight : eMark), m_MarkThickness);
}

/// The free part of the circle is shared: each marker of a pair has the half next to it.
bool CArcMarker_X::IsPointInsideSelf(const KCPoint2D<short>& point, KCEventData* event) {
    const auto& registrations = GetParamRegDataVec();
    // The second registration holds the value of the other marker. Without it there is no free
    // part to share, and the marker cannot be hit.
    if (registrations.size() < 2 || !CArcBase_X::IsPointInsideSelf(point, event)) return false;
    const double range = GetDegrees(registrations[0].GetValue() - registrations[1].GetValue());
    // Counts the degrees from the mark towards its own side, beginning one mark angle away; side 1
    // leads to smaller degrees. For values of 250 and 750 on an arc from 5 to 355, the mark is at
    // 92.5 and its share is (360 - 175) / 2 = 92.5 degrees. A point at 60 is about 29 away and
    // hits; one at 350 gives -261, wraps to 99 and misses.
    const double distance = (GetMarkDegree() - GetDegreeOf(point)) * m_Side - GetMarkAngle();
    return distance - std::floor(distance / 360) * 360 < (360 - std::abs(range)) / 2;
}

KTBuffers* CArcMarker_X::MouseUpSelf(KCEventData* event) {
    if (!ShouldCursorFollowValue(*event)) return nullptr;
    m_CursorPosOnRelease = event->GetMouseLocation();
    if (IsPointInsideSelf(m_CursorPosOnRelease, event)) return nullptr;
    // Two mark angles to its own side, one more than the hit test leaves out, so that the cursor
    // comes to rest where this marker can be grabbed again.
    const KCPoint2D<double> beside = GetPlace(int(GetMarkDegree() + 0.5 - 2 * GetMarkAngle() * m_Side));
    m_CursorPosOnRelease = {short(m_GeneralRect1.left + std::floor(beside.x + 0.5)),
                            short(m_GeneralRect1.bottom + std::floor(0.5 - beside.y))};
    return nullptr;
}
