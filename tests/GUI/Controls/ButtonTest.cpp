/*
 * Checks what a click and a vertical drag do to a button's parameter, depending on its description
 * and register flags.
 */
#include "GUI/Controls/Button.h"

#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

struct Button : testing::Test, ControlsCase {};

TEST_F(Button, AClickStepsOnlyWhereTheDescriptionSaysSo) {
    const auto& plain = Add<CButton_X>(kMode, {eRegisterMouseDown});
    gui->Click(150, 225);
    EXPECT_EQ(State(kMode), 0);
    EXPECT_EQ(Written(plain), "<Class/>");

    auto& stepped = Add<CButton_X>(kMode, {eRegisterMouseDown}, "<SupportMouseDown/>");
    gui->Click(150, 225);
    EXPECT_EQ(State(kMode), 1);
    EXPECT_EQ(Written(stepped), "<Class><SupportMouseDown/></Class>");
    // With this flag the same click takes the state from 1 back to 0.
    stepped.GetParamRegDataVec()[0].SetRegisterFlag(eRegisterReset, true);
    gui->Click(150, 225);
    EXPECT_EQ(State(kMode), 0) << "the click resets it";
}

TEST_F(Button, ADragNeedsTwoHundredPixels) {
    Add<CButton_X>(kLevel, {eRegisterMouseVertical});
    gui->Press(150, 240);
    // Up by 240 - 220 = 20 pixels, a tenth of the two hundred, leads to 100.
    gui->Move(150, 220);
    EXPECT_EQ(State(kLevel), 100);
}

} // namespace
