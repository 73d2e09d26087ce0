/*
 * Runs the toasts of one centre on a worker thread fed by a queue. ShowToast posts a job; on the
 * thread, Show lets the designer write XML, reads it back with pugixml into a platform::toast and
 * gives that to the bus. A click comes back from the bus as a string, is posted to the same queue
 * and ends in Activate, which finds the callback by its id in a table shared by all notifiers. A
 * toast that closes without a click is reported straight from the bus, past the queue.
 */
#include "PluginView/Toasts/ToastNotifier.h"

#include "Core/Logger.h"
#include "Platform/toasts.h"
#include "PluginView/Toasts/ToastRegistration.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <map>
#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186::Utils::Toasts {
namespace {

constexpr uint32_t kFail = 0x80004005;

/// Those of all centres. Ids are never used again.
struct KSCallbacks {
    std::mutex mutex;
    std::map<uint64_t, ToastCallback> ofId;
    uint64_t next = 0;

    uint64_t Store(ToastCallback callback) {
        const std::lock_guard guard(mutex);
        ofId[next] = std::move(callback);
        std::printf("toast stored with id %llu\n", static_cast<unsigned long long>(next));
        return next++;
    }
    /// Empty when there is none.
    ToastCallback Take(uint64_t id) {
        const std::lock_guard guard(mutex);
        // Taking removes the entry, so a stored callback answers one click at most. It is returned
        // rather than called here, so that it doesn't run under the mutex.
        const auto node = ofId.extract(id);
        return node ? std::move(node.mapped()) : nullptr;
    }
};
KSCallbacks& Callbacks() {
    static KSCallbacks callbacks;
    return callbacks;
}

/// What a plug-in's function throws ends here.
template <class... Arguments>
void Call(const std::function<void(Arguments...)>& function, Arguments... arguments) {
    try {
        if (function) function(arguments...);
    } catch (...) {
        KELVO_LOG(eLogError, "CToastNotifier", "a callback has failed");
    }
}
void Tell(const ToastCallback& callback, std::variant<EToastAction, EToastNoAction> answer) {
    Call(callback, answer);
}

/// A number at the beginning, or 0.
uint64_t ReadNumber(std::string_view text) {
    uint64_t number = 0;
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

/// Designers may widen UTF-8 byte by byte; such a text is put together again.
std::string ToScreen(const char* utf8) {
    // An é widened byte by byte arrives as U+00C3 U+00A9. The bytes C3 A9 are valid UTF-8 and
    // survive the round trip below, so é is shown. A real é gives the single byte E9, which
    // doesn't survive it, and the text is returned as it was.
    const std::wstring wide = pugi::as_wide(utf8);
    std::string bytes;
    for (const wchar_t c : wide) {
        if (c > 0xFF) return utf8;
        bytes += char(c);
    }
    const std::wstring read = pugi::as_wide(bytes);
    return pugi::as_utf8(read) == bytes ? bytes : utf8;
}

class KCToast : public KIToast {
public:
    KCToast(const std::shared_ptr<platform::toast_bus>& bus, uint32_t id) : m_Bus(bus), m_ID(id) {}
    void Hide() override {
        const auto bus = m_Bus.lock();
        if (bus && !bus->hide(m_ID)) throw KCComException(kFail);
    }

private:
    // Weak, so that a toast kept by its user doesn't keep the bus alive after the notifier.
    const std::weak_ptr<platform::toast_bus> m_Bus;
    const uint32_t m_ID;
};

} // namespace

CToastNotifier::CToastNotifier(const char* appName)
    : m_AppName(appName), m_Bus(std::make_shared<platform::toast_bus>()) {
    // Posted before the thread starts, so registration is the first job and comes before any
    // toast. The thread starts last, when the members it uses are ready.
    PostWork([this] {
        try {
            RegisterApplication(m_AppName);
        } catch (const KCComException& error) { // toasts are shown all the same
            KELVO_LOG(eLogError, "CToastNotifier", m_AppName << " isn't registered: " << error.what());
        }
    });
    m_Thread = std::thread([this] { Run(); });
}

CToastNotifier::~CToastNotifier() {
    Shutdown();
    // The thread finishes the queued work first, which still needs the bus. The bus goes next,
    // while this object is there for its clicks, and a click that comes now is refused by
    // PostWork. The callbacks nobody clicked are dropped last, without a call.
    m_Thread.join();
    m_Bus.reset(); // and its thread
    for (const uint64_t id : m_StoredCallbacks) Callbacks().Take(id);
}

void CToastNotifier::Shutdown() {
    const std::lock_guard guard(m_Mutex);
    m_QuitPosted = true;
    m_HasWork.notify_all();
}

bool CToastNotifier::PostWork(KTWork work) {
    const std::lock_guard guard(m_Mutex);
    if (m_QuitPosted) return false;
    m_Work.push_back(std::move(work));
    m_HasWork.notify_all();
    return true;
}

void CToastNotifier::Run() {
    std::unique_lock guard(m_Mutex);
    for (;;) {
        m_HasWork.wait(guard, [this] { return !m_Work.empty() || m_QuitPosted; });
        if (m_Work.empty()) return;
        const KTWork work = std::move(m_Work.front());
        m_Work.pop_front();
        // Unlocked while the work runs, because a callback or designer may post again and the
        // mutex isn't recursive.
        guard.unlock();
        Call(work);
        guard.lock();
    }
}

// ---- Toasts ----

std::future<std::shared_ptr<KIToast>> CToastNotifier::ShowToast(ToastCallback callback,
                                                                ToastDesigner designer) {
    // Shared because std::function needs captures that can be copied, and a promise can't be.
    // After Shutdown the job is dropped together with the promise: the future then throws
    // broken_promise, and the callback hears nothing.
    auto promise = std::make_shared<std::promise<std::shared_ptr<KIToast>>>();
    auto future = promise->get_future();
    PostWork(
        [this, promise = std::move(promise), callback = std::move(callback), designer = std::move(designer)] {
            try {
                promise->set_value(Show(callback, designer));
            } catch (...) {
                promise->set_exception(std::current_exception());
                Tell(callback, Failed);
            }
        });
    return future;
}

std::shared_ptr<KIToast> CToastNotifier::Show(const ToastCallback& callback, const ToastDesigner& designer) {
    const std::wstring xml = designer ? designer(callback,
                                                 [this](ToastCallback stored) {
                                                     const uint64_t id = Callbacks().Store(std::move(stored));
                                                     m_StoredCallbacks.insert(id);
                                                     return id;
                                                 })
                                      : std::wstring();
    pugi::xml_document document;
    if (xml.empty()) throw std::runtime_error("Failed to create toast XML");
    if (!document.load_string(pugi::as_utf8(xml).c_str())) throw KCComException(kFail);

    const pugi::xml_node toast = document.child("toast"), binding = toast.child("visual").child("binding");
    platform::toast shown;
    shown.app = m_AppName;
    shown.launch = toast.attribute("launch").value();
    for (const pugi::xml_node& text : binding.children("text")) {
        // The first text is the title and the others are joined by line breaks: A, B and C give
        // the title A and a text with B and C on two lines.
        std::string& target = text == binding.child("text") ? shown.title : shown.text;
        if (!target.empty()) target += '\n';
        target += ToScreen(text.text().get());
    }
    shown.image =
        ToScreen(binding.find_child_by_attribute("placement", "appLogoOverride").attribute("src").value());
    for (const pugi::xml_node& action : toast.child("actions").children("action"))
        shown.buttons.emplace_back(action.attribute("arguments").value(),
                                   ToScreen(action.attribute("content").value()));
    // The arguments are copied, since the job may run after this call has returned.
    shown.pressed = [this](const std::string& arguments) { PostWork([=, this] { Activate(arguments); }); };
    shown.closed = [callback](platform::toast_end end) {
        // Indexed by the value of platform::toast_end, so the order must match that enum.
        constexpr EToastNoAction answers[] = {TimedOut, UserCanceled, ApplicationHidden, Failed};
        Tell(callback, answers[int(end)]);
    };
    const uint32_t id = m_Bus->show(std::move(shown));
    if (!id) throw KCComException(kFail);
    return std::make_shared<KCToast>(m_Bus, id);
}

void CToastNotifier::Activate(const std::string& arguments) {
    const size_t semicolon = arguments.find(';');
    if (semicolon == arguments.npos || semicolon > std::max<size_t>(arguments.size(), 3) - 2) return;
    // "12;1" gives id 12 and index 1. The index is passed on as an EToastAction but is still the
    // button's place in the toast; the callback stored by MakeDesigner translates it. A second
    // click finds the id gone and calls nothing.
    const uint64_t id = ReadNumber(arguments);
    const auto index = int(uint32_t(ReadNumber(std::string_view(arguments).substr(semicolon + 1))));
    m_StoredCallbacks.erase(id);
    Tell(Callbacks().Take(id), EToastAction(index));
}

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
