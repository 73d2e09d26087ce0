#include "Automation/ExportItems.h"

#include "Algorithm/Algorithm.h"
#include "Automation/AutomationControl.h"

namespace kvKelvoV13_1_0_186 {

static constexpr const char* kGeneric = "__generic__";

KCExportItemBase::~KCExportItemBase() = default;

// Getters and setters of the instance

const char* KCExportItem_call_alg_get_func_with_const_char::Get(const char* key) const {
    const char* text = (m_Alg.*m_Getter)(key);
    return text ? text : "";
}

void KCExportItem_call_alg_get_func_with_const_char::get_value_binary(const char* key, void* out,
                                                                      size_t size) {
    const std::string_view text = Get(key);
    std::memcpy(out, text.data(), std::min(size, text.size()));
}

void KCExportItem_call_alg_set_func_with_const_char::set_value(const char* key, const void* data) {
    (m_Alg.*m_Setter)(key, static_cast<const char*>(data));
}

// Patterns

bool KCExportItemPattern::IsMatching(const char* key) const {
    std::cmatch groups;
    return Match(key, groups);
}

bool KCExportItemPattern::Match(const char* key, std::cmatch& groups) const {
    constexpr size_t kLongestKey = 255; // the engine needs stack for each character
    return std::strlen(key) <= kLongestKey && std::regex_match(key, groups, m_Expression);
}

KCExportItem_ControlRealWorldToState::KCExportItem_ControlRealWorldToState(cALGORITHM& alg)
    : KCExportItemPattern(R"(GUI:control:realworld_to_state:(\d+):([+-]?\d+(\.\d*)?))"), m_Alg(alg) {}

void KCExportItem_ControlRealWorldToState::get_value_binary(const char* key, void* out, size_t size) {
    std::cmatch groups;
    if (!Match(key, groups)) return;
    unsigned index = 0;
    double realWorld = 0, state = -1;
    KCFixedString<31>(groups[1].first, size_t(groups[1].length())) >> index;
    KCFixedString<31>(groups[2].first, size_t(groups[2].length())) >> realWorld;
    if (const KCAutomationControl* control = m_Alg.GetAutomationControl(index))
        if (const size_t param = control->GetLeadParamID(); m_Alg.GetParam(param))
            state = m_Alg.RealWorldToState(param, realWorld);
    if (size >= sizeof state) std::memcpy(out, &state, sizeof state);
}

void KCExportItem_ControlRealWorldToState::get_value_str(const char* key, KCFixedStringBase& out) {
    double state = -1;
    get_value_binary(key, &state, sizeof state);
    out << state;
}

// The container

KCExportItemsContainer::KCExportItemsContainer() { AddKeyLists(); }

KCExportItemsContainer::KCExportItemsContainer(const KCExportItemsContainer& other) { *this = other; }

KCExportItemsContainer& KCExportItemsContainer::operator=(const KCExportItemsContainer& other) {
    m_ReadItems = other.m_ReadItems;
    m_WriteItems = other.m_WriteItems;
    m_Patterns = other.m_Patterns;
    AddKeyLists();
    return *this;
}

void KCExportItemsContainer::AddKeyLists() {
    for (const char* key : {"plugin_value:keys", "plugin_value:patterns"})
        add_item(key, new KCExportItem_keys(*this), nullptr);
}

void KCExportItemsContainer::add_item(const char* key, KCExportItemBase* readItem,
                                      KCExportItemBase* writeItem) {
    remove_item(key);
    m_ReadItems[key].reset(readItem);
    if (writeItem) m_WriteItems[key].reset(writeItem);
}

void KCExportItemsContainer::add_generic_item(KCExportItemBase* readItem, KCExportItemBase* writeItem) {
    add_item(kGeneric, readItem, writeItem);
}

void KCExportItemsContainer::add_item_pattern(const char* name, KCExportItemPattern* item) {
    m_Patterns[name].reset(item);
}

void KCExportItemsContainer::remove_item(const char* key) {
    m_ReadItems.erase(key);
    m_WriteItems.erase(key);
}

void KCExportItemsContainer::remove_item_pattern(const char* name) { m_Patterns.erase(name); }

/// Null when there is none.
template <class Items> static KCExportItemBase* Find(const Items& items, const char* key) {
    const auto found = items.find(key);
    return found == items.end() ? nullptr : found->second.get();
}

KCExportItemBase* KCExportItemsContainer::get_item(const char* key) const {
    if (KCExportItemBase* item = Find(m_ReadItems, key)) return item;
    if (!m_ReadItems.contains(key))
        for (const auto& [name, pattern] : m_Patterns)
            if (pattern && pattern->IsMatching(key)) return pattern.get();
    return Find(m_ReadItems, kGeneric);
}

KCExportItemBase* KCExportItemsContainer::get_set_item(const char* key) const {
    KCExportItemBase* item = Find(m_WriteItems, key);
    return item ? item : Find(m_WriteItems, kGeneric);
}

bool KCExportItemsContainer::is_item_supported(const char* key) const {
    return m_ReadItems.contains(key) || m_Patterns.contains(key);
}

int KCExportItemsContainer::get_value_str(const char* key, KCFixedStringBase& out) const {
    KCExportItemBase* item = get_item(key);
    if (!item) return eValueNotFound;
    item->get_value_str(key, out);
    return eNoErr;
}

int KCExportItemsContainer::get_value_binary(const char* key, void* out, size_t size) const {
    KCExportItemBase* item = get_item(key);
    if (!item) return eValueNotFound;
    if (item->get_value_size(key) != size) return eValueWrongSize;
    item->get_value_binary(key, out, size);
    return eNoErr;
}

int KCExportItemsContainer::get_value_info(const char* key, KCFixedStringBase& typeName, size_t& size) const {
    KCExportItemBase* item = get_item(key);
    if (!item) return eValueNotFound;
    typeName = item->get_type_name(key);
    size = item->get_value_size(key);
    return eNoErr;
}

int KCExportItemsContainer::set_value_str(const char* key, const char* value) const {
    KCExportItemBase* item = get_set_item(key);
    if (!item) return eValueNotFound;
    item->set_value(key, value);
    return eNoErr;
}

int KCExportItemsContainer::set_value_binary(const char* key, const void* data, size_t size) const {
    KCExportItemBase* item = get_set_item(key);
    if (!item) return eValueNotFound;
    if (item->get_value_size(key) != size) return eValueWrongSize;
    // Items that take a text read on to its end.
    item->set_value(key, std::string(static_cast<const char*>(data), size).c_str());
    return eNoErr;
}

void KCExportItemsContainer::ListKeys(KCFixedStringBase& out) const {
    for (const auto& [key, item] : m_ReadItems) out << key << '\n';
    for (const auto& [name, pattern] : m_Patterns) {
        KCFixedString<511> example;
        if (pattern) pattern->get_example(example);
        out << name << ": " << example << '\n';
    }
}

} // namespace kvKelvoV13_1_0_186
