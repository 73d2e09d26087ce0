#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Files/Path.h"
#include "Params/PluginSetup.h"
#include "Presets/PresetEnums.h"

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace Utils {
class KCStMemObj;
}
namespace XML {
class CXMLElement;
}

/// Presets in memory, wherever they come from: files, resources, the host's project or the undo history.
namespace Preset {

struct sPluginSpecific;
struct sPresetData;

/// One store of presets: the file, or the container whose "Presets" resource it is.
class KELVO_API CPresetsFileInfo : public FM::KCStPath {
public:
    CPresetsFileInfo() = default;
    explicit CPresetsFileInfo(const FM::KCStPath& path) : KCStPath(path) {}
    CPresetsFileInfo(const CPresetsFileInfo&) = default;
    CPresetsFileInfo& operator=(const CPresetsFileInfo&) = default;

    /// The path exists and says where its presets belong.
    bool IsValidPresetFile() const;
    /// This library can read it.
    bool IsFileFormatSupported() const { return m_Format >= eFormatResource && m_Format <= eFormatYAMLFile; }
    static bool IsValidFormat(EPresetsFormat format) {
        return format >= eFormatOld2 && format <= eFormatYAMLFile;
    }
    static EPresetsFormat SwitchFormat(EPresetsFormat format);

    /// Whether presets of the two stores may be the same ones. A store that is no valid preset file equals
    /// every other, and so do all factory stores of one format.
    bool operator==(const CPresetsFileInfo& other) const;
    bool operator!=(const CPresetsFileInfo& other) const { return !(*this == other); }

    bool m_ReadOnly = false;
    EPresetSection m_Section = eSectionNone;
    EPresetSection m_LoadMenuSection = eSectionNone; ///< under which the load menu shows them
    EPresetsFormat m_Format = eFormatNone;
    std::string m_XMLText; ///< the presets themselves, for `eFormatXMLText`
};

/// One preset: its store, its names and flags, and the data of each setup.
///
/// It owns its setups, and copies are deep. Where an operation asks for a setup, the first one counts that is
/// this setup or belongs to none. Texts that are too long are cut.
class KELVO_API CPresetInfo : public CPresetsFileInfo {
public:
    CPresetInfo() = default;
    explicit CPresetInfo(const CPresetsFileInfo& file) : CPresetsFileInfo(file) {}
    /// Forgets which menu item chose the preset and the external file it came from.
    CPresetInfo(const CPresetInfo& other);
    /// Keeps this record's external file.
    CPresetInfo& operator=(const CPresetInfo& other);
    /// An empty preset of that store; the shell message and the external file stay.
    CPresetInfo& operator=(const CPresetsFileInfo& file);
    ~CPresetInfo() override;
    /// As an assignment, but the setups move over; `other` keeps the rest.
    void TakeOver(CPresetInfo& other);
    /// A copy without the setups.
    CPresetInfo GetHeader() const;
    /// Empties the preset, but not its store, its shell message and its external file.
    void MembersDefaults();

    // "Save" writes over the preset that the window names, or beside the others once that is gone. So records
    // follow when any instance renames presets and files; `CPresetAPI` does it before it looks for one.
    void FollowMoves();
    /// The preset is called `name` now. Another one that had this name was deleted, and is called `next`.
    static void AddMove(const CPresetInfo& former, const KCFixedString<127>& name,
                        const KCFixedString<127>& next);
    /// Of a file.
    static void AddMove(const FM::KCStPath& from, const FM::KCStPath& to);

    const KCFixedString<127>& GetPresetName() const { return m_Header.m_PresetName; }
    const KCFixedString<127>& GetPresetAction() const { return m_Header.m_PresetAction; }
    const KCFixedString<15>& GetPresetVersion() const { return m_Header.m_PresetVersion; }
    const KCFixedString<127>& GetGroupType() const { return m_Header.m_GroupType; }
    /// The group that the file itself gives a preset of a list, which may show another one. Without it the
    /// record comes from elsewhere.
    const std::optional<KCFixedString<127>>& GetGroupInFile() const { return m_Header.m_GroupInFile; }
    const KCFixedString<127>& GetGroupName() const { return m_Header.m_GroupName; }
    const KCFixedString<127>& GetPluginName() const { return m_Header.m_PluginName; }
    const KCFixedString<15>& GetPluginSubComp() const { return m_Header.m_PluginSubComp; }
    const KCFixedString<63>& GetPluginVersion() const { return m_Header.m_PluginVersion; }
    const KCFixedString<127>& GetInfoString() const { return m_Header.m_InfoString; }
    const KCFixedString<511>& GetShellMessage() const { return m_ShellMessage; }
    KCFourCC GetGenericType() const { return m_Header.m_GenericType; }
    /// The slot in its store; all bits set while unknown.
    size_t GetPresetIndex() const { return m_Header.m_PresetIndex; }
    EMenuItemType GetChosenMenuItemType() const { return m_ChosenMenuItemType; }
    bool IsChosenInPart() const {
        return m_ChosenMenuItemType == eMenuLoadPluginSpecific ||
               m_ChosenMenuItemType == eMenuLoadParametersOnly;
    }
    KCFixedString<31> GetResourceType() const { return m_Header.m_ResourceType; }
    short GetResID() const { return m_Header.m_ResID; }
    /// Leaves the argument when the preset doesn't say.
    void GetVST24SideChainActive(signed char& active) const;
    FM::KCStPath& GetExternalPresetFilePath() { return m_ExternalPresetFilePath; }
    const FM::KCStPath& GetExternalPresetFilePath() const { return m_ExternalPresetFilePath; }
    /// "SETUP_A" or "SETUP_B", when the preset says.
    const KCFixedString<15>& GetActiveSetup() const { return m_Header.m_ActiveSetup; }
    int GetActiveSetupIndex() const { return m_Header.m_ActiveSetup == "SETUP_B" ? 1 : 0; }

    /// Means the preset that has this name now.
    void SetPresetName(const KCFixedStringBase& name) {
        FollowMoves();
        m_Header.m_PresetName = name;
    }
    /// Null empties a text.
    void SetPresetName(const char* name) { SetPresetName(KCFixedString<127>(name)); }
    void SetPresetAction(const char* action) { m_Header.m_PresetAction = action; }
    void SetPresetVersion(const char* version) { m_Header.m_PresetVersion = version; }
    void SetGroupType(const char* type) { m_Header.m_GroupType = type; }
    void SetGroupInFile(const KCFixedString<127>& group) { m_Header.m_GroupInFile = group; }
    void SetGroupName(const char* name) { m_Header.m_GroupName = name; }
    void SetPluginName(const char* name) { m_Header.m_PluginName = name; }
    void SetPluginSubComp(const char* subComp) { m_Header.m_PluginSubComp = subComp; }
    void SetPluginVersion(const char* version) { m_Header.m_PluginVersion = version; }
    void SetInfoString(const char* info) { m_Header.m_InfoString = info; }
    void SetShellMessage(const char* message) { m_ShellMessage = message; }
    void SetGenericType(KCFourCC type) { m_Header.m_GenericType = type; }
    void SetPresetIndex(size_t index) { m_Header.m_PresetIndex = index; }
    void SetChosenMenuItemType(EMenuItemType type) { m_ChosenMenuItemType = type; }
    void SetResourceType(const char* type) { m_Header.m_ResourceType = type; }
    void SetResID(short id) { m_Header.m_ResID = id; }
    void SetVST24SideChainActive(signed char active) { m_Header.m_SideChainActive = active; }
    void SetExternalPresetFilePath(const FM::KCStPath& path) { m_ExternalPresetFilePath = path; }
    void SetActiveSetup(const char* setup) { m_Header.m_ActiveSetup = setup; }

    bool GetFlag(EPresetInfoFlags flag) const { return m_Header.m_Flags >> flag & 1; }
    void SetFlag(EPresetInfoFlags flag, bool on);
    bool IsSeperator() const { return GetFlag(eFlagSeparator); }
    bool IsDummyTitle() const { return GetFlag(eFlagDummyTitle); }
    bool IsLocked() const { return GetFlag(eFlagLocked) || KCStPath::IsLocked(); }
    bool IsDisabled() const { return GetFlag(eFlagDisabled); }
    bool IsReadOnly() const { return GetFlag(eFlagReadOnly) || m_ReadOnly; }

    const char* GetPresetCategoryType() const { return GetPresetSectionName(m_Section); }
    const char* GetPresetMenuCategoryType() const { return GetPresetSectionName(m_LoadMenuSection); }
    /// A text that names no section gives `eSectionNone`.
    static EPresetSection ConvertCategoryTypeToPresetSection(const std::string& name);
    bool IsFromFactoryOrDynamicFactorySections() const {
        return m_Section == eSectionFactory || m_Section == eSectionDynamicFactory;
    }
    bool IsLoadedFromHost() const { return m_Section == eSectionHostPresetChunk; }
    bool IsLoadedFromHostOrDefaultPreset() const {
        return IsLoadedFromHost() || m_Section == eSectionStartup;
    }
    bool IsMIDI() const { return IsMIDI(m_Header.m_PresetName.view()); }
    /// The ending makes a preset a MIDI map.
    static bool IsMIDI(std::string_view name) { return name.ends_with(" [MIDI]"); }
    /// Compares the first parts of the version of the plug-in that saved the preset.
    bool IsLessVersion(const char* version, unsigned int parts) const;
    /// Its real-world values were written for the old conversion of text to numbers.
    bool IsStringToDoubleObsoleteVersion() const { return IsLessVersion("11.0.0", 3); }

    /// The order by resource number.
    static bool CompareIDs(const CPresetInfo& a, const CPresetInfo& b) { return a.GetResID() < b.GetResID(); }
    static bool CompareIDsPtr(const CPresetInfo* a, const CPresetInfo* b) { return CompareIDs(*a, *b); }
    static bool IsSamePresetName(const CPresetInfo& a, const CPresetInfo& b);
    /// By name, group and store; on request also by the data of the active setup.
    static bool IsSamePreset(const CPresetInfo& a, const CPresetInfo& b, bool compareData);
    /// Whether a setup of `a` has a block like the first one of `b`.
    static bool IsSameSpecificPreset(const CPresetInfo& a, const CPresetInfo& b);

    std::vector<sPresetData*>& GetPresetDataVec() { return m_Setups; }
    const std::vector<sPresetData*>& GetPresetDataVec() const { return m_Setups; }
    /// Appends the setup, which belongs to the preset from now on.
    void SetPresetData(sPresetData* setup) { m_Setups.push_back(setup); }
    /// Null when there is none for this setup.
    sPresetData* GetSetupPresetData(EPluginSetup setup);
    const sPresetData* SetupPresetData(EPluginSetup setup) const;
    void ClearPresetData();
    /// Appends copies.
    void CopyPresetData(const std::vector<sPresetData*>& setups);
    /// Makes every setup load its parameters, and every block its data or not.
    void SetAllLoadFlags(bool load);

    // The plug-in's own blocks of a setup, by index, tag name or id. Of several blocks with one id the last
    // one is meant, of several with one tag name the first. Without a block: null, an empty text or
    // ePluginSpecifcNotExisting.

    /// Copies the data, but takes over an XML element. A preset without such a setup drops the block and
    /// returns 0; an id that the setup has already gives eDuplicatePluginSpecificTag.
    int AddPluginSpecifcData(const void* data, size_t size, const KCFixedStringBase& name, int id,
                             EPluginSpecificDataTypes type, EPluginSetup setup,
                             EEndianityCorrection correction);
    int AddPluginSpecifcDescriptor_Index(int index, const KCFixedString<63>& name,
                                         const KCFixedString<1023>& value, EPluginSetup setup) {
        return AddDescriptor(FindPluginSpecific_Index(index, setup), name, value);
    }
    template <class Tag>
    int AddPluginSpecifcDescriptor_Tag(const Tag& tag, const KCFixedString<63>& name,
                                       const KCFixedString<1023>& value, EPluginSetup setup) {
        return AddDescriptor(FindPluginSpecific_Tag(tag, setup), name, value);
    }
    /// Looks through all setups that match. Always 0.
    int AddPluginSpecifcFlag(const KCFixedString<63>& tagName, EPluginSpecificFlags flag, EPluginSetup setup);
    /// eDeletePluginSpecifcFailed unless each setup that matches lost one block.
    int RemovePluginSpecificData(int index, EPluginSetup setup);

    sPluginSpecific* FindPluginSpecific_Index(int index, EPluginSetup setup) const;
    sPluginSpecific* FindPluginSpecific_Tag(const KCFixedString<63>& tagName, EPluginSetup setup) const;
    sPluginSpecific* FindPluginSpecific_Tag(int id, EPluginSetup setup) const;
    int GetNumPluginSpecificData(EPluginSetup setup) const;
    /// The last index of each tag name.
    std::map<KCFixedString<63>, int> GetPluginSpecificIndexMap(EPluginSetup setup) const;

    KCFixedString<255> GetPluginSpecificName_Index(int index, EPluginSetup setup) const;
    KCFixedString<255> GetPluginSpecificName_Tag(int id, EPluginSetup setup) const;
    KCFixedString<255> GetPluginSpecificMenuItemString_Index(int index, EPluginSetup setup) const;
    int SetPluginSpecificMenuItemString_Index(int index, const KCFixedString<63>& text, EPluginSetup setup);
    KCFixedString<255> GetPluginSpecificDescriptor_Index(const KCFixedString<63>& name, int index,
                                                         EPluginSetup setup) const {
        return GetDescriptor(FindPluginSpecific_Index(index, setup), name);
    }
    template <class Tag>
    KCFixedString<255> GetPluginSpecificDescriptor_Tag(const KCFixedString<63>& name, const Tag& tag,
                                                       EPluginSetup setup) const {
        return GetDescriptor(FindPluginSpecific_Tag(tag, setup), name);
    }

    /// The data of a block; what waits in a file is read now. eDataFormatNotSupported: this type of block
    /// has no such form.
    ///
    /// The element stays the block's. Other types of block leave `out` and return 0.
    static int GetPluginSpecificData(sPluginSpecific& block, XML::CXMLElement*& out);
    /// Texts only, up to the first zero byte; an empty one gives ePluginSpecifcNotExisting.
    static int GetPluginSpecificData(sPluginSpecific& block, KCFixedStringBase& out);
    static int GetPluginSpecificData(sPluginSpecific& block, Utils::KCStMemObj& out);
    /// Decompresses compressed data, and corrects the order of its bytes. After an error the buffer is as it
    /// was.
    static int GetPluginSpecificData(sPluginSpecific& block, void* buffer, size_t size,
                                     EEndianityCorrection correction);

    template <class Out> int GetPluginSpecificData_Index(int index, Out& out, EPluginSetup setup) const {
        return GetDataOf(FindPluginSpecific_Index(index, setup), out);
    }
    int GetPluginSpecificData_Index(int index, void* buffer, size_t size, EEndianityCorrection correction,
                                    EPluginSetup setup) const {
        return GetDataOf(FindPluginSpecific_Index(index, setup), buffer, size, correction);
    }
    template <class Tag, class Out>
    int GetPluginSpecificData_Tag(const Tag& tag, Out& out, EPluginSetup setup) const {
        return GetDataOf(FindPluginSpecific_Tag(tag, setup), out);
    }
    int GetPluginSpecificData_Tag(int id, void* buffer, size_t size, EEndianityCorrection correction,
                                  EPluginSetup setup) const {
        return GetDataOf(FindPluginSpecific_Tag(id, setup), buffer, size, correction);
    }
    int GetPluginSpecificData_Tag(const KCFixedString<63>& tagName, void* buffer, size_t size,
                                  EPluginSetup setup) const {
        return GetDataOf(FindPluginSpecific_Tag(tagName, setup), buffer, size, eKeepEndianity);
    }

private:
    struct KSHeader {
        KCFixedString<127> m_PresetName;
        KCFixedString<127> m_PresetAction;
        uint32_t m_Flags = 0;
        KCFixedString<15> m_PresetVersion;
        KCFixedString<127> m_GroupType;
        std::optional<KCFixedString<127>> m_GroupInFile;
        KCFixedString<127> m_GroupName;
        KCFixedString<127> m_PluginName;
        KCFixedString<15> m_PluginSubComp;
        KCFixedString<63> m_PluginVersion;
        KCFixedString<127> m_InfoString;
        KCFixedString<15> m_ActiveSetup;
        size_t m_PresetIndex = ~size_t{0};
        KCFourCC m_GenericType;
        KCFixedString<31> m_ResourceType = "Presets";
        short m_ResID = -1;
        signed char m_SideChainActive = -1; // not recorded
        size_t m_NumMoves = CountMoves();   // that it has followed
    };

    static size_t CountMoves();
    static int AddDescriptor(sPluginSpecific* block, const KCFixedStringBase& name,
                             const KCFixedStringBase& value);
    static KCFixedString<255> GetDescriptor(const sPluginSpecific* block, const KCFixedStringBase& name);
    template <class... Out> static int GetDataOf(sPluginSpecific* block, Out&&... out) {
        return block ? GetPluginSpecificData(*block, out...) : ePluginSpecifcNotExisting;
    }
    /// Everything but the setups and the external file.
    void CopyMembers(const CPresetInfo& other);

    std::vector<sPresetData*> m_Setups;
    KSHeader m_Header;
    KCFixedString<511> m_ShellMessage;
    EMenuItemType m_ChosenMenuItemType = eMenuLoadPreset;
    FM::KCStPath m_ExternalPresetFilePath;
};

/// Deletes the presets of a vector that owns them, and empties it.
KELVO_API void ClearPresetInfoPtrVec(std::vector<CPresetInfo*>& presets);

/// A list that owns its presets.
struct KSOwnedPresets : std::vector<CPresetInfo*> {
    KSOwnedPresets() = default;
    KSOwnedPresets(const KSOwnedPresets&) = delete;
    KSOwnedPresets& operator=(const KSOwnedPresets&) = delete;
    ~KSOwnedPresets() { ClearPresetInfoPtrVec(*this); }
};

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
