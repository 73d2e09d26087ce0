#include "Core/Utf8.h"

#include "Core/Errors.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace kvKelvoV13_1_0_186 {
namespace {

TEST(Utf8, DecodesOnlyWholeValidCharacters) {
    struct KSCase {
        std::string m_Bytes;
        int64_t m_Max;
        int64_t m_Length;
        int32_t m_CodePoint;
    };
    for (const auto& [bytes, max, length, codePoint] : {
             KSCase{"a", -1, 1, 'a'},
             {std::string(1, 0), 1, 1, 0},
             {"\xC3\xA9", -1, 2, 0xE9},
             {"\xE2\x82\xAC", 3, 3, 0x20AC},
             {"\xF4\x8F\xBF\xBF", -1, 4, 0x10FFFF},
             {"a", 0, 0, -1},
             {"\xC3\xA9", 1, -3, -1},
             {"\xC3", -1, -3, -1},
             {"\x80", -1, -3, -1},
             {"\xC0\x80", -1, -3, -1},
             {"\xE0\x9F\xBF", -1, -3, -1},
             {"\xED\xA0\x80", -1, -3, -1},
             {"\xF4\x90\x80\x80", -1, -3, -1},
         }) {
        int32_t read = 99;
        EXPECT_EQ(UTF8DecodeChar(reinterpret_cast<const uint8_t*>(bytes.c_str()), max, read), length)
            << bytes;
        EXPECT_EQ(read, codePoint) << bytes;
    }
    EXPECT_EQ(UTF8CharCount("a\xC3(b"), 1);
    EXPECT_EQ(UTF8CharCount("\xC3\xA9\xE2\x82\xAC."), 3);
    EXPECT_TRUE(UTF8IsValid("\xC3\xA9", 2));
    EXPECT_FALSE(UTF8IsValid("\xC3\xA9", 1));
    EXPECT_FALSE(UTF8IsValid("a\0b", 3));
    EXPECT_TRUE(UTF8IsValid("", 0));
}

TEST(Utf8, TakesTextsApartByCharacters) {
    char first[32];
    char second[32];
    EXPECT_STREQ(UTF8SubString("a\xC3\xA9\xE2\x82\xAC.", 1, 2, first), "\xC3\xA9\xE2\x82\xAC");
    UTF8SplitAtMiddle("abcde", first, second);
    EXPECT_STREQ(first, "ab");
    EXPECT_STREQ(second, "cde");
    UTF8SplitAtMiddle(second, second, first);
    EXPECT_STREQ(second, "c");
    EXPECT_STREQ(first, "de");
    UTF8SplitAtMiddle("\xC3\xA9", first, second);
    EXPECT_STREQ(first, "");
    EXPECT_STREQ(second, "\xC3\xA9");

    char text[] = "\xC3\xA9-\xC3\xA9";
    UTF8RemoveFirstChar(text);
    EXPECT_STREQ(text, "-\xC3\xA9");
    UTF8RemoveLastChar(text);
    EXPECT_STREQ(text, "-");
    UTF8RemoveLastChar(text);
    UTF8RemoveLastChar(text);
    UTF8RemoveFirstChar(text);
    EXPECT_STREQ(text, "");
}

std::string ShortName(uint64_t maxChars, std::string name) {
    FormatShortName(maxChars, name);
    return name;
}

TEST(Utf8, ShortensNames) {
    EXPECT_EQ(ShortName(8, "Stereo Microphone Channel"), "StrMcChn");
    EXPECT_EQ(ShortName(4, "Echo Delay"), "Ecly");
    EXPECT_EQ(ShortName(10, "Short"), "Short");
    EXPECT_EQ(ShortName(3, "\xC3\xA9\xC3\xA9\xC3\xA9\xC3\xA9\xC3\xA9"), "\xC3\xA9\xC3\xA9\xC3\xA9");
    EXPECT_EQ(ShortName(3, "A\xC3\xA9\xE2\x82\xAC\xE2\x82\xAC"), "A\xE2\x82\xAC\xE2\x82\xAC")
        << "whole characters";
    EXPECT_EQ(ShortName(0, "abc"), "");
    std::string name = "Short";
    FormatFixedName(10, name);
    EXPECT_EQ(name, "Short     ");
    FormatLongName(3, name);
    EXPECT_EQ(name, "Short     ");
    ShortenNameKeepEnds(5, name = "abcdefghij");
    EXPECT_EQ(name, "abhij");
    RemoveSpacesAndDashes(1, name = "a  b-c");
    EXPECT_EQ(name, "a bc") << "of two neighbours the second one stays";
    RemoveSpacesAndDashes(2, name = std::string(40000, 'x') + "- ");
    EXPECT_EQ(name.size(), 40001u);

    EXPECT_EQ(StrShortenWithMdlDots(7, name = "abcdefghij", 4), 0);
    EXPECT_EQ(name, "ab..hij");
    EXPECT_EQ(StrShortenWithMdlDots(7, name = "abcdefghij", 8), eValueWrongSize);
    EXPECT_EQ(name, "abcdefghij");
    EXPECT_THROW(StrShortenWithMdlDots(1, name, 0), std::out_of_range);
}

TEST(Utf8, ChecksIdentifiers) {
    EXPECT_TRUE(IsValidGUID("0123abcd-0000-4000-8000-00000000ABCD"));
    for (const char* text :
         {"{0123abcd-0000-4000-8000-00000000ABCD}", "0123abcd-0000-4000-8000-00000000ABC",
          "0123abcd-0000-4000-8000-00000000ABCG", "0123abcd00000-4000-8000-00000000ABCD", ""})
        EXPECT_FALSE(IsValidGUID(text)) << text;
}

TEST(Utf8, AcceptsOnlyTheOwnWebDomain) {
    const std::string domain = KelvoWebDomain;
    for (const std::string& text :
         {"https://" + domain, "http://www." + domain + "/a b?c#d", "https://" + domain + "?q",
          "https://" + domain + ":8080/x", "https://" + domain + "#top"})
        EXPECT_TRUE(IsValidKelvoURL(text)) << text;
    for (const std::string& text :
         {domain, "ftp://" + domain, "https://x" + domain, "https://" + domain + ".other.example",
          "https://wwwx" + domain, "https://" + domain + ":x@other.example",
          "https://" + domain + ":80@other.example", "https://" + domain + "@other.example",
          "https://" + domain + "/\nx", "https://" + domain + '\0' + "x", " https://" + domain,
          "https://" + domain + "\\@other.example"})
        EXPECT_FALSE(IsValidKelvoURL(text)) << text;
    EXPECT_TRUE(IsValidKelvoURL("https://" + domain + "/" + std::string(1000000, 'x')));
}

} // namespace
} // namespace kvKelvoV13_1_0_186
