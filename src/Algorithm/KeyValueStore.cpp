#include "Algorithm/KeyValueStore.h"

#include <nlohmann/json.hpp>

#include <cmath>
#include <limits>
#include <utility>

namespace kvKelvoV13_1_0_186 {

namespace {

template <class T> constexpr bool IsNumber = std::is_arithmetic_v<T>;

template <class T> struct IsFunctionTrait : std::false_type {};
template <class T> struct IsFunctionTrait<std::function<T()>> : std::true_type {};
template <class T> constexpr bool IsFunction = IsFunctionTrait<T>::value;

template <class T> struct ResultTrait { using Type = std::remove_pointer_t<T>; };
template <class T> struct ResultTrait<std::function<T()>> { using Type = T; };

/// The name under which the dump of all values knows a type.
template <class T> constexpr const char* TypeName() {
    using Value = typename ResultTrait<T>::Type;
    if constexpr (std::is_same_v<Value, std::monostate>) return "struct std::monostate";
    if constexpr (std::is_same_v<Value, bool>) return "bool";
    if constexpr (std::is_same_v<Value, double>) return "double";
    if constexpr (std::is_same_v<Value, float>) return "float";
    if constexpr (std::is_same_v<Value, int32_t>) return "int";
    if constexpr (std::is_same_v<Value, int64_t>) return "__int64";
    if constexpr (std::is_same_v<Value, uint32_t>) return "unsigned int";
    if constexpr (std::is_same_v<Value, uint64_t>) return "unsigned __int64";
    return "c_str";
}

/// Integers keep their low bits; a floating value beyond the target's range gives the nearest limit.
template <class To, class From> To Convert(From value) {
    if constexpr (std::is_same_v<To, bool>) {
        return value != From{};
    } else if constexpr (std::is_floating_point_v<From> && std::is_integral_v<To>) {
        if (std::isnan(value)) return 0;
        constexpr double upper = 2.0 * static_cast<double>(To{1} << (std::numeric_limits<To>::digits - 1));
        if (value >= upper) return std::numeric_limits<To>::max();
        if (value <= static_cast<double>(std::numeric_limits<To>::min()))
            return std::numeric_limits<To>::min();
        return static_cast<To>(value);
    } else {
        return static_cast<To>(value);
    }
}

template <class T> int CopyBytes(T& value, const void* bytes, size_t size) {
    if (size < sizeof(T)) return -1;
    if constexpr (std::is_same_v<T, bool>)
        value = *static_cast<const char*>(bytes) != 0;
    else
        std::memcpy(&value, bytes, sizeof(T));
    return 0;
}

template <class Plain> void AppendText(const Plain& plain, KCFixedStringBase& text) {
    std::visit(
        [&]<class T>(const T& value) {
            if constexpr (std::is_same_v<T, std::monostate>)
                text << "std::monostate";
            else
                text << value;
        },
        plain);
}

} // namespace

KCKeyValue::KTPlain KCKeyValue::Plain(const KSEntry& entry) {
    return std::visit(
        [&]<class T>(const T& value) -> KTPlain {
            if constexpr (std::is_same_v<T, KSText>)
                return entry.m_Text;
            else if constexpr (std::is_pointer_v<T>)
                return *value;
            else if constexpr (IsFunction<T>)
                return value();
            else
                return value;
        },
        entry.m_Value);
}

KCKeyValue::KTPlain KCKeyValue::Read(const char* key, bool& found) const {
    std::unique_lock lock(m_Lock);
    const auto entry = m_Entries.find(key);
    found = entry != m_Entries.end();
    if (!found) return {};
    return std::visit(
        [&]<class T>(const T& value) -> KTPlain {
            if constexpr (IsFunction<T>) {
                const T function = value;
                lock.unlock();
                return function();
            } else {
                return Plain(entry->second);
            }
        },
        entry->second.m_Value);
}

bool KCKeyValue::Has(const char* key) const {
    std::lock_guard lock(m_Lock);
    return m_Entries.contains(key);
}

template <class T> T KCKeyValue::Get(const char* key, T defaultValue) const {
    bool found = false;
    return std::visit(
        [&]<class From>(const From& value) -> T {
            if constexpr (IsNumber<From>)
                return Convert<T>(value);
            else
                return defaultValue;
        },
        Read(key, found));
}

template bool KCKeyValue::Get(const char*, bool) const;
template double KCKeyValue::Get(const char*, double) const;
template float KCKeyValue::Get(const char*, float) const;
template int32_t KCKeyValue::Get(const char*, int32_t) const;
template int64_t KCKeyValue::Get(const char*, int64_t) const;
template uint32_t KCKeyValue::Get(const char*, uint32_t) const;
template uint64_t KCKeyValue::Get(const char*, uint64_t) const;

const char* KCKeyValue::GetText(const char* key, const char* defaultText) {
    bool found = false;
    const KTPlain plain = Read(key, found);
    if (!found) return defaultText;
    std::lock_guard lock(m_Lock);
    KSEntry& entry = m_Entries.find(key)->second;
    if (!std::holds_alternative<KSText>(entry.m_Value)) AppendText(plain, entry.m_Text.clear());
    return entry.m_Text.c_str();
}

bool KCKeyValue::GetText(const char* key, KCFixedStringBase& text) {
    bool found = false;
    const KTPlain plain = Read(key, found);
    if (!found) return false;
    KCFixedString<127> whole; // a number cut on its way would lose its first digits
    AppendText(plain, whole);
    text = whole;
    return true;
}

bool KCKeyValue::GetBinary(const char* key, void* buffer, size_t size) const {
    bool found = false;
    const KTPlain plain = Read(key, found);
    if (!found) return false;
    const auto copy = [&](const void* bytes, size_t count) {
        if (count > size) return false;
        if (buffer && count) std::memcpy(buffer, bytes, count);
        return true;
    };
    return std::visit(
        [&]<class T>(const T& value) {
            if constexpr (IsNumber<T>)
                return copy(&value, sizeof(T));
            else if constexpr (std::is_same_v<T, std::monostate>)
                return true;
            else
                return copy(value.data(), value.size());
        },
        plain);
}

std::string KCKeyValue::GetAll() {
    nlohmann::json all = nlohmann::json::array();
    std::lock_guard lock(m_Lock);
    for (auto& [key, entry] : m_Entries)
        std::visit(
            [&, &key = key, &entry = entry]<class T>(const T&) {
                nlohmann::json item = {key.c_str(), TypeName<T>()};
                if constexpr (!IsFunction<T>) {
                    if constexpr (!std::is_same_v<T, KSText>) AppendText(Plain(entry), entry.m_Text.clear());
                    item.push_back(entry.m_Text.c_str());
                }
                all.push_back(std::move(item));
            },
            entry.m_Value);
    // A text that was cut inside a character must not lose the whole dump.
    return all.dump(0, ' ', false, nlohmann::json::error_handler_t::replace);
}

void KCKeyValue::Set(const char* key, KTValue value) {
    std::lock_guard lock(m_Lock);
    KTValue& present = m_Entries[key].m_Value;
    const bool written = std::visit(
        [&]<class T>(const T& plain) {
            if constexpr (IsNumber<T>) {
                if (T* const* target = std::get_if<T*>(&present)) {
                    **target = plain;
                    return true;
                }
            }
            return false;
        },
        value);
    if (!written) present.swap(value); // what was there is destroyed after the lock is released
}

void KCKeyValue::SetText(const char* key, const char* text) {
    std::lock_guard lock(m_Lock);
    KSEntry& entry = m_Entries[key];
    entry.m_Value = KSText{};
    entry.m_Text = text;
}

int KCKeyValue::SetBinary(const char* key, const void* data, size_t size) {
    std::lock_guard lock(m_Lock);
    KSEntry& entry = m_Entries[key];
    return std::visit(
        [&]<class T>(T& value) {
            if constexpr (IsNumber<T>) {
                return CopyBytes(value, data, size);
            } else if constexpr (std::is_pointer_v<T>) {
                return CopyBytes(*value, data, size);
            } else if constexpr (std::is_same_v<T, KSText>) {
                entry.m_Text.clear().append(static_cast<const char*>(data), size);
            }
            return 0;
        },
        entry.m_Value);
}

void KCKeyValue::ReplacePointerByValue(const void* pointer) {
    std::lock_guard lock(m_Lock);
    for (auto& [key, entry] : m_Entries)
        std::visit(
            [&, &present = entry.m_Value]<class T>(T value) {
                if constexpr (std::is_pointer_v<T>)
                    if (value == pointer) present = *value;
            },
            entry.m_Value);
}

} // namespace kvKelvoV13_1_0_186
