#pragma once

#include <X11/Xlib.h>

#include <vector>

/// Hands the keys of an X window to the desktop in which the plug-in lives, in any keyboard layout.
class Keys {
public:
    Keys(Display* display, Window window);
    ~Keys();
    Keys(const Keys&) = delete;
    Keys& operator=(const Keys&) = delete;

    void Handle(XKeyEvent& event);
    /// Gives a key (platform::keys) that the plug-in doesn't use to another program's window.
    void PassOn(int code, bool isRepeated, Window other);
    /// By the state that each event has: a menu of another program keeps presses and releases to itself.
    static void FollowModifiers(unsigned state);
    /// At a press of the mouse. The other program doesn't hear of that, and would open its menus when Alt
    /// goes up: it hears of another key before.
    void EndAltAlone();
    /// Without the focus, releases go to other windows: what is held counts as released.
    void SetFocus(bool has);
    bool HasFocus() const { return m_HasFocus; }
    bool IsHeld(unsigned number) { return FindHeld(number) != m_Held.end(); } ///< X's key code

private:
    struct Key {
        int code; ///< platform::keys
        bool extended;
        XKeyEvent pressed{};
        Window other = None; ///< hears of its release, too
    };
    Key Find(XKeyEvent& event) const;
    std::vector<Key>::iterator FindHeld(unsigned number);
    static void Release(const Key& key, const XKeyEvent& last);
    static void Send(int type, const XKeyEvent& last, Window other);

    Display* m_Display;
    XIM m_Method;
    XIC m_Context = nullptr;
    std::vector<Key> m_Held; ///< the last one comes first: several may have the same code
    bool m_HasFocus = false;
};
