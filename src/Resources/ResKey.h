#pragma once

#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "Core/MemObj.h"

#include <concepts>
#include <cstdint>
#include <memory>

namespace kvKelvoV13_1_0_186 {

namespace RM {
class KCResConvertObj;
}

/// Names one resource of a container and says what its bytes become when it is loaded.
class KELVO_API KCResKey {
public:
    /// Type "????" without an ID. Every new key has the converter that leaves the bytes as they are.
    KCResKey();
    KCResKey(const KCFixedString<31>& type, const KCFixedString<31>& id);
    KCResKey(const KCFixedString<31>& type, const short& id);
    /// The ID is the code's text.
    KCResKey(const KCFixedString<31>& type, const std::same_as<KCFourCC> auto& code)
        : KCResKey(type, KCFixedString<31>(FourCCToString(code))) {}

    /// "PNG_:1000", and "PNG_:1000!x" with a sub-ID.
    KCFixedString<127> str(char separator) const;

    KCFixedString<31> m_Type;
    KCFixedString<31> m_ID;
    KCFixedString<31> m_SubID;                        ///< names what is derived from the resource; else empty
    std::shared_ptr<RM::KCResConvertObj> m_Converter; ///< none, after a move, is the same as the first one
};

/// By type and ID alone.
KELVO_API bool operator==(const KCResKey& a, const KCResKey& b);
/// By type in any case, then ID, then sub-ID.
KELVO_API bool operator<(const KCResKey& a, const KCResKey& b);

namespace RM {

/// A loaded resource as its converter sees it.
class KELVO_API KCResData {
public:
    KCResData() = default;
    KCResData(KCResData&& other) noexcept { *this = std::move(other); }
    KCResData& operator=(KCResData&& other) noexcept;

    void* ptr() const { return m_Ptr; }
    uint64_t size() const { return m_Size; }
    /// A single object; the converter releases it.
    void SetObject(void* object, const char* typeName) {
        m_Ptr = object;
        m_Size = 1;
        m_ObjectTypeName = typeName;
    }

    Utils::KCStMemObj m_Bytes; ///< as stored
    void* m_Ptr = nullptr;     ///< the object; the converter releases it
    uint64_t m_Size = 0;       ///< 1 for a single object
    KCFixedString<31> m_ObjectTypeName;
};

} // namespace RM
} // namespace kvKelvoV13_1_0_186
