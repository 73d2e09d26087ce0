#pragma once

#include "Core/FixedString.h"
#include "Core/Geometry.h"
#include "Files/Path.h"
#include "Platform/names.h"

#include <cstdint>
#include <iosfwd>
#include <vector>

namespace kvKelvoV13_1_0_186 {

/// A request for the on-screen keyboard.
struct KSKeyboardViewerParams {
    bool show = false;
    KCPoint2D<short> position{}; ///< on the screen, when hasPosition is set
    bool hasPosition = false;
    KCPoint2D<short> size{};
    bool hasSize = false;
    bool enabled = false;         ///< false: nothing happens
    bool classicKeyboard = false; ///< there is one keyboard for both
    void* window = nullptr;       ///< the view that gets the text; it stays where it is
};

/// What the operating system knows and does for us. Every `int` result is an error code unless it says
/// otherwise.
namespace Utils {

// Processes, windows and screens

KELVO_API void DefaultSystemBeep();
/// The topmost visible window of the process that no other window owns; null: none.
KELVO_API void* FindMainWindow(unsigned long processId);
KELVO_API int GetCurrentProcessID();
KELVO_API void GetCurrentProcessPath(KCFixedString<2047>& path);
KELVO_API int GetPathToCurrentApplication(FM::KCStPath& path);
KELVO_API void GetScreenRectInPixels(KURect<short>& rect);
/// Appends one for each screen.
KELVO_API void GetAllScreensRectsInPixels(std::vector<KURect<short>>& rects);
KELVO_API bool IsWindows();
KELVO_API bool IsVista();
KELVO_API bool IsVistaOrAbove();

// Modules

/// Whose code is at the address; its use count stays.
KELVO_API int GetNativeDLLRefOfFunction(int64_t address, KTNativeDLLRefType*& module);
KELVO_API int GetPathToOpenDLL(KTNativeDLLRefType* const& module, FM::KCStPath& path);
/// -2 when there is no such module.
KELVO_API int GetDLLRetainCount(KTNativeDLLRefType* module);
KELVO_API void ReduceDLLRetainCount(KTNativeDLLRefType* module);
/// "FileVersion" and, unless only that is wanted, a blank and "PrivateBuild" of a module or bundle.
KELVO_API int GetVersionString(const FM::KCStPath& file, KCFixedStringBase& out, bool fileVersionOnly);

// The user's desktop

KELVO_API int OpenFolderAndSelectFile(const FM::KCStPath& file);
KELVO_API int OpenURL(const char* url);

/// (700, 300).
KELVO_API KCPoint2D<short> GetKeyboardViewerBaseSize();
/// Shows or hides the on-screen keyboard; one that the user has opened stays. eMemNullPointer: "onboard" is
/// not installed. On the thread of the views, with which it ends at the latest.
KELVO_API int RunKeyboardViewer(const KSKeyboardViewerParams& params);

// Reports, texts and counters

KELVO_API std::ostream& ReportProcessMemory(std::ostream& out);
/// Such as "Sat Dec 19 12:16:01 2026".
KELVO_API int GetCurrentDateAndTimeString(KCFixedStringBase& out);
KELVO_API int GetHashFromString(const KCFixedString<127>& text, int64_t& hash);
/// Sixtieths of a second: whole ones that wrap round after 49 days, and exact ones.
KELVO_API double GetTickCount();
KELVO_API double GetTickExact();
KELVO_API double GetSecondsCount();

/// The flags that the library was started with.
KELVO_API int Init(uint64_t flags);
KELVO_API uint64_t GetInitFlags();

} // namespace Utils
} // namespace kvKelvoV13_1_0_186
