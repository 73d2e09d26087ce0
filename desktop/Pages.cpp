// Web pages in windows of their own, with messages both ways.

#include "HostWindow.h"
#include "Wire.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <deque>
#include <map>
#include <memory>
#include <string>

G_GNUC_BEGIN_IGNORE_DEPRECATIONS

namespace {

/// How pages reach the library, and how it reaches them.
constexpr const char* kBridge = R"((() => {
  const listeners = new Set();
  (window.chrome ??= {}).webview = {
    postMessage: text => window.webkit.messageHandlers.kelvo.postMessage(text),
    addEventListener: (type, listener) => { if (type === 'message') listeners.add(listener); },
    removeEventListener: (type, listener) => listeners.delete(listener)
  };
  window.__kelvoTell = data => listeners.forEach(listener => listener({ data }));
  const stay = event => { // the engine would show a dropped file in place of the page
    if (event.defaultPrevented || !event.dataTransfer.types.includes('text/uri-list')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  };
  const stayLast = ({ type }) => { // behind what the page itself has here
    window.removeEventListener(type, stay);
    window.addEventListener(type, stay);
  };
  // A quick drop comes without "dragover", and one on a page that takes it, or is slow, comes nevertheless.
  for (const type of ['dragenter', 'dragover', 'drop']) window.addEventListener(type, stayLast, true);
})();)";

/// The library's number for a key that is no character.
int KeyCode(guint key) {
    switch (key) {
    case GDK_KEY_Escape: return 27;
    case GDK_KEY_Page_Up: return 33;
    case GDK_KEY_Page_Down: return 34;
    case GDK_KEY_End: return 35;
    case GDK_KEY_Home: return 36;
    case GDK_KEY_Left: return 37;
    case GDK_KEY_Up: return 38;
    case GDK_KEY_Right: return 39;
    case GDK_KEY_Down: return 40;
    case GDK_KEY_Insert: return 45;
    case GDK_KEY_Delete: return 46;
    }
    if (key >= GDK_KEY_F1 && key <= GDK_KEY_F12) return int(112 + key - GDK_KEY_F1);
    const guint32 character = gdk_keyval_to_unicode(gdk_keyval_to_upper(key));
    return character < 128 ? int(character) : 0;
}

/// A link that the user has clicked opens in the program that he has for it. False: it has another scheme.
bool OpenElsewhere(WebKitNavigationAction* link, const std::string& scheme) {
    const std::string url = webkit_uri_request_get_uri(webkit_navigation_action_get_request(link));
    if (!url.starts_with(scheme)) return false;
    if (webkit_navigation_action_is_user_gesture(link))
        gtk_show_uri_on_window(nullptr, url.c_str(), GDK_CURRENT_TIME, nullptr);
    return true;
}

class Page {
public:
    Page(int id, double zoom);
    ~Page();
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;

    void Do(const std::string& what, const json& line);

private:
    struct Key {
        GdkEvent* event;
        int number; ///< 0: nobody is asked
        bool isAnswered, isTaken;
    };

    void Say(const char* event, json more = json::object()) const {
        more["page"] = m_Id;
        more["event"] = event;
        Tell(more);
    }
    void AddScript(const std::string& script);
    void RunScript(const std::string& script);
    void Place(const json& changes);
    void FollowHost();
    void SetLimits();
    void AnswerKey(int number, bool isTaken);
    void ReleasePointer();

    static gboolean OnEvent(GtkWidget*, GdkEvent* event, Page* page);
    static gboolean OnKey(GtkWidget*, GdkEventKey* event, Page* page);
    static void OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* result, Page* page);
    static gboolean OnPlaced(GtkWidget*, GdkEventConfigure* event, Page* page);

    const int m_Id;
    WebKitUserContentManager* const m_Scripts = webkit_user_content_manager_new();
    GtkWidget *m_Window = nullptr, *m_View = nullptr;
    json m_Place = json::object(); ///< as the library and the user have it
    std::deque<Key> m_Keys;        ///< wait for the library, in order
    int m_LastKey = 0;
    bool m_IsReplaying = false, m_Waits = false, m_IsPressed = false;
};

Page::Page(int id, double zoom) : m_Id(id) {
    g_object_set(gtk_settings_get_default(), "gtk-xft-dpi", 96 * 1024, nullptr); // the zoom is for all of it
    static WebKitWebContext* const context =
        webkit_web_context_new_ephemeral(); // all pages share what they store
    g_signal_connect(m_Scripts, "script-message-received::kelvo", G_CALLBACK(OnMessage), this);
    webkit_user_content_manager_register_script_message_handler(m_Scripts, "kelvo");
    AddScript(kBridge);

    m_View = GTK_WIDGET(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager",
                                     m_Scripts, "zoom-level", zoom, nullptr));
    g_signal_connect(m_View, "event", G_CALLBACK(OnEvent), this);
    g_signal_connect(m_View, "key-press-event", G_CALLBACK(OnKey), this);
    g_signal_connect(m_View, "key-release-event", G_CALLBACK(OnKey), this);
    g_signal_connect(m_View, "context-menu", G_CALLBACK(gtk_true), nullptr);
    const auto loaded = [](WebKitWebView*, WebKitLoadEvent event, Page* page) {
        if (event == WEBKIT_LOAD_FINISHED) page->Say("navigated");
    };
    g_signal_connect(m_View, "load-changed", G_CALLBACK(+loaded), this);
    const auto permit = [](WebKitWebView*, WebKitPermissionRequest* request, Page*) -> gboolean {
        const bool isClipboard = WEBKIT_IS_CLIPBOARD_PERMISSION_REQUEST(request);
        if (isClipboard) webkit_permission_request_allow(request);
        return isClipboard; // all else is as the engine has it
    };
    g_signal_connect(m_View, "permission-request", G_CALLBACK(+permit), this);
    const auto create = [](WebKitWebView*, WebKitNavigationAction* link, Page*) -> GtkWidget* {
        for (const char* scheme : {"https:", "http:", "mailto:"}) OpenElsewhere(link, scheme);
        return nullptr; // the other program has the window that it wants
    };
    g_signal_connect(m_View, "create", G_CALLBACK(+create), this);
    const auto decide = [](WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                           Page*) -> gboolean {
        if (type != WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION) return FALSE;
        const bool isMail = OpenElsewhere(webkit_navigation_policy_decision_get_navigation_action(
                                              WEBKIT_NAVIGATION_POLICY_DECISION(decision)),
                                          "mailto:");
        if (isMail) webkit_policy_decision_ignore(decision); // an error would stand in place of the page
        return isMail;
    };
    g_signal_connect(m_View, "decide-policy", G_CALLBACK(+decide), this);

    m_Window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_gravity(GTK_WINDOW(m_Window), GDK_GRAVITY_STATIC); // places are those of the page
    const auto close = [](GtkWidget*, GdkEvent*, Page* page) -> gboolean {
        if (!page->m_Waits) page->Say("close");
        return TRUE;
    };
    const auto shown = [](GtkWidget*, GdkEvent*, Page* page) -> gboolean {
        page->Say("shown");
        return FALSE;
    };
    g_signal_connect(m_Window, "delete-event", G_CALLBACK(+close), this);
    g_signal_connect(m_Window, "map-event", G_CALLBACK(+shown), this);
    g_signal_connect(m_Window, "configure-event", G_CALLBACK(OnPlaced), this);
    gtk_container_add(GTK_CONTAINER(m_Window), m_View);
    gtk_widget_show(m_View);
    Say("ready");
}

Page::~Page() {
    for (const Key& key : m_Keys) gdk_event_free(key.event);
    g_signal_handlers_disconnect_by_data(m_Window, this);
    g_signal_handlers_disconnect_by_data(m_View, this);
    g_signal_handlers_disconnect_by_data(m_Scripts, this);
    gtk_widget_destroy(m_Window);
    g_object_unref(m_Scripts);
}

void Page::AddScript(const std::string& script) {
    WebKitUserScript* own =
        webkit_user_script_new(script.c_str(), WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES,
                               WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(m_Scripts, own);
    webkit_user_script_unref(own);
}

void Page::RunScript(const std::string& script) {
    webkit_web_view_evaluate_javascript(WEBKIT_WEB_VIEW(m_View), script.data(), gssize(script.size()),
                                        nullptr, nullptr, nullptr, nullptr, nullptr);
}

void Page::OnMessage(WebKitUserContentManager*, WebKitJavascriptResult* result, Page* page) {
    JSCValue* const value = webkit_javascript_result_get_js_value(result);
    if (!jsc_value_is_string(value)) return;
    char* text = jsc_value_to_string(value);
    page->Say("message", {{"text", text}});
    g_free(text);
}

/// The library is asked about keys with Ctrl or Alt, and those that are no character; later ones wait behind
/// them.
gboolean Page::OnKey(GtkWidget*, GdkEventKey* event, Page* page) {
    if (page->m_IsReplaying) return FALSE;
    const guint32 character = gdk_keyval_to_unicode(event->keyval);
    const bool isText = character >= 32 || character == 8 || character == 9 || character == 13;
    const bool asks = !event->is_modifier && (!isText || (event->state & (GDK_CONTROL_MASK | GDK_MOD1_MASK)));
    if (!asks && page->m_Keys.empty()) return FALSE;
    const int number = asks ? ++page->m_LastKey : 0;
    page->m_Keys.push_back({gdk_event_copy(reinterpret_cast<GdkEvent*>(event)), number, !asks, false});
    if (asks)
        page->Say(
            "key",
            {{"code", KeyCode(event->keyval)}, {"down", event->type == GDK_KEY_PRESS}, {"number", number}});
    return TRUE;
}

void Page::AnswerKey(int number, bool isTaken) {
    for (Key& key : m_Keys)
        if (key.number == number) key.isAnswered = true, key.isTaken = isTaken;
    while (!m_Keys.empty() && m_Keys.front().isAnswered) {
        const Key key = m_Keys.front();
        m_Keys.pop_front();
        m_IsReplaying = true;
        if (!key.isTaken) gtk_widget_event(m_View, key.event);
        m_IsReplaying = false;
        gdk_event_free(key.event);
    }
}

gboolean Page::OnPlaced(GtkWidget* window, GdkEventConfigure* event, Page* page) {
    if (!gtk_widget_get_mapped(window)) return FALSE;
    const json place{{"x", event->x}, {"y", event->y}, {"width", event->width}, {"height", event->height}};
    page->m_Place.update(place);
    page->Say("placed", place);
    return FALSE;
}

/// A page that has to wait for a dialog stands below it, and takes nothing.
void Page::FollowHost() {
    GdkWindow* const own = gtk_widget_get_window(m_Window);
    GdkWindow* const host = WindowOfHost(m_Place.at("window"));
    if (host != gdk_get_default_root_window()) gdk_window_set_transient_for(own, host);
    g_object_unref(host);
    gtk_window_set_keep_above(GTK_WINDOW(m_Window), m_Place.at("above"));
    m_Waits = m_Place.at("waits");
    gtk_window_set_accept_focus(GTK_WINDOW(m_Window), !m_Waits);
    if (m_Waits) gdk_window_lower(own);
}

gboolean Page::OnEvent(GtkWidget*, GdkEvent* event, Page* page) {
    // The window manager has raised it.
    if (page->m_Waits && event->type == GDK_BUTTON_PRESS)
        gdk_window_lower(gtk_widget_get_window(page->m_Window));
    if (event->type == GDK_BUTTON_PRESS || event->type == GDK_BUTTON_RELEASE)
        page->m_IsPressed = event->type == GDK_BUTTON_PRESS;
    if (event->type == GDK_LEAVE_NOTIFY) {
        if (event->crossing.mode != GDK_CROSSING_NORMAL) page->m_IsPressed = false; // a drag has the button
        if (!page->m_IsPressed) event->crossing.state &= ~guint{GDK_BUTTON1_MASK};
    }
    return page->m_Waits && event->type != GDK_FOCUS_CHANGE;
}

/// Another program gets the release. For the page it is far outside, where it clicks nothing.
void Page::ReleasePointer() {
    if (!m_IsPressed) return;
    GdkSeat* const seat = gdk_display_get_default_seat(gdk_display_get_default());
    GdkEvent* const release = gdk_event_new(GDK_BUTTON_RELEASE);
    release->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(m_View)));
    release->button.x = release->button.y = release->button.x_root = release->button.y_root = -10000;
    release->button.button = GDK_BUTTON_PRIMARY;
    release->button.state = GDK_BUTTON1_MASK;
    gdk_event_set_device(release, gdk_seat_get_pointer(seat));
    gtk_widget_event(m_View, release);
    gdk_event_free(release);
    gdk_seat_ungrab(seat);
}

void Page::SetLimits() {
    GdkGeometry limits{};
    limits.min_width = m_Place.at("min_width");
    limits.min_height = m_Place.at("min_height");
    limits.max_width = m_Place.at("max_width");
    limits.max_height = m_Place.at("max_height");
    gtk_window_set_geometry_hints(GTK_WINDOW(m_Window), nullptr, &limits,
                                  GdkWindowHints(GDK_HINT_MIN_SIZE | GDK_HINT_MAX_SIZE));
}

void Page::Place(const json& changes) {
    m_Place.update(changes);
    GtkWindow* const window = GTK_WINDOW(m_Window);
    gtk_window_set_title(window, m_Place.at("title").get<std::string>().c_str());
    gtk_window_set_decorated(window, m_Place.at("frame"));
    SetLimits();
    const int x = m_Place.at("x"), y = m_Place.at("y");
    if (changes.contains("x") || changes.contains("y")) gtk_window_move(window, x, y);
    if (changes.contains("width") || changes.contains("height")) {
        const int width = std::max(m_Place.at("width").get<int>(), 1),
                  height = std::max(m_Place.at("height").get<int>(), 1);
        gtk_window_set_default_size(window, width, height);
        if (gtk_widget_get_mapped(m_Window)) gtk_window_resize(window, width, height);
    }
    gtk_widget_realize(m_Window);
    gdk_window_set_opacity(gtk_widget_get_window(m_Window), m_Place.at("opacity"));
    FollowHost();
    const bool isVisible = m_Place.at("visible");
    if (isVisible == bool(gtk_widget_get_visible(m_Window))) return;
    if (!isVisible) return gtk_widget_hide(m_Window);
    gtk_widget_show(m_Window);
    gtk_window_move(window, x, y); // or it stands where it last did
    if (m_Waits) return gdk_window_lower(gtk_widget_get_window(m_Window));
    gtk_widget_grab_focus(m_View);
    gtk_window_present_with_time(window, gdk_x11_get_server_time(gtk_widget_get_window(m_Window)));
}

void Page::Do(const std::string& what, const json& line) {
    if (what == "place") Place(line);
    if (what == "script") AddScript(line.at("script"));
    if (what == "go")
        webkit_web_view_load_uri(WEBKIT_WEB_VIEW(m_View), line.at("url").get<std::string>().c_str());
    if (what == "run") RunScript(line.at("script"));
    if (what == "tell") RunScript("__kelvoTell(" + json(line.at("text")).dump(-1, ' ', true) + ")");
    if (what == "key") AnswerKey(line.at("number"), line.at("taken"));
    if (what == "release") ReleasePointer();
}

void Handle(const json& line) {
    static std::map<int, std::unique_ptr<Page>> pages;
    const int id = line.at("page");
    const std::string what = line.at("do");
    if (what == "open") pages[id] = std::make_unique<Page>(id, line.at("zoom"));
    if (what == "close") pages.erase(id);
    if (const auto page = pages.find(id); page != pages.end()) page->second->Do(what, line);
}

} // namespace

int main(int argc, char** argv) {
    unsetenv("GDK_DPI_SCALE");
    setenv("GDK_SCALE", "1", 1);                      // the library's places are pixels
    setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", 0); // without a driver for it, pages would end this program
    return Run(argc, argv, Handle);
}
