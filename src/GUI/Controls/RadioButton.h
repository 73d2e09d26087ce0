#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/InnerRect.h"
#include "GUI/Controls/RadioButtonDivision.h"

/// "RadioButton": a group of buttons, one for each state of its parameter. They are the cells of a grid over
/// one picture, or divisions with a place and a picture each. Of several lists of divisions, the parameter's
/// graph data may choose one.
class KELVO_API CRadioButton_X : public KCGUIControl {
public:
    explicit CRadioButton_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    void Move(int x, int y) override;
    void UpdatePointerSelf(size_t registration) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    KTBuffers* TouchDown(PluginViewManager::KCEventData* event, KURect<double>* limits,
                         bool& hideCursor) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    /// Arrow keys go to the neighbours.
    KTBuffers* KeySelf(PluginViewManager::KCEventData* event, bool& handled) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    /// For the divisions that the description gave none.
    void FindNeighbors();

private:
    using KTDivisions = std::vector<RadioButtonDivision>;

    void ReadDivisions(const XML::CXMLElement& list);
    /// Empty: the buttons are a grid.
    const KTDivisions& GetDivisions() const;
    /// What a click there selects, from the corner of the control.
    int GetButtonAt(KCPoint2D<short> point) const;
    int GetButtonByKey(PluginViewManager::KCEventData* event) const;
    /// Sets the parameters, and shows what came of it.
    KTBuffers* Select(int button, const bool* modifiers);
    /// Of the selected button in the grid.
    KURect<short> GetCell() const;

    int m_Rows = 1, m_Columns = 1;
    KCInnerRect m_ButtonsDrawArea; ///< of the grid
    std::vector<KTDivisions> m_DivisionLists;
    size_t m_ActiveList = 0;
    int m_OffID = -1; ///< -1: one is always selected
    int m_Selected = 0;
    bool m_DontUseGraphData = false;
};
