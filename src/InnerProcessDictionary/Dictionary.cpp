// Items that the libraries of one process share by name. The first user of a name makes its item, the last
// one releases it. No callback runs under the lock: it may load modules, and these may ask for other names.

#include "Core/Errors.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <map>
#include <mutex>
#include <string>
#include <thread>

using namespace kvKelvoV13_1_0_186;

namespace {

struct Item {
    int64_t value = 0;
    int64_t context = 0;
    uint64_t users = 0;           // 0: its first user is making it
    uint64_t ignoredReleases = 0; // of users that never give it back
    std::thread::id maker = std::this_thread::get_id();
};

struct Dictionary {
    std::mutex mutex;
    std::condition_variable made;
    std::map<std::string, Item> items;
};

/// Lives as long as the process: libraries give items back while it ends.
Dictionary& Items() {
    static Dictionary* const s_Dictionary = new Dictionary;
    return *s_Dictionary;
}

} // namespace

extern "C" {

KELVO_API int GetDictionaryItem(const char* name, int (*create)(const char*, int64_t, int64_t&),
                                int64_t context, int64_t* item) {
    if (!name || !item) return eMemNullPointer;
    Dictionary& dictionary = Items();
    std::unique_lock lock(dictionary.mutex);
    while (true) {
        auto [found, isNew] = dictionary.items.try_emplace(name);
        if (isNew) break;
        if (found->second.users > 0) {
            ++found->second.users;
            *item = found->second.value;
            return eNoErr;
        }
        if (found->second.maker == std::this_thread::get_id())
            return eWrongObjectState; // it would wait for itself
        dictionary.made.wait(lock);
    }
    lock.unlock();
    int64_t value = 0;
    int result = create ? create(name, context, value) : int{eFuncPointerNotFound};
    lock.lock();
    if (result == eNoErr) {
        Item& made = dictionary.items[name];
        made.value = *item = value;
        made.context = context;
        made.users = 1;
    } else {
        dictionary.items.erase(name);
    }
    dictionary.made.notify_all();
    return result;
}

KELVO_API int GetDictionaryItemInfo(const char* name, int64_t* value, int64_t* refcon, uint64_t* users) {
    if (!name) return eMemNullPointer;
    std::lock_guard lock(Items().mutex);
    auto found = Items().items.find(name);
    if (found == Items().items.end()) return eValueNotFound;
    if (value) *value = found->second.value;
    if (refcon) *refcon = found->second.context;
    if (users) *users = found->second.users;
    return eNoErr;
}

KELVO_API int ReleaseDictionaryItemRefCon(const char* name, int64_t context,
                                          void (*release)(const char*, int64_t, int64_t)) {
    if (!name) return eMemNullPointer;
    std::unique_lock lock(Items().mutex);
    auto found = Items().items.find(name);
    if (found == Items().items.end() || found->second.users == 0) return eValueNotFound;
    Item& item = found->second;
    if (item.ignoredReleases > 0) {
        --item.ignoredReleases;
        return eNoErr;
    }
    if (--item.users > 0) return eNoErr;
    int64_t value = item.value;
    Items().items.erase(found);
    lock.unlock();
    if (release) release(name, context, value);
    return eNoErr;
}

KELVO_API int DictionaryItemIgnoreRelease(const char* name) {
    if (!name) return eMemNullPointer;
    std::lock_guard lock(Items().mutex);
    auto found = Items().items.find(name);
    if (found == Items().items.end()) return eValueNotFound;
    ++found->second.ignoredReleases;
    return eNoErr;
}

KELVO_API uint64_t GetDictionaryNumItems() {
    std::lock_guard lock(Items().mutex);
    return Items().items.size();
}

KELVO_API int GetDictionaryItemNameFromIndex(uint64_t index, uint64_t size, char* name) {
    if (!name || size == 0) return eMemNullPointer;
    std::lock_guard lock(Items().mutex);
    if (index >= Items().items.size()) return eOutOfRangeNumber;
    const std::string& found = std::next(Items().items.begin(), int64_t(index))->first;
    uint64_t length = std::min(found.size(), size - 1);
    memcpy(name, found.data(), length);
    name[length] = 0;
    return eNoErr;
}

} // extern "C"
