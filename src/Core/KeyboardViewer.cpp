// The on-screen keyboards: a keyboard program, and the touch keyboard with its pane at the bottom of the
// screen.

#include "Core/System.h"
#include "Platform/clock.h"
#include "Platform/input.h"
#include "Platform/process.h"
#include "Platform/settings.h"

#include <chrono>
#include <string_view>
#include <thread>

namespace kvKelvoV13_1_0_186::Utils {

using platform::window;

static constexpr char k_ClassicKey[] =
    "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion\\Accessibility\\ATs\\osk";
static constexpr char k_TouchKey[] = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\TabTip.exe";
static constexpr char k_TouchClass[] = "IPTip_Main_Window";

/// The window that was moved out of the touch keyboard's way. A timer watches whether the keyboard has gone.
static constexpr uint64_t k_WatchTimer = 0x6E61;
static struct {
    window* moved = nullptr;
    platform::rect bounds; // where it was
} s_Touch;

KCPoint2D<short> GetKeyboardViewerBaseSize() { return {700, 300}; }

/// Asks again until the answer is one, for a second.
template <class Question> static bool WaitFor(std::chrono::milliseconds pause, Question isDone) {
    const int64_t end = platform::now() + 1'000'000'000;
    while (!isDone()) {
        if (platform::now() >= end) return false;
        std::this_thread::sleep_for(pause);
    }
    return true;
}

static std::string ProgramPath(const char* key, const char* name) {
    std::string path;
    platform::setting_kind kind;
    bool found = platform::read_setting(platform::setting_root::machine, platform::setting_view::common, key,
                                        name, path, kind);
    return found && kind == platform::setting_kind::expandable ? platform::expand_variables(path) : "";
}

/// Waits for the keyboard's window; whether the program could be started shows there.
template <class Find> static window* StartKeyboard(const std::string& program, Find find) {
    platform::start_options options;
    options.command_line = '"' + program + '"';
    if (!program.empty()) platform::start(options);
    window* keyboard = nullptr;
    WaitFor(std::chrono::milliseconds(2), [&] { return (keyboard = find()) != nullptr; });
    return keyboard;
}

static window* FindTouchKeyboard() { return platform::find_window(k_TouchClass, nullptr); }

static void PutWindowBack() {
    if (!s_Touch.moved) return;
    platform::kill_timer(s_Touch.moved, k_WatchTimer);
    platform::place(s_Touch.moved, s_Touch.bounds);
    s_Touch.moved = nullptr;
}

static void Watch(window* watched, uint32_t, uint64_t id, uint32_t) {
    platform::rect pane;
    if (id != k_WatchTimer || watched != s_Touch.moved || !FindTouchKeyboard()) return;
    if (platform::input_pane(pane) && pane == platform::rect()) PutWindowBack();
}

static int ShowClassic(const KSKeyboardViewerParams& params) {
    window* keyboard = StartKeyboard(ProgramPath(k_ClassicKey, "StartExe"), [] {
        window* titled = platform::find_window(nullptr, "On-Screen Keyboard");
        return titled ? titled : platform::find_window("OSKMainClass", nullptr);
    });
    if (!keyboard) return eMemNullPointer;
    if (!params.hasPosition || !params.hasSize) return eNoErr;
    platform::rect place{params.position.x, params.position.y, params.position.x + params.size.x,
                         params.position.y + params.size.y};
    return platform::place(keyboard, place) ? eNoErr : LastSystemError();
}

static int ShowTouch(const KSKeyboardViewerParams& params) {
    if (!StartKeyboard(ProgramPath(k_TouchKey, ""), FindTouchKeyboard)) return eMemNullPointer;
    PutWindowBack(); // so that its own place is remembered, not the one it was moved to
    auto* view = static_cast<window*>(params.window);
    if (!platform::is_window(view)) return eNoErr;

    platform::rect pane;
    bool answered = true;
    bool shown = WaitFor(std::chrono::milliseconds(10), [&] {
        answered = platform::input_pane(pane);
        return !answered || pane != platform::rect();
    });
    if (!answered) return eAppReturnedError;
    if (!shown) return eMemNullPointer;

    KURect<short> screen;
    GetScreenRectInPixels(screen);
    int32_t freeHeight = screen.bottom - pane.height();
    platform::rect covered = platform::bounds(view);
    if (covered.top <= freeHeight && covered.bottom <= freeHeight) return eNoErr;
    s_Touch.moved = platform::root(view);
    s_Touch.bounds = platform::bounds(s_Touch.moved);
    platform::rect free = s_Touch.bounds.moved(0, freeHeight - covered.bottom);
    int result = platform::place(s_Touch.moved, free) ? eNoErr : LastSystemError();
    platform::set_timer(s_Touch.moved, k_WatchTimer, 100, Watch);
    return result;
}

static int HideTouch() {
    window* keyboard = FindTouchKeyboard();
    bool posted =
        !keyboard || platform::post(keyboard, platform::msg::system_command, platform::system_command_close);
    int result = posted ? eNoErr : LastSystemError();
    PutWindowBack();
    return result;
}

static int HideClassic() {
    std::string program = ProgramPath(k_ClassicKey, "StartExe");
    std::string name = program.substr(program.find_last_of("/\\") + 1);
    if (!name.empty()) platform::end_programs(name.c_str());
    return eNoErr;
}

int RunKeyboardViewer(const KSKeyboardViewerParams& params) {
    if (!params.enabled) return eNoErr;
    if (params.classicKeyboard) return params.show ? ShowClassic(params) : HideClassic();
    return params.show ? ShowTouch(params) : HideTouch();
}

} // namespace kvKelvoV13_1_0_186::Utils
