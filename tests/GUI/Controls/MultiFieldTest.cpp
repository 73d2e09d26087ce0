/*
 * Checks a control that edits a number field by field, along with the window that marks its
 * characters and a plain text entry. Keys go through the GUI to the selected control, and what is
 * shown is compared separately from the parameter's state, since typed text reaches the parameter
 * only when it is taken over. An idle call lets the display follow the state.
 */
#include "GUI/Controls/MultiField.h"

#include "GUI/Controls/SelectionTextWin.h"
#include "GUI/Controls/TextEntry.h"
#include "support/ControlsCase.h"
#include "support/ScriptedUser.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

/// A value of "50.0" in the middle of the control.
struct MultiField : testing::Test, ControlsCase {
    MultiField() {
        SetState(kLevel, 500);
        gui->Register(field, kLevel, {eRegisterNone});
        // By the time a test runs, the field holds a KCSelectionTextWin in place of this window,
        // so it has to be fetched from the registration.
        auto* window = new KCStaticText(instance.container);
        window->SetDrawableRect({200, 100, 250, 115}); // too narrow for it
        field.GetParamRegDataVec()[0].SetValueWin(window);
        plugin.DoIdle(1);
        field.FinishCreate();
    }
    std::string Shown() { return field.GetParamRegDataVec()[0].GetValueWin()->GetText().c_str(); }
    /// After it was typed, and after the next idle call.
    void Expect(const char* shown, double state) {
        EXPECT_EQ(Shown(), shown);
        plugin.DoIdle(1);
        EXPECT_EQ(State(kLevel), state) << shown;
    }
    void Type(const char* text) {
        for (; *text; ++text) gui->Key(eKeyCodeNone, *text);
    }

    X_CMultiField& field = Add<X_CMultiField>(kLevel, {});
};

TEST_F(MultiField, ReturnTakesTheTextOverAndEscapeDoesNot) {
    ASSERT_EQ(Shown(), "50.0");
    gui->Click(107, 225);
    // The double click opens the text for editing.
    gui->Click(107, 225, 2);
    Type("3");
    gui->Key(eKeyCodeEscape);
    Expect("50.0", 500);
    gui->Click(107, 225);
    gui->Click(107, 225, 2);
    // At first everything is selected and the arrow moves to the last field, so the 7 replaces the
    // tenths. The state remains 500 until Return.
    gui->Key(eKeyCodeLeft);
    Type("7");
    Expect("50.7", 500);
    gui->Key(eKeyCodeReturn);
    Expect("50.7", 507);
}

TEST_F(MultiField, KeysStepTheField) {
    gui->Click(107, 225);
    gui->Key(eKeyCodeUp);
    // The second step has to build on 501, although the text still reads 50.0.
    gui->Key(eKeyCodeUp); // before the value shows
    Expect("50.2", 502);
    gui->Click(107, 225, 2);
    // Two arrows reach the whole number, where a step down is worth 10 states: 502 becomes 492.
    gui->Key(eKeyCodeLeft);
    gui->Key(eKeyCodeLeft);
    gui->Key(eKeyCodeDown);
    Expect("49.2", 492);
}

TEST_F(MultiField, WhoeverLeavesTakesOverWhatMakesSense) {
    gui->Click(107, 225);
    Type("6"); // a digit begins to edit
    gui->DeSelectAllControls();
    Expect("50.6", 506);
    gui->Click(107, 225);
    gui->Click(107, 225, 2);
    gui->Key(eKeyCodeLeft);
    gui->Key(eKeyCodeLeft);
    Type("--");
    scripted_user user;
    // Two signs are no number. Return beeps, leaves the state at 506 and puts its text back.
    Expect("--.0", 506);
    gui->Key(eKeyCodeReturn);
    EXPECT_EQ(user.beeps, 1);
    Expect("50.6", 506);
}

TEST_F(MultiField, AnUntouchedTextLeavesTheValueAlone) {
    const auto open = [&] {
        gui->Click(107, 225);
        gui->Click(107, 225, 2);
    };
    // The text holds less than the state does: taking over 12.3 would turn 123.4 into 123. Text
    // that nobody changed must therefore not be written back.
    SetState(kLevel, 123.4); // shows as "12.3"
    plugin.DoIdle(1);
    open();
    gui->Key(eKeyCodeLeft);
    gui->DeSelectAllControls();
    EXPECT_EQ(State(kLevel), 123.4);
    // Escape takes back what was entered here, unless the host has changed it since.
    for (const bool isLoaded : {false, true}) {
        SetState(kLevel, 123.4);
        plugin.DoIdle(1);
        open();
        gui->Key(eKeyCodeUp);
        // The step starts from the shown 12.3 and reaches the parameter at once, so Escape has a
        // change to undo. It restores the exact 123.4, but leaves a 700 that was set in between.
        EXPECT_EQ(State(kLevel), 124);
        if (isLoaded) SetState(kLevel, 700);
        Type("3");
        gui->Key(eKeyCodeEscape);
        EXPECT_EQ(State(kLevel), isLoaded ? 700 : 123.4);
    }
}

TEST_F(MultiField, MarksTheSelectedCharacters) {
    auto* window = dynamic_cast<KCSelectionTextWin*>(field.GetParamRegDataVec()[0].GetValueWin());
    ASSERT_NE(window, nullptr);
    // The window is widened to 100 to 200, so that the centred text fits and its left edge can be
    // computed from the middle at 150.
    window->SetDrawableRect({200, 100, 250, 200});
    const short digit = KCTextObject().GetTextWidth("5");
    const short left = short(150 - KCTextObject().GetTextWidth("50.0") / 2);
    // Characters count from one, and 0 means a place in front of the text.
    EXPECT_EQ(window->GetCharIndexFromMousePos(short(left + 1), 0), 1);
    EXPECT_EQ(window->GetCharIndexFromMousePos(short(left + digit + 2), 0), 2);
    EXPECT_EQ(window->GetCharIndexFromMousePos(101, 0), 0);
}

TEST(TextEntry, AnUnchangedTextIsNoChange) {
    ControlsCase test;
    auto& entry = test.Add<CTextEntry_X>(ControlsCase::kLevel, {eRegisterNone});
    EXPECT_EQ(entry.GetAcceptableCharactersForTextEntry().size(), 93u);
    test.plugin.SetParamValueString(ControlsCase::kLevel, KCFixedString<31>("Lead"));
    const auto enter = [&](const char* text) {
        ETranslateTextRetType result = eTextNotTranslated;
        test.Send(entry.EnterText(KCFixedString<31>(text), result));
        return int(result);
    };
    // Entering the text that is already there has a result of its own, 3, distinct from both
    // translated and not translated. Text that is no value leaves the old string in place.
    EXPECT_EQ(enter("Lead"), 3);
    EXPECT_EQ(enter("none"), eTextNotTranslated);
    KCFixedString<31> text;
    test.plugin.GetParamValueString(ControlsCase::kLevel, text);
    EXPECT_STREQ(text.c_str(), "Lead");
    EXPECT_EQ(enter("70"), eTextTranslated);
    EXPECT_EQ(test.State(ControlsCase::kLevel), 700);
}

} // namespace
