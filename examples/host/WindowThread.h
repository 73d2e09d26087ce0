#pragma once

#include <Platform/windows.h>

#include <functional>
#include <future>
#include <thread>

/// The thread of all windows of a wrapper, and of its instances.
class WindowThread {
public:
    WindowThread();
    ~WindowThread();
    WindowThread(const WindowThread&) = delete;
    WindowThread& operator=(const WindowThread&) = delete;

    /// Does it there, also while a menu or a dialog is open, and waits for it. Whoever calls this holds no
    /// lock that the instances' callbacks want. What `call` throws comes back.
    void Do(const std::function<void()>& call) const;

private:
    static int64_t HandleMessage(platform::window* window, uint32_t number, uint64_t a, int64_t b);
    static void Run(std::promise<platform::window*> window);

    platform::window* m_Window = nullptr; ///< nobody sees it: it takes the calls
    std::thread m_Thread;
};
