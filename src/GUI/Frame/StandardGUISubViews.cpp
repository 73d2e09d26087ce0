#include "GUI/Frame/StandardGUISubViews.h"

#include "Algorithm/PublicAlg.h"
#include "Automation/AutomationInfo.h"
#include "Core/Errors.h"
#include "GUI/ControlBase/GUIControl.h"
#include "GUI/Frame/SkinsData.h"
#include "XML/Element.h"

#include <algorithm>
#include <iterator>

X_CStandardGUI_SubViews::X_CStandardGUI_SubViews(KTResContainerType*& container, const char* name)
    : CStandardGUI_X(container, name) {}
X_CStandardGUI_SubViews::~X_CStandardGUI_SubViews() = default;

int X_CStandardGUI_SubViews::FinishCreate() {
    const int result = CStandardGUI_X::FinishCreate();
    if (!IsWithoutImages())
        for (const auto& subView : m_SubViews) subView->FinishCreate();
    return result;
}

void X_CStandardGUI_SubViews::ForgetControl(KCGUIControl* control) {
    CStandardGUI_X::ForgetControl(control);
    for (const auto& subView : m_SubViews) subView->ForgetControl(control);
    for (const auto& batch : m_Batches) batch->ForgetControl(control);
}

// ---- Finding ----

std::vector<KCGUIControl*> X_CStandardGUI_SubViews::GetAllControls() {
    std::vector<KCGUIControl*> all = CStandardGUI_X::GetAllControls();
    for (const auto& subView : m_SubViews) subView->AppendControls(all);
    std::erase(all, nullptr);
    return all;
}

KCGUIControl* X_CStandardGUI_SubViews::GetControlPtrByName(const char* name) {
    KCGUIControl* const control = GetSubViewsControlPtrByName(name);
    return control ? control : CStandardGUI_X::GetControlPtrByName(name);
}
KCGUIControl* X_CStandardGUI_SubViews::GetSubViewsControlPtrByName(const char* name) {
    for (const auto& subView : m_SubViews)
        if (KCGUIControl* control = subView->GetSubViewControlPtrByName(name)) return control;
    return nullptr;
}
void X_CStandardGUI_SubViews::HideControl(const KCFixedStringBase& name) {
    if (KCGUIControl* control = GetControlPtrByName(name)) control->Hide();
}
void X_CStandardGUI_SubViews::ShowControl(const KCFixedStringBase& name) {
    if (KCGUIControl* control = GetControlPtrByName(name)) control->Show();
}

size_t X_CStandardGUI_SubViews::GetSubViewsFirstIndex() { return GetControls().size(); }
size_t X_CStandardGUI_SubViews::GetNumGUIControllers() {
    size_t count = GetControls().size();
    for (const auto& subView : m_SubViews) count += subView->GetNumGUIControllers();
    return count;
}
KCGUIControl* X_CStandardGUI_SubViews::GetControlPtrControlIndex(int index) {
    if (index < 0 || size_t(index) < m_FirstIndex) return GetControlPtrByIndex(size_t(index));
    size_t number = size_t(index) - m_FirstIndex;
    for (const auto& subView : m_SubViews) {
        if (number < subView->GetNumGUIControllers()) return subView->GetControlPtrControlIndex(int(number));
        number -= subView->GetNumGUIControllers();
    }
    return nullptr;
}
int X_CStandardGUI_SubViews::SetControlHighlightInfo(unsigned index, bool highlight, bool automated) {
    if (index < m_FirstIndex) return CStandardGUI_X::SetControlHighlightInfo(index, highlight, automated);
    KCGUIControl* const control = GetControlPtrControlIndex(int(index));
    if (!control) return kNoSuchControl;
    control->SetControlHighlightInfo(highlight, automated);
    return 0;
}

KCGUIControl* X_CStandardGUI_SubViews::GetSubViewControlPtr(size_t instance, size_t index,
                                                            const std::vector<size_t>& path) {
    const bool exists = !path.empty() && path[0] < m_SubViews.size();
    return exists ? m_SubViews[path[0]]->GetControl(instance, index, path, 1) : nullptr;
}
int X_CStandardGUI_SubViews::GetSubViewLeadParamID(size_t instance, size_t index,
                                                   const std::vector<size_t>& path, size_t& id) {
    KCGUIControl* const control = GetSubViewControlPtr(instance, index, path);
    if (!control) return eGenericErr;
    if (!control->GetLeadParamRegData()) return eOutOfRangeNumber;
    id = control->GetLeadParamID();
    return 0;
}
int X_CStandardGUI_SubViews::GetBatchIndex(const std::vector<size_t>& path, double x, double y,
                                           unsigned& column, unsigned& row) const {
    column = row = unsigned(-1);
    if (path.empty()) return 0;
    if (path[0] >= m_SubViews.size()) return eOutOfRangeNumber;
    return m_SubViews[path[0]]->GetBatchIndex(path, 1, x, y, column, row);
}
int X_CStandardGUI_SubViews::CreateMapTemplateControlNameToData(const std::vector<KCGUIControl*>& templates) {
    int result = 0;
    for (const KCGUIControl* control : templates)
        if (!m_TemplateNames.emplace(control->GetName(), 0).second) result = eGenericErr;
    return result;
}

// ---- Controls come and go ----

int X_CStandardGUI_SubViews::AddNewControl(KCGUIControl* control, bool rebuild) {
    const KCGUIEntryPoint entry(*this);
    const int result = CStandardGUI_X::AddNewControl(control, rebuild);
    m_FirstIndex = GetSubViewsFirstIndex();
    return result;
}
int X_CStandardGUI_SubViews::DeleteControl(KCGUIControl* control, bool rebuild) {
    const KCGUIEntryPoint entry(*this);
    const int result = CStandardGUI_X::DeleteControl(control, rebuild);
    m_FirstIndex = GetSubViewsFirstIndex();
    return result;
}

template <class Change> int X_CStandardGUI_SubViews::ChangeControls(Change change) {
    const KCGUIEntryPoint entry(*this); // the host hears that a hand has let go
    const std::vector<KCGUIControl*> before = GetControls();
    const int result = [&] {
        const KCAlgorithmLocker lock(GetAlg()); // others look controls up under it
        return change(GetControls());
    }();
    const std::vector<KCGUIControl*> now = GetControls();
    if (now.size() == before.size()) return result;
    SetNeedToRedrawGUI();
    if (now.size() > before.size()) {
        for (size_t added = before.size(); added < now.size(); ++added) {
            FollowPage(*now[added]);
            if (now[added]->IsFinishCreateDone()) now[added]->ShowParams();
        }
        BuildSelectableList();
    } else {
        LetGoOfHidden(before); // vertices go with their envelope
        InitSelectableList();
    }
    PrepareCurrSelectedList();
    return result;
}

int X_CStandardGUI_SubViews::AddSubViewControls(const std::vector<size_t>& path) {
    return ChangeControls([&](std::vector<KCGUIControl*>& controls) {
        if (!path.empty())
            return path[0] < m_SubViews.size() ? m_SubViews[path[0]]->AddSubViewControls(path, 1, controls)
                                               : 0;
        for (const auto& subView : m_SubViews) subView->AddSubViewControlsBatches(controls);
        return 0;
    });
}
int X_CStandardGUI_SubViews::RemoveSubViewControls(const std::vector<size_t>& path) {
    return ChangeControls([&](std::vector<KCGUIControl*>& controls) {
        if (!path.empty())
            return path[0] < m_SubViews.size() ? m_SubViews[path[0]]->RemoveSubViewControls(path, 1, controls)
                                               : 0;
        for (const auto& subView : m_SubViews) subView->RemoveSubViewControlsBatches(controls);
        return 0;
    });
}
int X_CStandardGUI_SubViews::ReplaceSubView(const std::vector<size_t>& oldPath,
                                            const std::vector<size_t>& newPath) {
    if (oldPath == newPath) return 0;
    const KCGUIEntryPoint entry(*this);
    const int result = RemoveSubViewControls(oldPath);
    return result != 0 ? result : AddSubViewControls(newPath);
}
int X_CStandardGUI_SubViews::AddSubViewControlsBatches(KCSubView* subView) {
    return ChangeControls(
        [&](std::vector<KCGUIControl*>& controls) { return subView->AddSubViewControlsBatches(controls); });
}
int X_CStandardGUI_SubViews::RemoveSubViewControlsBatches(KCSubView* subView) {
    return ChangeControls([&](std::vector<KCGUIControl*>& controls) {
        return subView->RemoveSubViewControlsBatches(controls);
    });
}

int X_CStandardGUI_SubViews::SetSkin() {
    const KCSkinsData& skins = GetSkinsData();
    const KCSkinsData::KCSkinDetails* const skin =
        skins.FindSkinDetailsByName(skins.GetRequestedSkinName().c_str());
    if (skin && skin->controls != &GetControls()) {
        std::vector<KCGUIControl*> repeated;
        for (const auto& subView : m_SubViews) subView->AppendControls(repeated);
        const auto isRepeated = [&](const KCGUIControl* control) {
            return std::ranges::find(repeated, control) != repeated.end();
        };
        std::erase_if(*skin->controls, isRepeated);
        std::ranges::copy_if(GetControls(), std::back_inserter(*skin->controls), isRepeated);
    }
    return CStandardGUI_X::SetSkin();
}

// ---- From the description to the controls ----

void X_CStandardGUI_SubViews::InitializeSubViews(GUIXML::KCReader& reader) {
    for (GUIXML::KSSubView& record : reader.GetSubViews())
        m_SubViews.push_back(std::make_unique<KCSubView>(record));
    for (GUIXML::KSControlsBatch& record : reader.GetBatches())
        m_Batches.push_back(std::make_unique<KCControlsBatch>(record));
}
void X_CStandardGUI_SubViews::PrepareControlsBatches() {
    for (const auto& batch : m_Batches) batch->UpdateGuiControlRect(GetTemplateControls());
}
void X_CStandardGUI_SubViews::CreateSubViewsControls(GUIXML::KCReader& reader) {
    m_FirstIndex = GetSubViewsFirstIndex();
    reader.CreateSubViews(*this, nullptr);
}
void X_CStandardGUI_SubViews::RemoveSubViews() { m_SubViews.clear(); }
void X_CStandardGUI_SubViews::RemoveControlsBatches() { m_Batches.clear(); }

void X_CStandardGUI_SubViews::OnFixWindowPos(const GUIXML::KSSubView& record, void* user) {
    record.view->OnFixWindowPos(record, user);
}
KCBaseControl* X_CStandardGUI_SubViews::OnCreateControl(const GUIXML::KSSubView& record, const char* suffix,
                                                        size_t instance, size_t index,
                                                        KCBaseControl* templateControl, void* user) {
    return record.view->OnCreateControl(record, suffix, instance, index, templateControl, user);
}
int X_CStandardGUI_SubViews::MoveControl(const GUIXML::KSSubView& record, size_t instance, size_t index,
                                         KCBaseControl* control) {
    return record.view->MoveControl(record, instance, index, control);
}
