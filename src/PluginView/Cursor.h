#pragma once
// The mouse cursor: its shape, its place, and whether it shows.

#include "Core/Geometry.h"
#include "Platform/names.h"

namespace kvKelvoV13_1_0_186 {

class KTResContainerType;

namespace Utils {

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

// From resources; the hot spot is the resource's own. Null: there is no such cursor. `DisposeCursor` frees
// them.

/// From the container's module.
KELVO_API KCCursorClass* NewCursor(KTResContainerType* container, short id, KCPoint2D<short> hotSpot);
/// An animated one, of the type "ANICURSORS".
KELVO_API KCCursorClass* NewAniCursor(KTResContainerType* container, short id);
/// From the file of the resource "Crsr".
KELVO_API KCCursorClass* NewCursorFromFile(KTResContainerType* container, short id, KCPoint2D<short> hotSpot);

} // namespace Utils
} // namespace kvKelvoV13_1_0_186
