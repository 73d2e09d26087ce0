#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Platform/names.h"

#include <cstdint>

/// Named, counted items that every module of the process shares, whichever library it was built with. They
/// live in a small dictionary module, "InnerProcessDictionary_x64.dll", that the process loads once and
/// keeps.
namespace kvKelvoV13_1_0_186::Utils {

/// Asks the dictionary for items by name. Without the dictionary module it stays invalid and refuses with
/// eFuncPointerNotFound.
class KELVO_API KCInnerProcessDictionaryClient : public KUValidatable {
public:
    /// Makes the item of a name; 0 is success.
    using CreateItem = int (*)(const char* name, int64_t context, int64_t& item);
    using ReleaseItem = void (*)(const char* name, int64_t context, int64_t item);

    KCInnerProcessDictionaryClient(CreateItem create, ReleaseItem release, int64_t context);
    KCInnerProcessDictionaryClient(const KCInnerProcessDictionaryClient&) = default;
    KCInnerProcessDictionaryClient& operator=(const KCInnerProcessDictionaryClient&) = default;
    ~KCInnerProcessDictionaryClient() override;

    /// The item, made when no module of the process has it yet; one more user either way.
    int GetDictionaryItem(const char* name, int64_t& item);
    int GetDictionaryItemInfo(const char* name, int64_t& refcon, uint64_t& users);
    /// One user less; the last one releases the item.
    int DisposeDictionaryItem(const char* name);
    /// The item outlives this user.
    int DictionaryItemIgnoreRelease(const char* name);
    /// Appends a list of all items to a file.
    int ReportDictionaryItems(const char* filePath, const char* title);

private:
    void FindFunctions();

    KCFixedString<1023> m_LibraryPath;
    int64_t m_Context;
    KTNativeDLLRefType* m_Library = nullptr;
    int32_t m_NumObtained = 0;

    int (*m_GetItem)(const char*, CreateItem, int64_t, int64_t*) = nullptr;
    int (*m_GetItemInfo)(const char*, int64_t*, int64_t*, uint64_t*) = nullptr;
    int (*m_ReleaseItem)(const char*, int64_t, ReleaseItem) = nullptr;
    CreateItem m_Create;
    ReleaseItem m_Release;
    uint64_t (*m_GetNumItems)() = nullptr;
    int (*m_GetItemName)(uint64_t, uint64_t, char*) = nullptr;
    int (*m_IgnoreRelease)(const char*) = nullptr;
};

/// A block of memory that all modules of the process share under one name. It goes with its last user.
class KELVO_API KCInnerProcessCommonPtr : public KCInnerProcessDictionaryClient {
public:
    KCInnerProcessCommonPtr(const char* name, int64_t size, CreateItem create = CreatePtr,
                            ReleaseItem release = DisposePtr);
    /// A copy of a held block is one more user of it.
    KCInnerProcessCommonPtr(const KCInnerProcessCommonPtr& other);
    KCInnerProcessCommonPtr& operator=(const KCInnerProcessCommonPtr& other);
    ~KCInnerProcessCommonPtr() override;

    /// The block, obtained on the first call; null without the dictionary.
    void* GetPtr();
    uint64_t GetNumUsers();
    const char* GetPtrName() const { return m_Name.c_str(); }
    int DisposePtr();

    /// Plain memory, as it comes from the heap.
    static int CreatePtr(const char* name, int64_t size, int64_t& item);
    static void DisposePtr(const char* name, int64_t size, int64_t item);

private:
    int64_t m_Item = 0;
    KCFixedString<255> m_Name;
    int64_t m_Size;
};

} // namespace kvKelvoV13_1_0_186::Utils
