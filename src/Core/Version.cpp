/*
 * Orders versions from the major part down and converts them to text or from a packed number. The
 * dotted text is also the XML form, so `SerializeXML` relies on `ReadFromString` understanding
 * what `GetString(4)` writes.
 */
#include "Core/Version.h"

#include "XML/Serializer.h"

#include <charconv>
#include <tuple>

namespace kvKelvoV13_1_0_186 {

bool KCVersion::operator==(const KCVersion& other) const {
    return std::tie(m_Major, m_Minor, m_Revision, m_InternalStage) ==
           std::tie(other.m_Major, other.m_Minor, other.m_Revision, other.m_InternalStage);
}

bool KCVersion::less(const KCVersion& a, const KCVersion& b, unsigned int parts) {
    // A part decides when it differs or is the last one asked for. 1.2.9 and 1.2.10 compared by 2
    // parts end at 2 < 2, so neither is less.
    if (a.m_Major != b.m_Major || parts < 2) return a.m_Major < b.m_Major;
    if (a.m_Minor != b.m_Minor || parts == 2) return a.m_Minor < b.m_Minor;
    if (a.m_Revision != b.m_Revision || parts == 3) return a.m_Revision < b.m_Revision;
    return a.m_InternalStage < b.m_InternalStage;
}

KCFixedString<63> KCVersion::GetString(unsigned int parts) const {
    // Four parts of up to ten digits and three dots take at most 43 characters.
    KCFixedString<63> text;
    if (parts > 0) text << m_Major;
    if (parts > 1) text << '.' << m_Minor;
    if (parts > 2) text << '.' << m_Revision;
    if (parts > 3) text << '.' << m_InternalStage;
    return text;
}

void KCVersion::ReadFromString(const char* text) {
    *this = KCVersion();
    std::string_view rest = text ? text : "";
    for (uint32_t* part : {&m_Major, &m_Minor, &m_Revision, &m_InternalStage}) {
        // from_chars skips no blanks itself.
        rest.remove_prefix(std::min(rest.find_first_not_of(" \t\n\v\f\r"), rest.size()));
        const auto [next, error] = std::from_chars(rest.data(), rest.data() + rest.size(), *part);
        // A number too big for 32 bits also ends here, and its part stays 0. "2.5b" gives 2.5.0.0.
        if (error != std::errc{}) return;
        rest.remove_prefix(static_cast<uint64_t>(next - rest.data()));
        if (!rest.starts_with('.')) return;
        rest.remove_prefix(1);
    }
}

void KCVersion::SetVersionFromBinaryNumber(uint32_t number) {
    *this = KCVersion(number >> 24, number >> 16 & 0xFF, number >> 8 & 0xFF, number & 0xFF);
}

void KCVersion::SerializeXML(XML::KCXMLSerializer& serializer) {
    KCFixedString<63> text = GetString(4);
    serializer.element_content(text);
    if (serializer.Reading()) ReadFromString(text.c_str());
}

} // namespace kvKelvoV13_1_0_186
