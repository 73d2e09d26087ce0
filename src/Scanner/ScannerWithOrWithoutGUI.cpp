#include "Scanner/ScannerWithOrWithoutGUI.h"

#include "Scanner/KelvoPluginScannerWithGUI.h"

namespace kvKelvoV13_1_0_186::KSC {

KCScannerWithOrWithoutGUI::KCScannerWithOrWithoutGUI(KTResContainerType* host,
                                                     KCPluginFolderScanner& folderScanner,
                                                     short scanFilterResID) {
    if (FM::KCStPath(eUserDomain, eKelvoPreferencesFolder, "ForceUseGUIScanner.txt").IsExist()) {
        auto scanner = std::make_unique<KCKelvoPluginScannerWithGUI>(host, folderScanner, scanFilterResID);
        scanner->SetForceGUI(true);
        m_Scanner = std::move(scanner);
    } else {
        m_Scanner = std::make_unique<KCPluginScannerWithScanView>(host, folderScanner, scanFilterResID);
    }
}
KCScannerWithOrWithoutGUI::~KCScannerWithOrWithoutGUI() = default;

int KCScannerWithOrWithoutGUI::ScanForComponents(KCKelvoComponentInfoList& components) {
    return m_Scanner->ScanForComponents(components);
}

KCScanFilter& KCScannerWithOrWithoutGUI::GetPluginScanFilter() { return m_Scanner->GetPluginScanFilter(); }

} // namespace kvKelvoV13_1_0_186::KSC
