/*
 * Lets an auto trim button follow a meter of the plugin's meter manager and checks its value text
 * before and after a click.
 */
#include "GUI/Controls/AutoTrimButton.h"

#include "GUI/ControlBase/StaticText.h"
#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

struct AutoTrimButton : testing::Test, ControlsCase {
    KCMeterManager& meters = plugin.GetMeterManager();
};

TEST_F(AutoTrimButton, TrimsAndShowsWhatIsLeft) {
    auto& button = Add<KCAutoTrimButton>(kMode, {eRegisterMouseDown});
    auto* window = new KCStaticText(instance.container);
    window->SetDrawableRect({0, 0, 20, 100});
    button.GetParamRegDataVec()[0].SetValueWin(window);
    // Draws the button before reading, as the text is brought up to date by drawing.
    const auto shown = [&] {
        Images(button);
        return std::string(window->GetText().c_str());
    };
    EXPECT_EQ(shown(), "0.0");

    KCParamExtensionMeter meter(instance.container);
    meters.AddMeter(&meter, kLevel);
    meters.AutoTrimRegister(0, 6);
    meter.SetValue(0.25);
    meters.UpdateDisplay();
    for (int pass = 0; pass < 3; ++pass) button.UpdateRedrawControl();
    EXPECT_TRUE(button.NeedToRedrawControl());
    EXPECT_EQ(shown(), "6.0");
    gui->Click(110, 210);
    EXPECT_EQ(shown(), "5.9");
    EXPECT_EQ(State(kMode), 1);
    // The meter is a local variable, while the manager lives on in the fixture and has to let go
    // of it first.
    meters.DeleteMeter(kLevel);
}

} // namespace
