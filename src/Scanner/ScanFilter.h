#pragma once

#include "Components/ComponentInfo.h"
#include "Core/BitVector.h"

#include <vector>

namespace kvKelvoV13_1_0_186 {

class KTResContainerType;
namespace RM {
class KCResContainerUser;
}

namespace KSC {

/// Which components a scan accepts, and where it looks for them. In XML, reading adds to the lists and keeps
/// what the description leaves out.
class KELVO_API KCScanFilter : public CXMLable {
public:
    // What it wants
    const std::vector<KCFourCC>& GetComponentTypeVector() const { return m_vComponentType; }
    void AddComponentType(KCFourCC type);
    void RemoveComponentType(KCFourCC type);
    bool HasComponentType(KCFourCC type) const;
    /// Empty: all of them.
    const std::vector<KCFourCC>& GetSubComponentVector() const { return m_vSubcomponents; }
    void AddSubcomponent(KCFourCC type) { m_vSubcomponents.push_back(type); }
    /// "test" stands for any.
    const std::vector<KCFourCC>& GetAffiliationVector() const { return m_Affiliations; }
    void AddAffiliation(KCFourCC affiliation) { m_Affiliations.push_back(affiliation); }
    /// The bounds belong to the allowed versions.
    const KCVersion& GetMinAllowedInternalVersion() const { return m_fMinAllowedInternalVersion; }
    const KCVersion& GetMaxAllowedInternalVersion() const { return m_fMaxAllowedInternalVersion; }
    const KCVersion& GetMinAllowedAPIVersion() const { return m_fMinAllowedAPIVersion; }
    const KCVersion& GetMaxAllowedAPIVersion() const { return m_fMaxAllowedAPIVersion; }
    void SetMinAllowedInternalVersion(const KCVersion& version) { m_fMinAllowedInternalVersion = version; }
    void SetMaxAllowedInternalVersion(const KCVersion& version) { m_fMaxAllowedInternalVersion = version; }
    void SetMinAllowedAPIVersion(const KCVersion& version) { m_fMinAllowedAPIVersion = version; }
    void SetMaxAllowedAPIVersion(const KCVersion& version) { m_fMaxAllowedAPIVersion = version; }
    bool GetCheckInternalVersions() const { return m_CheckInternalVersions; }
    void SetCheckInternalVersions(bool check) { m_CheckInternalVersions = check; }
    bool GetLinuxProcessCode64Required() const { return m_LinuxProcessCode64Required; }
    void SetLinuxProcessCode64Required(bool required) { m_LinuxProcessCode64Required = required; }

    // Where it looks
    /// The name under which the installer recorded the folder.
    const char* GetPluginFolderIndicator() const { return m_FolderIndicator.c_str(); }
    void SetPluginFolderIndicator(const char* indicator) { m_FolderIndicator = indicator; }
    const char* GetBranchName() const { return m_BranchName.c_str(); }
    uint32_t GetFolderSearchDepth() const { return m_SearchDepth; }
    void SetFolderSearchDepth(uint32_t depth) { m_SearchDepth = depth; }
    short GetPrivateScanViewResID() const { return m_PrivateScanViewResID; }
    void SetPrivateScanViewResID(short id) { m_PrivateScanViewResID = id; }
    bool ShouldGetScanFromRedis() const { return m_GetScanFromRedis; }
    /// Ask the user for a folder when nothing was found.
    bool ShouldDisplayPluginsLocateDialog() const { return m_DisplayLocateDialog; }

    // Tests. Codes are 0 for what passes.
    bool IsAllowed(const KelvoComponentInfo& info, TBitVector<unsigned int>& rejectReasons) const;
    int IsCompatibleVersion(const KelvoComponentInfo& info) const;
    int IsKPAPICompatibleVersion(const KelvoComponentInfo& info) const;
    /// Sets the component's affiliation to the first of the filter's that the plug-in has.
    int IsPluginAffiliated(RM::KCResContainerUser& plugin, KelvoComponentInfo& info) const;
    /// The same for shells, which have a resource for each affiliation and no list.
    int IsPluginKPAPIAffiliated(RM::KCResContainerUser& plugin, KelvoComponentInfo& info) const;
    /// Appends.
    static int GetAllAffiliationsFromPlugin(RM::KCResContainerUser& plugin, std::vector<KCFourCC>& out);

    // Its description
    int ReadFromResource(KTResContainerType* container, short id);
    int ReadFromXMLFile(const FM::KCStPath& path);
    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* parent) const override;

private:
    int FindSingleAffiliation(RM::KCResContainerUser& plugin, KelvoComponentInfo& info,
                              unsigned traceLevel) const;

    std::vector<KCFourCC> m_vComponentType, m_vSubcomponents, m_Affiliations;
    KCVersion m_fMinAllowedInternalVersion, m_fMaxAllowedInternalVersion;
    KCVersion m_fMinAllowedAPIVersion, m_fMaxAllowedAPIVersion;
    KCFixedString<63> m_FolderIndicator{"V13PluginFolder"};
    KCFixedString<63> m_BranchName;
    uint32_t m_SearchDepth = 0;
    short m_PrivateScanViewResID = 1004;
    bool m_GetScanFromRedis = false;
    bool m_CheckInternalVersions = true;
    bool m_DisplayLocateDialog = true;
    bool m_LinuxProcessCode64Required = false;
};

} // namespace KSC
} // namespace kvKelvoV13_1_0_186
