#pragma once

#include "Platform/input.h"
#include "Platform/user.h"

#include <deque>
#include <functional>
#include <gtest/gtest.h>

/// A user who does what a test wrote down, in this order: answers questions, types and clicks while a modal
/// window waits. A question that the script doesn't expect and a step that was not reached fail the test.
class scripted_user : public platform::user {
public:
    scripted_user() : m_Previous(platform::set_user(this)) {}
    ~scripted_user() override {
        platform::set_user(m_Previous);
        for (const Step& step : m_Steps) ADD_FAILURE() << "the user never came to " << step.text;
    }

    // What to do
    scripted_user& reply(platform::answer answer) {
        return add({"a message box", message_step, {}, answer, {}});
    }
    scripted_user& choose_file(std::string path) {
        return add({"choosing " + path, file_step, {}, platform::answer::ok, path});
    }
    scripted_user& cancel_file() {
        return add({"cancelling a file dialog", file_step, {}, platform::answer::cancel, {}});
    }
    scripted_user& type(std::string text) {
        return run("typing " + text, [text](platform::window*) { platform::type(text.c_str()); });
    }
    /// With these keys held.
    scripted_user& press(int key, std::vector<int> held = {}) {
        return run("key " + std::to_string(key), [=](platform::window*) {
            for (int k : held) platform::key(k, true);
            platform::key(key, true);
            platform::key(key, false);
            for (int k : held) platform::key(k, false);
        });
    }
    scripted_user& click(platform::window* w, platform::point at) {
        return run("a click", [=](platform::window*) {
            platform::mouse(w, platform::mouse_kind::down, at, platform::button::left);
            platform::mouse(w, platform::mouse_kind::up, at, platform::button::left);
        });
    }
    /// Anything else; gets the modal window.
    scripted_user& run(std::string text, std::function<void(platform::window*)> action) {
        return add({std::move(text), action_step, std::move(action), {}, {}});
    }

    // What was seen
    std::vector<platform::message_request> messages;
    std::vector<platform::file_request> files;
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
    void act(platform::window* modal) override {
        Step step;
        if (next(action_step, "modal window", step))
            step.action(modal);
        else
            user::act(modal);
    }
    void beep() override { ++beeps; }

private:
    enum Kind { message_step, file_step, action_step };
    struct Step {
        std::string text;
        Kind kind = action_step;
        std::function<void(platform::window*)> action;
        platform::answer answer = platform::answer::failed;
        std::string path;
    };

    scripted_user& add(Step step) {
        m_Steps.push_back(std::move(step));
        return *this;
    }
    bool next(Kind kind, const std::string& question, Step& step) {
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
