/*
 * Implements the records of presets and their stores: comparison, deep copies of the setups,
 * flags, and a log of renames and file moves shared by the whole process. AddMove appends a
 * function to the log, and each record counts how many entries it has followed. FollowMoves
 * applies the rest in order, so a record must call it before its name or path is relied on.
 */
#include "Presets/PresetInfo.h"

#include "Core/Version.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <utility>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

std::mutex g_MovesLock;
// Entries are only appended, so the count in a record stays a valid position in this list.
std::vector<std::function<void(CPresetInfo&)>> g_Moves; // by all instances, since the process began
// A copy of the list's size that can be read without the lock; it is set after the entry is in
// place.
std::atomic<size_t> g_NumMoves = 0;

void Add(std::function<void(CPresetInfo&)> move) {
    const std::lock_guard guard(g_MovesLock);
    g_Moves.push_back(std::move(move));
    g_NumMoves = g_Moves.size();
}

/// A file may hold presets of one name for several plug-ins.
bool IsOfOneType(KCFourCC a, KCFourCC b) { return a == b || a == KCFourCC() || b == KCFourCC(); }

} // namespace

bool CPresetsFileInfo::IsValidPresetFile() const {
    return m_Section != eSectionNone && IsValidFormat(m_Format) && IsExist();
}

EPresetsFormat CPresetsFileInfo::SwitchFormat(EPresetsFormat format) {
    switch (format) {
    case eFormatOld1: return eFormatOld2;
    case eFormatOld2: return eFormatOld1;
    default: return eFormatNone;
    }
}

bool CPresetsFileInfo::operator==(const CPresetsFileInfo& other) const {
    if (!IsValidPresetFile()) return true;
    if (m_Section == eSectionFactory && other.m_Section == eSectionFactory) {
        // Two versions of one bundle hold the same presets.
        const KCFixedString<1023> path = GetPathString();
        const uint64_t bundle = path.find(".bundle");
        // Only the text before ".bundle" is compared: "/P/Foo.bundle/1" and "/P/Foo.bundle/2"
        // share "/P/Foo" and are equal, even if their formats differ.
        if (bundle != path.npos &&
            other.GetPathString().view().substr(0, bundle) == path.view().substr(0, bundle))
            return true;
    }
    if (!other.IsValidPresetFile() || m_Section != other.m_Section || m_Format != other.m_Format)
        return false;
    return m_Section == eSectionFactory || KCStPath::operator==(other);
}

CPresetInfo::CPresetInfo(const CPresetInfo& other)
    : CPresetsFileInfo(other), m_Header(other.m_Header), m_ShellMessage(other.m_ShellMessage) {
    CopyPresetData(other.m_Setups);
}

CPresetInfo& CPresetInfo::operator=(const CPresetInfo& other) {
    // Without this test a self-assignment would delete the setups it is about to copy.
    if (this == &other) return *this;
    ClearPresetData();
    CopyPresetData(other.m_Setups);
    CopyMembers(other);
    return *this;
}

CPresetInfo& CPresetInfo::operator=(const CPresetsFileInfo& file) {
    MembersDefaults();
    CPresetsFileInfo::operator=(file);
    return *this;
}

CPresetInfo::~CPresetInfo() { ClearPresetData(); }

void CPresetInfo::TakeOver(CPresetInfo& other) {
    if (this == &other) return;
    ClearPresetData();
    // This list was just emptied, so the swap leaves `other` without setups and each setup with
    // one owner.
    m_Setups.swap(other.m_Setups);
    CopyMembers(other);
}

CPresetInfo CPresetInfo::GetHeader() const {
    CPresetInfo header;
    header.CopyMembers(*this);
    return header;
}

void CPresetInfo::CopyMembers(const CPresetInfo& other) {
    CPresetsFileInfo::operator=(other);
    // The number of followed moves travels with the name and path it belongs to, so the copy later
    // applies only the moves that these have not seen.
    m_Header = other.m_Header;
    m_ShellMessage = other.m_ShellMessage;
    m_ChosenMenuItemType = other.m_ChosenMenuItemType;
}

void CPresetInfo::MembersDefaults() {
    ClearPresetData();
    // Also sets the move count to the present one, so earlier renames are not applied to whatever
    // the record holds next.
    m_Header = {};
    m_ChosenMenuItemType = eMenuLoadPreset;
}

// ---- Where it is stored now ----

size_t CPresetInfo::CountMoves() { return g_NumMoves; }

void CPresetInfo::FollowMoves() {
    // The usual case, with nothing new, is settled without taking the lock.
    if (m_Header.m_NumMoves == g_NumMoves) return;
    const std::lock_guard guard(g_MovesLock);
    // Order matters: after "A" became "B" and "B" became "C", a record of "A" reaches "C" only
    // through both entries. The lock is held meanwhile and is not recursive, so an entry must not
    // call FollowMoves, SetPresetName or AddMove.
    for (; m_Header.m_NumMoves < g_Moves.size(); ++m_Header.m_NumMoves) g_Moves[m_Header.m_NumMoves](*this);
}

void CPresetInfo::AddMove(const CPresetInfo& former, const KCFixedString<127>& name,
                          const KCFixedString<127>& next) {
    // Everything is captured by value, because the entry runs long after `former` and the names
    // may be gone.
    Add([=, file = FM::KCStPath(former), old = former.GetPresetName(), type = former.GetGenericType(),
         group = former.GetGroupInFile()](CPresetInfo& held) {
        if (!held.KCStPath::operator==(file) || !IsOfOneType(held.GetGenericType(), type)) return;
        // Example: "Lead" is renamed to "Bass", and the deleted "Bass" is to be called "Bass 2". A
        // record of "Bass" becomes "Bass 2" and one of "Lead" becomes "Bass"; the else keeps a
        // record from being renamed twice by one entry. A record that knows no group in the file
        // matches the old name in any group.
        if (held.GetPresetName() == name)
            held.m_Header.m_PresetName = next;
        else if (held.GetPresetName() == old && (!held.GetGroupInFile() || held.GetGroupInFile() == group))
            held.m_Header.m_PresetName = name;
    });
}

void CPresetInfo::AddMove(const FM::KCStPath& from, const FM::KCStPath& to) {
    Add([=](CPresetInfo& held) {
        if (held.KCStPath::operator==(to))
            held.KCStPath::Clear(); // that file was deleted
        else if (held.KCStPath::operator==(from))
            held.KCStPath::operator=(to);
    });
}

// ---- Its properties ----

void CPresetInfo::GetVST24SideChainActive(signed char& active) const {
    if (m_Header.m_SideChainActive == 0 || m_Header.m_SideChainActive == 1)
        active = m_Header.m_SideChainActive;
}

void CPresetInfo::SetFlag(EPresetInfoFlags flag, bool on) {
    // The enum holds bit numbers, not masks: eFlagReadOnly is 4 and gives the mask 16.
    const uint32_t bit = uint32_t{1} << flag;
    m_Header.m_Flags = on ? m_Header.m_Flags | bit : m_Header.m_Flags & ~bit;
}

EPresetSection CPresetInfo::ConvertCategoryTypeToPresetSection(const std::string& name) {
    // The search starts after eSectionNone, which shares its text with eSectionFactory; so
    // "Factory" gives eSectionFactory.
    for (int section = eSectionExternalFile; section <= eSectionCloud; ++section)
        if (name == GetPresetSectionName(EPresetSection(section))) return EPresetSection(section);
    return eSectionNone;
}

bool CPresetInfo::IsLessVersion(const char* version, unsigned int parts) const {
    return KCVersion::less(m_Header.m_PluginVersion.c_str(), version, parts);
}

bool CPresetInfo::IsSamePresetName(const CPresetInfo& a, const CPresetInfo& b) {
    return a.GetPresetName() == b.GetPresetName() && !a.IsSeperator() && !a.IsDummyTitle();
}

bool CPresetInfo::IsSamePreset(const CPresetInfo& a, const CPresetInfo& b, bool compareData) {
    const KSHeader& x = a.m_Header;
    const KSHeader& y = b.m_Header;
    // Lists show another group once a preset is alone in its file.
    const bool isOfOneGroup = x.m_GroupInFile && y.m_GroupInFile ? x.m_GroupInFile == y.m_GroupInFile
                                                                 : x.m_GroupType == y.m_GroupType;
    // The last comparison is the one inherited from CPresetsFileInfo, so it concerns the stores
    // alone.
    if (!(x.m_PresetName == y.m_PresetName && isOfOneGroup && x.m_ResourceType == y.m_ResourceType && a == b))
        return false;
    if (!compareData) return true;
    // Two presets without setups count as equal; a preset with setups never equals one without.
    if (a.m_Setups.empty() || b.m_Setups.empty()) return a.m_Setups.empty() && b.m_Setups.empty();
    const auto activeSetup = [](const CPresetInfo& preset) -> const sPresetData& {
        // A single setup is taken whatever the preset names as active: "SETUP_B" would give index
        // 1, past the end of a list of one.
        return *preset.m_Setups[preset.m_Setups.size() > 1 ? preset.GetActiveSetupIndex() : 0];
    };
    return sPresetData::IsSameData(activeSetup(a), activeSetup(b));
}

bool CPresetInfo::IsSameSpecificPreset(const CPresetInfo& a, const CPresetInfo& b) {
    if (a.m_Setups.empty() || a.m_Setups.size() != b.m_Setups.size()) return false;
    if (a.m_Setups[0]->m_PluginSpecific.empty()) return true;
    if (b.m_Setups[0]->m_PluginSpecific.empty()) return false;
    const sPluginSpecific& wanted = *b.m_Setups[0]->m_PluginSpecific[0];
    for (const sPresetData* setup : a.m_Setups)
        for (const sPluginSpecific* block : setup->m_PluginSpecific)
            if (*block == wanted) return true;
    return false;
}

sPresetData* CPresetInfo::GetSetupPresetData(EPluginSetup setup) {
    // The cast is sound because this object is not const here; both versions share one search.
    return const_cast<sPresetData*>(SetupPresetData(setup));
}

const sPresetData* CPresetInfo::SetupPresetData(EPluginSetup setup) const {
    for (const sPresetData* data : m_Setups)
        if (data->IsFor(setup)) return data;
    return nullptr;
}

void CPresetInfo::ClearPresetData() {
    for (const sPresetData* setup : m_Setups) delete setup;
    m_Setups.clear();
}

void CPresetInfo::CopyPresetData(const std::vector<sPresetData*>& setups) {
    // With the room reserved, push_back cannot fail after `new` and lose the copy.
    m_Setups.reserve(m_Setups.size() + setups.size());
    for (const sPresetData* setup : setups) m_Setups.push_back(new sPresetData(*setup));
}

void CPresetInfo::SetAllLoadFlags(bool load) {
    for (sPresetData* setup : m_Setups) {
        setup->SetLoadParams(true);
        for (sPluginSpecific* block : setup->m_PluginSpecific) block->SetLoadData(load);
    }
}

void ClearPresetInfoPtrVec(std::vector<CPresetInfo*>& presets) {
    // Each pointer must come from `new` and stand in one owning list only, or it would be deleted
    // twice.
    for (const CPresetInfo* preset : presets) delete preset;
    presets.clear();
}

} // namespace kvKelvoV13_1_0_186::Preset
