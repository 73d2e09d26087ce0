/*
 * Collects clicked controls in a list and writes them to XML in pages of fixed length. A place in
 * the list alone decides page and position, so an empty place is an entry too. The menu gesture
 * leads to the output, any other press to the list or to hiding the label.
 */
#include "GUI/Editor/PageTableMaker.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Editor/EditModes.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/Menu.h"
#include "XML/TreeBuilder.h"

void KCGUIEditorPageTableMaker::DoMouseDown(PluginViewManager::KCEventData* event) {
    if (!IsEditMenuGesture(event)) {
        m_IsLabelVisible = !event->GetMouseButtonPressed()[PluginViewManager::eMouseButtonRight];
        if (m_IsLabelVisible) AddControl(FindControl(event));
        return;
    }
    enum { eExit = 0, eOutput = 1000 };
    KCEditorMenu menu;
    menu.Add("PageTableMaker:", eExit, PluginViewManager::eItemDisabled);
    menu.Add("Output Page Table to XML", eOutput);
    menu.AddSeparator();
    menu.Add("Exit", eExit);
    const int action = Show(menu, event);
    // A cancelled dialog or a failed write leaves the editor running with its list, so that the
    // output can be tried again.
    if (action != -1 && (action != eOutput || OutputToXML())) Exit();
}

void KCGUIEditorPageTableMaker::AddControl(KCGUIControl* control) {
    if (m_Clicked.Has(control)) return PlaceTextBox(control, "Control is already in Page Table");
    const int index = int(m_Clicked.Get().size());
    m_Clicked.Add(control, control ? KCFixedString<31>(control->GetName()).c_str() : " ");
    // Counted from the size before the addition: with 8 per page, index 10 is group 2, control 3.
    PlaceTextBox(control, (KCFixedString<63>("Group number ")
                           << index / m_PerPage + 1 << "  |  Control number " << index % m_PerPage + 1)
                              .c_str());
}

void KCGUIEditorPageTableMaker::PlaceTextBox(KCGUIControl* control, const char* text) {
    m_Clicked.PlaceLabel(control, text, {230, 20}, {250, 30});
}

bool KCGUIEditorPageTableMaker::OutputToXML() const {
    XML::CXMLElement root("PageTable_List");
    XML::CXMLElement* page = nullptr;
    int index = 0;
    // Names are used, not pointers, so a control deleted since its click keeps its place. Index 0
    // opens the first page, hence `page` is set before its first use.
    for (const KCClickedControls::KSEntry& entry : m_Clicked.Get()) {
        if (index % m_PerPage == 0) {
            page = root.Add("Page");
            page->SetAttrib("num", index / m_PerPage + 1);
        }
        page->Add("ID", entry.name.c_str());
        ++index;
    }
    const KCFixedString<63> name = KCFixedString<63>("")
                                   << m_Algorithm->GetAlgSubType() << " OutputPageTable.xml";
    FM::KCStPath path;
    return m_Owner->GetFileFromUser(path, name) == eNoErr &&
           XML::CXMLTreeBuilder(root).WriteToDataFork(path) == eNoErr;
}
