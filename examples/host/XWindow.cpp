#include "XWindow.h"

#include <Platform/user.h>

#include "OwnCursor.h"

#include <X11/Xproto.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>
#include <X11/extensions/Xrandr.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <utility>

/// From Xlibint.h, which has macros with common names. False: the program's error handler isn't called.
extern "C" Bool (*XESetWireToError(Display*, int, Bool (*)(Display*, XErrorEvent*, xError*)))(Display*,
                                                                                              XErrorEvent*,
                                                                                              xError*);

using platform::mouse_kind;
using platform::point;
namespace msg = platform::msg;

namespace {

constexpr struct {
    unsigned number, mask; ///< X's
    platform::button button;
} kButtons[] = {{Button1, Button1Mask, platform::button::left},
                {Button2, Button2Mask, platform::button::middle},
                {Button3, Button3Mask, platform::button::right}};

constexpr long kKeys = KeyPressMask | KeyReleaseMask;
constexpr long kEvents = ExposureMask | StructureNotifyMask | FocusChangeMask | ButtonPressMask |
                         ButtonReleaseMask | PointerMotionMask | LeaveWindowMask;

} // namespace

XWindow::XWindow(const char* title, platform::extent size, Window parent)
    : m_Display(XOpenDisplay(nullptr)), m_Parent(parent), m_Size(size) {
    if (!m_Display) throw NoDisplay("there is no X display");
    // Without these an error or a lost display ends the process. The program around this window has its own
    // handlers, and may outlive our code.
    for (int error = 1; error < 256; ++error)
        XESetWireToError(m_Display, error, [](Display*, XErrorEvent*, xError*) { return False; });
    if (!m_Parent) {
        XSetIOErrorHandler([](Display*) { return 0; });
        std::signal(SIGPIPE, SIG_IGN); // the display may go while it gets a picture
    }
    const auto lose = [](Display*, void* data) {
        auto* const self = static_cast<XWindow*>(data);
        self->m_Lost = true;
        platform::post(self->m_Native, msg::close); // or a text box would wait for ever
    };
    XSetIOErrorExitHandler(m_Display, lose, this);
    const char* const dpi = XGetDefault(m_Display, "Xft", "dpi"); // what the desktop gives all programs
    FollowScreens(unsigned(std::clamp(dpi ? std::atoi(dpi) : 96, 96, 480)));
    const double scale = platform::screens().front().dpi / 96.0;
    m_Size = {int(std::lround(size.width * scale)), int(std::lround(size.height * scale))};
    OpenX(title);
    m_Pointer = FindPointer(DefaultRootWindow(m_Display)).at;
    platform::move_cursor(m_Pointer); // pages open on its monitor
    SelectTouches();
    m_Keys = std::make_unique<Keys>(m_Display, m_Window);
    m_Files = std::make_unique<FileDrop>(m_Display, m_Window);
    m_Picture = NewPicture();

    platform::register_class({"Host Window"}); // with nothing of ours: other copies of this code use it, too
    platform::window_options options{.class_name = "Host Window", .title = title};
    options.style = platform::style::popup | platform::style::visible; // the X window has the frame
    options.bounds = {0, 0, m_Size.width, m_Size.height};
    m_Native = platform::create_window(options);
    platform::set_word(m_Native, platform::field::user_data, reinterpret_cast<uint64_t>(this));
    platform::set_word(m_Native, platform::field::procedure, reinterpret_cast<uint64_t>(HandleMessage));
    platform::set_property(m_Native, platform::native_window, reinterpret_cast<void*>(m_Window));
    platform::set_timer(m_Native, 1, 16);
    XMapRaised(m_Display, m_Window);
    if (!m_Parent) WaitForPlace();
    WatchParents();
}

XWindow::~XWindow() {
    if (!m_Lost) ReturnFocus(); // else it stays with a window that nobody listens to
    platform::destroy_window(m_Native);
    cairo_surface_destroy(m_Picture);
    if (m_Lost) { // whatever speaks to a dead connection never returns
        static_cast<void>(m_Keys.release());
        return;
    }
    m_Keys.reset();
    XDestroyWindow(m_Display, m_Window);
    XCloseDisplay(m_Display);
}

void XWindow::OpenX(const char* title) {
    XSetWindowAttributes attributes{};
    attributes.background_pixmap = None; // else the server clears before we draw, and it flickers
    attributes.bit_gravity = NorthWestGravity;
    attributes.event_mask = m_Parent ? kEvents : kEvents | kKeys;
    m_Window = XCreateWindow(m_Display, m_Parent ? m_Parent : DefaultRootWindow(m_Display), 0, 0,
                             unsigned(m_Size.width), unsigned(m_Size.height), 0, CopyFromParent, InputOutput,
                             CopyFromParent, CWBackPixmap | CWBitGravity | CWEventMask, &attributes);
    XStoreName(m_Display, m_Window, title);
    XChangeProperty(m_Display, m_Window, XInternAtom(m_Display, "_NET_WM_NAME", False), // with all characters
                    XInternAtom(m_Display, "UTF8_STRING", False), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(title), int(std::strlen(title)));
    m_Close = XInternAtom(m_Display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(m_Display, m_Window, &m_Close, 1);
    const platform::extent size = std::exchange(m_Size, {});
    Resize(size);
}

/// The window manager decides on it, and pages open beside the window.
void XWindow::WaitForPlace() {
    XEvent event;
    for (int i = 0; i < 1000 && !XCheckTypedWindowEvent(m_Display, m_Window, MapNotify, &event); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void XWindow::SelectTouches() {
    int event = 0, error = 0, major = 2, minor = 2;
    if (!XQueryExtension(m_Display, "XInputExtension", &m_TouchExtension, &event, &error) ||
        XIQueryVersion(m_Display, &major, &minor) != Success)
        return;
    unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {};
    for (const int type : {XI_TouchBegin, XI_TouchUpdate, XI_TouchEnd}) XISetMask(bits, type);
    XIEventMask mask{XIAllMasterDevices, sizeof bits, bits};
    XISelectEvents(m_Display, m_Window, &mask, 1);
    if (!m_Parent) return;
    unsigned char clicks[XIMaskLen(XI_LASTEVENT)] = {}; // also those beside it
    for (const int type : {XI_RawButtonPress, XI_RawTouchBegin}) XISetMask(clicks, type);
    mask.mask = clicks;
    XISelectEvents(m_Display, DefaultRootWindow(m_Display), &mask, 1);
}

/// The plug-in decides on the size: the user can't drag the frame.
void XWindow::Resize(platform::extent size) {
    if (size == m_Size) return;
    m_Size = size;
    XSizeHints hints{};
    hints.flags = PMinSize | PMaxSize;
    hints.min_width = hints.max_width = size.width;
    hints.min_height = hints.max_height = size.height;
    XSetWMNormalHints(m_Display, m_Window, &hints);
    if (!m_Picture) return; // it is being made
    XResizeWindow(m_Display, m_Window, unsigned(size.width), unsigned(size.height));
    cairo_surface_destroy(m_Picture);
    m_Picture = NewPicture();
    FollowPlace();
}

int64_t XWindow::HandleMessage(platform::window* window, uint32_t number, uint64_t a, int64_t b) {
    auto& self = *reinterpret_cast<XWindow*>(platform::word(window, platform::field::user_data));
    switch (number) {
    case msg::timer:
        while (self.Feed())
            if (!platform::is_window(window)) return 0; // closed while the plug-in asked about a dropped file
        platform::invalidate(window);
        return 0;
    case msg::paint: // behind the input
        if (self.onFrame) self.onFrame();
        break;
    case msg::cancel_mode:
        if (!self.m_Lost) self.ReleasePointer();
        break;
    case msg::key_down: // the plug-in doesn't use it
    case msg::system_key_down:
        if (self.m_Parent && !self.m_Lost && platform::is_enabled(window)) // else it was for the dialog
            self.m_Keys->PassOn(int(a), b >> 30 & 1, self.m_Parent);
        break;
    case msg::close:
        if (self.onClose) self.onClose();
        if (!self.m_Lost) XUnmapWindow(self.m_Display, self.m_Window);
        break;
    }
    return platform::default_processing(window, number, a, b);
}

// ---- Events ----

/// Hands on one event. False: none waits, or the plug-in has to hear of this one first.
bool XWindow::Feed() {
    FollowCursor();
    if (m_Lost || !XPending(m_Display)) return false; // sends what waits, too
    XEvent event;
    XNextEvent(m_Display, &event);
    // Drawing may take longer than the mouse does to its next report.
    for (XEvent next; event.type == MotionNotify && XEventsQueued(m_Display, QueuedAfterReading) > 0;
         event = next) {
        XPeekEvent(m_Display, &next);
        if (next.type != MotionNotify) break;
        XNextEvent(m_Display, &next);
    }
    const bool isNewKey = event.type == KeyPress && !m_Keys->IsHeld(event.xkey.keycode);
    if (!XFilterEvent(&event, None)) Handle(event);
    // A release may put back the pointer, which leaves with the next event. A key that the plug-in doesn't
    // use is passed on before others follow.
    return event.type != ButtonRelease && !isNewKey;
}

void XWindow::Handle(XEvent& event) {
    switch (event.type) {
    case Expose: return Show(event.xexpose.x, event.xexpose.y, event.xexpose.width, event.xexpose.height);
    case ReparentNotify: return WatchParents();
    case ConfigureNotify:
        if (event.xconfigure.window != DefaultRootWindow(m_Display)) return FollowPlace();
        return FollowScreens(platform::screens().front().dpi);
    case DestroyNotify:
        if (event.xdestroywindow.window == m_Window) platform::post(m_Native, msg::close);
        return;
    case MotionNotify: return Move(event.xmotion);
    case LeaveNotify: return Leave(event.xcrossing);
    case ButtonPress:
    case ButtonRelease: return Press(event.xbutton);
    case KeyPress:
    case KeyRelease:
        // Some programs send on what they don't use, and would get it back for ever.
        if (!m_Parent || !event.xkey.send_event) m_Keys->Handle(event.xkey);
        return;
    case FocusIn:
    case FocusOut: return Focus(event.xfocus);
    case MappingNotify: XRefreshKeyboardMapping(&event.xmapping); return;
    case SelectionNotify:
    case ClientMessage:
        if (m_Files->Handle(event)) return;
        if (event.type == ClientMessage && Atom(event.xclient.data.l[0]) == m_Close)
            platform::post(m_Native, msg::close);
        return;
    case GenericEvent:
        if (event.xcookie.extension != m_TouchExtension || !XGetEventData(m_Display, &event.xcookie)) return;
        if (event.xcookie.evtype == XI_RawButtonPress || event.xcookie.evtype == XI_RawTouchBegin)
            PressAnywhere(static_cast<const XIEvent*>(event.xcookie.data)->time);
        else
            Touch(*static_cast<const XIDeviceEvent*>(event.xcookie.data));
        XFreeEventData(m_Display, &event.xcookie);
        return;
    }
}

void XWindow::Move(const XMotionEvent& event) {
    m_HasMouse = true;
    if (long(event.serial - m_FirstMotion) < 0) return;
    if (platform::foreground() == m_Native) Keys::FollowModifiers(event.state);
    FollowButtons(event.state);
    platform::mouse(m_Native, mouse_kind::move, {event.x, event.y});
    m_Pointer = platform::cursor_position();
}

/// Another program may have got a release.
void XWindow::FollowButtons(unsigned state) {
    point at = platform::cursor_position();
    platform::to_client(m_Native, at);
    for (const auto& [number, mask, button] : kButtons)
        if (!(state & mask) && platform::key_down(int(button), true))
            platform::mouse(m_Native, mouse_kind::up, at, button);
}

/// The view under the mouse hears of it, not the window around it.
void XWindow::Leave(const XCrossingEvent& event) {
    m_HasMouse = false;
    platform::window* const left = platform::window_at(m_Pointer);
    if (!left || event.mode != NotifyNormal) return;
    point outside{event.x_root, event.y_root};
    platform::to_client(left, outside);
    platform::mouse(left, mouse_kind::move, outside);
    m_Pointer = platform::cursor_position();
}

void XWindow::Press(const XButtonEvent& event) {
    if (event.type == ButtonPress && event.button <= Button3) TakeFocus();
    Keys::FollowModifiers(event.state);
    const point at{event.x, event.y};
    if (event.type == ButtonPress && (event.button == Button4 || event.button == Button5)) {
        platform::mouse(m_Native, mouse_kind::move, at); // the wheel turns at the cursor
        platform::wheel(m_Native, event.button == Button4 ? 1 : -1);
    }
    for (const auto& [number, mask, button] : kButtons) {
        if (event.button != number) continue;
        const XButtonEvent& last = m_LastPress;
        const bool same =
            last.button == event.button && std::abs(event.x - last.x) < 4 && std::abs(event.y - last.y) < 4;
        auto kind = mouse_kind::up;
        if (event.type == ButtonPress) {
            const bool again = same && event.time - last.time < 400;
            kind = again ? mouse_kind::double_click : mouse_kind::down;
            m_LastPress = again ? XButtonEvent{} : event;
        } else if (!same) {
            m_LastPress = {}; // it was a drag
        }
        platform::mouse(m_Native, kind, at, button);
    }
    m_Pointer = platform::cursor_position();
}

/// Another program opens a menu, or drags a file.
void XWindow::ReleasePointer() {
    XUngrabPointer(m_Display, CurrentTime);
    XSync(m_Display, False);
    FollowButtons(0); // the release is the menu's
}

/// X tells of one finger at a time; the view wants all of them.
void XWindow::Touch(const XIDeviceEvent& event) {
    using namespace platform;
    if (event.evtype == XI_TouchBegin) TakeFocus();
    const auto id = uint32_t(event.detail);
    auto finger = std::ranges::find(m_Fingers, id, &contact::id);
    if (finger == m_Fingers.end())
        finger = m_Fingers.insert(finger, contact{.id = id, .flags = m_Fingers.empty() ? touch_primary : 0u});
    for (contact& other : m_Fingers) other.flags = (other.flags & touch_primary) | touch_in_range;
    finger->x = int32_t(event.root_x * 100);
    finger->y = int32_t(event.root_y * 100);
    if (event.evtype == XI_TouchEnd)
        finger->flags = (finger->flags & touch_primary) | touch_up;
    else
        finger->flags |= event.evtype == XI_TouchBegin ? touch_down : touch_moved;
    if (m_Fingers.size() == 1 && event.evtype == XI_TouchBegin)
        m_Touched = window_at({int(event.root_x), int(event.root_y)});
    touch(m_Touched, m_Fingers);
    if (event.evtype == XI_TouchEnd) m_Fingers.erase(finger);
}

void XWindow::Focus(const XFocusChangeEvent& event) {
    if (event.mode == NotifyGrab || event.mode == NotifyUngrab || event.detail == NotifyPointer) return;
    SetFocus(GetFocus() == m_Window); // a click may have moved it since
}

void XWindow::SetFocus(bool has) {
    m_Keys->SetFocus(has);
    platform::window* const front = platform::foreground();
    const bool isTaken = front && front != m_Native && platform::property(front, platform::native_window);
    if (has || !isTaken) platform::set_foreground(has ? m_Native : nullptr); // two windows hear in any order
    // Else the other program would miss those that the user presses while the mouse is here.
    if (m_Parent) XSelectInput(m_Display, m_Window, has ? kEvents | kKeys : kEvents);
}

// ---- In another program's window ----

Window XWindow::GetFocus() const {
    Window focus = 0;
    int ignored = 0;
    XGetInputFocus(m_Display, &focus, &ignored);
    return focus;
}

/// The window manager gives the focus to that one, and a click or a finger here takes it, but not from a
/// dialog of the plug-in's. A window of its own may get none at a Ctrl+click, but hears of Ctrl.
void XWindow::TakeFocus() {
    if (!platform::is_enabled(m_Native) && !m_Keys->HasFocus()) return;
    if (!m_Parent) return void(platform::set_foreground(m_Native));
    SetFocus(true);
    XSetInputFocus(m_Display, m_Window, RevertToParent, CurrentTime);
}

/// A click beside this window is for the other program, but one into a menu isn't.
void XWindow::PressAnywhere(Time click) {
    m_Keys->EndAltAlone();
    if (m_Around.empty() || FindPointer(DefaultRootWindow(m_Display)).child != m_Around.back()) return;
    if (FindPointer(m_Around.front()).child != m_Window) // also what lies above this one
        return ReturnFocus(click - 1); // who takes the focus by this click keeps it, also if that was before
    if (!m_Keys->HasFocus()) return;
    // Some window managers give it to that program at each click, and a text box would close. The display
    // refuses them once it was taken later than the click: its clock counts milliseconds.
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    TakeFocus();
}

/// To the window that the window manager knows, as that one does it: who had the focus before may be another
/// plug-in, or gone. Who has taken the focus after `time` keeps it.
void XWindow::ReturnFocus(Time time) {
    if (!m_Parent || GetFocus() != m_Window) return;
    SetFocus(false);
    const Atom state = XInternAtom(m_Display, "WM_STATE", False);
    Window program = m_Parent;
    for (const Window window : m_Around) {
        int count = 0;
        Atom* const properties = XListProperties(m_Display, program = window, &count);
        const bool isKnown = std::count(properties, properties + count, state);
        if (properties) XFree(properties);
        if (isKnown) break;
    }
    XSetInputFocus(m_Display, program, RevertToParent, time);
    if (GetFocus() == m_Window) // it was this window, whose thread was busy
        XSetInputFocus(m_Display, program, RevertToParent, CurrentTime);
}

/// All windows around it tell when they move, and the root when the monitors change.
void XWindow::WatchParents() {
    Window root = 0, next = m_Window, *children = nullptr;
    unsigned count = 0;
    m_Around.clear();
    while (next != root && XQueryTree(m_Display, next, &root, &next, &children, &count)) {
        if (children) XFree(children);
        XSelectInput(m_Display, next, StructureNotifyMask);
        if (next != root) m_Around.push_back(next);
    }
    FollowPlace();
}

// ---- The two windows and their cursor ----

/// The primary monitor comes first. All have the scale of the window that was opened last.
void XWindow::FollowScreens(unsigned dpi) {
    int count = 0;
    XRRMonitorInfo* const monitors = XRRGetMonitors(m_Display, DefaultRootWindow(m_Display), True, &count);
    std::vector<platform::screen> screens;
    for (int i = 0; i < count; ++i) {
        const XRRMonitorInfo& m = monitors[i];
        screens.insert(m.primary ? screens.begin() : screens.end(),
                       {{m.x, m.y, m.x + m.width, m.y + m.height}, dpi});
    }
    if (monitors) XRRFreeMonitors(monitors);
    const int screen = DefaultScreen(m_Display);
    if (screens.empty()) // they are off, or the display doesn't tell
        screens = {{{0, 0, DisplayWidth(m_Display, screen), DisplayHeight(m_Display, screen)}, dpi}};
    platform::set_screens(screens);
}

/// An event's own position counts from the window manager's frame, or from the screen.
void XWindow::FollowPlace() {
    int x = 0, y = 0;
    Window child;
    XTranslateCoordinates(m_Display, m_Window, DefaultRootWindow(m_Display), 0, 0, &x, &y, &child);
    platform::place(m_Native, {x, y, x + m_Size.width, y + m_Size.height});
}

XWindow::Place XWindow::FindPointer(Window around) const {
    Place place{};
    Window root = 0;
    int ignored = 0;
    unsigned buttons = 0;
    XQueryPointer(m_Display, around, &root, &place.child, &place.at.x, &place.at.y, &ignored, &ignored,
                  &buttons);
    return place;
}

/// While a knob is dragged, the plug-in hides the cursor and puts it back when it comes near an edge.
void XWindow::FollowCursor() {
    if (m_Lost) return;
    platform::cursor* const shape = platform::current_cursor();
    const bool hidden = platform::cursor_count(0) < 0;
    if (shape != m_Shape || hidden != m_Hidden) SetCursor(shape, hidden);
    const point wanted = platform::cursor_position();
    if (wanted == m_Pointer || !m_HasMouse) return;
    m_Pointer = wanted;
    m_FirstMotion = NextRequest(m_Display);
    XWarpPointer(m_Display, None, DefaultRootWindow(m_Display), 0, 0, 0, 0, wanted.x, wanted.y);
    XSync(m_Display, False);
}

void XWindow::SetCursor(platform::cursor* shape, bool hidden) {
    m_Shape = shape;
    m_Hidden = hidden;
    Cursor cursor;
    if (hidden) {
        const char empty[1] = {};
        const Pixmap none = XCreateBitmapFromData(m_Display, m_Window, empty, 1, 1);
        XColor black{};
        cursor = XCreatePixmapCursor(m_Display, none, none, &black, &black, 0, 0);
        XFreePixmap(m_Display, none);
    } else if (!(cursor = MakeOwnCursor(m_Display, platform::cursor_bytes(shape)))) {
        const auto kind = platform::shape_of(shape);
        cursor = XCreateFontCursor(
            m_Display, kind == platform::cursor_shape::west_east             ? XC_sb_h_double_arrow
                       : kind == platform::cursor_shape::north_south         ? XC_sb_v_double_arrow
                       : kind == platform::cursor_shape::northwest_southeast ? XC_bottom_right_corner
                                                                             : XC_left_ptr);
    }
    XDefineCursor(m_Display, m_Window, cursor);
    XFreeCursor(m_Display, cursor); // the window keeps it
}

// ---- The picture ----

void XWindow::Paint(const std::function<platform::rect(cairo_t*)>& draw) {
    if (m_Lost) return;
    cairo_t* const context = cairo_create(m_Picture);
    platform::rect drawn = draw(context);
    cairo_destroy(context);
    // Rounded, or turned, it may reach beyond the picture, and XPutImage would move what it shows.
    drawn = {std::max(drawn.left, 0), std::max(drawn.top, 0), drawn.right, drawn.bottom};
    if (!drawn.empty()) Show(drawn.left, drawn.top, drawn.width(), drawn.height());
    XFlush(m_Display); // else a small one waits for the next frame
}

/// In the display's own format, so that it only has to be copied.
cairo_surface_t* XWindow::NewPicture() const {
    const int depth = DefaultDepth(m_Display, DefaultScreen(m_Display));
    const cairo_format_t format = depth == 16   ? CAIRO_FORMAT_RGB16_565
                                  : depth == 30 ? CAIRO_FORMAT_RGB30
                                                : CAIRO_FORMAT_RGB24;
    return cairo_image_surface_create(format, m_Size.width, m_Size.height);
}

/// Without cairo, which never returns from a connection that is lost.
void XWindow::Show(int x, int y, int width, int height) {
    const int screen = DefaultScreen(m_Display);
    XImage image{};
    image.width = m_Size.width;
    image.height = m_Size.height;
    image.format = ZPixmap;
    image.data = reinterpret_cast<char*>(cairo_image_surface_get_data(m_Picture));
    image.byte_order = image.bitmap_bit_order = std::endian::native == std::endian::big ? MSBFirst : LSBFirst;
    image.bitmap_unit = image.bitmap_pad = 32;
    image.depth = DefaultDepth(m_Display, screen);
    image.bytes_per_line = cairo_image_surface_get_stride(m_Picture);
    image.bits_per_pixel = image.depth == 16 ? 16 : 32;
    XInitImage(&image);
    XPutImage(m_Display, m_Window, DefaultGC(m_Display, screen), &image, x, y, x, y, unsigned(width),
              unsigned(height));
}
