/*
 * Puts plugin views into host windows and drives them with calls, messages, keys and touches.
 * TestView records the events a view sends, and most checks read either that record or the native
 * window. Work sent from another thread, posted touches and timers wait until run_pending is
 * called, so it has to come before the result is checked. The touch tests also replace the clock,
 * which lets them pass long waits at once.
 */
#include "PluginView/PluginView.h"

#include "Core/Errors.h"
#include "Platform/clock.h"
#include "Platform/input.h"
#include "PluginView/Posting.h"
#include "support/TestView.h"

#include <gmock/gmock.h>
#include <thread>

using namespace PluginViewManager;
using testing::ElementsAre;
using Point = KCPoint2D<short>;

TEST(PluginView, StandsInItsHost) {
    TestView test;
    KURect<int> bounds;
    EXPECT_EQ(GetViewBounds(test.view, bounds), 0);
    // The height comes before the width in these bounds: the window is 200 wide and 100 tall.
    EXPECT_EQ(bounds, KURect<int>(0, 0, 100, 200));
    void* parent = nullptr;
    EXPECT_EQ(GetNativeParentView(test.view, parent), 0);
    EXPECT_EQ(parent, test.host.window);
    EXPECT_EQ(platform::placement(test.window), (platform::rect{10, 20, 210, 120}));

    // The upper left corner stays at 10, 20, so the far one moves to 10 + 300 and 20 + 50.
    EXPECT_EQ(ResizeView(test.view, 300, 50, false), 0);
    EXPECT_EQ(platform::placement(test.window), (platform::rect{10, 20, 310, 70}));
    EXPECT_EQ(RepositionView(test.view, {7, 9}, true, false, true), 0);
    // Only the 9 is taken over. The 7 gives way to 50, and the size stays 300 by 50.
    EXPECT_EQ(platform::placement(test.window), (platform::rect{50, 9, 350, 59}));

    Point global, local;
    EXPECT_EQ(PVMLocalToGlobal(test.view, {1, 2}, global), 0);
    // The view now lies at 50, 9, so 1, 2 in it is 51, 11 outside. The way back has to give the
    // same point again.
    EXPECT_EQ(global, Point(51, 11));
    EXPECT_EQ(PVMGlobalToLocal(test.view, global, local), 0);
    EXPECT_EQ(local, Point(1, 2));

    bool fullScreen = true;
    IsViewInFullScreenWindow(test.view, fullScreen);
    EXPECT_FALSE(fullScreen);
    // The view itself is not resized. It is its host filling the screen that counts.
    platform::place(test.host, {0, 0, 1920, 1080});
    IsViewInFullScreenWindow(test.view, fullScreen);
    EXPECT_TRUE(fullScreen);

    // Moving and resizing may have caused updates too, and only the one asked for here is to be
    // counted.
    test.events.clear();
    EXPECT_EQ(InvalidateRect(test.view, {5, 6, 7, 8}), 0);
    EXPECT_EQ(RenderNow(test.view), 0);
    ASSERT_EQ(test.Count(eUpdate), 1);
}

TEST(PluginView, IsCentredWhereTheFlagsSaySo) {
    TestWindow host({0, 0, 500, 300});
    KCPluginViewCreateOptions options;
    options.flags = 3 | KCPluginViewCreateOptions::eHidden;
    options.parent = host;
    options.size = {200, 100};
    KSPluginView* view = nullptr;
    ASSERT_EQ(CreatePluginView(options, view), 0);
    void* window = nullptr;
    GetNativeView(view, window);
    auto* const native = static_cast<platform::window*>(window);
    // The space left is halved on both axes: (500 - 200) / 2 = 150 and (300 - 100) / 2 = 100.
    EXPECT_EQ(platform::placement(native), (platform::rect{150, 100, 350, 200}));
    EXPECT_FALSE(platform::is_visible(native));
    EXPECT_EQ(DisposePluginView(view), 0);

    options.parent = nullptr;
    // Counting the top windows shows whether the failed call leaves a window behind.
    const size_t before = platform::top_windows().size();
    EXPECT_EQ(CreatePluginView(options, view), kNoParentWindow);
    EXPECT_EQ(view, nullptr);
    EXPECT_EQ(platform::top_windows().size(), before) << "after an error there is no view";
}

TEST(PluginView, NothingIsDoneWithoutAView) {
    KURect<int> bounds{1, 2, 3, 4};
    EXPECT_EQ(GetViewBounds(nullptr, bounds), 0);
    // The bounds are emptied even without a view, so a caller never goes on with old values.
    EXPECT_EQ(bounds, KURect<int>());
    Point p;
    void* window = &p;
    EXPECT_EQ(GetNativeView(nullptr, window), eUninitalized);
    EXPECT_EQ(ResizeView(nullptr, 1, 1, false), kNoView);
    EXPECT_EQ(PVMLocalToGlobal(nullptr, {}, p), kNoView);
    EXPECT_EQ(PVMSetCapture(nullptr), eMemNullPointer);
    EXPECT_EQ(DisposePluginView(nullptr), 0);

    TestView test; // whose host has destroyed its window
    platform::destroy_window(test.host);
    EXPECT_EQ(GetNativeView(test.view, window), eUninitalized);
    EXPECT_EQ(ShowPluginView(test.view), kNoView);
}

TEST(PluginView, BelongsToTheThreadThatMadeIt) {
    TestView test;
    bool ran = false;
    std::thread([&] {
        EXPECT_EQ(ShowPluginView(test.view), eGMWrongThread);
        EXPECT_EQ(InvalidateRect(test.view, {}), eGMWrongThread);
        EXPECT_EQ(RenderNow(test.view), eGMWrongThread);
        // Hiding reports no error from this thread, yet it does nothing: the window is still
        // visible after the join.
        EXPECT_EQ(HidePluginView(test.view), 0);
        EXPECT_EQ(DisposePluginView(test.view), eGMWrongThread);
        // The plus turns the lambda into a plain function pointer, which the cast needs. It runs
        // in run_pending on the main thread, so ran has to live until then.
        SendMessageToMainThreadCallMyCallback(
            reinterpret_cast<KCPluginNativeView*>(test.window),
            reinterpret_cast<void*>(+[](void* done) { *static_cast<bool*>(done) = true; }), &ran);
        SendMessageToMainThreadViewSizeChanged(test.view);
    }).join();
    EXPECT_TRUE(platform::is_visible(test.window));
    platform::run_pending();
    EXPECT_TRUE(ran);
    EXPECT_EQ(test.Count(eResizeViewPluginRect), 1);
}

TEST(PluginView, KeysThatNobodyWantsReachTheHost) {
    TestView test, alone(false);
    for (const uint32_t press : {platform::msg::key_down, platform::msg::system_key_down}) {
        platform::send(test.window, press, 'A');
        EXPECT_EQ(test.host.Last(press).a, 'A');
    }
    platform::send(alone.window, platform::msg::key_down, 'A');
    // Passing the key on to itself would make it arrive a second time.
    EXPECT_EQ(alone.Count(eKeyDown), 1) << "it is its own host";
}

namespace {

int64_t s_Time = 0;

// Sends touches to a view and collects the touch events that come out. The clock stands still
// except in Wait, and it is given back at the end so that later tests have the real one.
struct Touched : TestView {
    Touched() {
        s_Time = 1'000'000'000;
        platform::set_clock([] { return s_Time; });
        handle = [this](KEEventTypes type, KCEventData* event) {
            if (type != eTouch) return true;
            // With eTouch the event pointer leads to a memory object with a list of touches, not
            // to a KCEventData, hence the cast.
            const Utils::KCStMemObjVec<KCTouchEvent> list(*reinterpret_cast<Utils::KCStMemObj*>(event));
            touches.insert(touches.end(), list.begin(), list.end());
            return true;
        };
    }
    ~Touched() { platform::set_clock(nullptr); }

    void Touch(int x, int y, uint32_t flags) {
        platform::point at{x, y};
        platform::to_screen(window, at);
        // Contacts are given in hundredths of a pixel on the screen. The extra 50 puts the finger
        // half a pixel to the right, and the tests still expect the whole pixel below: 30.5
        // becomes 30.
        const platform::contact one{at.x * 100 + 50, at.y * 100, 4, flags, 77};
        platform::touch(window, {&one, 1});
        platform::run_pending();
    }
    void Wait(int ms) {
        // The clock counts nanoseconds. It has to be moved before run_pending, which then finds
        // the timers due.
        s_Time += ms * INT64_C(1'000'000);
        platform::run_pending();
    }

    std::vector<KCTouchEvent> touches;
};

} // namespace

TEST(PluginView, FingersThatRestMakeALongPress) {
    using enum KCTouchEvent::KEFlags;
    Touched test;
    test.Touch(30, 40, eWentDown);
    // Three pixels still count as resting, four further down do not. The move is reported in both
    // cases.
    test.Touch(33, 40, eMoved);
    ASSERT_EQ(test.touches.size(), 2u);
    EXPECT_EQ(test.touches[0].location, Point(30, 40));
    EXPECT_EQ(test.touches[0].source, 77);
    test.Wait(490);
    EXPECT_EQ(test.touches.size(), 2u);
    // 490 + 20 = 510 ms: the long press comes between these two waits.
    test.Wait(20);
    ASSERT_EQ(test.touches.size(), 3u);
    EXPECT_EQ(test.touches[2].flags, eLongPress);
    EXPECT_EQ(test.touches[2].touchID, 4);
    test.Wait(600);
    EXPECT_EQ(test.touches.size(), 3u) << "one for each finger";
    test.Touch(33, 40, eWentUp);

    test.touches.clear();
    test.Touch(30, 40, eWentDown);
    test.Touch(34, 40, eMoved);
    test.Wait(600);
    EXPECT_EQ(test.touches.size(), 2u) << "it has moved";
    test.Touch(34, 40, eWentUp);

    test.Touch(30, 40, eWentDown);
    // The finger is still down when the view closes, so the wait after it would reach the closed
    // view if its timer were left running.
    test.Close();
    test.Wait(600);
}

TEST(PluginView, TapsAreClicks) {
    using enum KCTouchEvent::KEFlags;
    Touched test;
    const auto clicks = [&] {
        std::vector<int> counts;
        // Takes the events out, so the next call sees only what came after this one.
        for (const auto& seen : std::exchange(test.events, {})) {
            EXPECT_NE(seen.type, eMouseMove);
            if (seen.type == eMouseDown) counts.push_back(seen.event.GetMouseClickCount());
        }
        return counts;
    };
    const auto tap = [&](int x) {
        test.Touch(x, 40, eWentDown);
        // The finger lifts 5 pixels beside the point it touched and still makes a click.
        test.Touch(x + 5, 40, eWentUp);
    };
    tap(30);
    tap(50);
    tap(50);
    test.Wait(700);
    tap(50);
    // The second tap is 20 pixels away and still makes a double click. The third starts again at
    // 1, and so does the last because 700 ms have passed.
    EXPECT_THAT(clicks(), ElementsAre(1, 2, 1, 1));
    test.Touch(50, 40, eWentDown);
    test.Touch(80, 40, eMoved);
    // The finger lifts where it went down, but having been 30 pixels away is enough to make it no
    // tap.
    test.Touch(50, 40, eWentUp);
    EXPECT_THAT(clicks(), ElementsAre()) << "a finger that moved";
}
