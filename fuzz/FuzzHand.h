#pragma once

#include "FuzzWindow.h"
#include "Platform/input.h"

#include <array>
#include <set>

/// A user's hand, with a mouse, three fingers and some keys: it presses only what is up, and lets go of what
/// is down. Points are those of the screen.
class FuzzHand {
public:
    static constexpr uint32_t kNumFingers = 3;

    // The mouse
    void Press(platform::button which, platform::point at,
               platform::mouse_kind kind = platform::mouse_kind::down) {
        if (m_Pressed.insert(which).second) platform::mouse(nullptr, kind, at, which);
    }
    void LetGo(platform::button which, platform::point at) {
        if (m_Pressed.erase(which)) platform::mouse(nullptr, platform::mouse_kind::up, at, which);
    }
    bool IsPressing() const { return !m_Pressed.empty(); }

    // The keys
    static void Type(int which) {
        using namespace platform::keys;
        constexpr int kKeys[] = {tab, enter, escape, up, down, left, right, space, '5', '7', 'X', del};
        const int code = kKeys[size_t(which) % std::size(kKeys)];
        platform::key(code, true);
        platform::key(code, false);
    }
    /// Shift, Ctrl or Alt.
    static void Hold(int which, bool down) { platform::key(platform::keys::shift + which % 3, down); }

    /// `change`: down, moved or up. A window hears of all fingers that landed on it.
    void Touch(uint32_t finger, uint32_t change, platform::point at) {
        const bool isNew = change == platform::touch_down;
        const auto find = [finger](KSTouched& window) {
            return std::ranges::find(window.fingers, finger, &platform::contact::id);
        };
        auto window = std::ranges::find_if(m_Touched,
                                           [&](KSTouched& each) { return find(each) != each.fingers.end(); });
        if ((window == m_Touched.end()) != isNew) return;
        if (isNew) window = m_Touched.begin() + (at.x >= FuzzWindow::kWidth);
        std::vector<platform::contact>& fingers = window->fingers;
        const uint32_t primary = fingers.empty() ? platform::touch_primary : 0;
        if (primary) window->on = platform::window_at(at);
        if (isNew) fingers.push_back({.id = finger, .flags = primary});
        for (platform::contact& each : fingers)
            each.flags = (each.flags & platform::touch_primary) | platform::touch_in_range;
        const auto changed = find(*window);
        changed->x = at.x * 100;
        changed->y = at.y * 100;
        changed->flags |= change;
        platform::touch(window->on, fingers);
        if (change == platform::touch_up) fingers.erase(changed);
    }

    void LetGoOfAll() {
        const platform::point at = platform::cursor_position();
        for (int key = 0; key < 3; ++key)
            if (platform::key_down(platform::keys::shift + key, true)) Hold(key, false);
        for (uint32_t finger = 0; finger < kNumFingers; ++finger) Touch(finger, platform::touch_up, at);
        while (!m_Pressed.empty()) LetGo(*m_Pressed.begin(), at);
    }

private:
    struct KSTouched {
        std::vector<platform::contact> fingers;
        platform::window* on = nullptr; ///< where the first one landed
    };

    std::set<platform::button> m_Pressed;
    std::array<KSTouched, 2> m_Touched; ///< the left and the right window
};
