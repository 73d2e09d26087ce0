/*
 * Checks the list of controls a GUI keeps: finding them by name or index, adding and deleting
 * them, and hiding them through groups and pages. Much of it is about controls that vanish at
 * awkward moments, such as during a visit to the whole list or while the host is being told of a
 * gesture. The last test makes sure that a change to the picture asks for a redraw, and that a
 * change without effect doesn't.
 */
#include "GUI/Frame/StandardGUIControls.h"

#include "support/GraphCase.h"
#include "support/TestGUI.h"

#include <gtest/gtest.h>

namespace {

TEST(StandardGUIControls, TheFirstOfANameIsFound) {
    const TestGUI gui("<Control_List>" + Boxes({"A", "B", "B"}) + "</Control_List>");
    // Of two controls with the same name the lower index wins, here 1 and not 2.
    EXPECT_EQ(gui->GetControlIndexByName("B"), 1);
    EXPECT_EQ(gui->GetControlPtrByName("B"), gui->GetControlPtrByIndex(1));
    EXPECT_EQ(gui->GetControlIndexByName("X"), -1);
    // The cast gives all three entries the same type; with a bare nullptr the list wouldn't
    // compile.
    for (const char* nobody : {"X", "", static_cast<const char*>(nullptr)})
        EXPECT_EQ(gui->GetControlPtrByName(nobody), nullptr);
    // The number of controls is one past the last index, so it must give null instead of reading
    // beyond the list.
    EXPECT_EQ(gui->GetControlPtrByIndex(gui->GetNumGUIControllers()), nullptr);
    // The valid indices are 0 to 2. An index outside them gives the same error as an unknown name.
    EXPECT_EQ(gui->SetControlHighlightInfo(3U, true, true), -5016);
    EXPECT_EQ(gui->SetControlHighlightInfo("X", true, true), -5016);
}

// Remembers the control it was last told to forget, which shows that the remaining controls hear
// of a deletion.
struct Listener : TestControl {
    using TestControl::TestControl;
    void ForgetControl(KCGUIControl* control) override { forgotten = control; }
    KCGUIControl* forgotten = nullptr;
};

TEST(StandardGUIControls, ControlsComeAndGo) {
    const TestGUI gui("<Control_List>" + Boxes({"A"}) + "</Control_List>");
    auto* listener = new Listener(gui.Get());
    listener->SetName(KCFixedString<127>("B"));
    EXPECT_EQ(gui->AddNewControl(listener, true), 0);
    EXPECT_EQ(gui->AddNewControl(listener, true), 0); // still once
    EXPECT_EQ(gui.Order(), "A B ");
    // Kept as an address to compare with, since the control leaves the GUI on the next line.
    KCGUIControl* a = gui.Box("A");
    EXPECT_EQ(gui->DeleteControl(a, true), 0);
    EXPECT_EQ(listener->forgotten, a);
    // The address is no longer in the list, so a second delete reports -1 and leaves the others
    // alone.
    EXPECT_EQ(gui->DeleteControl(a, true), -1);
    EXPECT_EQ(gui.Order(), "B ");
}

TEST(StandardGUIControls, VisitsPassOverWhatTheirActionsDelete) {
    const TestGUI gui("<Control_List>" + Boxes({"A", "B", "C"}) + "</Control_List>");
    std::string seen;
    gui->DoOnSomeControls(
        [&](KCGUIControl* control) {
            seen += control->GetName().c_str();
            // Runs during the visit to A and takes B out from under the loop. B must not be
            // visited then, and C must not be skipped because the list has shrunk.
            gui->DeleteControl(gui.Box("B"), false);
        },
        [](KCGUIControl*) { return true; });
    EXPECT_EQ(seen, "AC");

    // A control may go in the middle of its own registrations.
    KCParamRegistrationData registration;
    // Gives A and C three registrations each, so that a control can go while two of its own are
    // still to come.
    for (const char* name : {"A", "C"}) gui.Box(name)->GetParamRegDataVec().assign(3, registration);
    int visits = 0;
    gui->DoOnControlRegistrationsByControlName(
        [&](KCGUIControl* control, KCParamRegistrationData&) {
            ++visits;
            if (control == gui.Box("A")) gui->DeleteControl(control, false);
        },
        [](const KCFixedStringBase&) { return true; });
    // A is deleted on its first visit, which drops its other two, and C gets all three: 1 + 3 = 4.
    EXPECT_EQ(visits, 1 + 3);
}

TEST(StandardGUIControls, AControlMayGoWheneverTheHostHearsOfIt) {
    using namespace PluginViewManager;
    const auto knob = [](const char* name, const std::string& params) { // a finger turns both
        return GraphCase::Control(name, "RotationKnob", {0, 0, 50, 50}, "",
                                  params + "<Flags><Automatable/></Flags>");
    };
    // Both knobs cover the same rectangle and share Y, so Y is still in use by Other when Knob
    // goes.
    const std::string knobs =
        knob("Other", GraphCase::Params({{"Y", "MouseVertical"}})) +
        knob("Knob", GraphCase::Params({{"X", "MouseVertical"}, {"Y", "MouseVertical"}}));
    // Sends a touch list with a single finger, always number 1, so that the calls form one
    // gesture. The x stays at 25 and y alone changes.
    const auto touch = [](GraphCase& test, uint32_t flags, short y) {
        KCTouchEvent finger;
        finger.touchID = 1;
        finger.flags = flags;
        finger.location = {25, y};
        Utils::KCStMemObj list(&finger, sizeof finger);
        bool handled = false;
        test.gui->DoTouch(list, handled);
    };
    const std::function<void(GraphCase&)> gestures[] = {
        [](GraphCase& test) {
            test.gui->Press(25, 25);
            test.gui->Move(25, 15);
            test.gui->Release(25, 15);
        },
        [](GraphCase& test) {
            test.gui->Click(25, 25);
            test.gui->Key(eKeyCodeUp);
        },
        [&](GraphCase& test) {
            touch(test, KCTouchEvent::eWentDown | KCTouchEvent::ePrimary, 25);
            touch(test, KCTouchEvent::eMoved, 5);
            touch(test, KCTouchEvent::eWentUp, 5);
        }};
    // Repeats each gesture and deletes the knob one host call later every time. Starting heard at
    // 1 lets the first round run; after that it holds the number of calls in the latest round, so
    // the loop ends when no later call is left to try.
    for (const auto& gesture : gestures)
        for (int at = 0, heard = 1; at < heard; ++at) {
            // Each round needs a fresh case, because the last one has lost its knob.
            GraphCase test(GraphCase::Controls(knobs));
            for (int i = 0; i < 2; ++i) test.plugin.SetAutomationRefCons(i, i + 1, 1);
            heard = 0;
            int held = 0;
            test.instance.host.onOther = [&](const FakeHost::Entry& entry) {
                // Counts touches up and releases down. It must end at 0, or the host would believe
                // that a parameter is still held after its control has gone.
                held += entry.operation == KPAPI_PROCESS_MEMORY::eHostAutomationTouch;
                held -= entry.operation == KPAPI_PROCESS_MEMORY::eHostAutomationRelease;
                if (heard++ == at) test.gui->DeleteControl(test.gui->GetControlPtrByName("Knob"), true);
            };
            gesture(test);
            // Proves that the deletion really took place during this gesture.
            EXPECT_GT(heard, at);
            EXPECT_EQ(held, 0) << "deleted at " << at;
            EXPECT_EQ(test.gui->GetControlPtrByName("Knob"), nullptr);
        }
}

TEST(StandardGUIControls, GroupsHideAndShowTheirControls) {
    const TestGUI gui("<Control_List>" + Boxes({"A", "B"}) + "</Control_List>" + R"(<Control_Groups>
        <Group Name="Outer"><Group Name="Inner"/></Group><Group Name="Inner"/></Control_Groups>)");
    // A belongs to Inner alone, so hiding Outer has to work its way down through the nested group.
    // B is in no group and stays visible.
    gui->GroupAddControl("Inner", gui.Box("A"));
    gui->GroupHide("Outer");
    EXPECT_TRUE(gui.Box("A")->IsHidden(true));
    EXPECT_FALSE(gui.Box("B")->IsHidden(true));
    gui->GroupShow("Outer");
    EXPECT_FALSE(gui.Box("A")->IsHidden(true));
    // Unknown names are passed over, and asking for them must not create the group either.
    gui->GroupHide("Nobody");
    gui->OffsetControls("Nobody", 5, 5);
    EXPECT_FALSE(gui->GroupExists("Nobody"));
}

TEST(StandardGUIControls, NothingShowsAControlOnAnotherPage) {
    const TestGUI gui(R"(<Control_List><cCONTROLLER Name="A" Page="1"><Class Type="Box"/></cCONTROLLER>
        <cCONTROLLER Name="B" Page="2"><Class Type="Box"/><Flags><HideWhenDisabled/></Flags></cCONTROLLER>
        </Control_List>)",
                      "", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)");
    gui->SwitchPages(1);
    // A change of skin goes over the controls again and must leave B hidden, as page 1 is still
    // the current one.
    gui->UpdateSkin("Dark");
    EXPECT_FALSE(gui.Box("A")->IsHidden(true));
    EXPECT_TRUE(gui.Box("B")->IsHidden(true));
    gui.Box("B")->SetDisabled();
    // Clearing the disabled state would normally bring back a control with HideWhenDisabled, but
    // here the page still forbids it.
    gui.Box("B")->ClearDisabled();
    EXPECT_TRUE(gui.Box("B")->IsHidden(true));
    gui->SwitchPages(2);
    EXPECT_TRUE(gui.Box("A")->IsHidden(true));
    EXPECT_FALSE(gui.Box("B")->IsHidden(true));
}

TEST(StandardGUIControls, WhatChangesThePictureAsksForARedraw) {
    // Without this flag the GUI draws on every call, and nothing could be learned from its asking
    // for a redraw.
    const TestGUI gui(Boxes({"A"}) + R"(<Flag_List><NoAlwaysDraw/></Flag_List>
        <Control_Groups><Group Name="G"/></Control_Groups>)");
    gui->GroupAddControl("G", gui.Box("A"));
    auto* added = new TestControl(gui.Get());
    // Draws until no request is left, since one request takes more than one pass, and then reports
    // whether the change alone has made a new one.
    const auto redraws = [&](const std::function<void()>& change) {
        kvGS::KCGraphicStreamBinaryWriter writer;
        while (gui->NeedToRedrawGUI()) gui->GetDrawInstructions(writer);
        change();
        return gui->NeedToRedrawGUI();
    };
    EXPECT_TRUE(redraws([&] { gui->GroupHide("G"); }));
    // The group is hidden already, so nothing on the screen changes.
    EXPECT_FALSE(redraws([&] { gui->GroupHide("G"); }));
    EXPECT_TRUE(redraws([&] { gui->GroupShow("G"); }));
    EXPECT_TRUE(redraws([&] { gui->OffsetControls("G", 1, 1); }));
    EXPECT_TRUE(redraws([&] { gui->SwitchPages(1); }));
    EXPECT_TRUE(redraws([&] { gui->AddNewControl(added, false); }));
    EXPECT_TRUE(redraws([&] { gui->DeleteControl(added, false); }));
}

} // namespace
