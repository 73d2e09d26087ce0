#pragma once

#include "Export.h"
#include "Params/PluginSetup.h"

#include <cstddef>
#include <vector>

/// Parameter values and link laws in the plug-in-specific blocks of a preset, for plug-ins that keep more
/// than the preset's own values.
///
/// Saving goes by the tag of a block: one that the setup has already gets the new descriptors too. Loading
/// goes by a block's position. Lists of indices begin with -1 for no parameter and with -2 for the first ones
/// in order; what doesn't exist is left out.
namespace kvKelvoV13_1_0_186 {

class sCONTROL_PARAM;

namespace Preset {

class CPresetInfo;
struct LinkLawsConn;

/// The values of the first parameters, by name.
KELVO_API int SaveParamsToPreset(CPresetInfo* info, std::vector<sCONTROL_PARAM>& params, size_t count,
                                 int tag, EPluginSetup setup);
/// As a text for people, of at most 100,000 characters.
KELVO_API int SaveSpecificParamsToPreset(CPresetInfo* info, std::vector<sCONTROL_PARAM>& params, size_t,
                                         int tag, EPluginSetup setup, const int* indices, size_t indexCount);

/// From then on the preset doesn't load its own parameters any more.
KELVO_API int LoadParamsFromPreset(CPresetInfo* info, std::vector<sCONTROL_PARAM>& params, size_t count,
                                   int block, const int* indices, EPluginSetup setup);
/// The first ones. The list has no effect.
KELVO_API int LoadAllParamsFromPreset(CPresetInfo* info, std::vector<sCONTROL_PARAM>& params, int count,
                                      int block, const int*, EPluginSetup setup);

/// Each law gets a block, with tags counted from the first one.
KELVO_API int SaveLinklawToPreset(CPresetInfo* info, int firstTag, EPluginSetup setup,
                                  std::vector<LinkLawsConn>& laws);
/// Appends the law, without states when these can't be read. A block of another kind is no law, and no error.
KELVO_API int LoadLinklawFromPreset(CPresetInfo* info, int block, EPluginSetup setup,
                                    std::vector<LinkLawsConn>& laws);

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
