#pragma once
// How what happens in a page gets to the thread of its window.

#include "Platform/web_view.h"

#include <cstdint>
#include <functional>

namespace platform::inner {

/// Brings events to a page's window as messages, one by one, until it is destroyed.
class page_queue {
public:
    page_queue(window* host, page_events&);
    page_queue(const page_queue&) = delete;
    page_queue& operator=(const page_queue&) = delete;
    ~page_queue();

    /// On any thread. When the event runs, the page may have closed by an earlier one: then it doesn't run.
    void add(std::function<void(page_events&)>);

private:
    static int64_t deliver(window*, uint32_t number, uint64_t a, int64_t b, uint64_t, void*);

    window* const m_host;
    uint64_t m_number; // by which messages name it
};

} // namespace platform::inner
