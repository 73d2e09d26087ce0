#include "Scanner/PluginScannerWithScanView.h"

#include "Components/ProcessCodeManager.h"
#include "Files/Dialogs.h"
#include "Resources/ResHandles.h"
#include "Resources/XMLResources.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/PontelClient.h"
#include "Scanner/RequestAndResponse.h"
#include "Scanner/TraceScan.h"
#include "XML/ElementIndex.h"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace kvKelvoV13_1_0_186::KSC {
namespace {

constexpr const char* kFileEnding = "_ScanView.txt";

int GetScanViewPath(const char* what, KESystemFolders folder, const KCFixedString<255>& name,
                    FM::KCStPath& out) {
    FM::KCStPath path(eUserDomain, folder, name.c_str());
    if (!path.IsValid()) {
        TraceScan(1, "  Failed to create path to ", what,
                  " ScanView file error = ", int64_t(path.GetError()));
        return path.GetError();
    }
    TraceScan(2, "  Path to ", what, " ScanView file: ", path);
    out = std::move(path);
    return eNoErr;
}

} // namespace

KCPluginScannerWithScanView::KCPluginScannerWithScanView(KTResContainerType* host,
                                                         KCPluginFolderScanner& folderScanner,
                                                         short scanFilterResID)
    : m_FolderScanner(folderScanner), m_Host(host) {
    GetPluginScanFilter().ReadFromResource(host, scanFilterResID);
}
KCPluginScannerWithScanView::~KCPluginScannerWithScanView() = default;

// ---- Scans ----

int KCPluginScannerWithScanView::ScanForComponents(KCPluginDiskScannerResults& results) {
    KCPluginDiskScannerResults found; // filters and callbacks are for these alone
    if (!m_FolderScanner.SupportsPontelScan() || ScanForComponentsWithPontelScanner(found) != eNoErr) {
        found.Clear();
        if (const int error = ScanForComponentsWithFolderScanner(found)) return error;
    }
    NotifyHostThatComponentsWereAdded(found);
    results.Append(std::move(found));
    return eNoErr;
}

int KCPluginScannerWithScanView::ScanForComponents(KCKelvoComponentInfoList& components) {
    KCPluginDiskScannerResults results;
    const int error = ScanForComponents(results);
    results.GetComponentInfoList(components);
    return error;
}

int KCPluginScannerWithScanView::ScanForComponentsWithFolderScanner(KCPluginDiskScannerResults& results) {
    if (const int error = FindAndReadScanViewFromFile()) return error;
    FilterFoldersBeforeScan();
    m_FolderScanner.BeforeScan();
    for (const FM::KCStPath& folder : m_Folders) {
        m_FolderScanner.SetPluginFolderPath(folder);
        TraceScan(1, " Scanning folder ", folder);
        m_FolderScanner.ScanFolderForComponents(results);
    }
    m_FolderScanner.AfterScan();
    return m_ScanView.FilterScanResults(results);
}

int KCPluginScannerWithScanView::ScanForComponentsWithPontelScanner(KCPluginDiskScannerResults& results) {
    FindAndReadScanViewFromFileForDev();
    if (m_ScanView.IsReadFromResource()) return eGenericErr; // the server doesn't know it
    FilterFoldersBeforeScan();
    Pontel::KCPontelClient client(Pontel::eLocalServer);
    if (!client.verify_connection()) return client.GetError();
    client.SetReplyTimeout(KCPluginFolderScanner::kScanTimeout);
    if (const int error = Pontel::KCRequestAndResponse("scanner.scan.scanView_files").send_and_recv(client))
        return error;

    KCPluginDiskScannerResults found;
    m_FolderScanner.SetIgnoreOtherFolders(!m_Folders.empty());
    if (m_Folders.empty()) {
        m_FolderScanner.SetPluginFolderPath({});
        if (const int error = m_FolderScanner.GetScanFromPontel(found)) return error;
        FindAndReadScanViewFromFile();
    }
    for (const FM::KCStPath& folder : m_Folders) {
        Pontel::KCRequestAndResponse scan("scanner.scan.folder");
        scan.request()["args"] = {folder.GetNativePathString().c_str()};
        scan.request()["depth"] = {GetPluginScanFilter().GetFolderSearchDepth()};
        if (const int error = scan.send_and_recv(client)) return error;
        m_FolderScanner.SetPluginFolderPath(folder);
        if (const int error = m_FolderScanner.GetScanFromPontel(found)) return error;
    }
    m_FolderScanner.AfterScan();
    m_ScanView.FilterScanResults(found);
    results.Append(std::move(found));
    return eNoErr;
}

void KCPluginScannerWithScanView::SetSubComponentWasRegisteredFunc(void* context, KTRegistered function) {
    m_Context = context;
    m_Registered = function;
}

void KCPluginScannerWithScanView::NotifyHostThatComponentsWereAdded(
    KCPluginDiskScannerResults& results) const {
    if (!m_Registered) return;
    for (KCScannedFile& file : results.GetFiles()) {
        if (file.GetNumComponents() == 0) continue;
        RM::KCStResContainer plugin(file.m_Info.pluginFilePath, 0, 0);
        XML::CXMLElement first, second;
        if (!plugin.IsValid() || CProcessCodeManager::ReadXMLTrees(plugin, first, second) != eNoErr) continue;
        for (KelvoComponentInfo& component : file.m_Components.GetCompInfoVec()) {
            CProcessCodeManager processCodes;
            processCodes.ReadProcCodeDescForComponentFromXMLTrees(component, first, second);
            if (processCodes.ProcCodeDescs().empty()) continue;
            component.compProcCodeDesc = processCodes.ProcCodeDescs().front();
            m_Registered(m_Context, component, plugin.GetResContainerRef());
        }
    }
}

void KCPluginScannerWithScanView::FilterScanResultsByAffiliation(KCPluginDiskScannerResults& results) const {
    const std::vector<KCFourCC>& wanted =
        m_FolderScanner.GetPluginScanFilterForFolder().GetAffiliationVector();
    if (wanted.empty() || wanted.front() == KCFourCC("test")) return;
    std::erase_if(results.GetFiles(), [&](const KCScannedFile& file) {
        return std::ranges::find(file.m_Affiliations, wanted.front()) == file.m_Affiliations.end();
    });
}

// ---- The scan view ----

int KCPluginScannerWithScanView::FindAndReadScanViewFromFile() {
    if (m_IgnoreScanViewFile || FindAndReadScanViewFromFileForDev() == eNoErr) return eNoErr;
    FM::KCStPath path; // none when its folder can't be made
    GetPathToMajorVersionScanViewFile(path, GetPluginScanFilter().GetPluginFolderIndicator());
    const bool exists = path.IsExist();
    if (ReadScanViewFile("Major version ScanView", "Major version ScanView", path)) return eNoErr;
    if (const int error = UseRecordedFolder()) return error;
    if (!exists) CreateMajorVersionScanViewFile(path);
    return eNoErr;
}

int KCPluginScannerWithScanView::UseRecordedFolder() {
    FM::KCStPath folder;
    if (const int error = FM::GetPathFromIndicator(GetPluginScanFilter().GetPluginFolderIndicator(), folder))
        return error;
    if (!folder.IsValid()) return folder.GetError();
    m_ScanView.AddFolder(folder.GetNativePathString());
    return eNoErr;
}

void KCPluginScannerWithScanView::CreateMajorVersionScanViewFile(const FM::KCStPath& path) {
    m_ScanView.SetFilePath(path);
    m_ScanView.WriteScanViewSpecToFile();
    TraceScan(2, " Major version ScanView file was ", path.IsExist() ? "" : "not", " written ", path);
}

int KCPluginScannerWithScanView::FindAndReadScanViewFromFileForDev() {
    FM::KCStPath path;
    if (GetPathToSpecificScanViewFile(path) == eNoErr &&
        ReadScanViewFile("Shell specific ScanView", "Shell specific", path))
        return eNoErr;

    const KCResKey key("ScanFilter", GetPluginScanFilter().GetPrivateScanViewResID());
    const int error = m_Host ? m_ScanView.ReadScanViewSpecFromResource(m_Host, key) : eRMResNotFound;
    const bool isRead = !error && !m_ScanView.HasFailed();
    if (error == eRMResNotFound) TraceScan(2, "  Internal ScanView Resource was not found");
    TraceScan(2, "  Internal ScanView Resource was ", isRead ? "" : "not", " read ");
    if (isRead) return eNoErr;

    if (const int branchError =
            GetPathToBranchScanViewFile(GetPluginScanFilter().GetPluginFolderIndicator(), path))
        return branchError;
    return ReadScanViewFile("Branch ScanView", "Branch ScanView", path) ? eNoErr : eFMFileNotFound;
}

bool KCPluginScannerWithScanView::ReadScanViewFile(const char* found, const char* missing,
                                                   const FM::KCStPath& path) {
    if (!path.IsExist()) {
        TraceScan(2, "  ", missing, " file was not found ", path);
        return false;
    }
    m_ScanView.ReadScanViewSpecFromFile(path);
    const bool isRead = !m_ScanView.HasFailed();
    TraceScan(2, "  ", found, " file was found and", isRead ? " " : " not ", "read ", path);
    return isRead;
}

int KCPluginScannerWithScanView::GetPathToSpecificScanViewFile(FM::KCStPath& path) const {
    if (!m_Host) return eFMFileNotFound;
    FM::KCStPath host;
    if (const int error = RM::GetContainerPath(m_Host, host)) return error;
    const KCFixedString<255> name = KCFixedString<255>(host.GetLeaf())
                                    << m_FolderScanner.GetScanViewFileTag() << kFileEnding;
    return GetScanViewPath("Specific", eKelvoPreferencesFolder, name, path);
}

int KCPluginScannerWithScanView::GetPathToBranchScanViewFile(const char* indicator, FM::KCStPath& path) {
    const KCFixedString<255> name = KCFixedString<255>(GetPluginScanFilter().GetBranchName())
                                    << "_Release_" << indicator << kFileEnding;
    return GetScanViewPath("Branch", eKelvoScanViewFolder, name, path);
}

int KCPluginScannerWithScanView::GetPathToMajorVersionScanViewFile(FM::KCStPath& path,
                                                                   const char* indicator) {
    return GetScanViewPath("Major version", eKelvoPreferencesFolder,
                           KCFixedString<255>(indicator) << kFileEnding, path);
}

int KCPluginScannerWithScanView::FilterFoldersBeforeScan() {
    m_Folders.clear();
    for (const KCScanViewSpec::FolderText& text : m_ScanView.GetFolders()) {
        FM::KCStPath folder;
        if (ResolveFolder(text, folder) != eNoErr) {
            TraceScan(2, "Unresolved ", text);
            continue;
        }
        TraceScan(2, "Resolved ", text, " to ", folder);
        if (std::ranges::find(m_Folders, folder) == m_Folders.end()) m_Folders.push_back(folder);
    }
    return eNoErr;
}

int KCPluginScannerWithScanView::ResolveFolder(const KCScanViewSpec::FolderText& text,
                                               FM::KCStPath& folder) const {
    std::string_view name = text.view(); // "P/" and "P" are one folder
    while (name.size() > 1 && (name.ends_with('/') || name.ends_with('\\'))) name.remove_suffix(1);
    if (name.empty()) return eFMFileNotFound;
    const KCScanViewSpec::FolderText trimmed(name.data(), name.size());
    const FM::KCStPath absolute(trimmed.c_str(), true);
    if (absolute.IsFolder(false)) {
        TraceScan(3, text, " is an absolute path to an existing folder");
        folder = absolute;
        return eNoErr;
    }
    TraceScan(3, "'", text, "' is not an absolute path to an existing folder");
    FM::KCStPath relative;
    if (const int error = m_Host ? RM::GetContainerPath(m_Host, relative) : eFMFileNotFound) return error;
    relative.Append("..");
    relative.Append(trimmed.c_str());
    if (!relative.IsFolder(false)) {
        TraceScan(3, relative, " is not a folder");
        return eFMFileNotFound;
    }
    TraceScan(3, relative, " is '", text, "' relative to res container path");
    folder = relative;
    return eNoErr;
}

// ---- Preferences ----

int KCPluginScannerWithScanView::GetScannerPrefs(KTResContainerType* host) {
    XML::CXMLElement* root = nullptr;
    KTResourceType* resource = nullptr;
    if (const int error = GetXMLResource(host, KCResKey("ScanFilter", 1002), root, resource)) {
        TraceScan(2, "Caught an error: ", KTErrName(error));
        return error;
    }
    const XML::CMapNames all(root);
    GetScannerPrefsSelf(XML::CMapNames(all.FindElement(m_FolderScanner.GetPluginScannerInfo().c_str())),
                        root);
    return RM::ReleaseResource(resource);
}

} // namespace kvKelvoV13_1_0_186::KSC
