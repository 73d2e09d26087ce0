/*
 * Lists controls in the order of their clicks and writes that order to XML as a horizontal or
 * vertical tab map. A press first adds the control under it, then may open the menu. After an
 * output the editor goes on, with an empty list if the file was written, ready for the other
 * direction.
 */
#include "GUI/Editor/TabMapMaker.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Editor/EditModes.h"
#include "PluginView/Menus/Menu.h"
#include "XML/TreeBuilder.h"

void KCGUIEditorTabMapMaker::DoMouseDown(PluginViewManager::KCEventData* event) {
    // Comes before the test for the gesture, so the press that opens the menu also adds its
    // control.
    if (KCGUIControl* control = FindControl(event)) AddControl(control);
    if (!IsEditMenuGesture(event)) return;
    enum { eExit = 0, eHorizontal = 1000, eVertical = 2000 };
    KCEditorMenu menu;
    menu.Add("TabMaker:", eExit, PluginViewManager::eItemDisabled);
    menu.Add("Output Horizontal Tab Map to XML", eHorizontal);
    menu.Add("Output Vertical Tab Map to XML", eVertical);
    menu.AddSeparator();
    menu.Add("Exit", eExit);
    switch (Show(menu, event)) {
    case -1: break;
    case eHorizontal: OutputToXML("TabHORIZ"); break;
    case eVertical: OutputToXML("TabVERT"); break;
    default: Exit(); break;
    }
}

void KCGUIEditorTabMapMaker::AddControl(KCGUIControl* control) {
    if (m_Clicked.Has(control)) return;
    // Taken before the addition, so the first control is labelled 0.
    const KCFixedString<15> number(int(m_Clicked.Get().size()));
    m_Clicked.Add(control, control->GetName().c_str());
    m_Clicked.PlaceLabel(control, number.c_str(), {22, 15}, {70, 25});
}

void KCGUIEditorTabMapMaker::OutputToXML(const char* direction) {
    XML::CXMLElement root("TabOrder_List");
    XML::CXMLElement* order = root.Add(direction);
    for (const KCClickedControls::KSEntry& entry : m_Clicked.Get())
        order->Add("Control")->SetAttrib("Name", entry.name.c_str());
    const KCFixedString<63> name = KCFixedString<63>("") << m_Algorithm->GetAlgSubType() << " OutputTab.xml";
    FM::KCStPath path;
    // Clears after a successful write only; cancelling the dialog skips the write and keeps the
    // clicks.
    if (m_Owner->GetFileFromUser(path, name) == eNoErr &&
        XML::CXMLTreeBuilder(root).WriteToDataFork(path) == eNoErr)
        m_Clicked.Clear();
}
