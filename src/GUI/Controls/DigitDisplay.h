#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/InnerRect.h"

#include <map>
#include <string>

/// "DigitDisplay": shows the value of its lead parameter with an image for each character. There may be
/// several sets of images; the value's first digit is then the number of the set, its status.
class KELVO_API CDigitDisplay_X : public KCGUIControl {
public:
    explicit CDigitDisplay_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    void Move(int x, int y) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;

    bool CanEnterText() override;
    bool GetValueWinText(KCFixedStringBase& text) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    /// Each character has an image.
    bool IsStringValidForDrawing(const std::u32string& text, short status) const;

private:
    enum KEAlignment : unsigned short { eLeft, eCenter, eRight };

    void ReadDigits(const XML::CXMLElement& list);
    /// Puts the value into m_Text as it is to be shown, and returns its status.
    short UpdateText();
    void DrawText(kvGS::KCGraphicStreamBinaryWriter& writer, short status);

    bool m_UseFirstDigitAsStatus = false;
    bool m_AlwaysDisplayMaximum = false; ///< fills with zeros behind a sign, else with blanks
    bool m_AlwaysShowSign = false;
    int m_MaximumDigits = 1;
    KEAlignment m_Alignment = eCenter;
    KCInnerRect m_DrawArea;
    std::map<std::pair<short, char32_t>, KCBaseImage> m_Digits; ///< by status and character
    std::u32string m_Text;                                      ///< keeps its room from draw to draw
};
