#include "Platform/inner/page_queue.h"

#include "Platform/windows.h"

#include <deque>
#include <map>
#include <mutex>

namespace platform::inner {

namespace {

struct waiting {
    page_events* events;
    std::deque<std::function<void(page_events&)>> due;
};
struct {
    std::mutex lock;
    std::map<uint64_t, waiting> open;
    uint64_t last = 0;
} queues;

uint32_t page_message() {
    static const uint32_t number = named_message("platform page event");
    return number;
}

} // namespace

page_queue::page_queue(window* host, page_events& events) : m_host(host) {
    const std::lock_guard guard(queues.lock);
    m_number = ++queues.last;
    queues.open[m_number] = {&events, {}};
    add_hook(host, deliver, m_number, nullptr);
}

page_queue::~page_queue() {
    remove_hook(m_host, deliver, m_number);
    const std::lock_guard guard(queues.lock);
    queues.open.erase(m_number);
}

void page_queue::add(std::function<void(page_events&)> event) {
    {
        const std::lock_guard guard(queues.lock);
        queues.open.at(m_number).due.push_back(std::move(event));
    }
    post(m_host, page_message(), m_number);
}

int64_t page_queue::deliver(window* host, uint32_t number, uint64_t a, int64_t b, uint64_t id, void*) {
    if (number != page_message() || a != id) return next_hook(host, number, a, b);
    std::unique_lock guard(queues.lock);
    const auto queue = queues.open.find(a);
    if (queue == queues.open.end() || queue->second.due.empty()) return 0;
    page_events& events = *queue->second.events;
    const auto event = std::move(queue->second.due.front());
    queue->second.due.pop_front();
    guard.unlock();
    event(events); // the page may be gone now
    return 0;
}

} // namespace platform::inner
