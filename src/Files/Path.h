#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Files/SystemFolders.h"

#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186::FM {

/// The path of a file or folder: an absolute, normalised text with the questions one asks about it.
///
/// Ask `IsValid()` after making or changing one. An empty path is invalid with eFMIllegalPathRef, gives empty
/// texts and answers every question with false.
class KELVO_API KCStPath : public KUValidatable {
public:
    KCStPath();
    /// Relative texts are refused; with `normalize` also one too long to be kept whole, if it exists.
    explicit KCStPath(const char* text, bool normalize = false);
    /// `child` may hold several elements and "..".
    KCStPath(const KCStPath& parent, const char* child);
    KCStPath(KTPathType* const base, const char* child);
    KCStPath(KEFoldersDomain domain, KESystemFolders folder);
    KCStPath(KEFoldersDomain domain, KESystemFolders folder, const char* child);
    KCStPath(const KCStPath& other);
    KCStPath(KCStPath&& other) noexcept;
    ~KCStPath() override;

    KCStPath& operator=(const KCStPath& other);
    KCStPath& operator=(KCStPath&& other) noexcept;
    /// Copies; the caller keeps its handle.
    KCStPath& operator=(KTPathType* const path);
    /// The handle belongs to this path from now on.
    void TakeOver(KTPathType* const path);
    void Clear();

    bool IsExist() const;
    /// With `followLinks` a shortcut is judged by its target; without it a shortcut is neither file nor
    /// folder.
    bool IsFile(bool followLinks = false) const;
    bool IsFolder(bool followLinks = false) const;
    bool IsFileSystemLink() const;
    /// True when the object is read-only.
    bool IsLocked() const;
    bool IsWritable() const;
    /// True when `other` is this path or lies inside it.
    bool IsPathContained(const KCStPath& other) const;
    int GetPermissions(int& permissions) const;
    /// Both return 0 on failure and then leave the path invalid with the reason.
    uint64_t GetFileSize() const;
    int64_t GetFileLastWriteTime() const;

    KCFixedString<1023> GetPathString() const;
    KCFixedString<1023> GetNativePathString() const;
    KCFixedString<1023> GetPosixPathString() const;
    /// The last element, then the same without its extension, then the extension without its dot.
    KCFixedString<255> GetLeaf() const;
    KCFixedString<255> GetBase() const;
    KCFixedString<255> GetExtension() const;
    KCFixedString<255> GetParentDirectory() const;
    KCStPath GetParent() const;
    /// The text that leads from this folder to `other`.
    KCFixedString<1023> GetRelativeDifference(const KCStPath& other) const;
    KCFixedString<1023> GetRelativeDifference(KTPathType* const other) const;
    /// Appends every element; the first one is "/".
    void SplitPath(std::vector<KCFixedString<255>>& elements) const;
    /// The last `levels` elements joined with "_"; all of them when there are fewer.
    KCFixedString<1023> GetStringFromPathToLevel(unsigned int levels) const;

    void Append(const char* relative);
    int ChangeExtension(const char* extension);
    /// Adds the text to the last element: "b.txt" and "_old" give "b.txt_old".
    void ExtendLeafName(const char* suffix);
    /// Replaces a shortcut by its target.
    void ResolveFileSystemLink();

    bool operator==(const KCStPath& other) const;
    bool operator!=(const KCStPath& other) const;
    bool operator==(KTPathType* const other) const;
    bool operator!=(KTPathType* const other) const;

    KTPathType* GetPathRef() const { return m_Path; }
    /// For the caller to release.
    KTPathType* CreatePathRefCopy() const;

    static KCFixedString<1023>& WindowsToPosixSlashes(KCFixedString<1023>& text);

protected:
    bool IsValidSelf() const override;
    void RefreshText();

private:
    KTPathType* m_Path = nullptr;
    KCFixedString<1023> m_Text; // for the debugger: the path as of its last change
};

KELVO_API bool operator==(KTPathType* const a, const KCStPath& b);
/// By text: the order of maps keyed by paths.
KELVO_API bool operator<(const KCStPath& a, const KCStPath& b);

/// The place in the user's cache folder where the copy of another path belongs.
class KELVO_API KCStCachePath : public KCStPath {
public:
    explicit KCStCachePath(const KCStPath& original);
    KCStCachePath(const KCStCachePath& other) = default;
    KCStCachePath& operator=(const KCStCachePath& other) = default;
};

/// A bundle is a folder with the extension "bundle".
KELVO_API bool IsBundlePath(const KCStPath& path);
KELVO_API bool IsBundleAndOnlyBundlePath(const KCStPath& path);
KELVO_API bool IsExistingBundle(const KCStPath& path);
KELVO_API bool IsExistingBundleAndOnlyBundle(const KCStPath& path);
/// The folders are named, not looked for. `out` stays as it was on failure.
KELVO_API int GetPathToBundleResourcesFolder(const KCStPath& bundle, KCStPath& out);
KELVO_API int GetPathToBundlePluginsFolder(const KCStPath& bundle, KCStPath& out);
KELVO_API int GetPathToBundleDLLFolder(const KCStPath& bundle, KCStPath& out);
KELVO_API int GetPathToBundleLinux32Folder(const KCStPath& bundle, KCStPath& out);
KELVO_API int GetPathToBundleLinux64Folder(const KCStPath& bundle, KCStPath& out);
/// "X.bundle/Contents/Win64/X.dll"; eBundleExecutableNotFound when it is missing.
KELVO_API int GetPathToBundleMainExecutable(const KCStPath& bundle, KCStPath& out);
/// The way back from the executable to its bundle.
KELVO_API int GetPathToBundleGivenMainExecutable(const KCStPath& executable, KCStPath& out);

} // namespace kvKelvoV13_1_0_186::FM
