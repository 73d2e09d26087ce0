/*
 * Builds the items of a preset menu from lists of presets and lets the plug-in hide, drop or
 * rename parts of it. CreateMenuItems_PresetInfoVec sends each entry of a list through AddEntry,
 * which makes an item for a copy of the preset, nests it in menus for its group and collects it in
 * a temporary container; the container's items then move to the caller's parent. In load mode,
 * presets with blocks also get a sub-menu of what can be loaded. Items hold raw pointers into
 * m_Presets, so the CPresetMenu has to outlive them.
 */
#include "Presets/PresetMenu.h"

#include "Presets/PresetAPI.h"

namespace kvKelvoV13_1_0_186::Preset {

using namespace PluginViewManager;

namespace {

constexpr unsigned kTitleOfList = 64; ///< flags a title that stands among the presets of a file

/// What can be loaded of a preset, besides single blocks.
struct KSChoice {
    const char* text;
    EMenuItemType type;
    EQueryPresetFilter query;
    bool isKeptByDefaultText; ///< eReplyUseDefaultText keeps it, or removes it
};
constexpr KSChoice kParametersOnly{"Parameters Only", eMenuLoadParametersOnly, eQueryParametersOnlyItem,
                                   false};
constexpr KSChoice kFullPreset{"Full Preset", eMenuLoadFullPreset, eQueryFullPresetItem, true};

/// Null: the plug-in doesn't offer it.
KCPopupMenuItemData* MakeChoice(const CPublicAlg& alg, CPresetInfo& preset, const KSChoice& choice) {
    constexpr int noIndex = -1;
    KCFixedString<63> text(choice.text);
    const EReplyFromPresetFilter reply = alg.QueryPresetFilter(choice.query, text, &preset, noIndex);
    // The default reply and a text of the plug-in's own keep the choice, and eReplyUseDefaultText
    // decides by the flag: it keeps "Full Preset" but removes "Parameters Only". Every other reply
    // removes it.
    if (reply != eReplyDefault && reply != eReplyUseText &&
        !(reply == eReplyUseDefaultText && choice.isKeptByDefaultText))
        return nullptr;
    auto* const item = new KCPopupMenuItemData(KCPopupMenuItemData::eMenuItem,
                                               reply == eReplyUseText ? text.c_str() : choice.text);
    item->SetUserCommand(choice.type);
    item->SetUserData(&preset);
    return item;
}

} // namespace

bool KCPopupMenuPresetItemData::AreItemsSubMenusAndIdentical(const KCPopupMenuItemData* a,
                                                             const KCPopupMenuItemData* b) {
    // The base class decides first; the section can only turn a match into a mismatch. Two plain
    // items need no section, but a plain one never matches one that has a section.
    if (!KCPopupMenuItemData::AreItemsSubMenusAndIdentical(a, b)) return false;
    const auto* const x = dynamic_cast<const KCPopupMenuPresetItemData*>(a);
    const auto* const y = dynamic_cast<const KCPopupMenuPresetItemData*>(b);
    return x && y ? x->m_Section == y->m_Section : !x && !y;
}

CPresetMenu::CPresetMenu(const CPublicAlg& alg, CPresetInfo* current, bool deleteMode)
    : m_Alg(alg), m_Current(current), m_DeleteMode(deleteMode) {}
CPresetMenu::~CPresetMenu() = default;

int CPresetMenu::CreateMenuItems_PresetInfoVec(KCPopupMenuItemData* parent,
                                               std::vector<CPresetInfo*>& presets) {
    // Must come first, as the section of the container is taken from the front preset.
    if (presets.empty()) return eNoErr;
    KCPopupMenuPresetItemData items(KCPopupMenuItemData::eMenuItem, nullptr, presets.front()->m_Section);
    EReplyFromPresetFilter reply = eReplyDefault; // also holds for the lines that follow the preset
    // The reply lives outside the lambda and is captured by reference, so it carries over from one
    // entry to the next. AddEntry also needs the real parent, since a check mark set on the
    // temporary container would not reach it.
    std::erase_if(presets, [&](CPresetInfo* preset) { return !AddEntry(preset, *parent, items, reply); });
    parent->MoveSubMenuItems(std::move(items));
    return eNoErr;
}

bool CPresetMenu::AddEntry(CPresetInfo* preset, KCPopupMenuItemData& parent, KCPopupMenuItemData& items,
                           EReplyFromPresetFilter& reply) {
    // Separators and titles aren't put to the plug-in; they share the fate of the preset before
    // them. If that one is hidden, a separator after it gets no item but stays in the list; if it
    // is dropped, the separator leaves the list too.
    const bool isLine = preset->IsSeperator() || preset->IsDummyTitle();
    if (!isLine) {
        // A local copy for the query; the item takes its title from the preset itself, whatever
        // happens to this text.
        KCFixedString<255> name(preset->GetPresetName());
        reply = m_Alg.QueryPresetFilter(eQueryPresetItem, name, preset, 0);
    }
    if (reply == eReplyHideItem || reply == eReplyDropPreset) return reply == eReplyHideItem;

    if (preset->IsSeperator()) {
        items.InsertSubMenuItem(new KCPopupMenuItemData(KCPopupMenuItemData::eSeparator));
    } else if (isLine) {
        auto* const title =
            new KCPopupMenuItemData(KCPopupMenuItemData::eTitle, preset->GetPresetName().c_str());
        title->SetFlags(kTitleOfList, true);
        items.InsertSubMenuItem(title);
    } else {
        bool isCurrent = false;
        int result = eNoErr;
        KCPopupMenuItemData* item = CreatePresetPopupMenuItem(&parent, preset, isCurrent, result);
        if (result != eNoErr) {
            // Nothing else holds the item yet, so it has to be freed here.
            delete item;
            return false;
        }
        const KCFixedString<127>& group = preset->GetGroupType();
        if (!group.empty()) item = CreateGroupPopupMenu(item, group, isCurrent, preset->m_Section);
        items.InsertSubMenuItem(item);
    }
    return true;
}

KCPopupMenuItemData* CPresetMenu::CreatePresetPopupMenuItem(KCPopupMenuItemData* parent,
                                                            const CPresetInfo* original, bool& isCurrent,
                                                            int& result) {
    // Each copy has its own allocation, so its address, which the item keeps as user data, stays
    // valid when the vector grows.
    CPresetInfo& preset = *m_Presets.emplace_back(std::make_unique<CPresetInfo>(*original));
    const bool isProtected = m_DeleteMode && (preset.IsLocked() || preset.IsReadOnly());
    // In delete mode a locked, read-only or disabled preset keeps its plain name and the load
    // command, but its item is disabled. The others read like "Delete Warm Pad".
    const bool deletes = m_DeleteMode && !isProtected && !preset.IsDisabled();
    auto* const item = new KCPopupMenuItemData(KCPopupMenuItemData::eMenuItem, deletes ? "Delete " : nullptr);
    item->GetTitle() << preset.GetPresetName();
    item->SetUserCommand(deletes ? eMenuDeletePreset : eMenuLoadPreset);
    item->SetUserData(&preset);
    item->SetFlags(eItemDisabled, preset.IsDisabled() || isProtected);

    isCurrent = IsCurrent(preset);
    if (isCurrent) {
        item->SetFlags(eItemChecked, true);
        parent->SetFlags(eItemChecked, true);
    }
    // `result` is written only here, so the caller has to start it at eNoErr.
    if (!m_DeleteMode && preset.GetNumPluginSpecificData(eSetupA) != 0) {
        item->SetMenuItemType(KCPopupMenuItemData::eSubMenuNoMerge);
        result = CreateMenuItems_FilterSpecificChunks(item);
    }
    return item;
}

bool CPresetMenu::IsCurrent(const CPresetInfo& preset) const {
    // A preset can be listed in several sections. The mark goes to the one the current preset was
    // loaded from, or to every match if that section is eSectionNone.
    return m_Current && !preset.IsDisabled() &&
           (m_Current->m_LoadMenuSection == eSectionNone ||
            m_Current->m_LoadMenuSection == preset.m_LoadMenuSection) &&
           CPresetInfo::IsSamePreset(*m_Current, preset, false);
}

KCPopupMenuItemData* CPresetMenu::CreateGroupPopupMenu(KCPopupMenuItemData* item,
                                                       const KCFixedString<127>& group, bool checked,
                                                       EPresetSection section) {
    // For "Drums/Kick" the first pass wraps the item in Kick and cuts the rest to "Drums"; the
    // second finds no slash, wraps Kick in Drums and returns it. All levels get the check mark, so
    // the path to the current preset can be followed.
    for (std::string_view rest = group.view();;) { // from the inner menu to the outer one
        const size_t slash = rest.rfind('/');
        // Copied into a string because a piece of a view has no terminating null, which c_str()
        // must supply.
        const std::string name(rest.substr(slash == rest.npos ? 0 : slash + 1));
        auto* const menu =
            new KCPopupMenuPresetItemData(KCPopupMenuItemData::eSubMenu, name.c_str(), section);
        menu->SetFlags(eItemChecked, checked);
        menu->InsertSubMenuItem(item);
        if (slash == rest.npos) return menu;
        item = menu;
        rest = rest.substr(0, slash);
    }
}

int CPresetMenu::CreateMenuItems_FilterSpecificChunks(KCPopupMenuItemData* presetItem) {
    // The item's user data must already be set; it is the menu's own copy, so clearing its load
    // flags leaves the preset in the list untouched.
    auto& preset = *static_cast<CPresetInfo*>(presetItem->GetUserData());
    preset.SetAllLoadFlags(false); // the list's preset may have been loaded as a whole
    std::vector<KCPopupMenuItemData*> choices;
    const int result = CPresetAPI::EditPresetSpecificInfo(m_Alg, preset, choices);
    if (result != eNoErr || choices.empty()) return result;
    // Each choice goes to the front, so the order turns round: X, Y becomes Parameters Only, X, Y
    // and then Full Preset, Parameters Only, X, Y.
    for (const KSChoice& choice : {kParametersOnly, kFullPreset})
        if (KCPopupMenuItemData* item = MakeChoice(m_Alg, preset, choice))
            choices.insert(choices.begin(), item);

    presetItem->GetTitle() << "...";
    const bool isCurrent = m_Current && CPresetInfo::IsSamePreset(*m_Current, preset, false) &&
                           CPresetInfo::IsSameSpecificPreset(preset, *m_Current);
    KCFixedString<255> loaded;
    // What was loaded is recognised by its text: the menu string of the current preset's first
    // block in eSetupA is compared with the item titles, so both have to be spelled alike for the
    // mark to appear.
    if (isCurrent) loaded = m_Current->GetPluginSpecificMenuItemString_Index(0, eSetupA);
    for (KCPopupMenuItemData* item : choices) {
        if (isCurrent && item->GetTitle() == loaded) item->SetFlags(eItemRadioChecked | eItemChecked, true);
        presetItem->InsertSubMenuItem(item);
    }
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Preset
