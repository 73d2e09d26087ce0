/*
 * Packs a path into a dropped-files list and reads one back, runs drags that start here, and
 * passes drags from outside to the target registered on a window or its nearest ancestor. The
 * target hangs on the window as a property, which every step looks up afresh. A drag is fed in as
 * enter, then over, then drop or leave; only enter hands over the data, so a target that needs it
 * later must remember it.
 */
#include "Platform/exchange.h"

#include "Platform/errors.h"
#include "Platform/inner/desktop.h"
#include "Platform/input.h"

#include <algorithm>
#include <boost/locale/encoding_utf.hpp>
#include <cstring>
#include <memory>

namespace platform {

namespace {

constexpr const char* target_property = "Drop Target";

/// Comes before the names, the last of which is empty.
struct list_header {
    uint32_t offset = sizeof(list_header); // of the first name
    point at{};
    uint32_t on_frame = 0;
    uint32_t wide = 0; // names are UTF-16, otherwise UTF-8
};
static_assert(sizeof(list_header) == 20);

struct releaser {
    void operator()(counted* c) const { c->release(); }
};
using kept_target = std::unique_ptr<drop_target, releaser>;

/// With a reference: a target may go while it is called.
kept_target target_at(window* w) {
    void* found = nullptr;
    while (w && !(found = property(w, target_property))) w = parent(w);
    // The property holds what register_target stored, a drop_target*, so the cast must name that
    // same type.
    auto* target = static_cast<drop_target*>(found);
    if (target) target->add_reference();
    return kept_target(target);
}

} // namespace

std::string list_of_files(const std::string& path) {
    try {
        const auto name = boost::locale::conv::utf_to_utf<char16_t>(path, boost::locale::conv::stop);
        const list_header header{.wide = 1};
        // The two extra units stay 0: one ends the name, the other is the empty name that ends the
        // list. "/a" takes 20 + (2 + 2) * 2 = 28 bytes.
        std::string list(sizeof header + (name.size() + 2) * sizeof(char16_t), '\0');
        std::memcpy(list.data(), &header, sizeof header);
        std::memcpy(list.data() + sizeof header, name.data(), name.size() * sizeof(char16_t));
        return list;
    } catch (const boost::locale::conv::conversion_error&) {
        return {};
    }
}

std::string first_file(std::string_view list) {
    list_header header;
    if (list.size() < sizeof header) return {};
    std::memcpy(&header, list.data(), sizeof header);
    list.remove_prefix(sizeof header);
    if (!header.wide) return std::string(list.substr(0, list.find('\0')));

    // The division drops an odd last byte; copying into a new string also avoids reading
    // misaligned char16_t.
    std::u16string name(list.size() / sizeof(char16_t), u'\0');
    std::memcpy(name.data(), list.data(), name.size() * sizeof(char16_t));
    // Without a terminator find gives npos, and min then keeps the whole name.
    name.resize(std::min(name.find(u'\0'), name.size()));
    try {
        return boost::locale::conv::utf_to_utf<char>(name, boost::locale::conv::stop);
    } catch (const boost::locale::conv::conversion_error&) {
        return {};
    }
}

effect drag(data_object& data, drop_source& source, effect allowed) {
    release_capture(); // the release is the drop's
    const effect done = [&] {
        // Held only inside this lambda, so it has ended before the source is asked below.
        const inner::mouse_taken mouse;
        return current_user().drag(data);
    }();
    if (source.goes_on(key_down(keys::escape, true), key_down(keys::left_button, true)) == result::cancel)
        return effect::none;
    // Keeps only the bits that the caller allowed: 2 with 1 allowed gives 0.
    return effect(uint32_t(done) & uint32_t(allowed));
}

bool register_target(window* w, drop_target& target) {
    if (!is_window(w)) return fail(error_bad_window);
    // Only the window itself is checked, so a child may have its own target inside a parent that
    // has one. No reference is taken here: the target must outlive its registration.
    if (property(w, target_property)) return fail(error_exists);
    return set_property(w, target_property, &target);
}

bool revoke_target(window* w) { return remove_property(w, target_property) || fail(error_bad_argument); }

effect enter(window* w, data_object& data, point at) {
    effect wanted = effect::none;
    if (const kept_target target = target_at(w)) target->enter(data, at, wanted);
    return wanted;
}

effect over(window* w, point at) {
    effect wanted = effect::none;
    if (const kept_target target = target_at(w)) target->over(at, wanted);
    return wanted;
}

void leave(window* w) {
    if (const kept_target target = target_at(w)) target->leave();
}

effect drop(window* w, point at) {
    // Asks once more at the final point. A refusal ends the drag with leave; otherwise the target
    // gets its own answer as the starting value of the effect and may change it.
    effect done = over(w, at);
    if (done == effect::none) {
        leave(w);
    } else if (const kept_target target = target_at(w)) {
        target->drop(at, done);
    }
    return done;
}

} // namespace platform
