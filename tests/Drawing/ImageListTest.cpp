/*
 * Checks the list of images with its current entry, and the animation that picks a frame by the
 * clock. Entries are owned by the list, may be empty slots, and are cloned when the list is
 * copied. Animation builds its test object from XML, with frames numbered from 10, so a resource
 * id tells which frame is showing. TestClock sets the time, which makes the frame changes
 * predictable.
 */
#include "Drawing/ImageList.h"

#include "Drawing/NeedToDrawListener.h"
#include "support/TestClock.h"
#include "support/XMLText.h"

#include <gtest/gtest.h>

namespace {

KTResContainerType* NoContainer = nullptr;

KCBaseImage* NewImage(short id) {
    auto* image = new KCBaseImage(NoContainer);
    image->SetResID(id);
    return image;
}

/// With images 10, 11 and so on.
KCAnimation Animation(int frames, int milliseconds) {
    std::string text = "<Animation><Time>" + std::to_string(milliseconds) + "</Time><ImageList>";
    for (int i = 0; i < frames; ++i) text += "<Image ResID='" + std::to_string(10 + i) + "'/>";
    const XML::CXMLElement element = XMLText::Element((text + "</ImageList></Animation>").c_str());
    KCAnimation animation(NoContainer);
    animation.ReadFromXML(&element);
    return animation;
}

struct Listener : KCNeedToDrawListener {
    void SetNeedToRedrawControl() override { ++calls; }
    int calls = 0;
};

TEST(ImageList, HasACurrentImage) {
    // Starts with two empty slots, so the first added image gets index 2.
    KCBaseImageVector images(NoContainer, 2);
    EXPECT_EQ(images.GetCurrentImageResID(), -1);
    images.AddImage(NewImage(5));
    EXPECT_EQ(images.SetCurrentImage(2), 0);
    EXPECT_EQ(images.GetCurrentImageResID(), 5);
    EXPECT_EQ(images.SetNextImage(), 0);
    EXPECT_EQ(images.GetCurrentImage(), nullptr);
    // Inserting fills the slot instead of shifting the others, so the size stays 3, and it makes
    // the image current.
    EXPECT_EQ(images.InsertImage(NewImage(6), 1), 0);
    // Puts the image into the slot it already occupies. Deleting the old entry first would destroy
    // the image being inserted.
    EXPECT_EQ(images.InsertImage(images.GetCurrentImage(), 1), 0);
    EXPECT_EQ(images.GetCurrentImageResID(), 6);
    // A refused image stays with the caller, hence the unique_ptr; accepted ones belong to the
    // list.
    const std::unique_ptr<KCBaseImage> refused(NewImage(7));
    EXPECT_EQ(images.InsertImage(refused.get(), 3), -19);
    EXPECT_EQ(images.SetCurrentImage(3), -19);
    EXPECT_EQ(images.GetImagePtr(3, 0), nullptr);
    EXPECT_FALSE(images.IsImageLoadable(0));
    EXPECT_TRUE(images.IsImageLoadable(2));

    const KCBaseImageVector copy = images;
    images = copy;
    images = images;
    // The assignments above leave six entries, not three, so index 4 is the counterpart of index 1
    // in the copy.
    EXPECT_EQ(images.GetImagesVectorSize(), 6u);
    EXPECT_NE(images.GetImagePtr(4, 0), copy.GetImagePtr(1, 0));
    // One more than there are entries: popping an empty list must do no harm.
    for (int i = 0; i < 7; ++i) images.PopBack();
    EXPECT_TRUE(images.Empty());
    EXPECT_EQ(images.SetNextImage(), 0);
    EXPECT_EQ(copy.GetImagesVectorSize(), 3u);
}

TEST(ImageList, IsReadInOrderAndWrittenWithoutAnimations) {
    const XML::CXMLElement element = XMLText::Element(
        "<ImageList><Image ResID='1'/><Animation><Time>5</Time><ImageList><Image ResID='2'/></ImageList>"
        "</Animation><Other/><Image ResID='3'/><Image/></ImageList>");
    // The four empty slots give way to what is read; if they stayed, the size would be 8.
    KCBaseImageVector images(NoContainer, 4);
    images.ReadFromXML(&element);
    ASSERT_EQ(images.GetImagesVectorSize(), 4u);
    // An animation is a single entry and answers with the id of its frame.
    EXPECT_EQ(images.GetImagePtr(1, 0)->GetResID(), 2);
    XML::CXMLElement written("L");
    images.WriteToXML(&written);
    // Besides the animation, the image without an id is left out.
    EXPECT_EQ(XMLText::Text(written), "<L><Image ResID=\"1\"/><Image ResID=\"3\"/></L>");
}

TEST(Animation, FollowsTheClock) {
    // The 1000 ms cover all four frames, 250 ms each. 12600 is 600 ms into a period, and 600 / 250
    // gives index 2, image 12.
    TestClock clock(12'600);
    KCAnimation animation = Animation(4, 1000);
    Listener listener;
    animation.SetListner(&listener);
    EXPECT_EQ(animation.GetResID(), 10);
    EXPECT_EQ(animation.StartAnimation(), 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(animation.GetResID(), 12);
    // The listener hears of a change of frame, not of each question.
    EXPECT_EQ(listener.calls, 1);
    clock.Set(13'000); // a whole period isn't folded, and there is no fifth frame
    EXPECT_EQ(animation.GetResID(), 12);
    clock.Set(13'010);
    EXPECT_EQ(animation.GetResID(), 10);
    clock.Set(13'300);
    // The copy is made while the animation runs: it goes on after the original stops, but does not
    // take over the listener. At 300 ms into the period it shows index 1, image 11.
    KCAnimation copy = animation;
    animation.StopAnimation();
    EXPECT_EQ(animation.GetResID(), 10);
    const int calls = listener.calls;
    EXPECT_EQ(copy.GetResID(), 11);
    EXPECT_EQ(listener.calls, calls);
    EXPECT_EQ(copy.GetImageByIndex(0), nullptr);
    EXPECT_EQ(copy.GetImageByIndex(5)->GetResID(), 11);
}

TEST(Animation, WithoutFramesOrPeriodStandsStill) {
    KCAnimation empty = Animation(0, 100);
    EXPECT_EQ(empty.StartAnimation(), -1);
    EXPECT_FALSE(empty.IsValid());
    EXPECT_EQ(empty.GetCurrentImage(), nullptr);
    EXPECT_EQ(empty.GetImageByIndex(3), nullptr);
    EXPECT_EQ(empty.GetDefaultImageSize(), KCPoint2D<short>());
    EXPECT_TRUE(empty.IsPixelTransparent({0, 0}));

    KCAnimation untimed = Animation(2, 0);
    // Starting succeeds with a period of 0, but the timer reports an error and the first frame
    // stays. The zero period isn't written either.
    EXPECT_EQ(untimed.StartAnimation(), 0);
    EXPECT_EQ(untimed.UpdateTimer(), -1);
    EXPECT_EQ(untimed.GetResID(), 10);
    XML::CXMLElement written("Animation");
    EXPECT_EQ(XMLText::Text(*untimed.WriteToXML(&written)),
              "<Animation><Image ResID=\"10\"/><Image ResID=\"11\"/></Animation>");
}

} // namespace
