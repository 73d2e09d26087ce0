#include "Platform/tree.h"

#include "Platform/input.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Tree, KeysAndClicksSelect) {
    window* w =
        create_window({.class_name = tree_class, .style = style::visible, .bounds = {0, 0, 100, 100}});
    tree& t = *tree_in(w);
    tree::item& a = t.add(t.root, "A");
    tree::item& b = t.add(a, "B");
    t.add(t.root, "C");
    set_focus(nullptr);
    set_focus(w);
    const auto press = [&](int code) {
        key(code, true);
        key(code, false);
        run_pending();
        return t.selected->text;
    };
    EXPECT_EQ(t.selected, &a) << "with the focus";
    EXPECT_EQ(press(keys::up), "A");
    EXPECT_EQ(press(keys::down), "C") << "A is closed";
    EXPECT_EQ(press(keys::down), "C");
    EXPECT_EQ(press(keys::up), "A");
    EXPECT_EQ(press(keys::right), "A") << "it opens";
    EXPECT_EQ(press(keys::right), "B");
    EXPECT_EQ(press(keys::right), "B");
    EXPECT_EQ(press(keys::left), "A");
    EXPECT_EQ(press(keys::left), "A");
    EXPECT_FALSE(a.open);

    a.open = true;
    mouse(w, mouse_kind::down, {5, tree_row_height + 1}, button::left);
    mouse(w, mouse_kind::up, {5, tree_row_height + 1}, button::left);
    run_pending();
    EXPECT_EQ(t.selected, &b);
    t.remove(a);
    EXPECT_EQ(t.selected, nullptr);
    EXPECT_EQ(t.rows().size(), 1U);
    destroy_window(w);
    EXPECT_EQ(tree_in(w), nullptr);
}
