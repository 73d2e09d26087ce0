/*
 * Presses toolbar buttons built from XML and checks which commands they ask of their GUI, which
 * pictures and texts they show, and how skins, undo and resets act on them. BarGUI writes the
 * commands into a log, which Click hands out and empties. The fixture keeps one button at a time,
 * and Make replaces it, so a reference from an earlier Make must not be used afterwards. The last
 * test does without the fixture: there the plug-in creates the GUI, which is then destroyed while
 * a menu of its own is open.
 */
#include "GUI/Toolbar/ToolbarButtons.h"

#include "GUI/Frame/SkinsData.h"
#include "Presets/UndoAPI.h"
#include "support/ControlCase.h"
#include "support/InputGUI.h"
#include "support/ScriptedUser.h"
#include "support/StreamRecords.h"
#include "support/TestView.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

using namespace PluginViewManager;

/// Notes what its toolbar asks for. Undo, setups, resets and skins work.
struct BarGUI : InputGUI {
    using InputGUI::GetToolbarButtons;
    using InputGUI::InputGUI;
    // One word for each command, each with a space after it, so that several in a row can be
    // compared as one string.
    std::string log;

    void System_ExecuteAbout() override { log += "about "; }
    void System_ExecuteCopy() override { log += "copy "; }
    // Only the height is noted. It shows where the menu is to open: 20 is the bottom edge of the
    // button from Make, while the mouse is at 10.
    void System_ExecuteHelp(KCPoint2D<short> at, double) override {
        log += "help:" + std::to_string(at.y) + ' ';
    }
    void System_ExecutePresetMenu(KCEventData*) override { log += "presets "; }
    void System_ExecuteSavePreset(KCPoint2D<short> at) override {
        log += "save:" + std::to_string(at.y) + ' ';
    }
    void System_ExecuteNextPrevPreset(bool next) override { log += next ? "next " : "previous "; }
    void System_ExecuteSideChainActive(bool on) override { log += on ? "on " : "off "; }
    void System_ExecutePluginSpecific(const KCFixedStringBase& name) override {
        log += std::string(name.c_str()) + ' ';
    }
    void System_ExecuteRenameSetup() override { log += "rename "; }
    // Passes the call on after noting it, as the tests of the setup text need the setup to change
    // for real.
    void System_ExecuteSwitch() override {
        log += "switch ";
        InputGUI::System_ExecuteSwitch();
    }
    void System_ExecuteReset() override {
        log += "reset ";
        InputGUI::System_ExecuteReset();
    }
};

struct ToolbarButtons : testing::Test {
    ToolbarButtons() {
        instance.bundle.Write("GUIXML/1000.xml", R"(<GUITree version="4"/>)");
        instance.bundle.Write("Skin/1000.xml", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)");
        instance.Start(3);
        // Room for the three changes that the undo test makes in a row.
        instance.plugin->SetUndoLevel(8);
        gui = std::make_unique<BarGUI>(instance);
        gui->ActivateWindow(view.view);
        instance.plugin->SetGUIPointer("Primary", gui.get());
    }
    ~ToolbarButtons() override {
        // The plug-in must drop its pointer before the GUI goes, or it would be left with one to a
        // dead object.
        instance.plugin->SetGUIPointer("Primary", nullptr);
        gui->Dispose();
    }

    /// 100 by 20, at (100, 0), with a text window. It takes the place of the one before.
    X_CToolbarButton& Make(const std::string& type, const std::string& description = "") {
        // The vector is emptied first and the buttons are deleted from the copy, so the GUI never
        // lists a deleted one.
        for (X_CToolbarButton* button : std::exchange(gui->GetToolbarButtons(), {})) delete button;
        const XML::CXMLElement list =
            XMLText::Element(("<L><ToolButton Name='N' type='" + type +
                              "'><ControlRect left='100' top='0' right='200' bottom='20'/><TextWin/>" +
                              description + "</ToolButton></L>")
                                 .c_str());
        // Reading appends to the list of the GUI and does not replace it. As the list was emptied
        // above, the new button is at 0.
        gui->ReadXML_ToolBarControlList(&list);
        X_CToolbarButton& button = *gui->GetToolbarButtons().at(0);
        button.FinishCreate();
        return button;
    }
    /// What a press on it and a release at x ask for.
    std::string Click(short x = 150) {
        // The press is always in the middle of the button. A release at 150 is over it, and one at
        // 300 is past its right edge at 200.
        gui->Press(150, 10);
        gui->Release(x, 10);
        return std::exchange(gui->log, {});
    }
    std::string Written(const X_CToolbarButton& button) {
        // The parent for the written element. It has to live until the text has been taken.
        XML::CXMLElement list("L");
        return XMLText::Text(*button.WriteToXMLWithAlg(&list, instance.plugin.get()));
    }
    /// The ids of the images that it draws.
    std::vector<int> Images(X_CToolbarButton& button) {
        // The button draws into a writer instead of a window, and the records are then read back
        // from it. A record is taken for an image only once the code in its header says so.
        kvGS::KCGraphicStreamBinaryWriter writer;
        button.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::vector<int> ids;
        for (size_t i = 0; i < records.size(); ++i)
            if (records.As<kvGS::SGSCommandHeader>(i).code == kvGS::eDrawImage)
                ids.push_back(records.As<kvGS::SGSDrawImage>(i).ResID);
        return ids;
    }

    double State(size_t param) { return instance.plugin->GetParamState(param); }
    void Turn(size_t param, double state) {
        // The change yields a chain of buffers, which the next call carries out and frees.
        KTBuffers* chain = instance.plugin->UpdateParamState(param, state, true);
        gui->ExecuteAndDisposeBuffer(chain);
        // Without an event and a record of it the change would not be in the undo history. The
        // event has the name of the parameter, which is the title that the history menu shows.
        Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), instance.plugin->GetParamName(param));
        gui->RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
    }

    // Gain is parameter 0 and Freq is parameter 1, in the order given here. Declared before the
    // GUI, the instance is destroyed after it.
    TestInstance instance{R"(<Params><Parameter Name="Gain"><Scale><ScaleType>linear</ScaleType>
        <Maximum>100</Maximum><Resolution>0.1</Resolution></Scale></Parameter><Parameter Name="Freq"><Scale>
        <ScaleType>linear</ScaleType><Maximum>100</Maximum><Resolution>0.1</Resolution></Scale></Parameter></Params>)"};
    TestView view;
    std::unique_ptr<BarGUI> gui;
};

// The ids tell the state of a button: 1 is idle, 2 is pressed and 3 is disabled.
const std::string kImages =
    R"(<ImageList><Selection><Image ResID="1" Type="Idle"/><Image ResID="2" Type="Selected"/>)"
    R"(<Image ResID="3" Type="Disabled"/></Selection></ImageList>)";

TEST_F(ToolbarButtons, EachAsksForItsCommand) {
    // The log after a release over the button and after one beside it. Where the two are the same,
    // the place of the release does not matter. SideChain says "on" both times because BarGUI only
    // notes the request and switches nothing. Redo, Skins and Undo stay empty, as BarGUI notes no
    // call for them.
    constexpr struct {
        const char *type, *inside, *outside;
    } cases[] = {{"About", "about ", ""},
                 {"Copy", "copy ", ""},
                 {"Help", "help:20 ", "help:20 "},
                 {"NextPreset", "next ", ""},
                 {"PluginSpecific", "N ", ""},
                 {"Preset", "presets ", "presets "},
                 {"PresetLoader", "", ""},
                 {"PrevPreset", "previous ", ""},
                 {"Reset", "reset ", ""},
                 {"Save", "save:20 ", "save:20 "},
                 {"SideChain", "on ", "on "},
                 {"StaticPreset", "presets ", "presets "},
                 {"Switch", "switch ", ""},
                 {"Redo", "", ""},
                 {"Skins", "", ""},
                 {"Undo", "", ""}};
    for (const auto& [type, inside, outside] : cases) {
        X_CToolbarButton& button = Make(type, kImages);
        EXPECT_EQ(Click(), inside) << type;
        EXPECT_EQ(Click(300), outside) << type;
        EXPECT_EQ(platform::capture(), nullptr) << type;
        // Writing and reading must be each other's inverse. The text is read back as a second
        // button, at 1 behind the first, and that one has to write the same text again.
        const std::string text = Written(button);
        const XML::CXMLElement list = XMLText::Element(text.c_str());
        gui->ReadXML_ToolBarControlList(&list);
        EXPECT_EQ(Written(*gui->GetToolbarButtons().at(1)), text);
    }
}

TEST_F(ToolbarButtons, TheirPicturesFollowTheMouse) {
    X_CToolbarButton& button = Make("About", kImages);
    EXPECT_EQ(Images(button), std::vector{1});
    gui->Press(150, 10);
    EXPECT_EQ(Images(button), std::vector{2});
    // Off the button the picture is idle again although the mouse button is still down.
    gui->Move(300, 10);
    EXPECT_EQ(Images(button), std::vector{1});
    gui->Move(150, 10);
    // Losing the window ends the press. The picture goes back to idle, and the log checked at the
    // end shows that no command came of it.
    gui->DeactivateWindow(); // there will be no release
    EXPECT_EQ(Images(button), std::vector{1});
    button.SetDisabled();
    EXPECT_EQ(Images(button), std::vector{3});
    EXPECT_EQ(gui->log, "");
}

TEST_F(ToolbarButtons, TheSwitchShowsTheSetup) {
    X_CToolbarButton& button = Make("Switch");
    EXPECT_EQ(button.GetCurrentText(), "Setup A");
    EXPECT_EQ(Click(), "switch ");
    EXPECT_EQ(button.GetCurrentText(), "Setup B");
    // With Ctrl down the click renames and does not switch, so the text stays at Setup B. The
    // event is shared by later clicks, hence the reset of the modifier below.
    gui->event.SetKeyModifier(eModifierCtrl, true);
    EXPECT_EQ(Click(), "rename ");
    EXPECT_EQ(button.GetCurrentText(), "Setup B");
    gui->event.SetKeyModifier(eModifierCtrl, false);
    // A button with a text of its own shows that one in either setup.
    EXPECT_EQ(Make("Switch", "<TextString>Only</TextString>").GetCurrentText(), "Only");
    Click();
    EXPECT_EQ(gui->GetToolbarButtons()[0]->GetCurrentText(), "Only");
}

TEST_F(ToolbarButtons, ASkinLeavesWhatItDoesNotName) {
    // The plug-in has no parameter called Lost, so only one of the two entries is kept.
    X_CToolbarButton& button = Make(
        "Reset", R"(<TextString>A</TextString><TextString>B</TextString><ParameterList><Param Name="Gain"/>
                         <Param Name="Lost"/></ParameterList>)");
    EXPECT_EQ(button.GetParamRegDataVec().size(), 1u);
    // The skin gives a type but no name and no texts, and the button keeps its own. Its parameter
    // list replaces the old one: appending would make two entries.
    XML::CXMLElement skin = XMLText::Element(R"(<L><ToolButton type="Reset"><ControlRect left="0" top="0"
        right="50" bottom="20"/><ParameterList><Param Name="Gain"/></ParameterList></ToolButton></L>)");
    gui->UpdateXML_ToolBarControls_List(&skin);
    EXPECT_EQ(button.GetParamRegDataVec().size(), 1u);
    EXPECT_EQ(button.GetText(1), "B");
    EXPECT_EQ(button.GetName(), "N");
}

TEST_F(ToolbarButtons, ASkinHasWordsOfItsOwn) {
    const auto words = [](const char* first, const char* second) {
        return std::string("<TextString>") + first + "</TextString><TextString>" + second + "</TextString>";
    };
    for (const char* type : {"Switch", "Preset"}) {
        X_CToolbarButton& button = Make(type, words("A", "B"));
        // A preset button shows a text that it was given, a switch shows one of its words by
        // index. After the skin has brought new words, the first keeps "A: Lead" and the second
        // keeps index 1, which is now "Two".
        if (type == std::string_view("Preset"))
            button.UpdateText("A: Lead");
        else
            button.UpdateTextFromIndex(1);
        const XML::CXMLElement skin = XMLText::Element(
            ("<L><ToolButton type='" + std::string(type) + "'>" + words("One", "Two") + "</ToolButton></L>")
                .c_str());
        gui->UpdateXML_ToolBarControls_List(&skin);
        EXPECT_EQ(button.GetCurrentText(), type == std::string_view("Preset") ? "A: Lead" : "Two");
    }
}

TEST_F(ToolbarButtons, ResetReachesItsParameters) {
    Make("Reset", R"(<ParameterList><Param Name="Gain"/></ParameterList>)");
    // Both parameters are moved away from 0, so that a reset of Gain alone can be told from a
    // reset of both.
    Turn(0, 300);
    Turn(1, 400);
    Click(300);
    EXPECT_EQ(State(0), 300);
    Click();
    EXPECT_EQ(State(0), 0);
    EXPECT_EQ(State(1), 400);

    const std::string param = R"(<Param Name="Gain"/>)", both = param + R"(<Param Name="Freq"/>)";
    Make("Reset", "<ParameterList>" + both + "</ParameterList>");
    Turn(0, 300);
    // Names Gain three times and Freq not at all. Repeated names stay in the list, hence the size
    // of 3 below.
    const XML::CXMLElement skin = XMLText::Element(("<L><ToolButton type='Reset'><ParameterList>" + param +
                                                    param + param + "</ParameterList></ToolButton></L>")
                                                       .c_str());
    // Swaps the list of the button while its reset is still running. Freq was at 400 and is only
    // in the old list, so it reaches 0 only if the reset keeps to the list it began with.
    instance.host.onOther = [&](const FakeHost::Entry&) { gui->UpdateXML_ToolBarControls_List(&skin); };
    Click();
    EXPECT_EQ(gui->GetToolbarButtons()[0]->GetParamRegDataVec().size(), 3u);
    EXPECT_EQ(State(1), 0) << "though the first has chosen a skin with another list";
    Turn(0, 300);
    Make("Reset", "<ParameterList>" + both + "</ParameterList>");
    // Forgets the updates made so far, so that only those of the next click are compared. Freq is
    // at 0 by now and has to be updated all the same.
    instance.plugin->updated.clear();
    Click();
    EXPECT_EQ(instance.plugin->updated, (std::vector<size_t>{0, 1})) << "also what is there already";
    EXPECT_TRUE(instance.host.live.empty());
}

TEST_F(ToolbarButtons, UndoOffersItsHistory) {
    X_CToolbarButton& button = Make("Undo", "<HistoryMenu/>" + kImages);
    EXPECT_EQ(Images(button), std::vector{3}) << "there is nothing to undo";
    Turn(0, 100);
    EXPECT_TRUE(button.NeedToRedrawControl());
    Turn(1, 200);
    Turn(0, 300);
    scripted_user user;
    // A menu that is left without a choice must undo nothing.
    user.dismiss_menu();
    Click();
    EXPECT_EQ(State(0), 300);
    // Choosing an entry undoes it and what came after it. Gain goes from 300 back to 100 and Freq
    // from 200 to 0, while the oldest change of Gain stays.
    user.pick("Freq");
    Click();
    EXPECT_EQ(user.menus[0].titles, (std::vector<std::string>{"Gain", "Freq", "Gain"}));
    EXPECT_EQ(State(0), 100);
    EXPECT_EQ(State(1), 0);
    // Has no history menu, so a click redoes a single step, the change of Freq to 200.
    Make("Redo");
    Click(300); // wherever it is released
    EXPECT_EQ(State(1), 200);
}

TEST_F(ToolbarButtons, TheSkinsButtonNamesTheSkin) {
    // Make already adds an empty TextWin. This second one has the font, which must be found in the
    // written text.
    X_CToolbarButton& button = Make("Skins", "<TextWin><Font><Size>15</Size></Font></TextWin>");
    EXPECT_EQ(button.GetCurrentText(), "Default");
    EXPECT_NE(Written(button).find("<Size>15"), std::string::npos); // in its own font
    scripted_user user;
    user.pick("Dark");
    Click();
    EXPECT_EQ(user.menus[0].titles, (std::vector<std::string>{"Dark", "Default"}));
    EXPECT_EQ(gui->GetSkinsData().GetCurrentSkinName(), "Dark");
    EXPECT_EQ(button.GetCurrentText(), "Dark");
    // The skin is changed past the button here, and its text has to follow.
    gui->UpdateSkin("Default");
    EXPECT_EQ(button.GetCurrentText(), "Default");
    user.dismiss_menu();
    Click();
    EXPECT_EQ(button.GetCurrentText(), "Default");
}

TEST_F(ToolbarButtons, PluginsToggleTheirOwn) {
    auto& button = dynamic_cast<X_CPluginSpecificButton&>(
        Make("PluginSpecific",
             "<Flags><SpecificToolbarActsLikeToggle/></Flags><TextString>Learn</TextString>" + kImages));
    // As a toggle it acts wherever the mouse is released, and it passes on its text. Without a
    // text it passed on its name, as in the first test.
    EXPECT_EQ(Click(300), "Learn ");
    EXPECT_EQ(Images(button), std::vector{2}) << "the plug-in says how it looks";
    button.SetToggleState(false);
    // Index 0 is the idle picture, which changes from 1 to 9.
    button.ReplaceImage(0, 9);
    EXPECT_EQ(Images(button), std::vector{9});
}

/// The host may close the window, or end the whole plug-in, while somebody chooses.
TEST(ToolbarMenus, OutliveTheirGUI) {
    // Each button is tried twice: once losing only its GUI, and once losing the plug-in as well.
    constexpr struct {
        const char *type, *item;
        bool endsInstance;
    } cases[] = {{"Undo", "Gain", false}, {"Undo", "Gain", true},   {"Redo", "Gain", false},
                 {"Redo", "Gain", true},  {"Skins", "Dark", false}, {"Skins", "Dark", true},
                 {"Help", "125%", false}, {"Help", "125%", true},   {"Preset", "Copy", false},
                 {"Preset", "Copy", true}};
    for (const auto& [type, item, endsInstance] : cases) {
        SCOPED_TRACE(type);
        TestInstance instance{"<Params>" + kGain + "</Params>"};
        cALGORITHM& plugin = *instance.plugin;
        instance.bundle.Write("GUIXML/1000.xml",
                              R"(<GUITree version="4"><ToolBarControl_List><ToolButton type=")" +
                                  std::string(type) + R"("><ControlRect right="50" bottom="20"/>
            <HistoryMenu/></ToolButton></ToolBarControl_List></GUITree>)");
        instance.bundle.Write("Skin/1000.xml", R"(<Skins><Skin Name="Dark" FatherName="Default"/></Skins>)");
        instance.Start(1);
        plugin.SetPluginValue_bool("GUI_resize_supported", true);
        KCResKey description("GUIXML", 1000);
        // The plug-in makes this GUI and keeps it, so DisposeAdditionalGUIs can take it away in
        // the middle of the click.
        plugin.CreateGuiAndAddToMap(instance.container, description, "Primary");
        CStandardGUI_X* const gui = plugin.GetGUIPtr("Primary");
        const TestView view; // that of a host, which keeps it
        gui->ActivateWindow(view.view);
        for (const double state : {100, 200}) {
            KTBuffers* chain = plugin.UpdateParamState(0, state, true);
            gui->ExecuteAndDisposeBuffer(chain);
            Undo::API::AddUndoEvent(gui->GetUndoManagerRef(), "Gain");
            gui->RecordUndo(Undo::eSkipIfEqual, Undo::eUndoEdit);
        }
        // There is something to redo only after an undo, so both changes are taken back first.
        if (type == std::string_view("Redo")) gui->System_ExecuteUndo(2);

        scripted_user user;
        // Runs while the menu is open, with the click still on the stack. After it the GUI is
        // gone, and in half of the cases the plug-in too, so nothing below may touch either.
        user.in_menu("the end", [&](platform::menu*) {
            plugin.DisposeAdditionalGUIs();
            if (!endsInstance) return;
            plugin.Dispose();
            instance.plugin.reset();
        });
        // The menu still returns a choice after the end, so the code behind it goes on with an
        // item chosen and no GUI to apply it to.
        user.pick(item);
        KCEventData event;
        event.SetMouseLocation({10, 10});
        event.SetMouseClickCount(eClickSingle);
        event.SetMouseButtonPressed(eMouseButtonLeft, true);
        gui->DoMouseDownBase(&event);
        // The mouse must not stay captured for a window whose GUI no longer exists.
        EXPECT_EQ(platform::capture(), nullptr);
    }
}

} // namespace
