#pragma once

// A dialog in which the user finds an entry of a large tree, such as a preset, by browsing or by typing words
// of its name.

#include "Core/FixedString.h"
#include "Core/Geometry.h"

struct KSPluginView;

namespace kvKelvoV13_1_0_186 {

class KTResContainerType;

namespace PluginViewManager {

struct KCTreeDialogCreateOpts {
    KSPluginView* view = nullptr;
    KCFixedString<255> result;      ///< the chosen entry behind all that it is in
    KCFixedString<15> separator;    ///< between the parts of the result
    const char* yamlText = nullptr; ///< "Presets: [{Bass: [Deep, Round]}, Init]"; the first key isn't shown
    KCPoint2D<short> location;      ///< of the dialog, in pixels of the view
};

/// The container has the dialog (110). eUserCanceled: nothing was chosen; eExceptionErr: the text is no YAML;
/// -1: there is no such dialog.
KELVO_API int ActivateFilteredTreeDialog(KTResContainerType* const container,
                                         KCTreeDialogCreateOpts& options);

} // namespace PluginViewManager
} // namespace kvKelvoV13_1_0_186
