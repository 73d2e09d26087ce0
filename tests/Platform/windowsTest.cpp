#include "Platform/windows.h"

#include "Platform/clock.h"
#include "Platform/input.h"
#include "Platform/threads.h"
#include "support/TestWindow.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <gmock/gmock.h>
#include <thread>

using namespace platform;
using testing::ElementsAre;

namespace {

std::vector<uint32_t> Numbers(const TestWindow& w, std::initializer_list<uint32_t> wanted) {
    std::vector<uint32_t> found;
    for (const auto& m : w.messages)
        if (std::ranges::find(wanted, m.number) != wanted.end()) found.push_back(m.number);
    return found;
}

/// Runs windows on a thread of their own until it goes.
class Pumping {
public:
    explicit Pumping(
        std::function<void()> begin, std::function<void()> end = [] {}) {
        m_Thread = std::thread([=, this] {
            begin();
            m_Id = this_thread();
            for (message m; next_message(m);) dispatch(m);
            end();
        });
        while (!m_Id) std::this_thread::yield();
    }
    ~Pumping() { Stop(); }
    void Stop() {
        if (!m_Thread.joinable()) return;
        post_thread(m_Id, msg::first_private);
        post_thread(m_Id, msg::quit);
        m_Thread.join();
    }
    uint32_t Id() const { return m_Id; }

private:
    std::atomic<uint32_t> m_Id = 0;
    std::thread m_Thread;
};

} // namespace

TEST(Windows, AreBornAndDieInOrder) {
    std::vector<std::string> log;
    auto note = [&](TestWindow& w, std::string name) {
        w.handle = [&log, name](const TestWindow::Message& m, int64_t&) {
            if (m.number == msg::destroy) log.push_back(name + " destroy");
            if (m.number == msg::non_client_destroy) log.push_back(name + " gone");
            return false;
        };
    };
    TestWindow outer, inner({10, 10, 50, 50}, outer, style::child | style::visible),
        owned({0, 0, 9, 9}, inner);
    note(outer, "outer");
    note(inner, "inner");
    note(owned, "owned");
    EXPECT_EQ(parent(inner), outer);
    EXPECT_EQ(parent(owned), nullptr);
    EXPECT_EQ(owner(owned), outer) << "only top-level windows own others";
    EXPECT_THAT(Numbers(inner, {msg::non_client_create, msg::create, msg::size, msg::show}),
                ElementsAre(msg::non_client_create, msg::create, msg::size, msg::show));

    post(inner, msg::first_private, 1);
    EXPECT_TRUE(destroy_window(outer));
    EXPECT_THAT(log, ElementsAre("owned destroy", "owned gone", "outer destroy", "inner destroy",
                                 "inner gone", "outer gone"));
    EXPECT_FALSE(is_window(inner));
    EXPECT_FALSE(post(inner, msg::first_private));
    EXPECT_EQ(last_error(), error_bad_window);
    message m;
    EXPECT_FALSE(peek_message(m, true, nullptr, msg::first_private)) << "what waited is gone with its window";
}

TEST(Windows, RefuseWhatCannotBe) {
    window_options options{.class_name = "No such class"};
    EXPECT_EQ(create_window(options), nullptr);
    EXPECT_TRUE(register_class({"Refuses", [](window*, uint32_t n, uint64_t, int64_t) -> int64_t {
                                    return n == msg::create ? -1 : 1;
                                }}));
    EXPECT_FALSE(register_class({"Refuses"}));
    options.class_name = "Refuses";
    EXPECT_EQ(create_window(options), nullptr);
    options.style = style::child;
    EXPECT_EQ(create_window(options), nullptr) << "a child needs a parent";
    EXPECT_TRUE(unregister_class("Refuses"));
    EXPECT_FALSE(class_exists("Refuses"));
    TestWindow w;
    EXPECT_FALSE(unregister_class("Kelvo Test Window")) << "a window of it lives";
}

TEST(Windows, PlaceAndFrame) {
    TestWindow top({100, 200, 500, 500}, nullptr, style::visible | style::caption | style::system_menu);
    EXPECT_EQ(with_frame({0, 0, 394, 271}, style::caption, 0), (rect{-3, -26, 397, 274}));
    EXPECT_EQ(client(top), (rect{0, 0, 394, 271}));
    TestWindow child({10, 20, 60, 50}, top, style::child | style::visible);
    EXPECT_EQ(bounds(child), (rect{113, 246, 163, 276}));
    point p{1, 2};
    EXPECT_TRUE(to_screen(child, p));
    EXPECT_EQ(p, (point{114, 248}));
    EXPECT_TRUE(to_client(child, p));
    EXPECT_EQ(p, (point{1, 2}));
    EXPECT_EQ(window_at({114, 248}), child);
    EXPECT_EQ(window_at({112, 246}), top);

    child.messages.clear();
    place(child, {0, 0, 70, 30}, place_no_move);
    EXPECT_EQ(placement(child), (rect{10, 20, 80, 50}));
    EXPECT_EQ(child.Count(msg::size), 1);
    EXPECT_EQ(child.Count(msg::move), 0);
    EXPECT_EQ(point_of(child.messages.back().b), (point{70, 30}));
    place(top, {-50, -60, 0, 0}, place_no_size);
    EXPECT_EQ(point_of(top.messages.back().b), (point{-47, -34}));
}

TEST(Windows, PileKeepsTopMostOnesAbove) {
    TestWindow a, b, c({0, 0, 10, 10}, nullptr, 0, style::top_most);
    auto pile = [&] {
        std::string order;
        for (window* w : top_windows()) order += w == a ? "a" : w == b ? "b" : w == c ? "c" : "";
        return order;
    };
    EXPECT_EQ(pile(), "cba");
    raise(a, order::top);
    EXPECT_EQ(pile(), "cab");
    raise(b, order::top_most);
    EXPECT_EQ(pile(), "bca");
    raise(b, order::not_top_most);
    EXPECT_EQ(pile(), "cba");
    raise(c, order::bottom);
    EXPECT_EQ(pile(), "bac");
    EXPECT_FALSE(word(c, field::extended) & style::top_most);
}

TEST(Windows, FocusFollowsActivation) {
    TestWindow a, b, view({0, 0, 50, 50}, a, style::child | style::visible);
    EXPECT_EQ(foreground(), b);
    set_focus(view);
    EXPECT_EQ(foreground(), a);
    EXPECT_EQ(focus(), view);
    view.messages.clear();
    set_foreground(nullptr);
    EXPECT_EQ(view.Count(msg::kill_focus), 1);
    EXPECT_EQ(a.messages.back().number, msg::activate_application);
    EXPECT_EQ(a.messages.back().a, 0u);
    set_foreground(a);
    EXPECT_EQ(focus(), view) << "it had the focus before";
    enable(a, false);
    EXPECT_EQ(focus(), nullptr);
    EXPECT_EQ(set_focus(view), nullptr);
    EXPECT_EQ(focus(), nullptr) << "nobody reaches a window below a disabled one";
    enable(a, true);
    set_focus(view);
    show(a, false);
    EXPECT_EQ(foreground(), b);
    EXPECT_EQ(focus(), b);
    show(a, true);
    EXPECT_EQ(focus(), view);
    {
        const TestWindow field({0, 0, 9, 9}, view, style::child | style::visible);
        set_focus(field);
        set_foreground(nullptr);
    }
    set_foreground(a);
    EXPECT_EQ(focus(), view) << "what had it has gone";
}

TEST(Windows, HooksSeeMessagesInTurn) {
    static std::vector<uint64_t> seen;
    seen.clear();
    auto call = [](window* w, uint32_t n, uint64_t a, int64_t b, uint64_t id, void*) -> int64_t {
        if (n == msg::first_private) seen.push_back(id);
        if (n == msg::first_private && id == a) return -1;
        return next_hook(w, n, a, b) + 1;
    };
    TestWindow w;
    w.handle = [](const TestWindow::Message& m, int64_t& result) {
        if (m.number != msg::first_private) return false;
        result = 10;
        return true;
    };
    add_hook(w, call, 1, nullptr);
    add_hook(w, call, 2, nullptr);
    EXPECT_EQ(send(w, msg::first_private), 12);
    EXPECT_EQ(send(w, msg::first_private, 1), 0);
    EXPECT_THAT(seen, ElementsAre(2, 1, 2, 1));
    EXPECT_TRUE(remove_hook(w, call, 2));
    EXPECT_FALSE(remove_hook(w, call, 2));
    EXPECT_EQ(send(w, msg::first_private), 11);
}

TEST(Messages, ComeInTheOrderOfTheirKinds) {
    TestWindow w;
    run_pending();
    w.messages.clear();
    set_timer(w, 7, 10);
    std::this_thread::sleep_for(std::chrono::milliseconds(12));
    invalidate(w);
    key('A', true);
    post(w, msg::first_private);
    run_pending();
    EXPECT_THAT(Numbers(w, {msg::first_private, msg::key_down, msg::character, msg::paint, msg::timer}),
                ElementsAre(msg::first_private, msg::key_down, msg::character, msg::paint, msg::timer));
    key('A', false);
    kill_timer(w, 7);

    post_quit(5);
    post(w, msg::first_private);
    message m;
    EXPECT_TRUE(next_message(m));
    while (next_message(m)) {
    }
    EXPECT_EQ(m.a, 5u);
}

TEST(Messages, KnowThatTheyComeInTheMiddleOfAnother) {
    TestWindow w;
    std::string order;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number != msg::first_private) return false;
        order += is_nested() ? "inner " : "outer ";
        if (m.a) post(w, msg::first_private), run_pending(); // as a menu does
        return false;
    };
    post(w, msg::first_private, 1);
    run_pending();
    EXPECT_EQ(order, "outer inner ");
}

TEST(Messages, TimersTickWhileTheThreadTakesMessages) {
    static int ticks;
    static int64_t time;
    ticks = 0;
    time = 1'000'000'000;
    set_clock([] { return time; });
    const uint64_t id = set_timer(nullptr, 0, 1, [](window*, uint32_t, uint64_t id, uint32_t) {
        if (++ticks == 3) kill_timer(nullptr, id);
    });
    run_pending();
    EXPECT_EQ(ticks, 0);
    for (int i = 0; i < 5; ++i) {
        time += 50'000'000; // five periods, one tick
        run_pending();
    }
    set_clock(nullptr);
    EXPECT_EQ(ticks, 3);
    EXPECT_FALSE(kill_timer(nullptr, id));
}

TEST(Messages, PaintOnceForAllThatWasInvalid) {
    TestWindow w({0, 0, 100, 100});
    run_pending();
    rect painted;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number == msg::paint) begin_paint(w, painted);
        return m.number == msg::paint;
    };
    w.messages.clear();
    const rect a{10, 10, 20, 20}, b{30, 5, 500, 15};
    invalidate(w, &a);
    invalidate(w, &b);
    run_pending();
    EXPECT_EQ(w.Count(msg::paint), 1);
    EXPECT_EQ(painted, (rect{10, 5, 100, 20}));
    EXPECT_FALSE(update_rect(w, painted));
    show(w, false);
    w.messages.clear();
    invalidate(w);
    run_pending();
    EXPECT_EQ(w.Count(msg::paint), 0);
    show(w, true);
    run_pending();
    EXPECT_EQ(w.Count(msg::paint), 1);
}

TEST(Messages, ReachOtherThreadsAndComeBack) {
    TestWindow here;
    std::unique_ptr<TestWindow> there;
    here.handle = [&](const TestWindow::Message& m, int64_t& result) {
        result = int64_t(m.a) + 1;
        return m.number == msg::first_private;
    };
    Pumping other(
        [&] {
            there = std::make_unique<TestWindow>();
            there->handle = [&](const TestWindow::Message& m, int64_t& result) {
                if (m.number != msg::first_private) return false;
                EXPECT_EQ(this_thread(), thread_of(*there));
                // The one that waits for us serves us.
                result = send(here, msg::first_private, m.a) * 2;
                return true;
            };
        },
        [&] { there.reset(); });
    for (uint64_t i = 0; i < 200; ++i) ASSERT_EQ(send(*there, msg::first_private, i), int64_t(i + 1) * 2);
    EXPECT_FALSE(destroy_window(*there));
    EXPECT_EQ(last_error(), error_denied);

    // A thread that takes no messages holds nobody for longer than asked.
    int64_t result = 0;
    std::atomic<bool> done = false;
    std::thread impatient([&] {
        EXPECT_FALSE(send_for(here, msg::first_private, 0, 0, 30, result));
        EXPECT_EQ(last_error(), error_timeout);
        done = true;
    });
    while (!done) std::this_thread::yield();
    impatient.join();
    here.messages.clear();
    run_pending();
    EXPECT_EQ(here.Count(msg::first_private), 0) << "what the caller gave up is not handled later";
}

TEST(Messages, WindowsOfAnEndedThreadAreGone) {
    window* left = nullptr;
    std::thread([&] {
        register_class({"Left behind"});
        left = create_window({.class_name = "Left behind"});
    }).join();
    EXPECT_EQ(send(left, msg::first_private), 0);
    std::thread([] { focus(); }).join(); // a new thread tidies up
    EXPECT_FALSE(is_window(left));
    EXPECT_TRUE(unregister_class("Left behind"));
}

TEST(Screens, TellWindowsAboutTheirDPI) {
    set_screens({{{0, 0, 1000, 1000}, 96}, {{1000, 0, 3000, 2000}, 144}});
    TestWindow w({100, 100, 500, 300});
    EXPECT_EQ(dpi(w), 96u);
    double told = 0;
    w.handle = [&](const TestWindow::Message& m, int64_t&) {
        if (m.number != msg::dpi_changed) return false;
        told = double(m.a >> 16) / 96;
        EXPECT_EQ(dpi(w), 144u);
        place(w, *reinterpret_cast<const rect*>(m.b));
        return true;
    };
    place(w, {1100, 100, 0, 0}, place_no_size);
    EXPECT_EQ(told, 1.5);
    EXPECT_EQ(bounds(w), (rect{1100, 100, 1700, 400}));
    screen s;
    EXPECT_TRUE(screen_of(w, s));
    EXPECT_EQ(s.dpi, 144u);
    place(w, {5000, 5000, 0, 0}, place_no_size);
    EXPECT_FALSE(screen_of(w, s));

    const dpi_mode before = set_thread_dpi_mode(dpi_mode::unaware);
    TestWindow old({1100, 0, 1200, 100});
    set_thread_dpi_mode(before);
    EXPECT_EQ(dpi(old), 96u);

    set_screens({{{0, 500, 1000, 1000}, 144}});
    const TestWindow above({0, 0, 100, 100});
    EXPECT_EQ(dpi(above), 144u) << "until it is placed";
    set_screens({{{0, 0, 1920, 1080}, 96}});
}
