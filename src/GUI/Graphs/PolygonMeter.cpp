/*
 * Draws a level as solid rectangles, either in up to three zone colours or, in clip mode, in a
 * single one. FinishCreateSelf turns the two colour limits into zone rectangles once, from the
 * size and direction the control has then, so both must be settled before it. After that an update
 * only stores the level, and drawing cuts each zone to the part that the level fills. Clip mode
 * doesn't use the zones, so it shows a bar even when there are none.
 */
#include "GUI/Graphs/PolygonMeter.h"

#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>

using kvGS::KCGraphicStreamBinaryWriter;

namespace {

constexpr KCRGBAColor kBlack(0, 0, 0, 255);
// The position of a name is the index of its zone, for reading as well as for writing.
constexpr const char* kZoneColors[] = {"MeterColor1", "MeterColor2", "MeterColor3"};

// Adding a half before the cut rounds to the nearest pixel only for values that aren't negative.
short Round(double value) { return short(value + 0.5); }
// A comparison with NaN is false, so NaN ends up as 0 like a negative state.
double ClampState(double state) { return state > 0 ? std::min(state, kMaxState) : 0; } // nor a NaN

/// What the level fills of a meter with this height and width.
KURect<short> GetFilled(short height, short width, EControlDirection direction, double level) {
    // A vertical bar keeps its bottom edge and moves its top: level 0.25 of a height of 200 fills
    // the rows from 150 to 200.
    return direction == eDirectionVertical ? KURect<short>(Round((1 - level) * height), 0, height, width)
                                           : KURect<short>(0, 0, height, Round(width * level));
}

} // namespace

KCPolygonMeter::KCPolygonMeter(CStandardGUI_X* gui) : KCGUIControl(gui) {
    m_Direction = eDirectionVertical;
    m_ZoneColors.fill(kBlack);
}

KCBaseControl* KCPolygonMeter::Clone() const { return new KCPolygonMeter(*this); }

double KCPolygonMeter::CalculateVUValueByParamValue(double state) { return ClampState(state) * 0.001; }

void KCPolygonMeter::SetMeterClipMode(bool on) {
    // The exchange stores the new mode and yields the old one, so setting the same mode again
    // causes no redraw.
    if (std::exchange(m_IsClipping, on) != on) SetNeedToRedrawControl();
}

void KCPolygonMeter::UpdatePointerSelf(size_t) {
    const auto& registrations = GetParamRegDataVec();
    // The index is ignored: whichever registration changed, the level is read anew from the first.
    m_Level = registrations.empty() ? 0 : CalculateVUValueByParamValue(registrations.front().GetValue());
}

KTBuffers* KCPolygonMeter::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                                         bool& hideCursor) {
    KTBuffers* chain = KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    // The base class handles the click first, and its buffers are chained with those of the step,
    // so neither result is lost.
    return GetGUI()->ChainBuffers(chain, StepOnMouseDown(event));
}

// ---- Drawing ----

int KCPolygonMeter::GetDrawInstructions(KCGraphicStreamBinaryWriter& writer) {
    const KURect<short> meter(0, 0, GetDrawableRect().Height(), GetDrawableRect().Width());
    // The background goes first because the bar is painted over it. At level 0 it is all that
    // shows of the meter.
    if (m_BackgroundColor) writer.DrawSolidRect(*m_BackgroundColor, meter);
    if (m_Level != 0 && m_IsClipping)
        GetDrawVUMeterInstructions(writer, meter, m_ClipColor, m_Direction, m_Level);
    else if (m_Level != 0)
        GetDrawVUMeterInstructions(writer, m_Zones.data(), m_ZoneColors.data(), m_Direction, m_Level);
    GetDrawInstructionsParamsData(writer);
    return 0;
}

int KCPolygonMeter::GetDrawVUMeterInstructions(KCGraphicStreamBinaryWriter& writer,
                                               const KURect<short>* zones, const KCRGBAColor* colors,
                                               EControlDirection direction, double level) {
    // The whole size is taken from the zones themselves. In a vertical bar the first zone is the
    // lowest and ends at the full height; in a horizontal one each zone has the full height. The
    // third zone reaches the right edge in both.
    const short height = direction == eDirectionVertical ? zones[0].bottom : zones[2].bottom;
    const KURect<short> filled = GetFilled(height, zones[2].right, direction, level);
    for (size_t i = 0; i < 3; ++i) {
        KURect<short> part;
        // With vertical zones at 80 to 200, 40 to 80 and 0 to 40, a level of 0.75 fills from row
        // 50 down. The first zone is drawn whole, the second from 50 to 80, and the third not at
        // all.
        if (zones[i].GetIntersection(filled, part) && !part.IsEmpty()) writer.DrawSolidRect(colors[i], part);
    }
    return 0;
}

int KCPolygonMeter::GetDrawVUMeterInstructions(KCGraphicStreamBinaryWriter& writer, KURect<short> rect,
                                               KCRGBAColor color, EControlDirection direction, double level) {
    writer.DrawSolidRect(color, GetFilled(rect.bottom, rect.right, direction, level));
    return 0;
}

// ---- Its description ----

void KCPolygonMeter::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto zone =
            std::ranges::find_if(kZoneColors, [&](const char* name) { return child->m_Name == name; });
        if (zone != std::end(kZoneColors)) {
            XML::ReadFromXML_KCRGBAColor(child, m_ZoneColors[size_t(zone - kZoneColors)]);
        } else if (child->m_Name == "MeterClipColor") {
            XML::ReadFromXML_KCRGBAColor(child, m_ClipColor);
        } else if (child->m_Name == "BackgroundColor") {
            // The element alone is enough to switch the background on; black is what the reader
            // starts from.
            XML::ReadFromXML_KCRGBAColor(child, m_BackgroundColor.emplace(kBlack));
        } else if (child->m_Name == "ColorSwitchValues") {
            // Limits of an earlier element are dropped, and those after the second are cut off
            // because three zones have only two borders.
            m_ColorSwitchValues.clear();
            XML::ReadFromXML_Float_Vector(child, m_ColorSwitchValues);
            if (m_ColorSwitchValues.size() > 2) m_ColorSwitchValues.resize(2);
        }
    }
}

XML::CXMLElement* KCPolygonMeter::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    for (size_t i = 0; i < m_ZoneColors.size(); ++i)
        XML::WriteToXML_KCRGBAColor(m_ZoneColors[i], element->Add(kZoneColors[i]));
    XML::WriteToXML_KCRGBAColor(m_ClipColor, element->Add("MeterClipColor"));
    if (m_BackgroundColor) XML::WriteToXML_KCRGBAColor(*m_BackgroundColor, element->Add("BackgroundColor"));
    // A single limit is written back too, although MakeZones needs two before it makes zones.
    if (!m_ColorSwitchValues.empty())
        XML::WriteToXML_Float_Vector(m_ColorSwitchValues, element->Add("ColorSwitchValues"));
    return element;
}

void KCPolygonMeter::FinishCreateSelf() {
    MakeZones();
    ShowParams();
}

void KCPolygonMeter::MakeZones() {
    m_Zones = {};
    const auto& registrations = GetParamRegDataVec();
    // Without a parameter the limits can't be converted, as they are real-world values and only
    // the registration knows the matching states.
    if (registrations.empty() || !registrations.front().GetParam() || m_ColorSwitchValues.size() < 2) return;
    const short height = GetDrawableRect().Height(), width = GetDrawableRect().Width();
    const auto getLimit = [&](double value) { // from the beginning of the bar, in pixels
        const double part = ClampState(registrations.front().RealWorldToState(value)) / kMaxState;
        // For a vertical bar the result is a row counted from the top. A limit at 60 percent of
        // the states in a height of 200 gives 80, and one at 80 percent gives 40.
        return m_Direction == eDirectionVertical ? Round(height * (1 - part)) : Round(width * part);
    };
    // The first limit has to be the lower one, because the middle zone spans from the first to the
    // second.
    const short first = getLimit(m_ColorSwitchValues[0]), second = getLimit(m_ColorSwitchValues[1]);
    if (m_Direction == eDirectionVertical)
        m_Zones = {{{first, 0, height, width}, {second, 0, first, width}, {0, 0, second, width}}};
    else
        m_Zones = {{{0, 0, height, first}, {0, first, height, second}, {0, second, height, width}}};
}
