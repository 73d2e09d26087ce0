/*
 * Sets, reads and frees the mouse cursor through the platform layer, and tracks in one shared flag
 * whether it is hidden. Hiding and showing first exchange this flag and touch the system's display
 * count only when the flag really changes, so repeated calls don't add up.
 */
#include "PluginView/Cursor.h"

#include "Core/Dictionary.h"
#include "Core/Errors.h"
#include "Platform/input.h"

#include <atomic>

namespace kvKelvoV13_1_0_186::Utils {

namespace {

int SetSystemCursor(platform::cursor_shape shape) {
    platform::set_cursor(platform::system_cursor(shape));
    return eNoErr;
}

/// One byte for the whole process; one of this module's own when there is no dictionary.
class KCHiddenState {
public:
    // m_State already points at m_Own when this body runs, so a missing shared block needs no
    // branch of its own. Only the first user clears the byte; a module that joins later must keep
    // the state that others have set.
    KCHiddenState() : m_Shared("HiddenCursorState", 1) {
        if (auto* shared = static_cast<uint8_t*>(m_Shared.GetPtr())) m_State = shared;
        if (m_Shared.GetNumUsers() <= 1) Set(false);
    }
    /// Returns what it was.
    bool Set(bool hidden) { return std::atomic_ref(*m_State).exchange(hidden) != 0; }
    bool Get() { return std::atomic_ref(*m_State).load() != 0; }

private:
    KCInnerProcessCommonPtr m_Shared;
    uint8_t m_Own = 0;
    uint8_t* m_State = &m_Own;
};

KCHiddenState& HiddenState() {
    static KCHiddenState state;
    return state;
}

} // namespace

int InitCursor() { return SetSystemCursor(platform::cursor_shape::arrow); }
int SetHorizontalResizeSystemCursor() { return SetSystemCursor(platform::cursor_shape::west_east); }
int SetVerticalResizeSystemCursor() { return SetSystemCursor(platform::cursor_shape::north_south); }
int SetHorizontalVerticalResizeSystemCursor() {
    return SetSystemCursor(platform::cursor_shape::northwest_southeast);
}

int SetCursor(KCCursorClass* cursor) {
    if (cursor) platform::set_cursor(cursor);
    return eNoErr;
}

KCCursorClass* GetCurrentCursor() { return platform::current_cursor(); }

int DisposeCursor(KCCursorClass* cursor) {
    platform::drop_cursor(cursor);
    return eNoErr;
}

int GetCursorPos(KCPoint2D<short>& position) {
    const platform::point p = platform::cursor_position();
    position = {static_cast<short>(p.x), static_cast<short>(p.y)};
    return eNoErr;
}

int MoveCursor(const KCPoint2D<short>& position) {
    platform::move_cursor({position.x, position.y});
    return eNoErr;
}

int HideCursor() {
    if (HiddenState().Set(true)) return eNoErr;
    // The count is lowered until it is negative: from 2 it goes through 1 and 0 to -1. ShowCursor
    // adds one, which gives 0, the least value at which the cursor shows.
    while (platform::cursor_count(-1) >= 0) {
    }
    return eNoErr;
}

int ShowCursor() {
    if (HiddenState().Set(false)) platform::cursor_count(+1);
    return eNoErr;
}

bool IsCursorHidden() { return HiddenState().Get(); }

} // namespace kvKelvoV13_1_0_186::Utils
