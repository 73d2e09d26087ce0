/*
 * Tests the text form, the order and the copying of resource keys.
 */
#include "Resources/ResKey.h"

#include "Resources/ResConvert.h"

#include <gtest/gtest.h>

TEST(ResKey, HasATextForm) {
    KCResKey sub("PNG_", 1000);
    sub.m_SubID = "x";
    // 'a' << 24 leaves three zero bytes after the letter, and the text stops before them.
    const std::pair<KCResKey, const char*> cases[] = {
        {KCResKey(), "????:"},
        {KCResKey("PNG_", 1000), "PNG_:1000"},
        {KCResKey("PNG_", short(-5)), "PNG_:-5"},
        {KCResKey("PNG_", "knob"), "PNG_:knob"},
        {KCResKey("PNG_", KCFourCC("abcd")), "PNG_:abcd"},
        {KCResKey("PNG_", KCFourCC('a' << 24)), "PNG_:a"},
        {sub, "PNG_:1000!x"},
    };
    for (const auto& [key, text] : cases) EXPECT_STREQ(key.str(':').c_str(), text);
}

TEST(ResKey, IsOrderedByTypeIDAndSubID) {
    KCResKey upper("PNG_", "1"), lower("png_", "1"), sub(upper);
    // == ignores the sub ID while < takes it into account, so two keys can be equal and still
    // ordered.
    sub.m_SubID = "a";
    EXPECT_FALSE(upper == lower);
    EXPECT_FALSE(upper < lower || lower < upper);
    EXPECT_TRUE(upper == sub);
    EXPECT_TRUE(upper < sub && !(sub < upper));
    EXPECT_TRUE(KCResKey("B", "1") < KCResKey("c", "0"));
    // 0xC3 is 195 and comes after 'z' (122); as a signed char it would be negative.
    EXPECT_TRUE(KCResKey("B", "z") < KCResKey("B", "\xC3\xA4")); // unsigned bytes
}

TEST(ResKey, SharesItsConverter) {
    KCResKey key("A", "1");
    key.m_Converter = RM::GetXMLConverter();
    const KCResKey copy(key), moved(std::move(key));
    EXPECT_EQ(copy.m_Converter, moved.m_Converter);
    // A moved key is left without a converter, unlike a new one.
    EXPECT_FALSE(key.m_Converter);
    EXPECT_EQ(KCResKey().m_Converter->m_Type, KCFourCC("nada"));
}
