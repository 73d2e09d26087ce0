/*
 * Checks Base64 encoding and a tolerant decoder, each both into a new container and in place in a
 * memory block, and the 16-byte ID built on them. The two decoders must agree on each input, while
 * only the encoder into a string adds line feeds.
 */
#include "Core/Base64.h"

#include "Core/MemObj.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

namespace {

using Bytes = std::vector<std::uint8_t>;

std::string Encoded(const Bytes& bytes) {
    std::string text;
    KCBase64::Encode(bytes, text);
    return text;
}

Bytes Decoded(const std::string& text) {
    Bytes bytes;
    KCBase64::Decode(text, bytes);
    return bytes;
}

Bytes DecodedInPlace(const std::string& text) {
    Utils::KCStMemObj block(text.data(), text.size());
    EXPECT_EQ(KCBase64::DecodeInPlace(block), 0);
    const auto* bytes = static_cast<const std::uint8_t*>(block.GetPtr());
    return Bytes(bytes, bytes + block.GetPtrSize());
}

TEST(Base64, BreaksLinesAfterTheFirstGroupAndThenEvery76Characters) {
    EXPECT_EQ(Encoded({'a', 'b', 'c'}), "YWJj\n");
    EXPECT_EQ(Encoded({'A'}), "QQ==\n");
    EXPECT_EQ(Encoded({}), "");
    // 57 bytes make 19 groups: the first, a line feed, and 18 more that do not fill a line, so no
    // feed ends the text. One byte more completes the 76 characters and brings the second feed.
    EXPECT_EQ(Encoded(Bytes(57)).size(), 4u + 1 + 72);
    const std::string text = Encoded(Bytes(58));
    ASSERT_EQ(text.size(), 4u + 1 + 76 + 1);
    EXPECT_EQ(text[4], '\n');
    EXPECT_EQ(text.back(), '\n');
}

TEST(Base64, DecodesWhatPeopleSend) {
    // Characters outside the alphabet are skipped, and missing ones count as zero bits: Q is 16,
    // and 16 << 2 gives 0x40. Padding ends only its own group, so QQ==QUI= goes on to 0x41 and
    // 0x42.
    const struct {
        const char* text;
        Bytes bytes;
    } cases[] = {
        {"", {}},
        {"QQ==", {0x41}},
        {"QQ", {0x41, 0, 0}},
        {"Q", {0x40, 0, 0}},
        {"QUJDR", {0x41, 0x42, 0x43, 0x44, 0, 0}},
        {"\n Q\tU-J\nD ", {0x41, 0x42, 0x43}},
        {"QQ==QUI=", {0x41, 0x41, 0x42}},
        {"=", {0xFC, 0, 0}},
        {"?*", {}},
        {"+/+/", {0xFB, 0xFF, 0xBF}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Decoded(c.text), c.bytes) << c.text;
        EXPECT_EQ(DecodedInPlace(c.text), c.bytes) << c.text;
    }
}

TEST(Base64, GivesBackEveryLength) {
    for (std::size_t n = 0; n < 200; ++n) {
        Bytes bytes(n);
        std::iota(bytes.begin(), bytes.end(), static_cast<std::uint8_t>(n * 5));
        std::string text = Encoded(bytes);
        EXPECT_EQ(Decoded(text), bytes);
        EXPECT_EQ(DecodedInPlace(text), bytes);

        Utils::KCStMemObj block(bytes.data(), n);
        EXPECT_EQ(KCBase64::EncodeInPlace(block), 0);
        EXPECT_EQ(block.GetPtrSize(), KCBase64::size_for_encoding(n));
        std::erase(text, '\n');
        EXPECT_EQ(block, Utils::KCStMemObj(text.data(), text.size()));
    }
}

TEST(SixteenBytesID, TravelsAsText) {
    // The literal is split because a hex escape would otherwise take in the digits that follow it.
    const KC16BytesID id("\x01\x02\x03\xFF"
                         "56789abcdefg");
    const std::string text = id.Encode();
    EXPECT_EQ(text.size(), 25u);
    KC16BytesID read;
    read.Decode(text);
    EXPECT_EQ(read, id);
    EXPECT_TRUE(id < KC16BytesID("\x01\x02\x04"
                                 "0000000000000"));
    // Bytes compare as unsigned; as a signed value, 0xFF would sort first.
    EXPECT_TRUE(KC16BytesID() < KC16BytesID("\xFF"
                                            "000000000000000"));
    read.Decode("QQ==");
    EXPECT_FALSE(read.IsDefault());
    read.Decode("");
    EXPECT_TRUE(read.IsDefault());
}

} // namespace
