#pragma once

#include "Core/Errors.h"

#include <memory>

namespace kvKelvoV13_1_0_186 {

class KCKelvoComponentInfoList;
class KTResContainerType;

namespace KSC {

class KCPluginFolderScanner;
class KCPluginScannerWithScanView;
class KCScanFilter;

/// What a host makes to scan for components. It asks the user for the plug-in folder only when there is a
/// file "ForceUseGUIScanner.txt" in the preferences folder.
class KELVO_API KCScannerWithOrWithoutGUI {
public:
    KCScannerWithOrWithoutGUI(KTResContainerType* host, KCPluginFolderScanner& folderScanner,
                              short scanFilterResID);
    KCScannerWithOrWithoutGUI(const KCScannerWithOrWithoutGUI&) = delete;
    KCScannerWithOrWithoutGUI& operator=(const KCScannerWithOrWithoutGUI&) = delete;
    ~KCScannerWithOrWithoutGUI();

    /// Appends.
    int ScanForComponents(KCKelvoComponentInfoList& components);
    KCScanFilter& GetPluginScanFilter();

private:
    std::unique_ptr<KCPluginScannerWithScanView> m_Scanner;
};

} // namespace KSC
} // namespace kvKelvoV13_1_0_186
