#pragma once

#include "Core/FixedString.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

/// The version of the library, a plug-in or a component, as in "2.5.0.17". In XML it is an element's text.
class KELVO_API KCVersion : public XML::KCXMLable {
public:
    KCVersion(unsigned int major = 0, unsigned int minor = 0, unsigned int revision = 0,
              unsigned int stage = 0)
        : m_Major(major), m_Minor(minor), m_Revision(revision), m_InternalStage(stage) {}
    KCVersion(const char* text) { ReadFromString(text); }

    uint32_t Major() const { return m_Major; }
    uint32_t Minor() const { return m_Minor; }
    uint32_t Revision() const { return m_Revision; }
    uint32_t InternalStage() const { return m_InternalStage; }
    uint32_t& Major() { return m_Major; }
    uint32_t& Minor() { return m_Minor; }
    uint32_t& Revision() { return m_Revision; }
    uint32_t& InternalStage() { return m_InternalStage; }

    /// True when all parts are 0.
    bool Empty() const { return *this == KCVersion(); }
    bool operator==(const KCVersion& other) const;
    bool operator<(const KCVersion& other) const { return less(*this, other, 4); }
    bool operator<=(const KCVersion& other) const { return !less(other, *this, 4); }
    /// Compares the first parts only, at least one.
    static bool less(const KCVersion& a, const KCVersion& b, unsigned int parts);

    /// The first parts joined by dots: 2 gives "2.5".
    KCFixedString<63> GetString(unsigned int parts) const;
    /// From the first part that isn't there or isn't a number, the parts are 0.
    void ReadFromString(const char* text);

    /// One byte a part, the major one in the most significant byte; greater parts overlap.
    uint32_t GetVersionAsBinaryNumber() const { return GetVersionAsAUShellNumber() << 8 | m_InternalStage; }
    uint32_t GetVersionAsAUShellNumber() const { return (m_Major << 8 | m_Minor) << 8 | m_Revision; }
    void SetVersionFromBinaryNumber(uint32_t number);

    using KCXMLable::SerializeXML;
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

private:
    uint32_t m_Major = 0;
    uint32_t m_Minor = 0;
    uint32_t m_Revision = 0;
    uint32_t m_InternalStage = 0;
};

} // namespace kvKelvoV13_1_0_186
