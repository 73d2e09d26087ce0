/*
 * Switches a GUI between the skins in its description and checks which controls, places and sizes
 * result. A skin names a father and states only what differs; the rest comes from further up, with
 * "Default" standing for the GUI's own description. Controls that a skin replaces are hidden and
 * kept, so switching back brings the same objects into view. Switching may be asked for on another
 * thread, but it takes place on the thread of the window.
 */
#include "GUI/Frame/SkinsData.h"

#include "GraphicStream/Writer.h"
#include "Params/ControlGroups.h"
#include "support/TestGUI.h"
#include "support/TestView.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

/// Makes a control of any type.
struct SkinnedGUI : CStandardGUI_X {
    using CStandardGUI_X::CStandardGUI_X;
    KCGUIControl* CreateSpecificControls(const KCFixedStringBase& type) override {
        struct Control : TestControl {
            Control(CStandardGUI_X* gui, const KCFixedStringBase& type) : TestControl(gui) {
                // Lets a test tell by the class whether the control came from the skin or from the
                // GUI's own description.
                m_GUIControlClass = type;
            }
            // Makes visible in the control's state whether the GUI asked for it to stay hidden.
            void UpdateFromXMLWithAlg(const XML::CXMLElement*, cALGORITHM*, bool keepHidden) override {
                keepHidden ? Hide() : Show();
            }
        };
        return new Control(this, type);
    }
};

const std::string kTwoBoxes = "<Control_List>" + Boxes({"A", "B"}) + "</Control_List>";

TEST(SkinsData, GiveAGUIAnotherLook) {
    TestGUI<SkinnedGUI> gui(kTwoBoxes, "", R"(<Skins><Skin Name="Dark" FatherName="Default">
        <ViewRect_List><Rect width="200" height="100"/></ViewRect_List>
        <Control_List><cCONTROLLER Name="A"><Class Type="Lamp"/></cCONTROLLER></Control_List>
        <Group_Actions><Group Name="G" Action="Hide"/></Group_Actions></Skin></Skins>)");
    // "Default" counts as a skin besides "Dark".
    EXPECT_EQ(gui->GetSkinsData().GetNumSkins(), 2u);
    KCGUIControl* const box = gui.Box("A");
    ASSERT_NE(box, nullptr);
    box->SetMinMax(0, 3);
    gui->SelectControl(0);
    gui->UpdateSkin("Dark");
    // The pointer may still be used: the skin's own A has taken the place of the box, which is
    // hidden but not deleted.
    EXPECT_TRUE(box->IsHidden(true)) << "and takes no keys";
    EXPECT_EQ(box->GetSelection(), 0);
    EXPECT_EQ(gui.Order(), "A B ");
    EXPECT_EQ(gui->GetControlPtrByName("A")->GetControlClass(), "Lamp");
    EXPECT_TRUE(gui->GetControlPtrByName("A")->IsFinishCreateDone());
    EXPECT_TRUE(gui->GetGroup("G")->IsHidden(false));
    // KURect takes top, left, bottom, right, so a width of 200 and a height of 100 read as 100,
    // 200.
    EXPECT_EQ(gui->GetDrawableRect(), KURect<short>(0, 0, 100, 200));
    // An unknown name changes nothing, and "Dark" stays current.
    gui->UpdateSkin("Nobody's");
    EXPECT_EQ(gui->GetSkinsData().GetCurrentSkinName(), "Dark");
    gui->UpdateSkin("Default");
    EXPECT_EQ(gui->GetControlPtrByName("A"), box);
    EXPECT_FALSE(box->IsHidden(true));
    EXPECT_EQ(gui->GetDrawableRect(), KURect<short>(0, 0, 300, 400));
}

TEST(SkinsData, LetGoOfWhatTheyReplace) {
    TestView test;
    TestGUI<SkinnedGUI> gui(kTwoBoxes, "", R"(<Skins><Skin Name="Dark" FatherName="Default">
        <Control_List><cCONTROLLER Name="A"><Class Type="Lamp"/></cCONTROLLER></Control_List></Skin></Skins>)");
    gui->ActivateWindow(test.view);
    TestControl& box = *gui.Box("A");
    box.SetMinMax(0, 3);
    box.SetDrawableRect({0, 0, 20, 20});
    PluginViewManager::KCEventData press;
    press.SetMouseLocation({10, 10});
    press.SetMouseButtonPressed(PluginViewManager::eMouseButtonLeft, true);
    press.SetMouseClickCount(PluginViewManager::eClickSingle);
    // The button is still down when the skin changes, so the box must get its release before it is
    // replaced; otherwise it would wait for one that goes to another control.
    gui->DoMouseDownBase(&press);
    gui->UpdateSkin("Dark");
    EXPECT_EQ(box.log, "down release ");
}

TEST(SkinsData, GiveControlsFromTemplatesTheirPlacesBack) {
    const auto knob = [](const char* left) {
        return std::string(R"(<cCONTROLLER Name="Gain"><ControlRect left=")") + left +
               R"(" width="9" height="9"/><Class Type="TextKnob"/></cCONTROLLER>)";
    };
    // Gain's first place exists only as $(x) in the template, which the instance fills with 10.
    // Going back to "Default" has to give that value again after the skin's 50.
    TestGUI gui("<Template Name=\"Knob\">" + knob("$(x)") +
                    "</Template><Instance Template=\"Knob\" x=\"10\"/>",
                "", "<Skins><Skin Name=\"Wide\" FatherName=\"Default\">" + knob("50") + "</Skin></Skins>");
    for (const auto& [skin, left] : {std::pair("Wide", 50), {"Default", 10}}) {
        gui->UpdateSkin(skin);
        EXPECT_EQ(gui->GetControlPtrByName("Gain")->GetDrawableRect().left, left) << skin;
    }
}

TEST(SkinsData, MayHideWhatOnlyTheirFathersName) {
    TestGUI<SkinnedGUI> gui(kTwoBoxes, "",
                            R"(<Skins><Skin Name="Small" FatherName="Default" HideControls="true">
        <Control_List>)" + Boxes({"A"}) +
                                "</Control_List></Skin></Skins>");
    for (const char* skin : {"Small", "Default"}) {
        // HideControls hides B because only the father names it. "Default" has to show it again.
        gui->UpdateSkin(skin);
        EXPECT_FALSE(gui.Box("A")->IsHidden(true)) << skin;
        EXPECT_EQ(gui.Box("B")->IsHidden(true), skin == std::string("Small"));
    }
}

TEST(SkinsData, ShareControlsThatComeAndGo) {
    TestGUI<SkinnedGUI> gui(kTwoBoxes, "", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)");
    auto* const added = new TestControl(gui.Get());
    added->SetName(KCFixedString<127>("C"));
    // Added after the GUI was made and named by no skin, so it belongs to all of them: it stays in
    // "Dark", and once deleted there it is missing from "Default" too.
    gui->AddNewControl(added, true);
    EXPECT_EQ(gui.Order(), "A B C ");
    gui->UpdateSkin("Dark");
    EXPECT_EQ(gui.Order(), "A B C ");
    EXPECT_EQ(gui->DeleteControl(added, true), 0);
    gui->UpdateSkin("Default");
    EXPECT_EQ(gui.Order(), "A B ");
    kvGS::KCGraphicStreamBinaryWriter writer;
    gui->GetDrawInstructions(writer);
    // Disposing twice does no harm, and a skin change after that finds no skins left.
    for (int i = 0; i < 2; ++i) gui->Dispose();
    gui->UpdateSkin("Dark");
    EXPECT_EQ(gui->GetSkinsData().GetNumSkins(), 0u);
}

TEST(SkinsData, ChangeOnTheThreadOfTheWindow) {
    TestGUI<SkinnedGUI> gui("", "", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)");
    TestView test;
    gui->ActivateWindow(test.view);
    std::atomic<bool> isDone = false;
    const auto begin = std::chrono::steady_clock::now();
    // The first change must be done when UpdateSkin returns, since its result is checked on this
    // thread right away. It can only finish if the window's thread runs its pending work
    // meanwhile.
    std::thread other([&] {
        gui->UpdateSkin("Dark");
        EXPECT_EQ(gui->GetSkinsData().GetCurrentSkinName(), "Dark");
        // With this lock held the window's thread may be stuck in the loop below, unable to run
        // anything. UpdateSkin must return without waiting for it, or the two would block each
        // other.
        const KCAlgorithmLocker lock(*gui.instance.plugin); // the window's thread may wait for it
        gui->UpdateSkin("Default");
        isDone = true;
    });
    while (!isDone) {
        // Taken anew in each round, which gives the other thread its chance to get the lock.
        const KCAlgorithmLocker lock(*gui.instance.plugin); // a knob is turned meanwhile
        platform::run_pending();
    }
    other.join();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(900)); // nobody gave up
    // The second change may still be queued when the other thread ends, so pending work runs once
    // more before the name is checked.
    platform::run_pending();
    EXPECT_EQ(gui->GetSkinsData().GetCurrentSkinName(), "Default");
}

TEST(SkinsData, TakeFromTheirFathersWhatTheyDontSay) {
    TestGUI<SkinnedGUI> gui(
        "", "", R"(<Skins><Skin Name="Dark" FatherName=""><ViewRect_List><Rect width="9" height="9"/>
        </ViewRect_List></Skin><Skin Name="Night" FatherName="Dark"/><Skin Name="Root" FatherName=""/>
        <Skin Name="X" FatherName="Y"/><Skin Name="Y" FatherName="X"/><Skin Name="No father"/></Skins>)");
    const KCSkinsData& skins = gui->GetSkinsData();
    // Night has no rectangle and gets Dark's, with an ancestry of two. X and Y name each other as
    // father, and the search stops after both instead of going round for ever. Root has an
    // ancestry but no rectangle, so only the first call fails for it.
    const struct {
        const char* name;
        int error;
        size_t ancestry;
    } cases[] = {{"Night", 0, 2},         {"Root", -3504, 1}, {"X", -3504, 2},    {"Default", 0, 1},
                 {"No father", -3504, 0}, {"", -3504, 0},     {nullptr, -3504, 0}};
    for (const auto& [name, error, ancestry] : cases) {
        KURect<short> rect;
        std::vector<XML::CXMLElement*> elements;
        EXPECT_EQ(skins.GetSkinViewRect(name, rect), error) << name;
        EXPECT_EQ(skins.GetSkinXMLHierarchy(name, elements), ancestry ? 0 : -3504) << name;
        EXPECT_EQ(elements.size(), ancestry) << name;
    }
    gui->UpdateSkin("Root"); // no rectangle anywhere: the GUI keeps its own
    EXPECT_EQ(gui->GetDrawableRect(), KURect<short>(0, 0, 300, 400));
}

} // namespace
