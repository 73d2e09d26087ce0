#pragma once
// The mouse cursor: its shape, its place, and whether it shows.

#include "Core/Geometry.h"
#include "Platform/names.h"

class KTResContainerType;

namespace kvKelvoV13_1_0_186::Utils {

/// The arrow.
KELVO_API int InitCursor();
KELVO_API int SetCursor(KCCursorClass* cursor);
KELVO_API KCCursorClass* GetCurrentCursor();
KELVO_API int DisposeCursor(KCCursorClass* cursor);
KELVO_API int SetHorizontalResizeSystemCursor();
KELVO_API int SetVerticalResizeSystemCursor();
KELVO_API int SetHorizontalVerticalResizeSystemCursor();

/// On the screen.
KELVO_API int GetCursorPos(KCPoint2D<short>& position);
KELVO_API int MoveCursor(const KCPoint2D<short>& position);

/// All modules of the process share one state: hiding twice and showing once shows the cursor.
KELVO_API int HideCursor();
KELVO_API int ShowCursor();
KELVO_API bool IsCursorHidden();

} // namespace kvKelvoV13_1_0_186::Utils
