/*
 * Checks how a drag carries a value from one control to another, and how a file held over a
 * control or dropped on it changes parameters. For values, a source control reports the start, the
 * moves and the end of the drag to its GUI, which passes them on to the control under test. For
 * files, the control is called directly, first with the held file and then with the drop. Both
 * ways share one event, whose location and data last from call to call, so the order of calls
 * within a test matters.
 */
#include "GUI/ControlBase/ControlDragAndDrop.h"

#include "Drawing/GraphData.h"
#include "Platform/windows.h"
#include "support/ControlCase.h"

#include <gtest/gtest.h>

namespace {

// Places of the parameters in the XML that the constructor puts together; a new order there needs
// new numbers here.
constexpr size_t kMode = 0, kSlot = 1, kFile = 2, kShortFile = 3;

/// Hands a value on to one target.
struct DropGUI : PlainGUI {
    using PlainGUI::PlainGUI;
    void DragDropStart(PluginViewManager::KCEventData* event) override { target->DragDropStart(event); }
    KTBuffers* DragDropMove(PluginViewManager::KCEventData* event) override {
        return target->DragDropMove(event);
    }
    KTBuffers* DragDropStop(PluginViewManager::KCEventData* event) override {
        return target->DragDropStop(event);
    }
    // Has to be set before the first drag, since the three calls above use it without a check.
    KCGUIControl* target = nullptr;
};

struct ControlDragAndDrop : testing::Test, ControlCase {
    ControlDragAndDrop()
        : ControlCase(kSwitch + kGain + R"(
              <Parameter Name="File"><Flags><AlwaysUpdate/></Flags>
                <DrawClass Type="GraphData_char"><DataSize>256</DataSize></DrawClass></Parameter>
              <Parameter Name="ShortFile"><Flags><AlwaysUpdate/></Flags>
                <DrawClass Type="GraphData_char"><DataSize>16</DataSize></DrawClass></Parameter>)") {
        control.SetControlFlag("FileDropEnabled", true);
    }

    KCParamRegistrationData& RegisterForFiles(size_t param, std::initializer_list<ERegisterType> types,
                                              const sFileDragAndDropValues& values) {
        KCParamRegistrationData& registration = Register(param, types);
        registration.SetRegisterFlag(eRegisterFileDragAndDrop, true);
        registration.SetFileDragAndDropValues(values);
        return registration;
    }
    // The first place lies inside the control, the second outside. The size counts the closing
    // zero, so a stored path can be read back as a C string.
    bool HoldFile(bool inside) {
        event.SetMouseLocation(inside ? KCPoint2D<short>(150, 225) : KCPoint2D<short>(0, 0));
        event.SetCustomData(KCEventData::eFileData, path.c_str(), path.size() + 1);
        return control.FileDragOver(&event);
    }
    // Sets no location, so the file drops wherever the last HoldFile left the event.
    bool DropFile() {
        event.SetCustomData(KCEventData::eFileData, path.c_str(), path.size() + 1);
        return Send(control.FileDrop(&event));
    }
    std::string path = "/music/a.wav";
};

// ---- Values ----

struct ValueDrag : ControlDragAndDrop {
    // The source offers the value 700 to group 3. Press uses the point 10, 10, which lies inside
    // its rectangle.
    ValueDrag() {
        source.SetDrawableRect({0, 0, 50, 50});
        KCParamRegistrationData mode(&plugin, kMode, true, KCRegisterInfo(eRegisterDrag, kNoKeys));
        mode.SetDragDropValues({.id = 700, .group = 3, .hotspot = {1, 2}});
        source.Register(mode);
        dropGUI.target = &control;
    }
    void Drag(short x, short y) {
        event.SetMouseLocation({x, y});
        Send(source.MouseDrag(&event, 1, 1, nullptr));
    }
    void Press() {
        bool hideCursor = false;
        event.SetMouseLocation({10, 10});
        event.SetMouseDownLocation({10, 10});
        source.MouseDown(&event, nullptr, hideCursor);
    }
    /// On the control.
    KCParamRegistrationData& AddTarget(size_t param, const sDragDropValues& values) {
        KCParamRegistrationData& target = Register(param, {eRegisterDrop});
        target.SetDragDropValues(values);
        return target;
    }

    // Declared before source, which is built with its address and so has to end before it.
    DropGUI dropGUI{instance.container};
    PlainControl source{&dropGUI};
};

// The press is at 10, 10. Moving to 7, 13 is 3 on each axis and starts nothing; 6, 10 is 4 away
// and starts the drag. The target then shows image 40 while the value is elsewhere and 41 while it
// is above. Its state changes at the release, not before.
TEST_F(ValueDrag, GoesFromControlToControl) {
    AddTarget(kSlot, {.group = 3, .highlightImage = 40, .hoverImage = 41});
    Press();
    EXPECT_EQ(event.GetDragDrop().value, 700);
    EXPECT_EQ(event.GetDragDrop().point, (KCPoint2D<short>{1, 2}));
    Drag(7, 13);
    EXPECT_EQ(control.m_DragDropImage, -1); // a click may tremble
    Drag(6, 10);
    EXPECT_EQ(control.m_DragDropImage, 40);
    Drag(150, 225);
    EXPECT_EQ(control.m_DragDropImage, 41);
    EXPECT_EQ(State(kSlot), 0);
    Send(source.MouseUp(&event));
    EXPECT_EQ(State(kSlot), 700);
    EXPECT_EQ(control.m_DragDropImage, -1);
    EXPECT_EQ(event.GetDragDrop().group, -1);
    EXPECT_EQ(source.GetCursorPosOnRelease(), (KCPoint2D<short>{150, 225}));
}

// kSlot is taken by 100, so the value goes to kFile, which is still 0; kMode is of another group.
// In the second round kFile already holds 700, and both states stay as they are. With 100 and 200
// in place, nothing is overwritten.
TEST_F(ValueDrag, FindsAFreePlaceOnce) {
    AddTarget(kSlot, {.group = 3});
    AddTarget(kFile, {.group = 3});
    AddTarget(kMode, {.group = 4});
    SetState(kSlot, 100);
    for (int i = 0; i < 2; ++i) {
        Press();
        Drag(150, 225);
        Send(source.MouseUp(&event));
        EXPECT_EQ(State(kSlot), 100);
        EXPECT_EQ(State(kFile), 700);
        SetState(kMode, 0);
    }
    SetState(kFile, 200); // all are taken
    Press();
    Drag(150, 225);
    Send(source.MouseUp(&event));
    EXPECT_EQ(State(kSlot), 100);
    EXPECT_EQ(State(kFile), 200);
}

// The hover turns 100 into 0 and does not put in the dragged 700. It does so after its delay of
// 20, which a wait of 60 outlasts. Release ends the drag without a drop, so the slot keeps its 100
// and loses its mark.
TEST_F(ValueDrag, MayActWhileItHovers) {
    AddTarget(kSlot, {.group = 3, .setOnHover = true, .hoverDelay = 20});
    SetState(kSlot, 100);
    Press();
    Drag(150, 225);
    EXPECT_EQ(State(kSlot), 100);
    platform::run_pending(60);
    EXPECT_EQ(State(kSlot), 0);
    SetState(kSlot, 100);
    source.Release(); // the window was closed, and no release came
    platform::run_pending(60);
    EXPECT_EQ(State(kSlot), 100);
    EXPECT_EQ(control.m_DragDropImage, -1);
}

// ---- Files ----

TEST_F(ControlDragAndDrop, AFileMovesASwitchWhileItHovers) {
    // With a delay of 0 the switch moves within FileDragOver itself, so no timers have to run
    // before the check.
    RegisterForFiles(kMode, {eRegisterMouseDown}, {.hoverImage = 41, .setOnHover = true, .hoverDelay = 0});
    EXPECT_TRUE(HoldFile(true));
    EXPECT_EQ(State(kMode), 1);
    EXPECT_EQ(control.m_DragDropImage, 41);
    EXPECT_FALSE(HoldFile(true)); // it isn't new any more
    EXPECT_EQ(State(kMode), 1);
    HoldFile(false);
    EXPECT_EQ(control.m_DragDropImage, -1);
    sCONTROL_PARAM& mode = *plugin.GetParam(kMode);
    // The file has left the control, so the next hold counts as new and steps from 1 to 2. As this
    // parameter holds updates back during a drag, the hover has to send its one update itself.
    mode.SetFlags(mode.GetFlags().Set(eParamFlagDontUpdateWhileDrag)); // no release follows
    plugin.updated.clear();
    EXPECT_TRUE(HoldFile(true));
    EXPECT_EQ(State(kMode), 2);
    EXPECT_EQ(plugin.updated.size(), 1u);
}

TEST_F(ControlDragAndDrop, AFileThatHidesTheControlMovesItOnce) {
    RegisterForFiles(kMode, {eRegisterMouseDown}, {.setOnHover = true, .hoverDelay = 20});
    RegisterForFiles(kSlot, {eRegisterFixedState}, {.setOnHover = true, .hoverDelay = 10}).SetFixedState(5);
    HoldFile(true);
    platform::run_pending(50);
    EXPECT_EQ(State(kMode), 0); // the last registration has the timer
    EXPECT_EQ(State(kSlot), 5);
    SetState(kSlot, 0);
    control.Hide();
    platform::run_pending(50);
    EXPECT_EQ(State(kSlot), 0);
    EXPECT_FALSE(control.IsMouseOver());
}

// Paths are stored only if the plug-in wants files and the control has accepted the hold; a drop
// uses that hold up.
TEST_F(ControlDragAndDrop, ADroppedFileIsKeptOnlyAsAWhole) {
    RegisterForFiles(kFile, {eRegisterNone}, {});
    RegisterForFiles(kShortFile, {eRegisterNone}, {});
    const auto kept = [&](size_t param) {
        return std::string(static_cast<const char*>(plugin.GetParam(param)->GetGraph(eSetupA)));
    };
    EXPECT_FALSE(HoldFile(true)); // nobody is interested
    EXPECT_FALSE(DropFile());
    plugin.isInterestedInFiles = true;
    EXPECT_TRUE(HoldFile(true));
    EXPECT_TRUE(DropFile());
    EXPECT_EQ(kept(kFile), path);
    EXPECT_EQ(kept(kShortFile), path);
    // 24 characters and the closing zero need 25 bytes. That fits the 256 of kFile but not the 16
    // of kShortFile, which keeps the earlier path of 13 bytes instead of a cut one.
    path = "/music/a longer name.wav";
    HoldFile(true);
    DropFile();
    EXPECT_EQ(kept(kFile), path);
    EXPECT_EQ(kept(kShortFile), "/music/a.wav");
    EXPECT_FALSE(DropFile()); // it wasn't held before
}

} // namespace
