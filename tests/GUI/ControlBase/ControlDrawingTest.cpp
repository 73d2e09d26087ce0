/*
 * Checks what a control writes into the graphic stream and when it asks to be drawn again. Most
 * tests set a state, let the control write its instructions, and compare a short text made from
 * the records, in which the order of the words is the order of drawing. The redraw tests use up
 * the control's marks first, so that a later request can come only from the change they make. A
 * full pass is the default here, and one test switches it off to see what a partial pass adds.
 */
#include "GUI/ControlBase/ControlDrawing.h"

#include "Drawing/GraphData.h"
#include "Params/ParamExtensions.h"
#include "support/ControlCase.h"
#include "support/StreamRecords.h"
#include "support/TestClock.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

using Rect = KURect<short>;

struct ControlDrawing : testing::Test, ControlCase {
    ControlDrawing()
        : ControlCase(kSwitch + R"(<Parameter Name="Curve"><DrawClass Type="DrawSolidRect"/></Parameter>)") {
        gui.isFullPass = true;
        // Without this the stream would hold no remarks, and the names in brackets could not be
        // compared.
        writer.ActivateRemarks(true);
    }

    /// What it draws: remarks as they are, pictures by their id.
    std::string Drawn() {
        // Cleared before and not after, so a test can still read the records of the last drawing
        // from the writer.
        writer.ClearStream();
        control.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        // Records of other kinds add nothing to the text. An empty result therefore means no
        // picture, shape, frame or remark, not an empty stream.
        std::string drawn;
        for (size_t i = 0; i < records.size(); ++i) {
            const auto& data = records.As<kvGS::SGSData>(i);
            if (data.code == kvGS::eDrawImage)
                drawn += std::to_string(records.As<kvGS::SGSDrawImage>(i).ResID) + ' ';
            else if (data.code == kvGS::eDataHere && data.purpose == kvGS::eRemark)
                drawn += '[' + records.Text(i) + "] ";
            else if (data.code == kvGS::eBeginFrame)
                drawn += "{ ";
            else if (data.code == kvGS::eEndFrame)
                drawn += "} ";
            else if (data.code == kvGS::eDrawVertices)
                drawn += "shape ";
        }
        return drawn;
    }
    void SetSelectionImage(size_t level, short resID) {
        auto* image = new KCBaseImage(instance.container);
        image->SetResID(resID);
        control.GetSelectionBitmapVector().InsertImage(image, level);
    }

    kvGS::KCGraphicStreamBinaryWriter writer;
};

// Level 2 gets no picture on purpose. With a range of 0 to 3, level 4 shows the disabled state and
// level 5 the hover, which is drawn first and so lies beneath. With the range 2 to 2 the selected
// level has no picture: the id is then 65535, and nothing is drawn until DefaultDraw asks for
// plain shapes.
TEST_F(ControlDrawing, ShowsThePictureOfItsState) {
    for (const size_t level : {0, 1, 3, 4, 5}) SetSelectionImage(level, short(100 + level));
    control.SetMinMax(0, 3);
    EXPECT_EQ(Drawn(), "100 ");
    control.SetControlHighlightInfo(true, true);
    EXPECT_EQ(Drawn(), "101 ");
    control.MaxSelect();
    control.SetMouseOver(true);
    EXPECT_EQ(Drawn(), "105 103 ");
    control.SetDisabled();
    EXPECT_EQ(Drawn(), "105 104 ");
    control.SetMouseOver(false);
    control.ClearDisabled();
    control.SetMinMax(2, 2);
    EXPECT_EQ(Drawn(), ""); // has none
    EXPECT_EQ(control.GetSelectionBitmapResID(), 65535);
    control.SetControlFlag("DefaultDraw", true);
    EXPECT_EQ(Drawn(), "shape shape ");
}

// Drawing runs on a second thread while this one holds the plug-in's lock. If it needed that lock,
// isDrawn would stay false until the loop gives up after 5000 rounds of at least 1 ms.
TEST_F(ControlDrawing, DoesNotWaitForWhoeverHoldsTheInstance) {
    Register(0, {eRegisterMouseDown});
    std::atomic<bool> isDrawn = false;
    std::thread window;
    {
        const KCAlgorithmLocker lock(*instance.plugin); // a sampler loads its sounds
        window = std::thread([&] {
            Drawn();
            isDrawn = true;
        });
        for (int ms = 0; !isDrawn && ms < 5000; ++ms)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_TRUE(isDrawn);
    }
    // Joined after the lock's scope has ended. If drawing does wait for the lock, the test then
    // fails, where a join under the lock would hang.
    window.join();
}

TEST_F(ControlDrawing, ASelectionMayComeFromAFile) {
    SetSelectionImage(1, kvGS::kImageNamedByText);
    auto* fromFile = new KCBaseImageFromFile(instance.container);
    KCFixedString<1023> path("/pictures/a.png");
    fromFile->SetImagePath(path);
    control.GetSelectionBitmapVector().InsertImage(fromFile, 0);
    control.SetControlHighlightInfo(false, true);
    EXPECT_EQ(Drawn(), "-100 ");
    // The path travels in a text record right before the draw record, hence the indexes 0 and 1.
    // It is no remark, so Drawn leaves it out.
    const StreamRecords records(writer);
    EXPECT_EQ(records.Text(0), path.c_str());
    EXPECT_EQ(records.As<kvGS::SGSDrawImage>(1).draw_rect, (kvGS::SGSRect{0, 0, 100, 50}));
}

TEST_F(ControlDrawing, TextsFollowTheHover) {
    SetSelectionImage(0, 100);
    KCParamRegistrationData& mode = Register(0, {eRegisterNone});
    // Makes a text window over the whole control, with its hover flags read from the XML.
    const auto window = [&](const char* text) {
        KCStaticText* made = NewWindow(control.GetDrawableRect());
        const XML::CXMLElement element = XMLText::Element(text);
        made->ReadFromXML(&element);
        return made;
    };
    mode.SetValueWin(window("<W/>"));
    // Only the first 15 characters are compared, "100 [ValueWin] ", as the window's own output may
    // follow. The flag below turns the order round.
    EXPECT_EQ(Drawn().substr(0, 15), "100 [ValueWin] ");
    control.SetControlFlag("DrawSelectionAboveControl", true);
    EXPECT_EQ(Drawn().substr(0, 11), "[ValueWin] ");

    mode.SetValueWin(window("<W><ShowOnHover/></W>"));
    mode.SetUnitsWin(window("<W><ShowOnHover/></W>"));
    mode.SetLabelWin(window("<W><DontShowOnHover/></W>"));
    EXPECT_EQ(Drawn(), "[LabelWin] 100 ");
    gui.isFullPass = false;
    // In a partial pass the hidden value text is replaced by a framed shape, which a full pass
    // does not need.
    EXPECT_EQ(Drawn(), "{ shape } [LabelWin] 100 "); // the units leave no trace
    gui.isFullPass = true;
    // Counts as hovering: the two ShowOnHover texts appear, and the DontShowOnHover label goes.
    control.SetMouseDownOnHover();
    EXPECT_EQ(Drawn(), "[ValueWin] [UnitsWin] 100 ");
}

// Until m_ControlColor holds a value, SetBkgColor neither marks the control nor makes it draw.
TEST_F(ControlDrawing, FillsItsColouredParts) {
    struct Coloured : PlainControl {
        explicit Coloured(CStandardGUI_X* gui) : PlainControl(gui) { SetDrawableRect({200, 100, 250, 200}); }
        using PlainControl::m_ControlColor;
        using PlainControl::m_ControlColorRects;
    } coloured(&gui);
    coloured.SetBkgColor({1, 2, 3, 255});
    EXPECT_FALSE(coloured.NeedToRedrawControl());
    coloured.GetDrawInstructions(writer);
    EXPECT_EQ(writer.GetStreamMemObj().GetPtrSize(), 0U);

    coloured.m_ControlColor.emplace();
    coloured.SetBkgColor({1, 2, 3, 255});
    EXPECT_TRUE(coloured.NeedToRedrawControl());
    coloured.GetDrawInstructionsBkgColor(writer);
    const std::vector<short> whole = StreamRecords(writer).Values(0);
    // The shape is counted from the control's own corner: its width is 200 - 100 = 100. Window
    // coordinates would reach 200 or more.
    EXPECT_EQ(*std::ranges::max_element(whole), 100);
    writer.ClearStream();
    coloured.m_ControlColorRects = {{0, 0, 10, 10}, {10, 10, 20, 20}};
    coloured.GetDrawInstructionsBkgColor(writer);
    // Two records for each of the two rectangles.
    EXPECT_EQ(StreamRecords(writer).size(), 4U);
}

// The dependent control gets the same mark as the control itself, and a name that finds no control
// is passed over. The mark outlasts one update and is gone after three, even though FinishCreate
// has run twice: marks do not add up.
TEST_F(ControlDrawing, AMarkHoldsForTwoPasses) {
    PlainControl other(&gui);
    gui.named["Other"] = &other;
    gui.EnableNoAlwaysDraw(true);
    control.GetControlDrawDependentsIDs() = {"Other", "Missing"};
    control.FinishCreate();
    control.FinishCreate();
    for (PlainControl* drawn : {&control, &other}) {
        EXPECT_TRUE(drawn->NeedToRedrawControl());
        drawn->UpdateRedrawControl();
        EXPECT_TRUE(drawn->NeedToRedrawControl());
        drawn->UpdateRedrawControl();
        drawn->UpdateRedrawControl();
        EXPECT_FALSE(drawn->NeedToRedrawControl());
    }
    control.ForgetControl(&other);
    control.SetNeedToRedrawControl();
    EXPECT_FALSE(other.NeedToRedrawControl());
    control.SetControlFlag("ChildControl", true);
    control.SetFatherControl(&other);
    control.SetNeedToRedrawControl();
    EXPECT_TRUE(other.NeedToRedrawControl()) << "it draws its child";
}

// Two pictures share 200, so each shows for 100. The second round puts in a new set of pictures on
// the same registration, and the redraw requests must follow that set as they did the first.
TEST_F(ControlDrawing, APictureMovesAfterASkinHasChangedIt) {
    TestClock clock;
    KCParamRegistrationData& mode = Register(0, {eRegisterNone});
    mode.SetImageRect({210, 110, 220, 120});
    const auto animation = [&](const char* first) {
        auto* pictures = new KCParamExtensionImage(instance.container);
        const std::string text = std::string(R"(<W><Animation><Time>200</Time><ImageList><Image ResID=")") +
                                 first + R"("/><Image ResID="9"/></ImageList></Animation></W>)";
        const XML::CXMLElement element = XMLText::Element(text.c_str());
        pictures->ReadFromXML(&element);
        return pictures;
    };
    for (const char* first : {"7", "8"}) {
        mode.SetSpecificData(animation(first));
        // Uses up the marks that are left, so the later request comes from the clock alone.
        for (int i = 0; i < 2; ++i) control.UpdateRedrawControl();
        EXPECT_FALSE(control.NeedToRedrawControl());
        EXPECT_EQ(Drawn(), std::string("[ParamImage paramID 0] ") + first + " ");
        clock.Advance(100);
        EXPECT_TRUE(control.NeedToRedrawControl());
        EXPECT_EQ(Drawn(), "[ParamImage paramID 0] 9 ");
        // Completes the 200, so the next round begins with a first picture again.
        clock.Advance(100);
    }
}

} // namespace
