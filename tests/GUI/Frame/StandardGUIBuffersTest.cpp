#include "GUI/Frame/StandardGUIBuffers.h"

#include "PluginView/TextBox.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"

#include <gtest/gtest.h>

namespace {

struct StandardGUIBuffers : testing::Test, ControlCase {
    StandardGUIBuffers() : ControlCase(kGain) {}

    KTBuffers* Change(double state) { return plugin.UpdateParamState(0, state, false); }
};

TEST_F(StandardGUIBuffers, SendEachChainOnce) {
    KTBuffers* chain = gui.ChainBuffers(nullptr, nullptr);
    gui.ExecuteAndDisposeBuffer(chain);
    EXPECT_TRUE(instance.host.log.empty());

    for (const double state : {100, 200}) chain = gui.ChainBuffers(chain, Change(state));
    chain = gui.ChainBuffers(chain, nullptr);
    gui.ExecuteAndDisposeBuffer(chain);
    EXPECT_EQ(chain, nullptr);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1U);
    EXPECT_TRUE(instance.host.live.empty());
}

TEST_F(StandardGUIBuffers, GoOnAfterTheHostHasFailed) {
    KTBuffers* const lost = Change(100);
    KTBuffers* const next = Change(200);
    plugin.SetExecCallBack([](int, int64_t, void*, void*, void*) { return -1; }, 0);
    EXPECT_EQ(gui.ChainBuffers(nullptr, lost), nullptr);
    plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    EXPECT_EQ(gui.ChainBuffers(nullptr, next), next);
}

TEST_F(StandardGUIBuffers, TellTheHostOfTextBoxes) {
    KSActivateTextBoxParams params;
    EXPECT_EQ(gui.HandleTextBoxCallback(params), -1); // it doesn't know them
    EXPECT_EQ(instance.host.log.back().operation, 108);
    EXPECT_EQ(instance.host.log.back().a, &params);
    gui.ForgetAlg();
    EXPECT_EQ(gui.HandleTextBoxCallback(params), 0);
}

TEST(AssignMode, MarksAutomatableControlsAndNothingElse) {
    TestInstance instance;
    instance.Start();
    InputGUI gui(instance);
    TestControl& knob = gui.Add("Knob", {0, 0, 20, 20});
    TestControl& lamp = gui.Add("Lamp", {0, 0, 20, 20});
    knob.SetControlFlag("Automatable", true);
    gui.SetAssignMode(true);
    for (const int level : {3, 0, 3}) {
        gui.Click(10, 10);
        EXPECT_EQ(knob.GetSelection(), level);
        EXPECT_EQ(lamp.GetSelection(), 0);
        ASSERT_EQ(instance.host.Operations(), std::vector<int>{87});
        EXPECT_EQ(instance.host.log[0].a, reinterpret_cast<void*>(1212));
        EXPECT_EQ(instance.host.log[0].b,
                  reinterpret_cast<void*>(-1)); // the host has no control of this name
        instance.host.Forget();
    }
    gui.Key(PluginViewManager::eKeyCodeTab);
    gui.Key(PluginViewManager::eKeyCodeUp);
    EXPECT_EQ(Heard(knob), "");
    gui.SetAssignMode(false);
    EXPECT_EQ(knob.GetSelection(), 0);
}

} // namespace
