#pragma once

// The named values of an instance: flags, counters and small facts that the library, the plug-in, the GUI and
// the host exchange without an operation for each.

#include "Core/FixedString.h"
#include "Export.h"

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <variant>

namespace kvKelvoV13_1_0_186 {

/// A value lives in the store, or elsewhere behind a pointer, or is computed at every read. Readers ask for
/// the type they want. Keys and texts hold 127 characters and are cut; entries never go away. Any thread may
/// call: computing functions run without the store's lock.
class KELVO_API KCKeyValue {
public:
    struct KSText {}; ///< the characters are in the entry's text
    template <class T> using KTFunction = std::function<T()>;
    using KTValue = std::variant<std::monostate, bool, double, float, int32_t, int64_t, uint32_t, uint64_t,
                                 bool*, double*, float*, int32_t*, int64_t*, uint32_t*, uint64_t*,
                                 KTFunction<bool>, KTFunction<double>, KTFunction<float>, KTFunction<int32_t>,
                                 KTFunction<int64_t>, KTFunction<uint32_t>, KTFunction<uint64_t>, KSText>;

    KCKeyValue() = default;
    KCKeyValue(const KCKeyValue&) = delete;
    KCKeyValue& operator=(const KCKeyValue&) = delete;

    bool Has(const char* key) const;
    /// The default for a key that is missing, empty or a text. Truncates towards zero.
    template <class T> T Get(const char* key, T defaultValue) const;
    /// The value as text; the default itself when the key is missing. Valid as long as the store, until the
    /// next request for this key's text.
    const char* GetText(const char* key, const char* defaultText);
    bool GetText(const char* key, KCFixedStringBase& text);
    /// The value's own bytes, a text without its end. False when it is missing or larger than the buffer.
    bool GetBinary(const char* key, void* buffer, size_t size) const;
    /// A JSON array of [key, type, text]; computed values have no text.
    std::string GetAll();

    /// A plain value goes through a pointer of exactly its type; all else replaces the entry.
    void Set(const char* key, KTValue value);
    void SetText(const char* key, const char* text);
    /// Takes as many bytes as the entry's type has; -1 when there are fewer, and nothing changes.
    int SetBinary(const char* key, const void* data, size_t size);
    /// For an owner that goes: entries that point there get the value that is there now.
    void ReplacePointerByValue(const void* pointer);

private:
    struct KSEntry {
        KTValue m_Value;
        KCFixedString<127> m_Text;
    };
    /// An entry's value without pointers and functions.
    using KTPlain = std::variant<std::monostate, bool, double, float, int32_t, int64_t, uint32_t, uint64_t,
                                 KCFixedString<127>>;

    KTPlain Read(const char* key, bool& found) const;
    static KTPlain Plain(const KSEntry&);

    mutable std::mutex m_Lock; ///< guards the entries; nothing else is called under it
    std::map<KCFixedString<127>, KSEntry> m_Entries;
};

extern template KELVO_API bool KCKeyValue::Get(const char*, bool) const;
extern template KELVO_API double KCKeyValue::Get(const char*, double) const;
extern template KELVO_API float KCKeyValue::Get(const char*, float) const;
extern template KELVO_API int32_t KCKeyValue::Get(const char*, int32_t) const;
extern template KELVO_API int64_t KCKeyValue::Get(const char*, int64_t) const;
extern template KELVO_API uint32_t KCKeyValue::Get(const char*, uint32_t) const;
extern template KELVO_API uint64_t KCKeyValue::Get(const char*, uint64_t) const;

} // namespace kvKelvoV13_1_0_186
