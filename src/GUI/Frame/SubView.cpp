#include "GUI/Frame/SubView.h"

#include "Core/Errors.h"
#include "GUI/ControlBase/GUIControl.h"

#include <algorithm>

namespace {

int FirstOf(auto begin, auto end, KCGUIControl*& found) {
    if (begin == end) return eUninitalized;
    const auto first = std::find_if(begin, end, [](KCGUIControl* control) { return control != nullptr; });
    if (first == end) return eMemNullPointer;
    found = *first;
    return 0;
}

} // namespace

// ---- A batch ----

KCControlsBatch::KCControlsBatch(GUIXML::KSControlsBatch& record)
    : m_Rect(record.rect), m_Name(record.name), m_Entries(record.entries), m_Width(short(record.width)),
      m_Height(short(record.height)), m_IsPlaceholder(record.isPlaceholder) {
    record.controls = this;
}

KCGUIControl* KCControlsBatch::GetTemplateControlPtr(size_t index) const {
    return index < m_Entries.size() ? static_cast<KCGUIControl*>(m_Entries[index].templateControl) : nullptr;
}
int KCControlsBatch::GetControlHorMove(size_t index) const {
    return index < m_Entries.size() ? m_Entries[index].horizontalMove : 0;
}
int KCControlsBatch::GetControlVerMove(size_t index) const {
    return index < m_Entries.size() ? m_Entries[index].verticalMove : 0;
}
bool KCControlsBatch::IsControlPlaceholder(size_t index) const {
    return index < m_Entries.size() && m_Entries[index].isPlaceholder;
}

int KCControlsBatch::UpdateGuiControlRect(const std::vector<KCGUIControl*>& templates) {
    if (m_IsPlaceholder) return 0;
    KURect<short> around(32767, 32767, -32767, -32767);
    for (const GUIXML::KSBatchEntry& entry : m_Entries) {
        if (entry.isPlaceholder) continue;
        const auto control = std::ranges::find_if(
            templates, [&](const KCGUIControl* each) { return each->GetName() == entry.name; });
        if (control == templates.end() || !(*control)->IsDrawable()) continue;
        KURect<short> bounds = (*control)->GetBounds();
        bounds.Offset(short(entry.horizontalMove), short(entry.verticalMove));
        around.Union(bounds);
    }
    const bool fits = around.right - around.left <= m_Width && around.bottom - around.top <= m_Height;
    m_Rect = fits ? KURect<short>(0, 0, m_Height, m_Width) : around;
    return 0;
}

void KCControlsBatch::ForgetControl(const KCGUIControl* control) {
    for (GUIXML::KSBatchEntry& entry : m_Entries)
        if (entry.templateControl == control) entry.templateControl = nullptr;
}

// ---- A sub-view ----

KCSubView::KCSubView(GUIXML::KSSubView& record)
    : m_Rect(record.rect), m_VerticalAlignment(record.verticalAlignment),
      m_HorizontalAlignment(record.horizontalAlignment), m_Name(record.name),
      m_HorizontalStep(record.horizontalStep), m_VerticalStep(record.verticalStep),
      m_VerticalSpacing(record.verticalSpacing), m_HorizontalSpacing(record.horizontalSpacing),
      m_Count(record.count) {
    record.view = this;
    for (GUIXML::KSSubView& child : record.children) m_Children.push_back(std::make_unique<KCSubView>(child));
}

KCSubView::~KCSubView() {
    for (const KTControls& instance : m_Instances)
        for (KCGUIControl* control : instance) delete control;
}

void KCSubView::FinishCreate() {
    for (const auto& child : m_Children) child->FinishCreate();
    for (const KTControls& instance : m_Instances)
        for (KCGUIControl* control : instance)
            if (control) control->FinishCreate();
}

void KCSubView::ForgetControl(const KCGUIControl* control) {
    for (const auto& child : m_Children) child->ForgetControl(control);
    for (KTControls& instance : m_Instances)
        for (KCGUIControl*& own : instance)
            if (own == control) own = nullptr;
}

// ---- Finding ----

const KCSubView* KCSubView::Find(const KTPath& path, size_t depth) const {
    const KCSubView* found = this;
    for (; depth < path.size(); ++depth) {
        if (path[depth] >= found->m_Children.size()) return nullptr;
        found = found->m_Children[path[depth]].get();
    }
    return found;
}

KCGUIControl* KCSubView::GetControl(size_t instance, size_t index, const KTPath& path, size_t depth) const {
    const KCSubView* const subView = Find(path, depth);
    if (!subView || instance >= subView->m_Instances.size()) return nullptr;
    const KTControls& controls = subView->m_Instances[instance];
    return index < controls.size() ? controls[index] : nullptr;
}

KCGUIControl* KCSubView::GetControlPtrControlIndex(int index) const {
    KTControls all;
    AppendControls(all);
    return index >= 0 && size_t(index) < all.size() ? all[size_t(index)] : nullptr;
}

KCGUIControl* KCSubView::GetSubViewControlPtrByName(const char* name) const {
    for (const auto& child : m_Children)
        if (KCGUIControl* control = child->GetSubViewControlPtrByName(name)) return control;
    for (const KTControls& instance : m_Instances)
        for (KCGUIControl* control : instance)
            if (control && control->GetName() == name) return control;
    return nullptr;
}

size_t KCSubView::GetNumGUIControllers() const {
    size_t count = m_Instances.empty() ? 0 : m_Instances.size() * m_Instances[0].size();
    for (const auto& child : m_Children) count += child->GetNumGUIControllers();
    return count;
}

void KCSubView::AppendControls(KTControls& list) const {
    for (const auto& child : m_Children) child->AppendControls(list);
    for (const KTControls& instance : m_Instances) list.insert(list.end(), instance.begin(), instance.end());
}

int KCSubView::GetBatchIndex(const KTPath& path, size_t depth, double x, double y, unsigned& column,
                             unsigned& row) const {
    column = row = unsigned(-1);
    const KCSubView* const subView = Find(path, depth);
    if (!subView) return eOutOfRangeNumber;
    const auto count = [](double place, short begin, short end, double step) {
        if (place < begin || place >= end) return unsigned(-1);
        return step == 0 ? 0 : unsigned((place - begin) / step);
    };
    column = count(x, subView->m_Rect.left, subView->m_Rect.right, subView->m_HorizontalStep);
    row = count(y, subView->m_Rect.top, subView->m_Rect.bottom, subView->m_VerticalStep);
    return 0;
}

// ---- Showing and hiding ----

int KCSubView::AddSubViewControls(const KTPath& path, size_t depth, KTControls& list) const {
    const KCSubView* const subView = Find(path, depth);
    return subView ? subView->AddSubViewControlsBatches(list) : eOutOfRangeNumber;
}
int KCSubView::RemoveSubViewControls(const KTPath& path, size_t depth, KTControls& list) const {
    const KCSubView* const subView = Find(path, depth);
    return subView ? subView->RemoveSubViewControlsBatches(list) : eOutOfRangeNumber;
}

int KCSubView::AddSubViewControlsBatches(KTControls& list) const {
    if (IsVisibleCurrentSubView(list)) return 0;
    for (const KTControls& instance : m_Instances)
        for (KCGUIControl* control : instance) {
            if (!control) continue;
            control->SetAway(false);
            if (std::ranges::find(list, control) == list.end()) list.push_back(control);
        }
    for (const auto& child : m_Children) child->AddSubViewControlsBatches(list);
    return 0;
}
int KCSubView::RemoveSubViewControlsBatches(KTControls& list) const {
    KTControls own;
    AppendControls(own);
    for (KCGUIControl* control : own)
        if (control) control->SetAway(true);
    std::erase_if(list, [&](KCGUIControl* control) { return std::ranges::find(own, control) != own.end(); });
    return 0;
}

int KCSubView::GetFirstControl(KCGUIControl*& control) const {
    if (m_Instances.empty()) return eUninitalized;
    return FirstOf(m_Instances.front().begin(), m_Instances.front().end(), control);
}
int KCSubView::GetLastControl(KCGUIControl*& control) const {
    if (m_Instances.empty()) return eUninitalized;
    return FirstOf(m_Instances.back().rbegin(), m_Instances.back().rend(), control);
}
int KCSubView::GetFirstAndLastControls(const KTControls& list, KTControls::const_iterator& first,
                                       KTControls::const_iterator& last) const {
    KCGUIControl *firstControl, *lastControl;
    if (const int error = GetFirstControl(firstControl)) return error;
    if (const int error = GetLastControl(lastControl)) return error;
    first = std::ranges::find(list, firstControl);
    last = std::ranges::find(list, lastControl);
    return (first == list.end()) == (last == list.end()) ? 0 : eGenericErr;
}
bool KCSubView::IsVisibleCurrentSubView(const KTControls& list) const {
    KTControls::const_iterator first, last;
    return GetFirstAndLastControls(list, first, last) == 0 && first != list.end();
}

// ---- Making the instances ----

int KCSubView::CalculateDiff(KEAllignmentType alignment, int count, int size, int start, int end, int spacing,
                             double& step, short& first) {
    if (count <= 0 || start >= end) return -1;
    const int length = end - start;
    switch (alignment) {
    case eAllignNone: break;
    case eAllignLeft:
    case eAllignTop:
        step = size + spacing;
        first = short(start);
        break;
    case eAllignRight:
    case eAllignBottom:
        step = size + spacing;
        first = short(end - (count * size + (count - 1) * spacing));
        break;
    case eAllignCenter:
        step = 0;
        first = short(start + std::max(length - size, 0) / 2);
        break;
    case eAllignSpread: {
        const double free = std::max(length - count * size, 0);
        step = free == 0 ? 0 : count == 1 ? free / 2 : free / (count - 1) + size;
        first = short(start);
    }
    }
    return 0;
}

void KCSubView::OnFixWindowPos(const GUIXML::KSSubView& record, void*) {
    const KURect<short>& size = record.batch->controls->GetRect();
    CalculateDiff(m_VerticalAlignment, m_Count, size.Height(), m_Rect.top, m_Rect.bottom, m_VerticalSpacing,
                  m_VerticalStep, m_Rect.top);
    CalculateDiff(m_HorizontalAlignment, m_Count, size.Width(), m_Rect.left, m_Rect.right,
                  m_HorizontalSpacing, m_HorizontalStep, m_Rect.left);
}

KCBaseControl* KCSubView::OnCreateControl(const GUIXML::KSSubView&, const char* suffix, size_t, size_t index,
                                          KCBaseControl* templateControl, void*) {
    if (index == 0) m_Instances.emplace_back();
    auto* const control = templateControl ? static_cast<KCGUIControl*>(templateControl->Clone()) : nullptr;
    m_Instances.back().push_back(control);
    if (!control) return nullptr;
    control->SetAway(true); // until the sub-view is added
    for (KCFixedString<63>& name : control->GetControlDependentsIDs()) name << suffix;
    return control;
}

int KCSubView::MoveControl(const GUIXML::KSSubView& record, size_t instance, size_t index,
                           KCBaseControl* control) {
    auto* const moved = static_cast<KCGUIControl*>(control);
    if (!moved) return 0;
    const KCControlsBatch& batch = *record.batch->controls;
    const KCPoint2D<short> within = batch.GetRect().TopLeft() + moved->GetBounds().TopLeft();
    moved->Move(short(int(double(instance) * m_HorizontalStep) + m_Rect.left + within.x +
                      batch.GetControlHorMove(index)),
                short(int(double(instance) * m_VerticalStep) + m_Rect.top + within.y +
                      batch.GetControlVerMove(index)));
    return 0;
}
