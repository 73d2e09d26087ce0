// What can be typed into a text field of ours.

#include "Core/Utf8.h"
#include "Platform/controls.h"
#include "PluginView/NativeControl.h"
#include "PluginView/PluginViewWin.h"

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace msg = platform::msg;
using platform::field;

namespace {

constexpr int32_t kReturn = 13, kPaste = 22;

bool CanType(const PVMControl& control, int32_t character) {
    // Control characters pass and keep their effect, except Return. Paste alone goes on to the
    // length check below.
    if (character < ' ' && character != kPaste) return character != kReturn; // such as copying
    const std::string_view allowed = control.allowedCharacters.view();
    // A comma is tested as a point, so allowed characters of "0123456789." admit it where the
    // control takes a decimal comma. The field itself still gets the comma.
    const bool isDecimalComma = character == ',' && control.TakesDecimalComma();
    const std::string typed = UTF8FromChar(isDecimalComma ? '.' : character);
    if (!allowed.empty() && character != kPaste && !UTF8ConsistsOf(typed, allowed)) return false;
    const platform::text_range selection = platform::selection(control.window);
    // 0 means no limit. A selection lets input through even in a full field, since typing replaces
    // it; without one, a limit of 8 admits input up to a length of 7.
    return control.maxCharacters == 0 || selection.from != selection.to ||
           platform::text_length(control.window) < int64_t(control.maxCharacters);
}

} // namespace

int64_t KCDispatcherWIN::EditBoxEventHandler(platform::window* window, uint32_t number, uint64_t a,
                                             int64_t b) {
    const auto* const control = reinterpret_cast<PVMControl*>(platform::word(window, field::user_data));
    switch (number) {
    case msg::kill_focus:
        if (control && control->dispatcher) control->dispatcher->DoMouseClickOutsideWindow();
        return 0;
    case msg::key_down:
    case msg::key_up: {
        int64_t reply = 0;
        // A key that Dispatch leaves alone is posted to the parent as well; in both cases the
        // field's own procedure still gets it.
        if (!Dispatch(control, window, number, a, b, reply))
            platform::post(platform::parent(window), number, a, b);
        break;
    }
    case msg::character:
        // Returning here keeps the character from the field's own procedure, so it isn't entered.
        if (control && !CanType(*control, int32_t(a))) return 0;
        break;
    }
    const auto own = reinterpret_cast<platform::procedure>(platform::property(window, kEditBoxProcedure));
    return own ? own(window, number, a, b) : 0;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
