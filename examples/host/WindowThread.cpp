/*
 * Keeps a window on a thread of its own, so that other threads can have work done there. The
 * constructor waits until the window exists, Do sends it a task's address, and the destructor
 * closes it and joins the thread.
 */
#include "WindowThread.h"

namespace msg = platform::msg;

WindowThread::WindowThread() {
    std::promise<platform::window*> window;
    std::future<platform::window*> made = window.get_future();
    m_Thread = std::thread(Run, std::move(window));
    m_Window = made.get();
}

WindowThread::~WindowThread() {
    platform::post(m_Window, msg::close);
    m_Thread.join();
}

void WindowThread::Do(const std::function<void()>& call) const {
    std::packaged_task<void()> task(call);
    // Returns after the task has run, which is why a task on this stack will do; a posted message
    // could outlive it.
    platform::send(m_Window, msg::first_private, reinterpret_cast<uint64_t>(&task));
    task.get_future().get();
}

void WindowThread::Run(std::promise<platform::window*> made) {
    platform::register_class({"Host Window"}); // as XWindow does
    platform::window* const window = platform::create_window({.class_name = "Host Window"});
    // Set before the window is handed out, so the first call already finds this handler.
    platform::set_word(window, platform::field::procedure, reinterpret_cast<uint64_t>(HandleMessage));
    made.set_value(window);
    while (platform::is_window(window)) platform::run_pending(10);
}

int64_t WindowThread::HandleMessage(platform::window* window, uint32_t number, uint64_t a, int64_t b) {
    if (number == msg::destroy) platform::post_quit(0); // ends a menu or a text box that is still open
    if (number != msg::first_private) return platform::default_processing(window, number, a, b);
    (*reinterpret_cast<std::packaged_task<void()>*>(a))();
    return 0;
}
