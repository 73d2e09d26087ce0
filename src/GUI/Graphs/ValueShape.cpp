/*
 * Keeps the colour lists, the values and the pair logic that value-showing controls share. A
 * derived class passes its elements to ReadColor and then calls FinishColors, after which GetColor
 * finds an entry in every list. The other helpers read the current values of the registrations.
 */
#include "GUI/Graphs/ValueShape.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "PluginView/EventData.h"
#include "PluginView/Keys.h"
#include "XML/Values.h"

#include <algorithm>

using PluginViewManager::KCEventData;

KTBuffers* KCValueShape::MouseOverSelf(KCEventData*, bool over, bool*) {
    SetMouseOver(over);
    return nullptr;
}

// ---- Its colours ----

bool KCValueShape::ReadColor(const XML::CXMLElement& element, KTColorNames names) {
    // The names must be in the order of KEColors, since the position found is the list. Repeating
    // an element adds another colour to choose from.
    const auto name = std::ranges::find(names, element.m_Name);
    if (name == names.end()) return false;
    XML::ReadFromXML_KCRGBAColor(&element, m_Colors[size_t(name - names.begin())].emplace_back());
    return true;
}

void KCValueShape::FinishColors() {
    constexpr struct {
        KEColors list, highlight;
        KCRGBAColor color;
    } kDefaults[] = {{eColor, eHighlight, {0, 100, 200, 255}},
                     {eSwapped, eSwappedHighlight, {200, 100, 0, 255}},
                     {eMark, eMarkHighlight, {255, 255, 255, 255}}};
    for (const auto& [list, highlight, color] : kDefaults) {
        std::vector<KCRGBAColor>&plain = m_Colors[list], &highlights = m_Colors[highlight];
        if (plain.empty()) plain.push_back(color);
        // With three plain colours and one highlight, the second and third highlights are copied,
        // so one index suits both lists.
        for (size_t i = highlights.size(); i < plain.size(); ++i) highlights.push_back(plain[i]);
    }
}

const KCRGBAColor& KCValueShape::GetColor(size_t list) const {
    const KCParamRegistrationData* chooser = FindRegistration(GetParamRegDataVec(), eRegisterUser2);
    const size_t index = chooser ? size_t(chooser->GetValue()) : 0;
    const std::vector<KCRGBAColor>& colors = m_Colors[list];
    // It is static because a reference to it is returned.
    static constexpr KCRGBAColor kTransparent;
    // An index past the end gets the last colour: 5 in a list of three becomes 2.
    return colors.empty() ? kTransparent : colors[std::min(index, colors.size() - 1)];
}

// ---- Its values ----

size_t KCValueShape::GetGraphValues(std::array<double, 2>& values) const {
    // Entries of `values` from the returned count on are left untouched.
    size_t count = 0;
    for (const KCParamRegistrationData& registration : GetParamRegDataVec())
        if (registration.GetRegisterFlag(eRegisterGraph) && count < values.size())
            values[count++] = registration.GetValue();
    return count;
}

void KCValueShape::UpdateSide() {
    const auto& registrations = GetParamRegDataVec();
    if (registrations.size() < 2) return;
    const double own = registrations[0].GetValue(), other = registrations[1].GetValue();
    // Equal values keep the side they had: a marker at 300 with its partner at 700 has side 1, and
    // still has it after moving up to 700. Only a pair that starts out equal needs the "User1"
    // flag to decide.
    if (own != other)
        m_Side = own < other ? 1 : -1;
    else if (m_Side == 0)
        m_Side = registrations[0].GetRegisterFlag(eRegisterUser1) ? 1 : -1;
}

bool KCValueShape::ShouldCursorFollowValue(const KCEventData& event) {
    if (event.GetMouseClickCount() == PluginViewManager::eClickDouble) return false;
    return !event.GetKeyModifiers()[eModifierAlt] || !GetValueRect().PointInRect(event.GetMouseLocation());
}
