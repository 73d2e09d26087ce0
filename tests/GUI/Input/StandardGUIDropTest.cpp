/*
 * Drives value drags and file drops through an InputGUI and reads from the controls' logs which of
 * them were reached. Values go by group: a control hears start, move and stop once for each of its
 * registrations in the event's group. A file goes to a single control, found by place, flag and
 * registration. The event carries the dragged data, so a test loads it before the call that uses
 * it.
 */
#include "GUI/Input/StandardGUIDrop.h"

#include "support/ControlCase.h"
#include "support/InputGUI.h"

#include <gtest/gtest.h>

namespace {

using PluginViewManager::KCEventData;

struct Target : TestControl {
    using TestControl::TestControl;
    void DragDropStart(KCEventData*) override { log += "start "; }
    KTBuffers* DragDropMove(KCEventData*) override {
        log += "move ";
        return nullptr;
    }
    KTBuffers* DragDropStop(KCEventData*) override {
        log += "stop ";
        return nullptr;
    }
};

struct Player : TestControl {
    using TestControl::TestControl;
    // The returned chain sets the first registered parameter to 1. The GUI has to run it, which
    // the test sees in the plugin's parameter state.
    KTBuffers* FileDrop(KCEventData* event) override {
        log += std::string(event->GetDraggedFile()) + ' ';
        return GetParamRegDataVec()[0].SetParamValue(1, eRegisterNone, nullptr);
    }
};

struct StandardGUIDrop : testing::Test {
    StandardGUIDrop() {
        instance.Start(2);
        gui = std::make_unique<InputGUI>(instance);
    }
    template <class T> T& Add(const char* name, short left) {
        return gui->Add<T>(name, {0, left, 50, short(left + 50)});
    }
    // The group is matched with the second number of the event's drag data: {7, 3, {}} finds the
    // controls added with 3 and passes by the one added with 5.
    void AddDrop(KCGUIControl& control, size_t param, int group) {
        gui->Register(control, param, {eRegisterDrop});
        control.SetDragDrop_DropValues(param, group, -1, -1);
    }
    void HoldFile(short x) {
        const char path[] = "/samples/a.wav";
        event.SetMouseLocation({x, 10});
        // The size counts the closing zero, as sizeof of the array includes it. The GUI clears
        // this data once it has handled the file, so it must be loaded again for the next call.
        event.SetCustomData(KCEventData::eFileData, path, sizeof path);
    }

    TestInstance instance{"<Params>" + kSwitch + kGain + "</Params>"};
    std::unique_ptr<InputGUI> gui;
    KCEventData event;
};

TEST_F(StandardGUIDrop, AValueReachesThoseThatTakeItsGroup) {
    Target &first = Add<Target>("First", 0), &second = Add<Target>("Second", 50),
           &other = Add<Target>("Other", 100);
    AddDrop(first, 0, 3);
    AddDrop(second, 0, 3);
    AddDrop(second, 1, 3); // hears it for each of them
    AddDrop(other, 0, 5);
    event.SetDragDrop({7, 3, {}});
    gui->DragDropStart(&event);
    EXPECT_EQ(gui->DragDropMove(&event), nullptr);
    // Forgotten between move and stop, the first control must not hear the stop, and its log ends
    // with the move.
    gui->ForgetControl(&first);
    gui->DragDropStop(&event);
    // Empty drag data belongs to no group; if this move were delivered, the second log would end
    // with further moves.
    event.SetDragDrop({});
    gui->DragDropMove(&event);
    EXPECT_EQ(Heard(first), "start move ");
    EXPECT_EQ(Heard(second), "start start move move stop stop ");
    EXPECT_EQ(Heard(other), "");
}

TEST_F(StandardGUIDrop, AFileGoesToTheFirstThatTakesIt) {
    instance.plugin->isInterestedInFiles = true;
    Add<TestControl>("Deaf", 0);
    Player* players[] = {&Add<Player>("Player", 0), &Add<Player>("Below", 0)};
    for (Player* player : players) {
        player->SetControlFlag("FileDropEnabled", true);
        gui->Register(*player, 0, {eRegisterFileDragAndDrop});
    }
    // Starts as true so that the refusal at x 200, beside the controls' 0 to 50, proves that the
    // call writes it.
    bool accepted = true;
    HoldFile(200);
    gui->DoFileDragOver(&event, accepted);
    EXPECT_FALSE(accepted);
    HoldFile(10);
    gui->DoFileDragOver(&event, accepted);
    EXPECT_TRUE(accepted);
    EXPECT_EQ(event.GetCustomDataType(), KCEventData::eNoCustomData);

    HoldFile(10);
    gui->DoMouseUpBase(&event); // some hosts bring it so
    EXPECT_EQ(Heard(*players[0]), "/samples/a.wav ");
    EXPECT_EQ(Heard(*players[1]), "");
    EXPECT_EQ(instance.plugin->GetParamState(0), 1);
    EXPECT_EQ(event.GetCustomDataType(), KCEventData::eNoCustomData);
    EXPECT_EQ(gui->Active(), "Player");
    EXPECT_TRUE(instance.host.live.empty());
}

} // namespace
