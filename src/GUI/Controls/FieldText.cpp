/*
 * Edits a text of numbers in place, one typed character or one step at a time. SetFormat splits
 * the text into fields, kept as half-open offsets into it, and the selection names one of them,
 * all or none. Typing overwrites characters within the fields and keeps their offsets valid,
 * except that a lone field may grow. Stepping can change a field's length, so it splits the text
 * again. Each change of selection resets the typing state, which decides whether the next
 * character replaces or pushes.
 */
#include "GUI/Controls/FieldText.h"

#include "Core/Convert.h"

#include <algorithm>

using namespace kvKelvoV13_1_0_186;

namespace {
constexpr std::string_view kSeparators = "+|:.;";
constexpr size_t kMaxGrowth = 10; ///< characters of a single field
constexpr long long kMaxNumber = 1'000'000'000'000;
} // namespace

void KCFieldText::SetFormat(std::string_view text) {
    m_Text = text;
    FindFields();
}

void KCFieldText::FindFields() {
    m_Fields.clear();
    // "01:02:03" gives {0,2}, {3,5} and {6,8}. Neighbouring separators make no empty field between
    // them.
    for (size_t begin = 0; (begin = m_Text.find_first_not_of(kSeparators, begin)) != m_Text.npos;) {
        const size_t end = std::min(m_Text.find_first_of(kSeparators, begin), m_Text.size());
        m_Fields.push_back({begin, end});
        begin = end;
    }
    // A text without fields gets an empty one at its end, so front() and back() are valid
    // everywhere.
    if (m_Fields.empty()) m_Fields.push_back({m_Text.size(), m_Text.size()});
    if (m_Selected >= int(m_Fields.size())) m_Selected = kAll;
}

// ---- The selection ----

void KCFieldText::SelectField(int field) {
    m_Selected = field;
    m_TypingStarted = false;
    m_DigitsTyped = 0;
}

void KCFieldText::SelectFieldAt(size_t character) {
    // In "01:02:03" character 3 is the first colon; the first field ends at 2, so the second is
    // taken. A position past the end falls back to the last field.
    const auto found =
        std::ranges::find_if(m_Fields, [character](const Field& field) { return field.end >= character; });
    SelectField(int(std::min(found, m_Fields.end() - 1) - m_Fields.begin()));
}

void KCFieldText::MoveToField(int step) {
    const int count = int(m_Fields.size());
    if (m_Selected == kNone) return;
    // Adding count keeps the remainder from going negative: from field 0 of 3, step -1 gives (0 -
    // 1 + 3) % 3 = 2.
    SelectField(count == 1 ? kAll : m_Selected == kAll ? count - 1 : (m_Selected + step + count) % count);
}

KCFieldText::Range KCFieldText::GetSelection() const {
    if (m_Selected == kNone) return {};
    const bool isAll = m_Selected == kAll;
    const size_t begin = isAll ? m_Fields.front().begin : m_Fields[size_t(m_Selected)].begin;
    const size_t end = isAll ? m_Fields.back().end : m_Fields[size_t(m_Selected)].end;
    return begin < end ? Range{begin + 1, end} : Range{};
}

// ---- Typing ----

void KCFieldText::SetZerosField(const Field& field) {
    std::fill(m_Text.begin() + ptrdiff_t(field.begin), m_Text.begin() + ptrdiff_t(field.end), '0');
}

void KCFieldText::SetZerosInRightFields() {
    for (size_t i = size_t(m_Selected) + 1; i < m_Fields.size(); ++i) SetZerosField(m_Fields[i]);
}

std::string KCFieldText::GetGrownText() const {
    const auto value = TextToNumber<long long>(m_Text);
    // The added 0 is only a place for the next digit: "12" becomes "120", and typing 5 then makes
    // "125". A lone minus is kept as "-0".
    return value != 0 ? std::to_string(value) + "0" : m_Text.starts_with('-') ? "-0" : "0";
}

/// What was typed so far moves on by one place, over separators; in a single field all that is there.
void KCFieldText::ShiftLeftSelection() {
    std::vector<size_t> places;
    const Field& changed = GetChangedField();
    for (const Field& field : m_Fields)
        if (AreAllFieldsSelected() || &field == &changed)
            for (size_t i = field.begin; i < field.end; ++i) places.push_back(i);
    const bool isWhole = !AreAllFieldsSelected() || m_Fields.size() == 1;
    // With all fields selected only the typed digits move, so untouched ones stay: typing 4, 5, 6
    // into "01:02:03" gives "01:02:04", "01:02:45" and "01:04:56".
    const size_t moving = isWhole ? places.size() : std::min(m_DigitsTyped + 1, places.size());
    for (size_t i = places.size() - moving; i + 1 < places.size(); ++i)
        m_Text[places[i]] = m_Text[places[i + 1]];
}

void KCFieldText::ChangeStringByChar(char c) {
    Field& field = GetChangedField();
    if (m_Selected >= 0) SetZerosInRightFields();
    // A single field grows until it has kMaxGrowth characters; after that it shifts like the
    // others and drops its leftmost one.
    if (m_Fields.size() == 1 && (!m_TypingStarted || m_Text.size() < kMaxGrowth)) {
        m_Text = m_TypingStarted ? GetGrownText() : "0";
        field = {0, m_Text.size()};
    } else if (m_TypingStarted) {
        ShiftLeftSelection();
    } else {
        SetZerosField(field);
    }
    m_Text[field.end - 1] = c;
    m_TypingStarted = true;
    ++m_DigitsTyped;
}

void KCFieldText::AddDeltaToField(int delta) {
    // A copy, since FindFields rebuilds the list. "59" plus 1 becomes "60" and "05" plus 1 becomes
    // "6".
    const Field field = GetChangedField();
    const std::string number = m_Text.substr(field.begin, field.end - field.begin);
    const long long value = TextToNumber<long long>(number);
    // The clamp comes before the addition, so the sum cannot overflow.
    m_Text.replace(field.begin, number.size(),
                   std::to_string(std::clamp(value, -kMaxNumber, kMaxNumber) + delta));
    FindFields();
}
