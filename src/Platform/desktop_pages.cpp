// Pages on a real desktop: a program of ours has a browser engine, and a window for each page, which stands
// where the page's own window would be.

#include "Platform/inner/desktop.h"
#include "Platform/inner/desktop_program.h"
#include "Platform/inner/page_queue.h"
#include "Platform/windows.h"

#include <algorithm>
#include <map>
#include <memory>

namespace platform {

namespace {

using inner::json;

struct real_page : page {
    real_page(int number, window* w, page_events& events) : id(number), host(w), queue(w, events) {}

    const int id;
    window* const host;
    inner::page_queue queue;
    json placed; // as the program has it
    std::vector<window*> watched;
};

struct {
    std::mutex lock;
    std::map<int, std::unique_ptr<real_page>> open;
    int last = 0;
} pages;

inner::desktop_program& helper();

/// An embedded page's window is one of several.
std::vector<window*> with_parents(window* w) {
    std::vector<window*> list;
    for (; w; w = parent(w)) list.push_back(w);
    return list;
}

json describe(window* host) {
    const bool is_embedded = parent(host);
    point at{};
    to_screen(host, at);
    const rect area = client(host), outer = bounds(host);
    const uint64_t extended = word(host, field::extended);
    json line{{"x", at.x},
              {"y", at.y},
              {"width", area.right},
              {"height", area.bottom},
              {"title", title(host)},
              {"frame", (word(host, field::style) & style::caption) == style::caption},
              {"window", inner::native_number(is_embedded ? host : owner(host))},
              {"above", !is_embedded && extended & style::top_most},
              {"waits", !std::ranges::all_of(with_parents(host), is_enabled)},
              {"opacity", extended & style::layered ? double(word(host, field::alpha)) / 255 : 1},
              {"visible", is_visible(host)}};

    size_range limits{{outer.width(), outer.height()}, {outer.width(), outer.height()}};
    if (word(host, field::style) & style::sizing_border) {
        limits = {};
        send(host, msg::size_limits, 0, reinterpret_cast<int64_t>(&limits));
    }
    const extent frame{outer.width() - area.right, outer.height() - area.bottom};
    line["min_width"] = std::max(limits.smallest.width - frame.width, 1);
    line["min_height"] = std::max(limits.smallest.height - frame.height, 1);
    const bool is_limited = limits.largest.width != 0;
    line["max_width"] = is_limited ? std::max(limits.largest.width - frame.width, 1) : INT16_MAX;
    line["max_height"] = is_limited ? std::max(limits.largest.height - frame.height, 1) : INT16_MAX;
    return line;
}

int64_t follow_window(window* w, uint32_t number, uint64_t a, int64_t b, uint64_t host, void*);

/// What happens to the windows around it is no message to the page's own.
void watch(real_page& page, std::vector<window*> windows) {
    if (windows == page.watched) return;
    const auto host = reinterpret_cast<uint64_t>(page.host);
    for (window* w : page.watched) remove_hook(w, follow_window, host);
    for (window* w : windows) add_hook(w, follow_window, host, nullptr);
    page.watched = std::move(windows);
}

real_page* page_of(window* host) {
    const std::lock_guard guard(pages.lock);
    for (const auto& [id, page] : pages.open)
        if (page->host == host) return page.get();
    return nullptr;
}

/// Tells only what has changed: the user may be moving the page.
void place_page(window* host) {
    real_page* const page = page_of(host);
    if (!page) return;
    watch(*page, with_parents(host));
    json changes = json::object();
    const json now = describe(host);
    for (const auto& [name, value] : now.items())
        if (page->placed[name] != value) changes[name] = page->placed[name] = value;
    if (changes.empty()) return;
    changes["page"] = page->id;
    changes["do"] = "place";
    helper().tell(changes);
}

/// The page's window goes where its own was moved. Nobody moves one that is embedded.
void follow_user(real_page& page, const json& event) {
    if (!is_visible(page.host) || parent(page.host)) return;
    rect area = client(page.host);
    point at{};
    to_screen(page.host, at);
    rect outer = bounds(page.host);
    const int dx = event.value("x", 0) - at.x, dy = event.value("y", 0) - at.y;
    outer = {outer.left + dx, outer.top + dy, outer.right + dx + event.value("width", 0) - area.right,
             outer.bottom + dy + event.value("height", 0) - area.bottom};
    for (const char* part : {"x", "y", "width", "height"}) page.placed[part] = event.value(part, 0);
    place(page.host, outer);
}

int64_t follow_window(window* w, uint32_t number, uint64_t a, int64_t b, uint64_t host, void*) {
    const int64_t result = next_hook(w, number, a, b);
    switch (number) { // the order of windows changes with the last three
    case msg::move:
    case msg::size:
    case msg::show:
    case msg::enable:
    case msg::activate:
    case msg::activate_application: inner::run_there(reinterpret_cast<window*>(host), place_page);
    }
    return result;
}

void end(window* host) {
    send(host, msg::close); // so that its owner hears of it; he may only hide it
    destroy_window(host);
}

void hear(const json& line) {
    const std::lock_guard guard(pages.lock);
    if (line.is_null()) { // it has died: whoever wants a page again makes a new window
        for (const auto& [id, page] : pages.open) inner::run_there(page->host, end);
        return;
    }
    const auto found = pages.open.find(line.value("page", 0));
    if (found == pages.open.end()) return;
    real_page& page = *found->second;
    const std::string event = line.value("event", "");
    if (event == "close") post(page.host, msg::close);
    if (event == "ready") page.queue.add([](page_events& events) { events.ready(); });
    if (event == "navigated") page.queue.add([](page_events& events) { events.navigated(); });
    if (event == "message")
        page.queue.add([text = line.value("text", "")](page_events& events) { events.message(text); });
    if (event == "placed") page.queue.add([&page, line](page_events&) { follow_user(page, line); });
    if (event == "key")
        page.queue.add([line](page_events& events) {
            const bool taken = events.key(line.value("code", 0), line.value("down", false));
            helper().tell(
                {{"page", line["page"]}, {"do", "key"}, {"number", line["number"]}, {"taken", taken}});
        });
}

inner::desktop_program& helper() {
    static inner::desktop_program instance("KelvoPages", hear);
    return instance;
}

struct : web_engine {
    bool available() override { return helper().available(); }

    page* open(window* host, page_events& events) override {
        if (!is_window(host)) return nullptr;
        real_page* page = nullptr;
        {
            const std::lock_guard guard(pages.lock);
            const int id = ++pages.last;
            page = (pages.open[id] = std::make_unique<real_page>(id, host, events)).get();
        }
        if (!tell(page, "open", {{"zoom", dpi(host) / 96.0}})) return close(page), nullptr;
        place_page(host);
        return page;
    }
    void close(page* p) override {
        const int id = of(p).id;
        watch(of(p), {});
        tell(p, "close");
        const std::lock_guard guard(pages.lock);
        pages.open.erase(id);
    }
    void at_start(page* p, const std::string& script) override { tell(p, "script", {{"script", script}}); }
    void navigate(page* p, const std::string& url) override { tell(p, "go", {{"url", url}}); }
    void run(page* p, const std::string& script) override { tell(p, "run", {{"script", script}}); }
    void tell(page* p, const std::string& text) override { tell(p, "tell", {{"text", text}}); }

private:
    static real_page& of(page* p) { return *static_cast<real_page*>(p); }
    static bool tell(page* p, const char* what, json line = json::object()) {
        line["page"] = of(p).id;
        line["do"] = what;
        return helper().tell(line);
    }
} engine;

} // namespace

web_engine* inner::desktop_pages() { return engine.available() ? &engine : nullptr; }

void inner::release_pointer() {
    std::vector<int> open; // nobody is told under the lock
    {
        const std::lock_guard guard(pages.lock);
        for (const auto& [id, page] : pages.open) open.push_back(id);
    }
    for (const int id : open) helper().tell({{"page", id}, {"do", "release"}});
}

} // namespace platform
