#pragma once
// Drag and drop: what is dragged, where it comes from, and the windows that take it. All of it happens on the
// thread of the window.

#include "Platform/names.h"
#include "Platform/user.h"

#include <atomic>
#include <string>
#include <string_view>

namespace platform {

namespace result {
enum : HRESULT {
    ok = 0,
    no = 1,
    drop,
    cancel,
    default_cursors,
    not_implemented = HRESULT(0x80004001),
    no_interface = HRESULT(0x80004002),
    no_advice = HRESULT(0x80040003),
    no_such_format = HRESULT(0x80040064),
    no_memory = HRESULT(0x8007000E),
    bad_argument = HRESULT(0x80070057),
};
}

// What is dragged

enum class clip : uint16_t { text = 1, files = 15 };
enum class medium_kind : uint32_t { none = 0, memory = 1, file = 2 };

struct data_format {
    clip format = clip::text;
    uint32_t aspect = 1; // the content itself
    int32_t index = -1;  // all of it
    medium_kind kind = medium_kind::memory;
};

struct data_medium {
    medium_kind kind = medium_kind::none;
    std::string memory{};
};

/// The memory of clip::files. Empty for a path that isn't UTF-8.
KELVO_API std::string list_of_files(const std::string& path);
/// What comes from another program may be anything: then it is empty.
KELVO_API std::string first_file(std::string_view list);

// Interfaces. Whoever gets one from a function releases it.

enum class interface_id { counted, data_object, format_list, drop_source, drop_target };

struct counted {
    /// Another interface of the same object, with a reference.
    virtual HRESULT query(interface_id, void*& out) = 0;
    virtual uint32_t add_reference() = 0; // both return how many there are now
    virtual uint32_t release() = 0;

protected:
    ~counted() = default;
};

struct format_list : counted {
    static constexpr auto id = interface_id::format_list;
    /// result::no: there were less.
    virtual HRESULT next(unsigned count, data_format* out, unsigned* copied) = 0;
    virtual HRESULT skip(unsigned count) = 0;
    virtual HRESULT reset() = 0;
    virtual HRESULT clone(format_list*& out) = 0;
};

struct data_object : counted {
    static constexpr auto id = interface_id::data_object;
    virtual HRESULT get(const data_format&, data_medium&) = 0;
    virtual HRESULT has(const data_format&) = 0;
    /// What it can give, or with `to_set` what it takes.
    virtual HRESULT formats(bool to_set, format_list*& out) = 0;

    // Few objects offer more.
    virtual HRESULT get_here(const data_format&, data_medium&) { return result::no_such_format; }
    virtual HRESULT canonical(const data_format&, data_format&) { return result::not_implemented; }
    virtual HRESULT set(const data_format&, const data_medium&) { return result::not_implemented; }
    virtual HRESULT advise(const data_format&, counted*, uint32_t&) { return result::no_advice; }
    virtual HRESULT unadvise(uint32_t) { return result::no_advice; }
    virtual HRESULT advices(counted*&) { return result::no_advice; }
};

struct drop_source : counted {
    static constexpr auto id = interface_id::drop_source;
    /// result::ok: it goes on; drop, cancel.
    virtual HRESULT goes_on(bool escape, bool left_button) = 0;
    virtual HRESULT feedback(effect) = 0;
};

/// The effect is what a drop would do.
struct drop_target : counted {
    static constexpr auto id = interface_id::drop_target;
    virtual HRESULT enter(data_object&, point on_screen, effect&) = 0;
    virtual HRESULT over(point on_screen, effect&) = 0;
    virtual HRESULT leave() = 0;
    virtual HRESULT drop(point on_screen, effect&) = 0;
};

/// Counts for a class that implements an interface. A new one has a reference.
template <class Interface> class counting : public Interface {
public:
    HRESULT query(interface_id id, void*& out) override {
        const bool known = id == interface_id::counted || id == Interface::id;
        out = known ? static_cast<Interface*>(this) : nullptr;
        if (known) add_reference();
        return known ? result::ok : result::no_interface;
    }
    uint32_t add_reference() override { return ++m_references; }
    uint32_t release() override {
        const uint32_t left = --m_references;
        if (!left) delete this;
        return left;
    }

protected:
    virtual ~counting() = default;

private:
    std::atomic<uint32_t> m_references = 1;
};

// Out of our windows

/// Lets the user drag it until he drops it somewhere, and returns what happened there.
KELVO_API effect drag(data_object&, drop_source&, effect allowed);

// Into our windows

/// The target stays until it is revoked, or the window is gone. false: no such window, or it has a target.
KELVO_API bool register_target(window*, drop_target&);
KELVO_API bool revoke_target(window*);

// For whoever feeds a drag in: a host, or a test. The window may be inside the one that takes it. Each
// returns what a drop would do there, or has done.
KELVO_API effect enter(window*, data_object&, point on_screen);
KELVO_API effect over(window*, point on_screen);
KELVO_API void leave(window*);
KELVO_API effect drop(window*, point on_screen);

} // namespace platform

// As public signatures spell them
using FORMATETC = platform::data_format;
using STGMEDIUM = platform::data_medium;
using IDataObject = platform::data_object;
using IDropSource = platform::drop_source;
using IEnumFORMATETC = platform::format_list;
