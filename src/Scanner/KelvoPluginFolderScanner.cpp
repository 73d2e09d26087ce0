/*
 * Finds the components of a plug-in by one of two routes. The base class first tries the list that
 * the plug-in carries in its Prescan resource; the code eRMResNotFound sends it on to the longer
 * route, which builds the components from the plug-in's resources and filters them one by one.
 * Both routes put the plug-in itself through MyKindOfPlugin first, since later steps use the
 * record that it fills in. Results and reject reasons end up in the KCScannedFile, which is what
 * the scan goes by afterwards.
 */
#include "Scanner/KelvoPluginFolderScanner.h"

#include "Components/ComponentFilter.h"
#include "Components/ProcessCodeManager.h"
#include "Files/FolderIterator.h"
#include "Resources/ResHandles.h"
#include "Resources/XMLResources.h"
#include "Scanner/PluginDiskScannerResults.h"
#include "Scanner/SubCompTypeScanner.h"
#include "Scanner/TraceScan.h"
#include "XML/Element.h"

#include <algorithm>
#include <pugixml.hpp>

namespace kvKelvoV13_1_0_186::KSC {
namespace {

const KCResKey kInfo("InfoXML", 1000), kPrescan("Prescan", 1000);

// Hands the result back unchanged, so that a check can trace and return in one statement.
int TraceResult(int result, const KelvoComponentInfo& info) {
    TraceScan(1, "retVal = ", int64_t(result), "; ", info.pluginFilePath.GetLeaf());
    return result;
}

int TraceFailure(int error, const KCScannedFile& file) {
    TraceScan(2, "Caught an error: ", KTErrName(error), " in path ", file.m_Info.pluginFilePath.GetLeaf());
    return error;
}

// Writes out the reasons that the file has gathered so far, so the bit must be set before this is
// called.
int TraceRejection(int error, const KCScannedFile& file) {
    KCFixedString<511> reasons;
    ScanRejectReasonsToText(file.m_RejectReasons, reasons);
    TraceScan(2, file.m_Info.pluginFilePath.GetLeaf(), " rejected by MyKindOfPlugin because ", reasons);
    return TraceFailure(error, file);
}

/// All that the plug-in lists, and the one that the filter found, which may have a resource of its own.
void ReadAffiliations(RM::KCResContainerUser& plugin, KCScannedFile& file) {
    std::vector<KCFourCC>& all = file.m_Affiliations;
    const KCFourCC found = file.m_Info.componentAffiliation;
    KCScanFilter::GetAllAffiliationsFromPlugin(plugin, all);
    // The filter's find is added just when the list lacks it, so it does not appear twice: a list
    // of A and B with B found stays as it is, with C found it becomes A, B, C.
    if (std::ranges::find(all, found) == all.end()) all.push_back(found);
}

} // namespace

int KCKelvoPluginFolderScanner::CreateListOfPluginsToScan(std::vector<FM::KCStPath>& out) {
    return ListFolder(FM::OnlyBundlesThatAreRealyBundles(), out);
}

// The short test for ScanFolderForPluginFiles, which wants files and not components. It opens the
// container itself, as it gets no more than a path, and does not ask the scan filter, so a plug-in
// with an unwanted affiliation can still pass here.
int KCKelvoPluginFolderScanner::MyKindOfPluginFile(KelvoComponentInfo& info,
                                                   TBitVector<unsigned int>& rejectReasons) {
    const KCFixedString<255> leaf = info.pluginFilePath.GetLeaf();
    RM::KCStResContainer plugin(info.pluginFilePath, 0, 0);
    if (!plugin.IsValid()) return TraceResult(plugin.GetError(), info);
    if (!plugin.DoesNativeResourceExist(kInfo)) {
        TraceScan(2, "No InfoXML resource ", leaf);
        rejectReasons.Set(eNotAPlugin);
        return TraceResult(eNotAPluginFile, info);
    }
    if (const int error = GetPluginVersionsFromXInfResource(plugin, kInfo, info)) {
        TraceScan(2, "GetPluginVersions failed ", leaf);
        rejectReasons.Set(eNoVersionFound);
        return TraceResult(error, info);
    }
    TraceScan(2, "MyKindOfPluginFile OK ", leaf);
    return TraceResult(eNoErr, info);
}

// Stops at the first check that fails, so one call sets at most one reason. The versions must be
// read before the last check, which compares them from the record.
int KCKelvoPluginFolderScanner::MyKindOfPlugin(RM::KCResContainerUser& plugin, KelvoComponentInfo& info,
                                               TBitVector<unsigned int>& rejectReasons) {
    const auto reject = [&](const char* message, KERejectReason reason, int error) {
        TraceScan(2, message, info.pluginFilePath.GetLeaf());
        rejectReasons.Set(reason);
        return TraceResult(error, info);
    };
    const KCScanFilter& filter = GetPluginScanFilterForFolder();
    if (!RM::DoesResourceExist(plugin.ResourceContainer(), kInfo))
        return reject("No InfoXML resource ", eNotAPlugin, eNotAPluginFile);
    if (const int error = filter.IsPluginAffiliated(plugin, info))
        return reject("IsPluginAffiliated failed ", eNotAffiliated, error);
    if (const int error = GetPluginVersionsFromXInfResource(plugin, kInfo, info))
        return reject("GetPluginVersions failed ", eNoVersionFound, error);
    // With the check of internal versions switched off, the condition is eNoErr and the plug-in
    // passes this step.
    if (const int error = filter.GetCheckInternalVersions() ? filter.IsCompatibleVersion(info) : eNoErr)
        return reject("m_PluginScanFilter.IsCompatibleVersion failed ", eIncompatibleInternalVersion, error);
    TraceScan(2, "MyKindOfPlugin OK ", info.pluginFilePath.GetLeaf());
    return TraceResult(eNoErr, info);
}

bool KCKelvoPluginFolderScanner::MyKindOfComponent(const KelvoComponentInfo& info,
                                                   TBitVector<unsigned int>& rejectReasons) const {
    // IsAllowed gets the caller's reasons, so those of several components can gather in one
    // vector.
    const bool isAllowed = GetPluginScanFilterForFolder().IsAllowed(info, rejectReasons);
    TraceScan(1, info, isAllowed ? " was accepted " : " was rejected", " by m_PluginScanFilter.IsAllowed");
    if (isAllowed) TraceScan(1, info, " was accepted ", " by MyKindOfComponentSelf");
    return isAllowed;
}

// Sets the flag when at least one cALGORITHM element has an IsVirtualInstrument child, whatever
// that child contains. Other flags stay, as the bit is or-ed in. The caller goes on after an
// error, so a component whose AlgXML can't be read is kept without the flag.
int KCKelvoPluginFolderScanner::ReadAlgXML(KelvoComponentInfo& info, RM::KCResContainerUser& plugin) {
    pugi::xml_node root;
    if (const int error =
            GetAndFilterPugiXMLResourceByComponentInfo(plugin, KCResKey("AlgXML", 1001), info, root))
        return error;
    for (const pugi::xml_node& algorithm : root.children("cALGORITHM"))
        if (algorithm.child("IsVirtualInstrument"))
            info.componentFlags |= KelvoComponentInfo::kIsVirtualInstrument;
    return eNoErr;
}

int KCKelvoPluginFolderScanner::GetAvailableComponentsFromFilePath(KCScannedFile& file) {
    const KCFixedString<255> name = file.m_Info.pluginFilePath.GetLeaf();
    TraceScan(1, "Scanning ", name);
    RM::KCStResContainer plugin(file.m_Info.pluginFilePath, 0, 0);
    if (!plugin.IsValid()) {
        TraceScan(1, name, " is not a resource container");
        file.m_RejectReasons.Set(eNotABundle);
        return TraceFailure(plugin.GetError(), file);
    }
    if (const int error = MyKindOfPlugin(plugin, file.m_Info, file.m_RejectReasons))
        return TraceRejection(error, file);
    std::vector<KelvoComponentInfo> components;
    // The list is built from the file's record, so MyKindOfPlugin must have filled it in by now.
    if (const int error = SubCompTypeScanner(file.m_Info).BuildSubComponentList(plugin, components)) {
        TraceScan(1, name, " a resource is missing");
        file.m_RejectReasons.Set(eCorruptPlugin);
        return TraceFailure(error, file);
    }

    // Kept apart from the file's own reasons, because a single bit there makes the whole file
    // count as rejected. With three components of which the filter refuses one, the file keeps the
    // other two and gets no bit; the reasons are merged in below when nothing was accepted.
    TBitVector<unsigned int> reasons;
    XML::CXMLElement first, second;
    const bool hasProcessCodes = CProcessCodeManager::ReadXMLTrees(plugin, first, second) == eNoErr;
    for (KelvoComponentInfo& component : components) {
        // The filter is asked first, even without process codes, so that its reasons are collected
        // in either case.
        if (!MyKindOfComponent(component, reasons) || !hasProcessCodes) continue;
        CProcessCodeManager processCodes;
        processCodes.ReadProcCodeDescForComponentFromXMLTrees(component, first, second);
        if (processCodes.ProcCodeDescs().empty()) continue;
        // A component carries one process code description, the first of those found for it.
        component.compProcCodeDesc = processCodes.ProcCodeDescs().front();
        // Runs before Add, so that the component goes into the list with its flag.
        ReadAlgXML(component, plugin);
        file.m_Components.Add(component);
    }
    TraceScan(1, name, ", ", int64_t(file.GetNumComponents()), " components registered");
    if (file.GetNumComponents() == 0) {
        file.m_RejectReasons |= reasons;
        return TraceFailure(kNoComponentAccepted, file);
    }
    file.m_Components.Sort();
    ReadAffiliations(plugin, file);
    return eNoErr;
}

int KCKelvoPluginFolderScanner::GetAvailableComponentsFromPrescanResource(KCScannedFile& file) {
    const KCFixedString<255> name = file.m_Info.pluginFilePath.GetLeaf();
    TraceScan(1, "Scanning ", name);
    RM::KCStResContainer plugin(file.m_Info.pluginFilePath, 0, 0);
    if (!plugin.IsValid()) return plugin.GetError();
    // Tested before MyKindOfPlugin, so that a plug-in without a list goes to the other route with
    // no reason set. This code is one of the two that ScanFile takes as a call for that route.
    if (!RM::DoesResourceExist(plugin.ResourceContainer(), kPrescan)) return eRMResNotFound;
    if (const int error = MyKindOfPlugin(plugin, file.m_Info, file.m_RejectReasons))
        return TraceRejection(error, file);
    XML::CXMLElement* root = nullptr;
    if (const int error = GetXMLResource(plugin, kPrescan, root)) return TraceFailure(error, file);
    file.m_Components.ReadFromXML(root);
    // An empty list gives the same code as a missing one, so the plug-in's components are then
    // built from its resources.
    if (file.m_Components.Empty()) return TraceFailure(eRMResNotFound, file); // the plug-in knows better

    // The list was made on another machine, for any host.
    const FM::KCStPath path = file.m_Info.pluginFilePath;
    // Path and affiliation are put aside here because the record that holds them is read anew from
    // the XML below.
    const KCFourCC affiliation = file.m_Info.componentAffiliation;
    for (KelvoComponentInfo& component : file.m_Components.GetCompInfoVec()) {
        component.pluginFilePath = path;
        component.componentAffiliation = affiliation;
    }
    // The first element of the list also supplies the record of the file itself. What it says of
    // path and affiliation is replaced right after.
    Read_KelvoComponentInfo_FromXML(root->m_SubElements.front(), file.m_Info);
    file.m_Info.pluginFilePath = path;
    file.m_Info.componentAffiliation = affiliation;
    // Must follow the restored affiliation, which ReadAffiliations takes from the record.
    ReadAffiliations(plugin, file);
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::KSC
