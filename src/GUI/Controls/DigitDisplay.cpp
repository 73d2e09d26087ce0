/*
 * Draws a parameter's value as a row of images, looked up by status and character. At each draw
 * UpdateText formats the value into m_Text and returns the status, IsStringValidForDrawing checks
 * that the images exist, and only then DrawText places them. The description fills the image map
 * and the settings. Its draw area stays in GUI units until FinishCreateSelf makes it relative to
 * the control.
 */
#include "GUI/Controls/DigitDisplay.h"

#include "Core/Utf8.h"
#include "GraphicStream/Writer.h"
#include "XML/Values.h"

#include <algorithm>

namespace {

constexpr int kMaxCharacters = 31;
constexpr const char* kAlignments[] = {"Left", "Center", "Right"}; // by KEAlignment

void AppendCharacters(std::string_view text, std::u32string& characters) {
    while (!text.empty()) {
        int32_t character = 0;
        const int64_t bytes =
            UTF8DecodeChar(reinterpret_cast<const uint8_t*>(text.data()), int64_t(text.size()), character);
        // Ends at the first bytes that don't decode and keeps the characters before them. Without
        // this the loop might not advance.
        if (bytes <= 0) return;
        characters += char32_t(character);
        text.remove_prefix(size_t(bytes));
    }
}

} // namespace

CDigitDisplay_X::CDigitDisplay_X(CStandardGUI_X* gui) : KCGUIControl(gui) {
    m_Direction = eDirectionVertical;
}

KCBaseControl* CDigitDisplay_X::Clone() const { return new CDigitDisplay_X(*this); }

void CDigitDisplay_X::Move(int x, int y) {
    // The shift is worked out from the control's old position, so this has to come before the base
    // class moves it.
    m_DrawArea.Move(GetDrawableRect(), x, y);
    KCGUIControl::Move(x, y);
}

// ---- Typed values ----

bool CDigitDisplay_X::CanEnterText() {
    const auto& registrations = GetParamRegDataVec();
    return GetControlFlag(eControlFlagReciveTextEntery) && !registrations.empty() &&
           registrations.front().GetValueWin();
}

bool CDigitDisplay_X::GetValueWinText(KCFixedStringBase& text) {
    // CanEnterText also ensures that there is a first registration, which front() needs.
    if (!CanEnterText() || !GetParamRegDataVec().front().GetParam()) return false;
    GetParamRegDataVec().front().GetParam()->GetValueString(text);
    return true;
}

// ---- Drawing ----

bool CDigitDisplay_X::IsStringValidForDrawing(const std::u32string& text, short status) const {
    // One missing image hides the whole text. An empty text passes and draws nothing.
    return std::ranges::all_of(text, [&](char32_t character) {
        return m_Digits.contains({status, character});
    });
}

short CDigitDisplay_X::UpdateText() {
    // The description may hold any number; the clamp keeps a negative one from becoming a huge
    // size_t.
    const size_t maximum = size_t(std::clamp(m_MaximumDigits, 0, kMaxCharacters));
    // Inserts as many characters as are lacking at that moment, so a text that is already long
    // enough stays as it is.
    const auto fill = [&](size_t place, char32_t character) {
        if (m_AlwaysDisplayMaximum && m_Text.size() < maximum)
            m_Text.insert(place, maximum - m_Text.size(), character);
    };
    KCFixedString<kMaxCharacters> value;
    GetLeadParamRegData()->GetParam()->GetValueString(value);
    m_Text.clear();
    AppendCharacters(value.view(), m_Text);

    if (m_AlwaysShowSign) {
        const bool hasSign = !m_Text.empty();
        // "12" becomes "+12" and "-3" stays. A leading 0 gets a blank, so "0.5" becomes " 0.5" and
        // keeps its width.
        if (hasSign && m_Text[0] != '-') m_Text.insert(0, 1, m_Text[0] == '0' ? ' ' : '+');
        // Zeros go behind the sign at place 1: with a maximum of 5, "+12" becomes "+0012". An
        // empty text has no sign and is filled from place 0.
        fill(hasSign, '0');
    }
    short status = 0;
    if (m_UseFirstDigitAsStatus && !m_Text.empty()) {
        // Without the sign setting, "312" gives status 3 and leaves "12" to be shown.
        status = short(m_Text[0] - '0');
        m_Text.erase(0, 1);
    }
    // Comes after the status digit has gone, so that its place is filled too: with a maximum of 4,
    // "12" gets two blanks in front.
    fill(0, ' ');
    // Cuts at the end: with a maximum of 3, "12345" shows as "123".
    m_Text.resize(std::min(m_Text.size(), maximum));
    return status;
}

void CDigitDisplay_X::DrawText(kvGS::KCGraphicStreamBinaryWriter& writer, short status) {
    const auto getWidth = [&](char32_t character) {
        // at() throws for a missing image, so the text must have passed IsStringValidForDrawing
        // with the same status.
        return int(m_Digits.at({status, character}).GetDefaultWidth());
    };
    int width = 0;
    for (const char32_t character : m_Text) width += getWidth(character);
    const KURect<short> area = m_DrawArea.Get(GetDrawableRect());
    const int room = area.Width() - width;
    // An area 100 wide and a text 60 wide leave 40: centred text starts at 20 and right-aligned
    // text at 40. A text wider than the area makes the room negative, and these two then start
    // left of the area.
    int x = area.left + (m_Alignment == eLeft ? 0 : m_Alignment == eCenter ? room / 2 : room);
    for (const char32_t character : m_Text) {
        writer.DrawPNGAtPosition(m_Digits.at({status, character}).GetResID(), {short(x), area.top}, {});
        x += getWidth(character);
    }
}

int CDigitDisplay_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const int result = KCGUIControl::GetDrawInstructions(writer);
    const KCParamRegistrationData* lead = GetLeadParamRegData();
    if (lead && lead->GetParam()) {
        const short status = UpdateText();
        if (IsStringValidForDrawing(m_Text, status)) DrawText(writer, status);
    }
    if (IsDisabled()) {
        const KURect<short>& rect = GetDrawableRect();
        // Lies over the digits as a translucent white veil, so it has to be drawn after them. It
        // is placed from the control's own corner, 2 pixels inside each side.
        writer.DrawSolidRect({255, 255, 255, 70},
                             KURect<short>(2, 2, short(rect.Height() - 2), short(rect.Width() - 2)));
    }
    return result;
}

// ---- Its description ----

void CDigitDisplay_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        const auto& name = child->m_Name;
        if (name == "UseFirstDigitAsStatusIndication") {
            m_UseFirstDigitAsStatus = true;
        } else if (name == "AlwaysDisplayMaximumDigits") {
            m_AlwaysDisplayMaximum = true;
        } else if (name == "AlwaysShowSign") {
            m_AlwaysShowSign = true;
        } else if (name == "MaximumDisplayDigits") {
            XML::ReadFromXML_Int(child, m_MaximumDigits);
        } else if (name == "DigitsAlignment") {
            const auto alignment = std::ranges::find(kAlignments, child->m_Text);
            // An unknown name leaves the alignment as it was.
            if (alignment != std::end(kAlignments)) m_Alignment = KEAlignment(alignment - kAlignments);
        } else if (name == "DigitDrawArea") {
            KURect<short> area;
            XML::ReadFromXML_KURect(child, area);
            m_DrawArea.Set(area);
        } else if (name == "DigitList") {
            ReadDigits(*child);
        } else {
            ReadFromXMLCustom(child);
        }
    }
}

void CDigitDisplay_X::ReadDigits(const XML::CXMLElement& list) {
    for (const XML::CXMLElement* child : list.m_SubElements) {
        if (child->m_Name != "Image") {
            ReadFromXMLCustom(child);
            continue;
        }
        std::u32string character;
        AppendCharacters(child->GetAttribString("Type").view(), character);
        // An image without a readable character has no key and is skipped. Of a longer "Type" only
        // the first character counts.
        if (character.empty()) continue;
        KCBaseImage image(ResourceContainer());
        image.ReadFromXML(child);
        // "Color" is the status half of the key; a later image with the same status and character
        // replaces the earlier one.
        m_Digits.insert_or_assign({short(child->GetAttribInt("Color")), character[0]}, image);
    }
}

XML::CXMLElement* CDigitDisplay_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    // The list is null only if there are no images, and then the loop below doesn't run.
    XML::CXMLElement* list = m_Digits.empty() ? nullptr : element->Add("DigitList");
    for (const auto& [key, image] : m_Digits) {
        XML::CXMLElement* digit = list->Add("Image");
        digit->SetAttrib("Color", key.first);
        image.WriteToXML(digit)->SetAttrib("Type", UTF8FromChar(int32_t(key.second)).c_str());
    }
    if (m_UseFirstDigitAsStatus) element->Add("UseFirstDigitAsStatusIndication");
    if (m_AlwaysDisplayMaximum) element->Add("AlwaysDisplayMaximumDigits");
    if (m_AlwaysShowSign) element->Add("AlwaysShowSign");
    element->Add("MaximumDisplayDigits", m_MaximumDigits, std::dec);
    const KURect<short> area = m_DrawArea.GetInGUI(GetDrawableRect());
    // An area with no side above 0 is left out, as is one that stands for the whole control.
    if (std::max({area.top, area.left, area.bottom, area.right}) > 0)
        XML::WriteToXML_KURect(area, element->Add("DigitDrawArea"));
    element->Add("DigitsAlignment", kAlignments[m_Alignment]);
    return element;
}

// Needs the control's final place, from which the area is measured. A second call changes nothing,
// because the first clears the mark for GUI units.
void CDigitDisplay_X::FinishCreateSelf() { m_DrawArea.Finish(GetDrawableRect()); }
