/*
 * Opens system windows, the separate windows a plugin can own, and checks what their callback is
 * told when they are moved, closed, rescaled or called from other threads. Tool keeps one such
 * window with its owner and records every call in a list shared by all Tools, so tests clear that
 * list before the step they look at. Screen settings are shared as well, and tests that change the
 * DPI set it back.
 */
#include "PluginView/SystemWindow.h"

#include "Core/Errors.h"
#include "Core/Threads.h"
#include "PluginView/Posting.h"
#include "support/TestWindow.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <thread>

using namespace PluginViewManager;
namespace msg = platform::msg;

namespace {

struct Tool {
    // One call of the callback. The values behind the pointers are copied at once, so the record
    // doesn't depend on memory of the caller.
    struct Told {
        int event;
        void *context, *a;
        std::vector<double> values;
    };

    Tool() {
        KCSystemWindowCreateOptions options;
        options.parent = owner;
        options.size = {200, 100};
        options.position = {50, 60};
        // The literal is split because f and e are hex digits and would otherwise be read as part
        // of the escape before them.
        options.title = "Pr\xC3\xBC"
                        "fen";
        options.visible = true;
        options.context = this;
        options.callback = Hear;
        EXPECT_EQ(CreateSystemWindow(options, window), 0);
        native = reinterpret_cast<platform::window*>(window);
    }
    ~Tool() { DisposeSystemWindow(window); }

    // What b points to depends on the event: one double for a parameter value or a DPI scale, two
    // shorts for a position.
    static int Hear(int event, void* context, void* a, void* b, void* c) {
        Told told{event, context, a, {}};
        if (event == eSystemWindowParamValue || event == eSystemWindowDPIChanged ||
            event == eSystemWindowSizeForDPI)
            told.values = {*static_cast<double*>(b)};
        if (event == eSystemWindowMoved)
            told.values = {double(static_cast<short*>(b)[0]), double(static_cast<short*>(b)[1])};
        // This event is a question: the answer, a size of 90 by 90, is written to the two shorts
        // behind c.
        if (event == eSystemWindowSizeForDPI) std::fill_n(static_cast<short*>(c), 2, short(90));
        all.push_back(told);
        return 0;
    }
    // Empties the whole list, including the events that don't match. To check two kinds of event,
    // look into all before calling this.
    static std::vector<Told> Take(int event) {
        std::vector<Told> found;
        for (const Told& told : std::exchange(all, {}))
            if (told.event == event) found.push_back(told);
        return found;
    }

    static inline std::vector<Told> all;
    TestWindow owner;
    KCPluginNativeView* window = nullptr;
    platform::window* native = nullptr;
};

bool IsTopMost(platform::window* window) {
    return platform::word(window, platform::field::extended) & platform::style::top_most;
}

} // namespace

TEST(SystemWindow, TellsWhatTheUserDoes) {
    Tool tool;
    EXPECT_EQ(platform::client(tool.native), (platform::rect{0, 0, 200, 100}));
    KCPoint2D<short> place;
    GetWindowPosition(tool.window, place);
    EXPECT_EQ(place, KCPoint2D<short>(50, 60));
    Tool::all.clear();
    SetWindowPosition(tool.window, {70, 90});
    EXPECT_EQ(platform::client(tool.native), (platform::rect{0, 0, 200, 100})) << "it moves whole";
    const auto moved = Tool::Take(eSystemWindowMoved);
    ASSERT_EQ(moved.size(), 1u);
    // The position set is that of the frame, while the one reported is that of the content: 70 + 3
    // and 90 + 26.
    EXPECT_THAT(moved[0].values, testing::ElementsAre(73, 116));

    platform::send(tool.native, msg::close);
    EXPECT_EQ(Tool::Take(eSystemWindowClose).size(), 1u);
    // Closing is only reported. The window stays until DisposeSystemWindow is called.
    EXPECT_TRUE(platform::is_window(tool.native));

    platform::set_screens({{{0, 0, 1920, 1080}, 144}});
    // The size is asked for before the change is told, with the scale 144 / 96 = 1.5. The content
    // then has the size Hear answered.
    EXPECT_EQ(Tool::all[0].event, eSystemWindowSizeForDPI);
    EXPECT_THAT(Tool::Take(eSystemWindowDPIChanged)[0].values, testing::ElementsAre(1.5));
    EXPECT_EQ(platform::client(tool.native), (platform::rect{0, 0, 90, 90}));
    platform::set_screens({{{0, 0, 1920, 1080}, 96}});

    platform::send(tool.native, msg::key_down, 'Q');
    // The key is not handed to the owner until the pending messages run.
    platform::run_pending();
    EXPECT_EQ(tool.owner.Last(msg::key_down).a, 'Q');
}

TEST(SystemWindow, MayIgnoreANewDPIOrCloseAtIt) {
    int last = 0;
    KCSystemWindowCreateOptions options;
    options.size = {200, 100};
    options.context = &last;
    options.callback = [](int event, void* context, void* window, void*, void*) {
        const int before = std::exchange(*static_cast<int*>(context), event);
        // Disposes of the window from inside its own callback, when a move directly follows a
        // change of DPI. The code that called has to notice that the window is gone.
        if (event == eSystemWindowMoved && before == eSystemWindowDPIChanged)
            DisposeSystemWindow(static_cast<KCPluginNativeView*>(window));
        return 0;
    };
    KCPluginNativeView* window = nullptr;
    ASSERT_EQ(CreateSystemWindow(options, window), 0);
    auto* const native = reinterpret_cast<platform::window*>(window);
    const platform::rect before = platform::bounds(native);
    platform::set_screens({{{0, 0, 1920, 1080}, 144}});
    EXPECT_EQ(platform::bounds(native).width(), before.width() * 3 / 2) << "nobody names another size";

    const platform::rect elsewhere = before.moved(300, 0);
    // Both halves of the number carry the DPI of 96, and the rectangle is the place proposed for
    // the window. It lies 300 further right, so the change brings a move and with it the disposal.
    platform::send(native, msg::dpi_changed, 96 | 96 << 16, reinterpret_cast<int64_t>(&elsewhere));
    EXPECT_FALSE(platform::is_window(native));
    EXPECT_EQ(last, eSystemWindowMoved) << "a closed window tells nothing";
    platform::set_screens({{{0, 0, 1920, 1080}, 96}});
}

TEST(SystemWindow, FollowsItsOwner) {
    Tool tool;
    EXPECT_TRUE(IsTopMost(tool.native));
    // While the owner is disabled, the tool must not lie above other windows. It gives up its top
    // place, goes to the end of the order and is disabled too.
    platform::enable(tool.owner, false);
    EXPECT_FALSE(IsTopMost(tool.native));
    EXPECT_FALSE(platform::is_enabled(tool.native));
    EXPECT_EQ(platform::top_windows().back(), tool.native);
    platform::enable(tool.owner, true);
    EXPECT_TRUE(IsTopMost(tool.native));
    EXPECT_TRUE(platform::is_enabled(tool.native));
    platform::show(tool.owner, false);
    EXPECT_FALSE(platform::is_visible(tool.native));
    platform::show(tool.owner, true);
    EXPECT_TRUE(platform::is_visible(tool.native));
    DisposeSystemWindow(tool.window);
    platform::show(tool.owner, false); // nobody follows any more
}

TEST(SystemWindow, HearsFromOtherThreads) {
    Tool tool;
    Tool::all.clear();
    int context = 0;
    std::thread([&] {
        SendMessageToMainThreadNotifyParamValue(tool.window, &context, 3, 0.25);
        // Calls with a null context are dropped, here and at the second touch. Four of the six
        // notifications are left.
        SendMessageToMainThreadNotifyParamValue(tool.window, nullptr, 3, 0.25);
        SendMessageToMainThreadTouch(tool.window, &context, 5);
        SendMessageToMainThreadRelease(tool.window, &context, -6);
        SendMessageToMainThreadAutomationInfoChange(tool.window, &context, true);
        SendMessageToMainThreadTouch(tool.window, nullptr, 7);
        // The callback is run directly and not reported to Hear. It counts in context, whose
        // address also serves as the context of the notifications.
        SendMessageToMainThreadCallMyCallback(
            tool.window, reinterpret_cast<void*>(+[](void* count) { ++*static_cast<int*>(count); }),
            &context);
        EXPECT_EQ(DisposeSystemWindow(tool.window), eGMWrongThread);
    }).join();
    platform::run_pending();
    EXPECT_EQ(context, 1);
    ASSERT_EQ(Tool::all.size(), 4u);
    EXPECT_EQ(Tool::all[0].event, eSystemWindowParamValue);
    EXPECT_EQ(Tool::all[0].a, reinterpret_cast<void*>(3));
    EXPECT_THAT(Tool::all[0].values, testing::ElementsAre(0.25));
    // The notifications arrive in the order they were sent. Their number travels in the pointer
    // itself, so it is cast back and not read from memory.
    const std::pair<int, int> others[] = {
        {eSystemWindowTouch, 5}, {eSystemWindowRelease, -6}, {eSystemWindowAutomationInfo, 1}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(Tool::all[i + 1].event, others[i].first);
        EXPECT_EQ(int(reinterpret_cast<int64_t>(Tool::all[i + 1].a)), others[i].second);
        EXPECT_EQ(Tool::all[i + 1].context, &context);
    }
    // What still waits goes with the window.
    SendMessageToMainThreadNotifyParamValue(tool.window, &context, 3, 0.25);
}

TEST(SystemWindow, TitlesAreCutAfterWholeCharacters) {
    Tool tool;
    char buffer[16] = "###############";
    // The limit counts bytes. The third would be the first half of the ü, so the title ends before
    // it.
    GetSystemWindowTitle(tool.window, buffer, 3);
    EXPECT_STREQ(buffer, "Pr");
    GetSystemWindowTitle(tool.window, buffer, 16);
    EXPECT_STREQ(buffer, "Pr\xC3\xBC"
                         "fen");
    UpdateSystemWindowTitle(tool.window, "0123456789");
    GetSystemWindowTitle(tool.window, buffer, 5);
    // A title that fills the limit gets no zero behind it: after the five digits the e and n of
    // the earlier title are still there. Callers have to leave room and end the text themselves.
    EXPECT_EQ(std::string(buffer, 7), "01234en");
}
