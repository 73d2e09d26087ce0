#pragma once
// Modal dialogs: a window with controls that answers with a number. Tab walks through the controls, Escape
// and the close button send command_cancel, Return presses the button with the focus, or else the default
// one. A real desktop shows it in the middle of its owner, or where it is when it has the property "placed".

#include "Platform/controls.h"
#include "Platform/modules.h"

#include <functional>

namespace platform {

/// Places and sizes count dialog units, of 2 pixels each.
struct dialog {
    struct control {
        std::string kind; // a window class
        int id = 0;
        rect place{};
        std::string text{};
        uint32_t style = 0; // beside child and visible
    };

    extent size{}; // of the client area
    std::string title{};
    uint32_t extended = 0; // style::extended
    std::vector<control> controls{};
};

/// From a module's resource of type 5: a line for the dialog, and one for each control.
///
///     DIALOG 186 62 "Save Preset"
///     STATIC 1020 7 7 172 10 "Name"
///     EDIT 1018 7 20 172 14 ""
///     BUTTON 1016 75 42 50 14 "OK" default
///
/// that is: the class, the ID, left, top, width and height, the text, and perhaps words for the style:
/// border, default, check_box, icon, multi_line, read_only, scroll_bar.
KELVO_API bool read_dialog(module*, resource_name, dialog&);

inline constexpr uint64_t command_cancel = 2;

/// Gets the dialog's messages from msg::dialog_start until it has ended. True: that was all to do for this
/// one.
using dialog_handler = std::function<bool(window* dialog, uint32_t number, uint64_t a, int64_t b)>;

/// Keeps the owner's window from input meanwhile; null: none. Returns what ended the dialog, or -1 when it
/// couldn't be shown or has gone without an answer.
KELVO_API int run_dialog(const dialog&, window* owner, const dialog_handler&);
/// The first result counts.
KELVO_API void end_dialog(window* dialog, int result);
/// The control with this ID.
KELVO_API window* item(window* dialog, int id);

} // namespace platform
