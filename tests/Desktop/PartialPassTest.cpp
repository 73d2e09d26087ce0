// With "NoAlwaysDraw" a window keeps its picture, and a pass draws what has changed. However it is played,
// the window has to look as after a full pass.

#include "CairoEngine.h"
#include "support/InputGUI.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Room for both scales: 200 and 250 pixels side by side, and 120 * 1.25 = 150 in height.
constexpr int kGUIWidth = 200, kWidth = 450, kHeight = 150;

/// At 100 %, and at 125 % beside it.
class Picture {
public:
    Picture() = default;
    // The context goes before the surface it draws on. Both belong to this object alone, so a
    // Picture is passed by reference: a copy would destroy them a second time.
    ~Picture() {
        cairo_destroy(m_Cairo);
        cairo_surface_destroy(m_Surface);
    }
    void Draw(CStandardGUI_X& gui) {
        // The instructions are fetched once and played twice. A second request would be a pass of
        // its own, which might have nothing left to draw, and the two halves would differ.
        kvGS::KCGraphicStreamBinaryWriter writer;
        gui.GetDrawInstructions(writer);
        for (const double scale : {1.0, 1.25}) {
            cairo_save(m_Cairo);
            // Moving before scaling keeps the offset at 200 pixels; the other way round it would
            // become 250.
            cairo_translate(m_Cairo, scale == 1 ? 0 : kGUIWidth, 0);
            cairo_scale(m_Cairo, scale, scale);
            CairoEngine().Draw(m_Cairo, static_cast<char*>(writer.GetStreamMemObj().GetPtr()));
            cairo_restore(m_Cairo);
        }
    }
    /// The first pixel that is another one: "x, y".
    std::string Compare(const Picture& other) const {
        const auto begin = [](const Picture& picture) {
            // Cairo may hold back drawing, so the surface is flushed before its bytes are read.
            cairo_surface_flush(picture.m_Surface);
            return cairo_image_surface_get_data(picture.m_Surface);
        };
        const unsigned char *a = begin(*this), *b = begin(other);
        // Four bytes make a pixel, and the fourth is unused in this format. Byte 3629 belongs to
        // pixel 907, which is "7, 2": 907 is twice 450 and 7 more. An empty result means that no
        // colour differs by more than 16.
        for (int i = 0; i < kWidth * kHeight * 4; ++i)
            if (i % 4 != 3 && std::abs(a[i] - b[i]) > 16) // rounding adds up
                return std::to_string(i / 4 % kWidth) + ", " + std::to_string(i / 4 / kWidth);
        return "";
    }

private:
    cairo_surface_t* m_Surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* m_Cairo = cairo_create(m_Surface);
};

std::string Control(const char* type, int number, const std::string& description = "") {
    // Four in a row, 40 pixels apart, but 55 wide and 45 high, so neighbours overlap by 15 and 5
    // pixels. Number 6 lies at 90, 70 and shows P0, as 6 % 3 is 0. P0 is also the second parameter
    // of every control.
    const int left = 10 + number % 4 * 40, top = 30 + number / 4 * 40; // each lies over the next ones
    return "<cCONTROLLER Name='" + std::to_string(number) + "'><ControlRect width='55' height='45' left='" +
           std::to_string(left) + "' top='" + std::to_string(top) + "'/><Class Type='" + type + "'>" +
           description + R"(</Class><ControlColor red="200" green="90" blue="10" alpha="90"/>
        <MaxSelection>3</MaxSelection><Flags><EraseWithBackground/></Flags><ParameterList>
        <Param UpdateGraphics="true" Name="P)" +
           std::to_string(number % 3) + R"("><RegisterType>MouseVertical</RegisterType>
        <RegisterType>Graph</RegisterType><TextWin Type="Value"/><TextWin Type="Label"><DontShowOnHover/></TextWin>
        </Param><Param Name="P0"/></ParameterList></cCONTROLLER>)";
}

TEST(PartialPass, LeavesThePictureOfAFullOne) {
    std::string params;
    for (const char* name : {"P0", "P1", "P2"})
        params += std::string("<Parameter Name='") + name +
                  "'><Scale><ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution>"
                  "</Scale><DisplayFunction>DisplayFloat1</DisplayFunction></Parameter>";
    TestInstance instance("<Params>" + params + "</Params>");
    const std::string thick = "<ArcThickness>9</ArcThickness><MarkThickness>5</MarkThickness>";
    instance.bundle.Write(
        "GUIXML/1000.xml",
        R"(<GUITree version="4"><ViewRect_List><Rect left="0" top="0" width="200" height="120"/></ViewRect_List>
        <Background_Color red="30" green="40" blue="50" alpha="255"/><Flag_List><NoAlwaysDraw/></Flag_List>
        <ToolBarControl_List><ToolButton type="Switch"><ControlRect left="20" top="5" width="60" height="50"/>
        <TextWin/></ToolButton></ToolBarControl_List><Control_List>)" +
            Control("Arc", 0, thick) + Control("TextKnob", 1) + Control("ArcMarker", 2, thick) +
            Control("RotationKnob", 3,
                    "<DrawFilledRing><Thickness>8</Thickness><EndDegree>360</EndDegree></DrawFilledRing>") +
            Control("Toggle", 4) + Control("Arc", 5) + Control("MFTextKnob", 6) +
            "</Control_List></GUITree>");
    instance.Start();
    auto* gui = new InputGUI(instance);
    gui->FinishCreate();
    instance.plugin->SetGUIPointer("Primary", gui);

    // The seed is fixed and the generator's sequence is laid down by the standard, so a failure in
    // some step comes back in the next run. A distribution of the library might differ between
    // systems.
    std::mt19937 random(1);
    const auto any = [&random](int count) { return int(random() % unsigned(count)); };
    Picture window;
    gui->SetNeedToRedrawGUI();
    for (int step = 0; step < 240; ++step) {
        const short x = short(any(200)), y = short(any(120));
        const size_t param = size_t(any(3));
        switch (any(5)) {
        case 0: gui->Move(x, y); break;
        case 1: gui->Click(x, y); break;
        case 2: gui->Wheel(x, y, any(2) ? 1 : -1); break;
        case 3: instance.plugin->GetParam(param)->UpdateDisabledMode(any(2), eSetupA); break;
        default: {
            // The changed value, one of 0 to 1000 for steps of 0.1 up to 100, yields buffers for
            // the window. The call below runs them and disposes of them, so they mustn't be used
            // again.
            KTBuffers* chain = instance.plugin->UpdateParamState(param, any(1001), false);
            gui->ExecuteAndDisposeBuffer(chain);
        }
        }
        for (size_t each = 0; each < 3; ++each) instance.plugin->SetParamToUpdateFlag(each, 3);
        instance.plugin->DoIdle(3);
        for (int pass = 0; pass < 3; ++pass) window.Draw(*gui);
        // Compared after steps 7, 15 and so on up to 239, so that the partial passes of eight
        // steps pile up on one picture.
        if (step % 8 != 7) continue;
        Picture fresh;
        // A new picture is blank and needs everything drawn. That full pass goes to the fresh
        // picture, so the window gets one of its own afterwards, and the next eight steps start
        // from a complete picture.
        gui->SetNeedToRedrawGUI();
        fresh.Draw(*gui);
        ASSERT_EQ(window.Compare(fresh), "") << "in step " << step;
        gui->SetNeedToRedrawGUI();
        window.Draw(*gui);
    }
    instance.plugin->DisposeAdditionalGUIs();
}

} // namespace
