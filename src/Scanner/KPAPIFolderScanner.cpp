/*
 * Turns a bundle that holds a KPAPI shell into a single component, or records why it was turned
 * down. The prescan route answers eNotImplemented, which makes ScanFile in the base class go on to
 * GetAvailableComponentsFromFilePath. That opens the bundle and has MyKindOfKPAPI test it step by
 * step. The steps share one record, which earlier ones fill in for later ones, so their order
 * matters.
 */
#include "Scanner/KPAPIFolderScanner.h"

#include "Components/ComponentFilter.h"
#include "Files/FolderIterator.h"
#include "Resources/ResHandles.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/TraceScan.h"

namespace kvKelvoV13_1_0_186::KSC {
namespace {

/// The folder with the code for 64-bit Linux.
int CheckLinuxFolder(KTResContainerType* shell) {
    FM::KCStPath path, folder;
    if (const int error = RM::GetContainerPath(shell, path)) return error;
    if (const int error = FM::GetPathToBundleLinux64Folder(path, folder)) return error;
    return folder.IsExist() ? eNoErr : eFMFileNotFound;
}

} // namespace

KCKPAPIFolderScanner::KCKPAPIFolderScanner(const char* name) : KCPluginFolderScanner(name) {
    m_ScanViewFileTag = "KPAPI";
}

int KCKPAPIFolderScanner::CreateListOfPluginsToScan(std::vector<FM::KCStPath>& out) {
    return ListFolder(FM::OnlyBundles(), out);
}

int KCKPAPIFolderScanner::MyKindOfKPAPI(RM::KCResContainerUser& shell, KelvoComponentInfo& info,
                                        TBitVector<unsigned int>& rejectReasons) {
    const KCFixedString<255> leaf = info.pluginFilePath.GetLeaf();
    const auto end = [&](int error) {
        TraceScan(1, "retVal = ", int64_t(error), "; ", leaf);
        return error;
    };
    // Sets the bit for the reason and returns the error by way of end. An empty message skips the
    // extra trace line, so the Linux check leaves just the retVal line.
    const auto reject = [&](const char* message, KERejectReason reason, int error) {
        if (*message) TraceScan(2, message, leaf);
        rejectReasons.Set(reason);
        return end(error);
    };
    KTResContainerType* container = shell.ResourceContainer();
    const KCScanFilter& filter = GetPluginScanFilterForFolder();
    // InfoXML 1001 wins when both resources are there. Xinf is picked untested, so the check below
    // covers the case that neither exists.
    const KCResKey key(RM::DoesResourceExist(container, KCResKey("InfoXML", 1001)) ? "InfoXML" : "Xinf",
                       1001);
    if (!RM::DoesResourceExist(container, key))
        return reject("No InfoXML resource in ", eNotAKPAPI, eNotAPluginFile);
    if (const int error = filter.IsPluginKPAPIAffiliated(shell, info))
        return reject("IsPluginAffiliated failed ", eNotAffiliated, error);
    if (const int error = GetKPAPIVersionsFromXInfResource(shell, key, info))
        return reject("GetPluginVersions failed ", eNoVersionFound, error);
    // The record starts with just a path, so vendorName has to be filled in by the calls above.
    // Shells of this one vendor pass without a Linux folder.
    if (filter.GetLinuxProcessCode64Required() && !(info.vendorName == "Kelvo Audio"))
        if (const int error = CheckLinuxFolder(container)) return reject("", eIncompatiblePlatform, error);
    if (const int error = filter.IsKPAPICompatibleVersion(info))
        return reject("m_PluginScanFilter.IsKPAPICompatibleVersion failed ", eIncompatibleInternalVersion,
                      error);
    TraceScan(2, "MyKindOfKPAPI OK ", leaf);
    return end(eNoErr);
}

int KCKPAPIFolderScanner::GetAvailableComponentsFromFilePath(KCScannedFile& file) {
    KelvoComponentInfo& info = file.m_Info;
    const KCFixedString<255> name = info.pluginFilePath.GetLeaf();
    TraceScan(1, "Scanning ", name);
    RM::KCStResContainer shell(info.pluginFilePath, 0, 0);
    if (!shell.IsValid()) {
        TraceScan(1, name, " is not a resource container");
        file.m_RejectReasons.Set(eNotABundle);
        // ScanFile drops this code, so the bit set above is what marks the file as rejected.
        return shell.GetError();
    }
    if (const int error = MyKindOfKPAPI(shell, info, file.m_RejectReasons)) {
        KCFixedString<511> reasons;
        ScanRejectReasonsToText(file.m_RejectReasons, reasons);
        TraceScan(2, name, " rejected by MyKindOfKPAPI because: ", reasons);
        return error;
    }
    info.PluginType = KPAPIShell;
    // The file's own record doubles as its component, so these fields are set before Add.
    info.componentType = info.componentSubType = "KPPI";
    info.shortName = info.pluginFilePath.GetBase();
    file.m_Components.Add(info);
    file.m_Affiliations.push_back(info.componentAffiliation);
    TraceScan(1, name, " accepted by MyKindOfKPAPI");
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::KSC
