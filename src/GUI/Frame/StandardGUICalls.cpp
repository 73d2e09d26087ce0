// How work of other threads gets to the thread of a GUI's view.

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUIData.h"
#include "PluginView/PluginView.h"
#include "PluginView/Posting.h"

#include <chrono>
#include <map>
#include <mutex>

namespace {

struct KSCall {
    CStandardGUI_X* gui;
    std::packaged_task<void()> work;
};

/// A message carries the number of its call: the GUI may close before it arrives.
struct {
    std::mutex lock;
    std::map<uintptr_t, KSCall> calls;
    uintptr_t lastNumber = 0;
} g_Waiting;

} // namespace

int CStandardGUI_X::SetPluginView(KSPluginView* const& view) {
    void* window = nullptr;
    if (view) PluginViewManager::GetNativeView(view, window);
    const std::lock_guard guard(g_Waiting.lock);
    m_Data->view = view;
    m_Data->viewThread = view ? kvThread::GetCurrentThreadRef() : kvThread::KCThreadRef();
    m_Data->viewWindow = window;
    // Whoever waits for one of these goes on.
    std::erase_if(g_Waiting.calls, [this](const auto& call) { return call.second.gui == this; });
    return 0;
}

bool CStandardGUI_X::IsOnGUIThread() const {
    const uint64_t thread = m_Data->viewThread;
    return thread == 0 ? IsCurThreadMainThread() : thread == kvThread::GetCurrentThreadRef();
}
bool CStandardGUI_X::IsCurThreadMainThread() const {
    return !m_Data->alg || m_Data->alg->IsCurThreadMainThread();
}

std::future<void> CStandardGUI_X::PostToGUIThread(std::function<void()> work) {
    std::packaged_task<void()> task(std::move(work));
    std::future<void> end = task.get_future();
    std::unique_lock guard(g_Waiting.lock);
    void* window = m_Data->viewWindow;
    if (!window || IsOnGUIThread()) {
        guard.unlock();
        task();
        return end;
    }
    const uintptr_t number = ++g_Waiting.lastNumber;
    g_Waiting.calls.emplace(number, KSCall{this, std::move(task)});
    guard.unlock();
    PluginViewManager::SendMessageToMainThreadCallMyCallback(
        static_cast<KCPluginNativeView*>(window), reinterpret_cast<void*>(&CallFunctionInMainThread),
        reinterpret_cast<void*>(number));
    return end;
}
bool CStandardGUI_X::RunOnGUIThread(std::function<void()> work) {
    std::future<void> end = PostToGUIThread(std::move(work));
    if (end.wait_for(std::chrono::seconds(1)) != std::future_status::ready) return false;
    try {
        end.get();
    } catch (const std::future_error&) { // the window has closed
        return false;
    }
    return true;
}
void CStandardGUI_X::CallFunctionInMainThread(void* number) {
    std::unique_lock guard(g_Waiting.lock);
    auto call = g_Waiting.calls.extract(reinterpret_cast<uintptr_t>(number));
    guard.unlock();
    if (!call) return;
    const KCGUIEntryPoint entry(*call.mapped().gui);
    call.mapped().work();
}
