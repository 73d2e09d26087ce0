/*
 * Puts a web page into a window of its own that goes along with the plug-in's window.
 * `webview_init` makes the window, stores the record in its user data and asks the engine for the
 * page; the handler then loads the address, shows the window once the page has loaded, and carries
 * messages and keys to the plug-in. Window procedure, handler and owner's hook find the record
 * through that user data, which is cleared when the window is destroyed. `webview_exit` closes the
 * page at once but leaves the freeing to the window's last message.
 */
#include "PluginView/Web/WebViewHost.h"

#include "Core/Errors.h"
#include "Core/System.h"
#include "Files/File.h"
#include "Platform/process.h"
#include "Platform/threads.h"
#include "Platform/web_view.h"
#include "Platform/windows.h"
#include "PluginView/PluginView.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <utility>

namespace kvKelvoV13_1_0_186::PluginViewManager {

using platform::window;

namespace {

constexpr const char* kWindowClass = "kvKelvoV13_1_0_186web view window";
constexpr uint32_t kDispatchAsync = 0x8002; ///< a: KTWebViewFunction, b: std::string* to delete
// Ties a page's `window.external.BrowserToPVM(s)` to the engine's own channel, whose texts arrive
// in `message`.
constexpr const char* kBridge = "window.external={BrowserToPVM:s=>window.chrome.webview.postMessage(s)}";
constexpr int kSpaceBar = 32;

std::atomic<int> g_NumViews = 0; ///< in use, on any threads

/// Null for a window without one. Windows are looked up anew after everything that runs messages.
webview* RecordOf(window* host) {
    return reinterpret_cast<webview*>(platform::word(host, platform::field::user_data));
}

/// A path becomes an address.
std::string ToAddress(const std::string& url) { return url.starts_with('/') ? platform::file_url(url) : url; }

window* GetViewWindow(KSPluginView* view) {
    void* native = nullptr;
    GetNativeView(view, native);
    return static_cast<window*>(native);
}

FM::KCStPath GetUserDataFolder() {
    // The process id in the name keeps the caches of two running processes apart, so deleting this
    // folder leaves the other's alone.
    const KCFixedString<127> name = KCFixedString<127>("Caches/")
                                    << Utils::GetCurrentProcessID() << "kvKelvoV13_1_0_186";
    return FM::KCStPath(eUserDomain, eKelvoAppDataFolder, name.c_str());
}

} // namespace

/// Hears of the page.
class KCWebview2ComHandler : public platform::page_events {
public:
    window* m_Window = nullptr;
    std::string m_URL;

    void ready() override;
    void navigated() override;
    void message(const std::string& text) override;
    bool key(int code, bool down) override;
};

struct webview_host {
    window* handle = nullptr;
    window* owner = nullptr; ///< with our hook
    platform::page* page = nullptr;
    KCWebview2ComHandler handler;
    bool isNavigated = false, isClosing = false;

    bool isFullScreen = false; ///< and what it was before
    uint64_t style = 0, extendedStyle = 0;
    platform::rect bounds;
};

// ---- What the page does ----

void KCWebview2ComHandler::ready() {
    const webview* view = RecordOf(m_Window);
    // `webview_exit` and `OnDestroyed` set the page to null, so an engine that gets ready after
    // them loads nothing.
    if (!view || !view->host->page) return;
    platform::web_engine& engine = platform::current_web_engine();
    // Has to come before `navigate`, or the first page could start without the bridge.
    engine.at_start(view->host->page, kBridge);
    engine.navigate(view->host->page, m_URL);
}

void KCWebview2ComHandler::navigated() {
    const webview* view = RecordOf(m_Window);
    if (!view) return;
    view->host->isNavigated = true;
    // Showing runs messages, and one of them may free the record with this handler in it, so the
    // window is kept in a local.
    window* const shown = m_Window;
    platform::show(shown, true);
    platform::set_focus(shown);
}

void KCWebview2ComHandler::message(const std::string& text) {
    window* const host = m_Window; // this object may be gone after the callback
    const std::string own = text;
    webview* view = RecordOf(host);
    if (!view || view->host->isClosing) return;
    // The space bar goes to the plug-in's window as a key press; the callback doesn't hear of it.
    if (own == "spaceBar") {
        if (window* target = GetViewWindow(view->pluginView))
            platform::post(target, platform::msg::key_down, kSpaceBar);
    } else if (view->messageCallback) {
        const char* result = nullptr;
        view->messageCallback(view, own.c_str(), &result);
    }
    // The callback may have ended the view, so the record is looked up again before the page gets
    // its own text back.
    view = RecordOf(host);
    if (view && view->host->page) platform::current_web_engine().tell(view->host->page, own);
}

bool KCWebview2ComHandler::key(int code, bool down) {
    const webview* view = RecordOf(m_Window);
    // There is no target while the page's text has the focus or the plug-in has no native window;
    // the key is then not sent on, and the answer is false.
    window* target = view && !view->htmlTextInFocus ? GetViewWindow(view->pluginView) : nullptr;
    if (!target) return false;
    platform::send(target, down ? platform::msg::key_down : platform::msg::key_up, uint64_t(code));
    return true;
}

// ---- The window ----

namespace {

/// While the plug-in's window waits for a dialog, the page waits below it.
void Enable(window* host, bool enabled) {
    // A window that merely stops being top-most still stands in front of the ordinary ones, so a
    // disabled page is moved to the bottom in a second step.
    platform::raise(host, enabled ? platform::order::top_most : platform::order::not_top_most);
    if (!enabled) platform::raise(host, platform::order::bottom);
    platform::enable(host, enabled);
}

/// The plug-in's window takes the page's window along.
int64_t WebViewOwnerSubclassProc(window* owner, uint32_t number, uint64_t a, int64_t b, uint64_t id, void*) {
    auto* host = reinterpret_cast<window*>(id);
    const webview* view = RecordOf(host);
    // The hook's id is the page's window. A hook may outlast the tie between the two windows, so
    // only the present owner's messages count.
    if (view && platform::owner(host) == owner) {
        if (number == platform::msg::enable) Enable(host, a != 0);
        // Without this check, showing the owner would also show a page that hasn't loaded yet.
        if (number == platform::msg::show && view->host->isNavigated) platform::show(host, a != 0);
    }
    return platform::next_hook(owner, number, a, b);
}

/// At each showing: a hidden page has no owner, and may have outlived the last one.
void JoinOwner(webview* view) {
    webview_host& host = *view->host;
    window* const owner = platform::root(GetViewWindow(view->pluginView));
    if (platform::parent(host.handle) || !platform::set_owner(host.handle, owner)) return;
    const auto id = reinterpret_cast<uint64_t>(host.handle);
    if (host.owner != owner) platform::remove_hook(host.owner, WebViewOwnerSubclassProc, id);
    platform::add_hook(owner, WebViewOwnerSubclassProc, id, nullptr);
    host.owner = owner;
    // The hook hears only of later changes, so the owner's present state is taken over by hand.
    if (owner) Enable(host.handle, platform::is_enabled(owner));
}

/// What other threads have posted and nobody will run.
void FreeQueuedScripts(window* host) {
    // Looked at before it is taken: a quit message can come through whatever range is asked for,
    // and removing it here would lose it.
    for (platform::message m; platform::peek_message(m, false, host, kDispatchAsync, kDispatchAsync) &&
                              m.number == kDispatchAsync;) {
        platform::peek_message(m, true, host, kDispatchAsync, kDispatchAsync);
        delete reinterpret_cast<std::string*>(m.b);
    }
}

void Free(webview* view) {
    delete view->host;
    delete view;
}

void OnDestroyed(window* handle, webview* view) {
    FreeQueuedScripts(handle);
    webview_host* host = view->host;
    if (host->owner)
        platform::remove_hook(host->owner, WebViewOwnerSubclassProc, reinterpret_cast<uint64_t>(handle));
    // The member is null before `close` runs, so that code called from there no longer finds the
    // page.
    if (host->page) platform::current_web_engine().close(std::exchange(host->page, nullptr));
    // Cleared before the record may be deleted, so that later lookups by this window give null and
    // not a dangling pointer.
    platform::set_word(handle, platform::field::user_data, 0);
    if (host->isClosing) Free(view); // else `webview_exit` is still to come
}

int64_t WebViewWindowProc(window* handle, uint32_t number, uint64_t a, int64_t b) {
    using namespace platform;
    webview* view = RecordOf(handle);
    if (!view) return default_processing(handle, number, a, b);
    switch (number) {
    case kDispatchAsync: {
        // Takes over the string that `webview_dispatch_async` released, and deletes it after the
        // call.
        const std::unique_ptr<std::string> text(reinterpret_cast<std::string*>(b));
        reinterpret_cast<KTWebViewFunction>(a)(view, text->c_str());
        return 1;
    }
    case msg::activate:
        if (!(a & 0xFFFF) || !is_enabled(handle)) break;
        raise(handle, order::top_most);
        return 0;
    case msg::activate_application:
        raise(handle, a && is_enabled(handle) ? order::top_most : order::not_top_most);
        break;
    case msg::close:
        // This is the close that `webview_exit` has posted; the callbacks are null by then, so
        // nobody is asked.
        if (view->host->isClosing) {
            destroy_window(handle);
            return 1;
        }
        if (view->closeCallback) return view->closeCallback(view);
        break;
    case msg::size_limits: {
        // At 144 DPI the scale is 1.5, so a minSize of 400 by 300 becomes 600 by 450 pixels.
        const auto pixels = [scale = dpi(handle) / 96.0](KCPoint2D<short> size) {
            return extent{int(size.x * scale), int(size.y * scale)};
        };
        *reinterpret_cast<size_range*>(b) = {pixels(view->minSize), pixels(view->maxSize)};
        return 0;
    }
    case msg::show:
        if (a) JoinOwner(view);
        break;
    case msg::title_double: place(handle, {0, 0, view->width, view->height}, place_no_move); return 0;
    // The record may be deleted in here; from then on only the handle is used.
    case msg::non_client_destroy: OnDestroyed(handle, view); break;
    default: break;
    }
    return default_processing(handle, number, a, b);
}

} // namespace

int webview_init(webview* view) {
    using namespace platform;
    register_class({kWindowClass, WebViewWindowProc}); // the first one does
    auto host = std::make_unique<webview_host>();
    window_options options;
    options.class_name = kWindowClass;
    options.title = view->title;
    options.style = view->resizable ? style::caption | style::system_menu | style::sizing_border
                                    : style::popup | style::caption | style::system_menu;
    options.bounds = with_frame({}, options.style, 0);
    options.parent = GetViewWindow(view->pluginView);
    window* handle = create_window(options);
    // The record's host is still null here, so a later `webview_exit` just deletes the record.
    if (!handle) return eGenericErr;

    if (view->opacity != 1.0) {
        set_word(handle, field::extended, style::layered);
        // The fraction is dropped: an opacity of 0.5 gives 127.5 and is stored as 127.
        set_word(handle, field::alpha, uint64_t(view->opacity * 255));
    }
    // Window and address are filled in before `open`, because the handler needs them when the
    // engine calls it.
    host->handle = host->handler.m_Window = handle;
    host->handler.m_URL = ToAddress(view->url);
    view->host = host.release();
    // The host has to be in place before this, since the window procedure reads it without asking
    // for null. Messages during `create_window` find no record and get default processing.
    set_word(handle, field::user_data, reinterpret_cast<uint64_t>(view));
    ++g_NumViews;
    view->host->page = current_web_engine().open(handle, view->host->handler);
    return eNoErr;
}

void webview_exit(webview* view) {
    webview_host* host = view->host;
    if (!host) return delete view;
    // Until the posted close is handled the window still gets messages, and these must not reach
    // the caller any more.
    view->userData = nullptr;
    view->messageCallback = nullptr;
    view->closeCallback = nullptr;
    view->pluginView = nullptr;
    if (host->page) platform::current_web_engine().close(std::exchange(host->page, nullptr));
    host->isClosing = true;
    // Counted down here and not when the window goes, so that `StopEdgeProc` right after the last
    // exit can delete the caches.
    --g_NumViews;
    // The post fails when the window is already destroyed. No message will come to free the record
    // then, so it is freed here.
    if (!platform::post(host->handle, platform::msg::close)) Free(view);
}

window* webview_window(const webview* view) {
    return view->host && platform::is_window(view->host->handle) ? view->host->handle : nullptr;
}
bool webview_is_navigated(const webview* view) { return view->host && view->host->isNavigated; }

int webview_eval(webview* view, const char* script) {
    if (view->host && view->host->page) platform::current_web_engine().run(view->host->page, script);
    return eNoErr;
}

void webview_dispatch(webview* view, KTWebViewFunction function, const std::string& text) {
    if (!view->host) return;
    if (platform::thread_of(view->host->handle) == platform::this_thread())
        function(view, text.c_str());
    else
        webview_dispatch_async(view, function, text);
}

void webview_dispatch_async(webview* view, KTWebViewFunction function, const std::string& text) {
    if (!view->host) return;
    auto copy = std::make_unique<std::string>(text);
    // Once posted, the copy is deleted by the window procedure or by `FreeQueuedScripts`; after a
    // failed post it is deleted here.
    if (platform::post(view->host->handle, kDispatchAsync, reinterpret_cast<uint64_t>(function),
                       reinterpret_cast<int64_t>(copy.get())))
        copy.release();
}

void webview_set_title(webview* view, const char* title) {
    if (view->host) platform::set_title(view->host->handle, title);
}

void webview_set_fullscreen(webview* view, int fullScreen) {
    using namespace platform;
    webview_host* host = view->host;
    // A repeated call must return here, or the full-screen bounds and styles would overwrite the
    // saved ones.
    if (!host || host->isFullScreen == (fullScreen != 0)) return;
    host->isFullScreen = fullScreen != 0;
    if (!fullScreen) {
        set_word(host->handle, field::style, host->style);
        set_word(host->handle, field::extended, host->extendedStyle);
        place(host->handle, host->bounds);
        return;
    }
    constexpr uint64_t frame = style::caption | style::sizing_border;
    constexpr uint64_t extendedFrame =
        style::modal_frame | style::window_edge | style::client_edge | style::static_edge;
    host->bounds = bounds(host->handle);
    host->style = word(host->handle, field::style);
    host->extendedStyle = word(host->handle, field::extended);
    set_word(host->handle, field::style, host->style & ~frame);
    set_word(host->handle, field::extended, host->extendedStyle & ~extendedFrame);
    screen whole;
    if (screen_of(host->handle, whole)) place(host->handle, whole.bounds);
}

// ---- The process ----

void webview_terminate(webview*) { platform::post_quit(0); }
void webview_print_log(const char* text) { std::fputs(text, stderr); }
void webview_debug(const char* format, ...) {
    char text[4096];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    webview_print_log(text);
}

bool webview_valid() { return platform::current_web_engine().available(); }

void StartEdgeProc() { FM::CreateFolder(GetUserDataFolder()); }
void StopEdgeProc() {
    if (g_NumViews == 0) webview_delete_edge_caches();
}
void webview_delete_edge_caches() {
    const FM::KCStPath folder = GetUserDataFolder();
    if (folder.IsExist()) FM::DeleteFileSystemObjectRecursively(folder);
}

void DisposeWebViews() {
    webview_delete_edge_caches();
    platform::unregister_class(kWindowClass);
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
