#pragma once

#include "Export.h"

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

/// A text with a number in each of its fields, such as "01:02:03", while it is typed. Fields are what stands
/// between the characters "+|:.;"; there is always one at least.
///
/// Digits enter a field from the right: the first one replaces what is there, the next ones push the others
/// to the left. With all fields selected they push them through the whole text.
class KELVO_API KCFieldText {
public:
    KCFieldText() { SetFormat({}); }
    /// Finds the fields anew. What is selected stays so.
    void SetFormat(std::string_view text);
    const std::string& GetText() const { return m_Text; }

    // The selection. Each of these begins to type anew.
    void SelectNoField() { SelectField(kNone); }
    void SelectAllFields() { SelectField(kAll); }
    /// The one with this character, counted from 1. A separator belongs to the field behind it.
    void SelectFieldAt(size_t character);
    /// To the next (1) or previous (-1) one, round and round; from all fields to the last.
    void MoveToField(int step);
    bool AreAllFieldsSelected() const { return m_Selected == kAll; }
    /// Its characters, counted from 1. 0 and 0: none.
    struct Range {
        size_t first = 0, last = 0;
    };
    Range GetSelection() const;

    // Changes of the selected field, or else of the last one
    /// A digit or "-". The fields behind the selected one become 0.
    void ChangeStringByChar(char c);
    /// Without a carry and without leading zeros.
    void AddDeltaToField(int delta);

private:
    struct Field {
        size_t begin, end;
    };
    static constexpr int kNone = -1, kAll = -2;

    void FindFields();
    void SelectField(int field);
    Field& GetChangedField() { return m_Selected >= 0 ? m_Fields[size_t(m_Selected)] : m_Fields.back(); }
    /// With room for one more digit.
    std::string GetGrownText() const;
    void SetZerosField(const Field& field);
    void SetZerosInRightFields();
    void ShiftLeftSelection();

    std::string m_Text;
    std::vector<Field> m_Fields;
    int m_Selected = kNone;       ///< an index, or one of the two above
    bool m_TypingStarted = false; ///< since the selection changed
    size_t m_DigitsTyped = 0;     ///< the same
};
