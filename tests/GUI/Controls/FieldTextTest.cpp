/*
 * Checks the model behind a text such as 01:02:03, whose fields are typed into, stepped and
 * selected one at a time. A helper plays a string of keys on a fresh text, so each row of the
 * table is a whole editing session.
 */
#include "GUI/Controls/FieldText.h"

#include <gtest/gtest.h>

namespace {

/// Left and right arrows select, the others step; all else is typed.
std::string Typed(const char* text, const char* keys) {
    KCFieldText fields;
    fields.SetFormat(text);
    // With everything selected, the first arrow in either direction lands on the last field, so
    // two left arrows in 01:02:03 reach the 02.
    fields.SelectAllFields();
    for (const char* key = keys; *key; ++key) {
        if (*key == '<' || *key == '>')
            fields.MoveToField(*key == '<' ? -1 : 1);
        else if (*key == '^' || *key == 'v')
            fields.AddDeltaToField(*key == '^' ? 1 : -1);
        else
            fields.ChangeStringByChar(*key);
    }
    return fields.GetText();
}

// The first digit replaces the field and later ones push it left, into the field before if need
// be: 456 makes 04, then 45, then 56 with 04 in front. Typing into a field also clears those
// behind it, while a step carries nothing over, so 00:59 becomes 00:60.
TEST(FieldText, DigitsEnterFromTheRight) {
    const struct {
        const char *text, *keys, *expected;
    } cases[] = {
        {"01:02:03", "4", "01:02:04"},
        {"01:02:03", "45", "01:02:45"},
        {"01:02:03", "456", "01:04:56"},
        {"01:02:03", "4567890", "56:78:90"},
        {"01:02:03", "<<7", "01:07:00"},
        {"01:02:03", ">12", "01:02:12"},
        {"01:02:03", "<<<<7", "01:02:07"}, // round and round
        {"+3.5", "<7", "+3.7"},
        {"12", "3", "3"},
        {"12", "123", "123"},
        {"12", "-5", "-5"},
        {"12", "01", "1"},
        {"12", "12345678901", "2345678901"},
        {"12", "<3", "3"},
        {"", "5", "5"},
        {":", "5", "5"},
        {"00:59", "^", "00:60"},
        {"-1", "v", "-2"},
        {"01:09:00", "<<^", "01:10:00"},
    };
    for (const auto& c : cases) EXPECT_EQ(Typed(c.text, c.keys), c.expected) << c.text << ' ' << c.keys;
}

TEST(FieldText, ASeparatorBelongsToTheFieldBehindIt) {
    KCFieldText fields;
    fields.SetFormat("+01:02");
    // Positions count from one: the sign is 1, the first field 2 and 3, the colon 4, the second
    // field 5 and 6. Positions 0 and 7 lie outside the text and select the nearest field.
    const size_t firsts[] = {2, 2, 2, 2, 5, 5, 5, 5};
    for (size_t character = 0; character < std::size(firsts); ++character) {
        fields.SelectFieldAt(character);
        EXPECT_EQ(fields.GetSelection().first, firsts[character]) << character;
    }
    fields.SelectAllFields();
    EXPECT_EQ(fields.GetSelection().last, 6u);
}

} // namespace
