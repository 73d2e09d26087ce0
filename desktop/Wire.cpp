/*
 * Exchanges JSON lines with another process over one socket while GTK's main loop runs. Receive
 * collects bytes, cuts them at each newline and hands each text to HandleText, which passes JSON
 * objects to the handler that Run has stored. Tell appends to a queue, and Flush empties it as far
 * as the socket takes it. Run has to store the handler before it watches the socket, since
 * HandleText calls it through a global pointer.
 */
#include "Wire.h"

#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <gtk/gtk.h>

#include <cerrno>
#include <cstdlib>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int kSocket = 3;
std::string g_Unsent, g_Received;
void (*g_Handle)(const json&);

/// False: there is more.
bool Flush() {
    while (!g_Unsent.empty()) {
        const ssize_t sent = send(kSocket, g_Unsent.data(), g_Unsent.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
        if (sent < 0 && errno == EINTR) continue;
        if (sent < 0 && errno == EAGAIN) return false;
        // The other side is gone. _exit leaves at once, without exit handlers or static
        // destructors.
        if (sent <= 0) _exit(0);
        g_Unsent.erase(0, size_t(sent));
    }
    return true;
}

void HandleText(const std::string& text) {
    const json line = json::parse(text, nullptr, false);
    if (!line.is_object()) return;
    if (line.contains("ping")) return Tell(line);
    try {
        g_Handle(line);
    } catch (const std::exception&) {
        if (line.contains("id")) Tell({{"id", line["id"]}, {"answer", nullptr}});
    }
}

gboolean Receive(gint, GIOCondition, gpointer) {
    char buffer[65536];
    const ssize_t size = recv(kSocket, buffer, sizeof buffer, MSG_DONTWAIT);
    if (size < 0 && (errno == EAGAIN || errno == EINTR)) return G_SOURCE_CONTINUE;
    if (size <= 0) { // the other process has ended
        gtk_clipboard_store(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
        _exit(0);
    }
    g_Received.append(buffer, size_t(size));
    // One read may bring several lines, or only part of one. What follows the last newline stays
    // for the next call.
    for (size_t end; (end = g_Received.find('\n')) != std::string::npos;) {
        const std::string text = g_Received.substr(0, end);
        g_Received.erase(0, end + 1);
        HandleText(text);
    }
    return G_SOURCE_CONTINUE;
}

/// The host's environment may hide what GTK needs: without its MIME data a file dialog ends the process.
void CompleteEnvironment() {
    const char* folders = getenv("XDG_DATA_DIRS");
    if (folders && *folders)
        setenv("XDG_DATA_DIRS", (std::string(folders) + ":/usr/local/share:/usr/share").c_str(), 1);
}

} // namespace

void Tell(const json& line) {
    // Text still in the queue means that a watch already waits to send it, so only a call that
    // finds the queue empty may add one. The watch ends itself when Flush returns true.
    const bool isIdle = g_Unsent.empty();
    g_Unsent += line.dump(-1, ' ', false, json::error_handler_t::replace) + "\n";
    if (isIdle && !Flush())
        g_unix_fd_add(
            kSocket, G_IO_OUT, [](gint, GIOCondition, gpointer) -> gboolean { return !Flush(); }, nullptr);
}

int Run(int argc, char** argv, void (*handle)(const json&)) {
    CompleteEnvironment();
    gdk_set_allowed_backends("x11"); // window numbers mean nothing elsewhere
    if (!gtk_init_check(&argc, &argv)) return 1;
    gdk_x11_display_error_trap_push(gdk_display_get_default()); // for good: a window of the host may vanish
    g_Handle = handle;
    g_unix_fd_add(kSocket, GIOCondition(G_IO_IN | G_IO_HUP), Receive, nullptr);
    gtk_main();
    return 0;
}
