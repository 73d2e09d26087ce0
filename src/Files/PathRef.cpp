#include "Files/PathRef.h"

#include "Core/Errors.h"
#include "Files/FileSystemError.h"
#include "Files/OpenFile.h"
#include "Platform/files.h"

#include <boost/filesystem.hpp>

#include <string>
#include <string_view>

namespace fs = boost::filesystem;

namespace kvKelvoV13_1_0_186 {

struct KTPathType {
    fs::path m_Path;
};

namespace FM {
namespace {

constexpr uint64_t kLongestPath = 1023;

std::string WithSlashes(std::string_view text) {
    std::string out(text);
    std::replace(out.begin(), out.end(), '\\', '/');
    return out;
}

/// Without doubled separators, "." and the names that ".." takes back. A final separator leaves a ".".
/// (Boost's own `lexically_normal` keeps ".." behind names such as ".x".)
fs::path Normal(std::string text) {
    const bool isNormal =
        !text.ends_with('/') && text.find("/.") == text.npos && text.find("//") == text.npos;
    if (isNormal || !text.starts_with('/')) return fs::path(std::move(text));

    std::string normal;
    for (size_t start = 0, end; start < text.size(); start = end) {
        end = std::min(text.find('/', start + 1), text.size());
        const std::string_view element(&text[start], end - start); // with the separator before it
        const size_t last = normal.rfind('/');
        if (element == "/.." && last != normal.npos && normal.compare(last, normal.npos, "/..") != 0)
            normal.resize(last);
        else if (element != "/" && element != "/.")
            normal += element;
    }
    const bool isRoot = text.find_first_not_of('/') == text.npos;
    if (!isRoot && (text.ends_with('/') || text.ends_with("/."))) normal += "/.";
    return fs::path(normal.empty() ? "/" : std::move(normal));
}

fs::file_status Status(KTPathType* const path) {
    boost::system::error_code error;
    return path ? fs::status(path->m_Path, error) : fs::file_status(fs::file_not_found);
}

std::string_view TextOf(KTPathType* const path) {
    return path ? std::string_view(path->m_Path.native()) : std::string_view();
}

template <uint64_t N> const char* Give(const fs::path& part, KCFixedString<N>& text) {
    text = part.c_str();
    return text.c_str();
}

} // namespace

int CreatePathRef(KTPathType* const base, const char* relative, KTPathType*& out) {
    if (!base) {
        out = nullptr;
        return eMemNullPointer;
    }
    std::string text = base->m_Path.native();
    if (relative && *relative) text += '/' + WithSlashes(relative);
    if (out != base) out = new KTPathType;
    out->m_Path = Normal(std::move(text));
    return eNoErr;
}

int CreatePathRefFromString(const char* text, KTPathType*& out, bool normalize) {
    out = nullptr;
    if (!text) return eMemNullPointer;
    if (!*text) return eFMPathTooShort;
    KCFixedString<kLongestPath> shortened(text);
    if (normalize) {
        if (const int error = NormalizePathString(text, shortened)) return error;
    }
    fs::path path = Normal(WithSlashes(shortened.view()));
    if (!path.has_root_directory()) return eFMIncompletePath;
    out = new KTPathType{std::move(path)};
    return eNoErr;
}

int DisposePathRef(KTPathType*& path) {
    delete path;
    path = nullptr;
    return eNoErr;
}

bool IsValid(KTPathType* const path) { return path && path->m_Path.has_root_directory(); }

int NormalizePathString(const char* text, KCFixedString<1023>& out) {
    if (text && std::strlen(text) > kLongestPath) {
        boost::system::error_code error;
        if (fs::exists(WithSlashes(text), error)) return eFMPathTooLong;
    }
    out = text;
    return eNoErr;
}

int UnNormalizePathString(KCFixedString<1023>& text) {
    for (const char* prefix : {"\\\\?\\", "//?/"})
        if (text.begins_with(prefix)) text.erase(0, 4);
    return eNoErr;
}

const char* GetStoredPath(KTPathType* const path) { return path ? path->m_Path.c_str() : ""; }

const char* GetPathAsString(KTPathType* const path, KCFixedString<1023>& text) {
    text = GetStoredPath(path);
    return text.c_str();
}

const char* GetNativePathAsString(KTPathType* const path, KCFixedString<1023>& text) {
    return GetPathAsString(path, text);
}

const char* GetPathAsPosixString(KTPathType* const path, KCFixedString<1023>& text) {
    return GetPathAsString(path, text);
}

const char* GetLeaf(KTPathType* const path, KCFixedString<255>& text) {
    return Give(path ? path->m_Path.filename() : fs::path(), text);
}

const char* GetBase(KTPathType* const path, KCFixedString<255>& text) {
    return Give(path ? path->m_Path.stem() : fs::path(), text);
}

const char* GetExtension(KTPathType* const path, KCFixedString<255>& text) {
    Give(path ? path->m_Path.extension() : fs::path(), text);
    text.erase(0, 1);
    return text.c_str();
}

const char* GetParentDirectory(KTPathType* const path, KCFixedString<255>& text) {
    return Give(path ? path->m_Path.parent_path() : fs::path(), text);
}

int ChangeExtension(KTPathType* const path, const char* extension) {
    if (path) path->m_Path.replace_extension(extension ? extension : "");
    return eNoErr;
}

int GetRelativeDifference(KTPathType* const from, KTPathType* const to, KCFixedString<1023>& out) {
    out.clear();
    if (!from || !to) return eMemNullPointer;
    const std::string_view a = TextOf(from), b = TextOf(to);
    const size_t same = std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
    const bool isInside = same == a.size() && (same == b.size() || b[same] == '/' || a.back() == '/');
    std::string text;
    if (isInside) {
        text = b.substr(same);
        if (text.starts_with('/')) text.erase(0, 1);
    } else {
        text = "../";
        for (size_t i = same + 1; i < a.size(); ++i)
            if (a[i] == '/') text += "../";
        text += b.substr(b.rfind('/', same - 1) + 1);
    }
    out = text.c_str();
    return eNoErr;
}

bool DoesFileExist(KTPathType* const path) { return fs::exists(Status(path)); }

bool IsFile(KTPathType* const path) {
    const fs::file_status status = Status(path);
    return fs::exists(status) && !fs::is_directory(status);
}

bool IsFolder(KTPathType* const path) { return fs::is_directory(Status(path)); }

bool IsSamePath(KTPathType* const a, KTPathType* const b) { return a && b && TextOf(a) == TextOf(b); }

bool IsSameFile(KTPathType* const a, KTPathType* const b) {
    boost::system::error_code error;
    return a && b && fs::equivalent(a->m_Path, b->m_Path, error);
}

bool IsPathContained(KTPathType* const container, KTPathType* const other) {
    if (!container || !other) return false;
    const std::string_view a = TextOf(container), b = TextOf(other);
    return b.starts_with(a) && (b.size() == a.size() || a.ends_with('/') || b[a.size()] == '/');
}

bool IsSameExtension(const char* a, const char* b) {
    KCFixedString<15> first(a), second(b);
    return first.to_lower().view() == second.to_lower().view();
}

bool IsWritable(KTPathType* const path) {
    return fs::exists(Status(path)) && !IsFolder(path) && platform::may_write(GetStoredPath(path));
}

int IsLocked(KTPathType* const path, bool& locked) {
    locked = false;
    if (!path) return eMemNullPointer;
    int permissions;
    if (const int error = GetPermissions(path, permissions)) return error;
    locked = (permissions & 0222) == 0;
    return eNoErr;
}

int GetPermissions(KTPathType* const path, int& permissions) {
    if (!path) return eFMFileNotFound;
    boost::system::error_code error;
    const fs::file_status status = fs::status(path->m_Path, error);
    if (!fs::exists(status)) return FileSystemError(error.value());
    permissions = status.permissions();
    return eNoErr;
}

int GetFileSizeFromPathRef(KTPathType* const path, uint64_t& size) {
    size = 0;
    if (!IsFile(path)) return eFMIsNotAFile;
    boost::system::error_code error;
    const uint64_t found = fs::file_size(path->m_Path, error);
    if (error) return FileSystemError(error.value());
    size = found;
    return eNoErr;
}

int GetFileLastWriteTimeFromPathRef(KTPathType* const path, int64_t& time) {
    time = 0;
    if (!path) return eMemNullPointer;
    boost::system::error_code error;
    const int64_t found = fs::last_write_time(path->m_Path, error);
    if (error) return FileSystemError(error.value());
    time = found;
    return eNoErr;
}

int FindFirstFolderItem(KTPathType* const folder, void*& iterator, KTPathType*& item) {
    iterator = nullptr;
    if (!IsFolder(folder)) return eFMIsNotAFolder;
    boost::system::error_code error;
    fs::directory_iterator first(folder->m_Path, error);
    if (error) return FileSystemError(error.value());
    if (first == fs::directory_iterator()) return eFMEndOfFolder;
    item = new KTPathType{first->path()};
    iterator = new fs::directory_iterator(std::move(first));
    return eNoErr;
}

int FindNextFolderItem(void*& iterator, KTPathType*& item) {
    if (!iterator) return eFMEndOfFolder;
    auto& position = *static_cast<fs::directory_iterator*>(iterator);
    const fs::directory_iterator end;
    boost::system::error_code error;
    if (position != end) position.increment(error); // a failure puts it at the end
    if (error) return FileSystemError(error.value());
    if (position == end) {
        DisposeFolderIterator(iterator);
        return eFMEndOfFolder;
    }
    item = new KTPathType{position->path()};
    return eNoErr;
}

int DisposeFolderIterator(void*& iterator) {
    delete static_cast<fs::directory_iterator*>(iterator);
    iterator = nullptr;
    return eNoErr;
}

bool IsBundleExtension(const char* extension) { return IsSameExtension(extension, "bundle"); }

bool IsBundleAndOnlyBundleExtension(const char* extension) { return IsBundleExtension(extension); }

bool IsBundlePath(KTPathType* const path) {
    KCFixedString<255> extension;
    return IsBundleExtension(GetExtension(path, extension));
}

bool IsExistingBundle(KTPathType* const path) { return IsBundlePath(path) && IsFolder(path); }

int GetPathToBundleResourcesFolder(KTPathType* const bundle, KTPathType*& out) {
    return CreatePathRef(bundle, "Contents/Resources", out);
}

int GetPathToBundlePluginsFolder(KTPathType* const bundle, KTPathType*& out) {
    return CreatePathRef(bundle, "Contents/PlugIns", out);
}

int GetPathToBundleLinux32Folder(KTPathType* const bundle, KTPathType*& out) {
    return CreatePathRef(bundle, "Contents/Linux32", out);
}

int GetPathToBundleLinux64Folder(KTPathType* const bundle, KTPathType*& out) {
    return CreatePathRef(bundle, "Contents/Linux64", out);
}

int GetPathToBundleDLLFolder(KTPathType* const bundle, KTPathType*& out) {
    return CreatePathRef(bundle, "Contents/Win64", out);
}

} // namespace FM
} // namespace kvKelvoV13_1_0_186
