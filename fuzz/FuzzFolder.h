#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>

/// In memory, for this process alone; it goes at its end. Its name stays, so that inputs which put it into
/// the environment keep no memory.
inline const std::string& FuzzFolder() {
    static const std::string* const folder = [] {
        auto* const path = new std::string("/dev/shm/kelvo-fuzz-" + std::to_string(getpid()));
        std::filesystem::create_directories(*path);
        std::atexit([] { std::filesystem::remove_all(FuzzFolder()); });
        return path;
    }();
    return *folder;
}

/// Before each input of a target that plays with windows: the user has no files yet, and no program starts.
inline void BeginFuzzHome() {
    static const bool isReady = setenv("PATH", "/dev/null", 1) == 0 && setenv("TMPDIR", "/dev/shm", 1) == 0 &&
                                setenv("KELVO_PLATFORM_ROOT", FuzzFolder().c_str(), 1) == 0;
    if (!isReady) std::abort();
    std::filesystem::remove_all(FuzzFolder());
    std::filesystem::create_directories(FuzzFolder());
}
