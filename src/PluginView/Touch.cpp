// Fingers on a view: the system's contacts become lists of KCTouchEvent.

#include "Platform/input.h"
#include "PluginView/PluginViewWin.h"
#include "PluginView/Posting.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace {

constexpr uint64_t kLongPressTimer = eMessageLongPress;
// A finger that drifts by 300, three whole pixels, still rests; at 301 it has moved.
constexpr int kRestingDistance = 300; ///< in hundredths of a pixel

// Swapping in null hands the window to one caller, so the timer is killed once and a second stop
// does nothing.
void StopLongPress() {
    if (platform::window* const waiting = KCPluginViewWin::staticTouchTimer.exchange(nullptr))
        platform::kill_timer(waiting, kLongPressTimer);
}

// One timer serves all the views, so a start takes it away from whichever window had it. The
// callback finds the view again through the window's user data and does nothing when that is null.
void StartLongPress(platform::window* window) {
    StopLongPress();
    KCPluginViewWin::staticTouchTimer = window;
    platform::set_timer(window, kLongPressTimer, 500, [](platform::window* w, uint32_t, uint64_t, uint32_t) {
        const auto* const view =
            reinterpret_cast<KCPluginViewWin*>(platform::word(w, platform::field::user_data));
        if (view) KCPluginViewWin::TouchTimerCallback(reinterpret_cast<int64_t>(&view->touchDown));
    });
}

} // namespace

std::atomic<platform::window*> KCPluginViewWin::staticTouchTimer;

void KCPluginViewWin::TouchTimerCallback(int64_t touchDown) {
    // Stopped before posting, so that one rest gives one message.
    StopLongPress();
    const auto& down = *reinterpret_cast<const KSTouchDown*>(touchDown);
    platform::post(down.window, eMessageLongPress, 0, down.touchID);
}

void KCPluginViewWin::TakeTouches(uint64_t count, int64_t contacts) {
    std::vector<platform::contact> fingers(std::min<uint64_t>(count, UINT16_MAX));
    if (!platform::touch_contacts(contacts, fingers)) fingers.clear();
    // The handle is closed even when the contacts couldn't be read; an empty list is posted then.
    platform::close_touch(contacts);

    auto touches = std::make_unique<Utils::KCStMemObj>();
    Utils::KCStMemObjVec<KCTouchEvent> list(*touches);
    list.reserve(fingers.size());
    for (const platform::contact& finger : fingers) {
        if (finger.flags & platform::touch_down) {
            // Only the first contact of the list starts the wait; a later one that goes down ends
            // it.
            touchDown = {window, finger.x, finger.y, int(finger.id)};
            &finger == fingers.data() ? StartLongPress(window) : StopLongPress(); // one finger rests
        }
        // Widened to 64 bits before subtracting, so that coordinates far apart don't overflow. 250
        // across and 280 down count as 280, the larger of the two, and the finger still rests.
        const int64_t dx = int64_t(finger.x) - touchDown.x, dy = int64_t(finger.y) - touchDown.y;
        const bool moved =
            finger.flags & platform::touch_moved && std::max(std::abs(dx), std::abs(dy)) > kRestingDistance;
        if (moved || finger.flags & platform::touch_up) StopLongPress();

        KCTouchEvent touch;
        touch.touchID = int(finger.id);
        touch.flags = finger.flags;
        platform::point at{finger.x / 100, finger.y / 100};
        platform::to_client(window, at);
        touch.location = {short(at.x), short(at.y)};
        touch.source = int64_t(finger.source);
        list.push_back(touch);
    }
    // After a successful post the receiver owns the list; otherwise it is deleted here.
    if (platform::post(window, eMessageTouchList, 0, reinterpret_cast<int64_t>(touches.get())))
        touches.release();
}

void KCPluginViewWin::HandleLongPress(int touchID) const {
    KCTouchEvent touch;
    touch.touchID = touchID;
    touch.flags = KCTouchEvent::eLongPress;
    Utils::KCStMemObj touches(&touch, sizeof touch);
    dispatcher->HandleTouch(&touches);
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
