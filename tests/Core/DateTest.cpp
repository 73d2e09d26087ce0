/*
 * Pins the calendar rules of KCDate: which dates exist, how adding days, weeks, months and years
 * behaves at month ends and at the edges of the calendar, and how text and XML are read and
 * written. Bad input shows in two ways: the constructor throws, while fromString keeps the old
 * date and sets an error.
 */
#include "Core/Date.h"

#include "XML/Element.h"

#include <gtest/gtest.h>

#include <ctime>
#include <stdexcept>

namespace kvKelvoV13_1_0_186::Utils {
namespace {

// Turns the constructor's exception into text; an empty result means that the date exists.
std::string WhyNot(unsigned short year, unsigned char month, unsigned char day) {
    try {
        KCDate(year, month, day);
    } catch (const std::out_of_range& reason) {
        return reason.what();
    }
    return "";
}

TEST(Date, ExistsOrSaysWhyNot) {
    EXPECT_EQ(WhyNot(2024, 2, 29), "");
    EXPECT_EQ(WhyNot(2023, 2, 29), "Day of month is not valid for year");
    // These three show the order of the checks: the day's range first, then the month, then the
    // year, and the first failure is the one told.
    EXPECT_EQ(WhyNot(1399, 1, 1), "Year is out of valid range: 1400..9999");
    EXPECT_EQ(WhyNot(1399, 0, 1), "Month number is out of range 1..12");
    EXPECT_EQ(WhyNot(1399, 0, 32), "Day of month value is out of range 1..31");

    // Taken before KCDate() reads the clock, so a midnight in between still satisfies the
    // comparison.
    const std::time_t now = std::time(nullptr);
    std::tm today;
    localtime_r(&now, &today);
    EXPECT_LE(KCDate(static_cast<unsigned short>(today.tm_year + 1900),
                     static_cast<unsigned char>(today.tm_mon + 1), static_cast<unsigned char>(today.tm_mday)),
              KCDate());
}

TEST(Date, CountsDaysAndMonths) {
    struct KSCase {
        const char* m_From;
        void (KCDate::*m_Add)(int);
        int m_Count;
        const char* m_To;
    };
    // Adding months or years keeps the last day of a month the last: 29 February 2024 plus a month
    // is 31 March, while 28 February 2024, not the last, becomes 28 March.
    for (const auto& [from, add, count, to] : {
             KSCase{"20240131", &KCDate::add_months, 1, "20240229"},
             {"20240130", &KCDate::add_months, 1, "20240229"},
             {"20240229", &KCDate::add_months, 1, "20240331"},
             {"20240228", &KCDate::add_months, 1, "20240328"},
             {"20240315", &KCDate::add_months, -15, "20221215"},
             {"20240229", &KCDate::add_years, 1, "20250228"},
             {"20230228", &KCDate::add_years, 1, "20240229"},
             {"20241231", &KCDate::add_days, 1, "20250101"},
             {"20240103", &KCDate::add_weeks, -1, "20231227"},
             {"99991230", &KCDate::add_days, 1, "99991231"},
         }) {
        KCDate date;
        date.fromString(from);
        (date.*add)(count);
        EXPECT_EQ(date.toString(0), to) << from;
        EXPECT_TRUE(date.IsValid());
    }
}

TEST(Date, StaysInvalidOnceItHasLeftTheCalendar) {
    for (const int direction : {1, -1}) {
        for (const auto add :
             {&KCDate::add_days, &KCDate::add_weeks, &KCDate::add_months, &KCDate::add_years}) {
            KCDate date(2024, 3, 7);
            (date.*add)(direction * INT32_MAX);
            EXPECT_FALSE(date.IsValid());
            // An invalid date remembers by which end it left: it sorts before a valid one after
            // going back, and behind it after going forward.
            EXPECT_EQ(date < KCDate(2024, 3, 7), direction < 0);
            (date.*add)(-direction);
            EXPECT_FALSE(date.IsValid());
            EXPECT_EQ(date.Year(), 0);
        }
    }
}

TEST(Date, ReadsEightDigitsOnly) {
    KCDate date(2000, 1, 1);
    for (const char* text :
         {"2024-03-07", "2024031", "20240230", "20241301", "13990101", "2024 307", "", "-0240307"}) {
        // The date isn't reset between rounds, so it also shows that the refused texts before left
        // it alone.
        date.fromString(text);
        EXPECT_EQ(date.GetError(), -2009) << text;
        EXPECT_EQ(date.toString('-'), "2000-01-01") << text;
    }
    // What follows the eight digits is ignored, and a successful read clears the error left by the
    // loop.
    date.fromString("20240307T12");
    EXPECT_TRUE(date.IsValid());
    EXPECT_EQ(date.toString('/'), "2024/03/07");
    EXPECT_EQ(date, KCDate(2024, 3, 7));
}

TEST(Date, Serializes) {
    XML::CXMLElement element("Date", "");
    KCDate(2024, 3, 7).WriteToXML(&element);
    EXPECT_EQ(element.m_Text, "20240307");
    KCDate date(2000, 1, 1);
    date.ReadFromXML(&element);
    EXPECT_EQ(date, KCDate(2024, 3, 7));
}

} // namespace
} // namespace kvKelvoV13_1_0_186::Utils
