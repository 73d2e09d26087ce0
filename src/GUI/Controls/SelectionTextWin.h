#pragma once

#include "GUI/ControlBase/StaticText.h"

#include <cstdint>
#include <vector>

/// A text of which a part can be marked. Characters count from 1; 0: none.
class KELVO_API KCSelectionTextWin : public KCStaticText {
public:
    /// Looks like the other window, but never cuts its text.
    explicit KCSelectionTextWin(const KCStaticText& other);

    bool IsSelection() const { return m_SelectionStart != 0 && m_SelectionEnd != 0; }
    void SetSelectedText(int64_t start, int64_t end);
    /// 0: beside the text. In GUI units; only x counts.
    int64_t GetCharIndexFromMousePos(short x, short y);

    int GetDrawInstructionsRelativeTo(kvGS::KCGraphicStreamBinaryWriter& writer,
                                      const KURect<short>& rect) override;

private:
    /// Where the text begins, which stands in the middle of its window.
    int Measure();
    /// The first column of a character that shows.
    int GetColumn(int64_t character, int textLeft, int otherwise) const;

    int64_t m_SelectionStart = 0, m_SelectionEnd = 0;
    std::vector<short> m_Ends; ///< of the characters, from the beginning of the text
};
