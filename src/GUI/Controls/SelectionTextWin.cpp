/*
 * Draws a centred text with a marked stretch, and finds the character under the mouse. Both go
 * through Measure(), which refills m_Ends from the current text, so it has to run before m_Ends or
 * GetColumn() is used. The marks count from 1, so index n - 1 holds the end of character n.
 */
#include "GUI/Controls/SelectionTextWin.h"

#include "Core/Utf8.h"
#include "GraphicStream/Writer.h"

#include <algorithm>

KCSelectionTextWin::KCSelectionTextWin(const KCStaticText& other) : KCStaticText(other) {
    SetTruncMode(PluginViewManager::eTruncNone);
}

void KCSelectionTextWin::SetSelectedText(int64_t start, int64_t end) {
    m_SelectionStart = start;
    m_SelectionEnd = end;
}

int KCSelectionTextWin::Measure() {
    const std::string_view text = m_Text.GetText();
    m_Ends.clear();
    for (size_t i = 1; i <= text.size(); ++i) {
        const std::string_view begin = UTF8Cut(text, i);
        m_Ends.push_back(m_Text.GetTextWidth(KCFixedString<255>(begin.data(), begin.size()).c_str()));
    }
    return (m_DrawableRect.left - (m_Ends.empty() ? 0 : m_Ends.back()) + m_DrawableRect.right) / 2;
}

// With ends at 6, 12 and 18, a distance of 12 gives character 3. A distance of 18 finds no later
// end, and the minimum keeps it at 3 instead of 4.
int64_t KCSelectionTextWin::GetCharIndexFromMousePos(short x, short) {
    const int distance = x - Measure();
    if (m_Ends.empty() || distance < 0 || distance > m_Ends.back()) return 0;
    const auto found = std::ranges::find_if(m_Ends, [distance](short end) { return end > distance; });
    return std::min(found - m_Ends.begin() + 1, std::ssize(m_Ends));
}

int KCSelectionTextWin::GetColumn(int64_t character, int textLeft, int otherwise) const {
    if (character > std::ssize(m_Ends)) return otherwise;
    const auto end = m_Ends.begin() + character - 1;
    const int column = std::max(textLeft + (character == 1 ? 0 : end[-1]), int(m_DrawableRect.left));
    return column < textLeft + *end && column <= m_DrawableRect.right ? column : otherwise;
}

int KCSelectionTextWin::GetDrawInstructionsRelativeTo(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                      const KURect<short>& rect) {
    KCStaticText::GetDrawInstructionsRelativeTo(writer, rect);
    if (!IsSelection()) return 0;
    const int textLeft = Measure();
    const int left = GetColumn(m_SelectionStart, textLeft, m_DrawableRect.left + 1) - 1;
    // The mark ends 5 pixels after the last character begins. If that character doesn't show, its
    // number stands in: 4 gives left + 20 - 10 + 5.
    const int right = GetColumn(m_SelectionEnd, textLeft, left + int(m_SelectionEnd) * 5 - 10) + 5;
    KURect<short> mark(short(m_DrawableRect.top + 2), short(left), short(m_DrawableRect.bottom - 2),
                       short(right));
    mark -= rect.TopLeft();
    writer.DrawXORRect(mark);
    return 0;
}
