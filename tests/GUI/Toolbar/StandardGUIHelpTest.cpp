/*
 * Drives a standard GUI through its help menu, documents, icon file and about box, with a scripted
 * user in place of a real one. The fixture starts a plug-in instance, puts a window on it and
 * swaps the desktop opener for one that only records its targets. Choices and replies are queued
 * on the user before the call that opens a menu, message or dialog, and the outcome is checked
 * right after that call.
 */
#include "GUI/Frame/SizeAndSkinPrefs.h"
#include "GUI/Toolbar/StandardGUICommands.h"
#include "Platform/dialogs.h"
#include "Platform/drawing.h"
#include "Platform/process.h"
#include "PluginView/Menus/Menu.h"
#include "support/InputGUI.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"
#include "support/XMLText.h"

#include <filesystem>
#include <fstream>

namespace {

using PluginViewManager::KCMenuItemInfo;
using KTTitles = std::vector<std::string>;

std::vector<std::string> s_Opened; // by the desktop

/// 1400 by 600, with an item of its own in the help menu.
struct LargeGUI : InputGUI {
    // The rectangle goes top, left, bottom, right, so 600 is the height and 1400 the width.
    explicit LargeGUI(TestInstance& instance) : InputGUI(instance) { SetDrawableRect({0, 0, 600, 1400}); }

    void AddCustomItemsToHelpMenu(KSMenu* menu) override {
        KCMenuItemInfo item;
        item.title = "Own";
        // The pointer comes back in ExecuteHelpMenuCustomItem, so a test can see that the choice
        // reached this very object.
        item.SetUserData(this);
        AddMenuItem(menu, item);
    }
    void ExecuteHelpMenuCustomItem(void* userData) override { chosen = userData; }
    void* chosen = nullptr;
};

struct StandardGUIHelp : testing::Test {
    StandardGUIHelp() {
        s_Opened.clear();
        // The lambda captures nothing, so its targets go to the list at namespace scope. The
        // former opener is kept for the destructor to put back.
        before = platform::set_desktop_opener([](const char* target, bool) {
            s_Opened.emplace_back(target);
            return true;
        });
        instance.Start();
        gui = std::make_unique<LargeGUI>(instance);
        gui->ActivateWindow(view.view);
    }
    ~StandardGUIHelp() override {
        // The members outlive this body, so the window and the instance are still there for
        // Dispose.
        gui->Dispose();
        platform::set_desktop_opener(before);
    }
    template <class... Titles> void Pick(const Titles&... titles) {
        user.pick(titles...);
        gui->System_ExecuteHelp({10, 20}, 1);
    }

    // AlgName turns up in the title of the about box. UserManualName with .pdf added is the file
    // that the manual item looks for.
    TestInstance instance{
        "", R"(<A><cALGORITHM><AlgName>Filter</AlgName><UserManualName>Filter Guide</UserManualName>
                                 </cALGORITHM></A>)"};
    TestPlugin& plugin = *instance.plugin;
    TestView view{false};
    std::unique_ptr<LargeGUI> gui;
    scripted_user user;
    platform::desktop_opener before;
};

TEST_F(StandardGUIHelp, TheMenuHasWhatThePluginSupports) {
    Pick("Own");
    EXPECT_EQ(gui->chosen, gui.get());
    EXPECT_EQ(user.menus[0].titles, (KTTitles{"User Manual", "Kelvo System Guide", "More Info", "Own"}));
    plugin.SetPluginValue_bool("GUI_resize_supported", true);
    plugin.SetPluginValue_bool("enable_noise_gen_menuitem", true);
    // Runs while the menu of the next Pick is open. The GUI has not been resized yet, so an entry
    // with a title other than 100% must have no tick.
    user.in_menu("check marks", [](platform::menu* menu) {
        platform::menu_item item;
        for (const int position : {1, 2, 3}) {
            platform::read_item(menu, position, item);
            EXPECT_EQ(item.checked, item.title == "100%");
        }
    });
    Pick("Analog Noise Off", "On");
    EXPECT_EQ(user.menus[1].titles.size(), 14u);
    EXPECT_TRUE(plugin.hasNoise);
    // The title gives the present state, so it has gone from Off to On since the last choice.
    Pick("Analog Noise On", "Off");
    EXPECT_FALSE(plugin.hasNoise);
}

TEST_F(StandardGUIHelp, TheGUIFitsTheScreen) {
    plugin.SetPluginValue_bool("GUI_resize_supported", true);
    plugin.SetPluginValue_bool("GUI_screen_oversize_supported", false);
    const KCFixedString<4> type = FourCCToString(plugin.GetAlgType());
    // At 150% the GUI would be 2100 by 900, which is refused with an alert and leaves the scale at
    // 1.0. At 125% it is 1750 by 750, which is accepted. The reply is queued with the choice, as
    // the alert comes within the same call.
    user.pick("150%").reply(platform::answer::ok);
    gui->System_ExecuteHelp({}, 1);
    EXPECT_EQ(gui->GetGuiScalingFactor(), 1.0);
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_EQ(user.messages[0].title, "Alert");
    Pick("125%");
    EXPECT_EQ(gui->GetGuiScalingFactor(), 1.25);
    EXPECT_EQ(GuiSizes::getInstance().ReadGuiSizeFromPrefs(type), 1.25);
    // A size is stored for one algorithm type, so another still reads 1.0 until the size is
    // applied to all.
    EXPECT_EQ(GuiSizes::getInstance().ReadGuiSizeFromPrefs(KCFixedString<4>("else")), 1.0);
    Pick("Apply as Default to All");
    EXPECT_EQ(GuiSizes::getInstance().ReadGuiSizeFromPrefs(KCFixedString<4>("else")), 1.25);
}

TEST_F(StandardGUIHelp, DocumentsOpenOnTheDesktop) {
    user.reply(platform::answer::ok);
    gui->LaunchHelpFile();
    EXPECT_EQ(user.messages[0].text, "The plug-in documentation file 'Filter Guide.pdf' is missing.");
    EXPECT_TRUE(s_Opened.empty());
    const FM::KCStPath manual = instance.bundle.Write("Filter Guide.pdf", "%PDF");
    Pick("User Manual");
    Pick("More Info");
    EXPECT_EQ(s_Opened,
              (KTTitles{manual.GetNativePathString().c_str(), "https://kelvo.example/products/TEST"}));
}

TEST_F(StandardGUIHelp, TheIconIsAFileForOthers) {
    KCFixedString<1023> path;
    // No picture list, and a list that names picture 12 without a file for it, give the same
    // error. Only the file makes it succeed.
    EXPECT_EQ(gui->GetPathToIconFile(path), eRMResNotFound);
    const XML::CXMLElement pictures = XMLText::Element(R"(<L><Image Type="Icon" ResID="12"/></L>)");
    gui->ReadXML_PictList(&pictures);
    EXPECT_EQ(gui->GetPathToIconFile(path), eRMResNotFound);
    instance.bundle.Write("PNG_/12.png", "pixels");
    EXPECT_EQ(gui->GetPathToIconFile(path), 0);
    std::ifstream file(path.c_str());
    EXPECT_EQ(std::string(std::istreambuf_iterator(file), {}), "pixels");
}

TEST_F(StandardGUIHelp, TheAboutBoxTellsVersions) {
    // The break goes in right after "Compiled by". A text with only part of these words comes back
    // unchanged.
    EXPECT_EQ(gui->GetModifiedVersion("13.1 Compiled by Ann"), "13.1 Compiled by - \r\n Ann");
    EXPECT_EQ(gui->GetModifiedVersion("Compiled b"), "Compiled b");
    EXPECT_EQ(gui->GteNumBitsOfProcessCodeArch(), 64);

    instance.bundle.Write("InfoXML/1000.xml", R"(<I><DynamicPluginLibName OS="Mac">x</DynamicPluginLibName>
                                                  <DynamicPluginLibName OS="Win">probe.dll</DynamicPluginLibName></I>)");
    std::filesystem::copy(KELVO_TEST_MODULES "/probe.dll", instance.bundle.Folder() / "probe.dll");
    plugin.SetPluginValue_c_str("shell_file_name", "Shell");

    // The picture and the dialog are in a module.
    KTResContainerType* module = nullptr;
    ASSERT_EQ(RM::OpenResContainer(FM::KCStPath(KELVO_TEST_MODULES "/dialogs.dll"), 0, module, 0), 0);
    {
        // Built on the module, so it has to be gone before the module is closed. The inner scope
        // sees to that.
        CStandardGUI_X about(module, "About");
        about.InitGui(&plugin, KCResKey("GUIXML", 1000));
        const XML::CXMLElement pictures = XMLText::Element(R"(<L><Image Type="About" ResID="30"/></L>)");
        about.ReadXML_PictList(&pictures);
        user.run("reading", [](platform::window* dialog) {
            EXPECT_EQ(platform::title(dialog), "About Filter...");
            const std::string text = platform::title(platform::item(dialog, 4));
            EXPECT_TRUE(text.starts_with("Filter\r\nVersion: ")) << text;
            EXPECT_NE(
                text.find("\r\nShell -\r\nVersion: unknown shell build number\r\nprobe.dll - \r\nVersion: "
                          "1.2.0.7 beta \"3\"\r\nProcess Type: "),
                text.npos)
                << text;
            EXPECT_TRUE(text.ends_with(" [64bit]\r\n")) << text;
        });
        user.press(platform::keys::escape);
        about.System_ExecuteAbout();
        about.Dispose();
    }
    RM::CloseResContainer(module);
}

} // namespace
