#pragma once

#include "GUI/Toolbar/ToolbarButton.h"

/// "Skins": shows the name of the current skin, and a press opens a menu of all of them.
class KELVO_API KCSkinsLoaderButton : public X_CToolbarButton {
public:
    using X_CToolbarButton::X_CToolbarButton;

    void FinishCreate() override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

private:
    void ShowSkinsMenu(PluginViewManager::KCEventData* event);
    void ShowCurrentSkin();
};
