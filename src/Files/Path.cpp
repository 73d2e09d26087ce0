#include "Files/Path.h"

#include "Files/PathRef.h"

#include <boost/filesystem/path.hpp>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace kvKelvoV13_1_0_186::FM {

KCStPath::KCStPath() : KUValidatable(eFMIllegalPathRef) {}

KCStPath::KCStPath(const char* text, bool normalize) : KCStPath() {
    if (!text || !*text) return;
    SetError(CreatePathRefFromString(text, m_Path, normalize));
    RefreshText();
}

KCStPath::KCStPath(const KCStPath& parent, const char* child)
    : KCStPath(parent.IsValid() ? parent.m_Path : nullptr, child) {}

KCStPath::KCStPath(KTPathType* const base, const char* child) : KCStPath() {
    if (!FM::IsValid(base)) return;
    SetError(CreatePathRef(base, child, m_Path));
    RefreshText();
}

KCStPath::KCStPath(KEFoldersDomain domain, KESystemFolders folder) : KCStPath() {
    SetError(CreateSystemFolderPathRef(domain, folder, m_Path));
    RefreshText();
}

KCStPath::KCStPath(KEFoldersDomain domain, KESystemFolders folder, const char* child)
    : KCStPath(domain, folder) {
    if (m_Path) Append(child);
}

KCStPath::KCStPath(const KCStPath& other) : KCStPath(other, nullptr) {}

KCStPath::KCStPath(KCStPath&& other) noexcept : KCStPath() { *this = std::move(other); }

KCStPath::~KCStPath() { DisposePathRef(m_Path); }

KCStPath& KCStPath::operator=(const KCStPath& other) { return *this = other.m_Path; }

KCStPath& KCStPath::operator=(KCStPath&& other) noexcept {
    if (this == &other) return *this;
    DisposePathRef(m_Path);
    m_Path = std::exchange(other.m_Path, nullptr);
    m_Text = other.m_Text;
    SetError(other.GetError());
    other.Clear();
    return *this;
}

KCStPath& KCStPath::operator=(KTPathType* const path) {
    if (IsSamePath(m_Path, path)) return *this;
    Clear();
    if (!path) return *this;
    SetError(CreatePathRef(path, nullptr, m_Path));
    RefreshText();
    return *this;
}

void KCStPath::TakeOver(KTPathType* const path) {
    if (path != m_Path) DisposePathRef(m_Path);
    m_Path = path;
    SetError(FM::IsValid(path) ? eNoErr : eFMIllegalPathRef);
    RefreshText();
}

void KCStPath::Clear() {
    DisposePathRef(m_Path);
    m_Text.clear();
    SetError(eFMIllegalPathRef);
}

bool KCStPath::IsValidSelf() const {
    if (FM::IsValid(m_Path)) return true;
    SetError(eFMIllegalPathRef);
    return false;
}

void KCStPath::RefreshText() { GetPathAsString(m_Path, m_Text); }

bool KCStPath::IsExist() const { return IsValid() && DoesFileExist(m_Path); }

bool KCStPath::IsFile(bool followLinks) const {
    if (!IsFileSystemLink()) return FM::IsFile(m_Path);
    if (!followLinks) return false;
    KCStPath target(*this);
    target.ResolveFileSystemLink();
    return target.IsValid() && FM::IsFile(target.m_Path);
}

bool KCStPath::IsFolder(bool followLinks) const {
    if (!IsFileSystemLink()) return FM::IsFolder(m_Path);
    if (!followLinks) return false;
    KCStPath target(*this);
    target.ResolveFileSystemLink();
    return target.IsValid() && FM::IsFolder(target.m_Path);
}

bool KCStPath::IsFileSystemLink() const { return FM::IsFileSystemLink(m_Path); }

bool KCStPath::IsLocked() const {
    bool locked;
    return FM::IsLocked(m_Path, locked) == eNoErr && locked;
}

bool KCStPath::IsWritable() const { return FM::IsWritable(m_Path); }

bool KCStPath::IsPathContained(const KCStPath& other) const {
    return FM::IsPathContained(m_Path, other.m_Path);
}

int KCStPath::GetPermissions(int& permissions) const { return FM::GetPermissions(m_Path, permissions); }

uint64_t KCStPath::GetFileSize() const {
    uint64_t size;
    SetError(GetFileSizeFromPathRef(m_Path, size));
    return size;
}

int64_t KCStPath::GetFileLastWriteTime() const {
    int64_t time;
    SetError(GetFileLastWriteTimeFromPathRef(m_Path, time));
    return time;
}

KCFixedString<1023> KCStPath::GetPathString() const { return GetStoredPath(m_Path); }
KCFixedString<1023> KCStPath::GetNativePathString() const { return GetStoredPath(m_Path); }
KCFixedString<1023> KCStPath::GetPosixPathString() const { return GetStoredPath(m_Path); }

KCFixedString<255> KCStPath::GetLeaf() const {
    KCFixedString<255> text;
    FM::GetLeaf(m_Path, text);
    return text;
}

KCFixedString<255> KCStPath::GetBase() const {
    KCFixedString<255> text;
    FM::GetBase(m_Path, text);
    return text;
}

KCFixedString<255> KCStPath::GetExtension() const {
    KCFixedString<255> text;
    FM::GetExtension(m_Path, text);
    return text;
}

KCFixedString<255> KCStPath::GetParentDirectory() const {
    KCFixedString<255> text;
    FM::GetParentDirectory(m_Path, text);
    return text;
}

KCStPath KCStPath::GetParent() const {
    return KCStPath(boost::filesystem::path(GetStoredPath(m_Path)).parent_path().c_str(), true);
}

KCFixedString<1023> KCStPath::GetRelativeDifference(const KCStPath& other) const {
    return GetRelativeDifference(other.m_Path);
}

KCFixedString<1023> KCStPath::GetRelativeDifference(KTPathType* const other) const {
    KCFixedString<1023> text;
    FM::GetRelativeDifference(m_Path, other, text);
    return text;
}

void KCStPath::SplitPath(std::vector<KCFixedString<255>>& elements) const {
    const boost::filesystem::path path(GetStoredPath(m_Path));
    for (const boost::filesystem::path& element : path) elements.emplace_back(element.c_str());
}

KCFixedString<1023> KCStPath::GetStringFromPathToLevel(unsigned int levels) const {
    std::vector<KCFixedString<255>> elements;
    SplitPath(elements);
    KCFixedString<1023> text;
    for (size_t i = elements.size() - std::min<size_t>(levels, elements.size()); i < elements.size(); ++i) {
        if (!text.empty()) text << '_';
        text << elements[i];
    }
    return text;
}

void KCStPath::Append(const char* relative) {
    SetError(m_Path ? CreatePathRef(m_Path, relative, m_Path) : eFMIllegalPathRef);
    RefreshText();
}

int KCStPath::ChangeExtension(const char* extension) { return FM::ChangeExtension(m_Path, extension); }

void KCStPath::ExtendLeafName(const char* suffix) {
    std::string sibling = "../";
    sibling += GetLeaf().view();
    if (suffix) sibling += suffix;
    Append(sibling.c_str());
}

void KCStPath::ResolveFileSystemLink() {
    if (!m_Path) return SetError(eFMIllegalPathRef);
    if (!IsFileSystemLink()) return;
    KTPathType* target = nullptr;
    if (const int error = FM::ResolveFileSystemLink(m_Path, target)) return SetError(error);
    TakeOver(target);
}

bool KCStPath::operator==(const KCStPath& other) const { return IsSamePath(m_Path, other.m_Path); }
bool KCStPath::operator!=(const KCStPath& other) const { return !(*this == other); }
bool KCStPath::operator==(KTPathType* const other) const { return IsSamePath(m_Path, other); }
bool KCStPath::operator!=(KTPathType* const other) const { return !(*this == other); }

KTPathType* KCStPath::CreatePathRefCopy() const {
    KTPathType* copy = nullptr;
    CreatePathRef(m_Path, nullptr, copy);
    return copy;
}

KCFixedString<1023>& KCStPath::WindowsToPosixSlashes(KCFixedString<1023>& text) {
    text.replace('\\', '/');
    return text;
}

bool operator==(KTPathType* const a, const KCStPath& b) { return IsSamePath(a, b.GetPathRef()); }

bool operator<(const KCStPath& a, const KCStPath& b) {
    // Signed bytes, the order of fixed strings.
    const std::string_view first = GetStoredPath(a.GetPathRef()), second = GetStoredPath(b.GetPathRef());
    return std::lexicographical_compare(first.begin(), first.end(), second.begin(), second.end(),
                                        [](signed char x, signed char y) { return x < y; });
}

KCStCachePath::KCStCachePath(const KCStPath& original) : KCStPath(original) {
    if (!IsValid()) return;
    KTPathType* cache = nullptr;
    const int error = CreatePathRefToCacheFile(GetPathRef(), cache);
    if (error == eNoErr)
        TakeOver(cache);
    else
        SetError(error);
}

bool IsBundlePath(const KCStPath& path) { return IsBundlePath(path.GetPathRef()); }
bool IsBundleAndOnlyBundlePath(const KCStPath& path) { return IsBundlePath(path); }
bool IsExistingBundle(const KCStPath& path) { return IsBundlePath(path) && path.IsFolder(false); }
bool IsExistingBundleAndOnlyBundle(const KCStPath& path) { return IsExistingBundle(path); }

namespace {

int NameFolder(int (*name)(KTPathType* const, KTPathType*&), const KCStPath& bundle, KCStPath& out) {
    KTPathType* folder = nullptr;
    const int error = name(bundle.GetPathRef(), folder);
    if (error == eNoErr) out.TakeOver(folder);
    return error;
}

} // namespace

int GetPathToBundleResourcesFolder(const KCStPath& bundle, KCStPath& out) {
    return NameFolder(GetPathToBundleResourcesFolder, bundle, out);
}
int GetPathToBundlePluginsFolder(const KCStPath& bundle, KCStPath& out) {
    return NameFolder(GetPathToBundlePluginsFolder, bundle, out);
}
int GetPathToBundleDLLFolder(const KCStPath& bundle, KCStPath& out) {
    return NameFolder(GetPathToBundleDLLFolder, bundle, out);
}
int GetPathToBundleLinux32Folder(const KCStPath& bundle, KCStPath& out) {
    return NameFolder(GetPathToBundleLinux32Folder, bundle, out);
}
int GetPathToBundleLinux64Folder(const KCStPath& bundle, KCStPath& out) {
    return NameFolder(GetPathToBundleLinux64Folder, bundle, out);
}

int GetPathToBundleMainExecutable(const KCStPath& bundle, KCStPath& out) {
    if (!IsExistingBundle(bundle)) return kNotABundle;
    const KCFixedString<255> name(bundle.GetBase(), ".dll");
    if (const int error = GetPathToBundleDLLFolder(bundle, out)) return error;
    out.Append(name.c_str());
    return out.IsFile(false) ? eNoErr : eBundleExecutableNotFound;
}

int GetPathToBundleGivenMainExecutable(const KCStPath& executable, KCStPath& out) {
    out = executable;
    out.Append("../../..");
    return IsBundlePath(out) ? eNoErr : kNotABundle;
}

} // namespace kvKelvoV13_1_0_186::FM
