/*
 * Checks how a plug-in creates, updates, draws and closes its windows, and what it tells the host
 * about screens, menus and graphs. The tests build a GUI from short XML descriptions, drive it
 * through idle calls or mouse events, and read the log that its test controls keep. Several tests
 * are about the instance's lock: they try to take it from a second thread, because the thread that
 * holds it may enter again and would notice nothing.
 */
#include "Algorithm/AlgorithmGUIs.h"

#include "Platform/windows.h"
#include "PluginView/Menus/Menu.h"
#include "support/StreamRecords.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// With one parameter in the list, Gain has id 0 and id 1 is the first that does not exist.
const char* const kGain = R"(<P><Parameter Name="Gain"><Scale><Minimum>-18</Minimum><Maximum>18</Maximum>
    <Resolution>0.1</Resolution><ScaleType>linear</ScaleType></Scale></Parameter></P>)";
const char* const kGainBox = R"(<cCONTROLLER Name="Gain"><Class Type="Box"/><ParameterList>
    <Param Name="Gain" UpdateGraphics="true"/></ParameterList></cCONTROLLER>)";

TEST(AlgorithmGUIs, AWindowShowsWhatHappenedWhileItWasClosed) {
    TestGUI gui(kGainBox, kGain);
    TestPlugin& plugin = *gui.instance.plugin;
    plugin.DisposeGuiAndRemoveFromMap("Primary");
    EXPECT_EQ(plugin.GetGUIPtr("Primary"), nullptr);
    // The change returns a chain of buffers that the caller has to pass on. SendAndFreeBuffers
    // sends and releases it, here while there is no window to hear of the change.
    KTBuffers* chain = plugin.UpdateParamState(0, 300, false);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    plugin.DoIdle(0);

    KCResKey description("GUIXML", 1000);
    // Creating a window under a name that is already in the map succeeds and adds no second entry.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(plugin.CreateGuiAndAddToMap(gui.instance.container, description, "Primary"), 0);
    EXPECT_EQ(plugin.GetStandardGUIMap().size(), 1U);
    // What the control logged while it was created is dropped, so the next entry can come from
    // nothing but the idle call.
    gui.Box("Gain")->log.clear();
    plugin.DoIdle(3);
    EXPECT_EQ(gui.Box("Gain")->log, "value:0 ");
    plugin.DoIdle(3); // the plug-in has cleared the mark
    EXPECT_EQ(gui.Box("Gain")->log, "value:0 ");
    plugin.DoIdle(0);
    EXPECT_EQ(gui.Box("Gain")->log, "value:0 value:0 ");
}

TEST(AlgorithmGUIs, DisplaysWaitForNobody) {
    const TestGUI gui(kGainBox, kGain);
    TestPlugin& plugin = *gui.instance.plugin;
    EXPECT_EQ(plugin.UpdateDisplay(1), -18001);
    const KCAlgorithmLocker lock(plugin);
    // The main thread holds the lock and waits in join, so an UpdateDisplay that waited for the
    // lock would hang the test. It has to give up with an error, while the same call from the
    // lock's owner succeeds.
    std::thread([&] { EXPECT_EQ(plugin.UpdateDisplay(0), eFailedToLockAlg); }).join();
    EXPECT_EQ(plugin.UpdateDisplay(0), 0);
}

/// Notes when others may change it while it is shown.
struct Probe : TestControl {
    using TestControl::TestControl;
    void UpdatePointerSelf(size_t) override { Look(); }
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter&) override {
        Look();
        return 0;
    }
    // Writes to the log if another thread can take the lock at this moment. The locker adopts the
    // lock that TryLockAlg took and releases it at the end of the scope, and join lets the log be
    // read afterwards without a race.
    void Look() {
        std::thread([this] {
            cALGORITHM& alg = *GetGUI()->GetAlg();
            if (!alg.TryLockAlg()) return;
            const KCAlgorithmLocker lock(alg, std::adopt_lock);
            log += "unlocked ";
        }).join();
    }
};
struct ProbeGUI : CStandardGUI_X {
    using CStandardGUI_X::CStandardGUI_X;
    // Makes a Probe for each control that is asked for here, whatever class its description names.
    KCGUIControl* CreateSpecificControls(const KCFixedStringBase&) override { return new Probe(this); }
};

TEST(AlgorithmGUIs, WithoutAViewNobodyChangesWhatIsShown) {
    const TestGUI<ProbeGUI> gui(kGainBox, kGain);
    gui.Box("Gain")->log.clear();
    gui.instance.plugin->DoIdle(3);
    kvGS::KCGraphicStreamBinaryWriter writer;
    gui->GetDrawInstructions(writer);
    // An empty log means that no look during the idle call or the drawing found the lock free.
    EXPECT_EQ(gui.Box("Gain")->log, "");
}

TEST(AlgorithmGUIs, AWindowThatClosesEndsItsGesturesWithoutTheLock) {
    TestGUI gui(
        R"(<Control_List><cCONTROLLER Name="Gain"><ControlRect left="0" top="0" width="50" height="50"/>
        <Class Type="Box"/><MaxSelection>3</MaxSelection><Flags><Automatable/></Flags><ParameterList>
        <Param Name="Gain" LeadParam="true"><RegisterType>MouseVertical</RegisterType></Param>
        </ParameterList></cCONTROLLER></Control_List>)",
        kGain);
    TestPlugin& plugin = *gui.instance.plugin;
    plugin.SetAutomationRefCons(0, 1, 1);
    int releases = 0;
    // Counts a release only if a second thread gets the lock during the call. One release is
    // therefore proof of two things: the gesture ended once, and the lock was free at that time.
    gui.instance.host.onOther = [&](const FakeHost::Entry& call) {
        if (call.operation != KPAPI_PROCESS_MEMORY::eHostAutomationRelease) return;
        std::thread([&] { // it may be what the host waits for
            if (!plugin.TryLockAlg()) return;
            const KCAlgorithmLocker lock(plugin, std::adopt_lock);
            ++releases;
        })
            .join();
    };
    PluginViewManager::KCEventData event;
    // The point lies inside the control's 50 by 50 rectangle, so the press starts a gesture. No
    // mouse-up follows, and closing the window has to end it.
    event.SetMouseLocation({20, 20});
    event.SetMouseClickCount(PluginViewManager::eClickSingle);
    event.SetMouseButtonPressed(PluginViewManager::eMouseButtonLeft, true);
    gui->DoMouseDownBase(&event);
    plugin.DisposeGuiAndRemoveFromMap("Primary");
    EXPECT_EQ(releases, 1);
}

// Makes GetScreenIndexForPoint public for the test.
struct ScreenPlugin : TestPlugin {
    using TestPlugin::GetScreenIndexForPoint;
    using TestPlugin::TestPlugin;
};

TEST(AlgorithmGUIs, PointsLieOnScreens) {
    const TestInstance instance;
    KTResContainerType* container = instance.container;
    const ScreenPlugin plugin(instance.info, container);
    // The list of screens is shared by the whole process, so it is kept here and put back at the
    // end for the tests that follow.
    const std::vector<platform::screen> screens = platform::screens();
    platform::set_screens({{{0, 0, 1920, 1080}}, {{1920, 0, 3200, 1024}}});
    // The right and bottom edges belong to no screen or to the next one: x = 1919 is the last
    // column of screen 0 and 1920 the first of screen 1. Screen 1 is 1024 high, so y = 1024 lies
    // below it.
    EXPECT_EQ(plugin.GetScreenIndexForPoint({1919, 1079}), 0);
    EXPECT_EQ(plugin.GetScreenIndexForPoint({1920, 0}), 1);
    EXPECT_EQ(plugin.GetScreenIndexForPoint({1920, 1024}), -1);
    platform::set_screens(screens);
}

TEST(AlgorithmGUIs, PagesNeedTheMainGUI) {
    const TestGUI gui("");
    TestPlugin& plugin = *gui.instance.plugin;
    EXPECT_EQ(plugin.ShowAllHTMLs(), 0);
    // Reading this value carries out the action and returns its result. The default of -1 differs
    // from the expected 0, so the 0 cannot be the default.
    EXPECT_EQ(plugin.GetPluginValue_int32_t("HideAllHTMLs", -1), 0);
    gui->Dispose();
    EXPECT_EQ(plugin.HideAllChildWindows(), eMemNullPointer);
    plugin.DisposeAdditionalGUIs();
    EXPECT_EQ(plugin.HideAllHTMLs(), -3521);
    for (const char* key : {"ShowAllHTMLs", "GUI_System_ExecuteSwitch"})
        EXPECT_EQ(plugin.GetPluginValue_int32_t(key, 0), -3521);
}

TEST(AlgorithmGUIs, MenusAndGraphsForTheHost) {
    const TestGUI gui("", kGain);
    TestPlugin& plugin = *gui.instance.plugin;
    PluginViewManager::KCMenuItemInfo item;
    plugin.FillMenuItemInfo(0, item);
    EXPECT_EQ(item.flags, 24U);
    // The user data is the parameter's state itself, cast to the size of a pointer, and must not
    // be followed as an address.
    EXPECT_EQ(reinterpret_cast<intptr_t>(item.GetUserData()), intptr_t(plugin.GetParamState(0)));

    plugin.GetCD().shortName = "Test";
    kvGS::KCGraphicStreamBinaryWriter writer;
    EXPECT_EQ(plugin.GetGraphDataAsGraphicStream(writer), 0);
    const StreamRecords records(writer);
    // A plug-in without graph data still gives a complete stream, whose opening record carries the
    // short name.
    EXPECT_EQ(records.Names(), "BeginStream EndStream");
    EXPECT_STREQ(records.As<kvGS::SGSStream>(0).label, "Test");
}

} // namespace
