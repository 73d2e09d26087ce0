/*
 * Takes files dropped on a view and drags one file out of it. On the way in, KCTDropTarget gets a
 * path from the dragged data once on entry, keeps it in m_Path and then asks the view by messages
 * whether it takes the file. On the way out, BeginDragFilePath wraps the path in a data object,
 * pairs it with a drop source and lets the platform run the drag. The objects are reference
 * counted, and a registered target is held in the view's dropTarget until it is unregistered.
 */
#include "PluginView/DragAndDrop.h"

#include "Core/Errors.h"
#include "Core/MemObj.h"
#include "Core/Utf8.h"
#include "Platform/windows.h"
#include "PluginView/PluginView.h"
#include "PluginView/PluginViewWin.h"
#include "PluginView/Posting.h"
#include "XML/PugiXML.h"

#include <algorithm>
#include <new>
#include <utility>
#include <vector>

namespace kvKelvoV13_1_0_186::PluginViewManager {

namespace result = platform::result;
using platform::clip;
using platform::effect;

namespace {

constexpr int kLongestPath = 1022; ///< in bytes on the way in, in characters on the way out
constexpr int64_t kDragHasLeft = -1;
constexpr size_t kReplySize = 1024; ///< its last byte says whether the view takes the file

/// A link to our web site, or the file that a description of regions names.
std::string PathInText(std::string text) {
    constexpr const char* blanks = " \t\r\n\f\v";
    // find gives npos when there is no zero byte, and min then keeps the whole text. With 8 bytes
    // and the first zero at index 5, 5 remain.
    text.resize(std::min(text.find('\0'), text.size()));
    text.erase(0, text.find_first_not_of(blanks));
    // For text made of blanks alone the line above has erased everything; npos + 1 is then 0, and
    // erasing from 0 in an empty string is allowed.
    text.erase(text.find_last_not_of(blanks) + 1);
    if (IsValidKelvoURL(text)) return text;

    std::string path;
    pugi::xml_document document;
    if (PugiXML::read_xml_from_string(text, document) != 0) return path;
    // Each named region overwrites the path, so the last one with a filename wins; a region
    // without one changes nothing.
    for (const pugi::xml_node region : document.document_element().children("region"))
        if (const pugi::xml_node name = region.child("filename")) path = name.text().get();
    return path;
}

bool Matches(const FORMATETC& a, const FORMATETC& b) {
    return a.format == b.format && a.aspect == b.aspect && a.kind == b.kind;
}

class CEnumFormatEtc final : public platform::counting<IEnumFORMATETC> {
public:
    explicit CEnumFormatEtc(std::vector<FORMATETC> formats) : m_Formats(std::move(formats)) {}

    // Fewer formats than asked for is no error but result::no. With 3 formats, asking for 2 twice
    // gives 2 with ok, then 1 with no.
    HRESULT next(unsigned count, FORMATETC* out, unsigned* copied) override {
        unsigned done = 0;
        for (; done < count && m_Next < m_Formats.size(); ++done) out[done] = m_Formats[m_Next++];
        if (copied) *copied = done;
        return done == count ? result::ok : result::no;
    }
    HRESULT skip(unsigned count) override {
        // m_Next may go past the end; next compares it with the size before reading, so it then
        // copies nothing.
        m_Next += count;
        return m_Next <= m_Formats.size() ? result::ok : result::no;
    }
    HRESULT reset() override {
        m_Next = 0;
        return result::ok;
    }
    HRESULT clone(IEnumFORMATETC*& out) override {
        auto* copy = new CEnumFormatEtc(m_Formats);
        copy->m_Next = m_Next;
        out = copy;
        return result::ok;
    }

private:
    std::vector<FORMATETC> m_Formats;
    size_t m_Next = 0;
};

// Two lists of equal length run in parallel: the medium at an index belongs to the format at that
// index.
class KCTDataObject final : public platform::counting<IDataObject> {
public:
    KCTDataObject(const FORMATETC* formats, const STGMEDIUM* media, unsigned count)
        : m_Formats(formats, formats + count), m_Media(media, media + count) {}

    HRESULT get(const FORMATETC& format, STGMEDIUM& medium) override {
        const STGMEDIUM* found = Find(format);
        if (!found || found->kind != platform::medium_kind::memory) return result::no_such_format;
        medium = *found;
        return result::ok;
    }
    HRESULT has(const FORMATETC& format) override {
        return Find(format) ? result::ok : result::no_such_format;
    }
    HRESULT formats(bool toSet, IEnumFORMATETC*& out) override {
        out = nullptr;
        if (toSet) return result::not_implemented;
        // CreateEnumFormatEtc refuses an empty list, so an object without formats answers
        // bad_argument and out stays null.
        return CreateEnumFormatEtc(unsigned(m_Formats.size()), m_Formats.data(), &out);
    }

private:
    const STGMEDIUM* Find(const FORMATETC& wanted) const {
        for (size_t i = 0; i < m_Formats.size(); ++i)
            if (Matches(m_Formats[i], wanted)) return &m_Media[i];
        return nullptr;
    }

    std::vector<FORMATETC> m_Formats;
    std::vector<STGMEDIUM> m_Media;
};

class KCTDropSource final : public platform::counting<IDropSource> {
public:
    HRESULT goes_on(bool escape, bool leftButton) override {
        if (escape) return result::cancel;
        return leftButton ? result::ok : result::drop;
    }
    HRESULT feedback(effect) override { return result::default_cursors; }
};

template <class Object, class Interface, class... Arguments>
HRESULT Create(Interface** out, Arguments&&... arguments) {
    if (!out) return result::bad_argument;
    *out = new (std::nothrow) Object(std::forward<Arguments>(arguments)...);
    return *out ? result::ok : result::no_memory;
}

} // namespace

/// Tells a view about the file that is dragged over it. Any call to the view may be its last.
class KCTDropTarget final : public platform::counting<platform::drop_target> {
public:
    explicit KCTDropTarget(KSPluginView* view) : m_View(view) {}

    HRESULT enter(IDataObject& data, platform::point, effect& wanted) override {
        STGMEDIUM medium;
        // A drag that offers both is judged by its files; text is asked for only when they are
        // missing. If both fail, the path is empty, which switches off the later steps.
        HRESULT error = data.get({clip::files}, medium);
        if (error == result::ok) {
            m_Path = platform::first_file(medium.memory);
        } else {
            error = data.get({clip::text}, medium);
            m_Path = error == result::ok ? PathInText(std::move(medium.memory)) : "";
        }
        if (m_Path.size() > size_t{kLongestPath}) m_Path.clear(); // a part of it would be another file
        wanted = m_Path.empty() ? effect::none : effect::copy;
        return error;
    }

    HRESULT over(platform::point at, effect& wanted) override {
        // An empty path skips the question to the view. After AskView nothing of this object is
        // read, because the view may have gone during the call, and this target with it.
        wanted = !m_Path.empty() && AskView(m_Path.c_str(), PointInView(at)) ? effect::copy : effect::none;
        return result::ok;
    }

    HRESULT leave() override {
        if (!m_Path.empty()) AskView("", kDragHasLeft);
        return result::ok;
    }

    HRESULT drop(platform::point at, effect&) override {
        if (!m_Path.empty())
            platform::send(Window(), eMessageFileDrop, reinterpret_cast<uint64_t>(m_Path.c_str()),
                           PointInView(at));
        return result::ok;
    }

private:
    platform::window* Window() const {
        void* window = nullptr;
        GetNativeView(m_View, window);
        return static_cast<platform::window*>(window);
    }
    int64_t PointInView(platform::point at) const {
        platform::to_client(Window(), at);
        return platform::pack(at);
    }
    /// Whether it would take the file.
    bool AskView(const char* path, int64_t point) const {
        void* reply = reinterpret_cast<void*>(
            platform::send(Window(), eMessageFileDragOver, reinterpret_cast<uint64_t>(path), point));
        // No reply means no. Otherwise the block is ours to free: its byte at index 1023 holds the
        // answer and must be read before DisposeKTPtr.
        if (!reply) return false;
        const bool accepted = static_cast<const char*>(reply)[kReplySize - 1] != 0;
        Utils::DisposeKTPtr(reply);
        return accepted;
    }

    KSPluginView* m_View;
    std::string m_Path; ///< empty: nothing that the view could take
};

int RegisterOsForDragAndDrop(KSPluginView* const view) {
    void* window = nullptr;
    if (const int error = GetNativeView(view, window)) return error;
    // The reference made here passes to the view's dropTarget; if registration fails it is
    // released at once, and dropTarget stays as it was.
    auto* target = new KCTDropTarget(view);
    if (!platform::register_target(static_cast<platform::window*>(window), *target)) {
        target->release();
        return LastSystemError();
    }
    KCPluginViewWin::Of(view)->dropTarget = target;
    return eNoErr;
}

int UnregisterOsForDragAndDrop(KSPluginView* const view) {
    if (!view) return eNoErr;
    void* window = nullptr;
    GetNativeView(view, window);
    // Revoked before the release, so that the platform lets go of the target before our reference
    // to it ends. The exchange leaves null behind, so a second call releases nothing.
    platform::revoke_target(static_cast<platform::window*>(window));
    if (KCTDropTarget* target = std::exchange(KCPluginViewWin::Of(view)->dropTarget, nullptr))
        target->release();
    return eNoErr;
}

void BeginDragFilePath(std::string& path) {
    FORMATETC format{clip::files};
    STGMEDIUM medium{platform::medium_kind::memory, platform::list_of_files(path)};
    // The limit counts characters, not bytes: 600 characters of two bytes each are 1200 bytes and
    // pass.
    if (path.empty() || medium.memory.empty() || UTF8CharCount(path.c_str()) > kLongestPath) return;
    IDataObject* data;
    IDropSource* source;
    if (CreateDataObject(&format, &medium, 1, &data) != result::ok) return;
    // data exists from here on, so it is released even when there is no source. The drag runs
    // until goes_on answers drop or cancel, and both objects must live that long.
    if (CreateDropSource(&source) == result::ok) {
        platform::drag(*data, *source, effect::copy);
        source->release();
    }
    data->release();
}

HRESULT CreateDataObject(FORMATETC* formats, STGMEDIUM* media, unsigned count, IDataObject** out) {
    return Create<KCTDataObject>(out, formats, media, count);
}
HRESULT CreateDropSource(IDropSource** out) { return Create<KCTDropSource>(out); }
HRESULT CreateEnumFormatEtc(unsigned count, FORMATETC* formats, IEnumFORMATETC** out) {
    if (!count || !formats) return result::bad_argument;
    return Create<CEnumFormatEtc>(out, std::vector(formats, formats + count));
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
