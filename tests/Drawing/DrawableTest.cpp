/*
 * Checks how drawables pass hiding down through several parents. IsHidden(true) also asks the
 * parents, while IsHidden(false) reports the object's own state. Links are made with plain
 * pointers, so either end must undo them when it is destroyed.
 */
#include "Drawing/Drawable.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

TEST(Drawable, IsHiddenWithAllItsParents) {
    CDrawable child, a, b;
    child.addParent(&a);
    child.addParent(&b);
    a.Hide();
    EXPECT_FALSE(child.IsHidden(true));
    b.Hide();
    EXPECT_TRUE(child.IsHidden(true));
    EXPECT_FALSE(child.ToDraw());
    EXPECT_FALSE(child.IsHidden(false));
    EXPECT_FALSE(CDrawable(child).IsHidden(true)) << "a copy hangs under nobody";
    child.Hide();
    b.Show();
    EXPECT_TRUE(child.IsHidden(false));
}

TEST(Drawable, NeverHangsUnderItself) {
    CDrawable a, b, c;
    a.addParent(&a);
    b.addParent(&a);
    c.addParent(&b);
    // Would close the ring a, c, b, a, in which asking the parents would go on without end.
    a.addParent(&c);
    a.Hide();
    EXPECT_TRUE(c.IsHidden(true));
    a.Show();
    EXPECT_FALSE(a.IsHidden(true));
}

TEST(Drawable, LeavesItsRelativesWhenItGoes) {
    CDrawable child;
    auto parent = std::make_unique<CDrawable>();
    child.addParent(parent.get());
    child.addParent(parent.get());
    parent->Hide();
    EXPECT_TRUE(child.IsHidden(true));
    // The parent was added twice, so one leftover entry would dangle here.
    parent.reset();
    EXPECT_FALSE(child.IsHidden(true));

    CDrawable group;
    {
        CDrawable guest;
        guest.addParent(&group);
        guest.addParent(&group);
        group.Hide();
        guest.RemoveParent(&group);
        EXPECT_FALSE(guest.IsHidden(true));
        guest.addParent(&group);
    }
}

} // namespace
