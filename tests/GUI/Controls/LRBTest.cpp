/*
 * Checks a selector whose left box, right box and link between them decide which channel's
 * parameters other controls are bound to. Clicks go straight to the selector, the GUI executes the
 * buffers that come back, and the tests then read the registrations of the dependent controls, the
 * images and the selector's state. An automation control in the plug-in keeps its own
 * registrations while windows come and go, so a new window can learn the channel from it.
 */
#include "GUI/Controls/LRB.h"

#include "Automation/AutomationControl.h"
#include "GUI/ControlBase/StaticText.h"
#include "support/StreamRecords.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// These are indices into the parameters that Params() writes, so both lists must keep the same
// order.
enum KEParam : size_t { eFreqLeft, eFreqRight, eGainLeft, eGainRight, eCommon, eSelector };

// A resolution of 4 leaves room for the selector's states 0 to 3.
std::string Params() {
    std::string params;
    for (const char* name : {"L", "R", "GL", "GR", "C", "Selector"})
        params += std::string("<Parameter Name='") + name +
                  "'><Scale><ScaleType>toggle</ScaleType><Resolution>4</Resolution></Scale></Parameter>";
    return "<Params>" + params + "</Params>";
}

// The fixed state and the value window are there so that tests can see what becomes of them when a
// control is bound anew.
std::string Param(const std::string& name, const std::string& attributes = "") {
    return "<Param Name='" + name + "' UpdateGraphics='true' " + attributes +
           "><RegisterType>MouseDown</RegisterType><RegisterType State='1'>FixedState</RegisterType>"
           "<TextWin Type='Value'/></Param>";
}
std::string Control(const std::string& name, const std::string& type, const std::string& params) {
    return "<cCONTROLLER Name='" + name + "'><Class Type='" + type + "'/><ParameterList>" + params +
           "</ParameterList></cCONTROLLER>";
}

/// A selector at the corner: the left box from 0 to 20, the link up to 30, and the right box up to 50.
const std::string kControls =
    R"(<Control_List><cCONTROLLER Name="LRB"><ControlRect left="0" top="0" width="50" height="20"/>
    <MaxSelection>3</MaxSelection><DependentsList><Dependent>Freq</Dependent><Dependent>GainKnob</Dependent>
    <Dependent>Lost</Dependent></DependentsList><Class Type="LRB">
    <LeftBox left="0" top="0" width="20" height="20"/><RightBox left="30" top="0" width="20" height="20"/>
    <Image Type="LRB_LEFT_OFF" ResID="10"/><Image Type="LRB_LEFT_ON" ResID="11"/>
    <Image Type="LRB_RIGHT_OFF" ResID="20"/><Image Type="LRB_RIGHT_ON" ResID="21"/>
    <Image Type="LRB_nCHANS_OFF" ResID="30"/><Image Type="LRB_nCHANS_ON" ResID="31"/></Class>
    <ParameterList><Param Name="Selector"><RegisterType>User1</RegisterType></Param></ParameterList>
    </cCONTROLLER>)" +
    Control("Freq", "Toggle", Param("L") + Param("C", "IgnoreLRB='true'") + Param("R")) +
    Control("GainKnob", "Box", Param("GL") + Param("GR")) + "</Control_List>";

/// An automation control for "Freq".
struct Plugin : TestPlugin {
    using TestPlugin::TestPlugin;
    // Only "Freq" is found here, so the selector has to cope with a null pointer for its other
    // dependents.
    KCAutomationControl* GetAutomationControlByName(const char* name) override {
        return freq.GetName() == name ? &freq : nullptr;
    }
    // The id counts as held only after onTouch has run. A release from inside that callback
    // therefore comes too early and erases nothing, and the id stays held until another release
    // follows.
    void Touch(size_t id) override {
        TestPlugin::Touch(id);
        if (onTouch) onTouch(id);
        held.insert(id); // another automation control hears of it last
    }
    void Release(size_t id) override {
        held.erase(id);
        TestPlugin::Release(id);
    }
    std::set<size_t> held;
    std::function<void(size_t)> onTouch; ///< what the host does then
    KCAutomationControl freq;
};

struct LRB : testing::Test {
    // The descriptions must be in the bundle before the plug-in starts. The automation control
    // gets its name and both channels before the window opens, because a new selector takes its
    // channel from there.
    explicit LRB(const std::string& skins = "") {
        instance.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'>" + kControls + "</GUITree>");
        if (!skins.empty()) instance.bundle.Write("Skin/1000.xml", skins);
        instance.plugin = std::make_unique<Plugin>(instance.info, instance.container);
        instance.Start();
        Automation().SetName(KCFixedString<31>("Freq"));
        for (const size_t param : {eFreqLeft, eFreqRight}) {
            KCParamRegistrationData registration(instance.plugin.get(), param, false, KCRegisterInfo());
            Automation().Register(registration);
        }
        Open();
    }
    ~LRB() override {
        instance.plugin->DisposeAdditionalGUIs();
        Automation().UnRegisterAll();
    }
    // The old window is disposed of before the new one is made, so controls found earlier must be
    // looked up again.
    void Open() {
        instance.plugin->DisposeAdditionalGUIs();
        gui = new CStandardGUI_X(instance.container, "Primary");
        gui->InitGui(instance.plugin.get(), KCResKey("GUIXML", 1000));
        gui->FinishCreate();
        instance.plugin->SetGUIPointer("Primary", gui);
    }
    KCAutomationControl& Automation() { return static_cast<Plugin&>(*instance.plugin).freq; }
    KCGUIControl& Control(const char* name) { return *gui->GetControlPtrByName(name); }

    /// The state that the selector reports.
    double Click(short x) {
        PluginViewManager::KCEventData event;
        event.SetMouseLocation({x, 10});
        bool hideCursor = false;
        // The click only returns a chain of buffers. The state may be read once the GUI has
        // executed it.
        KTBuffers* chain = Control("LRB").MouseDownSelf(&event, nullptr, hideCursor);
        gui->ExecuteAndDisposeBuffer(chain);
        return instance.plugin->GetParamState(eSelector);
    }
    static std::vector<size_t> Bound(const KCBaseControl& control) {
        std::vector<size_t> params;
        for (const KCParamRegistrationData& registration : control.GetParamRegDataVec())
            params.push_back(registration.GetParamID());
        return params;
    }
    std::vector<size_t> Freq() { return Bound(Control("Freq")); }
    std::vector<size_t> Gain() { return Bound(Control("GainKnob")); }
    // The ids come in drawing order: link, left box, right box. So 31, 11, 20 reads as link on,
    // left on, right off.
    std::vector<int> Images() {
        kvGS::KCGraphicStreamBinaryWriter writer;
        Control("LRB").GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::vector<int> images;
        for (size_t i = 0; i < records.size(); ++i)
            if (records.As<kvGS::SGSCommandHeader>(i).code == kvGS::eDrawImage)
                images.push_back(records.As<kvGS::SGSDrawImage>(i).ResID);
        return images;
    }

    using KTParams = std::vector<size_t>;
    TestInstance instance{Params()};
    CStandardGUI_X* gui = nullptr;
};

// Each is a horizontal position inside its area: 0 to 20, 20 to 30 and 30 to 50.
constexpr short kLeft = 5, kLink = 25, kRight = 35;

// In the selector's state, 1 stands for the link and 2 for the right channel, so 3 is right and
// linked. The list of dependents also names "Lost", which no control answers to, and the others
// must still follow.
TEST_F(LRB, BindsItsDependentsToTheChannel) {
    EXPECT_EQ(Images(), (std::vector{31, 11, 20}));
    EXPECT_EQ(Freq(), (KTParams{eFreqLeft, eCommon, eFreqRight}));
    EXPECT_EQ(Click(kLink), 0);
    EXPECT_EQ(Freq(), (KTParams{eFreqLeft, eCommon}));
    EXPECT_EQ(Gain(), (KTParams{eGainLeft}));
    EXPECT_EQ(Click(kRight), 2);
    // The chosen channel comes first and the other one last, if linked. The common parameter
    // ignores the selector and keeps the second place.
    EXPECT_EQ(Freq(), (KTParams{eFreqRight, eCommon}));
    // GainKnob keeps the left parameter first whatever is chosen; only the link adds or removes
    // the right one.
    EXPECT_EQ(Gain(), (KTParams{eGainLeft}));
    EXPECT_EQ(Images(), (std::vector{30, 10, 21}));
    EXPECT_EQ(Click(kLink), 3);
    EXPECT_EQ(Freq(), (KTParams{eFreqRight, eCommon, eFreqLeft}));
    EXPECT_EQ(Gain(), (KTParams{eGainLeft, eGainRight}));
    // A click on the side that is already chosen changes nothing.
    EXPECT_EQ(Click(kRight), 3);
    EXPECT_EQ(Click(kLeft), 1);
    EXPECT_EQ(Freq(), (KTParams{eFreqLeft, eCommon, eFreqRight}));
}

/// Only the chosen channel is shown, and a click sets both.
TEST_F(LRB, ThePassiveChannelShowsNothing) {
    for (const short click : {kRight, kLink, kLink}) {
        // Fetched anew in each round, as the click at its end binds the control again. The rounds
        // see left linked, right linked and right alone. In the last one two registrations remain,
        // and the final one is the common parameter, which keeps its window.
        const auto& registrations = Control("Freq").GetParamRegDataVec();
        EXPECT_NE(registrations[0].GetValueWin(), nullptr);
        EXPECT_EQ(registrations.back().GetValueWin() != nullptr, registrations.size() == 2);
        for (const KCParamRegistrationData& registration : registrations)
            EXPECT_EQ(registration.GetFixedState(), 1);
        Click(click);
    }
}

TEST_F(LRB, ANewWindowShowsTheChannelThatAutomationTurns) {
    Click(kLink);
    Click(kRight);
    Click(kLink);
    // The automation control lists the chosen channel first and outlives the window, so the next
    // window starts on the right, linked.
    EXPECT_EQ(Bound(Automation()), (KTParams{eFreqRight, eFreqLeft}));
    Open();
    EXPECT_EQ(Images(), (std::vector{31, 10, 21}));
    EXPECT_EQ(Freq(), (KTParams{eFreqRight, eCommon, eFreqLeft}));
}

// Touching a control tells the host of one parameter after another, and the host may click the
// selector in between. What was touched by then must still be released, even if the control is no
// longer bound to it.
TEST_F(LRB, WhatIsHeldIsReleasedThoughTheControlHasLostIt) {
    auto& plugin = static_cast<Plugin&>(*instance.plugin);
    const auto clickWhileTheHostHearsOf = [&](size_t heard, short click, bool letsGo = false) {
        plugin.onTouch = [&](size_t param) {
            if (param == heard) Click(click);
            if (param == heard && letsGo) Control("Freq").Release();
        };
        Control("Freq").Touch();
        Control("Freq").Release();
        EXPECT_TRUE(plugin.held.empty()) << heard << ", " << click;
    };
    // The click unlinks the channels while the left one is being touched, so the right one is
    // dropped before its turn and never touched.
    clickWhileTheHostHearsOf(eFreqLeft, kLink);
    EXPECT_EQ(plugin.touched, (KTParams{eFreqLeft, eCommon}));
    // Now the control loses the very parameter whose touch is under way.
    clickWhileTheHostHearsOf(eFreqLeft, kRight);
    Click(kLink);
    // The right channel leads since the click before, so the left one is touched last and dropped
    // at that moment.
    clickWhileTheHostHearsOf(eFreqLeft, kLink); // the last one now
    Click(kLink);
    // Here the control is also released from within the callback, before the plug-in counts the
    // parameter as held.
    clickWhileTheHostHearsOf(eFreqLeft, kLink, true);
}

struct SkinnedLRB : LRB {
    // The leading colons pick the free function that writes XML; inside the class the bare name
    // would find the member that looks controls up.
    SkinnedLRB()
        : LRB("<Skins><Skin Name='Dark' FatherName='Default'><Control_List>" +
              ::Control("Freq", "TextKnob", Param("L") + Param("R")) + "</Control_List></Skin></Skins>") {}
};

// The skin replaces "Freq" with a control that has no common parameter. It has to take over the
// right channel already chosen, follow later clicks, and hand the current binding back when the
// default skin returns.
TEST_F(SkinnedLRB, ASkinsOwnControlsFollow) {
    Click(kLink);
    Click(kRight);
    gui->UpdateSkin("Dark");
    EXPECT_EQ(Control("Freq").GetControlClass(), "TextKnob");
    EXPECT_EQ(Freq(), (KTParams{eFreqRight}));
    Click(kLink);
    EXPECT_EQ(Freq(), (KTParams{eFreqRight, eFreqLeft}));
    gui->UpdateSkin("Default");
    EXPECT_EQ(Freq(), (KTParams{eFreqRight, eCommon, eFreqLeft}));
    EXPECT_EQ(Control("Freq").GetParamRegDataVec()[2].GetValueWin(), nullptr);
}

} // namespace
