#pragma once

#include "Algorithm/PublicAlg.h"
#include "PluginView/Menus/PopupMenuData.h"
#include "Presets/PresetInfo.h"

#include <memory>
#include <vector>

namespace kvKelvoV13_1_0_186::Preset {

/// A sub-menu for the presets of one group. It doesn't merge with one of the same name in another section.
class KELVO_API KCPopupMenuPresetItemData : public PluginViewManager::KCPopupMenuItemData {
public:
    KCPopupMenuPresetItemData(ePopupMenuItemType type, const char* title, EPresetSection section)
        : KCPopupMenuItemData(type, title), m_Section(section) {}

    bool AreItemsSubMenusAndIdentical(const KCPopupMenuItemData* a, const KCPopupMenuItemData* b) override;

private:
    EPresetSection m_Section;
};

/// The presets of one opening of the preset menu. Items point to copies that live as long as this object: the
/// lists may change while the menu is open.
///
/// An item's command is its EMenuItemType.
class KELVO_API CPresetMenu {
public:
    using KCPopupMenuItemData = PluginViewManager::KCPopupMenuItemData;

    CPresetMenu(const CPublicAlg& alg, CPresetInfo* current, bool deleteMode);
    CPresetMenu(const CPresetMenu&) = delete;
    CPresetMenu& operator=(const CPresetMenu&) = delete;
    ~CPresetMenu();

    const CPublicAlg* PublicAlg() const { return &m_Alg; }
    /// The current one, whose item gets a check mark.
    CPresetInfo* PresetInfo() const { return m_Current; }
    /// Whether items delete their presets instead of loading them.
    bool Modifier() const { return m_DeleteMode; }

    /// Appends the presets, each under its groups. Those that the plug-in doesn't want leave the list; they
    /// aren't deleted. Always 0.
    int CreateMenuItems_PresetInfoVec(KCPopupMenuItemData* parent, std::vector<CPresetInfo*>& presets);

protected:
    /// With an error as `result` there is no use for the item.
    KCPopupMenuItemData* CreatePresetPopupMenuItem(KCPopupMenuItemData* parent, const CPresetInfo* preset,
                                                   bool& isCurrent, int& result);
    /// Puts the item into nested menus: "Drums/Kick" is a menu Drums with a menu Kick. Returns the outer one.
    KCPopupMenuItemData* CreateGroupPopupMenu(KCPopupMenuItemData* item, const KCFixedString<127>& group,
                                              bool checked, EPresetSection section);
    /// Offers what can be loaded of a preset with blocks of the plug-in's own.
    int CreateMenuItems_FilterSpecificChunks(KCPopupMenuItemData* presetItem);

private:
    /// False: the preset leaves the list.
    bool AddEntry(CPresetInfo* preset, KCPopupMenuItemData& parent, KCPopupMenuItemData& items,
                  EReplyFromPresetFilter& reply);
    bool IsCurrent(const CPresetInfo& preset) const;

    const CPublicAlg m_Alg;
    CPresetInfo* const m_Current;
    const bool m_DeleteMode;
    std::vector<std::unique_ptr<CPresetInfo>> m_Presets;
};

} // namespace kvKelvoV13_1_0_186::Preset
