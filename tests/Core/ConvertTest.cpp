/*
 * Pins how text becomes numbers and numbers become text, edge cases included. The strict integer
 * readers hand back an error code and still store what they read, the tolerant ones pick a number
 * out of surrounding text, and the real-number code is compared with the C library's own strtod,
 * strtof and printf. The integer and list writers append to the string they are given, so several
 * expectations build on what an earlier line left there.
 */
#include "Core/Convert.h"
#include "Core/Errors.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(Convert, StrictIntegersSayWhatIsWrong) {
    struct KSCase {
        const char* m_Text;
        int m_Value;
        int m_Result;
    };
    // Out of range stores the low 32 bits: 2147483648 becomes INT32_MIN, and 18446744073709551621,
    // which is 2^64 + 5, becomes 5. Spaces and tabs may lead, a line feed may not.
    for (const auto& [text, value, result] : {
             KSCase{" \t42", 42, 0},
             {"+42", 42, 0},
             {"42 ", 42, eNotJustANumber},
             {"-5x", -5, eNotJustANumber},
             {"", 0, eNotANumber},
             {"+", 0, eNotANumber},
             {"-x", 0, eNotANumber},
             {"- 5", 0, eNotANumber},
             {"\n5", 0, eNotANumber},
             {"-2147483648", INT32_MIN, 0},
             {"2147483648", INT32_MIN, eOutOfRangeNumber},
             {"-2147483649", INT32_MAX, eOutOfRangeNumber},
             {"18446744073709551621", 5, eOutOfRangeNumber},
         }) {
        // 99 shows that a text without a number still overwrites the value, with 0.
        int read = 99;
        EXPECT_EQ(KUAtoi(text, read), result) << text;
        EXPECT_EQ(read, value) << text;
    }
    signed char small = 0;
    EXPECT_EQ(KUAtoi("300", small), eOutOfRangeNumber);
    // 300 - 256 = 44, the low eight bits.
    EXPECT_EQ(small, 44);
    int64_t large = 0;
    EXPECT_EQ(KUAtoi("-9223372036854775808", large), 0);
    EXPECT_EQ(large, INT64_MIN);
    EXPECT_EQ(KUAtoi("18446744073709551615", large), 0) << "64 bits take every text that fits them";
    EXPECT_EQ(large, -1);
    EXPECT_EQ(KUAtoi("18446744073709551616", large), eOutOfRangeNumber);
}

TEST(Convert, StrictUnsignedIntegersRefuseASign) {
    unsigned int value = 0;
    // The digits are stored without their sign, so the value alone doesn't tell that the text was
    // refused.
    EXPECT_EQ(KUAtou("-7", value), eNegativeNumber);
    EXPECT_EQ(value, 7u);
    EXPECT_EQ(KUAtou("4294967296", value), eOutOfRangeNumber);
    EXPECT_EQ(value, 0u);
    EXPECT_EQ(KUAtou("4294967295", value), 0);
    EXPECT_EQ(value, UINT32_MAX);
    uint64_t large = 0;
    EXPECT_EQ(KUAtou("18446744073709551615", large), 0);
    EXPECT_EQ(large, UINT64_MAX);
    EXPECT_EQ(KUAtou("99999999999999999999", large), eOutOfRangeNumber);
}

TEST(Convert, TolerantReaders) {
    EXPECT_EQ(KUAtol(" -12abc"), -12);
    EXPECT_EQ(KUAtol("abc"), 0);
    EXPECT_EQ(KUAtol("4294967297"), 1);

    const char* next = "x=10;y=-3";
    int value = 0;
    // Each call leaves `next` at the start of the following number, sign included, or at the end
    // of the text, which lets a caller loop until eNotANumber.
    EXPECT_EQ(str_to_int(next, next, value), 0);
    EXPECT_EQ(value, 10);
    EXPECT_STREQ(next, "-3");
    EXPECT_EQ(str_to_int(next, next, value), 0);
    EXPECT_EQ(value, -3);
    EXPECT_STREQ(next, "");
    EXPECT_EQ(str_to_int(next, next, value), eNotANumber);
    signed char small = 0;
    // The single minus among the signs negates, and -300 + 256 = -44 is what eight bits keep.
    EXPECT_EQ(str_to_int("+-+300", next, small), 0);
    EXPECT_EQ(small, -44);
}

TEST(Convert, ReadsRealsAsTheCLibraryDoes) {
    for (const char* text : {"1e999",
                             "-1e999",
                             "1e-999",
                             "0.0001e-99999999999999999999",
                             "1e99999999999999999999",
                             "0x1p5",
                             "0X.8",
                             "0x",
                             "0xg",
                             "0x-5",
                             "0xinf",
                             "0x.p1",
                             " \n\v+12.5abc",
                             "+-5",
                             "--5",
                             "inf",
                             "-INFINITY",
                             "infx",
                             "-0",
                             "1e-310",
                             "0x1p-2000",
                             "0x1p2000",
                             ".5",
                             ".",
                             "5.",
                             "abc",
                             "",
                             "1e",
                             "1e+",
                             "4.9e-324",
                             "2e-324",
                             "1.7976931348623159e308",
                             "0x0.0000000001p1063",
                             "000000000.0001e312",
                             "0.1.2",
                             "1,5",
                             "0e999999"}) {
        // Equality can't tell -0 from 0 and fails for NaN, so both get a check of their own below.
        EXPECT_EQ(TextToNumber<double>(text), std::strtod(text, nullptr)) << text;
        EXPECT_EQ(TextToNumber<float>(text), std::strtof(text, nullptr)) << text;
    }
    EXPECT_TRUE(std::isnan(TextToNumber<double>("nan")));
    EXPECT_TRUE(std::signbit(TextToNumber<double>("-1e-999")));

    EXPECT_EQ(KUStod("  1.25 dB"), 1.25);
    // Results that are too large, or too small for a normal double such as 1e-320, count as 0
    // here, unlike in TextToNumber.
    for (const char* text : {"abc", "", "1e999", "1e-999", "1e-320"}) EXPECT_EQ(KUStod(text), 0) << text;
}

TEST(Convert, ReadsCommasAsTheUserMeansThem) {
    // A lone comma before three digits groups thousands in 20,000 but marks decimals in 0,125 and
    // 1234,567, since no grouped number starts that way. Within one number that has both a comma
    // and a point, the later one is the decimal sign, as in 1.234,5.
    const std::map<std::string, double> typed = {
        {"1,5 dB", 1.5},        {"-,5", -0.5},          {"-0,250", -0.25},   {"0,125", 0.125},
        {"20,000 Hz", 20000},   {"1,250,000", 1250000}, {"1,234.5", 1234.5}, {"1.234,5", 1234.5},
        {"1234,567", 1234.567}, {"1,5, 2,5", 1.5},      {"1.5, 2.5", 1.5},   {"1.250", 1.25}};
    for (const auto& [text, value] : typed) EXPECT_EQ(KUStod(WithDecimalPoint(text).c_str()), value) << text;
}

TEST(Convert, ReadsIntegersAsTheCLibraryDoes) {
    for (const char* text : {"12x", " -7", "0x10", "99999999999999999999", "-99999999999999999999",
                             "18446744073709551615", "-1", "+-1", "", "x"}) {
        EXPECT_EQ(TextToNumber<long>(text), std::strtol(text, nullptr, 10)) << text;
        EXPECT_EQ(TextToNumber<unsigned long>(text), std::strtoul(text, nullptr, 10)) << text;
    }
    // Narrow types clamp to their limits, where KUAtoi would keep the low bits.
    EXPECT_EQ(TextToNumber<short>("40000"), 32767);
    EXPECT_EQ(TextToNumber<short>("-32768"), -32768);
}

TEST(Convert, WritesRealsAsPrintfDoes) {
    // A fixed seed gives the same values in every run.
    std::mt19937_64 random(7);
    for (int i = 0; i < 3000; ++i) {
        const uint64_t bits = random();
        double value;
        std::memcpy(&value, &bits, sizeof value);
        // Raw bit patterns spread over the whole range of exponents and are seldom ordinary
        // numbers. The odd rounds therefore scale a 64-bit integer by 2^-50, which keeps it within
        // 8192 of zero.
        if (i % 2) value = std::ldexp(static_cast<double>(static_cast<int64_t>(bits)), -50);
        if (std::isnan(value)) continue;
        // 25 is odd, so both the even and the odd rounds go through the precisions 0 to 24.
        const int precision = i % 25;
        // The longest %.*f text here is a sign, 309 digits, a point and 24 decimals, 335
        // characters.
        char expected[512];
        std::snprintf(expected, sizeof expected, "%.*f", precision, value);
        EXPECT_STREQ(FormatFixed(value, precision).c_str(), expected);
        std::snprintf(expected, sizeof expected, "%.*g", precision, value);
        EXPECT_STREQ(FormatGeneral(value, precision).c_str(), expected);
        // The shortest text must still read back as exactly the same value.
        EXPECT_EQ(TextToNumber<double>(FormatShortest(value)), value);
    }
    EXPECT_STREQ(FormatGeneral(1e6).c_str(), "1e+06");
    EXPECT_STREQ(FormatShortest(1e5).c_str(), "100000");
    // The sign and 309 digits fill the first 310 characters; what follows shows that a precision
    // of 9999 is cut to 80.
    EXPECT_STREQ(FormatFixed(-DBL_MAX, 9999).c_str() + 310, ('.' + std::string(80, '0')).c_str());
}

TEST(Convert, OldDecimals) {
    EXPECT_EQ(KUAtof_Obsolete("  -1.5e2"), -150);
    EXPECT_EQ(KUAtof_Obsolete(".25"), 0.25);
    EXPECT_EQ(KUAtof_Obsolete("1e"), 1);
    EXPECT_EQ(KUAtof_Obsolete("1e 5"), 1);
    // Spaces may lead here, a tab may not.
    EXPECT_EQ(KUAtof_Obsolete("\t1"), 0);
    EXPECT_EQ(KUAtof_Obsolete("x"), 0);
    // The tolerances from here on allow an error in the last digits, which TextToNumber isn't
    // granted above.
    EXPECT_DOUBLE_EQ(KUAtof_Obsolete("123456789012345678901234567890"), 123456789012345678e12);
    EXPECT_NEAR(KUAtof_Obsolete("1e-100") / 1e-100, 1, 1e-14);
    EXPECT_NEAR(KUAtof_Obsolete("2.5e300") / 2.5e300, 1, 1e-14);
    EXPECT_EQ(KUAtof_Obsolete("1e999"), HUGE_VAL);
    EXPECT_EQ(KUAtof_Obsolete("0e999"), 0);
    EXPECT_EQ(KUAtof_Obsolete("1e-999"), 0);
}

TEST(Convert, WritesIntegersInAnyRadix) {
    std::string text;
    EXPECT_EQ(KUUtoa(255, text, 16), "FF");
    // Radix 1 writes the sign but no digit, and the text keeps growing: FF, then FF-.
    EXPECT_EQ(KULtoa(-10, text, 1), "FF-");
    // INT32_MIN has no positive counterpart in 32 bits; its magnitude 2^31 is a 1 and 31 zeros.
    EXPECT_EQ(KULtoa(INT32_MIN, text, 2), "FF--1" + std::string(31, '0'));
    KCFixedString<3> narrow;
    EXPECT_EQ(KULtoa(-1234, narrow, 10), "-12") << "the leading digits stay";
    // Above radix 36 the digits and letters run out, and nothing is written.
    EXPECT_EQ(KUUtoa(1, narrow.clear(), 37), "");
}

TEST(Convert, JoinsLists) {
    using Items = std::vector<KCFixedString<31>>;
    // The text starts with a line feed of the caller's, which must survive although no break may
    // follow the last item.
    const auto joined = [](const Items& items, uint64_t perLine) {
        std::string text = "\n";
        JoinStringsWithLineBreaks(items, ", ", text, perLine);
        return text;
    };
    EXPECT_EQ(joined({"a", "b", "c", "d", "e"}, 3), "\na, b, c\nd, e");
    EXPECT_EQ(joined({"a", "b", "c"}, 3), "\na, b, c");
    // A count of 1 still puts two items on the first line.
    EXPECT_EQ(joined({"a", "b", "c"}, 1), "\na, b\nc");
    EXPECT_EQ(joined({}, 3), "\n") << "the caller's own line feed stays";
    std::string text;
    JoinStrings(Items{"x", "y", "z"}, "; ", text);
    EXPECT_EQ(text, "x; y; z");

    const float reals[] = {0.1f, 0.5f, 1e21f};
    // The assignment clears the text and passes it on by reference in one go. Reals get up to 20
    // significant digits, so 0.1f shows its binary error.
    FloatArrayToString(reals, 3, " ", text = "", 10);
    EXPECT_EQ(text, "0.10000000149011611938 0.5 1.0000000200408773427e+21");
    // Small integers are written as numbers: 65 doesn't turn into A.
    const signed char integers[] = {-128, 0, 65};
    IntArrayToString(integers, 3, " ", text = "", 0);
    EXPECT_EQ(text, "-128 0 65");
}

TEST(Convert, SmallTextUtilities) {
    char buffer[] = "........";
    // A size of 256 and a null source both leave the buffer as it was.
    KUSafeStrcpy(buffer, "x", 256);
    KUSafeStrcpy(buffer, nullptr, 4);
    EXPECT_STREQ(buffer, "........");
    // Three characters and the terminator make up the 4, and the dots behind them stay.
    KUSafeStrcpy(buffer, "hello", 4);
    EXPECT_EQ(std::string(buffer, 8), std::string("hel\0....", 8));
    // What the text doesn't fill is zeroed up to the given size.
    KUSafeStrcpy(buffer, "x", 8);
    EXPECT_EQ(std::string(buffer, 8), std::string("x\0\0\0\0\0\0\0", 8));

    EXPECT_EQ(KUIsAcceptableCharacters(" Az~"), 0);
    EXPECT_EQ(KUIsAcceptableCharacters("a\tb"), -13557);
    EXPECT_EQ(KUIsAcceptableCharacters("\xC3\xA9"), -13557);

    // In ASCII, [ follows Z and ` precedes a, so a range that is one too wide would let them
    // through.
    char name[] = "a-B 9\xC3\xA9[z`";
    stringRemoveNonAlphaNum(name);
    EXPECT_STREQ(name, "aB9z");
}

} // namespace
} // namespace kvKelvoV13_1_0_186
