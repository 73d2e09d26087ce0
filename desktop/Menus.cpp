/*
 * Builds a tree of GTK menus from JSON, opens it at the asked place and reports what was chosen.
 * AskMenu has MakeMenu create the items recursively, then TryToOpen runs until the menu is
 * visible. Once it is mapped, TellShown sends the places of the top items. A chosen item writes
 * its path into the question's answer, and the closing of the menu schedules the end of the
 * question, so a menu that closes without a choice leaves the answer null.
 */
#include "Question.h"

#include <gdk/gdkx.h>

#include <algorithm>
#include <string>

int PixelsPerUnit() { return gdk_window_get_scale_factor(gdk_get_default_root_window()); }

// The factor is the screen's text resolution over 96: at 120 dpi it is 1.25, and 16 becomes 20.
// GDK gives -1 when no resolution is set, which the lower bound of 1 covers, too.
GtkRequisition BesideTexts(int width, int height) {
    const double scale = std::max(gdk_screen_get_resolution(gdk_screen_get_default()) / 96, 1.0);
    return {int(width * scale), int(height * scale)};
}

GtkWidget* MakePicture(const json& picture) {
    const int width = picture.at("width"), height = picture.at("height");
    const std::string digits = picture.at("pixels");
    GdkPixbuf* pixels = gdk_pixbuf_new(GDK_COLORSPACE_RGB, TRUE, 8, width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width * 4; ++x) {
            // The digits have no gaps between rows, while the pixbuf may pad its rows, hence the
            // two different offsets. With a width of 2, byte 3 of row 1 is at digit (1 * 8 + 3) *
            // 2 = 22. A string that is too short makes at() throw.
            const size_t at = size_t(y * width * 4 + x) * 2;
            gdk_pixbuf_get_pixels(pixels)[y * gdk_pixbuf_get_rowstride(pixels) + x] =
                guchar(g_ascii_xdigit_value(digits.at(at)) * 16 + g_ascii_xdigit_value(digits.at(at + 1)));
        }
    const GtkRequisition size = BesideTexts(width, height);
    GdkPixbuf* shown = gdk_pixbuf_scale_simple(pixels, size.width, size.height, GDK_INTERP_BILINEAR);
    GtkWidget* image = gtk_image_new_from_pixbuf(shown);
    // The image holds a reference of its own to the scaled picture, so both pixbufs can go here.
    g_object_unref(shown);
    g_object_unref(pixels);
    return image;
}

namespace {

/// Where an item stands: its place in each menu on the way to it.
struct Path {
    int id;
    json places;
};

void Choose(GtkWidget*, Path* path) {
    // Looked up by number, as the question may have ended by now. This only stores the answer; it
    // is sent when the question finishes.
    if (Question* question = FindQuestion(path->id)) question->answer = path->places;
}

/// GTK takes the mark away when a sub-menu opens.
void KeepMark(GtkCheckMenuItem* item) { gtk_check_menu_item_set_active(item, TRUE); }

GtkWidget* MakeItem(const json& item) {
    std::string text = item.value("text", "");
    if (item.value("line", false)) return gtk_separator_menu_item_new();
    const bool isChecked = item.value("check", false);
    if (!item.contains("picture")) {
        if (!isChecked) return gtk_menu_item_new_with_label(text.c_str());
        GtkWidget* widget = gtk_check_menu_item_new_with_label(text.c_str());
        KeepMark(GTK_CHECK_MENU_ITEM(widget));
        // Connected after the first mark is set. When the handler sets the mark again, "toggled"
        // comes once more, but then the item is active already and nothing changes, which ends the
        // round.
        g_signal_connect(widget, "toggled", G_CALLBACK(KeepMark), nullptr);
        return widget;
    }
    if (isChecked) text += "  ✓"; // the picture has the mark's place
    GtkWidget* widget = gtk_image_menu_item_new_with_label(text.c_str());
    gtk_image_menu_item_set_image(GTK_IMAGE_MENU_ITEM(widget), MakePicture(item["picture"]));
    gtk_image_menu_item_set_always_show_image(GTK_IMAGE_MENU_ITEM(widget), TRUE);
    return widget;
}

/// 0xAARRGGBB
GdkRGBA Color(const json& look, const char* name) {
    const auto color = look.at(name).get<guint32>();
    // GdkRGBA wants red, green, blue, alpha, so the highest byte comes last. 0x80FF0000 gives red
    // 1.0, green and blue 0, and alpha 128 / 255, about 0.5.
    const auto channel = [color](int shift) { return (color >> shift & 255) / 255.0; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

/// The line has the height that the look wants.
void SetFont(GtkWidget* widget, const json& look) {
    PangoFontDescription* const font = pango_font_description_new();
    pango_font_description_set_family(font, look.at("face").get<std::string>().c_str());
    if (look.at("bold")) pango_font_description_set_weight(font, PANGO_WEIGHT_BOLD);
    if (look.at("italic")) pango_font_description_set_style(font, PANGO_STYLE_ITALIC);
    // The look's height is in pixels; Pango wants its own fractions of a GTK unit.
    const double wanted = look.at("height").get<double>() * PANGO_SCALE / PixelsPerUnit();
    pango_font_description_set_absolute_size(font, wanted);
    PangoFontMetrics* const metrics =
        pango_context_get_metrics(gtk_widget_get_pango_context(widget), font, nullptr);
    const int line = pango_font_metrics_get_ascent(metrics) + pango_font_metrics_get_descent(metrics);
    pango_font_metrics_unref(metrics);
    // Fonts differ in how much taller their line is than their size, so the first size is only a
    // trial. If 20 was wanted and the line measures 25, the size becomes 20 * 20 / 25 = 16, whose
    // line is about 20. A font without metrics keeps the trial size.
    if (line > 0) pango_font_description_set_absolute_size(font, wanted * wanted / line);
    gtk_widget_override_font(widget, font);
    pango_font_description_free(font);
}

/// Or the arrow of the selected item stands on the ground of the others, and all items cover the frame beside
/// them.
void ClearTheme() {
    static GtkCssProvider* css = nullptr;
    // The provider counts for the whole screen, so one is enough for all menus, and it is kept
    // until the program ends.
    if (css) return;
    css = gtk_css_provider_new();
    gtk_css_provider_load_from_data(
        css, "menuitem arrow { background-color: transparent; } .look menuitem { margin: 0 1px; }", -1,
        nullptr);
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(css),
                                              GTK_STYLE_PROVIDER_PRIORITY_USER);
}

void SetLook(GtkWidget* item, const json& look) {
    ClearTheme();
    GtkWidget* const label = gtk_bin_get_child(GTK_BIN(item));
    // A separator has no child, and its background is what gets the text colour.
    if (!label) { // a line
        const GdkRGBA color = Color(look, "text");
        return gtk_widget_override_background_color(item, GTK_STATE_FLAG_NORMAL, &color);
    }
    const struct {
        GtkStateFlags state;
        const char *text, *ground;
    } states[] = {{GTK_STATE_FLAG_NORMAL, "text", "ground"},
                  {GTK_STATE_FLAG_PRELIGHT, "selected", "selected_ground"},
                  {GTK_STATE_FLAG_INSENSITIVE, "off", "ground"}};
    for (const auto& [state, text, ground] : states) {
        const GdkRGBA textColor = Color(look, text), groundColor = Color(look, ground);
        gtk_widget_override_background_color(item, state, &groundColor);
        gtk_widget_override_color(item, state, &textColor);
    }
    SetFont(item, look);
    const int margin = int(look.at("margin").get<double>() / PixelsPerUnit());
    gtk_widget_set_margin_top(label, margin);
    gtk_widget_set_margin_bottom(label, margin);
}

GtkWidget* MakeMenu(int id, const json& items, const json& above) {
    GtkWidget* menu = gtk_menu_new();
    int place = 0;
    for (const json& item : items) {
        // A copy for each item, so that siblings all start from the same path. The third item in
        // the sub-menu of the second top item gets [1, 2]. Separators count as places, too.
        json path = above;
        path.push_back(place++);
        GtkWidget* widget = MakeItem(item);
        gtk_widget_set_sensitive(widget, !item.value("off", false));
        if (item.contains("look")) {
            SetLook(widget, item["look"]);
            const GdkRGBA ground = Color(item["look"], "ground"); // around the items, too
            gtk_widget_override_background_color(menu, GTK_STATE_FLAG_NORMAL, &ground);
            gtk_style_context_add_class(gtk_widget_get_style_context(menu), "look");
        }
        if (item.contains("items"))
            gtk_menu_item_set_submenu(GTK_MENU_ITEM(widget), MakeMenu(id, item["items"], path));
        else // after the item was checked, which "activates" it, too
            g_signal_connect_data(
                widget, "activate", G_CALLBACK(Choose), new Path{id, path},
                [](gpointer path, GClosure*) { delete static_cast<Path*>(path); }, GConnectFlags(0));
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), widget);
    }
    // For a GtkMenu this shows the items but not the menu itself, on which the visibility test in
    // TryToOpen depends.
    gtk_widget_show_all(menu);
    return menu;
}

/// The middle of each item on the screen.
json PlacesOf(GtkWidget* menu) {
    json places = json::array();
    GList* items = gtk_container_get_children(GTK_CONTAINER(menu));
    for (GList* item = items; item; item = item->next) {
        GtkAllocation area;
        gtk_widget_get_allocation(GTK_WIDGET(item->data), &area);
        int x = 0, y = 0;
        // An item's allocation is relative to this window, so the two are added: with an origin of
        // 100, an offset of 1 and a width of 80, the middle is at 141. Separators are listed too,
        // which keeps the indexes equal to those in the paths.
        gdk_window_get_origin(gtk_widget_get_window(GTK_WIDGET(item->data)), &x, &y);
        places.push_back({x + area.x + area.width / 2, y + area.y + area.height / 2});
    }
    g_list_free(items);
    return places;
}

/// Goes on until nobody else holds the pointer.
gboolean TryToOpen(gpointer data) {
    auto& question = *static_cast<Question*>(data);
    const int scale = PixelsPerUnit();
    int left = 0, top = 0;
    gdk_window_get_root_coords(question.owner, 0, 0, &left, &top);
    // The request has root coordinates in pixels, while GTK wants units relative to the owner. An
    // x of 500 at scale 2, with the owner at 100, becomes 250 - 100 = 150.
    const GdkRectangle at{question.ask.value("x", 0) / scale - left, question.ask.value("y", 0) / scale - top,
                          1, 1};

    GdkEvent* press = gdk_event_new(GDK_BUTTON_PRESS); // or the release of the user's press closes the menu
    // Freeing the event releases its window, so it needs a reference of its own.
    press->button.window = GDK_WINDOW(g_object_ref(question.owner));
    press->button.time =
        gdk_x11_get_server_time(gtk_widget_get_window(gtk_widget_get_toplevel(question.widget)));
    press->button.button = 1;
    gdk_event_set_device(press,
                         gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    gtk_menu_popup_at_rect(GTK_MENU(question.widget), question.owner, &at, GDK_GRAVITY_NORTH_WEST,
                           GDK_GRAVITY_NORTH_WEST, press);
    gdk_event_free(press);
    // GTK leaves the menu hidden when it can't grab the pointer; the timer then tries again.
    if (!gtk_widget_get_visible(question.widget)) return G_SOURCE_CONTINUE;
    // The source ends with this return value, and the destructor must not remove it a second time.
    question.timer = 0;
    return G_SOURCE_REMOVE;
}

gboolean TellShown(GtkWidget* window, GdkEvent*, Question* question) {
    gtk_window_set_title(GTK_WINDOW(window), "Menu"); // from now on it gets all keys
    Tell({{"id", question->id}, {"shown", PlacesOf(question->widget)}});
    return FALSE;
}

/// The chosen item hears of it only after this.
void Close(GtkWidget*, Question* question) { FinishLater(*question); }

} // namespace

void AskMenu(Question& question) {
    question.Show(MakeMenu(question.id, question.ask.at("items"), json::array()));
    // TryToOpen asks the server for the time through this window, so it has to exist before the
    // first try. The signals are connected before that as well, or the first "map-event" could be
    // missed.
    gtk_widget_realize(gtk_widget_get_toplevel(question.widget));
    g_signal_connect(gtk_widget_get_toplevel(question.widget), "map-event", G_CALLBACK(TellShown), &question);
    g_signal_connect(question.widget, "deactivate", G_CALLBACK(Close), &question);
    constexpr guint kMilliseconds = 20;
    // The first try is immediate; the timer starts only if it fails.
    if (TryToOpen(&question) == G_SOURCE_CONTINUE)
        question.timer = g_timeout_add(kMilliseconds, TryToOpen, &question);
}
