#pragma once

#include "Wire.h"

#include <gtk/gtk.h>
#include <memory>

G_GNUC_BEGIN_IGNORE_DEPRECATIONS

/// Something that the user is asked. Its widget goes with it.
struct Question {
    Question(int number, const json& line);
    ~Question();
    Question(const Question&) = delete;
    Question& operator=(const Question&) = delete;

    void Show(GtkWidget* shown) { widget = GTK_WIDGET(g_object_ref_sink(shown)); }

    const int id;
    const json ask;
    json answer; ///< null: dismissed
    GtkWidget* widget = nullptr;
    GdkWindow* const owner; ///< the host's window, or the root
    guint timer = 0;
};

/// Null: it is answered.
Question* FindQuestion(int id);
/// Takes the widget from the screen, and then sends the answer.
void Finish(int id);
/// For signals of the widget, which has to outlive them.
void FinishLater(const Question& question, guint milliseconds = 0);

void AskMenu(Question& question);
void AskMessage(Question& question);
void AskFile(Question& question);
/// The user holds the button, and lets go of a file over another program.
void AskDrag(Question& question);
/// A dialog of the library, whose controls stay there: this one shows them, and tells what the user does.
void ShowDialog(Question& question);
/// The library counts in pixels, and GTK doesn't on a scaled display.
int PixelsPerUnit();
/// A size at 100 %. On some scaled displays only texts are larger, and what is beside them has to follow.
GtkRequisition BesideTexts(int width, int height);
/// Rows from top to bottom; two digits for each byte: red, green, blue, alpha.
GtkWidget* MakePicture(const json& picture);
void UpdateDialog(Question& question, const json& controls);
