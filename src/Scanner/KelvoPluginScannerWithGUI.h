#pragma once

#include "Scanner/PluginScannerGUI.h"
#include "Scanner/PluginScannerWithScanView.h"

namespace kvKelvoV13_1_0_186::KSC {

/// Asks the user for the plug-in folder when a scan finds nothing, and keeps the answer for later scans. It
/// asks again until there are plug-ins, or the user cancels. Each round traces more.
class KELVO_API KCKelvoPluginScannerWithGUI : public KCPluginScannerWithScanView {
public:
    KCKelvoPluginScannerWithGUI(KTResContainerType* host, KCPluginFolderScanner& folderScanner,
                                short scanFilterResID);

    using KCPluginScannerWithScanView::ScanForComponents;
    int ScanForComponents(KCPluginDiskScannerResults& results) override;
    int GetScannerPrefsSelf(const XML::CMapNames& names, const XML::CXMLElement* root) override;
    void AttachToFrontWindow() { m_Dialog.AttachToFrontWindow(); }
    void CreateTempParentWindow() { m_Dialog.CreateTempParentWindow(); }
    /// Ask also where a scan view says that there is nothing.
    void SetForceGUI(bool force) { m_ForceGUI = force; }

protected:
    int GetPathToPluginFolderFromUserAndWriteToScanViewFile();

private:
    int AskForFolder();
    /// Where the next session finds the folder.
    FM::KCStPath GetPathToFileForAnswer();

    KCPluginScannerGUI m_Dialog;
    bool m_ForceGUI = false;
};

} // namespace kvKelvoV13_1_0_186::KSC
