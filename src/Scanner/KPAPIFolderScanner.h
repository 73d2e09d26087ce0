#pragma once

#include "Scanner/PluginFolderScanner.h"

namespace kvKelvoV13_1_0_186::KSC {

/// Finds the shells through which plug-ins run in hosts of other formats. Each is one component.
class KELVO_API KCKPAPIFolderScanner : public KCPluginFolderScanner {
public:
    explicit KCKPAPIFolderScanner(const char* name = nullptr);

    int GetAvailableComponentsFromFilePath(KCScannedFile& file) override;
    int GetAvailableComponentsFromPrescanResource(KCScannedFile&) override { return eNotImplemented; }
    KCFixedString<31> GetPluginScannerInfo() override { return "KPAPIScannerInfo"; }
    PluginShellType GetPluginShellType() override { return KPAPIShell; }

    int MyKindOfKPAPI(RM::KCResContainerUser& shell, KelvoComponentInfo& info,
                      TBitVector<unsigned int>& rejectReasons);

protected:
    int IsScanFilterValid() override { return AreFilterBoundsValid(); }
    int CreateListOfPluginsToScan(std::vector<FM::KCStPath>& out) override;
};

} // namespace kvKelvoV13_1_0_186::KSC
