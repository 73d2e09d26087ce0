#include "Resources/ResKey.h"

#include "Resources/ResConvert.h"

namespace kvKelvoV13_1_0_186 {

KCResKey::KCResKey() : KCResKey("????", KCFixedString<31>()) {}

KCResKey::KCResKey(const KCFixedString<31>& type, const KCFixedString<31>& id)
    : m_Type(type), m_ID(id), m_Converter(RM::GetDefaultConverter()) {}

KCResKey::KCResKey(const KCFixedString<31>& type, const short& id) : KCResKey(type, KCFixedString<31>(id)) {}

KCFixedString<127> KCResKey::str(char separator) const {
    KCFixedString<127> text;
    text << m_Type << separator << m_ID;
    if (!m_SubID.empty()) text << '!' << m_SubID;
    return text;
}

bool operator==(const KCResKey& a, const KCResKey& b) { return a.m_Type == b.m_Type && a.m_ID == b.m_ID; }

bool operator<(const KCResKey& a, const KCResKey& b) {
    if (a.m_Type != b.m_Type) // most keys of a container share few types
        if (const int order = a.m_Type.case_insensitive_compare(b.m_Type)) return order < 0;
    if (const int order = a.m_ID.view().compare(b.m_ID.view())) return order < 0;
    return a.m_SubID.view() < b.m_SubID.view();
}

namespace RM {

KCResData& KCResData::operator=(KCResData&& other) noexcept {
    m_Bytes = std::move(other.m_Bytes);
    m_Ptr = std::exchange(other.m_Ptr, nullptr);
    m_Size = std::exchange(other.m_Size, 0);
    m_ObjectTypeName = other.m_ObjectTypeName;
    other.m_ObjectTypeName.clear();
    return *this;
}

} // namespace RM
} // namespace kvKelvoV13_1_0_186
