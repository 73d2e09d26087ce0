#pragma once

#include "support/ScopedEnvironment.h"
#include "support/TempFolder.h"

#include <csignal>
#include <random>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// A server of its own on a free port, whose settings file stands where the library looks for it. `settings`
/// are further lines of that file.
class RedisServer {
public:
    explicit RedisServer(const std::string& settings = "") {
        for (int i = 0; i < 20 && !Start(settings); ++i) {
        } // another program may have the port
    }
    RedisServer(const RedisServer&) = delete;
    RedisServer& operator=(const RedisServer&) = delete;
    ~RedisServer() { Kill(); }

    void Kill() {
        if (pid > 0) kill(pid, SIGKILL), waitpid(pid, nullptr, 0);
        pid = 0;
    }

    static constexpr const char* kSettings = "machine/Kelvo Audio/Redis/kelvo-redis-server.conf";
    /// The root folder of the platform; the library asks once for the place of the settings.
    static const TempFolder& Root() {
        static const TempFolder root;
        static const ScopedEnvironment environment("KELVO_PLATFORM_ROOT", root.Text().c_str());
        return root;
    }

    int port = 0;
    pid_t pid = 0; ///< SIGSTOP makes it hang

private:
    bool Start(const std::string& settings) {
        port = int(20000 + std::random_device{}() % 10000);
        Root().Write("log", "");
        const std::string file = Root() / kSettings;
        Root().Write(kSettings, "port " + std::to_string(port) + "\nbind 127.0.0.1\nsave \"\"\nlogfile " +
                                    Root() / "log" + "\n" + settings);
        pid = fork();
        if (pid == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execlp("redis-check-rdb", "redis-server", file.c_str(), nullptr); // the whole server is in it
            _exit(127);
        }
        while (waitpid(pid, nullptr, WNOHANG) == 0) {
            if (Root().Read("log").find("Ready to accept") != std::string::npos) return true;
            usleep(1000);
        }
        pid = 0;
        return false;
    }
};
