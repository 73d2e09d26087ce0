/*
 * Drives a web view beside a plug-in view and looks at the page model behind it. Open creates the
 * page with the fixture as the callback's context, so that messages end up in said. Loading,
 * messages and keys take effect only when platform::run_pending runs, so the tests call it between
 * an action and what they expect of it. Placement and visibility are then read from the native
 * window.
 */
#include "PluginView/Web/WebView.h"

#include "Platform/web_view.h"
#include "support/TestView.h"

#include <gmock/gmock.h>

using namespace kvWebView;
using testing::ElementsAre;

namespace {

/// A page beside a plug-in view, which writes down what the page says.
struct WebView : testing::Test {
    // Whatever is still posted runs here, while the members that the callback uses still exist.
    // The page is null when a test has destroyed it already.
    ~WebView() override {
        DestroyWebView(page);
        platform::run_pending();
    }

    void Open(ViewStyle style = eViewStyleFloating) {
        InitInfo info;
        info.url = "/pages/my page.html";
        info.width = 400;
        info.height = 300;
        info.pluginView = view.view;
        info.viewStyle = style;
        info.callbackContext = reinterpret_cast<int64_t>(this);
        info.messageCallback = [](int64_t context, const std::string& message, std::string&) {
            auto* self = reinterpret_cast<WebView*>(context);
            // Noted before onMessage runs, since that may destroy the page.
            self->said.push_back(message);
            if (self->onMessage) self->onMessage();
            return 0;
        };
        CreateWebView(info, page);
        window = static_cast<platform::window*>(GetNativeView(page));
    }
    platform::page_model& Page() const { return *platform::page_in(window); }
    platform::rect Bounds() const { return platform::bounds(window); }

    TestView view;
    KSWebView* page = nullptr;
    platform::window* window = nullptr;
    std::vector<std::string> said;
    std::function<void()> onMessage;
};

TEST_F(WebView, ShowsWhenItHasLoaded) {
    Open();
    ShowWebView(page);
    // Despite its name, the function returns true while the page shows. A page shown before it has
    // loaded appears only when loading is done.
    EXPECT_FALSE(IsHTMLWindowInVisible(page));
    platform::run_pending();
    EXPECT_TRUE(IsHTMLWindowInVisible(page));
    EXPECT_THAT(Page().start_scripts,
                ElementsAre("window.external={BrowserToPVM:s=>window.chrome.webview.postMessage(s)}"));
    // The path becomes a file URL, with its space written as %20.
    EXPECT_THAT(Page().urls, ElementsAre("file:///pages/my%20page.html"));
    HideWebView(page);
    EXPECT_FALSE(IsHTMLWindowInVisible(page));
    ShowWebView(page);
    EXPECT_TRUE(IsHTMLWindowInVisible(page));
}

TEST_F(WebView, HearsThePageAndEchoesIt) {
    Open();
    platform::run_pending();
    Page().say("hello");
    Page().say("spaceBar");
    platform::run_pending();
    // The message "spaceBar" doesn't reach the callback, but the page gets both back.
    EXPECT_THAT(said, ElementsAre("hello"));
    EXPECT_THAT(Page().texts, ElementsAre("hello", "spaceBar"));

    Page().press(116);
    platform::run_pending();
    EXPECT_TRUE(Page().keys.empty());
    // The key comes back to the page only while one of its texts has the focus; before this call
    // it was swallowed.
    SetHTMLTextInFocus(page, true);
    Page().press(116);
    platform::run_pending();
    EXPECT_THAT(Page().keys, ElementsAre(116));

    // A request to close doesn't end the window. It becomes a message, and the plug-in decides.
    platform::post(window, platform::msg::close);
    platform::run_pending();
    EXPECT_EQ(said.back(), R"({"action":"hideHTML"})");
    EXPECT_TRUE(platform::is_window(window));
}

TEST_F(WebView, MayEndInItsOwnMessage) {
    Open();
    platform::run_pending();
    onMessage = [&] {
        // The page goes while its own callback is on the stack. The exchange leaves null behind,
        // so that the destructor doesn't destroy it again, and the second message finds nobody.
        DestroyWebView(std::exchange(page, nullptr));
        platform::run_pending();
    };
    Page().say("close me");
    Page().say("too late");
    platform::run_pending();
    EXPECT_THAT(said, ElementsAre("close me"));
    EXPECT_FALSE(platform::is_window(window));
}

TEST_F(WebView, StandsBesideTheView) {
    Open();
    platform::place(view.host.window, {100, 200, 900, 800});
    // Read after the host has been placed, as the view moves with it. The page is 400 by 300, so
    // it ends at 10 + 400 = 410 and 20 + 300 = 320 from the view's corner.
    const platform::rect plugin = platform::bounds(view.window);
    SetWindowLocation(page, 10, 20, false);
    EXPECT_EQ(Bounds(),
              (platform::rect{plugin.left + 10, plugin.top + 20, plugin.left + 410, plugin.top + 320}));
    SetWindowLocation(page, 790, 20, false); // most of it would lie beyond the host's window
    // The page is put wholly beside the host instead, at its right edge 900 and level with its top
    // at 200.
    EXPECT_EQ(Bounds().left, 900);
    EXPECT_EQ(Bounds().top, 200);
    // A y far too low is brought back until the page ends at 1080.
    SetWindowLocation(page, 500, 5000, false);
    EXPECT_EQ(Bounds().bottom, 1080);
}

TEST_F(WebView, GoesWithThePluginsWindowOnlyWhileItShows) {
    Open();
    platform::run_pending();
    HideWebView(page);
    view.Close();
    platform::destroy_window(view.host);
    // A hidden page outlives the host's window, so that it can be given to another view.
    ASSERT_TRUE(platform::is_window(window)); // with what the user has opened in there

    const TestView next;
    SetPluginViewRef(page, next.view);
    ShowWebView(page);
    EXPECT_EQ(platform::owner(window), next.host);
    platform::enable(next.host, false); // a dialog opens
    EXPECT_FALSE(platform::is_enabled(window));
    ShowWebView(page);
    // Showing the page must not leave it above other programs, whichever window comes to the
    // front.
    for (platform::window* front : {static_cast<platform::window*>(nullptr), next.host.window})
        platform::set_foreground(front); // the user looks at another program
    EXPECT_FALSE(platform::word(window, platform::field::extended) & platform::style::top_most);
    HideWebView(page);
    // The host is enabled again while the page is hidden, so ShowWebView has to catch up with it.
    platform::enable(next.host, true);
    ShowWebView(page);
    EXPECT_TRUE(platform::is_enabled(window));
}

} // namespace
