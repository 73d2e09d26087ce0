/*
 * Drives the automation side of a plug-in from three directions: the host setting control values,
 * MIDI events, and the plug-in's own notifications. A fixture writes a GUI description, starts the
 * plug-in and registers each control with a fake host, whose log and hooks show what is told, in
 * which order and under which lock. The rule behind many tests is that values go out while the
 * algorithm's lock is held, whereas touches and releases go out without it, because the host may
 * wait for another thread or even end the plug-in during them. Gestures of the user and of the
 * instance on one control must merge into one touch and one release.
 */
#include "Automation/AutomationManager.h"

#include "Automation/AutomationControl.h"
#include "Automation/AutomationInfo.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"
#include "support/TestGUI.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gmock/gmock.h>

#include <array>
#include <chrono>
#include <future>
#include <thread>

namespace {

using namespace KPAPI_PROCESS_MEMORY;
using kvMIDI::KelvoMidiEvent;
using testing::ElementsAre;

// Both flags are set, so that the control can be automated and attached to MIDI. What is passed as
// more lands after the parameter list, as a MIDI group or a control surface does.
std::string Control(const char* name, const char* param, const char* more = "") {
    return std::string("<cCONTROLLER Name='") + name +
           "'><Flags><Automatable/><CanAttachToMIDI/></Flags><ParameterList><Param Name='" + param +
           "' LeadParam='true'/></ParameterList>" + more + "</cCONTROLLER>";
}

/// A host that automates "Level", which is continuous, "Mode", which has 5 states, and "Solo" with 2.
class Automation : public testing::Test {
protected:
    // Registers each control after the start, with 100 plus its index as the host's reference. A
    // control that is not registered sends no touches, so a test that calls
    // SetAutomationRefCons(0, 0, 0) plays a host that has left.
    void Start(const std::string& description) {
        instance.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'>" + description + "</GUITree>");
        instance.Start(2);
        for (int i = 0; i < int(plugin.GetNumAutomationControllers()); ++i)
            plugin.SetAutomationRefCons(i, 1, 100 + i);
    }
    // Control 0 leads parameter 0 and control 1 leads parameter 1. Tests that use this may
    // therefore write the same number for a control and for its parameter.
    void StartWithBoth() {
        Start("<Control_List>" + Control("Level", "Level") + Control("Mode", "Mode") + "</Control_List>");
    }
    std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (unsigned i = 0; i < plugin.GetNumAutomationControllers(); ++i)
            names.emplace_back(plugin.GetAutomationControl(i)->GetName().view());
        return names;
    }
    // Byte 1 is the controller or note number and byte 2 its value or velocity. The kind of event
    // travels as an argument of its own, so byte 0 stays 0.
    void Send(KelvoMidiEvent::MidiEventType type, unsigned char number, unsigned char value) {
        const unsigned char data[4] = {0, number, value, 0};
        KelvoMidiEvent event(0, 0, unsigned(type), 3, data, nullptr);
        EXPECT_EQ(plugin.MidiProcessInput(event), 0);
    }

    // The IDs follow the order here: Level 0, Mode 1, Solo 2, Trim 3. The state of a continuous
    // one runs from 0 to 1000, so 600 on Level is 60.0; a toggle's state is its position, 0 to 4
    // for Mode.
    TestInstance instance{R"(<Params>
        <Parameter Name="Level"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>
            <Resolution>0.1</Resolution></Scale><DisplayFunction>DisplayFloat1</DisplayFunction></Parameter>
        <Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType><Resolution>5</Resolution></Scale></Parameter>
        <Parameter Name="Solo"><Scale><ScaleType>toggle</ScaleType><Resolution>2</Resolution></Scale></Parameter>
        <Parameter Name="Trim"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>
            <Resolution>0.1</Resolution></Scale></Parameter>
        </Params>)"};
    // Bound to the plug-in the instance was built with. A test that replaces instance.plugin has
    // to go through the instance from then on.
    TestPlugin& plugin = *instance.plugin;
};

TEST_F(Automation, ControlsStandInTheRequestedOrder) {
    // The placeholder entry gives one control for each number from InitIndex on, here 1 and 2.
    // "Once" has no placeholder, so its Num of 3 still gives one. Level was not asked for and
    // comes last; Mode, though second in the list, is control 0.
    Start("<ControlOrder_List><ControlOrder><Control Name='Mode'/><Dummy/>"
          "<Control Name='Band ReplaceByIndex Gain' Num='2' InitIndex='1'/><Control Name='Once' Num='3'/>"
          "</ControlOrder></ControlOrder_List><Control_List>" +
          Control("Level", "Level") + Control("Mode", "Mode") + "</Control_List>");
    EXPECT_THAT(Names(), ElementsAre("Mode", "Dummy", "Band 1 Gain", "Band 2 Gain", "Once", "Level"));
    size_t param = 0;
    EXPECT_EQ(plugin.ControlLeadParamID(0, param), 0);
    EXPECT_EQ(param, 1u);
    EXPECT_EQ(plugin.ControlLeadParamID(6, param), eOutOfRangeNumber);

    // One without a parameter answers, and moves nothing.
    double value = 7;
    EXPECT_EQ(plugin.SetControllerValue(1, 500), 0);
    EXPECT_EQ(plugin.ControlStateFromRealWorldValue(1, 50, value), 0);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(plugin.SetControllerValue(6, 500), kNoSuchControl);
}

TEST_F(Automation, TheHostTurnsParametersAndHearsOfThem) {
    StartWithBoth();
    instance.host.Forget();
    // Whatever the host is sent here must leave under the lock, so that two threads cannot deliver
    // their values in the wrong order.
    instance.host.onSend = [this] { EXPECT_TRUE(plugin.IsLockedByMe()) << "an older value may come last"; };
    EXPECT_EQ(plugin.SetControllerValue(0, 600), 0);
    EXPECT_EQ(plugin.GetParamState(0), 600);
    EXPECT_TRUE(instance.host.live.empty());
    EXPECT_EQ(instance.host.Count(eHostExecute), 1u);

    // Touches do not add up: the second says nothing to the host, and a single release ends the
    // gesture.
    plugin.Touch(0);
    plugin.Touch(0);
    plugin.Release(0);
    EXPECT_EQ(instance.host.Count(eHostAutomationTouch), 1u);
    EXPECT_EQ(instance.host.Count(eHostAutomationRelease), 1u);

    ControllerAutomationInfoVer11 info;
    // The record carries the control's index in and its description out. Zero states stands for a
    // continuous control, and a record of another version is refused.
    info.m_ControlIndex = 0;
    EXPECT_EQ(plugin.GetControlAutomationInfo(&info), 0);
    EXPECT_EQ(info.m_State, 600);
    EXPECT_STREQ(info.m_ValueText, "60.0");
    EXPECT_TRUE(info.m_IsAutomatable);
    EXPECT_EQ(info.m_NumStates, 0);
    info.m_ControlIndex = 1;
    EXPECT_EQ(plugin.GetControlAutomationInfo(&info), 0);
    EXPECT_EQ(info.m_NumStates, 5);
    info.m_Version = 10;
    EXPECT_EQ(plugin.GetControlAutomationInfo(&info), kOtherRecordVersion);
}

TEST_F(Automation, TheHostHearsOfTouchesAndReleasesInTurn) {
    StartWithBoth();
    std::string heard;
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        if (call.operation == eHostAutomationRelease) heard += "release ";
        if (call.operation != eHostAutomationTouch) return;
        heard += "touch ";
        // Another thread releases while the host is still inside the touch. The join would never
        // return if the host were called under a lock that Release needs, and the release may be
        // told only after the touch has been heard.
        std::thread([&] { plugin.Release(0); }).join();
        heard += "heard ";
    };
    plugin.Touch(0);
    EXPECT_EQ(heard, "touch heard release ");

    instance.host.onOther = nullptr;
    instance.host.Forget();
    plugin.Touch(0);
    // The touch ends with the registration: the release made while the host is away is not told,
    // and the next touch starts a new gesture. The log is thus touch, then touch and release.
    plugin.SetAutomationRefCons(0, 0, 0); // the host leaves, and comes back
    plugin.Release(0);
    plugin.SetAutomationRefCons(0, 1, 100);
    plugin.Touch(0);
    plugin.Release(0);
    EXPECT_THAT(instance.host.Operations(),
                ElementsAre(eHostAutomationTouch, eHostAutomationTouch, eHostAutomationRelease));
    plugin.SetAutomationRefCons(0, 0, 0);
    // A touch made while the host is away does not count as held when it returns. NotifyAutomation
    // must then close its own gesture, which brings the releases from 1 to 2.
    plugin.Touch(0);
    plugin.SetAutomationRefCons(0, 1, 100);
    plugin.NotifyAutomation(0);
    EXPECT_EQ(instance.host.Count(eHostAutomationRelease), 2u);
    instance.host.Forget();
    bool hasLeft = false;
    instance.host.onOther = [&](const FakeHost::Entry&) { // or does so while it hears of the touch
        // Acts on the first call alone, which is the outer touch; the calls that follow from it
        // pass through. After that first touch the host must be left with exactly one complete
        // pair.
        if (std::exchange(hasLeft, true)) return;
        plugin.SetAutomationRefCons(0, 0, 0);
        plugin.Release(0);
        plugin.SetAutomationRefCons(0, 1, 100);
        plugin.Touch(0);
        plugin.Release(0);
    };
    plugin.Touch(0);
    plugin.Touch(0);
    plugin.Release(0);
    EXPECT_THAT(instance.host.Operations(),
                ElementsAre(eHostAutomationTouch, eHostAutomationTouch, eHostAutomationRelease));

    // Reaches a member that is not public: naming it through the derived class yields a pointer to
    // member, which can then be applied to the plug-in itself. No Manager object is ever made.
    struct Manager : TestPlugin {
        static KCAutomationManager& Of(TestPlugin& plugin) {
            return *(plugin.*&Manager::m_AutomationManager);
        }
    };
    instance.host.onOther = [&](const FakeHost::Entry&) {
        plugin.Release(0);
        // The control is deleted while its own touch is still being told. Nothing may use it
        // afterwards, so the release is not sent.
        Manager::Of(plugin).DeleteAutomationControl(plugin.GetAutomationControl(0));
    };
    instance.host.Forget();
    plugin.Touch(0);
    EXPECT_THAT(instance.host.Operations(), ElementsAre(eHostAutomationTouch));
}

TEST_F(Automation, TheHostHearsOfValuesUnderTheLockAndOfTouchesWithoutIt) {
    StartWithBoth();
    // Collects breaches of the rule, so it stays empty when values come under the lock and touches
    // and releases come without it.
    std::string heard;
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        const bool isLocked = plugin.IsLockedByMe();
        if (call.operation == eHostAutomationValue && !isLocked) heard += "a value that may be old ";
        if (call.operation == eHostAutomationTouch && isLocked) heard += "a touch that others wait for ";
        if (call.operation == eHostAutomationRelease && isLocked) heard += "a release that others wait for ";
    };
    plugin.NotifyAutomation(0);
    plugin.NotifyAutomationAllParams();
    plugin.UpdateControlsFromParams(eSetupActive);
    plugin.UpdateParamRequestRealWorld(0, 50);
    plugin.GetAutomationControl(0)->SetMIDIControlID(7);
    plugin.GetAutomationControl(0)->SetMIDIEventType(KelvoMidiEvent::eControlChange);
    Send(KelvoMidiEvent::eControlChange, 7, 100);
    EXPECT_EQ(heard, "");
    // One from NotifyAutomation, two each from NotifyAutomationAllParams and
    // UpdateControlsFromParams, one from the changed parameter and one from MIDI: 1 + 2 + 2 + 1 +
    // 1.
    EXPECT_EQ(instance.host.Count(eHostAutomationValue), 7u);
}

TEST_F(Automation, WhatIsToldUnderTheLockComesInTurnOnceItIsGivenBack) {
    StartWithBoth();
    // With this set, UpdateControlsFromParams also sends touches and releases around its values.
    plugin.SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", true);
    std::string heard;
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        const bool isLocked = plugin.IsLockedByMe();
        if (call.operation == eHostAutomationTouch) heard += isLocked ? "!" : "T";
        if (call.operation == eHostAutomationValue) heard += isLocked ? "v" : "!";
        if (call.operation == eHostAutomationRelease) heard += isLocked ? "!" : "R";
        if (call.operation == eHostPresetEvent) heard += "P";
    };
    {
        // The plug-in queues what it has to tell until the locker gives the lock back. Even the
        // values wait, since they must keep their place behind a touch that cannot be sent yet;
        // each is then sent under the lock again.
        const KCAlgorithmLocker lock(plugin);
        plugin.Touch(0);
        plugin.Broadcaster()->PresetModified(eSetupA);
        plugin.NotifyParamValue(0);
        plugin.Release(0);
        plugin.NotifyAutomation(1);
        plugin.NotifyAutomationAllParams();
        plugin.UpdateControlsFromParams(eSetupActive);
        EXPECT_EQ(heard, "");
    }
    // In order: TPvR for the gesture with the preset event inside it, TvR for control 1, then TvR
    // twice as all parameters are told one by one. TTvvRR is the last call, which touches both
    // controls before the first value and releases both after the last.
    EXPECT_EQ(heard, "TPvRTvRTvRTvRTTvvRR");
}

// Runs five operations that touch controls, and has the host destroy the plug-in at the first
// touch. Each must return without going back to the plug-in, and no value may follow.
TEST(Instance, TheHostMayEndItWhenItHearsOfATouch) {
    using KTGUI = TestGUI<CStandardGUI_X>;
    constexpr void (*kWays[])(KTGUI&) = {
        [](KTGUI& gui) { gui.instance.plugin->NotifyAutomationAllParams(); },
        [](KTGUI& gui) {
            const unsigned char data[4] = {0, 7, 99, 0};
            KelvoMidiEvent event(0, 0, KelvoMidiEvent::eControlChange, 3, data, nullptr);
            gui.instance.plugin->MidiProcessInput(event); // moves both
        },
        [](KTGUI& gui) { gui->System_ExecuteUndo(2); },
        [](KTGUI& gui) {
            const CPublicAlg alg(gui.instance.plugin.get());
            Preset::CPresetsManager& presets = *alg.GetAlg()->GetPresetsManager();
            const FM::KCStPath file(presets.GetUserMenuPresetsFolder(alg), "Own.xps");
            // The preset is saved first so that the command has one in the user's folder to move
            // to.
            EXPECT_EQ(presets.SavePresetFromRedis(alg, file), 0);
            alg.GetAlg()->TextCommand("{command: load-next-or-prev-preset}", nullptr);
        },
        [](KTGUI& gui) {
            const CPublicAlg alg(gui.instance.plugin.get());
            Preset::CPresetInfo preset;
            alg.SaveToPreset(&preset, true, true, true, true);
            // The load is stopped halfway by the end of the plug-in, and reports that as a
            // cancellation.
            preset.SetAllLoadFlags(true);
            EXPECT_EQ(alg.GetAlg()->GetPresetsManager()->LoadPresetToPlugin(alg, preset, true),
                      eUserCanceled);
        },
    };
    for (const auto& way : kWays) {
        const auto param = [](const char* name) {
            return std::string("<Parameter Name='") + name +
                   "'><Scale><ScaleType>linear</ScaleType><Maximum>9</Maximum></Scale></Parameter>";
        };
        // Built anew on each pass, since the pass before has destroyed its plug-in.
        KTGUI gui("<Control_List>" + Control("Level", "Level") + Control("Trim", "Trim") + "</Control_List>",
                  "<Params>" + param("Level") + param("Trim") + "</Params>");
        TestPlugin& plugin = *gui.instance.plugin;
        plugin.SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", true);
        gui->CreateUndoManager();
        for (const int i : {0, 1}) {
            plugin.SetAutomationRefCons(i, 1, i);
            plugin.GetAutomationControl(unsigned(i))->SetMIDIEventType(KelvoMidiEvent::eControlChange);
            // Both controls listen to controller 7, so that one event has two controls to move and
            // the second is still due when the first touch ends everything.
            plugin.GetAutomationControl(unsigned(i))->SetMIDIControlID(7);
            plugin.UpdateParamState(size_t(i), 500, false);
            Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), "Turn");
            gui->RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
        }
        // The setup has sent values of its own, which must not count towards the zero below.
        gui.instance.host.Forget();
        gui.instance.host.onOther = [&](const FakeHost::Entry& call) {
            if (call.operation != eHostAutomationTouch) return;
            plugin.DisposeAdditionalGUIs();
            plugin.Dispose();
            // From here on the reference plugin dangles, which is why the checks below ask the
            // instance instead.
            gui.instance.plugin.reset();
        };
        way(gui);
        EXPECT_EQ(gui.instance.plugin, nullptr) << "way " << &way - kWays;
        EXPECT_EQ(gui.instance.host.Count(eHostAutomationValue), 0u);
    }
}

TEST_F(Automation, AParameterMovesOncePerCall) {
    Start("<Control_List>" + Control("Level", "Level") + Control("Level", "Level") + "</Control_List>");
    // The two descriptions share a name and become one control that holds the same parameter
    // twice. Going from 500 to 600 must give 600; a step applied once per registration would give
    // 700. A value past the end stops at 1000.
    ASSERT_EQ(plugin.GetNumRegisteredParamsForControl(0), 2);
    plugin.SetControllerValue(0, 500);
    plugin.SetControllerValue(0, 600);
    EXPECT_EQ(plugin.GetParamState(0), 600);
    plugin.SetControllerValue(0, 1200);
    EXPECT_EQ(plugin.GetParamState(0), 1000);
}

TEST_F(Automation, AFollowerMovesThoughAnotherGestureOfItNeedsAKey) {
    Start("<Control_List><cCONTROLLER Name='Both'><ParameterList><Param Name='Level' LeadParam='true'/>"
          "<Param Name='Trim'><RegisterType Modifiers='Shift'>MouseDown</RegisterType></Param>"
          "<Param Name='Trim'/><Param Name='Mode'/></ParameterList></cCONTROLLER><cCONTROLLER Name='Steps'>"
          "<ParameterList><Param Name='Solo' LeadParam='true'/><Param Name='Trim'/></ParameterList>"
          "</cCONTROLLER></Control_List>");
    const size_t trim = plugin.GetParamIDFromName("Trim"), mode = plugin.GetParamIDFromName("Mode");
    // Registration 1 is the one of Trim that needs Shift, and with no key held it does not match.
    // The second registration of Trim, without a key, must still let it follow.
    ASSERT_FALSE(plugin.GetAutomationControl(0)->GetParamRegDataVec()[1].CompareParamModifiers(
        std::array<bool, 4>().data()));
    // Followers move by the same number of states as the lead. Level goes up by 100, so Trim goes
    // from 0 to 100, while Mode runs out of states and stops at 4.
    plugin.SetControllerValue(0, 100);
    EXPECT_EQ(plugin.GetParamState(trim), 100);
    EXPECT_EQ(plugin.GetParamState(mode), 4) << "its last state";
    // The lead has two states, so 1000 is cut to 1. It moves by one state and takes Trim from 100
    // to 101.
    plugin.SetControllerValue(1, 1000);
    EXPECT_EQ(plugin.GetParamState(trim), 101) << "as far as the lead";
    // These values leave the switch at 1. As the lead does not move, Trim must not either, neither
    // at once nor by adding up the fractions.
    for (const double between : {0.6, 0.7, 0.8}) plugin.SetControllerValue(1, between);
    EXPECT_EQ(plugin.GetParamState(trim), 101) << "the switch stays where it is";
}

TEST_F(Automation, MIDITurnsWhatHasLearntIt) {
    StartWithBoth();
    KCAutomationControl& level = *plugin.GetAutomationControlByName("Level");
    KCAutomationControl& mode = *plugin.GetAutomationControlByName("Mode");
    level.SetMIDILearnMode(true);
    Send(KelvoMidiEvent::eNoteOn, 60, 100); // a note is nothing for it
    EXPECT_TRUE(level.GetMIDILearnMode());
    // The event that is learnt attaches the control but does not move it, so the parameter is
    // still 0 afterwards.
    Send(KelvoMidiEvent::eControlChange, 7, 100);
    EXPECT_FALSE(level.GetMIDILearnMode());
    EXPECT_EQ(level.GetMIDIControlID(), 7);
    EXPECT_EQ(plugin.GetParamState(0), 0);

    plugin.notified.clear();
    instance.host.Forget();
    double reported = 0;
    instance.host.onOther = [&reported](const FakeHost::Entry& call) {
        // The value is read during the call, through the pointer the host is given.
        if (call.operation == eHostAutomationValue) reported = *static_cast<const double*>(call.b);
    };
    Send(KelvoMidiEvent::eControlChange, 7, 64);
    // 64 of 127 is 0.5039, or 503.9 of 1000 states; the fraction is dropped. The top value 127
    // must reach 1000 exactly.
    EXPECT_EQ(plugin.GetParamState(0), 503);
    EXPECT_THAT(plugin.notified, ElementsAre(0));
    EXPECT_EQ(reported, 503);
    // The gesture encloses the value, and begins after the preset event and the execute call. The
    // memory that was allocated is freed before the touch.
    EXPECT_THAT(instance.host.Operations(),
                ElementsAre(eHostAllocate, eHostPresetEvent, eHostExecute, eHostFree, eHostAutomationTouch,
                            eHostAutomationValue, eHostAutomationRelease));
    Send(KelvoMidiEvent::eControlChange, 7, 127);
    EXPECT_EQ(plugin.GetParamState(0), 1000);

    mode.SetMIDIControlID(10);
    mode.SetMIDIEventType(KelvoMidiEvent::eControlChange);
    Send(KelvoMidiEvent::eControlChange, 10, 64);
    EXPECT_EQ(plugin.GetParamState(1), 2);
    Send(KelvoMidiEvent::eControlChange, 10, 127);
    EXPECT_EQ(plugin.GetParamState(1), 4);
    // The number 10 stays attached and now means a note. A note with velocity 0 does nothing,
    // while a sounding one moves to the next state, from the last, 4, back to 0.
    mode.SetMIDIEventType(KelvoMidiEvent::eNoteOn);
    Send(KelvoMidiEvent::eNoteOn, 10, 0);
    EXPECT_EQ(plugin.GetParamState(1), 4);
    Send(KelvoMidiEvent::eNoteOn, 10, 90); // round to the first
    EXPECT_EQ(plugin.GetParamState(1), 0);
}

TEST_F(Automation, NotesThatNothingFollowsWaitForNobody) {
    // Declared outside the block because the destructor of a future from std::async waits for its
    // thread. If that thread wanted the lock, waiting while the lock is held would never end.
    StartWithBoth();
    std::future<void> played;
    {
        const KCAlgorithmLocker lock(plugin); // a window opens
        played = std::async(std::launch::async, [&] {
            Send(KelvoMidiEvent::eNoteOn, 60, 100);
            // Learning alone is no reason to wait either: the note cannot be learnt by this
            // control, and that has to be found out without the lock.
            plugin.GetAutomationControl(0)->SetMIDILearnMode(true); // a continuous one learns no notes
            Send(KelvoMidiEvent::eNoteOn, 60, 100);
        });
        EXPECT_EQ(played.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    }
    // Passes on an exception from the thread.
    played.get();
}

TEST_F(Automation, WhatTheUserHoldsStaysHeld) {
    StartWithBoth();
    plugin.GetAutomationControl(0)->SetMIDIEventType(KelvoMidiEvent::eControlChange);
    plugin.GetAutomationControl(0)->SetMIDIControlID(7);
    plugin.SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", true);
    // The user's touch stays open for most of this test. The instance's own gestures on Level must
    // neither repeat it nor end it, so the releases counted until Release(0) are those of Mode.
    plugin.Touch(0);
    instance.host.Forget();
    const auto releases = [&] { return instance.host.Count(eHostAutomationRelease); };
    Send(KelvoMidiEvent::eControlChange, 7, 64); // feedback from a control surface
    EXPECT_EQ(releases(), 0u);
    plugin.NotifyAutomationAllParams();
    EXPECT_EQ(releases(), 1u) << "of the other one";
    plugin.UpdateControlsFromParams(eSetupActive);
    EXPECT_EQ(releases(), 2u);
    EXPECT_EQ(instance.host.Count(eHostAutomationTouch), 2u);
    plugin.Release(0);
    EXPECT_EQ(releases(), 3u);

    const KCAlgorithmLocker lock(plugin); // the instance loads a project
    plugin.UpdateControlsFromParams(eSetupActive);
    // The user touches Level from another thread after the update has been queued and before it is
    // told. Since this thread holds the lock until the join, the touch may not wait for it.
    std::thread([&] { plugin.GetAutomationControl(0)->NotifyTouch(); }).join();
    // Gives the lock back early so that the queue is told. Level is held by now, so Mode's release
    // is the one added.
    plugin.UnLockAlg();
    EXPECT_EQ(releases(), 4u) << "of the other one";
    // The locker gives the lock back once more at the end of the scope, so it has to be held
    // again.
    plugin.LockAlg();
}

TEST_F(Automation, APluginMayChooseWhatAPresetTouches) {
    struct Chooser : TestPlugin {
        using TestPlugin::TestPlugin;
        // Takes the place of the base's choice and touches Level alone. The test then expects
        // exactly one release, so what is released follows what was touched.
        void TouchAllPararms() override { Touch(0); }
    };
    instance.plugin = std::make_unique<Chooser>(instance.info, instance.container);
    instance.bundle.Write("GUIXML/1000.xml",
                          "<GUITree version='4'>" + Control("Level", "Level") + "</GUITree>");
    instance.Start();
    instance.plugin->SetAutomationRefCons(0, 1, 100);
    instance.plugin->SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", true);
    instance.plugin->UpdateControlsFromParams(eSetupActive);
    EXPECT_EQ(instance.host.Count(eHostAutomationTouch), 1u);
    EXPECT_EQ(instance.host.Count(eHostAutomationRelease), 1u);
}

TEST_F(Automation, TheHostHearsOneGestureWhereTheUsersAndTheInstancesOwnOverlap) {
    StartWithBoth();
    std::string heard;
    std::function<void()> onTouch, onValue;
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        if (call.operation == eHostAutomationTouch) heard += "T";
        if (call.operation == eHostAutomationValue) heard += "v";
        if (call.operation == eHostAutomationRelease) heard += "R";
        // Calls other than a touch run onValue. The hook is emptied before it runs, so the calls
        // it causes cannot start it again.
        auto& then = call.operation == eHostAutomationTouch ? onTouch : onValue;
        if (then) std::exchange(then, nullptr)();
    };
    // The user's touch comes while the host hears the instance's own. The host gets no second
    // touch, and the instance sends no release, as the user still holds the control.
    onTouch = [&] { plugin.Touch(0); }; // the user presses the knob
    plugin.NotifyAutomation(0);
    EXPECT_EQ(heard, "Tv");
    // The reverse: the control is already held, so the second notification sends no touch. The
    // user lets go during the value, and the release is sent once the value is through.
    onValue = [&] { plugin.Release(0); };
    plugin.NotifyAutomation(0);
    EXPECT_EQ(heard, "TvvR");
}

TEST_F(Automation, AReleaseReachesWhatWasTouchedThoughAnotherParameterLeadsItNow) {
    StartWithBoth();
    const size_t trim = plugin.GetParamIDFromName("Trim");
    KCAutomationControl& level = *plugin.GetAutomationControl(0);
    // Three ways to open and close a gesture: by notification, by parameter and on the control
    // itself.
    const std::function<void()> gestures[] = {
        [&] { plugin.NotifyAutomation(0); },
        [&] { plugin.Touch(0), plugin.Release(0); },
        [&] { level.NotifyTouch(), level.NotifyRelease(); },
    };
    for (const auto& gesture : gestures) {
        instance.host.Forget();
        instance.host.onOther = [&](const FakeHost::Entry& call) {
            if (call.operation != eHostAutomationTouch) return;
            // From here on no control is led by parameter 0. A release that looked the control up
            // by its parameter would miss it, so the gesture has to remember the control it
            // touched. Telling the new parameter's value falls inside the open gesture and adds no
            // second touch.
            level.ChgRegister(&plugin, 0, trim, false); // the user chooses the other channel
            plugin.NotifyAutomation(trim);
        };
        gesture();
        EXPECT_EQ(instance.host.Count(eHostAutomationTouch), 1u);
        EXPECT_EQ(instance.host.Count(eHostAutomationRelease), 1u) << "gesture " << &gesture - gestures;
        // Puts Level back in the lead for the next gesture.
        level.ChgRegister(&plugin, trim, 0, false);
    }
}

TEST_F(Automation, AGroupLearnsTogether) {
    const char* group = "<MIDIGroup>1</MIDIGroup>";
    Start("<Control_List>" + Control("Level", "Level", group) + Control("Solo", "Solo", group) +
          Control("Mode", "Mode") + "</Control_List>");
    const struct {
        KelvoMidiEvent::MidiEventType type;
        int level, solo;
    } cases[] = {{KelvoMidiEvent::eControlChange, 7, 7}, {KelvoMidiEvent::eNoteOn, -1, 7}};
    for (const auto& [type, level, solo] : cases) {
        // Puts the whole of group 1 into learning. Mode belongs to no group and must stay at -1 in
        // both cases.
        plugin.SyncronizeMidiGroup(true, 1, -1, 0);
        Send(type, 7, 100);
        const int numbers[] = {level, solo, -1};
        for (unsigned i = 0; i < 3; ++i) {
            EXPECT_EQ(plugin.GetAutomationControl(i)->GetMIDIControlID(), numbers[i]) << type << ", " << i;
            // Learning ends for the whole group once one member has learnt the event, even for the
            // member that could not.
            EXPECT_FALSE(plugin.GetAutomationControl(i)->GetMIDILearnMode());
        }
        EXPECT_EQ(plugin.GetAutomationControl(1)->GetMIDIEventType(), type);
    }
}

TEST_F(Automation, TellsWhatAnEventWouldDo) {
    Start("<Control_List>" + Control("Level", "Level") + Control("Mode", "Mode") + Control("Solo", "Solo") +
          "</Control_List>");
    for (unsigned i = 0; i < 3; ++i) {
        // Level gets 7, Mode 11 and Solo 12; no control has 8.
        plugin.GetAutomationControl(i)->SetMIDIControlID(i == 0 ? 7 : 10 + int(i));
        plugin.GetAutomationControl(i)->SetMIDIEventType(KelvoMidiEvent::eControlChange);
    }
    const struct {
        unsigned char number, midiValue;
        std::vector<unsigned> indices;
        double value;
        bool process;
    } cases[] = {
        {7, 64, {0}, 503, true}, {11, 64, {1}, 2, true}, {12, 1, {2}, 1, true}, // any value switches it
        {12, 0, {2}, -1, false}, {8, 64, {}, -1, true},
    };
    for (const auto& expected : cases) {
        const unsigned char data[4] = {0, expected.number, expected.midiValue, 0};
        KelvoMidiEvent event(0, 0, KelvoMidiEvent::eControlChange, 3, data, nullptr);
        std::vector<unsigned> indices;
        // Set to values that show whether the call has written to them.
        double value = -1;
        bool process = true;
        EXPECT_EQ(plugin.GetMIDIEventControls(event, indices, value, process), 0);
        EXPECT_EQ(indices, expected.indices);
        EXPECT_EQ(value, expected.value) << int(expected.number);
        EXPECT_EQ(process, expected.process);
    }
}

TEST_F(Automation, PresetsKeepTheAttachment) {
    StartWithBoth();
    // A manager apart from the plug-in's own, with controls of its own, so the attachment saved
    // and loaded here is not that of the running plug-in.
    KCAutomationManager manager;
    manager.Init(&plugin);
    manager.FinishCreate();
    KCAutomationControl& level = *manager.GetAutomationControlByName("Level");
    level.SetMIDIControlID(7);
    level.SetMIDIEventType(KelvoMidiEvent::eControlChange);
    Preset::sPresetData data;
    manager.SaveControlsToPreset(data, eSetupA, eSetupA);
    // Mode has no attachment and is left out, so there is one entry for two controls.
    ASSERT_EQ(data.m_ControlData.size(), 1u);

    // Cleared first, so that the 7 found later can come from the preset alone. The unknown name
    // added below must be passed over without stopping the load.
    manager.ClearMidiControlsAttachment();
    level.SetMIDILearnMode(true);
    data.m_ControlData.emplace_back().m_Name = "Unknown";
    manager.LoadControlsFromPreset(&data, eSetupA, eSetupA);
    EXPECT_EQ(level.GetMIDIControlID(), 7);
    EXPECT_FALSE(level.GetMIDILearnMode()); // it would swallow every event
}

TEST_F(Automation, DescribesItselfToControlSurfaces) {
    Start("<Control_List>" + Control("Level", "Level") + Control("Dummy", "Level") +
          Control("Mode", "Mode", R"(<ControlSurface Type="Switch"><LedsPosition Value="1" Name="Notch"/>
              <LedsPosition Value="1" Name="LowPass"/></ControlSurface>)") +
          "</Control_List>");
    int led = 0;
    // Control 2 is Mode. Two names share the value 1, and the first in the description wins.
    EXPECT_EQ(plugin.ControlLedStateFromMap(2, 1, led), 0);
    EXPECT_EQ(led, KCAutomationControl::eNotch);
    XML::CXMLElement written("Root");
    EXPECT_EQ(plugin.WriteDefaultPageTablesToXML(&written), 0);
    EXPECT_EQ(plugin.WriteDefaultPageTablesDiscCtrlsToXML(&written), 0);
    std::string ids;
    for (const XML::CXMLElement* page :
         written.SubElement("PTLayout")->SubElement("PageTable")->m_SubElements)
        ids.append(page->SubElementText("ID")) += ';';
    // The page table begins with Master Bypass and leaves out the control named Dummy. In the list
    // of discrete controls Mode is the first entry, as Level is continuous.
    EXPECT_EQ(ids, "Master Bypass;Level;Mode;");
    EXPECT_STREQ(written.SubElement("DiscCtrls")->SubElementText("CtrlID"), "Mode");
}

TEST(AutomationTexts, AreThoseOfTheMainGUI) {
    const auto box = [](const char* name, const char* flags) {
        return std::string("<cCONTROLLER Name='") + name + "'><Class Type='Box'/><Flags>" + flags +
               "</Flags><ParameterList><Param Name='Gain' LeadParam='true'/></ParameterList></cCONTROLLER>";
    };
    TestGUI gui("<Control_List>" + box("Typed", "<ReciveTextEntery/>") + box("Turned", "") +
                    "</Control_List>",
                R"(<P><Parameter Name="Gain"><Scale><Minimum>-18</Minimum><Maximum>18</Maximum>
                   <Resolution>0.1</Resolution><ScaleType>linear</ScaleType></Scale></Parameter></P>)");
    TestPlugin& plugin = *gui.instance.plugin;
    double state = 7;
    // There is no control 2, and control 1 takes no text entry. Both refusals leave the state at
    // 7.
    EXPECT_EQ(plugin.TranslateTextToControlState(2, "9", state, nullptr), eOutOfRangeNumber);
    EXPECT_EQ(plugin.TranslateTextToControlState(1, "9", state, nullptr), eTextNotTranslated);
    EXPECT_EQ(state, 7);
    EXPECT_EQ(plugin.TranslateTextToControlState(0, "9 dB", state, nullptr), eTextTranslated);
    // 9 lies 27 above the minimum of -18 in a range of 36, which is 0.75 of 1000 states. The unit
    // after the number is ignored.
    EXPECT_DOUBLE_EQ(state, 750);
    EXPECT_EQ(plugin.TranslateTextToControlState(0, "loud", state, nullptr), eTextNotTranslated);
    // Unlike the refusals above, text that the control tried and could not read sets the state to
    // -1.
    EXPECT_EQ(state, -1);
    EXPECT_EQ(plugin.SetControlHighlightInfo(0, "Primary", true, false), 0);
    EXPECT_EQ(plugin.SetControlHighlightInfo(0, "Other", true, false), kNoPrimaryGUI);
    gui.instance.plugin->DisposeAdditionalGUIs();
    // The text is translated by the window's control, so after the windows are gone even a good
    // number is not translated.
    EXPECT_EQ(plugin.TranslateTextToControlState(0, "9", state, nullptr), eTextNotTranslated);
}

} // namespace
