/*
 * Wraps the scan in a dialogue with the user. A first round runs with the scan view as it stands;
 * if it adds no components, the user is asked for a folder, which goes into the scan view and its
 * file before the next round. The loop ends when the number of components changes or when asking
 * returns an error, such as the user's cancel.
 */
#include "Scanner/KelvoPluginScannerWithGUI.h"

#include "PluginView/Cursor.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/TraceScan.h"

namespace kvKelvoV13_1_0_186::KSC {
namespace {

/// An animated cursor while the scan runs.
class KCWaitCursor {
public:
    // Without a wait cursor the current one stays, and the destructor then has nothing to undo.
    explicit KCWaitCursor(KTResContainerType* host)
        : m_Before(Utils::GetCurrentCursor()), m_Wait(Utils::NewAniCursor(host, 100)) {
        if (m_Wait) Utils::SetCursor(m_Wait);
    }
    KCWaitCursor(const KCWaitCursor&) = delete;
    KCWaitCursor& operator=(const KCWaitCursor&) = delete;
    ~KCWaitCursor() {
        if (!m_Wait) return;
        // The old cursor goes back first, so that the wait cursor is no longer in use when it is
        // disposed of.
        Utils::SetCursor(m_Before);
        Utils::DisposeCursor(m_Wait);
    }

private:
    KCCursorClass *const m_Before, *const m_Wait;
};

} // namespace

KCKelvoPluginScannerWithGUI::KCKelvoPluginScannerWithGUI(KTResContainerType* host,
                                                         KCPluginFolderScanner& folderScanner,
                                                         short scanFilterResID)
    : KCPluginScannerWithScanView(host, folderScanner, scanFilterResID) {
    // Called here and not left to the base constructor, since virtual calls reach this class's
    // overrides, and m_Dialog exists, just from this point on.
    GetScannerPrefs(host);
}

int KCKelvoPluginScannerWithGUI::GetScannerPrefsSelf(const XML::CMapNames& names,
                                                     const XML::CXMLElement* root) {
    return m_Dialog.GetPrefs(names, root);
}

int KCKelvoPluginScannerWithGUI::ScanForComponents(KCPluginDiskScannerResults& results) {
    // The results may already hold components of earlier scans, so success is a change in the
    // count: 40 before and 40 after means that this round found nothing.
    const uint64_t before = results.GetNumComponents();
    const KCWaitCursor cursor(m_Host);
    TraceScan(1, "Scan round ", int64_t(1));
    KCPluginScannerWithScanView::ScanForComponents(results);
    // An existing scan view file is taken at its word, even if it leads to no plug-ins, unless the
    // filter wants the dialog or the GUI is forced.
    if (!GetPluginScanFilter().ShouldDisplayPluginsLocateDialog() && m_ScanView.GetFilePath().IsExist() &&
        !m_ForceGUI)
        return eNoErr;
    for (int64_t round = 2; results.GetNumComponents() == before; ++round) {
        if (const int error = GetPathToPluginFolderFromUserAndWriteToScanViewFile()) return error;
        TraceScan(1, "Scan round ", round);
        KCPluginScannerWithScanView::ScanForComponents(results);
    }
    return eNoErr;
}

int KCKelvoPluginScannerWithGUI::GetPathToPluginFolderFromUserAndWriteToScanViewFile() {
    const int error = AskForFolder();
    SetTraceScanLevel(GetTraceScanLevel() + 1);
    return error;
}

int KCKelvoPluginScannerWithGUI::AskForFolder() {
    FM::KCStPath folder;
    const int answer = m_Dialog.GetPathToPluginFolderFromUser(folder);
    if (answer == eUserCanceled) TraceScan(1, "Scanning aborted - Canceled by user");
    if (answer) return answer;
    if (!folder.IsValid()) return folder.GetError();
    TraceScan(1, " User choosen plugin folder: ", folder);
    // Worked out before the folder is set, because the search for the target may read another scan
    // view, which could replace the user's answer.
    const FM::KCStPath target = GetPathToFileForAnswer();
    m_ScanView.SetOnlyFolder(folder.GetNativePathString());
    m_ScanView.SetFilePath(target);
    const int error = m_ScanView.WriteScanViewSpecToFile();
    TraceScan(1, " ScanView file was", error ? " not " : " ", "written ", target);
    if (error) IgnoreScanViewFile(); // this scanner knows the folder, at least
    return eNoErr;
}

FM::KCStPath KCKelvoPluginScannerWithGUI::GetPathToFileForAnswer() {
    FM::KCStPath common, own;
    GetPathToMajorVersionScanViewFile(common, GetPluginScanFilter().GetPluginFolderIndicator());
    const bool isInUse = common.IsExist(); // by other hosts
    if (isInUse)
        TraceScan(2, "Major version ScanView file was found, writing to specific ScanView file ", common);
    // The common file comes last: where the host has a view of its own, nobody would read it there.
    if (!isInUse && FindAndReadScanViewFromFileForDev() != eNoErr) return common;
    GetPathToSpecificScanViewFile(own);
    return own;
}

} // namespace kvKelvoV13_1_0_186::KSC
