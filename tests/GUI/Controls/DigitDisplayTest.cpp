/*
 * Checks which images a digit display draws for the text of its parameter, and where. Digits
 * supplies the image list, a case adds its options and a value, and Images returns the IDs in the
 * order drawn, so "19 10 5 " reads as 9, 0 and the degree sign. The second test follows the
 * drawing area when the control is moved, gets another rectangle and is written.
 */
#include "GUI/Controls/DigitDisplay.h"

#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

struct DigitDisplay : testing::Test, ControlsCase {
    /// Digits are the images 10 to 19, and 20 to 29 for the status 2; the others are 1 to 5.
    static std::string Digits() {
        std::string list = "<DigitList>";
        const auto add = [&list](const std::string& type, int id, int color) {
            list += "<Image Type='" + type + "' Color='" + std::to_string(color) + "' ResID='" +
                    std::to_string(id) + "'/>";
        };
        for (int digit = 0; digit < 10; ++digit) {
            add(std::to_string(digit), 10 + digit, 0);
            add(std::to_string(digit), 20 + digit, 2);
        }
        const char* const others[] = {"+", "-", ".", " ", "°"};
        for (int i = 0; i < 5; ++i) add(others[i], i + 1, 0);
        return list + "<Image ResID='99'/></DigitList>";
    }
};

TEST_F(DigitDisplay, HasAnImageForEachCharacter) {
    const std::string max = "<AlwaysDisplayMaximumDigits/>", sign = "<AlwaysShowSign/>",
                      status = "<UseFirstDigitAsStatusIndication/>";
    const auto digits = [](int count) {
        return "<MaximumDisplayDigits>" + std::to_string(count) + "</MaximumDisplayDigits>";
    };
    // Without a count one character is shown, so 215 gives just the 2. Six places for -3.5 are the
    // sign, two zeros to fill up, 3, the point and 5; without AlwaysShowSign blanks fill up
    // instead. A zero has a blank for its sign. As a status, the first digit isn't drawn but picks
    // the color: 215 gives 1 and 5 as 21 and 25. Characters without an image, as in "9 dB", leave
    // the display empty.
    const struct {
        const char* value;
        std::string description, images;
    } cases[] = {
        {"215", "", "12 "},
        {"-3.5", max + sign + digits(6), "2 10 10 13 3 15 "},
        {"0", sign + digits(4), "4 10 "},
        {"7", sign + digits(3), "1 17 "},
        {"7", max + digits(3), "4 4 17 "},
        {"215", status + digits(3), "21 25 "},
        {"90°", digits(3), "19 10 5 "},
        {"9 dB", digits(9), ""},
        {"", max + sign + digits(2), "10 10 "},
        {"1", max + sign + digits(-1), ""},
    };
    for (const auto& c : cases) {
        auto& display = Add<CDigitDisplay_X>(kLevel, {eRegisterNone}, Digits() + c.description);
        plugin.SetParamValueString(kLevel, KCFixedString<31>(c.value));
        EXPECT_EQ(Images(display), c.images) << c.value << ' ' << c.description;
    }
    auto& endless = Add<CDigitDisplay_X>(kLevel, {eRegisterNone}, Digits() + max + sign + digits(1000));
    // The value is still 1, and the thousand places are cut to 31: the plus sign as "1 ", then 29
    // zeros and the 1 with three characters each.
    EXPECT_EQ(Images(endless).size(), 2 + 30 * 3u);
    endless.UnRegisterAll();
    EXPECT_EQ(Images(endless), "");
}

TEST_F(DigitDisplay, TheDigitsGoWithTheControl) {
    const std::string text =
        "<Class><MaximumDisplayDigits>1</MaximumDisplayDigits><DigitDrawArea left=\"110\" "
        "top=\"205\" width=\"80\" height=\"30\"/><DigitsAlignment>Left</DigitsAlignment>"
        "</Class>";
    const XML::CXMLElement description = XMLText::Element(text.c_str());
    auto& display = Add<CDigitDisplay_X>(kLevel, {eRegisterNone}, Digits());
    display.ReadFromXMLWithAlgSelf(&description, &plugin);
    // The area is given at (110, 205) and the control is at (100, 200), so the distance is 10 and
    // 5. Neither the move nor the second FinishCreateSelf may change it.
    display.Move(300, 200); // a copy of a template goes to its place
    display.FinishCreateSelf();
    display.SetDrawableRect({0, 0, 50, 100}); // a skin has another one
    display.FinishCreateSelf();
    plugin.SetParamValueString(kLevel, KCFixedString<31>("1"));
    kvGS::KCGraphicStreamBinaryWriter writer;
    display.GetDrawInstructions(writer);
    const auto& digit = StreamRecords(writer).As<kvGS::SGSDrawImage>(0);
    EXPECT_EQ(digit.draw_rect.x, 10);
    EXPECT_EQ(digit.draw_rect.y, 5);
    EXPECT_NE(Written(display).find(R"(<DigitDrawArea left="10" top="5" width="80" height="30"/>)"),
              std::string::npos)
        << Written(display);
}

} // namespace
