/*
 * Keeps the open questions by number and takes each from request to answer. Handle reads a
 * request: some it settles at once, while the others become a Question in the map, which then goes
 * to the function for its kind. Whatever ends a question goes through Finish, which removes it and
 * sends its answer. Callbacks that may come late carry the number instead of a pointer, and look
 * the question up again.
 */
#include "Question.h"

#include "HostWindow.h"

#include <map>
#include <string>
#include <vector>

namespace {

std::map<int, std::unique_ptr<Question>> g_Open;

/// Two menus at a time would both hold the mouse.
void EndMenus() {
    // Finish erases from the map, which would break a loop over it, so the numbers are collected
    // first.
    std::vector<int> menus;
    for (const auto& [id, question] : g_Open)
        if (question->ask["ask"] == "menu") menus.push_back(id);
    for (const int id : menus) Finish(id);
}

void Copy(const std::string& text) {
    GtkClipboard* const clipboard = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
    gtk_clipboard_set_text(clipboard, text.data(), gint(text.size()));
    gtk_clipboard_set_can_store(clipboard, nullptr, 0); // so that it outlives this program
}

void Paste(const Question& question) {
    const auto answer = [](GtkClipboard*, const gchar* text, gpointer data) {
        const int id = GPOINTER_TO_INT(data);
        Question* const question = FindQuestion(id);
        // The text arrives later, when the question may be closed already. Without text on the
        // clipboard the answer stays null.
        if (question && text) question->answer = text;
        Finish(id);
    };
    gtk_clipboard_request_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), answer,
                               GINT_TO_POINTER(question.id));
}

void Handle(const json& line) {
    const int id = line.at("id");
    const std::string ask = line.at("ask");
    Question* const open = FindQuestion(id);
    if (ask == "close") {
        if (open) Finish(id);
        return;
    }
    if (ask == "update") {
        if (open) UpdateDialog(*open, line.at("controls"));
        return;
    }
    if (ask == "copy") return Copy(line.at("text"));
    if (ask == "beep") return gdk_display_beep(gdk_display_get_default());
    if (ask == "menu") EndMenus();
    // It has to be in the map before its function runs, since Finish and FindQuestion look there.
    Question& question = *(g_Open[id] = std::make_unique<Question>(id, line));
    if (ask == "paste") return Paste(question);
    if (ask == "menu") return AskMenu(question);
    if (ask == "message") return AskMessage(question);
    if (ask == "file") return AskFile(question);
    if (ask == "drag") return AskDrag(question);
    if (ask == "dialog") return ShowDialog(question);
    // An unknown kind is answered at once with null, so the other side doesn't wait for it.
    Finish(id);
}

} // namespace

Question::Question(int number, const json& line)
    : id(number), ask(line), owner(WindowOfHost(line.value("window", 0ul))) {}

Question::~Question() {
    // The timer's callback holds a pointer to this question, so it must not outlive it.
    if (timer) g_source_remove(timer);
    if (widget) {
        gtk_widget_destroy(widget);
        g_object_unref(widget);
    }
    g_object_unref(owner);
}

Question* FindQuestion(int id) {
    const auto found = g_Open.find(id);
    return found == g_Open.end() ? nullptr : found->second.get();
}

void Finish(int id) {
    const auto found = g_Open.find(id);
    if (found == g_Open.end()) return;
    // Copied before the erase, which destroys the question. A second call for the same number
    // finds nothing, so no second answer goes out.
    const json line{{"id", id}, {"answer", found->second->answer}};
    g_Open.erase(found);
    // Waits until the X server has carried out the removal of the widget.
    gdk_display_sync(gdk_display_get_default());
    Tell(line);
}

void FinishLater(const Question& question, guint milliseconds) {
    const auto finish = [](gpointer id) -> gboolean {
        Finish(GPOINTER_TO_INT(id));
        return G_SOURCE_REMOVE;
    };
    // Even with 0 milliseconds this runs from the main loop, after the current signal has
    // returned. If the question has ended by then, Finish does nothing.
    g_timeout_add(milliseconds, finish, GINT_TO_POINTER(question.id));
}

int main(int argc, char** argv) { return Run(argc, argv, Handle); }
