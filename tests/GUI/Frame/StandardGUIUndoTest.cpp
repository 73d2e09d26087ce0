#include "GUI/Frame/StandardGUIUndo.h"

#include "Algorithm/PublicAlg.h"
#include "Presets/PresetData.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

#include <thread>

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

TEST(StandardGUIUndo, RecordsAStepForAllThatWasNamed) {
    TestGUI gui("");
    const auto record = [&](std::initializer_list<const char*> events) {
        for (const char* event : events) Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), event);
        gui->RecordUndo(Undo::eMergeSameType, Undo::eUndoEdit);
        return gui->GetUndoStackSize();
    };
    EXPECT_EQ(record({"Gain"}), 0u); // nobody keeps it yet
    for (int i = 0; i < 2; ++i) gui->CreateUndoManager();
    EXPECT_EQ(record({}), 0u);
    EXPECT_EQ(record({"Gain", "Freq"}), 1u);
    EXPECT_EQ(record({}), 1u);
}

TEST(StandardGUIUndo, RecordsALoadedPresetWhileTheHostLoadsAnother) {
    TestGUI gui("");
    TestPlugin& plugin = *gui.instance.plugin;
    gui->CreateUndoManager();
    Preset::CPresetsManager* const presets = plugin.GetPresetsManager();
    ASSERT_TRUE(presets);
    std::thread host([&] {
        for (int i = 0; i < 300; ++i) {
            Preset::CPresetInfo project;
            project.SetPresetData(new Preset::sPresetData);
            presets->UpdatePluginSetup(CPublicAlg(&plugin), project);
        }
    });
    for (int i = 0; i < 300; ++i) gui->PostLoadMenu(presets);
    host.join();
}

} // namespace
