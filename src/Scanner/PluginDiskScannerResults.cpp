/*
 * Holds what scans have found and sums it up. A file counts as accepted as long as no bit is set
 * in its reject reasons; rejected files stay in the list, so that reports can say why, but their
 * components are left out of counts and lists. Scans fill a collection of their own and append it
 * to the caller's at the end. The reports are built from the same list and leave it unchanged.
 */
#include "Scanner/PluginDiskScannerResults.h"

#include "Core/System.h"
#include "XML/TreeBuilder.h"

#include <algorithm>
#include <iterator>

namespace kvKelvoV13_1_0_186::KSC {

void ScanRejectReasonText(unsigned int reason, KCFixedStringBase& out) {
    // The value is the number of a bit and not a mask. Bit 0 has a text but no enumerator.
    switch (reason) {
    case 0: out = "Not rejected"; break;
    case eNotABundle: out = "Not a bundle"; break;
    case eNotAPlugin: out = "Not a plugin"; break;
    case eCorruptPlugin: out = "Corrupt plugin"; break;
    case eNotAffiliated: out = "Not affiliated"; break;
    case eNoVersionFound: out = "No version found"; break;
    case eIncompatibleInternalVersion: out = "Incompatible internal version"; break;
    case eIncompatibleVersion: out = "Incompatible version"; break;
    case eIncompatiblePlatform: out = "Incompatible platform"; break;
    case eNoCompatibleHardware: out = "No compatible hardware"; break;
    case eNoCompatibleSubComponent: out = "No compatible Sub-Component"; break;
    case eNotAKPAPI: out = "Not a KPAPI"; break;
    case eScanViewInclude: out = "ScanView include filter"; break;
    case eScanViewExclude: out = "ScanView exclude filter"; break;
    case eScanViewExcludeGUID: out = "ScanView exclude_guid filter"; break;
    default: out = "Unknown"; break;
    }
}

void ScanRejectReasonsToText(TBitVector<unsigned int> reasons, KCFixedStringBase& out) {
    // The highest bit that gets written. A reason with a greater number would be left out of the
    // text without notice, so a new one beyond 21 needs a higher limit here.
    constexpr unsigned int last = 21;
    for (unsigned int reason = 0; reason <= last; ++reason) {
        if (!reasons.Test(reason)) continue;
        KCFixedString<63> text;
        ScanRejectReasonText(reason, text);
        // The text is added to what out already holds, with a space between entries. Bits 5 and 8
        // in an empty string give "[Not affiliated] [Unknown]".
        if (!out.empty()) out << " ";
        out << "[" << text << "]";
    }
}

void KCScannedFile::Clear() {
    m_Info = {};
    m_RejectReasons = {};
    m_Components.Clear();
}

// Adds to the reasons that are already set, so a file can show more than one in the report.
void KCScannedFile::Reject(KERejectReason reason) {
    m_Components.Clear();
    m_RejectReasons.Set(reason);
}

void KCPluginDiskScannerResults::Append(KCPluginDiskScannerResults&& others) {
    // With nothing here yet, swapping the vectors spares moving the files one by one, and leaves
    // the other side empty as well.
    if (m_Files.empty()) return m_Files.swap(others.m_Files);
    m_Files.reserve(m_Files.size() + others.m_Files.size());
    std::ranges::move(others.m_Files, std::back_inserter(m_Files));
    // The moved files are still elements of the other vector, in an unspecified state, so they are
    // removed.
    others.m_Files.clear();
}

int KCPluginDiskScannerResults::FilterOut(TBitVector<unsigned int> mask) {
    // One shared bit is enough: a mask with bit 3 removes a file that has bits 3 and 19, but keeps
    // one that has just 19. Accepted files have no bits and stay.
    std::erase_if(m_Files, [=](const KCScannedFile& file) { return (file.m_RejectReasons & mask).Any(); });
    return eNoErr;
}

int KCPluginDiskScannerResults::GetComponentInfoList(KCKelvoComponentInfoList& out) const {
    // Makes room for the entries already in the list plus the new ones, since the list is added to
    // and not replaced.
    out.GetCompInfoVec().reserve(out.GetNumComponents() + GetNumComponents());
    for (const KCScannedFile& file : m_Files)
        if (!file.IsRejected())
            for (const KelvoComponentInfo& info : file.m_Components.GetCompInfoVec()) out.Add(info);
    return eNoErr;
}

// Two accepted files with 2 and 5 components and a rejected one give 7, whatever the rejected one
// still holds.
uint64_t KCPluginDiskScannerResults::GetNumComponents() const {
    uint64_t count = 0;
    for (const KCScannedFile& file : m_Files)
        if (!file.IsRejected()) count += file.GetNumComponents();
    return count;
}

uint64_t KCPluginDiskScannerResults::GetNumRejectedFiles() const {
    return uint64_t(std::ranges::count_if(m_Files, &KCScannedFile::IsRejected));
}

KCFixedString<63> KCPluginDiskScannerResults::GetPluginsVersion(unsigned int parts) const {
    // An accepted file can be without components, as after ScanFolderForPluginFiles, so both
    // conditions are needed before front() is used below.
    const auto used = std::ranges::find_if(m_Files, [](const KCScannedFile& file) {
        return !file.IsRejected() && file.GetNumComponents() != 0;
    });
    if (used == m_Files.end()) return "ERR";
    const KCFixedString<63> version =
        used->m_Components.GetCompInfoVec().front().pluginExternalVersion.GetString(parts);
    // Four characters are the limit whatever the number of parts: "13.1.0" comes out as "13.1".
    return KCFixedString<4>(version);
}

XML::CXMLElement* KCPluginDiskScannerResults::RejectedPluginListToXML(XML::CXMLElement* parent) const {
    for (const KCScannedFile& file : m_Files) {
        if (!file.IsRejected()) continue;
        XML::CXMLElement* reject = parent->Add("Reject");
        KCFixedString<511> why;
        ScanRejectReasonsToText(file.m_RejectReasons, why);
        reject->Add("Path", file.m_Info.pluginFilePath.GetNativePathString().c_str());
        reject->Add("Why", why.c_str());
    }
    return parent;
}

void KCPluginDiskScannerResults::ReportScanResultsToXML(XML::CXMLElement* parent) const {
    KCFixedString<31> now;
    Utils::GetCurrentDateAndTimeString(now);
    KCKelvoComponentInfoList components;
    GetComponentInfoList(components);
    parent->Add("When", now.c_str());
    // In the file written to the logs, this element sits inside a root of the same name.
    components.WriteToXML(parent->Add("LastScanResults"));
    RejectedPluginListToXML(parent->Add("Rejects"));
}

void KCPluginDiskScannerResults::ReportScanResultsToLogs() const {
    FM::KCStPath application;
    Utils::GetPathToCurrentApplication(application);
    FM::KCStPath file(eUserDomain, eDesktopFolder, "Logs");
    // The application's base name becomes a folder, which keeps the reports of different hosts
    // apart: an application called Host writes to Logs/Host/LastScanResults.xml.
    file.Append(application.GetBase().c_str());
    file.Append("LastScanResults.xml");
    XML::CXMLElement report("LastScanResults");
    ReportScanResultsToXML(&report);
    XML::CXMLTreeBuilder(report).WriteToDataFork(file);
}

} // namespace kvKelvoV13_1_0_186::KSC
