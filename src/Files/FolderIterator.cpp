#include "Files/FolderIterator.h"

#include "Core/ASCII.h"
#include "Files/File.h"
#include "Files/PathRef.h"
#include "Files/YAMLDocuments.h"
#include "Platform/files.h"

#include <yaml-cpp/yaml.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <sstream>
#include <unordered_map>

namespace kvKelvoV13_1_0_186::FM {

FileFilterFunctor::~FileFilterFunctor() = default;
bool FileFilterFunctor::operator()(const KCStPath&) const { return true; }
bool EverythingButMacHidden::operator()(const KCStPath& path) const {
    return !path.GetLeaf().begins_with(".");
}
bool OnlyFiles::operator()(const KCStPath& path) const { return !path.IsFolder(false); }
bool OnlyFolders::operator()(const KCStPath& path) const { return path.IsFolder(false); }
bool FoldersOrZips::operator()(const KCStPath& path) const {
    return path.GetExtension().view() == "zip" || path.IsFolder(false);
}
bool OnlyBundles::operator()(const KCStPath& path) const { return IsExistingBundle(path); }

namespace {

/// The folders that a walk is in, from the inside out.
struct KSOpenFolder {
    const KCStPath& m_Path;
    const KSOpenFolder* m_Parent;

    bool Contains(const KCStPath& folder) const {
        for (const KSOpenFolder* open = this; open; open = open->m_Parent)
            if (IsSameFile(open->m_Path.GetPathRef(), folder.GetPathRef())) return true;
        return false;
    }
};

/// An item of a walk, with what was found below it.
struct KSWalkItem {
    KCStPath m_Path;
    std::vector<KSWalkItem> m_Items;

    void List(const FileFilterFunctor& filter, std::vector<KCStPath>& paths) const {
        for (const KSWalkItem& item : m_Items) {
            if (filter(item.m_Path)) paths.push_back(item.m_Path);
            item.List(filter, paths);
        }
    }
};

struct KSToEnter {
    KCStPath m_Folder;
    KSWalkItem* m_Item;
};

/// Enters each folder once, whatever links lead to it: where it is highest, and rather by its own name.
void Walk(KSWalkItem& top, unsigned int levels, bool followLinks) {
    std::set<platform::file_id> entered;
    std::vector<KSToEnter> folders{{top.m_Path, &top}};
    for (; !folders.empty(); --levels, followLinks = false) {
        std::vector<KSToEnter> deeper, links;
        for (const auto& [folder, parent] : folders) {
            if (!entered.insert(platform::id_of(GetStoredPath(folder.GetPathRef()))).second) continue;
            KCStFolderIterator items(folder);
            for (KCStPath item; items.GetNextFolderItem(item);) parent->m_Items.push_back({item, {}});
            if (levels == 0) continue;
            for (KSWalkItem& item : parent->m_Items) {
                if (!item.m_Path.IsFolder(followLinks)) continue;
                KCStPath target = item.m_Path;
                target.ResolveFileSystemLink();
                const bool isLink =
                    target != item.m_Path || platform::is_link(GetStoredPath(target.GetPathRef()));
                (isLink ? links : deeper).push_back({std::move(target), &item});
            }
        }
        folders = std::move(deeper);
        std::ranges::move(links, std::back_inserter(folders));
    }
}

void MakeTree(const KSOpenFolder& folder, const FileFilterFunctor& filter, std::vector<SFolderItem>& tree,
              const char* settingsFileName, bool caseSensitive) {
    std::vector<KCStPath> items;
    KCStFolderIterator::GetFilePathVectorFromFolderWithSettingsFile(folder.m_Path, filter, items,
                                                                    settingsFileName, caseSensitive);
    tree.reserve(tree.size() + items.size());
    for (KCStPath& item : items) {
        SFolderItem& node = tree.emplace_back();
        node.m_Name = item.GetBase();
        node.m_IsFolder = item.IsFolder(false);
        node.m_Path = std::move(item);
        if (node.m_IsFolder && !folder.Contains(node.m_Path))
            MakeTree({node.m_Path, &folder}, filter, node.m_SubItems, settingsFileName, true);
    }
}

std::string_view LeafOf(const KCStPath& path) {
    const std::string_view text = GetStoredPath(path.GetPathRef());
    return text.substr(text.rfind('/') + 1);
}

} // namespace

KCStFolderIterator::KCStFolderIterator(const KCStPath& folder) : KUValidatable(eNoErr) {
    KTPathType* first = nullptr;
    SetError(FindFirstFolderItem(folder.GetPathRef(), m_Iterator, first));
    m_Next.TakeOver(first);
}

KCStFolderIterator::~KCStFolderIterator() { SetError(DisposeFolderIterator(m_Iterator)); }

bool KCStFolderIterator::IsValidSelf() const { return true; }

bool KCStFolderIterator::GetNextFolderItem(KCStPath& item) {
    if (!IsValid()) return false;
    item = std::move(m_Next);
    KTPathType* next = nullptr;
    SetError(FindNextFolderItem(m_Iterator, next));
    m_Next.TakeOver(next);
    return true;
}

int KCStFolderIterator::GetFilePathVectorFromFolder(const KCStPath& folder, const FileFilterFunctor& filter,
                                                    std::vector<KCStPath>& paths, unsigned int levels,
                                                    bool followLinks) {
    KSWalkItem top{folder, {}};
    Walk(top, levels, followLinks);
    top.List(filter, paths);
    return eNoErr;
}

int KCStFolderIterator::GetFilePathVectorFromFolderSortByName(const KCStPath& folder,
                                                              const FileFilterFunctor& filter,
                                                              std::vector<KCStPath>& paths,
                                                              unsigned int levels, bool followLinks,
                                                              bool caseSensitive) {
    const int result = GetFilePathVectorFromFolder(folder, filter, paths, levels, followLinks);
    std::vector<std::pair<std::string, KCStPath*>> order;
    order.reserve(paths.size());
    for (KCStPath& path : paths) order.emplace_back(path.GetBase().view(), &path);
    const auto compare = [=](std::string_view a, std::string_view b) {
        return caseSensitive ? a.compare(b) : CompareNames(a, b);
    };
    std::stable_sort(order.begin(), order.end(), [&](const auto& a, const auto& b) {
        const int byBase = compare(a.first, b.first); // "Vol" for folders such as "Vol.1 Drums", "Vol.2 Bass"
        return byBase ? byBase < 0 : compare(LeafOf(*a.second), LeafOf(*b.second)) < 0;
    });
    std::vector<KCStPath> sorted;
    sorted.reserve(paths.size());
    for (const auto& [name, path] : order) sorted.push_back(std::move(*path));
    paths = std::move(sorted);
    return result;
}

int KCStFolderIterator::GetFilePathVectorFromFolderWithSettingsFile(const KCStPath& folder,
                                                                    const FileFilterFunctor& filter,
                                                                    std::vector<KCStPath>& paths,
                                                                    const char* settingsFileName,
                                                                    bool caseSensitive) {
    std::vector<KCStPath> items;
    GetFilePathVectorFromFolderSortByName(folder, filter, items, 0, false, caseSensitive);
    int result = eNoErr;
    KCStPath settings(folder, settingsFileName);
    if (settings.IsFile(false)) {
        std::vector<KCFixedString<255>> names;
        result = ParseSettingsFile(settings, names);
        OrderItemsInFolder(names, items);
    }
    paths.reserve(paths.size() + items.size());
    std::move(items.begin(), items.end(), std::back_inserter(paths));
    return result;
}

int KCStFolderIterator::GetFolderTree(const KCStPath& folder, const FileFilterFunctor& filter,
                                      std::vector<SFolderItem>& tree, const char* settingsFileName,
                                      bool caseSensitive) {
    MakeTree({folder, nullptr}, filter, tree, settingsFileName, caseSensitive);
    return eNoErr;
}

void KCStFolderIterator::SetIDsAndGetFlatFolderList(std::vector<SFolderItem>& tree,
                                                    std::vector<KCStPath>& files, int& nextID) {
    constexpr int firstFolderID = 50000;
    for (SFolderItem& item : tree) {
        if (item.m_IsFolder) {
            item.m_ID = firstFolderID + nextID;
            SetIDsAndGetFlatFolderList(item.m_SubItems, files, nextID);
        } else {
            item.m_ID = nextID++;
            files.push_back(item.m_Path);
        }
    }
}

bool KCStFolderIterator::IsFolderEmpty(const KCStPath& folder, const FileFilterFunctor& filter) {
    KCStFolderIterator items(folder);
    for (KCStPath item; items.GetNextFolderItem(item);)
        if (filter(item)) return false;
    return true;
}

void KCStFolderIterator::OrderItemsInFolder(std::vector<KCFixedString<255>>& names,
                                            std::vector<KCStPath>& items) {
    std::unordered_map<std::string_view, size_t> places;
    for (const KCFixedString<255>& name : names)
        if (!name.empty()) places.emplace(name.view(), places.size());
    std::vector<std::pair<size_t, KCStPath>> placed;
    placed.reserve(items.size());
    for (KCStPath& item : items) {
        const auto place = places.find(LeafOf(item));
        placed.emplace_back(place == places.end() ? places.size() : place->second, std::move(item));
    }
    std::stable_sort(placed.begin(), placed.end(), [](auto& a, auto& b) { return a.first < b.first; });
    std::transform(placed.begin(), placed.end(), items.begin(),
                   [](auto& entry) { return std::move(entry.second); });
}

int KCStFolderIterator::ParseSettingsFile(KCStPath& file, std::vector<KCFixedString<255>>& names) {
    std::string content;
    if (KCStFileRead(file).ReadToStdString(content) != eNoErr) return eFMReadFailed;
    std::istringstream text(std::move(content));
    return ReadItemOrderFromIstream(text, names);
}

int KCStFolderIterator::ReadItemOrderFromIstream(std::istream& text, std::vector<KCFixedString<255>>& names) {
    try {
        for (const YAML::Node& document : LoadDocuments(text)) {
            if (!document.IsMap()) continue;
            const YAML::Node list = document["List Order"];
            if (!list || !list.IsSequence()) continue;
            names.clear();
            for (const YAML::Node& name : list) names.emplace_back(name.Scalar().c_str());
        }
        return eNoErr;
    } catch (const YAML::Exception&) {
        return eFMReadFailed;
    }
}

} // namespace kvKelvoV13_1_0_186::FM
