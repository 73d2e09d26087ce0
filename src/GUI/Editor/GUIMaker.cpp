#include "GUI/Editor/GUIMaker.h"

#include "Components/ComponentFilter.h"
#include "Core/Convert.h"
#include "Core/Logger.h"
#include "Files/Dialogs.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/ControlWalk.h"
#include "GUI/Frame/SkinsData.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "PluginView/Menus/Menu.h"
#include "PluginView/PluginView.h"
#include "Resources/ResourceManager.h"
#include "Resources/XMLResources.h"
#include "XML/Element.h"

#include <algorithm>
#include <memory>

using namespace PluginViewManager;
using XML::CXMLElement;

namespace {

enum KEAction {
    eExitAction = 0,
    eRepositionAction = 1,
    eResizeAction = 2,
    eForeground = 3,
    eBackground = 4,
    eFirstState = 5, ///< of five
    eDelete = 10,
    eActionsPerControl = 100, ///< the control's number stands above them
};

struct KSState {
    const char* name;
    bool resizes; ///< the control gets the size of a new picture
};
constexpr KSState kStates[] = {
    {"Idle", true}, {"Auto", false}, {"Selected", true}, {"Active", true}, {"Disabled", true}};

KCBaseImage* GetImage(KCGUIControl& control, int kind) {
    if (kind == eForeground) return control.GetForegroundBitmapVector().GetCurrentImage();
    if (kind == eBackground) return control.GetBackgroundBitmapVector().GetCurrentImage();
    return control.GetSelectionBitmapVector().GetImagePtr(size_t(kind - eFirstState), 0);
}

void AddLine(KCEditorMenu& menu, const char* title, int value, int action = eExitAction) {
    menu.Add((KCFixedString<63>(title) << "\t= " << value).c_str(), action);
}

void AddControl(KCEditorMenu& menu, KCGUIControl& control, int first) {
    KCEditorMenu images(3000), items(2000);
    for (const auto& [title, kind] : {std::pair("bmpBKG", eBackground), {"bmpFG", eForeground}}) {
        if (KCBaseImage* image = GetImage(control, kind))
            AddLine(images, title, image->GetResID(), first + kind);
        else
            images.Add((KCFixedString<63>(title) << "\t= No image").c_str(), first + kind);
    }
    images.Add("Bmp Selection:", eExitAction, eItemDisabled);
    for (size_t i = 0; i < std::size(kStates); ++i)
        if (KCBaseImage* image = GetImage(control, int(eFirstState + i)))
            AddLine(images, kStates[i].name, image->GetResID(), first + int(eFirstState + i));

    const KURect<short>& rect = control.GetDrawableRect();
    items.Add("Reposition", first + eRepositionAction);
    items.Add("Resize", first + eResizeAction);
    AddLine(items, "Position X", rect.left);
    AddLine(items, "Position Y", rect.top);
    AddLine(items, "Width", rect.Width());
    AddLine(items, "Height", rect.Height());
    items.AddSeparator();
    items.Add("Images", images);
    items.Add((KCFixedString<127>("Delete \"") << control.GetName() << "\"").c_str(), first + eDelete);
    menu.Add(control.GetName().c_str(), items);
}

/// The control's own entry, as this component sees the description.
CXMLElement* FindEntry(const KelvoComponentInfo& component, CXMLElement& root, const char* name,
                       CXMLElement*& list) {
    for (CXMLElement* child : root.m_SubElements) {
        if (!(child->m_Name == "Control_List") || !IsForComponent(component, *child)) continue;
        for (CXMLElement* entry : child->m_SubElements) {
            if (!(entry->m_Name == "cCONTROLLER") || !(entry->GetAttribString("Name") == name) ||
                !IsForComponent(component, *entry))
                continue;
            list = child;
            return entry;
        }
    }
    return nullptr;
}

void Delete(CXMLElement& parent, CXMLElement* child) {
    std::erase(parent.m_SubElements, child);
    delete child;
}

bool HasEntry(const CXMLElement& parent, const char* name) {
    return std::ranges::any_of(parent.m_SubElements, [&](const CXMLElement* child) {
        return (child->m_Name == "cCONTROLLER" && child->GetAttribString("Name") == name) ||
               HasEntry(*child, name);
    });
}

/// From the orders of the Tab key.
void DeleteFromOrders(CXMLElement& root, const char* name) {
    for (CXMLElement* list : root.m_SubElements) {
        if (!(list->m_Name == "TabOrder_List")) continue;
        for (CXMLElement* order : list->m_SubElements)
            for (CXMLElement* control : std::vector(order->m_SubElements))
                if (control->GetAttribString("Name") == name) Delete(*order, control);
    }
}

CXMLElement& GetOrAdd(CXMLElement& parent, const char* name) {
    CXMLElement* child = parent.SubElement(name);
    return child ? *child : *parent.push_sub_element(new CXMLElement(name));
}

} // namespace

// ---- The mouse ----

void KCGUIEditorGUIMaker::DoMouseDown(KCEventData* event) {
    const KCPoint2D<short> location = event->GetMouseLocation();
    std::vector<CSelectable*> clicked;
    m_GUI->CreateClickedList(clicked, location, event);
    std::vector<KCGUIControl*> controls;
    m_Grabbed = nullptr;
    for (CSelectable* selectable : clicked) {
        auto* control = dynamic_cast<KCGUIControl*>(selectable);
        if (!control) continue;
        controls.push_back(control);
        if (control->IsHidden(true) || !control->IsPointInside(location, event)) continue;
        m_Grabbed = control;
        m_GrabOffset = location - control->GetBounds().TopLeft();
    }
    if (IsEditMenuGesture(event)) ShowMenu(controls, event);
}

void KCGUIEditorGUIMaker::DoMouseMove(KCEventData* event) {
    if (!m_Grabbed || (m_Mode != eReposition && m_Mode != eResize)) return;
    Remember(m_Grabbed);
    const KCPoint2D<short> location = event->GetMouseLocation();
    const KURect<short> bounds = m_Grabbed->GetBounds();
    if (m_Mode == eReposition)
        m_Grabbed->Move(location.x - m_GrabOffset.x, location.y - m_GrabOffset.y);
    else // what has no size can't be grabbed again
        m_Grabbed->Resize(std::max(1, location.x - bounds.left), std::max(1, location.y - bounds.top));
    m_GUI->SetNeedToRedrawGUI();
}

void KCGUIEditorGUIMaker::ForgetControl(const KCGUIControl* control) {
    if (m_Grabbed == control) m_Grabbed = nullptr;
    for (KSChange& change : m_Changes)
        if (change.control == control) change.control = nullptr;
}

// ---- Its menu ----

void KCGUIEditorGUIMaker::ShowMenu(const std::vector<KCGUIControl*>& controls, KCEventData* event) {
    KCEditorMenu menu(1000);
    int first = 0;
    for (KCGUIControl* control : controls) AddControl(menu, *control, first += eActionsPerControl);
    menu.Add("New Control (Not Implemented)");
    menu.AddSeparator();
    menu.Add("Exit");
    const KCControlWalk remaining(*m_GUI, controls); // while the menu is open they may go
    const int action = menu.Show(*m_GUI, event);
    if (action == -1) return;
    const size_t number = size_t(action / eActionsPerControl);
    if (number == 0) return Exit();
    for (KCGUIControl* control : remaining)
        if (control == controls[number - 1]) return Do(action % eActionsPerControl, control);
}

void KCGUIEditorGUIMaker::Do(int action, KCGUIControl* control) {
    if (action == eRepositionAction || action == eResizeAction) {
        m_Mode = KEMode(action);
    } else if (action == eDelete) {
        Remember(control);
        m_GUI->DeleteControl(control, true);
    } else {
        const KCControlWatch watch(*m_GUI, control);
        if (short id; ChooseImage(id) && watch.IsAlive())
            SetControlImage(control, id, action,
                            action >= eFirstState && kStates[action - eFirstState].resizes);
    }
}

bool KCGUIEditorGUIMaker::ChooseImage(short& id) {
    FM::KCDialogCreationOptions options;
    options.m_FileTypes = {{"PNG files", "png", "PNG ", CreatorCode}};
    options.m_Flags = FM::eDialogUseFileTypes;
    options.m_Title = "Open";
    options.m_Prompt = "Please Select Image To Open:";
    options.m_StartFolder = m_ImageFolder;
    GetNativeView(m_GUI->GetPluginView(), options.m_ParentWindow);
    FM::KCDialogReply reply;
    if (FM::SelectFileSystemObjectDialog(options, reply) != eNoErr || !reply.m_Chosen ||
        !reply.m_Path.IsExist() || !m_GUI->GetAlg())
        return false;
    m_ImageFolder = reply.m_Path.GetParent();
    const long number = KUAtol(reply.m_Path.GetBase().c_str());
    id = short(number);
    return number >= 1 && number <= 32767;
}

void KCGUIEditorGUIMaker::SetControlImage(KCGUIControl* control, short id, int kind, bool resize) {
    KCBaseImage* image = GetImage(*control, kind);
    if (!image) return;
    Remember(control).hasNewImage = true;
    image->SetResID(id);
    const KCPoint2D<short> size = image->GetDefaultImageSize();
    if (resize && size.x > 0 && size.y > 0) {
        const KURect<short>& rect = control->GetDrawableRect();
        control->SetDrawableRect(
            KURect<short>(rect.top, rect.left, short(rect.top + size.y), short(rect.left + size.x)));
    }
    m_GUI->SetNeedToRedrawGUI();
}

// ---- Storing ----

KCGUIEditorGUIMaker::KSChange& KCGUIEditorGUIMaker::Remember(KCGUIControl* control) {
    const auto known = std::ranges::find(m_Changes, control, &KSChange::control);
    if (known != m_Changes.end()) return *known;
    return m_Changes.emplace_back(KSChange{control->GetName(), control, control->GetDrawableRect()});
}

void KCGUIEditorGUIMaker::Exit() {
    KCGUIEditor::Exit();
    if (!m_Changes.empty()) StoreChanges();
    m_Changes.clear();
}

void KCGUIEditorGUIMaker::StoreChanges() const {
    const KCFixedString<31>& skin = m_GUI->GetSkinsData().GetCurrentSkinName();
    if (!skin.empty() && !(skin == "Default")) { // its places are of no use in the main description
        KELVO_LOG(eLogError, "KCGUIEditorGUIMaker::Exit",
                  "changes of the skin " << skin.c_str() << " can't be stored");
        return;
    }
    CXMLElement* stored = nullptr;
    KTResourceType* resource = nullptr;
    if (const int error =
            GetXMLResource(m_GUI->ResourceContainer(), KCResKey("GUIXML", 1000), stored, resource)) {
        KELVO_LOG(eLogError, "KCGUIEditorGUIMaker::Exit",
                  "there is no description to change: " << KTErrName(error));
        return;
    }
    auto changed = std::make_unique<CXMLElement>(*stored);
    for (const KSChange& change : m_Changes) Store(change, *changed);
    // The resource keeps its retain: released, it would forget the change before it is written.
    if (RM::UpdateResource(resource, changed.get(), 1) == eNoErr) changed.release();
}

void KCGUIEditorGUIMaker::Store(const KSChange& change, CXMLElement& root) const {
    const char* name = change.name.c_str();
    CXMLElement* list = nullptr;
    CXMLElement* entry = *name ? FindEntry(m_GUI->GetCD(), root, name, list) : nullptr;
    if (!entry) {
        KELVO_LOG(eLogError, "KCGUIEditorGUIMaker::Exit",
                  name << " has no entry of its own, and stays as it was");
        return;
    }
    if (!change.control) {
        Delete(*list, entry);
        if (!HasEntry(root, name)) DeleteFromOrders(root, name);
        return;
    }
    const int scale = root.GetAttribString("DoubleSizeGUI") == "true" ? 2 : 1;
    const KURect<short>& now = change.control->GetDrawableRect();
    if (now.TopLeft() != change.before.TopLeft()) { // all that belongs to the control goes along
        CXMLElement& offset = GetOrAdd(*entry, "ControlRectOffset");
        offset.SetAttrib("left", offset.GetAttribInt("left") + scale * (now.left - change.before.left));
        offset.SetAttrib("top", offset.GetAttribInt("top") + scale * (now.top - change.before.top));
    }
    if (now.Width() != change.before.Width() || now.Height() != change.before.Height()) {
        CXMLElement& rect = GetOrAdd(*entry, "ControlRect");
        rect.SetAttrib("width", scale * now.Width());
        rect.SetAttrib("height", scale * now.Height());
    }
    if (change.hasNewImage) {
        for (CXMLElement* child : std::vector(entry->m_SubElements))
            if (child->m_Name == "ImageList") Delete(*entry, child);
        CXMLElement written("cCONTROLLER");
        change.control->WriteToXMLWithAlg(&written, m_Algorithm);
        written.MoveChildrenByName(*entry, "ImageList");
    }
}
