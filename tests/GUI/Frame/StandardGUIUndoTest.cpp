#include "GUI/Frame/StandardGUIUndo.h"

#include "Presets/PresetInfo.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

TEST(StandardGUIUndo, TakesTheMarkOffALoadedPreset) {
    TestGUI gui("");
    for (int i = 0; i < 2; ++i) { // without an undo manager, and with one
        gui->PresetModified(eSetupActive);
        EXPECT_TRUE(gui->IsPresetModified(eSetupA));
        gui->PostLoadMenu(Preset::CPresetInfo());
        EXPECT_FALSE(gui->IsPresetModified(eSetupA));
        gui->CreateUndoManager();
    }
}

} // namespace
