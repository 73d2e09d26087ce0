#pragma once

#include <X11/Xlib.h>

#include <map>

/// Hands the keys of an X window to the desktop in which the plug-in lives, in any keyboard layout.
class Keys {
public:
    Keys(Display* display, Window window);
    ~Keys();
    Keys(const Keys&) = delete;
    Keys& operator=(const Keys&) = delete;

    void Handle(XKeyEvent& event);
    /// Gives a key that the plug-in doesn't use to another program's window, by what its message says.
    void PassOn(int code, int64_t details, Window other);
    /// By the state that each event has: a menu of another program keeps presses and releases to itself.
    static void FollowModifiers(unsigned state);
    /// At a press of the mouse: the other program, which hears nothing of it, would open its menus.
    void ForgetAlt();
    /// Without the focus, releases go to other windows: what is held counts as released.
    void SetFocus(bool has);
    bool HasFocus() const { return m_HasFocus; }

private:
    struct Key {
        int code; ///< platform::keys
        bool extended;
        XKeyEvent pressed{};
        bool isDown = true;
        Window other = None; ///< hears of its release, too
    };
    Key Find(XKeyEvent& event) const;
    static void Release(Key& key, const XKeyEvent& last);
    static void Send(int type, const XKeyEvent& last, Window other);

    Display* m_Display;
    XIM m_Method;
    XIC m_Context = nullptr;
    std::map<unsigned, Key> m_Pressed; ///< by X key code, as each was last: the plug-in may hear of it later
    bool m_HasFocus = false;
};
