// How work of other threads gets to the thread of a GUI's view.

#include "Algorithm/Algorithm.h"
#include "GUI/Frame/StandardGUIData.h"
#include "PluginView/PluginView.h"
#include "PluginView/Posting.h"

#include <chrono>
#include <map>
#include <mutex>
#include <optional>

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
    const KCGUIEntryPoint entry(*this);
    const KCAlgorithmLocker lock(GetAlg()); // work without a view ends first
    std::unique_lock guard(g_Waiting.lock);
    m_Data->view = view;
    if (view) m_Data->viewThread = kvThread::GetCurrentThreadRef();
    m_Data->viewWindow = window;
    std::vector<KSCall> waiting; // for the old window
    for (auto& [number, call] : g_Waiting.calls)
        if (call.gui == this) waiting.push_back(std::move(call));
    std::erase_if(g_Waiting.calls, [this](const auto& call) { return call.second.gui == this; });
    guard.unlock();
    for (KSCall& call : waiting) call.work();
    return 0;
}

bool CStandardGUI_X::IsOnGUIThread() const { return m_Data->viewThread == kvThread::GetCurrentThreadRef(); }
bool CStandardGUI_X::IsCurThreadMainThread() const {
    return !m_Data->alg || m_Data->alg->IsCurThreadMainThread();
}

std::future<void> CStandardGUI_X::PostToGUIThread(std::function<void()> work) {
    std::packaged_task<void()> task(std::move(work));
    std::future<void> end = task.get_future();
    std::unique_lock guard(g_Waiting.lock);
    std::optional<KCAlgorithmLocker> lock;
    if (!m_Data->viewWindow) { // none opens under the lock
        guard.unlock();
        lock.emplace(GetAlg());
        guard.lock();
    }
    void* const window = m_Data->viewWindow;
    if (!window || IsOnGUIThread()) {
        guard.unlock();
        const KCGUIEntryPoint entry(*this);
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
    const bool holdsLock = GetAlg() && GetAlg()->IsLockedByMe(); // that thread may wait for it
    std::future<void> end = PostToGUIThread(std::move(work));
    if (end.wait_for(std::chrono::seconds(holdsLock ? 0 : 1)) != std::future_status::ready) return false;
    end.get();
    return true;
}
void CStandardGUI_X::CallFunctionInMainThread(void* number) {
    std::unique_lock guard(g_Waiting.lock);
    auto call = g_Waiting.calls.extract(reinterpret_cast<uintptr_t>(number));
    if (!call) return;
    const KCGUIEntryPoint entry(*call.mapped().gui); // it can't have gone yet
    guard.unlock();
    call.mapped().work();
}
