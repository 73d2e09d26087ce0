#include "Core/Date.h"

#include "XML/Serializer.h"

#include <boost/date_time/gregorian/gregorian_types.hpp>

#include <charconv>

namespace kvKelvoV13_1_0_186::Utils {

namespace {

using boost::gregorian::date;

date ToDate(uint32_t dayNumber) { return date(dayNumber); }

/// Throws std::out_of_range, for the first part that is wrong in this order: day, month, year.
uint32_t DayNumber(unsigned short year, unsigned short month, unsigned short day) {
    const boost::gregorian::greg_day dayOfMonth(day);
    const boost::gregorian::greg_month monthOfYear(month);
    return date(year, monthOfYear, dayOfMonth).day_number();
}

/// The end of time on the side where the days or months lead.
uint32_t OutOfTime(int64_t step) {
    return date(step > 0 ? boost::date_time::pos_infin : boost::date_time::neg_infin).day_number();
}

uint32_t AddDays(uint32_t dayNumber, int64_t days) {
    static const int64_t first = date(boost::date_time::min_date_time).day_number();
    static const int64_t last = date(boost::date_time::max_date_time).day_number();
    if (ToDate(dayNumber).is_special()) return dayNumber;
    const int64_t target = dayNumber + days;
    return target < first || target > last ? OutOfTime(days) : static_cast<uint32_t>(target);
}

uint32_t AddMonths(uint32_t dayNumber, int64_t months) {
    const date from = ToDate(dayNumber);
    if (from.is_special()) return dayNumber;
    const int64_t year = from.year() + months / 12;
    if (year < 1399 || year > 10000) return OutOfTime(months);
    try {
        return (from + boost::gregorian::months(static_cast<int>(months))).day_number();
    } catch (const boost::gregorian::bad_year&) {
        return OutOfTime(months);
    }
}

/// False unless the text is digits only.
bool ReadField(std::string_view text, unsigned short& value) {
    const char* const end = text.data() + text.size();
    return std::from_chars(text.data(), end, value).ptr == end;
}

} // namespace

KCDate::KCDate()
    : KUValidatable(eNoErr), m_DayNumber(boost::gregorian::day_clock::local_day().day_number()) {}

KCDate::KCDate(unsigned short year, unsigned char month, unsigned char day)
    : KUValidatable(eNoErr), m_DayNumber(DayNumber(year, month, day)) {}

unsigned short KCDate::Year() const {
    return IsValidSelf() ? static_cast<unsigned short>(ToDate(m_DayNumber).year()) : 0;
}
unsigned char KCDate::Month() const {
    return IsValidSelf() ? static_cast<unsigned char>(ToDate(m_DayNumber).month()) : 0;
}
unsigned char KCDate::Day() const {
    return IsValidSelf() ? static_cast<unsigned char>(ToDate(m_DayNumber).day()) : 0;
}

void KCDate::add_days(int days) { m_DayNumber = AddDays(m_DayNumber, days); }
void KCDate::add_weeks(int weeks) { m_DayNumber = AddDays(m_DayNumber, int64_t{weeks} * 7); }
void KCDate::add_months(int months) { m_DayNumber = AddMonths(m_DayNumber, months); }
void KCDate::add_years(int years) { m_DayNumber = AddMonths(m_DayNumber, int64_t{years} * 12); }

KCFixedString<15> KCDate::toString(char separator) const {
    KCFixedString<15> text;
    text << Year();
    for (const int part : {Month(), Day()}) {
        if (separator != 0) text << separator;
        if (part < 10) text << '0';
        text << part;
    }
    return text;
}

void KCDate::fromString(const char* text) {
    const std::string_view digits = text ? text : "";
    unsigned short year, month, day;
    SetError(kNoDate);
    if (digits.size() < 8 || !ReadField(digits.substr(0, 4), year) ||
        !ReadField(digits.substr(4, 2), month) || !ReadField(digits.substr(6, 2), day))
        return;
    try {
        m_DayNumber = DayNumber(year, month, day);
        SetError(eNoErr);
    } catch (const std::out_of_range&) {
        // the error code says it
    }
}

void KCDate::SerializeXML(XML::KCXMLSerializer& serializer) {
    KCFixedString<15> text = toString(0);
    serializer.element_content(text);
    if (serializer.Reading()) fromString(text.c_str());
}

bool KCDate::IsValidSelf() const { return !ToDate(m_DayNumber).is_special(); }

} // namespace kvKelvoV13_1_0_186::Utils
