#pragma once

#include "PluginView/Toasts/Toasts.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <thread>

namespace platform {
class toast_bus;
}

namespace kvKelvoV13_1_0_186::Utils::Toasts {

/// Designs and shows the toasts of one centre, one after the other, on a thread of its own, which also brings
/// clicks to their callbacks.
class CToastNotifier {
public:
    explicit CToastNotifier(const char* appName);
    ~CToastNotifier();
    CToastNotifier(const CToastNotifier&) = delete;
    CToastNotifier& operator=(const CToastNotifier&) = delete;

    std::future<std::shared_ptr<KIToast>> ShowToast(ToastCallback callback, ToastDesigner designer);
    void Shutdown();

private:
    using KTWork = std::function<void()>;

    /// False after the end: the work is dropped.
    bool PostWork(KTWork work);
    void Run();
    std::shared_ptr<KIToast> Show(const ToastCallback& callback, const ToastDesigner& designer);
    /// A click: "id;index".
    void Activate(const std::string& arguments);

    std::mutex m_Mutex;
    std::condition_variable m_HasWork;
    std::deque<KTWork> m_Work;
    bool m_QuitPosted = false;
    std::set<uint64_t> m_StoredCallbacks; ///< used on the thread, and after its end
    const std::string m_AppName;
    std::shared_ptr<platform::toast_bus> m_Bus;
    std::thread m_Thread;
};

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
