/*
 * Draws a level as lit pictures over one unlit picture, showing of each section only the part
 * between its lower border and the level. Parameter updates merely store the level, the borders,
 * the picture set and the place of the mark, and the next drawing reads them. The section count
 * from the description decides how many borders there are, so FinishCreateSelf has to follow the
 * reading and come before border values can be kept. Drawing also gives the level's text its clip
 * colour, and a click takes it back.
 */
#include "GUI/Graphs/MultipartVuMeter.h"

#include "GUI/ControlBase/StaticText.h"
#include "GUI/Graphs/VuMeter.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>

CMultipartVuMeter::CMultipartVuMeter(CStandardGUI_X* gui) : KCGUIControl(gui), m_Marker(ResourceContainer()) {
    m_Direction = eDirectionVertical;
}

KCBaseControl* CMultipartVuMeter::Clone() const { return new CMultipartVuMeter(*this); }

// The first registration is the level whatever its flags are. For the others the flags are checked
// before the position, so a "User1" or "User2" parameter takes up an index without setting a
// border. Index 1 is the border between sections 1 and 2.
void CMultipartVuMeter::UpdatePointerSelf(size_t index) {
    const auto& registrations = GetParamRegDataVec();
    if (index >= registrations.size()) return;
    const KCParamRegistrationData& registration = registrations[index];
    const double value = registration.GetValue();
    if (index == 0) {
        m_Level = CVuMeter_X::CalculateVUValueByParamValue(value);
    } else if (registration.GetRegisterFlag(eRegisterUser1)) {
        m_ImageSet = size_t(value);
    } else if (registration.GetRegisterFlag(eRegisterUser2)) {
        // The mark keeps 2.5 percent away from either end, and a value below 1 hides it. It is
        // measured along the width in both directions: 500 in a width of 200 pixels gives 100.
        const double place = std::trunc(std::clamp(value, 25.0, 975.0));
        m_MarkerPosition = value < 1 ? short(0) : short(GetDrawableRect().Width() / 1000.0 * place);
    } else if (index < m_Boundaries.size()) {
        m_Boundaries[index] = CVuMeter_X::CalculateVUValueByParamValue(value);
    }
}

// ---- Drawing ----

KCStaticText* CMultipartVuMeter::GetLevelText() const {
    return GetParamRegDataVec().empty() ? nullptr : GetParamRegDataVec().front().GetValueWin();
}

KCBaseImage* CMultipartVuMeter::GetPicture(size_t section) const {
    // A set is the unlit picture plus one for each section. With 3 sections, section 2 of set 1 is
    // picture 1 * 4 + 2 = 6.
    return m_BackgroundImages.GetImagePtr(m_ImageSet * (m_NumSections + size_t(1)) + section, 0);
}

int CMultipartVuMeter::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    if (KCBaseImage* unlit = GetPicture(0)) writer.DrawPNG(unlit->GetResID(), {});
    // Until FinishCreateSelf has run there are no borders, and no section is drawn.
    for (size_t section = 1; section < m_Boundaries.size(); ++section)
        GetDrawInstructionsColorSegment(writer, static_cast<unsigned short>(section), m_Level);
    if (m_Marker.IsImageLoadable() && m_MarkerPosition > 0) {
        // The position is the middle of the mark: at 100, a picture 20 pixels wide begins at 90.
        const int left = m_MarkerPosition - int(m_Marker.GetDefaultWidth()) / 2;
        writer.DrawPNGAtPosition(m_Marker.GetResID(), {short(left), 0}, {});
    }
    KCStaticText* text = GetLevelText();
    // The last border but one is where the last section begins; it exists because a filled list
    // has at least two entries. Drawing never restores the normal colour, so the text still shows
    // that the level was up there after it has dropped.
    if (text && !m_Boundaries.empty() && m_Level > m_Boundaries.end()[-2]) text->SetTextColor(m_ClipColor);
    return GetDrawInstructionsParamsData(writer);
}

void CMultipartVuMeter::GetDrawInstructionsColorSegment(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                        unsigned short section, double level) {
    const double low = m_Boundaries[section - 1u], high = std::min(m_Boundaries[section], level);
    KCBaseImage* lit = GetPicture(section);
    // When the level is below this section, `high` is less than `low` and nothing of it is lit.
    if (low > high || IsDisabled() || !lit) return;
    const short width = GetDrawableRect().Width(), height = GetDrawableRect().Height();
    KURect<short> clip(0, 0, height, width);
    if (m_Direction == eDirectionVertical) {
        // Levels count from the bottom but pixels from the top, so the higher level gives the top
        // edge. Borders 0.5 and 0.75 with a level of 0.625 and a height of 200 light the rows from
        // 75 to 100.
        clip.top = short((1 - high) * height);
        clip.bottom = short((1 - low) * height);
    } else {
        clip.left = short(width * low);
        clip.right = short(width * high);
    }
    writer.DrawPNGAtPositionClipped(lit->GetResID(), {0, 0}, clip, {});
}

// ---- The mouse ----

KTBuffers* CMultipartVuMeter::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                                            bool& hideCursor) {
    // This comes before the colour is restored, so a click beside the value leaves the text as it
    // is.
    if (m_IsResetByText && !GetValueRect().PointInRect(event->GetMouseDownLocation())) return nullptr;
    if (KCStaticText* text = GetLevelText()) text->SetTextColor(m_NormalColor);
    SetNeedToRedrawControl();
    if (!m_IsResetByText) return KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    if (GetParamRegDataVec().empty()) return nullptr;
    return GetParamRegDataVec().front().SetParamValue(1, eRegisterMouseDown, event->GetKeyModifiers());
}

// ---- Its description ----

void CMultipartVuMeter::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "MeterSections") XML::ReadFromXML_Int(child, m_NumSections);
        if (name == "Image" && child->GetAttribString("Type") == "Marker") m_Marker.ReadFromXML(child);
        if (name == "TextNormalColor") XML::ReadFromXML_KCRGBAColor(child, m_NormalColor);
        if (name == "TextClipColor") XML::ReadFromXML_KCRGBAColor(child, m_ClipColor);
        if (name == "ResetOnlyOnValueWin") m_IsResetByText = true;
    }
    // With no section at all, the list would have a single border and the lookup of the last
    // section's beginning would read in front of it.
    m_NumSections = std::max<unsigned short>(m_NumSections, 1);
}

XML::CXMLElement* CMultipartVuMeter::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    element->Add("MeterSections", m_NumSections, std::dec);
    if (m_Marker.IsImageLoadable()) m_Marker.WriteToXML(element->Add("Image"))->SetAttrib("Type", "Marker");
    if (m_IsResetByText) element->Add("ResetOnlyOnValueWin");
    const std::pair<const char*, const KCRGBAColor&> colors[] = {{"TextNormalColor", m_NormalColor},
                                                                 {"TextClipColor", m_ClipColor}};
    // Black is the default, so it is left out of the description.
    for (const auto& [name, color] : colors)
        if (color.red != 0 || color.green != 0 || color.blue != 0)
            XML::WriteToXML_KCRGBAColor(color, element->Add(name));
    return element;
}

void CMultipartVuMeter::FinishCreateSelf() {
    // The list needs its full size before ShowParams, since UpdatePointerSelf drops a border whose
    // index is outside it.
    m_Boundaries.resize(m_NumSections + size_t(1));
    m_Boundaries.front() = 0;
    m_Boundaries.back() = 1;
    ShowParams();
}
