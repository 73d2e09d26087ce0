#include "Core/Dictionary.h"

#include "Core/Bundle.h"
#include "Core/MemObj.h"
#include "Platform/modules.h"

#include <fstream>

namespace kvKelvoV13_1_0_186::Utils {

namespace {

/// The one below all users' data, where every library of the process finds it, else the one that was
/// installed with this library.
FM::KCStPath DictionaryModule() {
    FM::KCStPath shared(eLocalDomain, eKelvoAppDataFolder, "Modules/InnerProcessDictionary_x64.dll");
    if (shared.IsExist()) return shared;
    const std::string own =
        platform::module_path(platform::module_of(reinterpret_cast<void*>(&DictionaryModule)));
    FM::KCStPath installed(
        (own.substr(0, own.rfind('/') + 1) + KELVO_MODULES_FOLDER "/InnerProcessDictionary_x64.dll").c_str());
    return installed.IsExist() ? installed : shared;
}

} // namespace

KCInnerProcessDictionaryClient::KCInnerProcessDictionaryClient(CreateItem create, ReleaseItem release,
                                                               int64_t context)
    : KUValidatable(eSomeThingNotInitailzed), m_Context(context), m_Create(create), m_Release(release) {
    FM::KCStPath path = DictionaryModule();
    m_LibraryPath = path.GetNativePathString();
    if (!path.IsExist()) return;
    SetError(LoadDLL(path, m_Library));
    if (m_Library) FindFunctions();
}

KCInnerProcessDictionaryClient::~KCInnerProcessDictionaryClient() = default;

void KCInnerProcessDictionaryClient::FindFunctions() {
    auto find = [this](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(GetSymbol(m_Library, name));
    };
    find(m_GetItem, "GetDictionaryItem");
    find(m_GetItemInfo, "GetDictionaryItemInfo");
    find(m_ReleaseItem, "ReleaseDictionaryItemRefCon");
    find(m_GetNumItems, "GetDictionaryNumItems");
    find(m_GetItemName, "GetDictionaryItemNameFromIndex");
    find(m_IgnoreRelease, "DictionaryItemIgnoreRelease");
    if (!m_GetItem || !m_GetItemInfo || !m_ReleaseItem) SetError(eFuncPointerNotFound);
}

int KCInnerProcessDictionaryClient::GetDictionaryItem(const char* name, int64_t& item) {
    if (!m_GetItem) return eFuncPointerNotFound;
    ++m_NumObtained;
    return m_GetItem(name, m_Create, m_Context, &item);
}

int KCInnerProcessDictionaryClient::GetDictionaryItemInfo(const char* name, int64_t& refcon,
                                                          uint64_t& users) {
    int64_t value = 0;
    return m_GetItemInfo ? m_GetItemInfo(name, &value, &refcon, &users) : int{eFuncPointerNotFound};
}

int KCInnerProcessDictionaryClient::DisposeDictionaryItem(const char* name) {
    if (!m_ReleaseItem) return eFuncPointerNotFound;
    --m_NumObtained;
    return m_ReleaseItem(name, m_Context, m_Release);
}

int KCInnerProcessDictionaryClient::DictionaryItemIgnoreRelease(const char* name) {
    return m_IgnoreRelease ? m_IgnoreRelease(name) : int{eFuncPointerNotFound};
}

int KCInnerProcessDictionaryClient::ReportDictionaryItems(const char* filePath, const char* title) {
    std::ofstream report(filePath ? filePath : "", std::ios::app);
    report << "---";
    if (title && *title) report << " !" << title;
    report << '\n';
    if (!m_GetNumItems || !m_GetItemName) {
        report << "InnerProcessDictionary does not implement GetDictionaryNumItems() or "
                  "GetDictionaryItemNameFromIndex()\n\n";
        return eFuncPointerNotFound;
    }
    for (uint64_t i = 0; i < m_GetNumItems(); ++i) {
        char name[1024] = {};
        if (int error = m_GetItemName(i, sizeof name, name)) {
            report << "failed in index" << i << '\n';
            return error;
        }
        report << name << ": \n";
        int64_t value = 0, refcon = 0;
        uint64_t users = 0;
        int error = m_GetItemInfo ? m_GetItemInfo(name, &value, &refcon, &users) : int{eFuncPointerNotFound};
        if (error) {
            report << "    error-getting-info: " << error << '\n';
            return error;
        }
        report << "    value: " << value << "\n    refcon: " << refcon << "\n    num-users: " << users
               << '\n';
    }
    report << '\n';
    return eNoErr;
}

KCInnerProcessCommonPtr::KCInnerProcessCommonPtr(const char* name, int64_t size, CreateItem create,
                                                 ReleaseItem release)
    : KCInnerProcessDictionaryClient(create, release, size), m_Name(name), m_Size(size) {}

KCInnerProcessCommonPtr::KCInnerProcessCommonPtr(const KCInnerProcessCommonPtr& other)
    : KCInnerProcessDictionaryClient(other), m_Name(other.m_Name), m_Size(other.m_Size) {
    if (other.m_Item) GetPtr();
}

KCInnerProcessCommonPtr& KCInnerProcessCommonPtr::operator=(const KCInnerProcessCommonPtr& other) {
    if (this == &other) return *this;
    DisposePtr();
    KCInnerProcessDictionaryClient::operator=(other);
    m_Name = other.m_Name;
    m_Size = other.m_Size;
    if (other.m_Item) GetPtr();
    return *this;
}

KCInnerProcessCommonPtr::~KCInnerProcessCommonPtr() { DisposePtr(); }

void* KCInnerProcessCommonPtr::GetPtr() {
    int64_t item = 0;
    if (!m_Item && GetDictionaryItem(m_Name.c_str(), item) == eNoErr) m_Item = item;
    return reinterpret_cast<void*>(m_Item);
}

uint64_t KCInnerProcessCommonPtr::GetNumUsers() {
    int64_t refcon = 0;
    uint64_t users = 0;
    GetDictionaryItemInfo(m_Name.c_str(), refcon, users);
    return users;
}

int KCInnerProcessCommonPtr::DisposePtr() {
    if (!m_Item) return eNoErr;
    m_Item = 0;
    return DisposeDictionaryItem(m_Name.c_str());
}

int KCInnerProcessCommonPtr::CreatePtr(const char*, int64_t size, int64_t& item) {
    item = reinterpret_cast<int64_t>(NewKTPtr(uint64_t(size)));
    return item ? eNoErr : eMemNewFailed;
}

void KCInnerProcessCommonPtr::DisposePtr(const char*, int64_t, int64_t item) {
    void* block = reinterpret_cast<void*>(item);
    DisposeKTPtr(block);
}

} // namespace kvKelvoV13_1_0_186::Utils
