#pragma once

#include "Components/ProcCodeDesc.h"
#include "Core/Base64.h"
#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Core/Version.h"
#include "Files/Path.h"
#include "XML/XMLable.h"

#include <vector>

class cALGORITHM;

namespace kvKelvoV13_1_0_186 {

class KCPluginUniqueID;
class KTResContainerType;

/// The kind of plug-in file that a component was found in.
enum PluginShellType : int {
    UnknownPluginType = 0,
    KelvoPlugin = 1,
    VSTPlugin = 2,
    KelvoUtility = 3,
    KPAPIShell = 4
};
enum EPluginInstanceType : int { eInitPluginForTest = 0, eInitPlugin = 1 };

/// One component of a plug-in file: the same processing in mono, in stereo, for one host format or another.
class KELVO_API KelvoComponentInfo {
public:
    /// The category and the process code take no part.
    bool operator==(const KelvoComponentInfo& other) const;
    /// Ignores what a host may change after a scan: affiliation, external version, class and flags.
    bool CompareForCachePurpose(const KelvoComponentInfo& other) const;
    /// -1, 0 or 1.
    static int64_t CompareName(const KelvoComponentInfo& a, const KelvoComponentInfo& b);
    static bool IsNameBefore(const KelvoComponentInfo& a, const KelvoComponentInfo& b);
    static bool SortByNameAndSubCompPredicate(const KelvoComponentInfo& a, const KelvoComponentInfo& b);
    static KCFixedString<63> TypeToString(PluginShellType type);

    static constexpr uint64_t kIsVirtualInstrument = 1;

    PluginShellType PluginType = KelvoPlugin;
    FM::KCStPath pluginFilePath;
    KCFourCC componentType;
    KCFourCC componentSubType;
    KCFourCC componentAffiliation{"ksKV"};
    KCFixedString<63> shortName;
    KCFixedString<63> baseShortName; ///< before the channels were added to the name
    KCVersion pluginInternalVersion;
    KCVersion pluginAPIVersion;
    EPluginInstanceType ePluginInstanceType = eInitPlugin;
    ProcessMemory::CProcCodeDesc compProcCodeDesc;
    KCFixedString<63> vendorName{"Kelvo"};
    KCFixedString<63> categoryName;
    KC16BytesID VST_class_ID;
    KCVersion pluginExternalVersion; ///< the one that users see
    uint64_t componentFlags = 0;
    bool AudioSuiteDisabledHandle = true;
};

KELVO_API XML::CXMLElement* Write_KelvoComponentInfo_ToXML(const KelvoComponentInfo& info,
                                                           XML::CXMLElement* element);
KELVO_API void Read_KelvoComponentInfo_FromXML(XML::CXMLElement* element, KelvoComponentInfo& info);

/// Appends the channels to a name: "Mono", "Stereo", "Mono/Stereo", "5.1" and so on, shorter where room is
/// short.
KELVO_API void AddMonoStereoToPluginName(KCFixedStringBase& name, unsigned numInputs, unsigned numOutputs);

class KELVO_API KCKelvoComponentInfoList : public CXMLable {
public:
    static constexpr size_t kNotFound = 0xFFFFFFFF;

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    /// Appends.
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    void Add(const KelvoComponentInfo& info) { m_Infos.push_back(info); }
    /// Puts the others in front.
    void Add(const KCKelvoComponentInfoList& others);
    /// Names that mention ARA stay as they are.
    void AddMonoStereoToNames();
    void AdjustToTovrin(KCFourCC type, int offset, const char* suffix);
    void Clear() { m_Infos.clear(); }
    bool Empty() const { return m_Infos.empty(); }
    /// Appends copies to the other list.
    void FilterByComponentType(KCFourCC type, KCKelvoComponentInfoList& out) const;
    /// Returns how many were removed.
    size_t FilterOut(KCFourCC type);
    size_t GetNumComponents() const { return m_Infos.size(); }
    size_t GetKelvoComponentIndex(KCFourCC subType) const;
    size_t GetKelvoComponentIndexByID(const KCPluginUniqueID& id) const;
    KelvoComponentInfo& GetKelvoComponentInfo(unsigned index) { return m_Infos[index]; }
    int GetKelvoComponentInfo(KCFourCC type, KCFourCC subType, KelvoComponentInfo& out) const;
    void RemoveSubComponentInfo(KCFourCC subType);
    void RemoveKelvoComponentInfo(unsigned index);
    void Sort();
    std::vector<KelvoComponentInfo>& GetCompInfoVec() { return m_Infos; }
    const std::vector<KelvoComponentInfo>& GetCompInfoVec() const { return m_Infos; }
    std::vector<KelvoComponentInfo>::iterator end() { return m_Infos.end(); }

private:
    std::vector<KelvoComponentInfo> m_Infos;
};

/// A component together with what the host side knows of its running instance.
struct PluginInstance : KelvoComponentInfo {
    KTResContainerType* m_ResContainer = nullptr;
    cALGORITHM* m_Algorithm = nullptr;
};

} // namespace kvKelvoV13_1_0_186
