#pragma once

#include "Core/FixedString.h"
#include "Files/Path.h"

namespace kvKelvoV13_1_0_186 {

/// Answers which features the user has switched on, in "FeatureFlags.yaml" in the preferences folder:
///
///     FeatureFlags:
///       ToolbarNewFont: on
///
/// Each question reads the file anew, but one that is missing at the first question stays missing for this
/// object.
class KELVO_API KCFeatureFlagsScanner {
public:
    /// The default for everything that can't be read; a null default is the empty text.
    KCFixedString<63> GetFeatureValue(const char* name, const char* defaultValue);
    /// "True", "Yes" and "On" in any case, or "False", "No" and "Off"; the default for every other value.
    bool IsFeatureFlagEnabled(const char* name, bool defaultValue);

protected:
    /// Makes the folder when it is missing.
    int SetFeatureFlagFilePath();

private:
    FM::KCStPath m_Path;
    bool m_Exists = false;
    bool m_Resolved = false;
};

} // namespace kvKelvoV13_1_0_186
