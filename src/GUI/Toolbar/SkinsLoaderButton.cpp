/*
 * Shows the current skin's name on a button and lets the user pick another from a menu. The whole
 * exchange happens within the press: the menu is filled, asked and answered, and the release is
 * then handled by a direct call.
 */
#include "GUI/Toolbar/SkinsLoaderButton.h"

#include "GUI/Frame/SkinsData.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Input/EventMenu.h"
#include "PluginView/EventData.h"

using namespace PluginViewManager;

void KCSkinsLoaderButton::FinishCreate() {
    // The text window has to exist before the name is put into it.
    MakeTextWin();
    ShowCurrentSkin();
}

void KCSkinsLoaderButton::ShowCurrentSkin() {
    UpdateText(GetGUI()->GetSkinsData().GetCurrentSkinName().c_str());
}

KTBuffers* KCSkinsLoaderButton::MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) {
    X_CToolbarButton::MouseDownSelf(event, limits, hideCursor);
    ShowSkinsMenu(event);
    event->SetModalWindowOnMouseDownFlag(true);
    return nullptr;
}

void KCSkinsLoaderButton::ShowSkinsMenu(KCEventData* event) {
    const KCEventMenu menu;
    for (const KCSkinsData::KCSkinDetails& skin : GetGUI()->GetSkinsData().GetSkinDetailsVec())
        menu.Add(skin.name.c_str());
    KCMenuItemInfo chosen;
    // A result other than 0 brings no choice, so the skin stays as it is.
    if (menu.Ask(*GetGUI(), event, chosen) == 0) Broadcast_ExecuteSkinChange(chosen.title.c_str());
    ShowCurrentSkin(); // the new skin may have brought another text window
    X_CToolbarButton::MouseUpSelf(event);
}
