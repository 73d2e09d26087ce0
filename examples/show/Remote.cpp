/*
 * Waits up to five seconds for a parameter change that comes in through Redis, and prints the
 * gains whether one came or not. Without a connected reporter it does nothing.
 */
#include "Shows.h"

#include <Automation/PluginRedisReporter.h>

#include <condition_variable>
#include <cstdio>
#include <mutex>

/// Somebody outside turns a knob, by a command through the Redis server.
void ShowRemote(cALGORITHM& plugin, ProcessCode& code) {
    KCPluginRedisReporter* reporter = plugin.GetRedisReporter();
    if (!reporter || !reporter->is_connected()) return;
    std::printf("\nCommands reach it on %s\n", reporter->instance_name());
    std::mutex mutex;
    std::condition_variable arrival;
    bool hasArrived = false;
    code.onBuffer = [&](const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer) {
        ShowBuffer(buffer);
        // The flag is set under the lock and stays set, so a buffer that comes before the wait
        // begins isn't missed.
        const std::lock_guard lock(mutex);
        hasArrived = true;
        arrival.notify_one();
    };
    plugin.TextCommand("{command: start-listening-to-redis-commands}", nullptr);
    {
        std::unique_lock lock(mutex);
        arrival.wait_for(lock, std::chrono::seconds(5), [&] { return hasArrived; });
    }
    plugin.TextCommand("{command: stop-listening-to-redis-commands}", nullptr);
    // The callback refers to local variables, so it must be gone before they are.
    code.onBuffer = nullptr;
    ShowGains(plugin, "turned from outside");
}
