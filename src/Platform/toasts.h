#pragma once
// Notifications of the desktop: short messages with buttons, over the session's message bus.

#include "Export.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace platform {

enum class toast_end { timed_out, dismissed, hidden, failed };

struct toast {
    std::string app, title, text;                             // UTF-8
    std::string image;                                        // a file; empty: none
    std::string launch;                                       // what a click on the toast itself says
    std::vector<std::pair<std::string, std::string>> buttons; // arguments, label
    /// One of them is called, once, on the bus thread; perhaps before show() has returned.
    std::function<void(const std::string& arguments)> pressed;
    std::function<void(toast_end)> closed;
};

/// Connection and thread come with the first toast, and go with this object: it must not be destroyed by one
/// of its own callbacks. Any thread may call.
class KELVO_API toast_bus {
public:
    toast_bus();
    ~toast_bus();
    toast_bus(const toast_bus&) = delete;
    toast_bus& operator=(const toast_bus&) = delete;

    uint32_t show(toast); // 0: failed, and nobody is called
    bool hide(uint32_t);

private:
    struct state;
    const std::unique_ptr<state> inner;
};

} // namespace platform
