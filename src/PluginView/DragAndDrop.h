#pragma once

// Files that come from other programs into a view, and one that goes out.

#include "Platform/exchange.h"

#include <string>

struct KSPluginView;

namespace kvKelvoV13_1_0_186::PluginViewManager {

/// From now on the view's handler gets eFileDragOver and eFileDrop. Once for a view, on its own thread.
KELVO_API int RegisterOsForDragAndDrop(KSPluginView* const view);
/// Before the view goes.
KELVO_API int UnregisterOsForDragAndDrop(KSPluginView* const view);

/// Drags the file until the user drops it; others may copy it. A path above 1022 characters stays.
KELVO_API void BeginDragFilePath(std::string& path);

// What that is made of. The objects belong to the caller, who releases them.
/// The object copies formats and media.
KELVO_API HRESULT CreateDataObject(FORMATETC* formats, STGMEDIUM* media, unsigned count, IDataObject** out);
KELVO_API HRESULT CreateDropSource(IDropSource** out);
KELVO_API HRESULT CreateEnumFormatEtc(unsigned count, FORMATETC* formats, IEnumFORMATETC** out);

} // namespace kvKelvoV13_1_0_186::PluginViewManager
