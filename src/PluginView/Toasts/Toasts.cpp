/*
 * Connects the public interface to the notifier and builds ready-made designers. Such a designer
 * first stores a wrapped callback, because the id it gets goes into the launch text and the
 * arguments of each button; then it fills an SToastContent and returns its XML. A click later
 * brings back the button's index, which the wrapper turns into the action the caller listed. Byte
 * texts are widened one byte at a time and joined again when the toast is shown.
 */
#include "PluginView/Toasts/Toasts.h"

#include "PluginView/Toasts/ToastContent.h"
#include "PluginView/Toasts/ToastNotifier.h"

#include <array>
#include <boost/filesystem/operations.hpp>
#include <cstdio>
#include <cstdlib>
#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186::Utils::Toasts {
namespace {

// Indexed by EToastAction, so both must keep the same order.
constexpr const wchar_t* kButtonTexts[] = {L"Yes",  L"No",       L"OK",   L"Done",   L"Cancel",
                                           L"Next", L"Continue", L"Skip", L"Update", L"Neither"};

std::string MessageOf(uint32_t result) {
    std::array<char, 32> text;
    std::snprintf(text.data(), text.size(), "HRESULT: 0x%x\n", result);
    return text.data();
}

/// Each byte becomes a character. On the way to the screen they are one text of UTF-8 again.
std::wstring Widen(std::string_view bytes) {
    std::wstring text;
    // Without the inner cast, a byte such as 0xC3 would be negative where char is signed and
    // wouldn't become U+00C3.
    for (const char c : bytes) text += wchar_t(static_cast<unsigned char>(c));
    return text;
}

class ToastsMessageCenterImpl : public KCToastCenter {
public:
    explicit ToastsMessageCenterImpl(const char* appName) : m_Notifier(appName) {}

    std::future<std::shared_ptr<KIToast>> ShowToast(ToastCallback callback, ToastDesigner designer) override {
        return m_Notifier.ShowToast(std::move(callback), std::move(designer));
    }
    void Shutdown() override { m_Notifier.Shutdown(); }

    ToastDesigner MakeDesigner(std::wstring title, std::wstring text,
                               const std::vector<EToastAction>& actions, std::wstring imagePath) override {
        if (!imagePath.empty() && imagePath.front() != L'/') // the desktop looks from elsewhere
            imagePath = pugi::as_wide(boost::filesystem::current_path().string()) + L"/" + imagePath;
        // Captures copies, since it runs later on the notifier's thread, when the caller's vector
        // may be gone.
        return [=](ToastCallback callback, const ToastCallbackStore& store) {
            const std::wstring id =
                std::to_wstring(store([=](std::variant<EToastAction, EToastNoAction> answer) {
                    if (const auto* index = std::get_if<EToastAction>(&answer)) {
                        // With the actions Yes and No, 0 gives Yes and 1 gives No; 2, their count,
                        // comes from the launch text and gives Neither. Larger numbers give
                        // Failed, and so do negative ones, which size_t makes huge. An
                        // EToastNoAction passes through unchanged.
                        const auto number = size_t(*index); // as the toast's arguments have it
                        if (number < actions.size())
                            answer = actions[number];
                        else if (number == actions.size())
                            answer = Neither;
                        else
                            answer = Failed;
                    }
                    if (callback) callback(answer);
                }));
            ToastPP::SToastContent content;
            content.duration = ToastPP::SToastContent::eShort;
            content.launch = id + L";" + std::to_wstring(actions.size());
            content.visual.generic.appLogo.src = imagePath;
            content.visual.generic.texts = {{title, {}}, {text, {}}};
            for (size_t i = 0; i < actions.size(); ++i)
                content.buttons.push_back({kButtonTexts[actions[i]], id + L";" + std::to_wstring(i), {}, {}});
            return content.ToXML();
        };
    }

private:
    // Its destructor waits for the queued work, so destroying the centre does too.
    CToastNotifier m_Notifier;
};

} // namespace

KCComException::KCComException(uint32_t result) : std::runtime_error(MessageOf(result)), m_Result(result) {}
KIToast::~KIToast() = default;
KCToastCenter::~KCToastCenter() = default;

std::unique_ptr<KCToastCenter> KCToastCenter::Create(const char* appName) {
    return std::make_unique<ToastsMessageCenterImpl>(appName ? appName : "");
}

ToastDesigner KCToastCenter::MakeToastDesigner(const std::string& title, const std::string& text,
                                               const std::vector<EToastAction>& actions,
                                               const std::string& imagePath) {
    std::string absolute;
    // realpath gives null when the path can't be resolved, for instance because there is no such
    // file, and the toast then has no picture. Otherwise it allocates the result, which must be
    // freed here.
    if (char* path = imagePath.empty() ? nullptr : realpath(imagePath.c_str(), nullptr)) {
        absolute = path;
        free(path);
    }
    return MakeDesigner(Widen(title), Widen(text), actions, Widen(absolute));
}

} // namespace kvKelvoV13_1_0_186::Utils::Toasts
