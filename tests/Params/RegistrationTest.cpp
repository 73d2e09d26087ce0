/*
 * Drives KCParamRegistrationData, the link between a control and one parameter of a plug-in, with
 * gestures, modifier keys and direct values. The fixture starts a TestPlugin with four parameters,
 * To builds a registration for one of them, and the outcome is read from the plug-in's state and
 * its list of updates. A change that is refused or held back returns null. Drags follow a fixed
 * order: offsets, FinishDragParam, the offset for the mouse-up, then ResetDragParam. Further tests
 * cover registrations without a usable parameter, copies and skin changes.
 */
#include "Params/Registration.h"

#include "GUI/ControlBase/StaticText.h"
#include "Params/ParamExtensions.h"
#include "PluginView/Keys.h"
#include "support/TestPlugin.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

// These indexes follow the order of the elements in kParams, so a parameter inserted there shifts
// them.
constexpr size_t kMode = 0, kGain = 1, kPhase = 2, kMorph = 3;
// Mode has the three states 0 to 2; the linear parameters run through states 0 to 1000 whatever
// their maximum is. Phase is the cyclic one, and Morph holds back its updates during a drag.
const char* const kParams = R"(<Params>
  <Parameter Name="Mode"><Scale><ScaleType>toggle</ScaleType><Resolution>3</Resolution></Scale></Parameter>
  <Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum></Scale></Parameter>
  <Parameter Name="Phase"><Scale><ScaleType>linear</ScaleType><Maximum>360</Maximum></Scale>
    <Flags><CyclicContinuous/></Flags></Parameter>
  <Parameter Name="Morph"><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum>
    <Resolution>0.1</Resolution></Scale><Flags><DontUpdateWhileDrag/></Flags></Parameter></Params>)";

// One entry for each modifier key; the last one is Alt.
constexpr bool kNoKeys[4] = {}, kAlt[] = {false, false, false, true};

struct Registration : testing::Test {
    Registration() { instance.Start(4); }

    KCParamRegistrationData To(size_t param, ERegisterType type) {
        return {&plugin, param, true, KCRegisterInfo(type, kNoKeys)};
    }
    // Sets a starting state in the plug-in directly, past the registrations and their checks.
    void SetState(size_t param, double state) { plugin.UpdateParamState(param, state, false); }

    TestInstance instance{kParams};
    // Bound to an object inside instance, so it has to be declared after it: members are
    // initialised in order of declaration.
    TestPlugin& plugin = *instance.plugin;
};

TEST_F(Registration, StepsGoRoundAndDragsStopAtTheEnds) {
    // A mouse-down steps round upwards, 2 + 1 to 0, but stops at 0 downwards. Drags are clamped: 1
    // + 5 gives 2, and 990 + 30 gives 1000. The cyclic Phase wraps both ways instead: 1020 becomes
    // 20 and -20 becomes 980.
    const struct {
        size_t param;
        double before;
        ERegisterType type;
        double delta, after;
    } moves[] = {
        {kMode, 0, eRegisterMouseDown, 1, 1},
        {kMode, 2, eRegisterMouseDown, 1, 0},
        {kMode, 0, eRegisterMouseDown, -1, 0},
        {kMode, 1, eRegisterMouseUp, 4.9, 2},
        {kMode, 1, eRegisterMouseVertical, 5, 2},
        {kMode, 1, eRegisterMouseVertical, -5, 0},
        {kMode, 1, eRegisterPopUp, 1, 1},
        {kGain, 990, eRegisterMouseHorizontal, 30, 1000},
        {kGain, 10, eRegisterTouchPinchVertical, -30, 0},
        {kPhase, 990, eRegisterScrollX, 30, 20},
        {kPhase, 10, eRegisterScrollX, -30, 980},
    };
    for (const auto& move : moves) {
        SetState(move.param, move.before);
        To(move.param, move.type).OffsetParamValue(move.delta, move.type, kNoKeys);
        // The loop variable is a reference into the array, so the subtraction yields the row
        // number of a failing move.
        EXPECT_EQ(plugin.GetParamState(move.param), move.after) << &move - moves;
    }
}

TEST_F(Registration, AParameterWithoutStatesStays) {
    // Without states there is no range to wrap in or to clamp to, so both the stepping and the
    // dragging path must leave the state at 0.
    plugin.GetParam(kMode)->m_nStatesNum = 0;
    for (const ERegisterType type : {eRegisterMouseDown, eRegisterMouseVertical})
        To(kMode, type).OffsetParamValue(1, type, kNoKeys);
    EXPECT_EQ(plugin.GetParamState(kMode), 0);
}

TEST_F(Registration, TakesItsGesturesOnly) {
    // Registered for vertical movement without modifiers. Another gesture, or the right one with
    // Alt held, gives null, and the state stays 0.
    KCParamRegistrationData gain = To(kGain, eRegisterMouseVertical);
    EXPECT_EQ(gain.OffsetParamValue(10, eRegisterMouseHorizontal, kNoKeys), nullptr);
    EXPECT_EQ(gain.OffsetParamValue(10, eRegisterMouseVertical, kAlt), nullptr);
    EXPECT_EQ(gain.SetParamValue(10, eRegisterMouseUp, nullptr), nullptr);
    EXPECT_EQ(gain.OffsetParamValueToNextDifferentValue(1, eRegisterMouseUp, nullptr), nullptr);
    EXPECT_FALSE(gain.DoesNewStateChangeRealWorld(10, eRegisterMouseUp, nullptr));
    EXPECT_EQ(plugin.GetParamState(kGain), 0);

    EXPECT_NE(gain.SetParamValue(1200, eRegisterNone, kAlt), nullptr); // needs no gesture
    EXPECT_EQ(plugin.GetParamState(kGain), 1000);
    // The state is at its upper end, 1000, after 1200 was clamped. Going down changes the value,
    // while going up is clamped to the same state and counts as no change.
    EXPECT_TRUE(gain.DoesNewStateChangeRealWorld(-10, eRegisterMouseVertical, nullptr));
    EXPECT_FALSE(gain.DoesNewStateChangeRealWorld(10, eRegisterMouseVertical, nullptr));

    // The reset option answers to Alt alone; Ctrl held as well makes it a different combination.
    gain.SetRegisterFlag(eRegisterOptionReset, true);
    const bool ctrlAlt[] = {true, false, false, true};
    EXPECT_TRUE(gain.IsOptionReset(kAlt));
    EXPECT_FALSE(gain.IsOptionReset(ctrlAlt));
}

TEST_F(Registration, AFixedStateTakesThePlaceOfAll) {
    KCParamRegistrationData mode = To(kMode, eRegisterMouseDown);
    mode.SetRegisterFlag(eRegisterFixedState, true);
    for (const double fixed : {2.0, -1.0}) { // -1: none was given
        mode.SetFixedState(fixed);
        // The lambdas capture mode by reference, so the same five ways of changing the value run
        // with the fixed state of the current round.
        const std::function<void()> changes[] = {
            [&] { mode.OffsetParamValue(1, eRegisterMouseDown, kNoKeys); },
            [&] { mode.OffsetParamValueToNextDifferentValue(1, eRegisterMouseDown, kNoKeys); },
            [&] { mode.SetParamValue(1, eRegisterNone, kNoKeys); }, [&] { mode.Reset(); },
            [&] { mode.UpdateParamValue(); }};
        for (const auto& change : changes) {
            // Starting at 1 makes a change that does nothing visible, since the expected results
            // are 2 and, with no fixed state given, 0.
            SetState(kMode, 1);
            change();
            EXPECT_EQ(plugin.GetParamState(kMode), std::max(fixed, 0.0));
        }
    }
}

TEST_F(Registration, SomeParametersSendNothingBeforeTheRelease) {
    KCParamRegistrationData morph = To(kMorph, eRegisterMouseVertical);
    SetState(kMorph, 500);
    for (int i = 0; i < 2; ++i) {
        plugin.updated.clear();
        // The drags return null but still move the state: 10 + 20 + 30 takes 500 to 560, and the
        // second round takes it on to 620. The second round also shows that nothing is left over
        // from the first drag.
        for (const double delta : {10, 20, 30})
            EXPECT_EQ(morph.OffsetParamValue(delta, eRegisterMouseVertical, kNoKeys), nullptr);
        EXPECT_EQ(plugin.GetParamState(kMorph), 560 + 60 * i);
        // FinishDragParam lets the mouse-up through although only vertical movement is registered.
        // That offset brings the one update of the whole drag, and its delta of 1 is not added to
        // the state.
        morph.FinishDragParam();
        EXPECT_NE(morph.OffsetParamValue(1, eRegisterMouseUp, kNoKeys), nullptr);
        morph.ResetDragParam();
        EXPECT_EQ(plugin.updated.size(), 1u);
        EXPECT_EQ(plugin.GetParamState(kMorph), 560 + 60 * i);
    }
}

TEST_F(Registration, TheReleaseOfOneGestureBringsNoFixedStateOfAnother) {
    KCParamRegistrationData button = To(kMorph, eRegisterMouseDown);
    button.SetRegisterFlag(eRegisterFixedState, true);
    button.SetFixedState(300);
    SetState(kMorph, 500);
    // The button is registered for the mouse-down, and this release belongs to some other gesture.
    // It may send the current value, but must not bring in the fixed 300: the state stays 500.
    button.FinishDragParam();
    EXPECT_NE(button.OffsetParamValue(1, eRegisterMouseUp, kNoKeys), nullptr);
    button.ResetDragParam();
    EXPECT_EQ(plugin.GetParamState(kMorph), 500);

    SetState(kMorph, 300);
    // Cleared here so that only the click and EndDrag below could set it again. As the state
    // already equals the fixed 300, neither may do so.
    plugin.SetPresetModified(false);
    EXPECT_EQ(button.OffsetParamValue(1, eRegisterMouseDown, kNoKeys), nullptr);
    button.EndDrag();
    EXPECT_FALSE(plugin.IsPresetModified()) << "it was there already";
}

TEST_F(Registration, WithoutAParameterItAnswersNeutrally) {
    KCParamRegistrationData none;
    KCParamRegistrationData placeholder(&plugin, KCFixedString<127>("Band"), true, KCRegisterInfo());
    // Index 4 is one past the last of the four parameters.
    KCParamRegistrationData beyond = To(4, eRegisterMouseDown);
    KCParamRegistrationData orphan = To(kGain, eRegisterMouseDown);
    orphan.SetAlg(nullptr);
    // Gain is given a state other than 0, so the zero expected from the orphan shows that it no
    // longer reads the plug-in it was made for.
    SetState(kGain, 700);
    // Cleared after the preparation, so the check at the end sees only what the four registrations
    // sent.
    plugin.updated.clear();
    for (KCParamRegistrationData* registration : {&none, &placeholder, &beyond, &orphan}) {
        registration->SetValueWin(new KCStaticText(instance.container));
        registration->SetSpecificData(new KCParamExtensionImage(instance.container));
        registration->SetRegisterFlag(eRegisterMouseDown, true);
        registration->Touch();
        registration->FinishDragParam();
        registration->ResetDragParam();
        registration->EndDrag();
        registration->SetParamToUpdateFlag();
        registration->UpdateValue();
        registration->Release();
        EXPECT_EQ(registration->OffsetParamValue(1, eRegisterMouseDown, nullptr), nullptr);
        EXPECT_EQ(registration->SetParamValue(1, eRegisterNone, nullptr), nullptr);
        EXPECT_EQ(registration->Reset(), nullptr);
        EXPECT_EQ(registration->UpdateParamValue(), nullptr);
        EXPECT_FALSE(registration->ShouldSendTouch(kNoKeys));
        EXPECT_EQ(registration->GetValue(), 0);
        EXPECT_EQ(registration->GetNumStates(), 0);
        EXPECT_EQ(registration->StateToRealWorld(500), 0);
        EXPECT_EQ(registration->UpdateMouseDeltaStep(5), 0);
        EXPECT_FALSE(registration->DoesNewStateChangeRealWorld(1, eRegisterMouseDown, nullptr));
        EXPECT_TRUE(registration->GetRegisteredParamName().empty());
        EXPECT_FALSE(registration->IsParamSavableToUndo());
        // Starts as true to prove that the call writes false and does not merely leave the
        // variable alone.
        bool isLinked = true;
        EXPECT_TRUE(registration->GetParamLinkGroups(isLinked).empty());
        EXPECT_FALSE(isLinked);
        EXPECT_EQ(registration->GetGraphDataFromParam(), nullptr);
        EXPECT_EQ(registration->GetParamCurrentImageResID(), -1);
    }
    EXPECT_TRUE(plugin.updated.empty());
}

TEST_F(Registration, CopiesHaveWindowsAndPicturesOfTheirOwn) {
    auto gain = std::make_unique<KCParamRegistrationData>(To(kGain, eRegisterMouseVertical));
    gain->SetLabelWin(new KCStaticText(instance.container));
    gain->SetSpecificData(new KCParamExtensionImage(instance.container));
    // Covers both ways of copying: other is copy-constructed, copy is assigned over an existing
    // registration.
    KCParamRegistrationData copy, other = *gain;
    copy = *gain;
    EXPECT_NE(copy.GetLabelWin(), gain->GetLabelWin());
    EXPECT_NE(copy.GetSpecificData(), gain->GetSpecificData());
    // The original goes first, so a window shared with it would be dangling in the calls below.
    // Updating the label of copy must also leave the one of other empty.
    gain.reset();
    plugin.GetParam(kGain)->SetLabelString(KCFixedString<15>("Gain"));
    copy.GetLabelWin()->SetDrawableRect({0, 0, 20, 500});
    copy.UpdateLabel();
    EXPECT_STREQ(copy.GetLabelWin()->GetText().c_str(), "Gain");
    EXPECT_TRUE(other.GetLabelWin()->GetText().empty());
}

TEST_F(Registration, ANewSkinChangesWhatItNames) {
    KCParamRegistrationData mode = To(kMode, eRegisterFixedState);
    KCParamRegistrationData skin = To(kMode, eRegisterNone);
    auto* label = new KCStaticText(instance.container);
    mode.SetLabelWin(label);
    label->SetDrawableRect({0, 0, 20, 500});
    label->SetText("The plug-in's own");
    mode.SetFixedState(2);
    skin.SetUnitsWin(new KCStaticText(instance.container));
    skin.SetImageRect({1, 2, 3, 4});
    // The new skin names a units window and an image position, and these are taken over, the
    // window as a copy. It names no label and no fixed state, so the plug-in's label object, its
    // text and the state 2 survive.
    mode.UpdateDataForSkinChange(skin);
    EXPECT_EQ(mode.GetLabelWin(), label);
    EXPECT_STREQ(label->GetText().c_str(), "The plug-in's own");
    ASSERT_NE(mode.GetUnitsWin(), nullptr);
    EXPECT_NE(mode.GetUnitsWin(), skin.GetUnitsWin());
    EXPECT_EQ(mode.GetFixedState(), 2);
    EXPECT_TRUE(mode.HasImageWin());

    // Taking the units window away also sets the fixed state back to -1, the value for none.
    mode.SetUnitsWin(nullptr);
    EXPECT_EQ(mode.GetFixedState(), -1);
    mode.RemoveDrawAttributes();
    EXPECT_FALSE(mode.HasImageWin() || mode.GetLabelWin());
}

} // namespace
