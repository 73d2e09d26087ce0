#pragma once

#include "Components/ComponentInfo.h"
#include "Core/BitVector.h"

#include <vector>

namespace kvKelvoV13_1_0_186::KSC {

/// Why a plug-in file was turned down: the numbers of bits.
enum KERejectReason : unsigned int {
    eNotABundle = 2,
    eNotAPlugin = 3,
    eCorruptPlugin = 4,
    eNotAffiliated = 5,
    eNoVersionFound = 6,
    eIncompatibleInternalVersion = 7,
    eIncompatibleVersion = 9,
    eIncompatiblePlatform = 12,
    eNoCompatibleHardware = 13, ///< none of the types that the filter wants
    eNoCompatibleSubComponent = 14,
    eNotAKPAPI = 15,
    eScanViewInclude = 18,
    eScanViewExclude = 19,
    eScanViewExcludeGUID = 20,
};

/// "Unknown" for every other number.
KELVO_API void ScanRejectReasonText(unsigned int reason, KCFixedStringBase& out);
/// Appends them: "[Not a plugin] [ScanView exclude filter]".
KELVO_API void ScanRejectReasonsToText(TBitVector<unsigned int> reasons, KCFixedStringBase& out);

/// One plug-in file that a scan has looked at.
class KELVO_API KCScannedFile {
public:
    KCScannedFile() = default;
    explicit KCScannedFile(const FM::KCStPath& path) { m_Info.pluginFilePath = path; }

    /// All but the affiliations.
    void Clear();
    uint64_t GetNumComponents() const { return m_Components.GetNumComponents(); }
    bool IsRejected() const { return m_RejectReasons.Any(); }
    /// Drops the components, but not the file.
    void Reject(KERejectReason reason);

    KelvoComponentInfo m_Info; ///< of the file itself
    TBitVector<unsigned int> m_RejectReasons;
    KCKelvoComponentInfoList m_Components;
    std::vector<KCFourCC> m_Affiliations;
};

/// What one or more scans have found, rejected files included.
class KELVO_API KCPluginDiskScannerResults {
public:
    std::vector<KCScannedFile>& GetFiles() { return m_Files; }
    const std::vector<KCScannedFile>& GetFiles() const { return m_Files; }
    void Add(KCScannedFile&& file) { m_Files.push_back(std::move(file)); }
    void Append(KCPluginDiskScannerResults&& others);
    void Clear() { m_Files.clear(); }
    /// Removes the files that have one of these reasons.
    int FilterOut(TBitVector<unsigned int> mask);

    /// Appends the components of all accepted files.
    int GetComponentInfoList(KCKelvoComponentInfoList& out) const;
    uint64_t GetNumComponents() const;
    uint64_t GetNumRejectedFiles() const;
    uint64_t GetNumUsedFiles() const { return m_Files.size() - GetNumRejectedFiles(); }
    /// The first component's, in up to four characters such as "13.1"; "ERR" without one.
    KCFixedString<63> GetPluginsVersion(unsigned int parts) const;

    XML::CXMLElement* RejectedPluginListToXML(XML::CXMLElement* parent) const;
    void ReportScanResultsToXML(XML::CXMLElement* parent) const;
    /// Into "LastScanResults.xml", in the folder "Logs" of the user's desktop.
    void ReportScanResultsToLogs() const;

private:
    std::vector<KCScannedFile> m_Files;
};

} // namespace kvKelvoV13_1_0_186::KSC
