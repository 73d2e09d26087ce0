#pragma once

// Notifications of the desktop, with a picture and buttons:
//
//     const auto centre = Utils::Toasts::KCToastCenter::Create("Chorus");
//     centre->ShowToast([](auto answer) { ... },
//                       centre->MakeToastDesigner("Update", "Install it now?", {Yes, No}, ""));
//
// Callbacks run on threads of the centre, which they must not destroy. An empty one isn't called.

#include "Export.h"

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

namespace kvKelvoV13_1_0_186::Utils::Toasts {

enum EToastAction : int {
    Yes,
    No,
    OK,
    Done,
    Cancel,
    Next,
    Continue,
    Skip,
    Update,
    Neither, ///< a click on the toast itself
};
/// How it went without a click.
enum EToastNoAction : int { TimedOut = 10, UserCanceled, ApplicationHidden, Failed };

using ToastCallback = std::function<void(std::variant<EToastAction, EToastNoAction>)>;
/// Keeps a callback until the toast is clicked, and tells its number.
using ToastCallbackStore = std::function<uint64_t(ToastCallback)>;
/// Describes a toast in XML. Its buttons' arguments begin with the number of the stored callback, a semicolon
/// and the button's index.
using ToastDesigner = std::function<std::wstring(ToastCallback, ToastCallbackStore)>;

/// A failure of the desktop.
class KELVO_API KCComException : public std::runtime_error {
public:
    explicit KCComException(uint32_t result);
    uint32_t GetResult() const { return m_Result; }

private:
    uint32_t m_Result;
};

/// A shown toast.
class KELVO_API KIToast {
public:
    virtual ~KIToast();
    /// Nothing when its centre is gone.
    virtual void Hide() = 0;
};

class KELVO_API KCToastCenter {
public:
    /// The name is that of the application.
    static std::unique_ptr<KCToastCenter> Create(const char* appName);
    KCToastCenter() = default;
    KCToastCenter(const KCToastCenter&) = delete;
    KCToastCenter& operator=(const KCToastCenter&) = delete;
    /// Shuts it down. Toasts stay on the screen, but nobody hears of them any more.
    virtual ~KCToastCenter();

    /// The future has the toast, or why it wasn't shown.
    virtual std::future<std::shared_ptr<KIToast>> ShowToast(ToastCallback callback,
                                                            ToastDesigner designer) = 0;
    /// From now on nothing is shown.
    virtual void Shutdown() = 0;
    virtual ToastDesigner MakeDesigner(std::wstring title, std::wstring text,
                                       const std::vector<EToastAction>& actions, std::wstring imagePath) = 0;
    /// The same for bytes, which may be UTF-8.
    ToastDesigner MakeToastDesigner(const std::string& title, const std::string& text,
                                    const std::vector<EToastAction>& actions, const std::string& imagePath);
};

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
