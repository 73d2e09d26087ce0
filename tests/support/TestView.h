#pragma once

#include "PluginView/EventData.h"
#include "PluginView/PluginView.h"
#include "support/TestWindow.h"

#include <functional>
#include <gtest/gtest.h>
#include <vector>

/// A view in the window of a host. It remembers the events that its handler got, and lets a test handle them.
class TestView {
public:
    using Event = PluginViewManager::KCEventData;

    struct Seen {
        PluginViewManager::KEEventTypes type;
        Event event; ///< empty for the events that have a record of their own
    };

    explicit TestView(bool inHost = true, KCSize2D<short> size = {200, 100}) {
        PluginViewManager::KCPluginViewCreateOptions options;
        options.parent = inHost ? host.window : nullptr;
        options.position = {10, 20};
        options.size = size;
        options.eventHandler = Handle;
        options.userData = this;
        EXPECT_EQ(PluginViewManager::CreatePluginView(options, view), 0);
        void* native = nullptr;
        PluginViewManager::GetNativeView(view, native);
        window = static_cast<platform::window*>(native);
    }
    ~TestView() { Close(); }
    TestView(const TestView&) = delete;
    TestView& operator=(const TestView&) = delete;

    void Close() { PluginViewManager::DisposePluginView(std::exchange(view, nullptr)); }

    int Count(PluginViewManager::KEEventTypes type) const {
        return int(std::ranges::count(events, type, &Seen::type));
    }

    TestWindow host;
    KSPluginView* view = nullptr;
    platform::window* window = nullptr;
    std::vector<Seen> events;
    /// The address is that of the event's own record, where it has one.
    std::function<bool(PluginViewManager::KEEventTypes, Event*)> handle;

private:
    static bool Handle(void*, PluginViewManager::KEEventTypes type, Event* event, void* self) {
        auto& test = *static_cast<TestView*>(self);
        using namespace PluginViewManager;
        test.events.push_back({type, type == eTouch || type == eWindowDPIChange ? Event() : *event});
        return test.handle && test.handle(type, event);
    }
};
