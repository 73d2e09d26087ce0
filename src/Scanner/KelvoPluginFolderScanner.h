#pragma once

#include "Scanner/PluginFolderScanner.h"

namespace kvKelvoV13_1_0_186::KSC {

/// Finds the library's own plug-ins, and the components of each.
class KELVO_API KCKelvoPluginFolderScanner : public KCPluginFolderScanner {
public:
    using KCPluginFolderScanner::KCPluginFolderScanner;

    int BeforeScan() override { return eNoErr; }
    int GetAvailableComponentsFromFilePath(KCScannedFile& file) override;
    int GetAvailableComponentsFromPrescanResource(KCScannedFile& file) override;
    /// Opens the file at the record's path.
    int MyKindOfPluginFile(KelvoComponentInfo& info, TBitVector<unsigned int>& rejectReasons) override;
    KCFixedString<31> GetPluginScannerInfo() override { return "PluginScannerInfo"; }
    PluginShellType GetPluginShellType() override { return KelvoPlugin; }

    /// Whether the filter wants the plug-in; the record gets its affiliation, versions and vendor.
    int MyKindOfPlugin(RM::KCResContainerUser& plugin, KelvoComponentInfo& info,
                       TBitVector<unsigned int>& rejectReasons);
    bool MyKindOfComponent(const KelvoComponentInfo& info, TBitVector<unsigned int>& rejectReasons) const;
    /// Marks virtual instruments.
    int ReadAlgXML(KelvoComponentInfo& info, RM::KCResContainerUser& plugin);

protected:
    int CreateListOfPluginsToScan(std::vector<FM::KCStPath>& out) override;
};

} // namespace kvKelvoV13_1_0_186::KSC
