/*
 * Runs the GUI's edit modes as a designer would: a scripted user answers menus and file dialogs
 * while simulated mouse events move, resize, delete or collect controls. Edits show in the live
 * GUI at once but reach the XML description only when the editor is left through "Exit". The tests
 * therefore compare Stored(), the description as text, before and after, or close the GUI and open
 * it again to see what is rebuilt from it. Answers are used up in the order in which they were
 * scripted, so each gesture must find its own answer waiting.
 */
#include "GUI/Editor/EditModes.h"

#include "PluginView/Keys.h"
#include "Resources/XMLResources.h"
#include "XML/TreeBuilder.h"
#include "support/InputGUI.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

#include <fstream>
#include <gmock/gmock.h>
#include <optional>
#include <utility>

using namespace PluginViewManager;
using testing::HasSubstr;

namespace {

// Two entries are named "Gain", one for component TEST, which the GUI shows, and one for EQ1S,
// which edits must leave alone. The last entry has no name at all. Below the controls, around
// (300, 200), the view is empty, and gestures there meet no control.
constexpr const char* kDescription = R"(<GUITree version="4"><ViewRect_List><Rect left="0" top="0" width="400"
    height="300"/></ViewRect_List><Flags><NoAlwaysDraw/></Flags><Control_List>
  <cCONTROLLER Name="Gain" SubComp="TEST"><Class Type="Box"/><ControlRect left="10" top="20" width="40" height="40"/>
    <MaxSelection>3</MaxSelection><ControlColor Red="9"/></cCONTROLLER>
  <cCONTROLLER Name="Gain" SubComp="EQ1S"><Class Type="Box"/><ControlRect left="100" top="20" width="9" height="9"/>
    </cCONTROLLER>
  <cCONTROLLER Name="Q"><Class Type="Box"/><ControlRect left="200" top="20" width="40" height="40"/>
    <MaxSelection>3</MaxSelection></cCONTROLLER>
  <cCONTROLLER><Class Type="Box"/><ControlRect left="300" top="20" width="40" height="40"/></cCONTROLLER>
  </Control_List><TabOrder_List><TabHORIZ><Control Name="Gain"/><Control Name="Q"/></TabHORIZ></TabOrder_List></GUITree>)";

// Removes each line break with the blanks after it, so that "a\n  b" becomes "ab" and texts can be
// compared whatever their indentation.
std::string OneLine(std::string text) {
    for (size_t line; (line = text.find('\n')) != text.npos;)
        text.erase(line, std::min(text.find_first_not_of(" \n", line), text.size()) - line);
    // At the end of the text the search finds nothing and gives npos, which std::min cuts down to
    // the size.
    return text;
}

/// A GUI in a view, with its designer.
struct EditModes : testing::Test {
    // The order matters: the description is in the bundle before the instance starts, and edit
    // mode is enabled before the GUI is created.
    explicit EditModes(const char* description = kDescription) {
        instance.bundle.Write("GUIXML/1000.xml", description);
        instance.Start();
        instance.plugin->SetPluginValue_bool("IsKelvoEditModeEnabled", true);
        Open();
    }
    ~EditModes() override { Close(); }

    // Builds a new GUI for the same instance. The instance and the view outlive it, so after
    // Close() this shows what the instance's description now holds.
    void Open() {
        gui.emplace(instance);
        gui->FinishCreate();
        gui->SetPluginView(view.view);
    }
    // Needs an open GUI, and the destructor calls it as well, so a test that closes the GUI must
    // open it again before it ends.
    void Close() {
        gui->ResetPluginView();
        gui->Dispose();
        gui.reset();
    }
    void Drag(short x, short y, short toX, short toY) {
        gui->Press(x, y);
        gui->Move(toX, toY);
        gui->Release(toX, toY);
    }
    // The name must belong to a control, as the pointer is used unchecked.
    KURect<short> RectOf(const char* name) { return gui->GetControlPtrByName(name)->GetDrawableRect(); }

    /// Opens the menu of the edit modes, or that of the active editor.
    void Gesture(short x, short y) {
        // Shift and the Win key held during a click make the gesture. They are let go afterwards
        // because the event is shared, and later clicks would otherwise open menus too.
        bool* modifiers = gui->event.GetKeyModifiers();
        modifiers[eModifierShift] = modifiers[eModifierWin] = true;
        gui->Click(x, y);
        modifiers[eModifierShift] = modifiers[eModifierWin] = false;
    }
    /// The description as it would be written.
    std::string Stored() {
        // Asks the instance's container, not the GUI, so edits that have not been stored don't
        // show up here.
        XML::CXMLElement* root = nullptr;
        KTResourceType* resource = nullptr;
        GetXMLResource(instance.container, KCResKey("GUIXML", 1000), root, resource);
        std::string text;
        XML::CXMLTreeBuilder(*root).WriteToString(text);
        return OneLine(text);
    }

    // Declared before the GUI, which is built from the instance and so must go first.
    TestInstance instance;
    TestView view;
    std::optional<InputGUI> gui;
};

TEST_F(EditModes, BringOnlyWhatChangedIntoTheDescription) {
    const std::string before = Stored();
    gui->GetEditModes().SetGUIEditorMode_Move();
    // The mouse goes by (85, 13), which takes Gain from (10, 20) to (95, 33). The same two numbers
    // are stored later as its offset.
    Drag(15, 27, 100, 40);
    KCGUIControl* gain = gui->GetControlPtrByName("Gain");
    EXPECT_EQ(gain->GetDrawableRect().TopLeft(), KCPoint2D<short>(95, 33));
    EXPECT_EQ(Stored(), before);

    scripted_user user;
    // The first menu is closed without a choice, which must not end the editor; the second one
    // ends it.
    user.dismiss_menu().pick("Exit");
    Gesture(300, 200);
    Gesture(300, 200);
    std::string expected = before;
    const std::string end = "</cCONTROLLER>"; // of the component's own entry
    // The first end tag in the text belongs to the entry for TEST, so the search lands there and
    // not in the one for EQ1S.
    expected.insert(expected.find(end), R"(<ControlRectOffset left="85" top="13"/>)");
    EXPECT_EQ(Stored(), expected);

    // Its clicks reach the controls again.
    gui->Click(210, 30);
    EXPECT_THAT(static_cast<TestControl*>(gui->GetControlPtrByName("Q"))->log, HasSubstr("down"));
}

/// An editor of one control, of which another component, "EQ1S", sees something else.
struct EditedControl : EditModes {
    // The joined text is a temporary that lasts until the base's constructor has returned, which
    // is long enough for it to be written to the bundle.
    explicit EditedControl(const std::string& inside)
        : EditModes(("<GUITree version='4'><ViewRect_List><Rect width='400' height='300'/></ViewRect_List>"
                     "<Control_List><cCONTROLLER Name='Gain'><Class Type='Box'/>"
                     "<MaxSelection>3</MaxSelection>" +
                     inside + "</cCONTROLLER></Control_List></GUITree>")
                        .c_str()) {
        gui->GetEditModes().SetGUIEditorMode_Move();
    }
    // testing::Test leaves this pure virtual. It is defined so that plain tests can make objects
    // of this type themselves, several in one test.
    void TestBody() override {}

    /// What stands in the stored entry.
    std::string Exit() {
        // Leaves the editor from an empty place and cuts out what stands between the end of
        // MaxSelection and the end of the entry. The result can be given to another EditedControl,
        // which then shows what was stored.
        scripted_user user;
        user.pick("Exit");
        Gesture(390, 290);
        const std::string stored = Stored(), begin = "</MaxSelection>";
        const size_t at = stored.find(begin) + begin.size();
        return stored.substr(at, stored.find("</cCONTROLLER>") - at);
    }
};

TEST(EditedControls, MoveWhereTheyHaveThisPlace) {
    const auto rect = [](const std::string& component, int left) {
        return "<ControlRect SubComp='" + component + "' left='" + std::to_string(left) +
               "' top='20' width='40' height='40'/>";
    };
    // "here" is where TEST sees the control, "there" where EQ1S does. In the last case the shared
    // offset of 5 counts for both: 10 + 5 = 15 and 200 + 5 = 205.
    const struct {
        std::string places;
        short here, there;
    } cases[] = {{rect("TEST", 10) + rect("EQ1S", 200), 10, 200},
                 {rect("", 10) + rect("EQ1S", 200), 10, 200},
                 {rect("TEST", 10) + rect("EQ1S", 200) + "<ControlRectOffset left='5' top='0'/>", 15, 205}};
    for (const auto& [places, here, there] : cases) {
        EditedControl control(places);
        // Moves by (10, 100), so the top goes from 20 to 120 and the left side from "here" to here
        // + 10.
        control.Drag(20, 30, 30, 130);
        std::string stored = control.Exit();
        EXPECT_EQ(EditedControl(stored).RectOf("Gain").TopLeft(), KCPoint2D<short>(here + 10, 120)) << stored;
        // Swaps the roles, so that TEST now sees what was meant for EQ1S and must find it unmoved.
        // TEST has to be renamed first: the other way round, both would end up as NONE.
        for (const auto& [from, to] : {std::pair("TEST", "NONE"), {"EQ1S", "TEST"}})
            for (size_t at; (at = stored.find(from)) != stored.npos;) stored.replace(at, 4, to);
        EXPECT_EQ(EditedControl(stored).RectOf("Gain").TopLeft(), KCPoint2D<short>(there, 20)) << stored;
    }
}

TEST(EditedControls, GetOneNewPicture) {
    const std::string before =
        R"(<ControlRect left="10" top="20" width="40" height="40"/><ImageList Type="BackGround"><Animation>)"
        R"(<Time>1000</Time><ImageList><Image ResID="61" Type="Idle"/></ImageList></Animation></ImageList><ImageList>)"
        R"(<Selection SubComp="TEST"><Image ResID="30" Type="Disabled"/></Selection>)"
        R"(<Selection SubComp="EQ1S"><Image ResID="30" Type="Disabled"/></Selection></ImageList>)";
    // The picture's new number comes from the file name, 12.png. For 30, which occurs twice, only
    // the first one may change: it is TEST's, and EQ1S keeps its own.
    for (const auto& [line, old] : {std::pair("bmpBKG\t= 61", "61"), {"Disabled\t= 30", "30"}}) {
        EditedControl control(before);
        const std::string file = control.instance.bundle.Folder() / "12.png";
        // The stream is a temporary and closes at the end of the statement, so the file is
        // complete before the menu takes it.
        std::ofstream(file) << "a picture";
        {
            // Kept in a block of its own because Exit() brings another scripted user.
            scripted_user user;
            user.pick("Gain", "Images", line).choose_file(file);
            control.Gesture(20, 30);
        }
        std::string expected = before;
        EXPECT_EQ(control.Exit(), expected.replace(expected.find(old), 2, "12"));
    }
}

TEST_F(EditModes, DeleteAControlWithItsEntry) {
    scripted_user user;
    // One pick for each gesture: the first on an empty place, the second on Q, the third on an
    // empty place again.
    user.pick("Activate GUI Editor").pick("Q", "Delete \"Q\"").pick("Exit");
    Gesture(300, 200);
    Gesture(210, 30);
    Gesture(300, 200);
    EXPECT_EQ(gui->GetControlPtrByName("Q"), nullptr);
    // The quoted name also stands in the tab order, so this holds only if the mention there has
    // gone with the entry.
    EXPECT_THAT(Stored(), testing::Not(HasSubstr("\"Q\"")));
    EXPECT_THAT(Stored(), HasSubstr("EQ1S"));
}

TEST_F(EditModes, KeepChangesUntilTheyAreStored) {
    gui->GetEditModes().SetGUIEditorMode_Move();
    Drag(15, 27, 25, 127);
    gui->GetEditModes().SetGUIEditorMode_Resize();
    // Resizing puts the bottom right corner where the mouse is, at (300, 100), wherever the drag
    // began. Q keeps its top left corner at (200, 20).
    Drag(205, 25, 300, 100);
    // Gain has been moved but not stored. Its new place must reach the description although the
    // control no longer exists.
    gui->DeleteControl(gui->GetControlPtrByName("Gain"), true); // the plug-in does, not the designer
    scripted_user user;
    user.pick("Exit");
    Gesture(300, 200);
    Close();
    Open();
    // KURect takes top, left, bottom, right: Gain went by (10, 100) from left 10, top 20 to left
    // 20, top 120.
    EXPECT_EQ(RectOf("Gain"), KURect<short>(120, 20, 160, 60));
    EXPECT_EQ(RectOf("Q"), KURect<short>(20, 200, 100, 300));

    // What the host has thrown away comes back when the designer goes on from there.
    gui->GetEditModes().SetGUIEditorMode_Move();
    Drag(25, 127, 35, 127);
    const std::string before = Stored();
    // The editor ends while its own menu is open, so the "Exit" picked there comes too late and
    // the last move isn't stored.
    user.in_menu("a host that ends the editor",
                 [&](platform::menu*) { gui->GetEditModes().ExitGUIEditorMode(); });
    user.pick("Exit");
    Gesture(390, 290);
    EXPECT_EQ(Stored(), before);
    gui->GetEditModes().SetGUIEditorMode_Move();
    Drag(35, 127, 45, 127);
    user.pick("Exit");
    Gesture(390, 290);
    // The description still has 20. Storing 40 takes both moves of 10, the one thrown away and the
    // one made since.
    const KURect<short> shown = RectOf("Gain");
    EXPECT_EQ(shown.left, 40);
    Close();
    Open();
    EXPECT_EQ(RectOf("Gain"), shown);
}

// With DoubleSizeGUI the controls appear at half these numbers: Curve at left 10, the Low0 of TEST
// at left 100, Lamp at left 200, each 40 wide. Low is made by one instance for each component,
// Other by an array that gives Other0 and Other1, and Lamp by a template that differs between the
// components.
constexpr const char* kTemplates =
    R"x(<GUITree version="4" DoubleSizeGUI="1"><ViewRect_List><Rect left="0" top="0"
    width="800" height="600"/></ViewRect_List>
  <cCONTROLLER Name="Curve"><Class Type="Box"/><ControlRect left="20" top="20" width="80" height="80"/>
    <MaxSelection>3</MaxSelection></cCONTROLLER>
  <Template Name="Knob"><Control_List><cCONTROLLER Name="$(name)$(i=0)"><Class Type="Box"/>
    <ControlRect SubComp="TEST" left="200" top="20" width="80" height="80"/>
    <ControlRect SubComp="EQ1S" left="0" top="0" width="80" height="80"/>
    <MaxSelection>3</MaxSelection></cCONTROLLER></Control_List><AccumVar init="7">y</AccumVar></Template>
  <Template Name="Lamp" SubComp="EQ1S"><cCONTROLLER Name="Lamp"/></Template>
  <Template Name="Lamp" SubComp="TEST"><cCONTROLLER Name="Lamp"><Class Type="Box"/>
    <ControlRect left="400" top="20" width="80" height="80"/><MaxSelection>3</MaxSelection></cCONTROLLER></Template>
  <Instance Template="Lamp"/>
  <Instance Template="Knob" name="Low" SubComp="TEST"/><Instance Template="Knob" name="Low" SubComp="EQ1S"/>
  <InstanceArray Template="Knob" name="Other" ArraySize="2" ArrayVar="i"/>
  <TabOrder_List><TabHORIZ><Control Name="Low0"/></TabHORIZ></TabOrder_List></GUITree>)x";

struct EditTemplates : EditModes {
    EditTemplates() : EditModes(kTemplates) {}
};

TEST_F(EditTemplates, WriteOutOnlyTheInstanceThatChanged) {
    const std::string before = Stored();
    gui->GetEditModes().SetGUIEditorMode_Move();
    gui->DeleteControl(gui->GetControlPtrByName("Other0"), false); // they lie on each other
    gui->DeleteControl(gui->GetControlPtrByName("Other1"), false);
    // Three kinds of origin are moved: Curve has a plain entry, Low0 comes from an instance of its
    // own component, and Lamp from an instance that both components share.
    Drag(15, 15, 20, 115);
    Drag(105, 15, 115, 115);
    Drag(205, 15, 215, 115);
    const KURect<short> curve = RectOf("Curve"), low = RectOf("Low0");
    EXPECT_EQ(low, KURect<short>(110, 110, 150, 150));
    scripted_user user;
    user.pick("Exit").reply(platform::answer::ok);
    Gesture(390, 290);
    // The message names only what can't be stored, which is Lamp.
    EXPECT_THAT(user.messages.at(0).text, testing::EndsWith("\nLamp")) << "others have another template";
    const std::string stored = Stored();
    // TEST's instance has been replaced by the controls it made, while the one for EQ1S still
    // refers to the template.
    EXPECT_THAT(stored, HasSubstr(R"(<Instance Template="Knob" name="Low" SubComp="EQ1S"/><InstanceArray)"));
    EXPECT_THAT(stored, HasSubstr(R"(<Control_List SubComp="TEST"><cCONTROLLER Name="Low0">)"));
    Close();
    Open();
    EXPECT_EQ(RectOf("Curve"), curve);
    EXPECT_EQ(RectOf("Low0"), low);
    // Back at its old place, so taking it away from the GUI above left no trace in the
    // description.
    EXPECT_EQ(RectOf("Other1"), KURect<short>(10, 100, 50, 140));

    user.pick("Activate GUI Editor").pick("Low0", "Delete \"Low0\"").pick("Exit");
    // Low0 now begins at (110, 110), so only the middle gesture hits it; the other two meet an
    // empty place.
    for (short x : {390, 115, 390}) Gesture(x, 115);
    EXPECT_THAT(Stored(), testing::Not(HasSubstr("Name=\"Low0\"><Class")));
    EXPECT_THAT(Stored(), HasSubstr(R"(<Control Name="Low0"/>)")) << "another component has one";
}

TEST_F(EditModes, NameWhatTheDescriptionHasNoPlaceFor) {
    const std::string before = Stored();
    // Exists only in the GUI. Moving it works, but on leaving the user is told its name and the
    // description stays as it was.
    gui->Add("Made by the plug-in", KURect<short>(100, 100, 140, 140));
    gui->GetEditModes().SetGUIEditorMode_Move();
    Drag(110, 110, 150, 150);
    scripted_user user;
    user.pick("Exit").reply(platform::answer::ok);
    Gesture(300, 200);
    EXPECT_THAT(user.messages.at(0).text, HasSubstr("Made by the plug-in"));
    EXPECT_EQ(Stored(), before);
}

TEST_F(EditModes, MakeATabOrder) {
    const std::string file = instance.bundle.Folder() / "tabs.xml";
    scripted_user user;
    user.pick("Tab Maker");
    Gesture(300, 200);
    gui->Click(15, 27);
    gui->Click(210, 30);
    gui->Click(15, 27); // it is there already
    // Four menus for the four gestures below: one closed, one whose file dialog is cancelled, one
    // that writes the file, and the exit. The collected order has to survive the first two.
    user.dismiss_menu()
        .pick("Output Horizontal Tab Map to XML")
        .cancel_file()
        .pick("Output Horizontal Tab Map to XML")
        .choose_file(file)
        .pick("Exit");
    for (int i = 0; i < 4; ++i) Gesture(300, 200);
    const std::string text = instance.bundle.Folder().Read("tabs.xml");
    EXPECT_LT(text.find("\"Gain\""), text.find("\"Q\""));
    EXPECT_THAT(text, HasSubstr("<TabHORIZ>"));
}

TEST_F(EditModes, MakePagesOfControls) {
    scripted_user user;
    user.pick("One Control Per Page Maker");
    Gesture(300, 200);
    gui->Click(15, 27);
    gui->Click(300, 200); // an empty place
    gui->Click(210, 30);
    // Three clicks make three pages. The one on an empty place counts as well and leaves a page
    // with a blank ID.
    user.pick("Output Page Table to XML").choose_file(instance.bundle.Folder() / "pages.xml");
    Gesture(300, 200);
    EXPECT_THAT(OneLine(instance.bundle.Folder().Read("pages.xml")),
                HasSubstr(R"(<Page num="1"><ID>Gain</ID></Page><Page num="2"><ID> </ID></Page>)"
                          R"(<Page num="3"><ID>Q</ID></Page>)"));
}

TEST_F(EditModes, ListTheComponentsOfEachFormat) {
    // The component lists two codes, and the page tables must have a section for both formats.
    instance.bundle.Write("ProcessXML/1001.xml",
                          R"(<Process><SubComponent><SubComponentType>EQ1S</SubComponentType>
        <ProcessCodeMatch><thng>pDPI</thng><thng>ovNT</thng></ProcessCodeMatch></SubComponent></Process>)");
    FM::KCStPath path(instance.bundle.Folder().Path("tables.xml"));
    gui->GetEditModes().OutputToXML_DefaultPageTables(path);
    const std::string text = OneLine(instance.bundle.Folder().Read("tables.xml"));
    EXPECT_THAT(text, HasSubstr("<TDM><PluginID"));
    EXPECT_THAT(text, HasSubstr("<RTAS><PluginID"));
}

TEST_F(EditModes, MayEndWhileTheirMenuIsOpen) {
    scripted_user user;
    // The first gesture starts the tab maker. While its menu is open for the second, another
    // editor takes over, and the "Exit" picked then must not end that new one.
    user.pick("Tab Maker").in_menu("a host that changes the editor", [&](platform::menu*) {
        gui->GetEditModes().SetGUIEditorMode_Move();
    });
    user.pick("Exit");
    Gesture(300, 200);
    Gesture(300, 200);
    gui->Press(15, 27);
    gui->Move(16, 27);
    // Moved by 1, from 10 to 11: the move editor is still active.
    EXPECT_EQ(gui->GetControlPtrByName("Gain")->GetDrawableRect().left, 11);
    gui->Release(16, 27);
}

TEST_F(EditModes, MoveAControlWithoutAName) {
    const std::string before = Stored();
    scripted_user user;
    user.pick("Activate GUI Editor").pick("", "Reposition").pick("Exit");
    Gesture(300, 200);
    Gesture(310, 30);
    gui->Press(310, 30);
    gui->Move(312, 30);
    gui->Release(312, 30);
    // The entry for EQ1S makes no control here, so Gain is 0, Q is 1 and the nameless one is 2.
    EXPECT_EQ(gui->GetControlPtrByIndex(2)->GetDrawableRect().left, 302);
    Gesture(350, 200);
    EXPECT_EQ(Stored(), before); // its entry can't be told from others
}

TEST_F(EditModes, AskNothingForAnInstanceThatHasGone) {
    scripted_user user;
    // The plug-in goes while the menu is open. The choice made after that must not lead to a file
    // dialog.
    user.pick("Tab Maker")
        .in_menu("a host that removes the plug-in", [&](platform::menu*) { gui->ForgetAlg(); })
        .pick("Output Horizontal Tab Map to XML");
    Gesture(300, 200);
    Gesture(300, 200);
    EXPECT_TRUE(user.files.empty());
}

TEST_F(EditModes, KeepAnExistingFileUntilItIsWritten) {
    const FM::KCStPath file = instance.bundle.Folder().Write("old.xml", "old");
    scripted_user user;
    // The first call gets a file that exists, the second a cancelled dialog. Choosing only yields
    // the path; the contents stay as they are, and cancelling leaves the path invalid.
    user.choose_file(instance.bundle.Folder() / "old.xml").cancel_file();
    FM::KCStPath path;
    EXPECT_EQ(gui->GetEditModes().GetFileFromUser(path, KCFixedString<31>("new.xml")), 0);
    EXPECT_EQ(path, file);
    EXPECT_EQ(instance.bundle.Folder().Read("old.xml"), "old");
    FM::KCStPath none;
    EXPECT_EQ(gui->GetEditModes().GetFileFromUser(none, KCFixedString<31>("new.xml")), eUserCanceled);
    EXPECT_FALSE(none.IsValid());
}

TEST(EditModeContainer, IsADesignersCopyBesideThePlugin) {
    TestBundle bundle;
    // Kept apart because detaching sets the caller's pointer to null, and the plug-in's own
    // container still has to be closed at the end.
    KTResContainerType* const own = bundle.Open();
    KTResContainerType* container = own;
    FM::KCStPath path = bundle.Path();
    CKelvoEditModes_X::AttachEditModeResContainer(path, container);
    EXPECT_EQ(container, own);
    // Without this bundle attaching changed nothing. Now that it exists, attaching gives another
    // container.
    bundle.Folder().Write("Xgui.bundle/Contents/Resources/extensions.txt", "");
    CKelvoEditModes_X::DetachEditModeResContainer(path, container); // it isn't the copy
    EXPECT_TRUE(RM::IsOpenResContainer(own));
    CKelvoEditModes_X::AttachEditModeResContainer(path, container);
    EXPECT_NE(container, own);
    CKelvoEditModes_X::DetachEditModeResContainer(path, container);
    EXPECT_EQ(container, nullptr);
    container = own;
    RM::CloseResContainer(container);
}

} // namespace
