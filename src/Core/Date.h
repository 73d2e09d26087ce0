#pragma once

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "XML/XMLable.h"

#include <compare>

namespace kvKelvoV13_1_0_186::Utils {

/// A day of the Gregorian calendar, in the years 1400 to 9999. Arithmetic that leaves them gives an invalid
/// date, which stays invalid. In XML a date is an element's text of eight digits.
class KELVO_API KCDate : public KUValidatable, public XML::KCXMLable {
public:
    /// Today, in local time.
    KCDate();
    /// Throws std::out_of_range when there is no such day.
    KCDate(unsigned short year, unsigned char month, unsigned char day);

    /// All 0 for an invalid date.
    unsigned short Year() const;
    unsigned char Month() const;
    unsigned char Day() const;

    /// Earlier dates are smaller.
    bool operator==(const KCDate& other) const { return m_DayNumber == other.m_DayNumber; }
    std::strong_ordering operator<=>(const KCDate& other) const { return m_DayNumber <=> other.m_DayNumber; }

    void add_days(int days);
    void add_weeks(int weeks);
    /// The last day of a month leads to the last day of a month; else the day stays, as far as the month has
    /// it.
    void add_months(int months);
    void add_years(int years);

    /// "20240307" for the separator 0, "2024-03-07" for '-'.
    KCFixedString<15> toString(char separator) const;
    /// Reads eight digits. Sets the error code: 0, or kNoDate when they are no date, which leaves this one.
    void fromString(const char* text);

    using KCXMLable::SerializeXML;
    void SerializeXML(XML::KCXMLSerializer& serializer) override;

protected:
    bool IsValidSelf() const override;

private:
    uint32_t m_DayNumber; // Julian
};

} // namespace kvKelvoV13_1_0_186::Utils
