/*
 * Pins the behaviour of KCFixedString, a string whose capacity is part of its type. Text that
 * doesn't fit is cut instead of failing, null counts as empty text, and the terminator stays in
 * place. Many editing methods return the string itself, so calls are chained, and the result of
 * one line is often the starting point of the next. Two tests switch the C locale to show that
 * case and number conversion don't depend on it, and then set it to C.
 */
#include "Core/FixedString.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cmath>
#include <map>
#include <sstream>

namespace kvKelvoV13_1_0_186 {
namespace {

constexpr uint64_t npos = KCFixedStringBase::npos;

TEST(FixedString, CutsAtTheCapacityAndStaysTerminated) {
    KCFixedString<4> text;
    text << "abcdef";
    EXPECT_EQ(text, "abcd");
    EXPECT_EQ(text.size(), 4u);
    EXPECT_EQ(text.data()[4], 0);
    EXPECT_EQ(text.assign("xy").append('z', 99), "xyzz");
    EXPECT_EQ(text = 'q', "q");
    EXPECT_EQ((KCFixedString<4>("ab", "cde")), "abcd");
    EXPECT_EQ(KCFixedString<255>(KCFixedString<1023>('x', 300)).size(), 255u);

    // With no capacity at all, each kind of write must come to nothing.
    KCFixedString<0> nothing("a");
    nothing << 'a' << 12 << 1.5;
    nothing = 'a';
    EXPECT_TRUE(nothing.empty());
}

TEST(FixedString, TakesNullAsNothing) {
    const char* const null = nullptr;
    KCFixedString<8> text(null, "b");
    text << null;
    text.append(null, 5);
    EXPECT_EQ(text, "b");
    EXPECT_EQ(text.compare(null), 1);
    EXPECT_EQ(text.case_insensitive_compare(null), 1);
    EXPECT_FALSE(text == null);
    EXPECT_TRUE((text = null).empty());
}

TEST(FixedString, TakesPartsOfItself) {
    KCFixedString<10> text("abcd");
    text << text;
    EXPECT_EQ(text, "abcdabcd");
    // Two of the ten places are left, so ab is all that is added.
    text << text;
    EXPECT_EQ(text, "abcdabcdab");
    // The source lies inside the destination, so the assignment must cope with overlap.
    text = text.c_str() + 6;
    EXPECT_EQ(text, "cdab");
    EXPECT_EQ(text.append(text.c_str() + 2), "cdabab");
    // Each a becomes the whole old text cdabab, which must therefore outlast the first change. cd,
    // cdabab, b and a single c fill the ten places, and both replacements count.
    EXPECT_EQ(text.replace('a', text.c_str()), 2u);
    EXPECT_EQ(text, "cdcdababbc");
}

TEST(FixedString, WritesNumbers) {
    KCFixedString<3> narrow("ab");
    // One place is left, and the 4 of 1234 takes it; KULtoa keeps the leading digits instead.
    EXPECT_EQ(narrow << 1234, "ab4") << "the last digits stay";
    // The sign goes first and uses up the last place.
    EXPECT_EQ(narrow.assign("ab") << -5, "ab-");

    EXPECT_EQ(KCFixedString<15>(3.14159), "3.1415900000");
    // A plain double gets ten decimals, but the fifteenth character is the ninth of them.
    EXPECT_EQ(KCFixedString<15>(12345.678), "12345.678000000");
    EXPECT_EQ(KCFixedString<31>(INT64_MIN), "-9223372036854775808");

    KCFixedString<255> text;
    text << short{-1} << ' ' << 2u << ' ' << 3L << ' ' << UINT64_MAX << ' ' << 0.25f << ' ' << true;
    EXPECT_EQ(text, "-1 2 3 18446744073709551615 0.25000 true");
    // A precision of -1 gives 20 decimals, against 5 for the float above.
    EXPECT_EQ((text.clear() << PDoubleWithPrecision{0.1, -1}), "0.10000000000000000555");
    EXPECT_EQ(text.clear() << 1e300, "1000000000000000052504760255204") << "31 characters";
    EXPECT_EQ(text.clear().append_uint(255, 16), "FF");
    const unsigned char bytes[] = {0x12, 0x34};
    // The last byte is written first, as in a little-endian number.
    EXPECT_EQ(text.clear().append_hex_binary(bytes, 2), "3412");
    EXPECT_EQ(KCFixedString<31>() << reinterpret_cast<const void*>(0x7FFE12345678), "(*00007FFE12345678)");
}

TEST(FixedString, JoinsOtherKindsOfText) {
    KCFixedString<63> text;
    std::stringstream stream("stream");
    // The text ends at the embedded zero, and appending the stream doesn't use it up.
    text << std::string("a\0b", 3) << ' ' << stream << ' ' << stream;
    EXPECT_EQ(text, "a stream stream");
    text.clear() << PCurrentDateAndTime();
    EXPECT_EQ(text.size(), 24u);
    EXPECT_EQ(text.find("\n"), npos);
    // Asks for more than fits, which fills the string to its capacity of 63.
    text.clear().append_random_chars(100);
    EXPECT_EQ(text.size(), 63u);
    EXPECT_EQ(text.view().find_first_not_of("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"),
              npos);
    std::ostringstream out;
    out << KCFixedString<3>("abc");
    EXPECT_EQ(out.str(), "abc");
}

// The initial value shows whether a read that finds nothing overwrites it.
template <class T> T Read(const char* text, T value = {}) {
    KCFixedString<63>(text) >> value;
    return value;
}

TEST(FixedString, CasesAreThoseOfASCIIWhateverTheLocale) {
    std::setlocale(LC_ALL, "tr_TR.UTF-8"); // where installed: there, "I" is no "i"
    EXPECT_EQ(KCFixedString<15>("FILEVERSION").case_insensitive_compare("FileVersion"), 0);
    EXPECT_LT(KCFixedString<15>("file").case_insensitive_compare("FILES"), 0);
    EXPECT_EQ(KCFixedString<15>("XINFO").find_case_insensitive("info"), 1u);
    // Bytes beyond ASCII stay as they are, so UTF-8 letters survive unchanged.
    EXPECT_EQ(KCFixedString<15>("I\xc3\x84").to_lower(), "i\xc3\x84");
    EXPECT_EQ(KCFixedString<15>("i\xc3\xa4").to_upper(), "I\xc3\xa4");
    // The locale belongs to the whole process, so later tests would see it.
    std::setlocale(LC_ALL, "C");
}

TEST(FixedString, ReadsNumbersWhateverTheLocale) {
    // German writes a comma for the decimal point, which must not disturb the reading of 1.5.
    std::setlocale(LC_ALL, "de_DE.UTF-8");
    EXPECT_EQ(Read<double>(" \t+1.5e3x"), 1500);
    EXPECT_EQ(Read<float>("-0x1.8p1"), -3);
    EXPECT_EQ(Read<double>("1e999"), HUGE_VAL);
    EXPECT_EQ(Read<int>("12abc"), 12);
    EXPECT_EQ(Read<int>("-99999999999"), INT32_MIN);
    EXPECT_EQ(Read<int64_t>("99999999999999999999"), INT64_MAX);
    EXPECT_EQ(Read<unsigned>("-1"), UINT32_MAX);
    // An integer read that finds no number stores 0, while an unknown word leaves the bool below
    // as it was.
    EXPECT_EQ(Read<int>("abc", 7), 0);
    std::setlocale(LC_ALL, "C");

    EXPECT_TRUE(Read<bool>("maybe", true));
    EXPECT_FALSE(Read<bool>("FALSE", true));
    EXPECT_TRUE(Read<bool>("Yes"));
}

TEST(FixedString, Orders) {
    const auto less = [](const char* a, const char* b) { return KCFixedString<7>(a) < KCFixedString<7>(b); };
    EXPECT_TRUE(less("B", "a"));
    EXPECT_TRUE(less("a", "ab"));
    EXPECT_FALSE(less("ab", "a"));
    EXPECT_FALSE(less("ab", "ab"));
    EXPECT_TRUE(less("\xC3", "A")) << "signed characters order maps";
    EXPECT_TRUE(less("abcdefg", "abcdefz"));
    // The texts differ at index 13, past the first eight characters, and the signed order must
    // hold there too.
    const KCFixedString<31> longer("eight chars, \xC3\xA9 later");
    EXPECT_TRUE(longer < KCFixedString<31>("eight chars, e later"));
    EXPECT_FALSE(KCFixedString<31>("eight chars, e later") < longer);
    EXPECT_FALSE(longer < longer);
    EXPECT_EQ(KCFixedString<7>("\xC3").compare("A"), 1) << "unsigned ones compare";
    EXPECT_EQ(KCFixedString<7>("ab").compare("abc"), -1);
    EXPECT_EQ(KCFixedString<7>("aB").case_insensitive_compare("Ab"), 0);
    EXPECT_TRUE(KCFixedString<7>("ab") == KCFixedString<9>("ab"));
    EXPECT_TRUE(KCFixedString<7>("ab") != std::string("abc"));
}

TEST(FixedString, Searches) {
    const KCFixedString<31> path("a/b/c");
    EXPECT_EQ(path.find_last_of("/", 0), 3u);
    EXPECT_EQ(path.find_last_of("/", 4), npos) << "`from` is the lower bound";
    EXPECT_EQ(path.find_last_not_of("c", 1), 3u);
    EXPECT_EQ(path.find('/'), 1u);
    EXPECT_EQ(path.rfind('/'), 3u);
    EXPECT_EQ(path.find("/", 2), 3u);
    // Unlike in std::string, an empty search text is found nowhere, though begins_with and
    // ends_with accept it.
    EXPECT_EQ(path.find("", 0), npos);
    EXPECT_EQ(path.rfind(""), npos);
    EXPECT_EQ(path.find("c", 9), npos);
    EXPECT_EQ(path.rfind("/"), 3u);
    EXPECT_EQ(path.find_case_insensitive("B/C", 1), 2u);
    EXPECT_EQ(path.find_case_insensitive("B/CD", 1), npos);
    EXPECT_EQ(path.find_first_of("cb"), 2u);
    EXPECT_EQ(path.find_first_not_of("a/"), 2u);
    EXPECT_TRUE(path.begins_with("a/") && path.begins_with("") && !path.begins_with("/"));
    EXPECT_TRUE(path.ends_with("/c") && path.ends_with("") && !path.ends_with("a/b/c/d"));
}

TEST(FixedString, Edits) {
    const KCFixedString<15> letters("abcdef");
    // A negative length leaves out that many characters at the end: -1 drops the f. From 4 on, -3
    // would end before the start, which gives nothing.
    EXPECT_EQ(letters.substr(2, -1), "cde");
    EXPECT_EQ(letters.substr(2, 2), "cd");
    EXPECT_EQ(letters.substr(10, 3), "");
    EXPECT_EQ(letters.substr(4, -3), "");

    KCFixedString<15> text(letters);
    // A negative position counts from the end, so -2 starts at e, and the length is cut to what is
    // left. In abcd, -5 lies before the start and erases nothing.
    EXPECT_EQ(text.erase(-2, 5), "abcd");
    EXPECT_EQ(text.erase(-5, 1), "abcd");
    EXPECT_EQ(text.erase(1, npos), "a");
    EXPECT_EQ((text = letters).erase_all_of("ace"), "bdf");
    EXPECT_EQ((text = letters).erase_all_not_of("ace"), "ace");
    // Replaces each character that is in the set, not the sequence ae.
    EXPECT_EQ(text.replace("ae", '-'), 2u);
    EXPECT_EQ(text.reverse().to_upper(), "-C-");
    // A null replacement removes the characters.
    EXPECT_EQ(text.replace('-', nullptr), 2u);
    EXPECT_EQ(text.to_lower(), "c");

    KCFixedString<4> narrow("aaa");
    // All three are counted, although only xyz and one more x fit.
    EXPECT_EQ(narrow.replace('a', "xyz"), 3u);
    EXPECT_EQ(narrow, "xyzx");
}

TEST(FixedString, LendsItsBuffer) {
    KCFixedString<4> text;
    // Writing through peek() doesn't move the end, so reposition_end() has to look for it.
    std::memcpy(text.peek(), "full", 4);
    text.reposition_end();
    EXPECT_EQ(text, "full") << "a buffer filled to the brim counts";
    text[1] = 0;
    text.reposition_end();
    EXPECT_EQ(text, "f");
    // An index beyond the capacity leads to the terminator's place.
    EXPECT_EQ(&text[1000], text.data() + 4);

    KCFixedString<4> fresh("ab");
    EXPECT_EQ(fresh.resize(9), 4u);
    // The places gained are zeros that count toward the size, yet the comparison below ends at the
    // first of them.
    EXPECT_EQ(std::string(fresh.begin(), fresh.end()), std::string("ab\0\0", 4));
    EXPECT_EQ(fresh, KCFixedString<9>("ab"));

    char buffer[] = "......";
    // The size includes the terminator, which leaves room for three characters.
    KCFixedString<9>("abcdefg").copy_to_buffer(4, buffer);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(buffer[4], '.');
}

} // namespace
} // namespace kvKelvoV13_1_0_186
