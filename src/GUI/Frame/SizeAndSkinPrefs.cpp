/*
 * Stores GUI sizes and skins in two small XML files with one shared layout, described by
 * `KSPreferenceFile`. Nothing is cached: a read parses the whole file, and a write parses it,
 * changes one entry and writes it all back. Writers therefore hold the class's mutex and the lock
 * against other processes from the read to the write, or another entry could be lost.
 */
#include "GUI/Frame/SizeAndSkinPrefs.h"

#include "Algorithm/Algorithm.h"
#include "Core/Convert.h"
#include "Files/Path.h"
#include "Files/UserFilesLock.h"
#include "XML/TreeBuilder.h"

#include <algorithm>
#include <mutex>

namespace {

/// A file of texts, each in an element with its key as an attribute.
struct KSPreferenceFile {
    const char* name;
    const char *root, *entry, *key;

    FM::KCStPath Path() const { return {eUserDomain, eKelvoPreferencesFolder, name}; }

    /// What can't be read is left out.
    void Read(XML::CXMLElement& tree) const {
        XML::CXMLTreeBuilder(tree).BuildFromFile(Path());
        // After a failed read the tree has no name; with the root's name, `Write` can still start
        // a new file from it.
        if (tree.m_Name.empty()) tree.m_Name = root;
    }
    XML::CXMLElement* Find(const XML::CXMLElement& tree, const KCFixedStringBase& wanted) const {
        KCFixedString<63> found;
        for (XML::CXMLElement* child : tree.m_SubElements)
            if (child->GetAttrib(key, found) && found == wanted) return child;
        return nullptr;
    }
    // Changes the first entry with this key or appends one, so repeated writes add no duplicates.
    void Write(XML::CXMLElement& tree, const KCFixedStringBase& which, const char* text) const {
        XML::CXMLElement* child = Find(tree, which);
        if (!child) {
            child = tree.Add(entry);
            child->AddAttrib(key, which.c_str());
        }
        child->m_Text = text;
        XML::CXMLTreeBuilder(tree).WriteToDataFork(Path());
    }
};
// These names are the file format: with another spelling, entries stored earlier are no longer
// found.
constexpr KSPreferenceFile kSizes{"SizesPreferences", "GuiSizes", "Alg", "Type"};
constexpr KSPreferenceFile kSkins{"SkinPreferences", "Skins", "alg", "name"};

} // namespace

std::shared_mutex GuiSizes::m_RWMutex, Skins::m_RWMutex;

const GuiSizes& GuiSizes::getInstance() {
    static const GuiSizes sizes;
    return sizes;
}

double GuiSizes::ReadGuiSizeFromPrefs(const KCFixedStringBase& algType) const {
    const std::shared_lock lock(m_RWMutex);
    XML::CXMLElement tree;
    ReadGuiSizeXMLPrefs(tree);
    const XML::CXMLElement* size = kSizes.Find(tree, algType);
    if (!size) size = kSizes.Find(tree, KCFixedString<15>("AllPlugins"));
    const double factor = size ? KUStod(size->m_Text.c_str()) : 1;
    // A useless factor is replaced, not clamped: a stored 8 gives 1, not 4. NaN fails both
    // comparisons and gives 1 as well.
    return IsUseful(factor) ? factor : 1;
}

void GuiSizes::WriteGuiSizeToPrefs(const KCFixedStringBase& key, double factor, bool startFresh) const {
    // Both writers take the mutex first and the lock between processes second; keep this order.
    const std::lock_guard lock(m_RWMutex);
    const FM::KCUserFilesLock otherProcesses;
    // Named here because a fresh start skips the read that would name it.
    XML::CXMLElement tree(kSizes.root);
    if (!startFresh) ReadGuiSizeXMLPrefs(tree);
    kSizes.Write(tree, key, FormatFixed(factor).c_str());
}

// Takes no lock itself: its callers here already hold the mutex, which must not be locked twice by
// one thread.
void GuiSizes::ReadGuiSizeXMLPrefs(XML::CXMLElement& root) const { kSizes.Read(root); }

const Skins& Skins::getInstance() {
    static const Skins skins;
    return skins;
}

bool Skins::ReadSkinFromPrefs(KCFixedStringBase& skin, KCFixedString<63> algName) const {
    const std::shared_lock lock(m_RWMutex);
    XML::CXMLElement tree;
    ReadSkinXMLPrefs(tree);
    const XML::CXMLElement* found = kSkins.Find(tree, algName);
    if (found) skin = found->m_Text.c_str();
    return found != nullptr;
}

void Skins::WriteSkinToPrefs(const char* skin, KCFixedString<63> algName) const {
    const std::lock_guard lock(m_RWMutex);
    const FM::KCUserFilesLock otherProcesses;
    XML::CXMLElement tree;
    ReadSkinXMLPrefs(tree);
    kSkins.Write(tree, algName, skin);
}

void Skins::WriteSkinToPrefs(double skin, cALGORITHM* alg) const {
    const KCFixedString<31> name = GetSkinNameByNum(skin, alg);
    if (!name.empty()) WriteSkinToPrefs(name.c_str(), alg->GetAlgName());
}

void Skins::SetSkinFromPrefs(uint64_t param, cALGORITHM* alg) const {
    KCFixedString<31> name;
    sCONTROL_PARAM* const target = alg->GetParam(param);
    if (!target || !ReadSkinFromPrefs(name, alg->GetAlgName())) return;
    // A stored name that the plug-in no longer has selects skin 0.
    target->SetRealWorldAndUpdate(GetSkinNumByName(alg->GetSkinMap(), name), alg->GetActiveSetup());
}

KCFixedString<31> Skins::GetSkinNameByNum(double skin, cALGORITHM* alg) {
    const std::vector<KCFixedString<31>> skins = alg->GetSkinMap();
    // The range is tested as a double, before the cast. With two skins, 1.9 gives the second, -0.5
    // is cut to the first, and 2 or NaN gives an empty name.
    return skin > -1 && skin < double(skins.size()) ? skins[size_t(skin)] : KCFixedString<31>();
}

double Skins::GetSkinNumByName(const std::vector<KCFixedString<31>>& skins, const KCFixedString<31>& name) {
    const auto found = std::ranges::find(skins, name);
    return found == skins.end() ? 0 : double(found - skins.begin());
}

void Skins::ReadSkinXMLPrefs(XML::CXMLElement& root) const { kSkins.Read(root); }
