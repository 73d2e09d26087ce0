/*
 * Shows one selected button out of a group and sets the parameter when a click or an arrow key
 * picks another. If the active list has divisions, hits, pictures and key steps go by them; if it
 * is empty, the same methods treat the control as a grid of rows and columns. Both ways of input
 * end in one method that sets the registered parameters and reads back what they accepted. Updates
 * from the parameter change the selected button and, through graph data, the active list.
 */
#include "GUI/Controls/RadioButton.h"

#include "GUI/ControlBase/RegistrationValues.h"
#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

#include <algorithm>

using namespace PluginViewManager;

namespace {

constexpr int kMaxCells = 1001; ///< in a row or column: no parameter has more states

/// What the arrow keys do: among divisions, from the one that is off, and in a grid.
constexpr struct {
    KEKeyCode key;
    ENeighbors neighbor;
    int stepFromOff, stepInGrid;
} kArrows[] = {{eKeyCodeUp, ePreviousVertical, 1, -1},
               {eKeyCodeDown, eNextVertical, -1, 1},
               {eKeyCodeLeft, ePreviousHorizontal, -1, -1},
               {eKeyCodeRight, eNextHorizontal, 1, 1}};

} // namespace

CRadioButton_X::CRadioButton_X(CStandardGUI_X* gui) : KCGUIControl(gui) { m_Direction = eDirectionToggle; }

KCBaseControl* CRadioButton_X::Clone() const { return new CRadioButton_X(*this); }

const CRadioButton_X::KTDivisions& CRadioButton_X::GetDivisions() const {
    // The static empty list lets this return a reference even if there are no lists, and its
    // emptiness is what sends the callers to the grid.
    static const KTDivisions none;
    return m_ActiveList < m_DivisionLists.size() ? m_DivisionLists[m_ActiveList] : none;
}

void CRadioButton_X::Move(int x, int y) {
    // Done before the base class moves, so that the draw area is given the control's rectangle as
    // it was.
    m_ButtonsDrawArea.Move(GetDrawableRect(), x, y);
    KCGUIControl::Move(x, y);
}

void CRadioButton_X::UpdatePointerSelf(size_t index) {
    const auto& registrations = GetParamRegDataVec();
    if (index >= registrations.size()) return;
    const KCParamRegistrationData& registration = registrations[index];
    // Other registrations leave the selection alone but may still choose the list below. A
    // missing, negative or too large number keeps the present list.
    if (registration.GetRegisterFlag(eRegisterRadioButton)) m_Selected = int(registration.GetValue());
    const auto list = m_DontUseGraphData ? std::nullopt : GetGraphNumber<int16_t>(registration);
    if (list && *list >= 0 && size_t(*list) < m_DivisionLists.size()) m_ActiveList = size_t(*list);
}

// ---- Drawing ----

KURect<short> CRadioButton_X::GetCell() const {
    const KURect<short> area = m_ButtonsDrawArea.Get(GetDrawableRect());
    // The sizes stay fractional until the end, and the extra 1 makes up for cutting off. In a
    // height of 100 with 3 rows, the last row starts at int(66.7) = 66 and ends at int(66 + 33.3 +
    // 1) = 100; without the 1 it would end at 99.
    const double height = double(area.Height()) / m_Rows, width = double(area.Width()) / m_Columns;
    const int top = int(m_Selected / m_Columns * height) + area.top;
    const int left = int(m_Selected % m_Columns * width) + area.left;
    return {short(top), short(left), short(int(top + height + 1)), short(int(left + width + 1))};
}

int CRadioButton_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const KTDivisions& divisions = GetDivisions();
    if (divisions.empty()) {
        writer.DrawPNG(m_BackgroundImages.GetCurrentImageResID(), {});
        if (m_Selected < m_Rows * m_Columns)
            writer.DrawPNGAtPositionClipped(m_ForegroundImages.GetCurrentImageResID(), {0, 0}, GetCell(), {});
    } else if (size_t(m_Selected) < divisions.size()) {
        // GetImage isn't const, so the list is reached here without the const reference. A
        // selection outside the list draws no picture.
        writer.DrawPNG(m_DivisionLists[m_ActiveList][size_t(m_Selected)].GetImage().GetResID(), {});
    }
    GetDrawInstructionsParamsData(writer);
    return GetDrawInstructionsSelectionBitmap(writer);
}

// ---- Clicks and keys ----

KTBuffers* CRadioButton_X::Select(int button, const bool* modifiers) {
    KTBuffers* chain = nullptr;
    // Set before the loop, so that the click shows even if no registration is for a radio button.
    m_Selected = button;
    for (KCParamRegistrationData& registration : GetParamRegDataVec()) {
        if (!registration.GetRegisterFlag(eRegisterRadioButton)) continue;
        // A button that the parameter has no state for isn't sent. With 4 states, button 5 leaves
        // the value as it is, and the line below takes the selection back to it.
        if (button >= 0 && button < registration.GetNumStates())
            chain = GetGUI()->ChainBuffers(
                chain, registration.SetParamValue(button, eRegisterRadioButton, modifiers));
        m_Selected = int(registration.GetValue()); // it may have refused
    }
    SetNeedToRedrawControl();
    return chain;
}

int CRadioButton_X::GetButtonAt(KCPoint2D<short> point) const {
    const KTDivisions& divisions = GetDivisions();
    if (!divisions.empty()) {
        const auto hit = std::ranges::find_if(divisions, [point](const RadioButtonDivision& division) {
            return division.GetRect().PointInRect(point);
        });
        // A click between the divisions returns the present selection, so it changes nothing.
        if (hit == divisions.end()) return m_Selected;
        return m_OffID != -1 && hit->GetID() == m_Selected ? m_OffID : hit->GetID();
    }
    const auto getCell = [](int distance, int size, int count) {
        // Multiplying first keeps the integer division exact enough: 50 of 90 pixels with 3 cells
        // is 150 / 90 = 1. The clamp takes points beyond the edges to the outer cells, and a size
        // of 0 gives cell 0.
        return size > 0 ? std::clamp(distance * count / size, 0, count - 1) : 0;
    };
    const KURect<short>& rect = GetDrawableRect();
    // Buttons count row by row, as GetCell takes them apart: row 1, column 2 of 4 columns is
    // button 6.
    return getCell(point.y, rect.Height(), m_Rows) * m_Columns + getCell(point.x, rect.Width(), m_Columns);
}

KTBuffers* CRadioButton_X::MouseDownSelf(KCEventData* event, KURect<double>*, bool&) {
    const bool* keys = event->GetKeyModifiers();
    // With these modifiers or the right button the press selects nothing here.
    if (keys[eModifierAlt] || keys[eModifierCtrl] || keys[eModifierWin] ||
        event->GetMouseButtonPressed()[eMouseButtonRight])
        return nullptr;
    return Select(GetButtonAt(event->GetMouseLocation() - GetDrawableRect().TopLeft()), keys);
}

KTBuffers* CRadioButton_X::TouchDown(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    return PressByTouch(event, limits, hideCursor);
}

int CRadioButton_X::GetButtonByKey(KCEventData* event) const {
    const auto arrow = std::ranges::find(kArrows, event->GetKeyCode(), [](const auto& a) { return a.key; });
    // The present selection means "no change" to KeySelf, so a key that is no arrow ends there
    // too.
    if (arrow == std::end(kArrows)) return m_Selected;
    const KTDivisions& divisions = GetDivisions();
    // Wraps around at both ends. The added count keeps the remainder from going negative: from 0
    // by -1 among 4 is (0 - 1 + 4) % 4 = 3.
    const auto step = [this](int distance, int count) { return (m_Selected + distance + count) % count; };
    // An empty list always comes this way, since its size is 0. The next line may therefore index
    // the divisions.
    if (size_t(m_Selected) >= divisions.size()) return step(arrow->stepInGrid, m_Rows * m_Columns);
    const RadioButtonDivision& selected = divisions[size_t(m_Selected)];
    if (selected.IsOff()) return step(arrow->stepFromOff, int(divisions.size()));
    const int neighbor = selected.GetNeighbor(arrow->neighbor);
    // Where there is no neighbour, the arrow leads to the off division, and without one the
    // selection stays.
    return neighbor != -1 ? neighbor : m_OffID != -1 ? m_OffID : m_Selected;
}

KTBuffers* CRadioButton_X::KeySelf(KCEventData* event, bool&) {
    const int button = GetButtonByKey(event);
    if (button == m_Selected) return nullptr;
    // Touch and Release enclose the change, and a key that changes nothing calls neither.
    Touch();
    KTBuffers* chain = Select(button, event->GetKeyModifiers());
    Release();
    return chain;
}

// ---- Its description ----

void CRadioButton_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    // Lists are appended while reading, so a second reading would add to the old ones without
    // this.
    m_DivisionLists.clear();
    m_ActiveList = 0;
    m_OffID = -1;
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "DontUseGraphData") {
            m_DontUseGraphData = true;
        } else if (name == "NumVertDivisions") {
            XML::ReadFromXML_Int(child, m_Rows);
        } else if (name == "NumHorizDivisions") {
            XML::ReadFromXML_Int(child, m_Columns);
        } else if (name == "ButtonsDrawArea") {
            KURect<short> area;
            XML::ReadFromXML_KURect(child, area);
            m_ButtonsDrawArea.Set(area);
        } else if (name == "DivisionList") {
            ReadDivisions(*child);
        } else {
            ReadFromXMLCustom(child);
        }
    }
}

void CRadioButton_X::ReadDivisions(const XML::CXMLElement& list) {
    KTDivisions& divisions = m_DivisionLists.emplace_back();
    bool hasOff = false;
    for (const XML::CXMLElement* child : list.m_SubElements) {
        RadioButtonDivision division(ResourceContainer());
        division.ReadFromXML(child);
        if (division.IsOff()) {
            // A list keeps its first off division and drops later ones. The number is shared by
            // the lists: the last list with an off division sets it.
            if (std::exchange(hasOff, true)) continue;
            m_OffID = division.GetID();
        }
        divisions.push_back(division);
    }
}

void CRadioButton_X::UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // Reading sets the area only if the description names one, so the old one must go first.
    m_ButtonsDrawArea.Set({});
    ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CRadioButton_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    // The counts describe the grid, so they are written only when there are no lists. The element
    // name below matters, because a division learns from it whether it is off.
    if (m_DivisionLists.empty()) {
        element->Add("NumVertDivisions", m_Rows, std::dec);
        element->Add("NumHorizDivisions", m_Columns, std::dec);
    }
    for (const KTDivisions& divisions : m_DivisionLists) {
        XML::CXMLElement* list = element->Add("DivisionList");
        for (const RadioButtonDivision& division : divisions)
            division.WriteToXML(list->Add(division.IsOff() ? "OffDivision" : "Division"));
    }
    return element;
}

void CRadioButton_X::FinishCreateSelf() {
    // At least 1, because GetCell divides by both counts and GetButtonByKey takes a remainder by
    // their product. At the upper limit that product, 1,002,001, still fits an int.
    m_Rows = std::clamp(m_Rows, 1, kMaxCells);
    m_Columns = std::clamp(m_Columns, 1, kMaxCells);
    m_ButtonsDrawArea.Finish(GetDrawableRect());
    FindNeighbors();
    m_ActiveList = 0;
    ShowParams();
}

void CRadioButton_X::FindNeighbors() {
    for (KTDivisions& divisions : m_DivisionLists) {
        for (RadioButtonDivision& division : divisions) {
            // Checked once before the inner loop: a division with even one neighbour from the
            // description keeps just those. Off divisions neither get neighbours nor become one.
            if (division.IsOff() || division.HasNeighbors()) continue;
            for (const RadioButtonDivision& other : divisions) {
                if (&other == &division || other.IsOff()) continue;
                division.CheckAndUpdateAboveNeighbor(other);
                division.CheckAndUpdateDownNeighbor(other);
                division.CheckAndUpdateRightNeighbor(other);
                division.CheckAndUpdateLeftNeighbor(other);
            }
        }
    }
}
