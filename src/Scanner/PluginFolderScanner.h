#pragma once

#include "Scanner/ScanFilter.h"
#include "Scanner/ScanViewSpec.h"

#include <vector>

namespace kvKelvoV13_1_0_186::FM {
class FileFilterFunctor;
}

namespace kvKelvoV13_1_0_186::KSC {

class KCPluginDiskScannerResults;
class KCScannedFile;

/// Scans one plug-in folder after the other. What is particular to a kind of plug-in is in the classes
/// derived from it.
///
/// Results are appended to; every scan returns 0 or the reason why it found nothing. What became of a single
/// file is told by its record.
class KELVO_API KCPluginFolderScanner {
public:
    /// How long the local server may take for a folder, in milliseconds.
    static constexpr int kScanTimeout = 60000;

    explicit KCPluginFolderScanner(const char* name = nullptr) : m_Name(name) {}
    KCPluginFolderScanner(const KCPluginFolderScanner&) = default;
    KCPluginFolderScanner& operator=(const KCPluginFolderScanner&) = default;
    virtual ~KCPluginFolderScanner();

    /// Around a whole scan.
    virtual int BeforeScan() { return eNoErr; }
    virtual int AfterScan() { return eNoErr; }

    virtual int ScanFolderForComponents(KCPluginDiskScannerResults& results);
    /// Without reading their components.
    virtual int ScanFolderForPluginFiles(KCPluginDiskScannerResults& results);
    virtual int ScanOnePluginForComponents(KCPluginDiskScannerResults& results, const FM::KCStPath& plugin);
    /// The files that the local server knows in the folder.
    virtual int GetScanFromPontel(KCPluginDiskScannerResults& results);

    /// Completes the record of a file: what it is, its components, or why not.
    virtual int GetAvailableComponentsFromFilePath(KCScannedFile& file) = 0;
    /// The same from the list that the plug-in brings; eRMResNotFound without one.
    virtual int GetAvailableComponentsFromPrescanResource(KCScannedFile& file) = 0;
    virtual int MyKindOfPluginFile(KelvoComponentInfo&, TBitVector<unsigned int>&) { return eGenericErr; }

    /// The element of the host's preferences that is for this scanner.
    virtual KCFixedString<31> GetPluginScannerInfo() = 0;
    virtual PluginShellType GetPluginShellType() = 0;
    virtual KCFixedString<63>& GetScannerName() { return m_Name; }

    const FM::KCStPath& GetPluginFolderPath() const { return m_FolderPath; }
    void SetPluginFolderPath(const FM::KCStPath& path) { m_FolderPath = path; }
    KCScanFilter& GetPluginScanFilterForFolder() { return m_Filter; }
    const KCScanFilter& GetPluginScanFilterForFolder() const { return m_Filter; }
    void SetPluginScanFilterForFolder(const KCScanFilter& filter) { m_Filter = filter; }
    /// Of the folder that was scanned last: from its own "ScanView.txt".
    const KCScanViewSpec& GetScanViewSpecForFolder() const { return m_ScanView; }
    /// Tells the local server to forget all folders but this one.
    bool GetIgnoreOtherFolders() const { return m_IgnoreOtherFolders; }
    void SetIgnoreOtherFolders(bool ignore) { m_IgnoreOtherFolders = ignore; }
    /// True unless set.
    void SetIgnorePrescanResource(bool ignore) { m_IgnorePrescanResource = ignore; }
    /// Part of the name of the host's own scan-view file.
    const KCFixedString<15>& GetScanViewFileTag() const { return m_ScanViewFileTag; }
    bool SupportsPontelScan() const { return m_SupportsPontelScan; }
    void SetSupportsPontelScan(bool supports) { m_SupportsPontelScan = supports; }

protected:
    virtual int BeforeScanFolder();
    virtual int IsScanFilterValid();
    /// Replaces the list by the files to look at, sorted by path.
    virtual int CreateListOfPluginsToScan(std::vector<FM::KCStPath>& out) = 0;
    virtual int AfterScanFolder(KCPluginDiskScannerResults& results);

    /// The filter's affiliations and versions; a scan needs all of them.
    int AreFilterBoundsValid() const;
    int ListFolder(const FM::FileFilterFunctor& filter, std::vector<FM::KCStPath>& out) const;

    KCFixedString<15> m_ScanViewFileTag;

private:
    void ReadFolderScanView();
    void ScanFile(KCScannedFile& file);
    int TraceError(int error) const;

    bool m_IgnoreOtherFolders = false;
    FM::KCStPath m_FolderPath;
    KCScanViewSpec m_ScanView;
    KCScanFilter m_Filter;
    bool m_IgnorePrescanResource = true;
    bool m_SupportsPontelScan = false;
    KCFixedString<63> m_Name;
};

} // namespace kvKelvoV13_1_0_186::KSC
