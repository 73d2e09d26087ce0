#include "Core/Errors.h"
#include "Files/FileSystemError.h"
#include "Files/OpenFile.h"
#include "Files/PathRef.h"
#include "Platform/files.h"

#include <boost/filesystem.hpp>

namespace fs = boost::filesystem;

namespace kvKelvoV13_1_0_186::FM {
namespace {

/// A folder that was given with a final separator ends in ".", a name that can't be deleted or moved.
fs::path OnDisk(KTPathType* const path) {
    fs::path found = GetStoredPath(path);
    return found.filename() == "." ? found.parent_path() : found;
}

int CreateFolderAt(const fs::path& folder) {
    boost::system::error_code error;
    const fs::file_status status = fs::status(folder, error);
    if (fs::exists(status)) return fs::is_directory(status) ? eNoErr : eFMIsNotAFolder;
    if (!folder.has_parent_path()) return eFMFileNotFound;
    if (const int failure = CreateFolderAt(folder.parent_path())) return failure;
    fs::create_directory(folder, error);
    return error ? FileSystemError(error.value()) : eNoErr;
}

constexpr const char* kShortcut = "lnk";

bool HasShortcutExtension(KTPathType* const path) {
    KCFixedString<255> extension;
    return std::string_view(GetExtension(path, extension)) == kShortcut;
}

std::string ShortcutName(KTPathType* const path) {
    std::string name = GetStoredPath(path);
    if (!HasShortcutExtension(path)) name.append(".").append(kShortcut);
    return name;
}

} // namespace

int CreateFolder(KTPathType* const folder) {
    return IsValid(folder) ? CreateFolderAt(GetStoredPath(folder)) : eFMFileNotFound;
}

int DeleteFileSystemObject(KTPathType* const path) {
    if (!path) return eMemNullPointer;
    boost::system::error_code error;
    const bool removed = fs::remove(OnDisk(path), error);
    if (error) return FileSystemError(error.value());
    return removed ? eNoErr : eFMDeleteFailed;
}

int DeleteFileSystemObjectRecursively(KTPathType* const path) {
    if (!path) return eMemNullPointer;
    boost::system::error_code error;
    const auto removed = fs::remove_all(OnDisk(path), error);
    if (error) return FileSystemError(error.value());
    return removed != 0 ? eNoErr : eFMDeleteFailed;
}

int DuplicateFile(KTPathType* const source, KTPathType* const target, KECreateFlags flags) {
    if (!DoesFileExist(source)) return eFMFileNotFound;
    if (!IsFile(source)) return eFMIsNotAFile;
    if (!target) return eMemNullPointer;

    KTPathType* destination = nullptr;
    KCFixedString<255> leaf;
    CreatePathRef(target, IsFolder(target) ? GetLeaf(source, leaf) : nullptr, destination);
    int result = eNoErr;
    boost::system::error_code error;
    if (flags == eFileCreateNew && DoesFileExist(destination))
        result = eFMFileAllreadyExists;
    else if (IsSamePath(source, destination))
        result = eFMSamePath;
    else if (IsSameFile(source, destination))
        result = ConvertErrorWIN(platform::error_in_use);
    else if (!fs::is_directory(fs::path(GetStoredPath(destination)).parent_path(), error))
        result = eFMFileNotFound;
    if (result == eNoErr) {
        int permissions;
        if (!platform::copy_file(GetStoredPath(source), GetStoredPath(destination)))
            result = LastSystemError();
        else if ((result = GetPermissions(source, permissions)) == eNoErr)
            fs::permissions(GetStoredPath(destination), static_cast<fs::perms>(permissions), error);
    }
    DisposePathRef(destination);
    return result;
}

int MoveFileSystemObject(KTPathType* const source, KTPathType* const target) {
    if (!DoesFileExist(source)) return eFMFileNotFound;
    if (DoesFileExist(target)) return eFMFileAllreadyExists;
    if (!IsValid(target)) return eFMIllegalPathRef;
    boost::system::error_code error;
    fs::rename(OnDisk(source), OnDisk(target), error);
    if (error.value() == EXDEV && IsFile(source)) {
        if (const int failure = DuplicateFile(source, target, eFileCreateNew)) return failure;
        return DeleteFileSystemObject(source);
    }
    return error ? FileSystemError(error.value()) : eNoErr;
}

bool IsFileSystemLink(KTPathType* const path) { return IsWinShortcut(path); }

bool IsWinShortcut(KTPathType* const path) {
    if (!HasShortcutExtension(path) || !DoesFileExist(path)) return false;
    KTPathType* target = nullptr;
    const int error = ResolveWinShortcut(path, target);
    DisposePathRef(target);
    return error == eNoErr;
}

int ResolveFileSystemLink(KTPathType* const link, KTPathType*& target) {
    return IsWinShortcut(link) ? ResolveWinShortcut(link, target) : eFMIsNoAFileSystemLink;
}

int ResolveWinShortcut(KTPathType* const shortcut, KTPathType*& target) {
    if (!shortcut) return eMemNullPointer;
    platform::shortcut link;
    if (!platform::load_shortcut(ShortcutName(shortcut).c_str(), link)) return LastSystemError();
    KTPathType* found;
    if (const int error = CreatePathRefFromString(link.target.c_str(), found, true)) return error;
    if (!DoesFileExist(found)) {
        DisposePathRef(found);
        return eFMFileNotFound;
    }
    target = found;
    return eNoErr;
}

int CreateFileSystemLink(KTPathType* const target, KECreateFlags, KTPathType*& link, const char* arguments) {
    if (!target || !link) return eMemNullPointer;
    KCFixedString<255> leaf;
    platform::shortcut shortcut;
    shortcut.target = GetStoredPath(target);
    shortcut.description = GetLeaf(target, leaf);
    shortcut.arguments = arguments ? arguments : "";
    const std::string name = ShortcutName(link);
    if (!HasShortcutExtension(link)) {
        DisposePathRef(link);
        if (const int error = CreatePathRefFromString(name.c_str(), link, true)) return error;
    }
    return platform::save_shortcut(name.c_str(), shortcut) ? eNoErr : LastSystemError();
}

} // namespace kvKelvoV13_1_0_186::FM
