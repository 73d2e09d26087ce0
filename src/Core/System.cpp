/*
 * Answers questions about the process, its windows, modules, screens and clocks, mostly with one
 * call into the platform layer whose result is turned into this library's types and error codes.
 * The functions stand alone, except that the exact counters build on each other and the start
 * flags are kept in one atomic variable for the whole process.
 */
#include "Core/System.h"

#include "Core/Microseconds.h"
#include "Files/PathRef.h"
#include "Platform/clock.h"
#include "Platform/modules.h"
#include "Platform/process.h"
#include "Platform/user.h"

#include <atomic>
#include <locale>
#include <ostream>
#include <unistd.h>

namespace kvKelvoV13_1_0_186::Utils {

// The system that we stand for reports this version.
static constexpr int k_SystemVersion = 10;
static constexpr int k_VistaVersion = 6;

void DefaultSystemBeep() { platform::beep(); }

void* FindMainWindow(unsigned long processId) {
    if (processId != static_cast<unsigned long>(getpid()))
        return nullptr; // the desktop is this process's own
    // The first match wins, so the order of the platform's list decides which window is the main
    // one.
    for (platform::window* window : platform::top_windows())
        if (!platform::owner(window) && platform::is_visible(window)) return window;
    return nullptr;
}

int GetCurrentProcessID() { return getpid(); }

void GetCurrentProcessPath(KCFixedString<2047>& path) {
    std::string found = platform::module_path(platform::program());
    // When the platform finds no path, the caller's text stays as it was.
    if (!found.empty()) path = found.c_str();
}

int GetPathToCurrentApplication(FM::KCStPath& path) {
    path = FM::KCStPath(platform::module_path(platform::program()).c_str());
    return eNoErr;
}

void GetScreenRectInPixels(KURect<short>& rect) {
    std::vector<platform::screen> screens = platform::screens();
    // The first screen in the list counts as the primary one.
    platform::rect primary = screens.empty() ? platform::rect() : screens.front().bounds;
    // Only the size is passed on: the rectangle starts at 0, 0 wherever the screen lies on the
    // desktop.
    rect = KURect<short>(0, 0, short(primary.height()), short(primary.width()));
}

void GetAllScreensRectsInPixels(std::vector<KURect<short>>& rects) {
    for (const platform::screen& screen : platform::screens()) {
        const platform::rect& r = screen.bounds;
        rects.emplace_back(short(r.top), short(r.left), short(r.bottom), short(r.right));
    }
}

bool IsWindows() { return true; }
// Asks for exactly this version: 10 is not 6, so this is false while IsVistaOrAbove is true.
bool IsVista() { return k_SystemVersion == k_VistaVersion; }
bool IsVistaOrAbove() { return k_SystemVersion >= k_VistaVersion; }

int GetNativeDLLRefOfFunction(int64_t address, KTNativeDLLRefType*& module) {
    module = platform::module_of(reinterpret_cast<void*>(address));
    return module ? eNoErr : eDLLNotFound;
}

int GetPathToOpenDLL(KTNativeDLLRefType* const& module, FM::KCStPath& path) {
    path = FM::KCStPath(platform::module_path(module).c_str());
    return eNoErr;
}

int GetDLLRetainCount(KTNativeDLLRefType* module) {
    int count = platform::use_count(module);
    // Counts of 0 and below all become -2, so a caller can tell a loaded module by a positive
    // result.
    return count > 0 ? count : -2;
}

void ReduceDLLRetainCount(KTNativeDLLRefType* module) { platform::unload_module(module); }

int GetVersionString(const FM::KCStPath& file, KCFixedStringBase& out, bool fileVersionOnly) {
    FM::KCStPath module = file;
    // A bundle is a folder; its version is read from its main executable.
    if (FM::IsBundlePath(file))
        if (int error = FM::GetPathToBundleMainExecutable(file, module)) return error;
    const char* const path = FM::GetStoredPath(module.GetPathRef());
    std::string text;
    // Only a missing resource is reported as the system's error; every other failure here becomes
    // eMemNullPointer.
    if (!platform::version_text(path, "FileVersion", text))
        return platform::last_error() == platform::error_missing_resource ? LastSystemError()
                                                                          : int{eMemNullPointer};
    out = text.c_str();
    if (fileVersionOnly) return eNoErr;
    // If this second text can't be read, the call fails although out already holds the file
    // version.
    if (!platform::version_text(path, "PrivateBuild", text)) return LastSystemError();
    out << ' ' << KCFixedString<255>(text.c_str());
    return eNoErr;
}

int OpenFolderAndSelectFile(const FM::KCStPath& file) {
    return platform::show_in_folder(FM::GetStoredPath(file.GetPathRef())) ? eNoErr : eGenericErr;
}

int OpenURL(const char* url) { return platform::open_with_desktop(url) ? eNoErr : LastSystemError(); }

std::ostream& ReportProcessMemory(std::ostream& out) {
    constexpr double k_Megabyte = 1048576;
    platform::memory_figures memory = platform::memory();
    return out << "free memory: physical: " << double(memory.physical_free) / k_Megabyte
               << " MB; paging file: " << double(memory.paging_free) / k_Megabyte
               << " MB; virtual: " << double(memory.address_free) / k_Megabyte << " MB;" << std::endl;
}

int GetCurrentDateAndTimeString(KCFixedStringBase& out) {
    // Cleared first because the stream operator appends.
    out.clear() << PCurrentDateAndTime();
    return eNoErr;
}

int GetHashFromString(const KCFixedString<127>& text, int64_t& hash) {
    // The value depends on the collation rules of the global C++ locale, so it is no lasting key
    // for stored data.
    hash = std::use_facet<std::collate<char>>(std::locale()).hash(text.begin(), text.end());
    return eNoErr;
}

double GetTickCount() {
    constexpr uint32_t k_MillisecondsPerTick = 17;
    // Cutting the milliseconds to 32 bits makes the count wrap, and the whole division drops the
    // rest: 1000 ms give 1000 / 17 = 58 ticks, where GetTickExact advances by 60.
    return uint32_t(platform::now() / 1000000) / k_MillisecondsPerTick;
}

double GetTickExact() { return GetSecondsCount() * 60; }
double GetSecondsCount() { return UMicroseconds().Seconds(); }

// Initialized at compile time, so flags that are set while other static objects are being built
// aren't overwritten later.
static constinit std::atomic<uint64_t> g_InitFlags{0};

int Init(uint64_t flags) {
    // Replaces the earlier flags and doesn't add to them.
    g_InitFlags = flags;
    return eNoErr;
}

uint64_t GetInitFlags() { return g_InitFlags; }

} // namespace kvKelvoV13_1_0_186::Utils
