/*
 * Plays presses, moves and releases at given points and reads from the logs which controls took
 * part. A control that heard the press hears the end of the gesture even if it has lost the
 * selection or is being deleted, while "up" depends on where the button is let go. Several tests
 * change or close the GUI from inside a callback, since hosts and controls may do so in the middle
 * of a press. The last two cover the choice among overlapping markers and controls.
 */
#include "GUI/Input/StandardGUIMouse.h"

#include "GUI/Graphs/Marker.h"
#include "GUI/Graphs/MarkerHome.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"

#include <gtest/gtest.h>
#include <set>

namespace {

struct Box : TestControl {
    using TestControl::TestControl;
    std::function<void(KCEventData*)> onPress;

    // The hook runs before the base class writes "down", so a test can act in the middle of the
    // press.
    KTBuffers* MouseDownSelf(KCEventData* event, KURect<double>* limits, bool& hideCursor) override {
        if (onPress) onPress(event);
        return TestControl::MouseDownSelf(event, limits, hideCursor);
    }
};

struct StandardGUIMouse : testing::Test {
    TestInstance instance;
    InputGUI gui{instance};
    Box &a = gui.Add<Box>("A", {0, 0, 20, 20}), &b = gui.Add<Box>("B", {0, 20, 20, 40});
};

TEST_F(StandardGUIMouse, AGestureReachesTheControlUnderIt) {
    gui.Press(10, 10);
    gui.Move(10, 5);
    // Capturing brings the "up" to the control although x 300 is outside it. It lasts for one
    // gesture: the second release at 300 gives only "release".
    gui.SetCaptureMouseUpEvent();
    gui.Release(300, 5);
    EXPECT_EQ(Heard(a), "down drag up release ");
    gui.Press(10, 10);
    gui.Release(300, 5); // elsewhere: only its end
    EXPECT_EQ(Heard(a), "down release ");
    EXPECT_EQ(Heard(b), "");
}

TEST_F(StandardGUIMouse, AControlThatLostTheSelectionIsReleasedAsWell) {
    gui.Press(10, 10);
    gui.DeSelectAllControls();
    gui.Release(10, 10);
    EXPECT_EQ(Heard(a), "down release ");
    gui.Press(10, 10);
    gui.SetAssignMode(true);
    gui.Release(10, 10);
    EXPECT_EQ(Heard(a), "down release ");
}

TEST_F(StandardGUIMouse, AControlThatIsDeletedIsReleasedFirst) {
    struct Leaving : Box {
        using Box::Box;
        // Points to a counter outside the control, because the control no longer exists when the
        // count is checked.
        int* releases = nullptr;
        void Release() override {
            ++*releases;
            Box::Release();
        }
    };
    int releases = 0;
    auto* leaving = new Leaving(&gui);
    leaving->releases = &releases;
    leaving->SetDrawableRect({0, 40, 20, 60});
    // A maximum above 0 makes the control selectable; with 0 to 0 it couldn't be hit.
    leaving->SetMinMax(0, 3);
    gui.AddNewControl(leaving, true);
    gui.Press(50, 10);
    gui.DeleteControl(leaving, true);
    gui.Release(50, 10);
    // The one release comes from the deletion. The button going up later must not reach the
    // deleted control.
    EXPECT_EQ(releases, 1);
}

TEST_F(StandardGUIMouse, ShiftBelongsToThoseWhoUseIt) {
    Box& over = gui.Add<Box>("Over", {0, 0, 20, 20});
    // Both overlapping controls take Shift for themselves, so the press at 10 reaches the two of
    // them. B lacks the flag, and there Shift extends the selection instead of starting a gesture.
    for (Box* box : {&a, &over}) box->SetSelectableFlag(eAllowShiftMod, true);
    gui.event.SetKeyModifier(eModifierShift, true);
    gui.Press(10, 10);
    gui.Release(300, 10);
    gui.Press(30, 10); // adds it to the selection
    EXPECT_EQ(gui.undoEvents, "A B Over ") << "a drag can be undone";
    gui.Release(300, 10);
    EXPECT_EQ(Heard(a), "down release ");
    EXPECT_EQ(Heard(over), "down release ");
    EXPECT_EQ(Heard(b), "");
}

TEST_F(StandardGUIMouse, AModalWindowKeepsThePressForItself) {
    a.onPress = [](auto* event) { event->SetModalWindowOnMouseDownFlag(true); };
    gui.Click(30, 10);
    gui.event.SetMultiSelectedEvent(true); // both stay selected
    b.MaxSelect();
    // Level 2 means selected without leading. The list of selected controls is rebuilt afterwards,
    // because the levels were set behind its back.
    a.SetSelection(2, false);
    gui.PrepareCurrSelectedList();
    Heard(b);
    gui.Press(10, 10);
    EXPECT_EQ(Heard(a), "down ");
    EXPECT_EQ(Heard(b), "");
    EXPECT_TRUE(gui.event.GetModalWindowOnMouseDownFlag()); // the window makes the release of it
}

TEST(StandardGUI, ClosesWhileTheHostHearsOfTheFirstTouch) {
    struct Plugin : TestPlugin {
        using TestPlugin::TestPlugin;
        std::function<void()> onTouch;
        std::set<size_t> held;
        void Touch(size_t id) override {
            held.insert(id);
            // Empties the hook before calling it, so that a touch that comes while it runs, or
            // later, doesn't close the window again.
            if (onTouch) std::exchange(onTouch, nullptr)();
        }
        void Release(size_t id) override { held.erase(id); }
    };
    TestInstance instance("<Params>" + kGain + kGain + "</Params>");
    auto* const plugin = new Plugin(instance.info, instance.container);
    // The instance now owns the plugin, and the plain pointer only gives access to the added
    // members. The exchange comes before Start, so that the new plugin is the one that is started.
    instance.plugin.reset(plugin);
    instance.Start();
    InputGUI gui(instance);
    Box& box = gui.Add<Box>("A", {0, 0, 20, 20});
    // Two parameters on one control make the press touch more than one, so the window can close
    // between the touches.
    for (const size_t param : {0, 1}) gui.Register(box, param, {eRegisterMouseVertical});
    plugin->onTouch = [&] { gui.DeactivateWindow(); };
    gui.Press(10, 10);
    EXPECT_EQ(Heard(box).find("down"), std::string::npos) << "it may have a menu";
    // Whatever was touched must have been released too, or the host would take the parameter as
    // still held.
    EXPECT_TRUE(plugin->held.empty());
}

TEST(StandardGUI, MayBeClosedByAPress) {
    TestInstance instance;
    auto* gui = new InputGUI(instance);
    Box& box = gui->Add<Box>("A", {0, 0, 20, 20});
    // A separate event, since the GUI's own one would go away together with the GUI during the
    // call.
    PluginViewManager::KCEventData event;
    event.SetMouseLocation({5, 5});
    event.SetMouseButtonPressed(PluginViewManager::eMouseButtonLeft, true);
    event.SetMouseClickCount(PluginViewManager::eClickSingle);
    // Starts as true, so the final check also fails if the press never reached the hook.
    bool isClosed = true;
    box.onPress = [&](auto*) { isClosed = gui->Retire(); };
    gui->DoMouseDownBase(&event);
    EXPECT_FALSE(isClosed); // it goes when the press is over
}

TEST_F(StandardGUIMouse, OfOverlappingMarkersTheTopmostIsHit) {
    CMarker_X low(&gui), high(&gui), unselectable(&gui);
    for (CMarker_X* marker : {&low, &high}) marker->SetMinMax(0, 3);
    struct Home : KCMarkerHome {
        using KCMarkerHome::m_FixedZOrder;
    } home;
    for (CMarker_X* marker : {&high, &low, &unselectable}) home.AddMarker(marker);
    // Raises the marker at position 0 to the top; a higher position means nearer to the viewer.
    home.SetHighestInZOrder(0);
    const auto hit = [&] {
        // A is no marker and stays in the list in any case. Of the markers only the topmost
        // selectable one may remain.
        std::vector<CSelectable*> list{&low, &a, &high, &unselectable};
        gui.FilterOverlappedMarkers(list);
        return list;
    };
    EXPECT_EQ(hit(), (std::vector<CSelectable*>{&a, &high}));
    home.SetHighestInZOrder(home.GetPosInZOrderVec(&low));
    // The order is now high 0, low 1, unselectable 2. The top one can't be selected, so low is the
    // hit.
    home.SetHighestInZOrder(home.GetPosInZOrderVec(&unselectable));
    home.m_FixedZOrder = true;
    EXPECT_EQ(hit(), (std::vector<CSelectable*>{&low, &a}));
    EXPECT_EQ(home.GetPosInZOrderVec(&low), 1);
    // Once the order isn't fixed, the filter itself moves the hit marker up, here from 1 to 2.
    home.m_FixedZOrder = false;
    hit();
    EXPECT_EQ(home.GetPosInZOrderVec(&low), 2); // raised
}

TEST_F(StandardGUIMouse, AutomatableControlsAreFoundFirst) {
    Box& over = gui.Add<Box>("Over", {0, 0, 20, 20});
    EXPECT_EQ(gui.GetControlNameByLocation({5, 5}), "A");
    over.SetControlFlag("Automatable", true);
    // A and Over share the place. A, at index 0, was found before; the flag now puts Over, at
    // index 2, ahead of it.
    EXPECT_EQ(gui.InsideWhichControl({5, 5}), 2);
    over.CDrawable::Hide();
    a.SetMinMax(0, 0);
    EXPECT_EQ(gui.InsideWhichControl({5, 5}), -1);
    EXPECT_EQ(gui.GetControlNameByLocation({5, 5}), "");
}

} // namespace
