#pragma once

#include "FileDrop.h"
#include "Keys.h"

#include <Platform/input.h>

#include <X11/extensions/XInput2.h>
#include <cairo.h>

#include <functional>
#include <memory>
#include <stdexcept>
#include <vector>

/// A window on the X display, and one of the desktop in which the plug-in lives, always at the same place:
/// the plug-in's view goes into that one. What the user does here reaches the view, and the cursor does what
/// the view wants.
///
/// It keeps a picture of what was drawn, so a pass has to draw only what changed.
class XWindow {
public:
    struct NoDisplay : std::runtime_error {
        using std::runtime_error::runtime_error;
    };
    /// Throws NoDisplay without one. `size`: at 96 DPI. `parent`: another program's window, in which this one
    /// is to live. It gets the keys that the plug-in doesn't use. Files that are dropped there reach only
    /// that program.
    XWindow(const char* title, platform::extent size, Window parent = None);
    ~XWindow();
    XWindow(const XWindow&) = delete;
    XWindow& operator=(const XWindow&) = delete;

    /// The parent for views.
    platform::window* GetNative() const { return m_Native; }
    /// Neither the user nor the display nor the program around it has closed it.
    bool IsOpen() const { return !m_Lost && platform::is_window(m_Native); }
    platform::extent GetSize() const { return m_Size; }
    void Resize(platform::extent size);

    /// `draw` answers where it has drawn.
    void Paint(const std::function<platform::rect(cairo_t*)>& draw);

    /// 60 times a second, wherever the thread runs messages, also while a menu or a text box is open. The
    /// plug-in has heard by then what the user did.
    std::function<void()> onFrame;
    /// The user closes it. Afterwards the views in it are gone.
    std::function<void()> onClose;

private:
    static int64_t HandleMessage(platform::window* window, uint32_t number, uint64_t a, int64_t b);
    void OpenX(const char* title);
    void WaitForPlace();
    void SelectTouches();
    bool Feed();
    void Handle(XEvent& event);
    void Move(const XMotionEvent& event);
    void FollowButtons(unsigned state);
    void Leave(const XCrossingEvent& event);
    void Press(const XButtonEvent& event);
    void ReleasePointer();
    void Touch(const XIDeviceEvent& event);
    void Focus(const XFocusChangeEvent& event);
    void SetFocus(bool has);
    Window GetFocus() const;
    void TakeFocus();
    void PressAnywhere(Time click);
    void ReturnFocus(Time time = CurrentTime);
    void WatchParents();
    void FollowScreens(unsigned dpi);
    void FollowPlace();
    struct Place {
        platform::point at; ///< on the screen
        Window child;       ///< of the given window
    };
    Place FindPointer(Window around) const;
    void FollowCursor();
    void SetCursor(platform::cursor* shape, bool hidden);
    cairo_surface_t* NewPicture() const;
    void Show(int x, int y, int width, int height);

    Display* m_Display;
    const Window m_Parent; ///< None: the window manager looks after this one
    Window m_Window = 0;
    std::vector<Window> m_Around; ///< from the inside
    Atom m_Close = 0;
    platform::window* m_Native = nullptr;
    std::unique_ptr<Keys> m_Keys;
    std::unique_ptr<FileDrop> m_Files;
    cairo_surface_t* m_Picture = nullptr;
    platform::extent m_Size;
    bool m_Lost = false; ///< with its display

    platform::point m_Pointer;       ///< where the plug-in's desktop has it because of us
    bool m_HasMouse = false;         ///< else it is another window that moves it
    unsigned long m_FirstMotion = 0; ///< motions with a lower serial are from before we moved the pointer
    platform::cursor* m_Shape = nullptr;
    bool m_Hidden = false;
    XButtonEvent m_LastPress{};

    int m_TouchExtension = -1;
    std::vector<platform::contact> m_Fingers;
    platform::window* m_Touched = nullptr; ///< by the first finger: it gets all of them
};
