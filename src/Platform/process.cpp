#include "Platform/process.h"

#include "Core/ASCII.h"

#include <algorithm>
#include <atomic>
#include <boost/filesystem/operations.hpp>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {

namespace {

class descriptor {
public:
    explicit descriptor(int number) : m_number(number) {}
    descriptor(const descriptor&) = delete;
    ~descriptor() { close(); }
    void close() {
        if (m_number >= 0) ::close(m_number);
        m_number = -1;
    }
    int number() const { return m_number; }

private:
    int m_number;
};

/// Programs that nobody waits for: what ended is taken off the system's list at the next occasion.
struct forgotten_programs {
    std::mutex mutex;
    std::vector<pid_t> running;

    void add(pid_t program) {
        std::lock_guard lock(mutex);
        running.push_back(program);
    }
    void reap() {
        std::lock_guard lock(mutex);
        std::erase_if(running, [](pid_t program) { return waitpid(program, nullptr, WNOHANG) != 0; });
    }
    void end(pid_t program) {
        reap(); // its number may be another program's by now
        std::lock_guard lock(mutex);
        if (std::ranges::count(running, program)) kill(program, SIGTERM);
    }
    ~forgotten_programs() { reap(); }
};

} // namespace

static constinit forgotten_programs g_forgotten;

using words = std::vector<std::string>;

/// Splits as programs of this kind expect it: double quotes keep blanks, \" is a quote, and a backslash
/// before anything else is one. In the program's own name backslashes mean nothing.
static words split_command_line(const std::string& line) {
    words found;
    std::string word;
    bool begun = false, quoted = false;
    size_t backslashes = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        char c = line[i];
        if (c == '\\' && !found.empty()) {
            ++backslashes;
            begun = true;
            continue;
        }
        bool literal = c != '"' || backslashes % 2 == 1;
        word.append(c == '"' ? backslashes / 2 : backslashes, '\\');
        backslashes = 0;
        if (!literal && quoted && !found.empty() && line[i + 1] == '"') {
            word += line[++i]; // two quotes within a quoted part are one
        } else if (!literal) {
            quoted = !quoted;
            begun = true;
        } else if (!quoted && (c == ' ' || c == '\t')) {
            if (begun) found.push_back(std::exchange(word, {}));
            begun = false;
        } else {
            word += c;
            begun = true;
        }
    }
    word.append(backslashes, '\\');
    if (begun) found.push_back(word);
    return found;
}

/// Our environment, with what the program has of its own.
static words environment_for(const start_options& options) {
    words variables = options.variables; // the first one of a name counts
    for (char** variable = environ; *variable; ++variable)
        if (!options.path || strncmp(*variable, "PATH=", 5) != 0) variables.push_back(*variable);
    if (options.path) variables.push_back("PATH=" + *options.path);
    return variables;
}

static std::vector<char*> pointers(words& texts) {
    std::vector<char*> list;
    for (std::string& text : texts) list.push_back(text.data());
    list.push_back(nullptr);
    return list;
}

/// The program's file: a name without a folder is looked for in "PATH".
static bool locate(const start_options& options, std::string& program) {
    if (program.find('/') != program.npos) {
        boost::system::error_code error;
        program = boost::filesystem::absolute(program, error).string(); // from our folder, not from its own
        return !error || fail(from_errno(error.value()));
    }
    const char* ours = getenv("PATH");
    std::string folders = options.path ? *options.path : ours ? ours : "/usr/local/bin:/usr/bin:/bin";
    for (size_t start = 0; start <= folders.size();) {
        size_t end = std::min(folders.find(':', start), folders.size());
        std::string file = folders.substr(start, end - start) + "/" + program;
        if (end > start && access(file.c_str(), X_OK) == 0) {
            program = file;
            return true;
        }
        start = end + 1;
    }
    return fail(error_missing_file);
}

/// Its output goes to the descriptor, or nowhere (-1). 0: it didn't start.
static pid_t spawn(words arguments, const start_options& options, int output) {
    g_forgotten.reap();
    if (arguments.empty() || arguments[0].empty()) return fail(error_missing_file);
    std::string program = arguments[0];
    if (!locate(options, program)) return 0;
    words variables = environment_for(options);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (output >= 0)
        posix_spawn_file_actions_adddup2(&actions, output, 1);
    else
        posix_spawn_file_actions_addopen(&actions, 1, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_adddup2(&actions, 1, 2);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);
    if (!options.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, options.folder.c_str());

    // Signals as a new program expects them, whatever the host has done with its own.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    sigaddset(&signals, SIGCHLD);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    pid_t child = 0;
    int error = posix_spawn(&child, program.c_str(), &actions, &attributes, pointers(arguments).data(),
                            pointers(variables).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error) return fail(from_errno(error));
    return child;
}

static pid_t start(words arguments, const start_options& options) {
    pid_t child = spawn(std::move(arguments), options, -1);
    if (child) g_forgotten.add(child);
    return child;
}

int start(const start_options& options) {
    words arguments = split_command_line(options.command_line);
    if (options.ends_with_thread) {
        if (arguments.empty() || !locate(options, arguments[0])) return 0;
        arguments.insert(arguments.begin(), {"setpriv", "--pdeathsig", "TERM"});
    }
    return start(std::move(arguments), options);
}
void end_program(int number) { g_forgotten.end(number); }

/// Takes what the pipe holds now, and no more than it can hold: somebody may go on writing for ever. False:
/// nothing more will come.
static bool drain(int pipe, std::string& output, size_t limit) {
    char part[4096];
    for (int parts = 0; parts < 256; ++parts) {
        ssize_t n = read(pipe, part, sizeof part);
        if (n <= 0) return n < 0 && (errno == EAGAIN || errno == EINTR);
        output.append(part, std::min(size_t(n), limit - output.size()));
    }
    return true;
}

static bool run(words arguments, const start_options& options, unsigned ms, outcome& result,
                size_t output_limit) {
    int ends[] = {-1, -1}; // without a pipe a program that runs on may write as much as it likes
    if (output_limit > 0 && pipe2(ends, O_CLOEXEC) != 0) return fail_with_errno();
    descriptor output(ends[0]), input(ends[1]);
    fcntl(output.number(), F_SETFL, O_NONBLOCK); // the program's end stays an ordinary one
    pid_t child = spawn(std::move(arguments), options, input.number());
    if (!child) return false;
    input.close();

    using clock = std::chrono::steady_clock;
    auto end = clock::now() + std::chrono::milliseconds(ms);
    descriptor watched(int(syscall(SYS_pidfd_open, child, 0)));
    outcome collected;
    while (true) {
        int status = 0;
        pid_t ended = waitpid(child, &status, WNOHANG);
        if (ended != 0) { // -1: the host takes its children's results itself
            drain(output.number(), collected.output, output_limit);
            if (ended == child)
                collected.code = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
            result = std::move(collected);
            return true;
        }
        auto left = std::chrono::ceil<std::chrono::milliseconds>(end - clock::now()).count();
        if (ms != no_timeout && left <= 0) break;
        // Without a descriptor for the program its end is looked for often.
        int longest = watched.number() >= 0 ? 60000 : 10;
        pollfd events[] = {{output.number(), POLLIN, 0}, {watched.number(), POLLIN, 0}};
        poll(events, 2, ms == no_timeout ? longest : int(std::min<int64_t>(left, longest)));
        if (events[0].revents && !drain(output.number(), collected.output, output_limit)) output.close();
    }
    g_forgotten.add(child);
    return fail(error_timeout);
}

bool run(const start_options& options, unsigned ms, outcome& result, size_t output_limit) {
    return run(split_command_line(options.command_line), options, ms, result, output_limit);
}

// ---- The desktop

std::string file_url(const std::string& path) {
    static constexpr char k_digits[] = "0123456789ABCDEF";
    std::string url = "file://";
    for (unsigned char c : path) {
        if (IsAlphaNumASCII(char(c)) || strchr("/-_.~", c))
            url += char(c);
        else
            url += {'%', k_digits[c >> 4], k_digits[c & 15]};
    }
    return url;
}

/// Asks the file manager of this session, when there is one.
static bool select_in_file_manager(const std::string& path) {
    outcome result;
    words question = {"dbus-send",
                      "--session",
                      "--print-reply",
                      "--reply-timeout=2000",
                      "--type=method_call",
                      "--dest=org.freedesktop.FileManager1",
                      "/org/freedesktop/FileManager1",
                      "org.freedesktop.FileManager1.ShowItems",
                      "array:string:" + file_url(path),
                      "string:"};
    return run(std::move(question), {}, 3000, result, 0) && result.code == 0;
}

static bool open_on_desktop(const char* url_or_path, bool select) {
    std::string target = url_or_path;
    if (select && select_in_file_manager(target)) return true;
    if (select) target = target.substr(0, std::max<size_t>(target.rfind('/'), 1));
    // Both end with an error when there is no program for it. The second one may run as long as the viewer.
    for (words opener : {words{"gio", "open"}, words{"xdg-open"}}) {
        opener.push_back(target);
        outcome result;
        if (run(std::move(opener), {}, 1000, result, 0) ? result.code.value_or(0) == 0
                                                        : last_error() == error_timeout)
            return true;
    }
    return fail(error_general);
}

static constinit std::atomic<desktop_opener> g_opener{open_on_desktop};

desktop_opener set_desktop_opener(desktop_opener opener) {
    return g_opener.exchange(opener ? opener : open_on_desktop);
}

static bool open_desktop(const char* target, bool select) {
    if (!target || !*target || *target == '-') return fail(error_bad_argument); // it would be an option
    set_last_error(error_none);
    return g_opener.load()(target, select) || fail(last_error());
}

bool open_with_desktop(const char* url_or_path) { return open_desktop(url_or_path, false); }
bool show_in_folder(const char* path) { return open_desktop(path, true); }

} // namespace platform
