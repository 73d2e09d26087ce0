/*
 * Builds cursors from resources, either from the bytes in a container's module or from a file that
 * a resource stands for. Both ways end in platform::load_cursor, and a failed step before it gives
 * null.
 */
#include "PluginView/Cursor.h"

#include "Core/Errors.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "Platform/input.h"
#include "Platform/modules.h"
#include "Resources/ResKey.h"
#include "Resources/ResourceManager.h"

namespace kvKelvoV13_1_0_186::Utils {

namespace {

// GetHMODULE has to succeed before find_resource runs, as the search needs the module it fills in.
KCCursorClass* Load(KTResContainerType* container, platform::resource_name type, short id) {
    KTNativeDLLRefType* module = nullptr;
    std::span<const uint8_t> bytes;
    if (RM::GetHMODULE(container, module) != eNoErr || !platform::find_resource(module, type, id, bytes))
        return nullptr;
    return platform::load_cursor(bytes);
}

} // namespace

KCCursorClass* NewCursor(KTResContainerType* container, short id, KCPoint2D<short>) {
    return Load(container, platform::resource_cursor, id);
}

KCCursorClass* NewAniCursor(KTResContainerType* container, short id) {
    return Load(container, "ANICURSORS", id);
}

// Goes by the path behind the "Crsr" resource and reads that file into memory, so no module handle
// is needed here.
KCCursorClass* NewCursorFromFile(KTResContainerType* container, short id, KCPoint2D<short>) {
    FM::KCStPath file;
    KCStMemObj bytes;
    if (RM::GetPathToActualFile(container, KCResKey("Crsr", id), file) != eNoErr) return nullptr;
    if (FM::ReadFileToKCStMemObj(file, bytes) != eNoErr) return nullptr;
    return platform::load_cursor({reinterpret_cast<const uint8_t*>(bytes.GetPtr()), bytes.GetPtrSize()});
}

} // namespace kvKelvoV13_1_0_186::Utils
