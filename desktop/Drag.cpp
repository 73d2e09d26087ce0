#include "Question.h"

#include <gdk/gdkx.h>

#include <string>

namespace {

void GiveFile(GtkWidget*, GdkDragContext*, GtkSelectionData* data, guint, guint, Question* question) {
    std::string url = question->ask.at("url");
    gchar* urls[] = {url.data(), nullptr};
    gtk_selection_data_set_uris(data, urls);
}

/// Nobody took it.
gboolean Fail(GtkWidget*, GdkDragContext*, GtkDragResult, Question* question) {
    question->answer = false;
    return TRUE; // or its picture flies back
}

GdkFilterReturn HearDeath(GdkXEvent* event, GdkEvent*, gpointer id) {
    if (static_cast<XEvent*>(event)->type == DestroyNotify) Finish(GPOINTER_TO_INT(id));
    return GDK_FILTER_CONTINUE;
}

/// The other program may die of the file, or hang, and never say that it is done.
void Drop(GdkDragContext* context, guint, Question* question) {
    GdkWindow* const target = gdk_drag_context_get_dest_window(context);
    gdk_window_set_events(target, GdkEventMask(gdk_window_get_events(target) | GDK_STRUCTURE_MASK));
    gdk_window_add_filter(target, HearDeath, GINT_TO_POINTER(question->id));
    FinishLater(*question, 10'000);
}

void End(GtkWidget*, GdkDragContext*, Question* question) { FinishLater(*question); }

bool IsButtonDown() {
    GdkDevice* const pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default()));
    GdkModifierType state;
    gdk_window_get_device_position(gdk_get_default_root_window(), pointer, nullptr, nullptr, &state);
    return state & GDK_BUTTON1_MASK;
}

/// Goes on until nobody else holds the pointer.
gboolean TryToBegin(gpointer data) {
    auto& question = *static_cast<Question*>(data);
    GtkTargetList* const targets = gtk_target_list_new(nullptr, 0);
    gtk_target_list_add_uri_targets(targets, 0);
    GdkDragContext* const context = gtk_drag_begin_with_coordinates(question.widget, targets, GDK_ACTION_COPY,
                                                                    GDK_BUTTON_PRIMARY, nullptr, -1, -1);
    gtk_target_list_unref(targets);
    if (!context) return G_SOURCE_CONTINUE;
    question.timer = 0;
    question.answer = true;
    g_signal_connect(context, "drop-performed", G_CALLBACK(Drop), &question);
    g_signal_connect_object(question.widget, "destroy", G_CALLBACK(gtk_drag_cancel), context,
                            G_CONNECT_SWAPPED);
    if (!IsButtonDown()) gtk_drag_cancel(context); // its release went to somebody else
    return G_SOURCE_REMOVE;
}

} // namespace

void AskDrag(Question& question) {
    question.Show(gtk_invisible_new());
    gtk_widget_realize(question.widget);
    g_signal_connect(question.widget, "drag-data-get", G_CALLBACK(GiveFile), &question);
    g_signal_connect(question.widget, "drag-failed", G_CALLBACK(Fail), &question);
    g_signal_connect(question.widget, "drag-end", G_CALLBACK(End), &question);
    constexpr guint kMilliseconds = 10;
    question.timer = g_timeout_add(kMilliseconds, TryToBegin, &question);
}
