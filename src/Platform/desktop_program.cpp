/*
 * Runs a helper program as a child process and exchanges lines of JSON with it over a socket pair.
 * tell() starts the program when none is connected and sends one line; a listener thread hands
 * each object that comes back to m_heard. To end it, tell() and stop() merely shut the socket
 * down, which wakes the listener to close it, kill and reap the process, and report null. m_lock
 * guards m_socket between these threads.
 */
#include "Platform/inner/desktop_program.h"

#include "Core/JSON.h"
#include "Platform/modules.h"
#include "Platform/threads.h"
#include "Platform/user.h"

#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace platform::inner {

uint64_t native_number(window* w) {
    return w ? reinterpret_cast<uint64_t>(property(root(w), native_window)) : 0;
}

desktop_program::~desktop_program() {
    stop();
    if (m_listener) join(m_listener, no_timeout, nullptr), close_thread(m_listener);
}

/// Libraries stand in "lib", or one folder further down.
std::string desktop_program::path() const {
    // The address of a variable in this code finds the library's own file, not the host's. From
    // /opt/a/lib/x/b.so the loop tries the programs folder within /opt/a/lib/x, /opt/a/lib and
    // /opt/a.
    static const char here = 0;
    std::string folder = module_path(module_of(&here));
    for (int i = 0; i < 3; ++i) {
        folder.resize(std::min(folder.rfind('/'), folder.size()));
        const std::string found = folder + "/" KELVO_PROGRAMS "/" + m_name;
        if (access(found.c_str(), X_OK) == 0) return found;
    }
    return {};
}

bool desktop_program::available() const {
    const char* display = getenv("DISPLAY");
    return display && *display && !path().empty();
}

bool desktop_program::start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return false;
    const timeval patience{2, 0};
    setsockopt(ends[0], SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copy at 3 comes first, since the next action closes everything from 4 up, the original
    // included. The copy doesn't inherit close-on-exec.
    posix_spawn_file_actions_adddup2(&files, ends[1], 3);
    posix_spawn_file_actions_addclosefrom_np(&files, 4);    // nothing of the host's
    for (const int output : {STDOUT_FILENO, STDERR_FILENO}) // toolkits talk a lot
        posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
    posix_spawnattr_t how;
    posix_spawnattr_init(&how);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&how, &none);
    posix_spawnattr_setsigdefault(&how, &all);
    posix_spawnattr_setflags(&how, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    std::string file = path();
    char* arguments[] = {file.data(), nullptr};
    const bool runs =
        !file.empty() && posix_spawn(&m_process, file.c_str(), &files, &how, arguments, environ) == 0;
    posix_spawnattr_destroy(&how);
    posix_spawn_file_actions_destroy(&files);
    // Otherwise recv would never see the end of the connection when the program dies.
    close(ends[1]);

    // The old listener has already given up m_lock, which the caller holds here, and has at most
    // its last m_heard(nullptr) to finish. So m_heard must not call tell() or stop() then, or both
    // threads would wait for each other.
    if (m_listener) join(m_listener, no_timeout, nullptr), close_thread(m_listener);
    m_listener = 0;
    if (runs) {
        m_socket = ends[0];
        m_listener = start_thread(
            [](void* self) {
                auto* program = static_cast<desktop_program*>(self);
                program->listen(program->m_socket);
                return 0;
            },
            this);
    }
    if (!m_listener) close(ends[0]), m_socket = -1;
    return m_listener;
}

void desktop_program::listen(int socket) {
    std::string received;
    char buffer[65536];
    for (ssize_t size; (size = recv(socket, buffer, sizeof buffer, 0)) > 0 || (size < 0 && errno == EINTR);) {
        received.append(buffer, size_t(std::max<ssize_t>(size, 0)));
        for (size_t end; (end = received.find('\n')) != std::string::npos; received.erase(0, end + 1)) {
            const json line = ReadJSON({received.data(), end});
            if (line.is_object()) m_heard(line);
        }
    }
    {
        // The lock keeps tell() from sending to a descriptor that is closed and perhaps reused.
        // Without the kill, waitpid would wait for a program that has only closed its end.
        const std::lock_guard guard(m_lock);
        close(m_socket);
        m_socket = -1;
        kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
    }
    m_heard(nullptr);
}

bool desktop_program::tell(const json& line) {
    const std::lock_guard guard(m_lock);
    if (m_socket < 0 && !start()) return false;
    const std::string text = line.dump(-1, ' ', false, json::error_handler_t::replace) + "\n";
    for (size_t sent = 0; sent < text.size();) {
        const ssize_t size = send(m_socket, text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
        if (size < 0 && errno == EINTR) continue;
        if (size <= 0) return shutdown(m_socket, SHUT_RDWR), false; // it has died, or hangs
        sent += size_t(size);
    }
    return true;
}

void desktop_program::stop() {
    const std::lock_guard guard(m_lock);
    if (m_socket >= 0) shutdown(m_socket, SHUT_RDWR);
}

} // namespace platform::inner
