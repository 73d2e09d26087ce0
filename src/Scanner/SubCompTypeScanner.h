#pragma once

#include "Components/ComponentInfo.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace RM {
class KCResContainerUser;
}

/// Lists the components of a plug-in file: one for each of its sub-types and each host format that it serves.
class KELVO_API SubCompTypeScanner : public KelvoComponentInfo {
public:
    /// What all components of the file have in common.
    explicit SubCompTypeScanner(const KelvoComponentInfo& plugin) : KelvoComponentInfo(plugin) {}

    /// Appends. A file that describes more than 65,535 components is malformed.
    int BuildSubComponentList(RM::KCResContainerUser& plugin, std::vector<KelvoComponentInfo>& out) const;
};

} // namespace kvKelvoV13_1_0_186
