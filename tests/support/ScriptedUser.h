/*
 * Stands in for the user of the platform layer and plays a queue of steps. The builder methods
 * append steps and return the object, so that a script reads as one chain. The platform's
 * questions arrive at message, file, choose, drag and act; each passes its kind to next, which
 * hands out the front step if it is of that kind and fails the test otherwise. Then the base class
 * answers, except in choose, which returns false. Requests, menus and dragged paths go into the
 * public lists, expected or not.
 */
#pragma once

#include "Platform/exchange.h"
#include "Platform/input.h"
#include "Platform/menus.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <gtest/gtest.h>

/// A user who does what a test wrote down, in this order: answers questions, types and clicks while a modal
/// window waits. A question that the script doesn't expect and a step that was not reached fail the test.
class scripted_user : public platform::user {
public:
    // The user before this one comes back in the destructor, so nested objects must end in reverse
    // order.
    scripted_user() : m_Previous(platform::set_user(this)) {}
    ~scripted_user() override {
        platform::set_user(m_Previous);
        for (const Step& step : m_Steps) ADD_FAILURE() << "the user never came to " << step.text;
    }

    // What to do
    scripted_user& reply(platform::answer answer) {
        return add({.text = "a message box", .kind = message_step, .answer = answer});
    }
    scripted_user& choose_file(std::string path) {
        return add(
            {.text = "choosing " + path, .kind = file_step, .answer = platform::answer::ok, .path = path});
    }
    scripted_user& cancel_file() {
        return add(
            {.text = "cancelling a file dialog", .kind = file_step, .answer = platform::answer::cancel});
    }
    /// An item of a menu, by the titles on the way to it: pick("Factory", "Lead").
    template <class... Titles> scripted_user& pick(const Titles&... titles) {
        return pick(std::vector<std::string>{titles...});
    }
    scripted_user& pick(std::vector<std::string> titles) {
        std::string text = "picking";
        for (const std::string& title : titles) text += " " + title;
        return add({.text = text, .kind = menu_step, .titles = std::move(titles)});
    }
    // Neither titles nor a look: choose takes this as a menu closed without a choice.
    scripted_user& dismiss_menu() { return add({.text = "dismissing a menu", .kind = menu_step}); }
    /// Before the next step of the menu that is open then.
    scripted_user& in_menu(std::string text, std::function<void(platform::menu*)> look) {
        return add({.text = std::move(text), .kind = menu_step, .look = std::move(look)});
    }
    /// Lets go of a file that the library drags out, where this happens to it.
    scripted_user& take_drag(platform::effect done = platform::effect::copy) {
        return add({.text = "a drag", .kind = drag_step, .done = done});
    }
    scripted_user& type(std::string text) {
        return run("typing " + text, [text](platform::window*) { platform::type(text.c_str()); });
    }
    /// With these keys held.
    scripted_user& press(int key, std::vector<int> held = {}) {
        // Copies key and held, since the step runs after this call has returned. Held keys go down
        // before the key and up after it.
        return run("key " + std::to_string(key), [=](platform::window*) {
            for (int k : held) platform::key(k, true);
            platform::key(key, true);
            platform::key(key, false);
            for (int k : held) platform::key(k, false);
        });
    }
    scripted_user& click(platform::window* w, platform::point at) {
        // The window is kept as a pointer and must still exist when the step runs.
        return run("a click", [=](platform::window*) {
            platform::mouse(w, platform::mouse_kind::down, at, platform::button::left);
            platform::mouse(w, platform::mouse_kind::up, at, platform::button::left);
        });
    }
    /// Anything else; gets the modal window.
    scripted_user& run(std::string text, std::function<void(platform::window*)> action) {
        return add({.text = std::move(text), .kind = action_step, .action = std::move(action)});
    }

    // What was seen
    struct Menu {
        platform::point at;
        std::vector<std::string> titles;
    };
    std::vector<platform::message_request> messages;
    std::vector<platform::file_request> files;
    std::vector<Menu> menus;
    std::vector<std::string> dragged; // paths
    int beeps = 0;

    platform::answer message(const platform::message_request& request) override {
        messages.push_back(request);
        Step step;
        return next(message_step, "message box: " + request.text, step) ? step.answer
                                                                        : user::message(request);
    }
    platform::answer file(const platform::file_request& request, std::string& path) override {
        files.push_back(request);
        Step step;
        if (!next(file_step, "file dialog: " + request.title, step)) return user::file(request, path);
        path = step.path;
        return step.answer;
    }
    bool choose(platform::menu* menu, platform::point at, platform::menu_choice& choice) override {
        menus.push_back({at, Titles(menu)});
        // A look uses up its step and the loop goes on to the next, so in_menu, in_menu, pick are
        // three steps of one open menu. The first step without a look decides.
        for (Step step; next(menu_step, "menu: " + testing::PrintToString(Titles(menu)), step);) {
            if (!step.look) return !step.titles.empty() && Find(menu, step.titles, choice);
            step.look(menu);
        }
        return false;
    }
    platform::effect drag(platform::data_object& data) override {
        platform::data_medium medium;
        // Asks for the files format alone; the first path is what goes on record.
        data.get({platform::clip::files}, medium);
        dragged.push_back(platform::first_file(medium.memory));
        Step step;
        return next(drag_step, "drag of " + dragged.back(), step) ? step.done : user::drag(data);
    }
    void act(platform::window* modal) override {
        Step step;
        // The step has left the queue before its action runs, so a message box that the action
        // opens finds the step after it at the front.
        if (next(action_step, "modal window", step))
            step.action(modal);
        else
            user::act(modal);
    }
    void beep() override { ++beeps; }

private:
    enum Kind { message_step, file_step, menu_step, drag_step, action_step };
    // One record for all kinds; a builder fills the fields that its kind needs, and the defaults
    // stand for the rest.
    struct Step {
        std::string text{};
        Kind kind = action_step;
        std::function<void(platform::window*)> action{};
        platform::answer answer = platform::answer::failed;
        std::string path{};
        std::vector<std::string> titles{};
        std::function<void(platform::menu*)> look{};
        platform::effect done = platform::effect::none;
    };

    static std::vector<std::string> Titles(platform::menu* menu) {
        std::vector<std::string> titles;
        platform::menu_item item;
        // The result of read_item tells where the menu ends, so no count is needed.
        for (int i = 0; platform::read_item(menu, i, item); ++i) titles.push_back(item.title);
        return titles;
    }
    /// Looks at each menu on the way, as a person does.
    static bool Find(platform::menu* menu, const std::vector<std::string>& path,
                     platform::menu_choice& found) {
        platform::menu_item item;
        for (const std::string& title : path) {
            platform::draw(menu);
            const std::vector<std::string> titles = Titles(menu);
            // Of two equal titles the first one wins.
            const auto place = std::ranges::find(titles, title);
            if (place == titles.end()) {
                ADD_FAILURE() << "no \"" << title << "\" among " << testing::PrintToString(titles);
                return false;
            }
            // Overwritten at each level, so the last title counts: for "Factory", "Lead" it is
            // first the place of Factory in the menu, then that of Lead in the submenu.
            found = {menu, int(place - titles.begin())};
            platform::read_item(menu, found.position, item);
            // The next title is looked for in here, so each title but the last needs an item with
            // a submenu.
            menu = item.sub_menu;
        }
        return true;
    }

    scripted_user& add(Step step) {
        m_Steps.push_back(std::move(step));
        return *this;
    }
    bool next(Kind kind, const std::string& question, Step& step) {
        // Only the front counts: a step of another kind stays where it is, and the script can't
        // get past it until its question comes. If none comes, the destructor reports it as well.
        if (m_Steps.empty() || m_Steps.front().kind != kind) {
            ADD_FAILURE() << "unexpected " << question;
            return false;
        }
        step = std::move(m_Steps.front());
        m_Steps.pop_front();
        return true;
    }

    platform::user* m_Previous;
    std::deque<Step> m_Steps;
};
