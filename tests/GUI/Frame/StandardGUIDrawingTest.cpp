/*
 * Checks what the GUI writes into its graphic stream: the order from back to front, how many
 * passes a redraw takes, and which parts are left out when little has changed. DrawnGUI is a GUI
 * with one base picture whose controls are added by hand. Its Draw method returns the remarks in
 * the stream as text, so a test can compare a whole pass with one string. Many tests switch
 * NoAlwaysDraw on, because without it every pass is a full one, and then use up the pending passes
 * before they mark a control.
 */
#include "GUI/Frame/StandardGUIDrawing.h"

#include "Drawing/ImageList.h"
#include "GUI/Frame/StandardGUI.h"
#include "GUI/Toolbar/ToolbarButton.h"
#include "support/StreamRecords.h"
#include "support/TestControl.h"

#include <gtest/gtest.h>

namespace {

using KCWriter = kvGS::KCGraphicStreamBinaryWriter;

// A control that can claim to be topmost and can run a callback in the middle of a drawing pass.
struct DrawnControl : TestControl {
    using TestControl::TestControl;
    bool isTopmost = false;
    std::function<void()> onDraw;

    bool ShouldDrawTopmost() override { return isTopmost; }
    int GetDrawInstructions(KCWriter& writer) override {
        if (onDraw) onDraw();
        return TestControl::GetDrawInstructions(writer);
    }
};

/// 400 x 300, with a picture behind everything.
class DrawnGUI : public CStandardGUI_X {
public:
    DrawnGUI() : CStandardGUI_X(container, "Primary") {
        SetViewRect({0, 0, 300, 400});
        auto* picture = new KCBaseImage(container);
        picture->SetResID(7);
        picture->UpdateBoundRect({10, 20, 300, 400});
        GetBasePicts().push_back(std::make_unique<KCBaseImageVector>(container, 0));
        GetBasePicts()[0]->AddImage(picture);
    }
    // The controls vector owns the new control, while the GUI's own list gets a bare pointer to
    // it.
    DrawnControl& Add(const char* name, const KURect<short>& rect) {
        DrawnControl& control = *controls.emplace_back(new DrawnControl(this));
        control.SetName(KCFixedString<127>(name));
        control.SetDrawableRect(rect);
        GetControls().push_back(&control);
        return control;
    }
    /// Keeps what it wrote, and returns the remarks, each with a comma behind it.
    std::string Draw() {
        // Starts from an empty stream, so that the remarks and clips found later belong to this
        // pass.
        writer.ClearStream();
        writer.ActivateRemarks(true);
        GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string remarks;
        // The code is tested before the purpose, which has a meaning in a DataHere record only.
        for (size_t i = 0; i < records.size(); ++i)
            if (records.As<kvGS::SGSData>(i).code == kvGS::eDataHere &&
                records.As<kvGS::SGSData>(i).purpose == kvGS::eRemark)
                remarks += records.Text(i) + ",";
        return remarks;
    }
    /// The clips of controls in the last pass, each with a comma behind it.
    std::string Clips() {
        const StreamRecords records(writer);
        std::string clips;
        // Skips BeginStream, DataHere and the ClipRect that opens the stream for the whole view,
        // as that clip belongs to no control.
        for (size_t i = 3; i < records.size(); ++i) {
            if (records.As<kvGS::SGSCommandHeader>(i).code != kvGS::eClipRect) continue;
            const kvGS::SGSRect& rect = records.As<kvGS::SGSClipRect>(i).rect;
            for (const int32_t number : {rect.x, rect.y, rect.w, rect.h})
                clips += std::to_string(number) + " ";
            // Turns the last blank into the comma, so the numbers 0 0 1 10 become "0 0 1 10,".
            clips.back() = ',';
        }
        return clips;
    }
    using CStandardGUI_X::GetToolbarButtons;
    using CStandardGUI_X::SetBackground;
    using CStandardGUI_X::SetGUIFlag;

    KCWriter writer;
    std::vector<std::unique_ptr<DrawnControl>> controls;

private:
    KTResContainerType* container = nullptr;
};

TEST(StandardGUIDrawing, DrawsFromTheBackToTheFront) {
    DrawnGUI gui;
    gui.SetBackground({1, 2, 3, 255});
    gui.Add("A", {0, 0, 10, 10}).isTopmost = true;
    gui.Add("B", {20, 20, 30, 30}).isTopmost = true;
    gui.Add("Hidden", {0, 0, 10, 10}).Hide();
    // Controls are drawn in the order of the list, and the last topmost one is then drawn once
    // more above them. Hidden ones are left out.
    EXPECT_EQ(gui.Draw(), R"(BasePict,Control "A" (Box),Control "B" (Box),Control "B" (Box),)");
    KCWriter writer;
    gui.GetDrawInstructions(writer);
    // The background comes first as vertices and then the picture. The three frames are A, B and B
    // again.
    EXPECT_EQ(StreamRecords(writer).Names(),
              "BeginStream DataHere ClipRect DataHere DrawVertices DrawImage "
              "BeginFrame DataHere DrawVertices EndFrame BeginFrame DataHere DrawVertices EndFrame "
              "BeginFrame DataHere DrawVertices EndFrame EndStream");
}

TEST(StandardGUIDrawing, FollowsTheFlagsOfTheDescription) {
    DrawnGUI gui;
    // These two flags take away the clip and the picture. With no controls and no background, just
    // the frame of the stream is left.
    gui.SetGUIFlag(eGUIFlagNoClipping, true);
    gui.SetGUIFlag(eGUIFlagDropBaseImage, true);
    KCWriter writer;
    gui.GetDrawInstructions(writer);
    EXPECT_EQ(StreamRecords(writer).Names(), "BeginStream DataHere EndStream");
    gui.SetGUIFlag(eGUIFlagNoImages, true);
    // The writer isn't cleared in between, so an unchanged size shows that the second call has
    // added nothing.
    const uint64_t size = writer.GetStreamMemObj().GetPtrSize();
    gui.GetDrawInstructions(writer);
    EXPECT_EQ(writer.GetStreamMemObj().GetPtrSize(), size);
}

TEST(StandardGUIDrawing, DrawsTwoFullPassesForEachRedraw) {
    DrawnGUI gui;
    DrawnControl& control = gui.Add("A", {0, 0, 10, 10});
    const std::string full = gui.Draw();
    EXPECT_EQ(gui.Draw(), full);
    gui.EnableNoAlwaysDraw(true);
    // The two passes above have already used up the first request.
    EXPECT_EQ(gui.Draw(), "");
    gui.SetNeedToRedrawGUI();
    EXPECT_EQ(gui.Draw(), full);
    // Asks for another redraw once, from inside a pass that is itself answering a request.
    control.onDraw = [&] {
        gui.SetNeedToRedrawGUI(); // as another thread may do it
        control.onDraw = nullptr;
    };
    // The first of these passes is the second one for the request above, and the new request comes
    // during it. That request needs two full passes of its own, so 1 + 2 = 3 are drawn before the
    // GUI falls silent.
    for (int pass = 0; pass < 3; ++pass) EXPECT_EQ(gui.Draw(), full);
    EXPECT_EQ(gui.Draw(), "");
}

TEST(StandardGUIDrawing, DrawsOnlyWhatChangedAndWhatLiesAround) {
    DrawnGUI gui;
    gui.EnableNoAlwaysDraw(true);
    DrawnControl& a = gui.Add("A", {0, 0, 10, 10});
    // Begins at x 10, exactly where A ends, so the two share no area and merely touch.
    DrawnControl& touching = gui.Add("Touching", {0, 10, 10, 20});
    gui.Add("Far", {50, 50, 60, 60});
    // Covers the same place as A but is hidden, so marking it must not get it drawn.
    DrawnControl& twin = gui.Add("Twin", {0, 0, 10, 10});
    twin.Hide();
    for (int pass = 0; pass < 2; ++pass) gui.Draw(); // hiding may have asked for full ones
    for (int pass = 0; pass < 3; ++pass) {
        a.SetNeedToRedrawControl();
        twin.SetNeedToRedrawControl();
        EXPECT_EQ(gui.Draw(), R"(MultipleBasePict,Control "A" (Box) (R),Control "Touching" (Box) (NR),)");
        // The changed area reaches one pixel beyond A, up to x 11, and Touching starts at x 10.
        // That leaves a strip 1 wide and 10 high, counted from Touching's own corner.
        EXPECT_EQ(gui.Clips(), "0 0 1 10,"); // A itself isn't clipped
    }
    // A forgotten control must no longer be drawn as a neighbour either.
    gui.ForgetControl(&touching);
    a.SetNeedToRedrawControl();
    EXPECT_EQ(gui.Draw(), R"(MultipleBasePict,Control "A" (Box) (R),)");
}

TEST(StandardGUIDrawing, ErasesBehindWhatChanged) {
    DrawnGUI gui;
    gui.EnableNoAlwaysDraw(true);
    gui.SetBackground({1, 2, 3, 255});
    gui.Add("A", {50, 60, 70, 80}).SetNeedToRedrawControl();
    KCWriter writer;
    gui.GetDrawInstructions(writer);
    const StreamRecords records(writer);
    ASSERT_EQ(records.Names(), "BeginStream DataHere ClipRect BeginFrame DataHere ClipMultipleRects DataHere "
                               "DrawVertices DrawImage EndFrame BeginFrame DataHere DrawVertices EndFrame "
                               "EndStream");
    // The rectangle of A has its corner at x 60, y 50 and is 20 x 20. One pixel more on every side
    // makes 59, 49 and 22 x 22.
    EXPECT_EQ(records.Values<int32_t>(4), (std::vector<int32_t>{59, 49, 22, 22})); // edges are soft
    // The base picture keeps its usual corner at x 20, y 10, as the clip and not the position
    // limits what is repaired.
    EXPECT_EQ(records.As<kvGS::SGSDrawImage>(8).draw_rect, (kvGS::SGSRect{20, 10, 0, 0}));
    X_CToolbarButton button(&gui);
    gui.GetToolbarButtons().push_back(&button);
    button.SetNeedToRedrawControl();
    EXPECT_TRUE(gui.Draw().starts_with(R"(MultipleBasePict,ToolbarButton "" (),)"));
}

TEST(StandardGUIDrawing, KeepsWhatLiesAboveOnTop) {
    DrawnGUI gui;
    gui.EnableNoAlwaysDraw(true);
    X_CToolbarButton button(&gui);
    gui.GetToolbarButtons().push_back(&button);
    DrawnControl &a = gui.Add("A", {5, 5, 20, 20}), &b = gui.Add("B", {10, 10, 30, 30});
    // Two passes use up the full redraw that is still pending, so that the partial ones can be
    // seen.
    gui.Draw();
    gui.Draw();
    // Whichever of the two has changed, the button is drawn before A, because toolbar buttons lie
    // below the controls.
    for (KCGUIControl* changed : std::initializer_list<KCGUIControl*>{&a, &button}) {
        changed->SetNeedToRedrawControl();
        const std::string remarks = gui.Draw();
        EXPECT_LT(remarks.find("ToolbarButton"), remarks.find("Control \"A\"")) << remarks;
        // Needed beside the comparison above: if A were missing, find would return npos, which is
        // greater than any position and would pass.
        EXPECT_NE(remarks.find("Control \"A\""), remarks.npos) << remarks;
        gui.Draw();
    }
    // A stands before B in the list and overlaps it. Once it is topmost, a change of B must draw A
    // again after B.
    a.isTopmost = true;
    for (int pass = 0; pass < 3; ++pass) {
        b.SetNeedToRedrawControl();
        EXPECT_TRUE(gui.Draw().ends_with(R"(Control "B" (Box),Control "A" (Box),)"));
    }
    a.isTopmost = false;
    EXPECT_TRUE(gui.Draw().starts_with("BasePict,")) << "it may have covered everything";
    gui.Draw(); // what was marked
    EXPECT_EQ(gui.Draw(), "");
}

TEST(StandardGUIDrawing, ShowsThePicturesOfAPage) {
    DrawnGUI gui;
    // There is one set of pictures, at index 0. An index past the end, including the largest
    // unsigned value, falls back to it.
    for (const unsigned index : {1u, 5u, unsigned(-1)}) {
        gui.SetCurrentBasePictVec(index);
        EXPECT_EQ(gui.GetCurrentBasePictIndex(), 0u) << index;
    }
    // With no pictures and no controls a pass must still get through, and it has nothing to remark
    // on.
    gui.ClearBasePicts();
    EXPECT_EQ(gui.Draw(), "");
}

} // namespace
