#include "PluginView/FilteredTree.h"

#include "Core/Errors.h"
#include "Files/Path.h"
#include "Platform/tree.h"
#include "Resources/ResourceManager.h"
#include "support/ScriptedUser.h"
#include "support/TestView.h"

using namespace PluginViewManager;
namespace keys = platform::keys;

namespace {

class FilteredTree : public testing::Test {
protected:
    FilteredTree() {
        RM::Init(0x20, "KelvoLib");
        RM::OpenResContainer(FM::KCStPath(KELVO_TEST_MODULES "/dialogs.dll"), 0, container, 0);
        options.view = test.view;
        options.separator = "/";
        options.yamlText = "Presets: [{Bass: [Deep, Lead Vox Bright], Pads: [Soft]}, Init]";
        options.location = {3, 4};
    }
    ~FilteredTree() override { RM::CloseResContainer(container); }

    int Ask() { return ActivateFilteredTreeDialog(container, options); }
    /// Notes what the tree shows.
    void Look() {
        user.run("looking", [this](platform::window* dialog) {
            seen.clear();
            for (platform::window* control : platform::children(dialog))
                if (platform::tree* tree = platform::tree_in(control))
                    for (const platform::tree::item* row : tree->rows()) seen += row->text + ' ';
            at = platform::bounds(dialog);
        });
    }

    scripted_user user;
    TestView test;
    KTResContainerType* container = nullptr;
    KCTreeDialogCreateOpts options;
    std::string seen;
    platform::rect at;
};

TEST_F(FilteredTree, WordsFindAPreset) {
    Look();
    user.type("vox lead");
    user.press(keys::down).press(keys::down).press(keys::enter);
    EXPECT_EQ(Ask(), 0);
    EXPECT_EQ(seen, "Bass Pads Soft Init ") << "the last folder is open";
    EXPECT_EQ(at.left, 13);
    EXPECT_EQ(at.top, 24);
    EXPECT_STREQ(options.result.c_str(), "Bass/Lead Vox Bright");
    EXPECT_EQ(platform::focus(), test.window);
}

TEST_F(FilteredTree, OpensWhenTheViewClosesAsItLosesTheFocus) {
    test.handle = [&](KEEventTypes type, KCEventData*) {
        if (type == eMouseClickOutsideWindow) test.Close();
        return false;
    };
    platform::set_focus(test.window);
    user.press(keys::escape);
    EXPECT_EQ(Ask(), eUserCanceled);
    EXPECT_EQ(test.view, nullptr);
}

TEST_F(FilteredTree, FiltersAsOneTypes) {
    const auto shown = [this](const char* filter) {
        user.type(filter);
        Look();
        user.press(keys::escape);
        EXPECT_EQ(Ask(), eUserCanceled);
        return seen;
    };
    EXPECT_EQ(shown("BASS"), "Bass Deep Lead Vox Bright ") << "with all that is in it";
    EXPECT_EQ(shown("e"), "Bass Deep Lead Vox Bright ");
    EXPECT_EQ(shown("i"), "Bass Lead Vox Bright Init ");
    EXPECT_EQ(shown("vox "), "Bass Lead Vox Bright ");
    EXPECT_EQ(shown("vox  lead"), "") << "two blanks";
    EXPECT_EQ(shown(" vox"), "");
}

TEST_F(FilteredTree, KeysWalkBetweenFilterAndTree) {
    // A folder can't be chosen; Up on the first row leads back to the filter.
    user.press(keys::down).press(keys::enter).press(keys::up).type("soft");
    Look();
    user.press(keys::down).press(keys::down).run("a double click", [](platform::window* dialog) {
        platform::window* tree = platform::focus();
        EXPECT_NE(tree, dialog);
        const platform::point second{20, platform::tree_row_height + 2};
        platform::mouse(tree, platform::mouse_kind::down, second, platform::button::left);
        platform::mouse(tree, platform::mouse_kind::up, second, platform::button::left);
        platform::mouse(tree, platform::mouse_kind::double_click, second, platform::button::left);
        platform::mouse(tree, platform::mouse_kind::up, second, platform::button::left);
    });
    EXPECT_EQ(Ask(), 0);
    EXPECT_EQ(seen, "Pads Soft ");
    EXPECT_STREQ(options.result.c_str(), "Pads/Soft");
}

TEST_F(FilteredTree, OnlyGoodTextsOpenIt) {
    for (const char* text : {(const char*)nullptr, "[a", "Presets: &x [*x]", "Presets: &x [*x, *x]"}) {
        options.yamlText = text;
        EXPECT_EQ(Ask(), eExceptionErr) << (text ? text : "null");
    }
    for (const char* text : {"", "only a text", "Presets:", "{}"}) {
        options.yamlText = text;
        Look();
        user.press(keys::escape);
        EXPECT_EQ(Ask(), eUserCanceled) << text;
        EXPECT_EQ(seen, "") << text;
    }
    KTResContainerType* none = nullptr;
    EXPECT_EQ(ActivateFilteredTreeDialog(none, options), eGenericErr);
}

} // namespace
