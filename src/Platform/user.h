#pragma once
// The person in front of the screen: answers what the library asks, and acts when a modal window waits.

#include "Platform/windows.h"

#include <utility>

namespace platform {

struct menu;
struct menu_choice;
struct data_object;

enum class answer { failed, ok, cancel };
enum class effect : uint32_t { none = 0, copy = 1, move = 2, link = 4 };

struct message_request {
    window* owner = nullptr;
    std::string title{}, text{};
    bool cancel = false; // offers a Cancel button beside OK
};

struct file_request {
    enum class kind { open, save, folder } kind = kind::open;
    window* owner = nullptr;
    std::string title{};
    std::string name{};                                       // proposed
    std::string folder{};                                     // shown first
    bool force_folder = false;                                // false: the user's last folder may come first
    std::string extension{};                                  // for a name that ends with none of the types
    std::vector<std::pair<std::string, std::string>> types{}; // shown name, patterns joined with ";"
};

/// A host with windows on a real display gives this property to its top-level windows: the number by which
/// the display knows the window around them. Dialogs then stay above it. With msg::cancel_mode the host lets
/// go of the pointer, which its window holds while a button is down: a menu or a dragged file needs it.
inline constexpr const char* native_window = "native window";

/// The default, with a display and the library's programs for it (desktop/): whoever sits there. Else nobody
/// is there, and everything is dismissed. No call runs under a lock.
struct KELVO_API user {
    virtual ~user();
    /// false: nothing chosen. See menus.h.
    virtual bool choose(menu*, point, menu_choice&);
    virtual answer message(const message_request&);
    virtual answer file(const file_request&, std::string& path);
    /// A modal window waits and its thread has nothing to do: click, type, or run the host's own events.
    /// Asked again after a moment as long as nothing comes of it. The default presses Escape, but not in a
    /// window on a real display.
    virtual void act(window* modal);
    /// Returns once it is dropped.
    virtual effect drag(data_object&);
    virtual void beep();
    /// The text that programs exchange. The default keeps it in this process. Neither runs messages, but
    /// `paste` may answer what other threads send.
    virtual void copy(const std::string& text);
    virtual std::string paste(); // empty: there is no text
};

KELVO_API user* set_user(user*); // of the process; null: the default. Returns the previous one
KELVO_API user& current_user();

/// Every modal loop holds one: as long as it lives, act() is asked when the thread has nothing to deliver.
/// Once the window is gone, next_message() no longer waits but returns msg::none.
class KELVO_API modal {
public:
    explicit modal(window*);
    ~modal();
    modal(const modal&) = delete;
    modal& operator=(const modal&) = delete;

private:
    window* m_outer;
};

/// Keeps windows from input while it lives: without a list every top-level one. A drag that goes on is
/// cancelled first; afterwards the focus goes back.
class KELVO_API others_disabled {
public:
    explicit others_disabled(const std::vector<window*>& = top_windows());
    ~others_disabled();
    others_disabled(const others_disabled&) = delete;
    others_disabled& operator=(const others_disabled&) = delete;

private:
    window* m_focus;
    std::vector<window*> m_windows;
};

KELVO_API void beep();
/// OK or Cancel; answer::failed: it could not be shown.
KELVO_API answer message_box(window* owner, const char* title, const char* text, bool cancel);
/// false: it could not be shown, see last_error().
KELVO_API bool file_dialog(const file_request&, std::string& path, bool& chosen);

} // namespace platform
