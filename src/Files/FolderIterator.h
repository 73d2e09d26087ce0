#pragma once

#include "Files/Path.h"

#include <iosfwd>
#include <vector>

namespace kvKelvoV13_1_0_186 {

namespace kelvo_std {
template <typename Argument, typename Result> struct unary_function {
    using argument_type = Argument;
    using result_type = Result;
};
} // namespace kelvo_std

namespace FM {

/// Says which paths are listed. This one takes all of them.
class KELVO_API FileFilterFunctor : public kelvo_std::unary_function<const KCStPath&, bool> {
public:
    virtual ~FileFilterFunctor();
    virtual bool operator()(const KCStPath& path) const;
};

class KELVO_API EveryThing : public FileFilterFunctor {};

/// Leaves out names that begin with ".".
class KELVO_API EverythingButMacHidden : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

/// Whatever is no folder; shortcuts to folders too.
class KELVO_API OnlyFiles : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

class KELVO_API OnlyFolders : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

/// Folders, and names that end in ".zip" (lower case).
class KELVO_API FoldersOrZips : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

class KELVO_API OnlyBundles : public FileFilterFunctor {
public:
    bool operator()(const KCStPath& path) const override;
};

class KELVO_API OnlyBundlesThatAreRealyBundles : public OnlyBundles {};

/// One item of a folder tree, as menus show it.
struct SFolderItem {
    int m_IsFolder = 0;
    int m_ID = -1;             ///< until `SetIDsAndGetFlatFolderList` numbers the tree
    KCFixedString<255> m_Name; ///< without its extension
    KCStPath m_Path;
    std::vector<SFolderItem> m_SubItems;
};

/// Hands out the items of one folder, in the system's order. The code is eFMEndOfFolder when none is left.
///
/// The static functions list whole folders. They append to their vectors; a folder that can't be read adds
/// nothing, and a folder that contains itself through a link is entered once.
class KELVO_API KCStFolderIterator : public KUValidatable {
public:
    explicit KCStFolderIterator(const KCStPath& folder);
    KCStFolderIterator(const KCStFolderIterator&) = delete;
    KCStFolderIterator& operator=(const KCStFolderIterator&) = delete;
    ~KCStFolderIterator() override;

    /// False, with `item` as it was, when there is no more.
    bool GetNextFolderItem(KCStPath& item);

    /// Enters sub-folders `levels` deep, also those that the filter leaves out; each once, however many links
    /// lead to it. A folder comes before its items.
    static int GetFilePathVectorFromFolder(const KCStPath& folder, const FileFilterFunctor& filter,
                                           std::vector<KCStPath>& paths, unsigned int levels,
                                           bool followLinks);
    /// Sorts the whole vector by name without extension.
    static int GetFilePathVectorFromFolderSortByName(const KCStPath& folder, const FileFilterFunctor& filter,
                                                     std::vector<KCStPath>& paths, unsigned int levels,
                                                     bool followLinks, bool caseSensitive);
    /// The items that the folder's settings file lists, in its order, then the others sorted by name. The
    /// file is YAML with the sequence "List Order". When it can't be read all are sorted, and the code says
    /// so.
    static int GetFilePathVectorFromFolderWithSettingsFile(const KCStPath& folder,
                                                           const FileFilterFunctor& filter,
                                                           std::vector<KCStPath>& paths,
                                                           const char* settingsFileName, bool caseSensitive);
    /// All levels, each in the order of its own settings file. Folders that the filter leaves out are not
    /// entered.
    static int GetFolderTree(const KCStPath& folder, const FileFilterFunctor& filter,
                             std::vector<SFolderItem>& tree, const char* settingsFileName,
                             bool caseSensitive);
    /// Numbers the files from `nextID` on and appends their paths in the same order. A folder gets 50000 plus
    /// the number of the next file.
    static void SetIDsAndGetFlatFolderList(std::vector<SFolderItem>& tree, std::vector<KCStPath>& files,
                                           int& nextID);
    /// True when the filter leaves nothing, or there is no such folder.
    static bool IsFolderEmpty(const KCStPath& folder, const FileFilterFunctor& filter);

protected:
    bool IsValidSelf() const override;

    static void OrderItemsInFolder(std::vector<KCFixedString<255>>& names, std::vector<KCStPath>& items);
    static int ParseSettingsFile(KCStPath& file, std::vector<KCFixedString<255>>& names);
    static int ReadItemOrderFromIstream(std::istream& text, std::vector<KCFixedString<255>>& names);

private:
    KCStPath m_Next;
    void* m_Iterator = nullptr;
};

} // namespace FM
} // namespace kvKelvoV13_1_0_186
