/*
 * Each timer gets a window of its own and a heap `KSTimer`, whose address is at once the caller's
 * id, the platform timer's id and the word stored in the window. `Tick` finds the callback through
 * that word, and `StopTimer` clears it before taking the rest down. `KCTimer` puts an object's
 * virtual function behind the same two calls.
 */
#include "Core/Timer.h"

#include "Core/Errors.h"
#include "Platform/windows.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <string>

namespace kvKelvoV13_1_0_186::Utils {

namespace {

struct KSTimer {
    void (*Callback)(int64_t);
    int64_t Argument;
    platform::window* Window = nullptr;
};

std::atomic<unsigned> g_ClassNumber = 0;

platform::window* CreateTimerWindow() {
    // Timers share the number and so the window class. Only a failed window leads to the next
    // name, and the exchange advances the number once even when several threads failed on it. From
    // 100 on no timer starts.
    for (unsigned n; (n = g_ClassNumber) < 100; g_ClassNumber.compare_exchange_strong(n, n + 1)) {
        const std::string name = "KelvoWindowClassForSetTimer_" + std::to_string(n);
        if (!platform::class_exists(name.c_str())) platform::register_class({name.c_str()});
        platform::window_options options;
        options.class_name = name.c_str();
        options.title = "KelvoSetTimerWindow";
        if (platform::window* window = platform::create_window(options)) return window;
    }
    return nullptr;
}

void Tick(platform::window* window, uint32_t, uint64_t, uint32_t) {
    const auto* timer = reinterpret_cast<const KSTimer*>(platform::word(window, platform::field::extra));
    if (!timer) return;
    const KSTimer now = *timer; // the callback may stop the timer
    now.Callback(now.Argument);
}

} // namespace

int StartTimer(double seconds, void (*callback)(int64_t), int64_t argument, int64_t& timerId) {
    platform::window* window = callback ? CreateTimerWindow() : nullptr;
    if (!window) return eSomeThingNotInitailzed;
    auto* timer = new KSTimer{callback, argument, window};
    timerId = reinterpret_cast<int64_t>(timer);
    platform::set_word(window, platform::field::extra, static_cast<uint64_t>(timerId));
    // 0.25 s becomes 250 ms; a negative time becomes 0, and the upper bound keeps the cast in
    // range.
    const double milliseconds = std::clamp(seconds * 1000, 0.0, double(INT32_MAX));
    platform::set_timer(window, static_cast<uint64_t>(timerId), static_cast<unsigned>(milliseconds), Tick);
    return eNoErr;
}

int StopTimer(int64_t& timerId) {
    if (timerId == 0) return eNoErr;
    const std::unique_ptr<KSTimer> timer(reinterpret_cast<KSTimer*>(timerId));
    timerId = 0;
    platform::set_word(timer->Window, platform::field::extra, 0);
    // Read while the window still exists, since the class can only go after its window.
    const std::string name = platform::class_name(timer->Window);
    platform::kill_timer(timer->Window, reinterpret_cast<uint64_t>(timer.get()));
    platform::destroy_window(timer->Window);
    platform::unregister_class(name.c_str()); // stays while other timers use it
    return eNoErr;
}

KCTimer::~KCTimer() { Stop(); }

int KCTimer::Start() {
    if (m_TimerId != 0) return eNoErr;
    // Without captures the lambda converts to a plain function pointer, so the object's address
    // travels as the argument.
    const auto tick = [](int64_t timer) { reinterpret_cast<KCTimer*>(timer)->YourCallbackFunc(); };
    return StartTimer(m_Interval, tick, reinterpret_cast<int64_t>(this), m_TimerId);
}

int KCTimer::Stop() { return StopTimer(m_TimerId); }

} // namespace kvKelvoV13_1_0_186::Utils
