#pragma once

#include <Platform/exchange.h>

#include <X11/Xlib.h>

#include <memory>

/// Hands files that another program drags over an X window, and drops there, to the plug-in's views in it.
class FileDrop {
public:
    FileDrop(Display* display, Window window);

    /// False: the event is about something else.
    bool Handle(const XEvent& event);

private:
    struct Releaser {
        void operator()(platform::data_object* data) const { data->release(); }
    };
    using Data = std::unique_ptr<platform::data_object, Releaser>;

    Atom Name(const char* name) const { return XInternAtom(m_Display, name, False); }
    void Tell(const char* message, bool accepts, long action) const;
    Data Read(Atom property) const;
    void Follow();
    void Leave();
    void Drop();

    Display* const m_Display;
    const Window m_Window;
    Window m_Source = 0;    ///< from where something is dragged over us
    bool m_IsAsked = false; ///< for its files
    Data m_Data;            ///< null: there are none, or not yet
    platform::point m_At;   ///< on the screen
    platform::window* m_Over = nullptr;
};
