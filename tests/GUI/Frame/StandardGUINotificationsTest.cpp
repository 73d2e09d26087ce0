/*
 * Checks how a window shows what its plugin's broadcaster reports. A notification sent on the
 * test's own thread shows at once, while one from another thread is held until GetDrawInstructions
 * runs. The fixture swaps the toolbar buttons for ones that keep the last thing they were told to
 * show; the tests notify, draw and read that back. The disabled state of a control goes the same
 * way and also depends on the active setup.
 */
#include "GUI/Frame/StandardGUINotifications.h"

#include "GUI/Toolbar/ToolbarButton.h"
#include "GraphicStream/Writer.h"
#include "support/TestGUI.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

#include <chrono>
#include <semaphore>
#include <thread>

namespace {

struct Button : X_CToolbarButton {
    Button(CStandardGUI_X* gui, const KCFixedStringBase& type) : X_CToolbarButton(gui) {
        // ReadFromXMLWithAlg reads nothing here, so the type by which Shown finds a button has to
        // be set by hand.
        m_GUIControlClass = type;
    }
    void UpdateText(const char* text) override { shown = text; }
    void UpdateTextFromIndex(unsigned index) override { shown = std::to_string(index); }
    void SetBMPMode(enumBmpModeType mode) override { shown = mode == eBMPSelectionMode ? "on" : "off"; }
    void ReadFromXMLWithAlg(const XML::CXMLElement*, cALGORITHM*, bool) override {}
    std::string shown;
};

struct ToolbarGUI : CStandardGUI_X {
    using CStandardGUI_X::CStandardGUI_X;
    X_CToolbarButton* CreateCustomToolbarControls(const KCFixedStringBase& type) override {
        return new Button(this, type);
    }
};

struct StandardGUINotifications : testing::Test {
    std::string Shown(const char* button) const {
        // The cast holds because ToolbarGUI makes its custom buttons as Button; the name must be
        // one of the three types listed below.
        return static_cast<Button*>(gui->GetToolBarControl(KCFixedString<31>(button)))->shown;
    }
    void Draw() const {
        kvGS::KCGraphicStreamBinaryWriter writer;
        gui->GetDrawInstructions(writer);
    }

    TestGUI<ToolbarGUI> gui{R"(<ToolBarControl_List><ToolButton type="Preset"/><ToolButton type="Copy"/>
        <ToolButton type="SideChain"/></ToolBarControl_List><Flag_List><NoAlwaysDraw/></Flag_List>)"};
    TestPlugin& plugin = *gui.instance.plugin;
};

TEST_F(StandardGUINotifications, NameThePresetAndMarkItWhenItIsModified) {
    EXPECT_EQ(Shown("Preset"), "A: Default Preset");
    // Setup A is the active one, so a change to B leaves the text alone.
    plugin.Broadcaster()->PresetModified(eSetupB);
    EXPECT_EQ(Shown("Preset"), "A: Default Preset");
    plugin.Broadcaster()->PresetModified(eSetupA);
    plugin.SetSetupName(KCFixedString<127>("Warm"), eSetupA);
    EXPECT_EQ(Shown("Preset"), "A: Warm*");
    gui->PresetModifiedReset(eSetupB);
    EXPECT_EQ(Shown("Preset"), "A: Warm*");
    gui->PresetModifiedReset(eSetupActive);
    EXPECT_EQ(Shown("Preset"), "A: Warm");
    // One pass does not settle the window: it still asks for a redraw before the second and is
    // done after it.
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_TRUE(gui->NeedToRedrawGUI());
        Draw();
    }
    EXPECT_FALSE(gui->NeedToRedrawGUI());
}

TEST_F(StandardGUINotifications, WaitForThePassWhenTheyComeFromOtherThreads) {
    plugin.Broadcaster()->ActiveSideChainChanged(false);
    // Joining at once makes sure that both were sent, so the old texts below mean they are held,
    // not late.
    std::thread([&] {
        plugin.Broadcaster()->PresetModified(eSetupA);
        plugin.Broadcaster()->ActiveSideChainChanged(true);
    }).join();
    EXPECT_EQ(Shown("Preset"), "A: Default Preset");
    EXPECT_EQ(Shown("SideChain"), "off");
    Draw();
    EXPECT_EQ(Shown("Preset"), "A: Default Preset*");
    EXPECT_EQ(Shown("SideChain"), "on");

    TestView test;
    gui->ActivateWindow(test.view);
    std::binary_semaphore isNamed{0}, isDrawn{0};
    std::thread host([&] {
        const KCAlgorithmLocker lock(plugin); // it goes on restoring a project
        plugin.SetSetupName(KCFixedString<127>("Warm"));
        isNamed.release();
        // Draw must not wait for the lock held here; if it did, this would time out and fail
        // instead of hanging.
        EXPECT_TRUE(isDrawn.try_acquire_for(std::chrono::seconds(5)));
    });
    isNamed.acquire();
    Draw();
    isDrawn.release();
    host.join();
    // The name could not be taken in while the lock was held, so the window goes on asking for a
    // pass.
    EXPECT_TRUE(gui->NeedToRedrawGUI());
    Draw();
    EXPECT_EQ(Shown("Preset"), "A: Warm*");
    // The view is a local and the fixture's window outlives it, so the window has to let go of it
    // here.
    gui->DeactivateWindow();
}

TEST(StandardGUIDisabledMode, FollowsOtherThreadsAndTheSetup) {
    TestGUI gui(R"(<Control_List><cCONTROLLER Name="Knob"><Class Type="Box"/><ParameterList>
        <Param Name="Gain" UpdateGraphics="true"/><Param Name="Freq"/></ParameterList></cCONTROLLER></Control_List>)",
                R"(<Params><Parameter Name="Gain"/><Parameter Name="Freq"/></Params>)");
    TestPlugin& plugin = *gui.instance.plugin;
    std::thread([&] { plugin.GetParam(0)->UpdateDisabledMode(true, eSetupA); }).join();
    EXPECT_FALSE(gui.Box("Knob")->IsDisabled());
    kvGS::KCGraphicStreamBinaryWriter writer;
    gui->GetDrawInstructions(writer);
    EXPECT_TRUE(gui.Box("Knob")->IsDisabled());
    for (const bool disabled : {false, true}) {
        // Gain starts out disabled in setup A alone, so the first swap enables the knob in A and
        // the second disables it again.
        std::swap(plugin.GetParam(0)->bDisabled[eSetupA], plugin.GetParam(0)->bDisabled[eSetupB]);
        plugin.Broadcaster()->ActiveSetupChanged(eSetupA);
        EXPECT_EQ(gui.Box("Knob")->IsDisabled(), disabled);
    }
    plugin.GetParam(1)->bDisabled[eSetupB] = true; // and the other one in setup A
    plugin.Broadcaster()->ActiveSetupChanged(eSetupA);
    EXPECT_TRUE(gui.Box("Knob")->IsDisabled());
}

} // namespace
