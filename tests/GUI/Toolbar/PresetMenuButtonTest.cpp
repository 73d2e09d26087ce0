/*
 * Builds preset menu buttons from short XML descriptions and checks their layout, their text and
 * what they write back. Reading comes first, then the layout step, which places the text, triangle
 * and separator. Drawings are compared by the names of their recorded instructions, so no screen
 * is needed. The button type only opens up protected members for the checks.
 */
#include "GUI/Toolbar/PresetMenuButton.h"

#include "GUI/Frame/StandardGUI.h"
#include "support/StreamRecords.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

struct Button : X_CPresetMenuButton {
    using X_CPresetMenuButton::m_pTextWin;
    using X_CPresetMenuButton::m_SeparatorFrom;
    using X_CPresetMenuButton::m_SeparatorTo;
    using X_CPresetMenuButton::m_Triangle;
    using X_CPresetMenuButton::X_CPresetMenuButton;

    /// 100 by 20, at x 50.
    void Read(const std::string& description) {
        // The description is put inside a fixed frame, so a test states only what differs from a
        // plain button with a text window.
        const XML::CXMLElement element = XMLText::Element(
            ("<T><ControlRect left='50' top='0' right='150' bottom='20'/><TextWin/>" + description + "</T>")
                .c_str());
        ReadFromXMLWithAlg(&element, nullptr, true);
        // Computes the layout from the rectangle and flags of this moment. A flag that is changed
        // later needs another call.
        UpdateTextDrawableRect();
    }
    std::string Drawn() {
        kvGS::KCGraphicStreamBinaryWriter writer;
        GetDrawInstructions(writer);
        return StreamRecords(writer).Names();
    }
};

struct PresetMenuButton : testing::Test {
    KTResContainerType* container = nullptr;
    CStandardGUI_X gui{container, "Primary"};
};

TEST_F(PresetMenuButton, LeavesRoomForItsTriangle) {
    Button button(&gui);
    button.Read("");
    // Triangle and separator count from the button's own corner, the text window from that of the
    // GUI. So the separator at 85 and the text's right edge at 135 are the same place, as 50 + 85
    // = 135.
    EXPECT_EQ(button.m_Triangle[0], KCPoint2D<float>(92.5, 13));
    EXPECT_EQ(button.m_Triangle[1], KCPoint2D<float>(90, 8));
    EXPECT_EQ(button.m_Triangle[2], KCPoint2D<float>(95, 8));
    EXPECT_EQ(button.m_pTextWin->GetDrawableRect(), (KURect<short>{0, 52, 20, 135}));
    EXPECT_EQ(button.m_SeparatorFrom, KCPoint2D<short>(85, 3));
    EXPECT_EQ(button.m_SeparatorTo, KCPoint2D<short>(85, 17));
    const std::string withTriangle = button.Drawn();
    button.SetControlFlag("DisableMenuTriangle", true);
    button.UpdateTextDrawableRect();
    // Without the triangle the text reaches to 148, 2 short of the button's edge, and the
    // separator moves along to 98.
    EXPECT_EQ(button.m_pTextWin->GetDrawableRect().right, 148);
    EXPECT_EQ(button.m_SeparatorFrom.x, 98);
    EXPECT_LT(button.Drawn().size(), withTriangle.size());
}

TEST_F(PresetMenuButton, AStaticOneKeepsItsText) {
    Button button(&gui, true);
    button.Read("<TextString>Load</TextString>");
    button.UpdateTextFromIndex(0);
    button.UpdateText("Warm Voice");
    EXPECT_EQ(button.GetCurrentText(), "Load");
    Button other(&gui);
    // Set before Read, because Read already does the layout that depends on it.
    other.SetControlFlag("DisableMenuTriangle", true);
    other.Read("<TextString>Load</TextString>");
    other.UpdateTextFromIndex(0);
    // The static button was never given the flag, yet it draws the same as an ordinary one without
    // its triangle.
    EXPECT_EQ(button.Drawn(), other.Drawn()) << "no triangle";
}

TEST_F(PresetMenuButton, TheTriangleStaysOnTheScreen) {
    // Text that is no number, is far too large or reads as "nan" ends up as 0, while 1.5 is kept.
    // The value is checked by writing it out again.
    constexpr std::pair<const char*, const char*> cases[] = {
        {"1.5", "1.500000"}, {"big", "0.000000"}, {"1e30", "0.000000"}, {"nan", "0.000000"}};
    for (const auto& [text, written] : cases) {
        Button button(&gui);
        button.Read("<TriangleScalingFactor>" + std::string(text) + "</TriangleScalingFactor>");
        XML::CXMLElement element("T");
        button.WriteToXMLWithAlgSelf(&element, nullptr);
        EXPECT_STREQ(element.SubElementText("TriangleScalingFactor"), written) << text;
    }
}

} // namespace
