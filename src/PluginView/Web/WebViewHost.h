#pragma once

// The window around a web page. It asks the engine of Platform/web_view.h for the page, and brings what comes
// back to the right place: messages to the record's callback, keys to the plug-in view.
//
// On the thread of the plug-in view, but for `webview_dispatch` and `webview_dispatch_async`.

#include "Core/Geometry.h"

#include <cstdint>
#include <memory>
#include <string>

struct KSPluginView;

namespace platform {
struct window;
}

namespace kvKelvoV13_1_0_186::PluginViewManager {

struct webview_host;

/// Made with `new`. After `webview_exit` it belongs to its window.
struct webview {
    const char *url = "", *title = ""; ///< only for `webview_init`
    short x = 0, y = 0, width = 0, height = 0;
    KCPoint2D<short> minSize, maxSize; ///< at 96 DPI, while the user sizes the window; a largest x of 0: none
    bool resizable = false;
    bool htmlTextInFocus = false; ///< all keys are the page's
    double opacity = 1.0;
    int (*messageCallback)(webview*, const char* message, const char** result) = nullptr;
    bool (*closeCallback)(webview*) = nullptr; ///< false: the window stays
    webview_host* host = nullptr;
    void* userData = nullptr;
    KSPluginView* pluginView = nullptr; ///< null: none
};

using KTWebViewFunction = void (*)(webview*, const char* text);

/// -1: there is no window. Else it shows by itself when the page has loaded.
KELVO_API int webview_init(webview* view);
/// Ends the page. The record is gone when the window is.
KELVO_API void webview_exit(webview* view);
KELVO_API int webview_eval(webview* view, const char* script);
/// Null when it is gone.
KELVO_API platform::window* webview_window(const webview* view);
/// The page has loaded once.
KELVO_API bool webview_is_navigated(const webview* view);
/// On another thread than the window's it is `webview_dispatch_async`: nobody waits there.
KELVO_API void webview_dispatch(webview* view, KTWebViewFunction function, const std::string& text);
KELVO_API void webview_dispatch_async(webview* view, KTWebViewFunction function, const std::string& text);

KELVO_API void webview_set_title(webview* view, const char* title);
KELVO_API void webview_set_fullscreen(webview* view, int fullScreen);
/// Ends the calling thread's message loop.
KELVO_API void webview_terminate(webview*);
KELVO_API void webview_print_log(const char* text);
KELVO_API void webview_debug(const char* format, ...) __attribute__((format(printf, 1, 2)));

/// Whether there is an engine.
KELVO_API bool webview_valid();
// Around the use of pages. What the engine keeps on disk, in a folder of this process, goes with the last
// page.
KELVO_API void StartEdgeProc();
KELVO_API void StopEdgeProc();
KELVO_API void webview_delete_edge_caches();

/// At the library's end.
void DisposeWebViews();

} // namespace kvKelvoV13_1_0_186::PluginViewManager
