// Include ours first: Xlib defines None and other common words.
#include <PluginView/DragAndDrop.h>

#include "FileDrop.h"

#include <X11/Xatom.h>

#include <algorithm>
#include <charconv>
#include <string>
#include <utility>

namespace {

/// Empty: the address is not that of a file.
std::string PathOf(std::string_view address) {
    constexpr std::string_view scheme = "file://";
    if (!address.starts_with(scheme)) return {};
    address.remove_prefix(
        std::min(address.find('/', scheme.size()), address.size())); // behind the host's name
    std::string path;
    for (size_t i = 0; i < address.size(); ++i) {
        unsigned char byte = 0;
        const char* const digits = address.data() + i + 1;
        // Both characters must be hexadecimal digits. Otherwise, as in "%zz" or a "%4" at the end,
        // the percent sign is kept as it is.
        if (address[i] == '%' && i + 2 < address.size() &&
            std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
            path += char(byte);
            i += 2;
        } else {
            path += address[i];
        }
    }
    return path;
}

} // namespace

FileDrop::FileDrop(Display* display, Window window) : m_Display(display), m_Window(window) {
    // Xlib takes data of format 32 as an array of long, even where a long has 64 bits, so a
    // smaller type would not do.
    const long version = 5;
    XChangeProperty(display, window, Name("XdndAware"), XA_ATOM, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(&version), 1);
}

// True means that the event belonged to a drag and is dealt with. The data is requested at the
// first position; that position gets its answer only when the SelectionNotify arrives.
bool FileDrop::Handle(const XEvent& event) {
    if (event.type == SelectionNotify && event.xselection.selection == Name("XdndSelection")) {
        if (!m_IsAsked) return true; // it has left meanwhile
        m_Data = Read(event.xselection.property);
        Follow();
        return true;
    }
    if (event.type != ClientMessage) return false;
    const Atom message = event.xclient.message_type;
    const long* const data = event.xclient.data.l;
    if (message == Name("XdndEnter")) {
        // Clears what a drag without a proper end may have left, before the new source is stored.
        Leave();
        m_Source = Window(data[0]);
    } else if (message == Name("XdndPosition")) {
        // Both coordinates share one value, x in the upper half: 0x00640032 is x 100, y 50.
        m_At = {int(data[2] >> 16 & 0xFFFF), int(data[2] & 0xFFFF)};
        // One request per drag is enough. Moves that come before the data are answered too, with a
        // refusal, as Follow finds no target without m_Data.
        if (m_IsAsked) return Follow(), true;
        m_IsAsked = true;
        XConvertSelection(m_Display, Name("XdndSelection"), Name("text/uri-list"), Name("XdndSelection"),
                          m_Window, Time(data[3]));
    } else if (message == Name("XdndLeave")) {
        Leave();
    } else if (message == Name("XdndDrop")) {
        Drop();
    } else {
        return false;
    }
    return true;
}

// The action's index depends on the message: 4 in XdndStatus, 2 in XdndFinished. The other fields
// stay zero.
void FileDrop::Tell(const char* message, bool accepts, long action) const {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = m_Source;
    event.xclient.message_type = Name(message);
    event.xclient.format = 32;
    event.xclient.data.l[0] = long(m_Window);
    event.xclient.data.l[1] = accepts;
    event.xclient.data.l[action] = accepts ? long(Name("XdndActionCopy")) : 0;
    XSendEvent(m_Display, m_Source, False, NoEventMask, &event);
}

// Gives null when the source refused (no property), the data is not in bytes, or its first line is
// empty. An address that is no file's is passed on as text.
FileDrop::Data FileDrop::Read(Atom property) const {
    Atom type = 0;
    int format = 0;
    unsigned long size = 0, left = 0;
    unsigned char* bytes = nullptr;
    constexpr long most = 65536; // of four bytes each
    if (property)
        XGetWindowProperty(m_Display, m_Window, property, 0, most, True, AnyPropertyType, &type, &format,
                           &size, &left, &bytes);
    std::string address;
    if (format == 8) address.assign(reinterpret_cast<const char*>(bytes), size);
    if (bytes) XFree(bytes);
    address.resize(std::min(address.find_first_of("\r\n"), address.size())); // the first one of the list
    if (address.empty()) return nullptr;
    const std::string path = PathOf(address);
    FORMATETC kind{path.empty() ? platform::clip::text : platform::clip::files};
    STGMEDIUM medium{platform::medium_kind::memory, path.empty() ? address : platform::list_of_files(path)};
    IDataObject* data = nullptr;
    PluginViewManager::CreateDataObject(&kind, &medium, 1, &data);
    return Data(data);
}

/// The other program waits for an answer to each move.
void FileDrop::Follow() {
    platform::window* const now = m_Data ? platform::window_at(m_At) : nullptr;
    // Enter and leave go out only when the target changes, the old window first; over is asked at
    // every move, as the answer may depend on the place.
    if (now != m_Over) {
        if (m_Over) platform::leave(m_Over);
        if (now) platform::enter(now, *m_Data, m_At);
        m_Over = now;
    }
    Tell("XdndStatus", now && platform::over(now, m_At) != platform::effect::none, 4);
}

void FileDrop::Leave() {
    if (m_Over) platform::leave(m_Over);
    m_Over = nullptr;
    m_Data.reset();
    m_IsAsked = false;
}

/// Whoever gets the file may show a dialog, during which the host may close the window, and end this object.
/// The other program keeps the file until it hears from us.
void FileDrop::Drop() {
    // Emptied first, so that the Leave at the end doesn't also report a leave to the window that
    // got the drop.
    platform::window* const over = std::exchange(m_Over, nullptr);
    platform::window* const host = platform::root(over);
    // A dialog may let further events in, and another XdndEnter would replace m_Source; the answer
    // must still go to the program that dropped.
    const Window source = m_Source;
    const bool isTaken = over && platform::drop(over, m_At) != platform::effect::none;
    // From here on this object may no longer exist, so only locals are used before this return.
    if (over && !platform::is_window(host)) return;
    m_Source = source;
    Tell("XdndFinished", isTaken, 2);
    Leave();
}
