#pragma once

#include "Core/FixedString.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// The lowest layer of paths: free functions on handles that own one normalised absolute path each.
/// Whoever receives a handle releases it with `DisposePathRef`. A null handle means "no path" and is legal
/// everywhere. Most callers want the value class in "Files/Path.h".
struct KTPathType;

enum KECreateFlags : int;

namespace FM {

/// `base` followed by `relative`, which may hold several elements and "..". Null or empty copies `base`. When
/// `out` is `base` the work is done in place, and a failure releases it.
KELVO_API int CreatePathRef(KTPathType* const base, const char* relative, KTPathType*& out);
/// An absolute path from its text; "\" counts as "/". Only the first 1023 characters are read.
KELVO_API int CreatePathRefFromString(const char* text, KTPathType*& out, bool normalize);
KELVO_API int DisposePathRef(KTPathType*& path);
KELVO_API bool IsValid(KTPathType* const path);

/// The text as it is; eFMPathTooLong when it is longer than `out` and names something that exists.
KELVO_API int NormalizePathString(const char* text, KCFixedString<1023>& out);
/// Takes the prefixes "\\?\" and "//?/" off the front.
KELVO_API int UnNormalizePathString(KCFixedString<1023>& text);

/// The whole stored text, however long, for calls to the system; "" for no path.
KELVO_API const char* GetStoredPath(KTPathType* const path);

KELVO_API const char* GetPathAsString(KTPathType* const path, KCFixedString<1023>& text);
KELVO_API const char* GetNativePathAsString(KTPathType* const path, KCFixedString<1023>& text);
KELVO_API const char* GetPathAsPosixString(KTPathType* const path, KCFixedString<1023>& text);
/// The last element; "." when the path was given with a final separator.
KELVO_API const char* GetLeaf(KTPathType* const path, KCFixedString<255>& text);
/// The last element without its extension.
KELVO_API const char* GetBase(KTPathType* const path, KCFixedString<255>& text);
/// Without the dot.
KELVO_API const char* GetExtension(KTPathType* const path, KCFixedString<255>& text);
KELVO_API const char* GetParentDirectory(KTPathType* const path, KCFixedString<255>& text);

/// With or without the dot; an empty extension only removes the old one.
KELVO_API int ChangeExtension(KTPathType* const path, const char* extension);
/// The text that leads from a folder to a path inside it, or to a neighbour of it ("../g.txt").
KELVO_API int GetRelativeDifference(KTPathType* const from, KTPathType* const to, KCFixedString<1023>& out);

KELVO_API bool DoesFileExist(KTPathType* const path);
KELVO_API bool IsFile(KTPathType* const path);
KELVO_API bool IsFolder(KTPathType* const path);
/// Compares the texts, element by element.
KELVO_API bool IsSamePath(KTPathType* const a, KTPathType* const b);
/// Compares what is on disk.
KELVO_API bool IsSameFile(KTPathType* const a, KTPathType* const b);
/// True when `other` is `container` or lies inside it, judged by their elements.
KELVO_API bool IsPathContained(KTPathType* const container, KTPathType* const other);
/// Ignores case and looks at the first 15 characters.
KELVO_API bool IsSameExtension(const char* a, const char* b);
/// A file that the user may write, even if somebody has it open now.
KELVO_API bool IsWritable(KTPathType* const path);

KELVO_API int IsLocked(KTPathType* const path, bool& locked);
KELVO_API int GetPermissions(KTPathType* const path, int& permissions);
KELVO_API int GetFileSizeFromPathRef(KTPathType* const path, uint64_t& size);
/// In seconds since 1970.
KELVO_API int GetFileLastWriteTimeFromPathRef(KTPathType* const path, int64_t& time);

/// Makes all missing ancestors too.
KELVO_API int CreateFolder(KTPathType* const folder);
/// A file or an empty folder.
KELVO_API int DeleteFileSystemObject(KTPathType* const path);
KELVO_API int DeleteFileSystemObjectRecursively(KTPathType* const path);
/// Into `target`, or under the source's name when `target` is a folder. An existing file is replaced unless
/// the flags say "create new".
KELVO_API int DuplicateFile(KTPathType* const source, KTPathType* const target, KECreateFlags flags);
KELVO_API int MoveFileSystemObject(KTPathType* const source, KTPathType* const target);

/// Items come in the system's order; each belongs to the caller. eFMEndOfFolder ends the iteration by itself.
KELVO_API int FindFirstFolderItem(KTPathType* const folder, void*& iterator, KTPathType*& item);
KELVO_API int FindNextFolderItem(void*& iterator, KTPathType*& item);
KELVO_API int DisposeFolderIterator(void*& iterator);

/// A link is a shortcut file ("lnk"). Symbolic links are simply followed.
KELVO_API bool IsFileSystemLink(KTPathType* const path);
KELVO_API bool IsWinShortcut(KTPathType* const path);
KELVO_API int ResolveFileSystemLink(KTPathType* const link, KTPathType*& target);
KELVO_API int ResolveWinShortcut(KTPathType* const shortcut, KTPathType*& target);
/// Adds the extension "lnk" when `link` lacks it, and then replaces `link`.
KELVO_API int CreateFileSystemLink(KTPathType* const target, KECreateFlags flags, KTPathType*& link,
                                   const char* arguments);

/// A bundle is a folder with the extension "bundle". Its inner folders are named here, not looked for.
KELVO_API bool IsBundleExtension(const char* extension);
KELVO_API bool IsBundleAndOnlyBundleExtension(const char* extension);
KELVO_API bool IsBundlePath(KTPathType* const path);
KELVO_API bool IsExistingBundle(KTPathType* const path);
KELVO_API int GetPathToBundleResourcesFolder(KTPathType* const bundle, KTPathType*& out);
KELVO_API int GetPathToBundlePluginsFolder(KTPathType* const bundle, KTPathType*& out);
KELVO_API int GetPathToBundleLinux32Folder(KTPathType* const bundle, KTPathType*& out);
KELVO_API int GetPathToBundleLinux64Folder(KTPathType* const bundle, KTPathType*& out);
KELVO_API int GetPathToBundleDLLFolder(KTPathType* const bundle, KTPathType*& out);

} // namespace FM
} // namespace kvKelvoV13_1_0_186
