/*
 * Drives a scan of one plug-in folder and leaves the judgement of single files to derived classes.
 * A scan checks folder and filter, lists the candidates, examines them one by one and lets the
 * folder's scan view filter the outcome. Findings are gathered in a local collection and appended
 * at the end, so a scan that fails leaves the caller's results as they were. The folder's scan
 * view is shared state: it must be loaded before AfterScanFolder uses it. Candidates can also come
 * from a local server, and are then scanned singly.
 */
#include "Scanner/PluginFolderScanner.h"

#include "Files/FolderIterator.h"
#include "Files/PathRef.h"
#include "Platform/files.h"
#include "Resources/ResHandles.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/PontelClient.h"
#include "Scanner/RequestAndResponse.h"
#include "Scanner/TraceScan.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace kvKelvoV13_1_0_186::KSC {

KCPluginFolderScanner::~KCPluginFolderScanner() = default;

// ---- Before and after a folder ----

int KCPluginFolderScanner::BeforeScanFolder() {
    // Cleared before the folder is tested, so that the view of an earlier folder doesn't outlive a
    // failure here.
    m_ScanView.clear();
    if (!m_FolderPath.IsFolder(false)) {
        TraceScan(1, "Plugins folder IS NOT A FODLER!: ", m_FolderPath);
        return eFMIsNotAFolder;
    }
    TraceScan(1, "#Plugins folder: ", m_FolderPath);
    ReadFolderScanView();
    return IsScanFilterValid();
}

void KCPluginFolderScanner::ReadFolderScanView() {
    m_ScanView.clear();
    const FM::KCStPath file(m_FolderPath, "ScanView.txt");
    // A folder without the file gets an empty view. The view is cleared above because
    // GetScanFromPontel calls this directly, without BeforeScanFolder.
    if (!file.IsFile(false)) return;
    TraceScan(2, "Found ScanView file");
    m_ScanView.ReadScanViewSpecFromFile(file);
}

int KCPluginFolderScanner::IsScanFilterValid() {
    // The scanner for KPAPI shells overrides this to test just the bounds, so an empty list of
    // types is no error there.
    if (!m_Filter.GetComponentTypeVector().empty()) return AreFilterBoundsValid();
    TraceScan(1, "ComponentType vector is empty");
    return eGenericErr;
}

int KCPluginFolderScanner::AreFilterBoundsValid() const {
    const std::pair<bool, const char*> tests[] = {
        {m_Filter.GetAffiliationVector().empty(), "Affiliation vector"},
        {m_Filter.GetMinAllowedInternalVersion().Empty(), "MinAllowedInternalVersion"},
        {m_Filter.GetMaxAllowedInternalVersion().Empty(), "MaxAllowedInternalVersion"},
        {m_Filter.GetMinAllowedAPIVersion().Empty(), "MinAllowedAPIVersion"},
        {m_Filter.GetMaxAllowedAPIVersion().Empty(), "MaxAllowedAPIVersion"},
    };
    // Stops at the first empty entry, so the trace names one gap even if there are several.
    for (const auto& [isEmpty, what] : tests) {
        if (!isEmpty) continue;
        TraceScan(1, what, " is empty");
        return eGenericErr;
    }
    return eNoErr;
}

int KCPluginFolderScanner::ListFolder(const FM::FileFilterFunctor& filter,
                                      std::vector<FM::KCStPath>& out) const {
    out.clear();
    // An error doesn't end the method here: what was found up to then is still sorted and cleared
    // of duplicates, and the error is returned last.
    const int error = FM::KCStFolderIterator::GetFilePathVectorFromFolder(
        m_FolderPath, filter, out, m_Filter.GetFolderSearchDepth(), false);
    // Sorting comes first, so that of several links to one file the first by path stays.
    std::ranges::sort(out, [](const FM::KCStPath& a, const FM::KCStPath& b) { return a < b; });
    // A plug-in that links lead to, too, is there once.
    const auto file = [](const FM::KCStPath& path) { return FM::GetStoredPath(path.GetPathRef()); };
    // Real files are entered before the links are looked at, so a real path wins even over a link
    // that sorts ahead of it. Say a links to c, c is real, and b and e both link to a file
    // elsewhere: a is dropped for c, b stays, and e is dropped for b. This relies on id_of giving
    // a link the identity of its target.
    std::set<platform::file_id> known;
    for (const FM::KCStPath& path : out)
        if (!platform::is_link(file(path))) known.insert(platform::id_of(file(path)));
    std::erase_if(out, [&](const FM::KCStPath& path) {
        return platform::is_link(file(path)) && !known.insert(platform::id_of(file(path))).second;
    });
    TraceScan(1, "Found ", int64_t(out.size()), " candidates for scan in ", m_FolderPath);
    return error;
}

int KCPluginFolderScanner::AfterScanFolder(KCPluginDiskScannerResults& results) {
    return m_ScanView.FilterScanResults(results);
}

int KCPluginFolderScanner::TraceError(int error) const {
    TraceScan(2, "Caught an error: ", KTErrName(error), " in folder ", m_FolderPath);
    return error;
}

// ---- Scans ----

void KCPluginFolderScanner::ScanFile(KCScannedFile& file) {
    // Ignoring the prescan resource is treated just like not finding one. Other errors, like
    // success, end the matter here. The code itself goes no further, as the outcome is in the
    // file's reasons and components.
    int error = m_IgnorePrescanResource ? eRMResNotFound : GetAvailableComponentsFromPrescanResource(file);
    if (error == eRMResNotFound || error == eNotImplemented) error = GetAvailableComponentsFromFilePath(file);
}

int KCPluginFolderScanner::ScanFolderForComponents(KCPluginDiskScannerResults& results) {
    std::vector<FM::KCStPath> paths;
    if (const int error = BeforeScanFolder()) return TraceError(error);
    if (const int error = CreateListOfPluginsToScan(paths)) return TraceError(error);
    KCPluginDiskScannerResults found;
    found.GetFiles().reserve(paths.size());
    // A path yields an entry even when its file is turned down, so that the report can list it
    // with the reason.
    for (const FM::KCStPath& path : paths) {
        KCScannedFile file(path);
        ScanFile(file);
        found.Add(std::move(file));
    }
    if (const int error = AfterScanFolder(found)) return TraceError(error);
    results.Append(std::move(found));
    return eNoErr;
}

int KCPluginFolderScanner::ScanFolderForPluginFiles(KCPluginDiskScannerResults& results) {
    std::vector<FM::KCStPath> paths;
    if (const int error = BeforeScanFolder()) return TraceError(error);
    if (const int error = CreateListOfPluginsToScan(paths)) return TraceError(error);
    KCPluginDiskScannerResults found;
    for (const FM::KCStPath& path : paths) {
        KCScannedFile file(path);
        // Unlike in ScanFolderForComponents, a file that fails is skipped and leaves no entry, so
        // its reject reasons are lost with it.
        if (!RM::KCStResContainer(path, 0, 0).IsValid()) continue;
        if (MyKindOfPluginFile(file.m_Info, file.m_RejectReasons) != eNoErr) {
            TraceScan(2, "File is not a plugin ", path);
            continue;
        }
        TraceScan(1, "Found plugin file ", path);
        found.Add(std::move(file));
    }
    if (const int error = AfterScanFolder(found)) return TraceError(error);
    results.Append(std::move(found));
    return eNoErr;
}

int KCPluginFolderScanner::ScanOnePluginForComponents(KCPluginDiskScannerResults& results,
                                                      const FM::KCStPath& plugin) {
    // BeforeScanFolder isn't called here, so its reading of the scan view doesn't happen either.
    // AfterScanFolder filters with the view loaded earlier, which is why GetScanFromPontel reads
    // it before its loop.
    if (const int error = BeforeScan()) return TraceError(error);
    KCScannedFile file(plugin);
    ScanFile(file);
    KCPluginDiskScannerResults found;
    found.Add(std::move(file));
    if (const int error = AfterScanFolder(found)) return TraceError(error);
    results.Append(std::move(found));
    return eNoErr;
}

int KCPluginFolderScanner::GetScanFromPontel(KCPluginDiskScannerResults& results) {
    Pontel::KCPontelClient client(Pontel::eLocalServer);
    if (!client.verify_connection()) return client.GetError();
    client.SetReplyTimeout(kScanTimeout);
    Pontel::KCRequestAndResponse list("scanner.plugin.list");
    nlohmann::json& request = list.request();
    // Braces around a single value make a one-element array in nlohmann::json, so a depth of 3 is
    // sent as [3]. The option without a value below is an empty array.
    request["folder"] = {m_FolderPath.GetNativePathString().c_str()};
    request["depth"] = {m_Filter.GetFolderSearchDepth()};
    if (m_IgnoreOtherFolders) request["ignore-other-folders"] = nlohmann::json::array();
    if (const int error = list.send_and_recv(client)) return error;

    ReadFolderScanView(); // the files are those of this folder
    const nlohmann::json& found = list.results();
    const nlohmann::json single = nlohmann::json::array({found});
    // The expected reply is a list of entries such as [["/a/x"], ["/a/y"]]. Null gives no rounds
    // and eNoErr. A bare value such as a number is wrapped into a list of one, so that it reaches
    // the test below and fails there.
    for (const nlohmann::json& entry : found.is_structured() || found.is_null() ? found : single) {
        // An entry must be an array that starts with a string, the path; further elements are not
        // looked at. A malformed entry ends the loop, but the plug-ins before it are already in
        // the results.
        if (!entry.is_array() || entry.empty() || !entry[0].is_string()) return eXMLParserFailed;
        // The return value is not used, so an error with one plug-in doesn't keep the others from
        // being scanned.
        ScanOnePluginForComponents(results,
                                   FM::KCStPath(entry[0].get_ref<const std::string&>().c_str(), true));
    }
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::KSC
