/*
 * Opens a platform window whose messages end up in a list that a test can search. The static
 * Handle gets each message, finds the TestWindow through the window's user data, records the
 * message and offers it to the test's `handle`. What that doesn't take goes on to the default
 * processing.
 */
#pragma once

#include "Platform/windows.h"

#include <functional>
#include <vector>

/// A window that remembers the messages it got, and lets a test handle them.
class TestWindow {
public:
    struct Message {
        uint32_t number;
        uint64_t a;
        int64_t b;
    };

    explicit TestWindow(platform::rect bounds = {0, 0, 400, 300}, platform::window* parent = nullptr,
                        uint32_t style = platform::style::visible, uint32_t extended = 0) {
        platform::register_class({"Kelvo Test Window", Handle, true});
        platform::window_options options{.class_name = "Kelvo Test Window", .title = "Test", .style = style};
        options.extended = extended;
        options.bounds = bounds;
        options.parent = parent;
        // Handle reads this pointer from the creation message, since `window` isn't set until
        // create_window returns.
        options.parameter = this;
        window = platform::create_window(options);
    }
    ~TestWindow() {
        // Destroying the window can send more messages. They are still recorded, but no longer
        // reach a function whose captured variables may be gone.
        handle = nullptr;
        platform::destroy_window(window);
    }
    // The window's user data holds the address of this object, so a copy would get no messages and
    // would destroy the same window again.
    TestWindow(const TestWindow&) = delete;
    TestWindow& operator=(const TestWindow&) = delete;
    operator platform::window*() const { return window; }

    /// How often the message came since the last `messages.clear()`.
    int Count(uint32_t number) const {
        int count = 0;
        for (const Message& m : messages) count += m.number == number;
        return count;
    }

    /// The last one of this number; all zeros: none.
    Message Last(uint32_t number) const {
        Message last{};
        for (const Message& m : messages)
            if (m.number == number) last = m;
        return last;
    }

    platform::window* window = nullptr;
    std::vector<Message> messages;
    /// Returns true when it has handled the message.
    std::function<bool(const Message&, int64_t& result)> handle;

private:
    static int64_t Handle(platform::window* w, uint32_t number, uint64_t a, int64_t b) {
        // This must come before the lookup below: until the word is stored, there is no object to
        // find.
        if (number == platform::msg::non_client_create) {
            auto* options = reinterpret_cast<const platform::window_options*>(b);
            platform::set_word(w, platform::field::user_data, reinterpret_cast<uint64_t>(options->parameter));
        }
        auto* self = reinterpret_cast<TestWindow*>(platform::word(w, platform::field::user_data));
        self->messages.push_back({number, a, b});
        int64_t result = 0;
        // A handler that returns true without setting the result answers 0.
        if (self->handle && self->handle({number, a, b}, result)) return result;
        return platform::default_processing(w, number, a, b);
    }
};
