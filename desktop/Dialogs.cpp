#include "Core/ASCII.h"
#include "Question.h"

#include <gdk/gdkx.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <string>

namespace {

/// Long texts have several lines, also without blanks.
void SetText(GtkWidget* label, const std::string& text) {
    constexpr int kCharacters = 60;
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR);
    gtk_label_set_max_width_chars(GTK_LABEL(label), kCharacters);
    gtk_label_set_text(GTK_LABEL(label), text.c_str());
    gtk_widget_set_size_request(label, -1, -1);
    int width = 0;
    gtk_widget_get_preferred_width(label, nullptr, &width);
    gtk_widget_set_size_request(label, width, -1); // or the dialog is as high as narrower lines would need
}

/// Of the host's monitor, without panels.
GdkRectangle ScreenOf(const Question& question) {
    GdkRectangle screen;
    gdk_monitor_get_workarea(gdk_display_get_monitor_at_window(gdk_display_get_default(), question.owner),
                             &screen);
    return screen;
}

/// A dialog's texts and controls. What the screen has no room for scrolls, and the buttons stay below.
GtkBox* MakeColumn(const Question& question) {
    GtkWidget* const column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    GtkWidget* const scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_NEVER, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(scrolled), FALSE); // its bar is seen
    gtk_scrolled_window_set_propagate_natural_height(GTK_SCROLLED_WINDOW(scrolled), TRUE);
    gtk_scrolled_window_set_max_content_height(GTK_SCROLLED_WINDOW(scrolled),
                                               ScreenOf(question).height * 3 / 4);
    gtk_widget_set_can_focus(scrolled, FALSE); // a field has it, or the default button
    gtk_container_add(GTK_CONTAINER(scrolled), column);
    gtk_container_set_border_width(GTK_CONTAINER(question.widget), 8);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(question.widget))), scrolled, TRUE,
                       TRUE, 0);
    return GTK_BOX(column);
}

gboolean TellShown(GtkWidget*, GdkEvent*, Question* question) {
    Tell({{"id", question->id}, {"shown", true}});
    return FALSE;
}

gboolean TellFocus(GtkWidget*, GdkEvent*, Question* question) {
    Tell({{"id", question->id}, {"focus", true}}); // from now on keys arrive
    return FALSE;
}

/// Where the library wants it, or in the middle of the host's window.
void Place(const Question& question, GtkRequisition size) {
    if (question.ask.contains("x")) {
        const int scale = PixelsPerUnit();
        return gtk_window_move(GTK_WINDOW(question.widget), question.ask["x"].get<int>() / scale,
                               question.ask["y"].get<int>() / scale);
    }
    if (question.owner == gdk_get_default_root_window()) return;
    int x = 0, y = 0, width = 0, height = 0;
    gdk_window_get_origin(question.owner, &x, &y);
    // Asks the display: GDK remembers the first size.
    gdk_window_get_geometry(question.owner, nullptr, nullptr, &width, &height);
    gtk_window_move(GTK_WINDOW(question.widget), std::max(0, x + (width - size.width) / 2),
                    std::max(0, y + (height - size.height) / 2));
}

/// The host's window stays below.
void ShowOver(Question& question) {
    GtkWindow* const window = GTK_WINDOW(question.widget);
    gtk_window_set_title(window, question.ask.value("title", "").c_str());
    gtk_window_set_modal(window, TRUE);
    gtk_window_set_keep_above(window, question.ask.value("above", false));
    GtkWindowGroup* const alone = gtk_window_group_new(); // a later dialog would block this one
    gtk_window_group_add_window(alone, window);
    g_object_unref(alone);
    gtk_widget_show_all(gtk_bin_get_child(GTK_BIN(window)));
    gtk_widget_realize(question.widget);
    GdkWindow* const native = gtk_widget_get_window(question.widget);
    if (question.owner != gdk_get_default_root_window()) gdk_window_set_transient_for(native, question.owner);
    GtkRequisition size;
    gtk_widget_get_preferred_size(question.widget, nullptr, &size);
    Place(question, size);
    g_signal_connect(window, "map-event", G_CALLBACK(TellShown), &question);
    g_signal_connect(window, "focus-in-event", G_CALLBACK(TellFocus), &question);
    const guint32 time = gdk_x11_get_server_time(native);
    gdk_x11_window_set_user_time(native, time);
    gtk_widget_show(question.widget);
    gtk_window_present_with_time(window, time);
}

void AnswerMessage(GtkDialog*, int response, Question* question) {
    if (response == GTK_RESPONSE_OK) question->answer = true;
    Finish(question->id);
}

/// The library adds its extension to a name without one of the types. False: it has one.
bool AddExtension(GtkFileChooser* chooser, const json& ask) {
    const std::string extension = ask.value("extension", "");
    gchar* const typed = gtk_file_chooser_get_current_name(chooser);
    const std::string name = typed ? typed : "";
    g_free(typed);
    if (extension.empty() || name.empty()) return false;
    const size_t dot = name.find_last_of("./");
    if (dot != std::string::npos && name[dot] == '.') {
        const std::string pattern = '*' + name.substr(dot) + ';';
        if (CompareNames(name.c_str() + dot + 1, extension) == 0) return false;
        for (const json& type : ask.value("types", json::array()))
            if (HasName(type.at(1).get<std::string>() + ";", pattern)) return false;
    }
    gtk_file_chooser_set_current_name(chooser, (name + "." + extension).c_str());
    return true;
}

void AnswerFile(GtkDialog* dialog, int response, Question* question) {
    // Once more with the whole name, or a file of that name would be replaced without a question.
    if (response == GTK_RESPONSE_ACCEPT && question->ask.value("kind", "") == "save" &&
        AddExtension(GTK_FILE_CHOOSER(dialog), question->ask))
        return gtk_dialog_response(dialog, response);
    if (response == GTK_RESPONSE_ACCEPT)
        if (gchar* path = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog))) {
            std::string digits; // a name need not be UTF-8
            for (const gchar* c = path; *c; ++c)
                for (const int digit : {guchar(*c) >> 4, guchar(*c) & 15})
                    digits += "0123456789abcdef"[digit];
            question->answer = digits;
            g_free(path);
        }
    Finish(question->id);
}

/// As other systems understand it: in any case, and "*.*" for all files.
std::string Pattern(const char* pattern) {
    if (std::strcmp(pattern, "*.*") == 0) return "*";
    std::string either;
    for (; *pattern; ++pattern)
        either += g_ascii_isalpha(*pattern)
                      ? std::string{'[', g_ascii_tolower(*pattern), g_ascii_toupper(*pattern), ']'}
                      : std::string(1, *pattern);
    return either;
}

void AddFilters(GtkFileChooser* chooser, const json& types) {
    for (const json& type : types) {
        GtkFileFilter* filter = gtk_file_filter_new();
        gtk_file_filter_set_name(filter, type.at(0).get<std::string>().c_str());
        gchar** patterns = g_strsplit(type.at(1).get<std::string>().c_str(), ";", -1);
        for (gchar** pattern = patterns; *pattern; ++pattern)
            gtk_file_filter_add_pattern(filter, Pattern(*pattern).c_str());
        g_strfreev(patterns);
        gtk_file_chooser_add_filter(chooser, filter);
    }
}

} // namespace

void AskMessage(Question& question) {
    question.Show(gtk_dialog_new());
    GtkDialog* const dialog = GTK_DIALOG(question.widget);
    GtkWidget* const text = gtk_label_new(nullptr);
    gtk_widget_show(text); // or it has no size
    gtk_box_pack_start(MakeColumn(question), text, TRUE, TRUE, 8);
    SetText(text, question.ask.value("text", ""));
    if (question.ask.value("cancel", false)) gtk_dialog_add_button(dialog, "_Cancel", GTK_RESPONSE_CANCEL);
    gtk_dialog_add_button(dialog, "_OK", GTK_RESPONSE_OK);
    gtk_dialog_set_default_response(dialog, GTK_RESPONSE_OK); // or Return cancels
    g_signal_connect(dialog, "response", G_CALLBACK(AnswerMessage), &question);
    ShowOver(question);
}

void AskFile(Question& question) {
    const std::string kind = question.ask.value("kind", "open");
    const bool saves = kind == "save";
    const GtkFileChooserAction action = saves              ? GTK_FILE_CHOOSER_ACTION_SAVE
                                        : kind == "folder" ? GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER
                                                           : GTK_FILE_CHOOSER_ACTION_OPEN;
    question.Show(gtk_file_chooser_dialog_new("", nullptr, action, "_Cancel", GTK_RESPONSE_CANCEL,
                                              saves ? "_Save" : "_Open", GTK_RESPONSE_ACCEPT, nullptr));
    GtkFileChooser* const chooser = GTK_FILE_CHOOSER(question.widget);
    gtk_dialog_set_default_response(GTK_DIALOG(question.widget), GTK_RESPONSE_ACCEPT);
    gtk_file_chooser_set_do_overwrite_confirmation(chooser, TRUE);
    if (const std::string folder = question.ask.value("folder", ""); !folder.empty())
        gtk_file_chooser_set_current_folder(chooser, folder.c_str());
    if (saves) {
        gtk_file_chooser_set_current_name(chooser, question.ask.value("name", "").c_str());
        AddExtension(chooser, question.ask); // or GTK completes a file's name, and the user types behind it
    }
    AddFilters(chooser, question.ask.value("types", json::array()));
    g_signal_connect(question.widget, "response", G_CALLBACK(AnswerFile), &question);
    ShowOver(question);
    const GdkRectangle screen = ScreenOf(question);
    GtkRequisition size = BesideTexts(720, 480); // by itself it would be as large as the screen
    size.width = std::min(size.width, screen.width * 7 / 8);
    size.height = std::min(size.height, screen.height * 7 / 8);
    gtk_window_resize(GTK_WINDOW(question.widget), size.width, size.height);
    Place(question, size);
}

// The library's dialogs

namespace {

bool g_IsUpdating = false; ///< what changes isn't the user's doing

/// Tells of a control of the dialog that the widget is in.
void TellOf(gpointer widget, const char* what, json value) {
    if (g_IsUpdating) return;
    const int id = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(widget), "question"));
    const int control = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(widget), "control"));
    Tell({{"id", id}, {"control", control}, {what, std::move(value)}});
}

void TellText(GtkEditable* entry, gpointer) { TellOf(entry, "text", gtk_entry_get_text(GTK_ENTRY(entry))); }

void TellClick(GtkWidget* button, gpointer) { TellOf(button, "click", true); }

int RowAt(GtkTreeView* tree) {
    GtkTreePath* path = nullptr;
    gtk_tree_view_get_cursor(tree, &path, nullptr);
    const int row = path ? gtk_tree_path_get_indices(path)[0] : -1;
    gtk_tree_path_free(path);
    return row;
}
void TellRow(GtkTreeView* tree, gpointer) {
    if (const int row = RowAt(tree); row >= 0) TellOf(tree, "row", row);
}
void TellActivated(GtkTreeView* tree, GtkTreePath*, GtkTreeViewColumn*, gpointer) {
    TellOf(tree, "activated", RowAt(tree));
}
/// Keys that mean something in the library's dialogs. In a tree, left and right close and open what is below
/// a row; in a field, up and down may walk through a tree.
gboolean TellKey(GtkWidget* widget, GdkEventKey* event, gpointer) {
    constexpr struct {
        guint key;
        int code; ///< the library's
        bool isForTrees;
    } keys[] = {{GDK_KEY_Left, 37, true},
                {GDK_KEY_Right, 39, true},
                {GDK_KEY_Up, 38, false},
                {GDK_KEY_Down, 40, false}};
    for (const auto& [key, code, isForTrees] : keys) {
        if (event->keyval != key || isForTrees != bool(GTK_IS_TREE_VIEW(widget))) continue;
        TellOf(widget, "key", code);
        return TRUE;
    }
    return FALSE;
}

GtkWidget* MakeTree() {
    GtkListStore* rows = gtk_list_store_new(1, G_TYPE_STRING);
    GtkWidget* tree = gtk_tree_view_new_with_model(GTK_TREE_MODEL(rows));
    g_object_unref(rows);
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(tree), FALSE);
    gtk_tree_view_append_column(
        GTK_TREE_VIEW(tree),
        gtk_tree_view_column_new_with_attributes("", gtk_cell_renderer_text_new(), "text", 0, nullptr));
    g_signal_connect(tree, "cursor-changed", G_CALLBACK(TellRow), nullptr);
    g_signal_connect(tree, "row-activated", G_CALLBACK(TellActivated), nullptr);
    g_signal_connect(tree, "key-press-event", G_CALLBACK(TellKey), nullptr);
    return tree;
}

void UpdateTree(GtkTreeView* tree, const json& control) {
    GtkListStore* const rows = GTK_LIST_STORE(gtk_tree_view_get_model(tree));
    const std::string shown = control.at("rows").dump();
    const char* before = static_cast<const char*>(g_object_get_data(G_OBJECT(tree), "rows"));
    if (!before || shown != before) {
        gtk_list_store_clear(rows);
        for (const json& row : control["rows"])
            gtk_list_store_insert_with_values(rows, nullptr, -1, 0, row.get<std::string>().c_str(), -1);
        g_object_set_data_full(G_OBJECT(tree), "rows", g_strdup(shown.c_str()), g_free);
    }
    const int selected = control.value("selected", -1);
    if (selected < 0 || selected == RowAt(tree)) return;
    GtkTreePath* path = gtk_tree_path_new_from_indices(selected, -1);
    gtk_tree_view_set_cursor(tree, path, nullptr, FALSE);
    gtk_tree_path_free(path);
}

GtkWidget* MakeIcon(const std::string& file) {
    const GtkRequisition size = BesideTexts(64, 64);
    GdkPixbuf* pixels = gdk_pixbuf_new_from_file_at_size(file.c_str(), size.width, size.height, nullptr);
    GtkWidget* image = gtk_image_new_from_pixbuf(pixels);
    if (pixels) g_object_unref(pixels);
    return image;
}

GtkWidget* MakeControl(GtkDialog* dialog, const json& control) {
    const std::string kind = control.at("kind");
    if (kind == "EDIT") {
        GtkWidget* entry = gtk_entry_new();
        gtk_entry_set_activates_default(GTK_ENTRY(entry), TRUE);
        gtk_entry_set_width_chars(GTK_ENTRY(entry), 30); // most names
        g_signal_connect(entry, "changed", G_CALLBACK(TellText), nullptr);
        g_signal_connect(entry, "key-press-event", G_CALLBACK(TellKey), nullptr);
        return entry;
    }
    if (kind == "TREE") return MakeTree();
    if (kind == "ICON") return MakeIcon(control.value("text", ""));
    if (kind != "BUTTON" && kind != "CHECK") return gtk_label_new(nullptr);
    GtkWidget* button = kind == "CHECK" ? gtk_check_button_new_with_label("") : gtk_button_new_with_label("");
    g_signal_connect(button, "clicked", G_CALLBACK(TellClick), nullptr);
    if (kind == "CHECK") return button;
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_action_area(dialog)), button, FALSE, FALSE, 0);
    if (control.value("default", false)) {
        gtk_widget_set_can_default(button, TRUE);
        gtk_widget_grab_default(button);
    }
    return button;
}

void UpdateControl(GtkWidget* widget, const json& control) {
    const std::string text = control.value("text", "");
    gtk_widget_set_sensitive(widget, !control.value("off", false));
    gtk_widget_set_visible(widget, !control.value("hidden", false));
    gtk_widget_set_no_show_all(widget, control.value("hidden", false));
    if (GTK_IS_ENTRY(widget)) {
        const std::string shown = gtk_entry_get_text(GTK_ENTRY(widget));
        if (text != shown && control.value("before", shown) == shown) { // else the user has typed on
            const int behindCaret = gtk_entry_get_text_length(GTK_ENTRY(widget)) -
                                    gtk_editable_get_position(GTK_EDITABLE(widget));
            gtk_entry_set_text(GTK_ENTRY(widget), text.c_str());
            gtk_editable_set_position(GTK_EDITABLE(widget),
                                      gtk_entry_get_text_length(GTK_ENTRY(widget)) - behindCaret);
        }
        gtk_editable_set_editable(GTK_EDITABLE(widget), !control.value("read_only", false));
    }
    if (GTK_IS_LABEL(widget)) SetText(widget, text);
    if (GTK_IS_BUTTON(widget)) gtk_button_set_label(GTK_BUTTON(widget), text.c_str());
    if (GTK_IS_CHECK_BUTTON(widget))
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(widget), control.value("checked", false));
    if (!GTK_IS_TREE_VIEW(widget)) return;
    UpdateTree(GTK_TREE_VIEW(widget), control);
    if (control.value("focus", false) && !gtk_widget_has_focus(widget)) gtk_widget_grab_focus(widget);
}

/// Trees scroll by themselves.
void AddToColumn(GtkBox* column, GtkWidget* widget) {
    if (!GTK_IS_TREE_VIEW(widget)) return gtk_box_pack_start(column, widget, FALSE, FALSE, 4);
    GtkWidget* scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    const GtkRequisition size = BesideTexts(380, 320);
    gtk_widget_set_size_request(scrolled, size.width, size.height);
    gtk_container_add(GTK_CONTAINER(scrolled), widget);
    gtk_box_pack_start(column, scrolled, TRUE, TRUE, 4);
}

void TellClosed(GtkDialog*, int, Question* question) { Tell({{"id", question->id}, {"closed", true}}); }

std::string NameOf(const json& control) { return "control" + std::to_string(control.at("id").get<int>()); }

gpointer FindControl(const Question& question, const json& control) {
    return g_object_get_data(G_OBJECT(question.widget), NameOf(control).c_str());
}

} // namespace

void UpdateDialog(Question& question, const json& controls) {
    const auto getNeededHeight = [&] {
        GtkRequisition size;
        gtk_widget_get_preferred_size(question.widget, nullptr, &size);
        return size.height;
    };
    const int before = getNeededHeight();
    g_IsUpdating = true;
    for (const json& control : controls)
        if (gpointer widget = FindControl(question, control)) UpdateControl(GTK_WIDGET(widget), control);
    g_IsUpdating = false;
    if (!gtk_widget_get_visible(question.widget)) return;
    // By itself an open window doesn't grow with a text, but scrolls.
    GtkWindow* const window = GTK_WINDOW(question.widget);
    int width = 0, height = 0;
    gtk_window_get_size(window, &width, &height);
    if (const int needed = getNeededHeight(); needed > std::max(before, height))
        gtk_window_resize(window, width, needed);
}

void ShowDialog(Question& question) {
    question.Show(gtk_dialog_new());
    GtkDialog* const dialog = GTK_DIALOG(question.widget);
    GtkBox* const column = MakeColumn(question);
    if (question.ask.contains("picture")) AddToColumn(column, MakePicture(question.ask["picture"]));
    for (const json& control : question.ask.at("controls")) {
        GtkWidget* const widget = MakeControl(dialog, control);
        g_object_set_data(G_OBJECT(widget), "question", GINT_TO_POINTER(question.id));
        g_object_set_data(G_OBJECT(widget), "control", GINT_TO_POINTER(control.at("id").get<int>()));
        g_object_set_data(G_OBJECT(dialog), NameOf(control).c_str(), widget);
        if (!gtk_widget_get_parent(widget)) AddToColumn(column, widget);
    }
    // Escape and the close button; the library ends the dialog, or doesn't.
    g_signal_connect(dialog, "response", G_CALLBACK(TellClosed), &question);
    g_signal_connect(dialog, "delete-event", G_CALLBACK(gtk_true), nullptr);
    UpdateDialog(question, question.ask["controls"]); // the texts make its size, and the focus selects one
    ShowOver(question);
    for (const json& control : question.ask["controls"]) // by now another control has the focus, or none
        if (control["kind"] == "TEXT")
            gtk_label_set_selectable(GTK_LABEL(FindControl(question, control)), TRUE);
}
