#include "PluginView/Dispatcher.h"

#include "Platform/input.h"
#include "Platform/user.h"
#include "PluginView/Cursor.h"
#include "PluginView/Posting.h"
#include "support/TestView.h"

#include <gmock/gmock.h>

using namespace PluginViewManager;
using platform::button, platform::mouse_kind;
using testing::ElementsAre;
using Point = KCPoint2D<short>;
namespace msg = platform::msg;
namespace keys = platform::keys;

namespace {

std::vector<KEEventTypes> Types(const TestView& view) {
    std::vector<KEEventTypes> types;
    for (const auto& seen : view.events) types.push_back(seen.type);
    return types;
}

} // namespace

TEST(Dispatcher, SecondButtonTakesNoPartInADrag) {
    TestView view;
    platform::mouse(view.window, mouse_kind::down, {10, 20}, button::left);
    platform::mouse(view.window, mouse_kind::move, {30, 25});
    platform::mouse(view.window, mouse_kind::down, {30, 25}, button::right);
    platform::mouse(view.window, mouse_kind::up, {30, 25}, button::left);
    platform::run_pending();
    std::erase_if(view.events, [](const auto& seen) { return seen.type == eUpdate; });
    ASSERT_THAT(Types(view), ElementsAre(eMouseDown, eMouseMove, eMouseUp));
    const KCEventData& move = view.events[1].event;
    EXPECT_EQ(move.GetMouseLocation(), Point(30, 25));
    EXPECT_EQ(move.GetMouseDownLocation(), Point(10, 20));
    EXPECT_EQ(move.GetMouseClickCount(), eClickSingle);
    EXPECT_TRUE(move.GetMouseButtonPressed()[eMouseButtonLeft]);
    platform::mouse(view.window, mouse_kind::up, {30, 25}, button::right);
    platform::mouse(view.window, mouse_kind::move, {0, 0});
    platform::run_pending();
    EXPECT_FALSE(view.events.back().event.GetMouseButtonPressed()[eMouseButtonLeft]);
}

TEST(Dispatcher, MenusAtAPressAreFollowedByTheRelease) {
    TestView view;
    view.handle = [](KEEventTypes type, KCEventData* event) {
        if (type == eMouseDown) event->SetModalWindowOnMouseDownFlag(event->GetMouseLocation().x == 1);
        return true;
    };
    for (const uint32_t press : {msg::left_down, msg::right_double}) {
        view.events.clear();
        platform::send(view.window, press, 0, platform::pack({1, 2}));
        ASSERT_THAT(Types(view), ElementsAre(eMouseDown, eMouseUp));
        EXPECT_EQ(view.events[1].event.GetMouseLocation(), Point(1, 2));
    }
    view.events.clear();
    platform::send(view.window, msg::left_down, 0, platform::pack({3, 2}));
    EXPECT_THAT(Types(view), ElementsAre(eMouseDown));
}

TEST(Dispatcher, HandlersMayCloseTheirWindow) {
    for (const auto [number, a, b] : std::initializer_list<TestWindow::Message>{
             {msg::left_down, 0, 0},
             {msg::left_double, 0, 0},
             {msg::left_up, 0, 0},
             {msg::wheel, 120 << 16, 0},
             {msg::key_down, 'A', 0},
             {msg::paint, 0, 0},
             {msg::close, 0, 0},
             {msg::kill_focus, 0, 0},
             {eMessageFileDragOver, reinterpret_cast<uint64_t>("/a.xps"), 0},
             {eMessageFileDrop, reinterpret_cast<uint64_t>("/a.xps"), 0},
             {eMessageLongPress, 0, 1},
         }) {
        TestView view;
        view.handle = [&](KEEventTypes type, KCEventData* event) {
            if (type < eTouch) event->SetModalWindowOnMouseDownFlag(true);
            view.Close();
            return true;
        };
        EXPECT_EQ(platform::send(view.window, number, a, b), 0);
        EXPECT_EQ(view.events.size(), 1u) << number;
        EXPECT_FALSE(platform::is_window(view.window));
    }
}

TEST(Dispatcher, DialogsEndADragOnce) {
    TestView view;
    int boxes = 0;
    view.handle = [&](KEEventTypes type, KCEventData*) {
        if (type == eMouseDown) PVMSetCapture(view.view);
        if (type == eMouseUp && ++boxes < 5) platform::message_box(view.host, "Sure?", "", false);
        return true;
    };
    platform::mouse(view.window, mouse_kind::down, {10, 20}, button::left);
    platform::mouse(view.window, mouse_kind::up, {10, 20}, button::left);
    platform::run_pending();
    EXPECT_EQ(boxes, 1) << "the box at the release brings no second one";

    platform::mouse(view.window, mouse_kind::down, {10, 20}, button::left);
    platform::run_pending();
    view.events.clear();
    platform::message_box(view.host, "From a timer", "", false);
    ASSERT_EQ(view.Count(eMouseUp), 1);
    EXPECT_EQ(view.events[0].event.GetMouseLocation(), Point(32767, 32767));
    EXPECT_EQ(platform::send(view.window, msg::cancel_mode), 0);
    EXPECT_EQ(view.Count(eMouseUp), 1) << "nothing is pressed any more";
    EXPECT_EQ(platform::capture(), nullptr);
    platform::mouse(view.window, mouse_kind::up, {10, 20}, button::left);
    platform::run_pending();
}

TEST(Dispatcher, ADialogAmidADragHasTheCursor) {
    TestView view;
    view.handle = [&](KEEventTypes type, KCEventData*) {
        if (type == eMouseDown && PVMSetCapture(view.view) == 0) Utils::HideCursor();
        if (type != eMouseMove) return true;
        platform::message_box(view.host, "The host has heard of the change", "", false);
        EXPECT_FALSE(Utils::IsCursorHidden());
        EXPECT_EQ(view.Count(eMouseUp), 0) << "the handler runs still";
        return true;
    };
    platform::mouse(view.window, mouse_kind::down, {10, 20}, button::left);
    platform::mouse(view.window, mouse_kind::move, {10, 10});
    platform::run_pending();
    EXPECT_EQ(view.Count(eMouseUp), 1);
}

TEST(Dispatcher, WheelTurnsInStepsOrPages) {
    TestView view;
    const auto turn = [&](int word) -> const KCEventData& {
        platform::send(view.window, msg::wheel, uint64_t(uint16_t(word)) << 16, platform::pack({60, 70}));
        return view.events.back().event;
    };
    EXPECT_EQ(turn(-240).GetMouseWheelDelta(), -2);
    EXPECT_EQ(turn(-240).GetMouseWheelAxis(), eMouseWheelVertical);
    EXPECT_EQ(turn(119).GetMouseWheelDelta(), 0);
    platform::point at{60, 70};
    platform::to_client(view.window, at);
    EXPECT_EQ(turn(120).GetMouseLocation(), Point(short(at.x), short(at.y)));

    const unsigned lines = platform::wheel_lines();
    platform::set_wheel_lines(platform::wheel_page);
    platform::key(keys::shift, true);
    platform::run_pending();
    EXPECT_EQ(turn(-240).GetMouseWheelDelta(), -20);
    EXPECT_EQ(turn(-240).GetMouseWheelAxis(), eMouseWheelHorizontal);
    platform::set_wheel_lines(lines);
    platform::key(keys::shift, false);
    platform::run_pending();
}

TEST(Dispatcher, HandlersReplyToMessages) {
    TestView view;
    double scale = 0;
    view.handle = [&](KEEventTypes type, KCEventData* event) {
        if (type == eWindowDPIChange) scale = *reinterpret_cast<double*>(event);
        if (type == eDeviceChange) {
            event->GetSystemMsg()->SetResult(7);
            platform::send(view.window, msg::mouse_move); // has a reply of its own
        }
        if (type == eFileDragOver && event->GetDraggedFile() == std::string("/a.xps"))
            event->AcceptDraggedFile();
        return type == eDeviceChange;
    };
    EXPECT_EQ(platform::send(view.window, msg::devices), 7);
    platform::send(view.window, msg::dpi_changed, 144 | 144 << 16);
    EXPECT_EQ(scale, 1.5);

    const auto accepts = [&](const std::string& path) {
        const int64_t answer =
            platform::send(view.window, eMessageFileDragOver, reinterpret_cast<uint64_t>(path.c_str()));
        void* reply = reinterpret_cast<void*>(answer);
        const bool accepted = reply && static_cast<char*>(reply)[1023];
        Utils::DisposeKTPtr(reply);
        return accepted;
    };
    EXPECT_TRUE(accepts("/a.xps"));
    platform::send(view.window, msg::devices);
    EXPECT_STREQ(view.events.back().event.GetDraggedFile(), "") << "it has been given back by now";
    EXPECT_FALSE(accepts("/b.xps"));
    view.events.clear();
    EXPECT_FALSE(accepts(std::string(1023, 'a'))) << "a cut path is another file";
    EXPECT_TRUE(view.events.empty());
}

TEST(Dispatcher, AFileIsDroppedOnce) {
    TestView view;
    platform::send(view.window, eMessageFileDrop, reinterpret_cast<uint64_t>("/a.xps"));
    EXPECT_STREQ(view.events.back().event.GetDraggedFile(), "/a.xps");
    platform::send(view.window, msg::left_up);
    EXPECT_STREQ(view.events.back().event.GetDraggedFile(), "") << "the next click brings none";
}

TEST(Dispatcher, CommandsComeFromMenusOnly) {
    TestView view;
    platform::send(view.window, msg::command, 1 << 16 | 5);
    EXPECT_TRUE(view.events.empty());
    platform::send(view.window, msg::command, 5);
    ASSERT_EQ(view.Count(eCommand), 1);
    EXPECT_EQ(view.events[0].event.GetCommand(), 5);
}

TEST(Dispatcher, RepeatedAltKeysAreSwallowed) {
    TestView view;
    platform::set_focus(view.window);
    view.events.clear();
    for (int i = 0; i < 3; ++i) platform::key(keys::alt, true);
    platform::key('A', true);
    platform::run_pending();
    EXPECT_EQ(view.Count(eKeyDown), 2);
    platform::key('A', false);
    platform::key(keys::alt, false);
    platform::run_pending();
    EXPECT_EQ(view.Count(eKeyUp), 2);
    platform::key(keys::alt, true);
    platform::run_pending();
    platform::key(keys::alt, false);
    platform::set_foreground(nullptr); // by Alt+Tab
    platform::run_pending();
    platform::set_foreground(view.window);
    EXPECT_EQ(platform::set_key_hook(nullptr), nullptr) << "the hook has gone with the key";
}

TEST(Dispatcher, ServesWindowsOfTheHost) {
    platform::register_class({"Dispatched", KCDispatcherWIN::WindowEventHandler, true});
    struct Window : KSDispatchedWindow {
        int closed = 0;
        bool keeps = true;
    } host;
    host.dispatcher = std::make_unique<KCDispatcherWIN>();
    const auto handle = [](void* owner, KEEventTypes type, KCEventData* event, void*) {
        auto& self = *static_cast<Window*>(owner);
        if (type == ePerformResizing) {
            KURect<short> rect = event->GetUpdateRect();
            rect.SetWidthHeight(short(rect.Width() & ~63), rect.Height());
            event->SetUpdateRect(rect);
        }
        self.closed += type == eWindowClose;
        return self.keeps;
    };
    host.dispatcher->InstallEventHandler(nullptr, nullptr, handle);
    platform::window_options options{.class_name = "Dispatched", .style = platform::style::caption};
    options.bounds = {100, 100, 300, 300};
    options.parameter = static_cast<KSDispatchedWindow*>(&host);
    platform::window* const window = platform::create_window(options);

    platform::rect dragged{90, 100, 300, 300};
    platform::send(window, msg::sizing, 0, reinterpret_cast<int64_t>(&dragged));
    EXPECT_EQ(dragged, platform::with_frame({0, 0, 192, 200}, options.style, 0).moved(103, 126));

    platform::send(window, msg::close);
    host.keeps = false;
    platform::message m;
    EXPECT_FALSE(platform::peek_message(m, true, window, msg::quit, msg::quit));
    platform::send(window, msg::close);
    EXPECT_EQ(host.closed, 2);
    EXPECT_TRUE(platform::is_window(window));
    while (platform::next_message(m)) {
    }
    platform::destroy_window(window);
    platform::unregister_class("Dispatched");
}
