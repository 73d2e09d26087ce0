// Include ours first: Xlib defines None and other common words.
#include <Core/Utf8.h>
#include <Platform/input.h>

#include "Keys.h"

#include <X11/XKBlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

#include <algorithm>
#include <string>
#include <utility>

namespace keys = platform::keys;

namespace {

// Find() takes the first entry with the symbol. Keys that do the same share a code: both Shift
// keys give 16, and Home gives 36 on the keypad, too. Where the sides differ, as with Control, the
// second one is marked as extended.
constexpr struct {
    KeySym symbol;
    int code;
    bool extended = false; ///< the second key of its kind
} kKeys[] = {{XK_BackSpace, 8},
             {XK_Tab, 9},
             {XK_ISO_Left_Tab, 9},
             {XK_Return, 13},
             {XK_KP_Enter, 13, true},
             {XK_Escape, 27},
             {XK_space, 32},
             {XK_Prior, 33},
             {XK_Next, 34},
             {XK_End, 35},
             {XK_Home, 36},
             {XK_Left, 37},
             {XK_Up, 38},
             {XK_Right, 39},
             {XK_Down, 40},
             {XK_Insert, 45},
             {XK_Delete, 46},
             {XK_Help, 47},
             {XK_KP_Prior, 33},
             {XK_KP_Next, 34},
             {XK_KP_End, 35},
             {XK_KP_Home, 36},
             {XK_KP_Left, 37},
             {XK_KP_Up, 38},
             {XK_KP_Right, 39},
             {XK_KP_Down, 40},
             {XK_KP_Insert, 45},
             {XK_KP_Delete, 46},
             {XK_KP_Begin, 12},
             {XK_Shift_L, 16},
             {XK_Shift_R, 16},
             {XK_Control_L, 17},
             {XK_Control_R, 17, true},
             {XK_Alt_L, 18},
             {XK_Alt_R, 18, true},
             {XK_Super_L, 91},
             {XK_Super_R, 92},
             {XK_KP_Multiply, 106},
             {XK_KP_Add, 107},
             {XK_KP_Subtract, 109},
             {XK_KP_Decimal, 110},
             {XK_KP_Separator, 110},
             {XK_KP_Divide, 111},
             {XK_semicolon, 186},
             {XK_equal, 187},
             {XK_comma, 188},
             {XK_minus, 189},
             {XK_period, 190},
             {XK_slash, 191},
             {XK_grave, 192},
             {XK_bracketleft, 219},
             {XK_backslash, 220},
             {XK_bracketright, 221},
             {XK_apostrophe, 222}};

// Used in both directions: from X's state to the desktop's keys in FollowModifiers(), and from
// held keys back to a state in PassOn().
constexpr std::pair<unsigned, int> kModifiers[] = {{ShiftMask, keys::shift},
                                                   {ControlMask, keys::control},
                                                   {Mod1Mask, keys::alt},
                                                   {Mod4Mask, keys::left_win}};

// The index is the X key code less 24, and the zeros fill places that have no letter: code 38 is
// index 14, A, and code 52 is index 28, Z.
constexpr KeyCode kFirstPlace = 24;
constexpr char kPlaces[] = "QWERTYUIOP\0\0\0\0ASDFGHJKL\0\0\0\0\0ZXCVBNM"; // by X key code

// X's symbols for Latin letters and digits equal their ASCII codes, so a small letter is moved to
// its capital: a, 0x61, gives 0x41. Anything else gives 0.
int LetterOrDigit(KeySym s) {
    if (s >= XK_a && s <= XK_z) return int(s - XK_a + XK_A);
    return (s >= XK_A && s <= XK_Z) || (s >= XK_0 && s <= XK_9) ? int(s) : 0;
}

/// Takes the first character from the text.
char32_t TakeCharacter(std::string_view& text) {
    int32_t c = 0;
    const int64_t length =
        UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text.data()), int64_t(text.size()), c);
    // Text that can't be decoded is dropped as a whole. If it stayed, the loop in Handle() that
    // runs until the text is empty would not end.
    text.remove_prefix(length > 0 ? size_t(length) : text.size());
    return length > 0 ? char32_t(c) : 0;
}

} // namespace

Keys::Keys(Display* display, Window window) : m_Display(display) {
    XkbSetDetectableAutoRepeat(display, True, nullptr); // else each repetition comes with a release
    // The second attempt, without an external input method, is made if the first can't be opened.
    // If both fail, the context stays null and Handle() uses XLookupString instead.
    for (const char* method : {"", "@im=none"}) {
        XSetLocaleModifiers(method);
        if ((m_Method = XOpenIM(display, nullptr, nullptr, nullptr))) break;
    }
    if (m_Method)
        m_Context = XCreateIC(m_Method, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow,
                              window, nullptr);
}

Keys::~Keys() {
    // The context belongs to the method, so it has to go first.
    if (m_Context) XDestroyIC(m_Context);
    if (m_Method) XCloseIM(m_Method);
}

/// By what the key writes without modifiers; for other scripts by its Latin letter or its place.
Keys::Key Keys::Find(XKeyEvent& event) const {
    // Goes from the most certain answer to the least: letter or digit, keypad and function keys,
    // the table, the shifted digit, another layout's Latin letter, the place on the keyboard. What
    // is left becomes keys::text.
    const auto code = KeyCode(event.keycode);
    const int group = XkbGroupForCoreState(event.state);
    const KeySym plain = XkbKeycodeToKeysym(m_Display, code, group, 0);
    if (const int known = LetterOrDigit(plain)) return {known, false};
    KeySym meant = plain;
    // Without modifiers, a keypad key has its arrow or editing symbol. The lookup applies the
    // event's state, so that with Num Lock KP_Home becomes KP_7, which gives pad_0 + 7.
    if (IsKeypadKey(plain)) XLookupString(&event, nullptr, 0, &meant, nullptr); // by Num Lock
    if (meant >= XK_KP_0 && meant <= XK_KP_9) return {int(meant - XK_KP_0) + keys::pad_0, false};
    if (meant >= XK_F1 && meant <= XK_F15) return {int(meant - XK_F1) + keys::f1, false};
    for (const auto& key : kKeys)
        if (key.symbol == meant) return {key.code, key.extended};
    // The first digit key there writes "&" alone and "1" with Shift, so it counts as 1.
    const KeySym shifted = XkbKeycodeToKeysym(m_Display, code, group, 1);
    if (shifted >= XK_0 && shifted <= XK_9) return {int(shifted), false}; // a French keyboard's digits
    for (int other = 0; other < 4; ++other)
        if (const int known = LetterOrDigit(XkbKeycodeToKeysym(m_Display, code, other, 0)))
            return {known, false};
    // The range leaves out Latin-1 below it and the function keys above it. The Cyrillic letter
    // 0x6CA on key code 24, for example, gives index 0 and so Q.
    const bool otherScript = plain > 0xFF && plain < 0xFE00;
    const int place = code - kFirstPlace;
    if (otherScript && place >= 0 && place < int(sizeof kPlaces) && kPlaces[place])
        return {kPlaces[place], false};
    return {keys::text, false};
}

// Sends a press or a release just where the desktop's view differs from X's. The state of a key
// event is the one before it, so a press of Shift isn't in it yet and comes from Handle() itself.
void Keys::FollowModifiers(unsigned state) {
    for (const auto& [mask, code] : kModifiers)
        if (platform::key_down(code, true) != bool(state & mask)) platform::key(code, state & mask);
}

// Looks for X's number and not for the code, because two keys held together may share a code.
std::vector<Keys::Key>::iterator Keys::FindHeld(unsigned number) {
    return std::ranges::find(m_Held, number, [](const Key& key) { return key.pressed.keycode; });
}

void Keys::Handle(XKeyEvent& event) {
    FollowModifiers(event.state);
    if (event.type == KeyRelease) {
        const auto held = FindHeld(event.keycode);
        // The press went elsewhere, or SetFocus() has released the key already.
        if (held == m_Held.end()) return;
        // Uses the key as it was found at the press. A change of layout or Num Lock in between
        // thus can't release a different code from the one pressed. The entry is erased afterwards
        // because the call refers to it.
        Release(*held, event);
        m_Held.erase(held);
        return;
    }
    char buffer[256];
    KeySym symbol = 0;
    Status status = 0;
    const int length = m_Context
                           ? Xutf8LookupString(m_Context, &event, buffer, sizeof buffer, &symbol, &status)
                           : XLookupString(&event, buffer, sizeof buffer, &symbol, nullptr);
    // On an overflow the length is the one that would be needed, which may be beyond the buffer,
    // and the buffer has no valid text.
    std::string_view text(buffer, status == XBufferOverflow || length < 0 ? 0 : size_t(length));
    // Such text has no key behind it: each character gets a press and a release of its own, and
    // nothing is put into m_Held.
    if (event.keycode == 0) { // what an input method has composed
        while (!text.empty()) {
            platform::key(keys::text, true, false, TakeCharacter(text));
            platform::key(keys::text, false);
        }
        return;
    }
    auto held = FindHeld(event.keycode);
    // A repetition finds its entry and keeps the code from the first press. A new key goes to the
    // front, where PassOn() finds the latest of those with equal codes.
    if (held == m_Held.end()) held = m_Held.insert(m_Held.begin(), Find(event));
    // A new entry has key code 0 until here, and FindHeld() goes by this field. Repetitions
    // refresh it, so that PassOn() sends the latest press.
    held->pressed = event;
    const Key& key = *held;
    char32_t c = text.empty() ? 0 : TakeCharacter(text);
    const bool letter = key.code >= 'A' && key.code <= 'Z';
    const bool rightAlt = event.state & Mod5Mask;
    // Control turns letters into control characters, A into 1 for instance. These are dropped, but
    // what the right Alt key writes is kept even when Control is in the state.
    if (event.state & ControlMask && letter && !rightAlt) c = 0; // a shortcut, in any script
    // Keys from 186 up to keys::text are there for writing, and without a character their press
    // isn't handed on. Other keys are handed on with or without one.
    const bool writes = key.code >= 186 && key.code < keys::text;
    if (c || !writes) platform::key(key.code, true, key.extended, c);
}

void Keys::Release(const Key& key, const XKeyEvent& last) {
    platform::key(key.code, false, key.extended);
    // A window that was given the press by PassOn() gets the release as well, or the key would
    // seem stuck there.
    if (key.other) Send(KeyRelease, last, key.other);
}

void Keys::PassOn(int code, bool isRepeated, Window other) {
    // For a key that is still down, the real event is sent and the window noted, so that Release()
    // can send the other half later.
    if (const auto held = std::ranges::find(m_Held, code, &Key::code); held != m_Held.end()) {
        held->other = other;
        return Send(KeyPress, held->pressed, other);
    }
    if (isRepeated) return; // it has gone up since
    // The program has heard of modifiers that were pressed elsewhere.
    const auto isIt = [code](const auto& modifier) { return modifier.second == code; };
    // keys::text stands for no particular key, so there is nothing to look up for it.
    if (code == keys::text || std::ranges::any_of(kModifiers, isIt)) return;
    XKeyEvent event{}; // it was pressed in a page
    event.display = m_Display;
    event.root = DefaultRootWindow(m_Display);
    event.same_screen = True;
    // The lock keys and the current layout come from the server. The group has to be in the state
    // because Find() reads it from there to choose the symbols.
    XkbStateRec state{};
    XkbGetState(m_Display, XkbUseCoreKbd, &state);
    event.state = XkbBuildCoreState(state.mods, state.group);
    for (const auto& [mask, modifier] : kModifiers) // as they were when it was pressed
        if (platform::key_down(modifier)) event.state |= mask;
    for (const bool isOnKeypad : {false, true}) // arrows and their like are there, too, but may write digits
        for (event.keycode = 8; event.keycode < 256; ++event.keycode) {
            // Runs Find() backwards, by trying X's key codes from 8 to 255 until one gives the
            // wanted code. The first pass takes keys outside the keypad and the second those on
            // it. If none fits, nothing is sent.
            if (IsKeypadKey(XLookupKeysym(&event, 0)) != isOnKeypad || Find(event).code != code) continue;
            // The key isn't in m_Held, so no later release would reach the window: both halves are
            // sent at once.
            for (const int type : {KeyPress, KeyRelease}) Send(type, event, other);
            return;
        }
}

void Keys::EndAltAlone() {
    for (const Key& key : m_Held) {
        // Concerns an Alt whose press was given to another window. If it was kept here, that
        // window has no menu waiting for its release.
        if (key.code != keys::alt || !key.other) continue;
        XKeyEvent another = key.pressed;
        another.keycode = 8; // the first one, which no keyboard has
        Send(KeyRelease, another, key.other);
    }
}

/// To the program that has made the window, whatever it listens to there.
void Keys::Send(int type, const XKeyEvent& last, Window other) {
    XEvent event{};
    event.xkey = last;
    // Set after the copy, since the type shares its memory with the first field of the key event
    // and would be overwritten.
    event.type = type;
    event.xkey.window = other;
    event.xkey.subwindow = None;
    XSendEvent(last.display, other, False, NoEventMask, &event);
}

void Keys::SetFocus(bool has) {
    if (m_Context) has ? XSetICFocus(m_Context) : XUnsetICFocus(m_Context);
    // Releases once, when the focus is really lost. A release that still arrives afterwards finds
    // no entry in Handle() and is ignored.
    if (!has && m_HasFocus) {
        for (const Key& key : m_Held) Release(key, key.pressed);
        m_Held.clear();
        // Also lifts modifiers that were taken from an event's state and so have no entry in
        // m_Held.
        FollowModifiers(0);
    }
    m_HasFocus = has;
}
