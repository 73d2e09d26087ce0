#pragma once

#include "Scanner/PluginFolderScanner.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace XML {
class CMapNames;
}

namespace KSC {

/// Runs a whole scan for a host module: finds the scan view that applies, scans its folders, and tells the
/// host about each component.
///
/// A scan view comes from the host's own file in the preferences folder, from its resources, from a file of
/// its branch, or from the file that all hosts share. The last one is written when it is missing, and names
/// the folder that the installer recorded.
class KELVO_API KCPluginScannerWithScanView {
public:
    using KTRegistered = void (*)(void* context, KelvoComponentInfo& component, KTResContainerType* plugin);

    /// Reads the filter from the host's "ScanFilter" of that id. The folder scanner must outlive this object.
    KCPluginScannerWithScanView(KTResContainerType* host, KCPluginFolderScanner& folderScanner,
                                short scanFilterResID);
    virtual ~KCPluginScannerWithScanView();

    /// Appends what it finds.
    virtual int ScanForComponents(KCPluginDiskScannerResults& results);
    virtual int ScanForComponents(KCKelvoComponentInfoList& components);
    int ScanForComponentsWithFolderScanner(KCPluginDiskScannerResults& results);
    /// The local server says which files there are.
    int ScanForComponentsWithPontelScanner(KCPluginDiskScannerResults& results);
    /// Removes the files that the filter's first affiliation doesn't know.
    void FilterScanResultsByAffiliation(KCPluginDiskScannerResults& results) const;

    KCScanFilter& GetPluginScanFilter() { return m_FolderScanner.GetPluginScanFilterForFolder(); }
    void SetPluginScanFilter(const KCScanFilter& filter) { GetPluginScanFilter() = filter; }
    void SetScanViewSpec(const KCScanViewSpec& view) { m_ScanView = view; }
    /// Scans the folders of the view that was set, and no others.
    void IgnoreScanViewFile() { m_IgnoreScanViewFile = true; }
    int FindAndReadScanView() { return FindAndReadScanViewFromFile(); }
    /// Called for each component that process code exists for, with its open plug-in.
    void SetSubComponentWasRegisteredFunc(void* context, KTRegistered function);

    int GetScannerPrefs(KTResContainerType* host);
    virtual int GetScannerPrefsSelf(const XML::CMapNames&, const XML::CXMLElement*) { return eNoErr; }
    static int GetPathToMajorVersionScanViewFile(FM::KCStPath& path, const char* indicator);

protected:
    int FindAndReadScanViewFromFile();
    /// Without the file that all hosts share.
    int FindAndReadScanViewFromFileForDev();
    int GetPathToSpecificScanViewFile(FM::KCStPath& path) const;
    int GetPathToBranchScanViewFile(const char* indicator, FM::KCStPath& path);
    int FilterFoldersBeforeScan();
    /// Relative folders lie beside the host module.
    int ResolveFolder(const KCScanViewSpec::FolderText& text, FM::KCStPath& folder) const;
    void NotifyHostThatComponentsWereAdded(KCPluginDiskScannerResults& results) const;

    KCPluginFolderScanner& m_FolderScanner;
    KCScanViewSpec m_ScanView;
    KTResContainerType* m_Host;

private:
    /// Traces call the file `found` or `missing`.
    bool ReadScanViewFile(const char* found, const char* missing, const FM::KCStPath& path);
    int UseRecordedFolder();
    /// A folder that can't be remembered is scanned all the same.
    void CreateMajorVersionScanViewFile(const FM::KCStPath& path);

    void* m_Context = nullptr;
    KTRegistered m_Registered = nullptr;
    bool m_IgnoreScanViewFile = false;
    std::vector<FM::KCStPath> m_Folders;
};

} // namespace KSC
} // namespace kvKelvoV13_1_0_186
