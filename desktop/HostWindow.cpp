/*
 * Climbs the X window tree from a given window until one carries WM_STATE, then wraps that one for
 * GDK. The root takes its place if the number is 0 or the window no longer exists.
 */
#include "HostWindow.h"

#include <gdk/gdkx.h>

namespace {

Display* XDisplay() { return GDK_DISPLAY_XDISPLAY(gdk_display_get_default()); }

/// The window around it that the window manager knows, else the one below the root.
Window TopOf(Window window) {
    const Atom state = gdk_x11_get_xatom_by_name("WM_STATE");
    while (window) {
        Atom type = None;
        int format;
        unsigned long count, left;
        unsigned char* data = nullptr;
        // A length of 0 fetches no value; the type alone tells whether the property exists, since
        // it stays None otherwise.
        if (XGetWindowProperty(XDisplay(), window, state, 0, 0, False, AnyPropertyType, &type, &format,
                               &count, &left, &data) != Success)
            break;
        if (data) XFree(data);
        if (type != None) break;
        Window root, parent, *children = nullptr;
        unsigned numChildren;
        if (!XQueryTree(XDisplay(), window, &root, &parent, &children, &numChildren)) break;
        if (children) XFree(children);
        if (parent == root || !parent) break;
        window = parent;
    }
    return window;
}

} // namespace

GdkWindow* WindowOfHost(unsigned long number) {
    GdkWindow* window =
        number ? gdk_x11_window_foreign_new_for_display(gdk_display_get_default(), TopOf(number)) : nullptr;
    // GDK owns the root, so it gets a reference here, and callers can release either result alike.
    return window ? window : GDK_WINDOW(g_object_ref(gdk_get_default_root_window()));
}
