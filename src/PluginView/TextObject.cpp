/*
 * Keeps a text with its font, alignment and place, measures and shortens it, exchanges its
 * settings with XML and writes it into a graphic stream. SetText measures a changed text once into
 * m_TextBox, and GetTextBox, the shortening of the object's own text and GetDrawInstructions rely
 * on that box. The setters of the font don't renew it, so the font has to be set before the text.
 * Shortening drops UTF-8 characters whole, with the helpers at the top, and measures again after
 * each step.
 */
#include "PluginView/TextObject.h"

#include "Core/Utf8.h"
#include "GraphicStream/Writer.h"
#include "Platform/drawing.h"
#include "XML/ElementIndex.h"
#include "XML/Values.h"

#include <algorithm>
#include <limits>
#include <span>
#include <string_view>

namespace kvKelvoV13_1_0_186::PluginViewManager {
namespace {

struct AlignmentName {
    const char* text;
    int32_t alignment;
};
constexpr AlignmentName kVertical[] = {
    {"Top", kvGS::eTop}, {"Center", kvGS::eVCenter}, {"Bottom", kvGS::eBottom}};
constexpr AlignmentName kHorizontal[] = {
    {"Left", kvGS::eLeft}, {"Center", kvGS::eHCenter}, {"Right", kvGS::eRight}};

void ReadAlignment(const XML::CXMLElement& element, const char* attribute,
                   std::span<const AlignmentName> names, int32_t& alignment) {
    KCFixedString<31> text;
    if (!element.GetAttrib(attribute, text)) return;
    for (const AlignmentName& name : names)
        if (text == name.text) alignment = name.alignment;
}

void WriteAlignment(XML::CXMLElement& element, const char* attribute, std::span<const AlignmentName> names,
                    int32_t alignment) {
    for (const AlignmentName& name : names)
        if (alignment == name.alignment) element.SetAttrib(attribute, name.text);
}

// Broken sequences count byte by byte, so that every removal makes a text shorter.
bool ContinuesCharacter(char c) { return (c & 0xC0) == 0x80; }

int CountCharacters(std::string_view text) {
    // Bytes of the form 10xxxxxx continue a character, so the three bytes C3 A9 61 count as 2.
    return static_cast<int>(std::ranges::count_if(text, [](char c) { return !ContinuesCharacter(c); }));
}

/// The bytes of the first `count` characters.
size_t BytesOf(std::string_view text, int count) {
    size_t bytes = 0;
    // The first byte is taken whatever it is, so even a stray continuing byte brings the loop
    // forward.
    for (; count > 0 && bytes < text.size(); --count) do
            ++bytes;
        while (bytes < text.size() && ContinuesCharacter(text[bytes]));
    return bytes;
}

void RemoveFirstCharacter(std::string& text) { text.erase(0, BytesOf(text, 1)); }

// The loop leaves at least one byte for the line after it, so a text of continuing bytes alone
// shrinks to nothing and an empty one stays.
void RemoveLastCharacter(std::string& text) {
    while (text.size() > 1 && ContinuesCharacter(text.back())) text.pop_back();
    if (!text.empty()) text.pop_back();
}

} // namespace

const KCFixedString<31>& KCTextObject::GetDefaultFont() {
    static const KCFixedString<31> name("Tahoma");
    return name;
}

bool KCTextObject::operator==(const KCTextObject& other) const {
    return m_Font == other.m_Font && m_DrawPosition == other.m_DrawPosition && m_Text == other.m_Text;
}

KCSize2D<short> KCTextObject::CalculateTextBox(const char* text) {
    if (!text) text = m_Text.c_str();
    if (!*text) return {};
    platform::font_description description = platform::describe_font(
        m_Font.name.c_str(), m_Font.size, (m_Font.style & KCFontDescription::eBold) != 0,
        (m_Font.style & KCFontDescription::eItalic) != 0);
    const platform::extent size = platform::measure(platform::make_font(description), text);
    const auto pixels = [](int value) {
        // 40000 pixels become 32767 instead of wrapping to a negative number.
        return static_cast<short>(std::min<int>(value, std::numeric_limits<short>::max()));
    };
    return {pixels(size.width), pixels(size.height)};
}

KCSize2D<short> KCTextObject::GetTextBox(const char* text) {
    return text ? CalculateTextBox(text) : m_TextBox;
}

bool KCTextObject::IsFontSupported(const KCFixedString<31>&) { return true; }
void KCTextObject::SetBold(bool on) { m_Font.SetStyle(KCFontDescription::eBold, on); }
void KCTextObject::SetItalic(bool on) { m_Font.SetStyle(KCFontDescription::eItalic, on); }
void KCTextObject::SetAntialias(bool on) { m_Font.SetStyle(KCFontDescription::eAntialias, on); }
void KCTextObject::SetUnderlined(bool on) { m_Font.SetStyle(KCFontDescription::eUnderline, on); }
void KCTextObject::SetTextColor(KCRGBAColor color) { m_Font.color = color; }
void KCTextObject::SetTextSize(unsigned short size) { m_Font.size = size; }
void KCTextObject::SetFontDescription(KCFontDescription& font) { m_Font = font; }

void KCTextObject::SetFontName(const KCFixedString<31>& name) {
    m_Font.name = IsFontSupported(name) ? name : GetDefaultFont();
}

void KCTextObject::SetText(const char* text) {
    if (m_Text.compare(text ? text : "") == 0) return;
    m_Text = text;
    m_TextBox = CalculateTextBox(m_Text.c_str());
}

unsigned int KCTextObject::TruncateStringToPixelsSize(const char* text, const char* replacement,
                                                      unsigned int maxPixels, ETruncationTextMode mode,
                                                      ETruncationTextSpacesMode spaces,
                                                      KCFixedStringBase& result) {
    const auto measure = [this](const std::string& of) {
        return static_cast<unsigned int>(CalculateTextBox(of.c_str()).Width());
    };
    // Works on a copy, so result may be the string that text points into.
    std::string rest = KCFixedString<1023>(text ? text : m_Text.c_str()).c_str();
    unsigned int width = text ? measure(rest) : static_cast<unsigned int>(m_TextBox.Width());
    const auto finish = [&](const std::string& shortened) {
        result = shortened.c_str();
        return width;
    };
    // A limit of 0 means none.
    if (maxPixels == 0 || width <= maxPixels || mode == eTruncNone) return finish(rest);
    // Blanks go before other characters: when that suffices, the replacement isn't needed.
    if (spaces == eRemoveSpaces) {
        std::erase(rest, ' ');
        width = measure(rest);
        if (width <= maxPixels) return finish(rest);
    }

    const auto gap = static_cast<unsigned int>(GetTextWidth(replacement));
    const std::string between = replacement ? replacement : "";
    switch (mode) {
    case eTruncMiddle: {
        int before = CountCharacters(rest) / 2;
        int behind = CountCharacters(rest) - before;
        const size_t middle = BytesOf(rest, before);
        std::string left = rest.substr(0, middle);
        std::string right = rest.substr(middle);
        unsigned int both;
        do {
            // Takes from the inner end of the longer half, from the right one at a tie. "abcdefg"
            // starts as "abc" and "defg" and becomes "abc..fg" when two characters have to go.
            if (before > behind) {
                RemoveLastCharacter(left);
                --before;
            } else {
                RemoveFirstCharacter(right);
                --behind;
            }
            // Nothing left ends the loop as well, and then the replacement stands alone even if it
            // is too wide.
            both = measure(left) + measure(right);
        } while (both != 0 && gap + both > maxPixels);
        rest = left + between + right;
        width = measure(rest);
        return finish(rest);
    }
    case eTruncEnd:
        // Room for the replacement is reserved: with a limit of 50 and a gap of 10, characters go
        // until 40 is reached.
        while (width != 0 && gap + width > maxPixels) {
            RemoveLastCharacter(rest);
            width = measure(rest);
        }
        rest += between;
        width = measure(rest);
        return finish(rest);
    case eTruncShortName:
    case eTruncShortNameAfterLabel: {
        const size_t colon = mode == eTruncShortNameAfterLabel ? rest.find(':') : std::string::npos;
        // Without a colon npos + 1 is 0. With one, "Osc: Level" keeps "Osc:" whole, and only "
        // Level" is shortened.
        const std::string label = rest.substr(0, colon + 1); // empty without one
        rest.erase(0, label.size());
        while (!rest.empty() && width > maxPixels) {
            const size_t size = rest.size();
            // FormatShortName is asked for one character less than there is; if the text is no
            // shorter afterwards, one is cut off here, or the loop might not end.
            FormatShortName(static_cast<uint64_t>(std::max(CountCharacters(rest) - 1, 0)), rest);
            if (rest.size() >= size) RemoveLastCharacter(rest);
            width = measure(label + rest);
        }
        return finish(label + rest);
    }
    default: return width;
    }
}

void KCTextObject::ReadFromXML(const XML::CXMLElement* element) {
    if (!element) return;
    // The filter works on a copy, so the caller's tree stays complete.
    XML::CXMLElement ours(*element);
    FilterXMLTreeByAttrib(ours, {"OS", "Win"});
    m_Font.ReadFromXML(&ours);
    SetFontName(m_Font.name);
    for (const XML::CXMLElement* child : ours.m_SubElements) {
        if (child->m_Name == "Hidden") {
            // The element's presence is enough; its content isn't read.
            m_Hidden = true;
        } else if (child->m_Name == "Color") {
            // Starts from opaque black, so that nothing of the former colour is left where the
            // element sets no component.
            m_Font.color = {0, 0, 0, 255};
            XML::ReadFromXML_KCRGBAColor(child, m_Font.color);
        } else if (child->m_Name == "Alignment") {
            ReadAlignment(*child, "Vertical", kVertical, m_VerticalAlignment);
            ReadAlignment(*child, "Horizontal", kHorizontal, m_HorizontalAlignment);
        }
    }
}

// Alignment and font go straight into the parent, where ReadFromXML looks for them.
XML::CXMLElement* KCTextObject::WriteToXML(XML::CXMLElement* parent) const {
    XML::CXMLElement* alignment = parent->push_sub_element(new XML::CXMLElement("Alignment"));
    WriteAlignment(*alignment, "Vertical", kVertical, m_VerticalAlignment);
    WriteAlignment(*alignment, "Horizontal", kHorizontal, m_HorizontalAlignment);
    m_Font.WriteToXML(parent);
    return parent;
}

int KCTextObject::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    if (m_Hidden || m_Text.empty()) return eNoErr;
    writer.Font(m_Font, m_Font.color);
    const auto draw = [&] {
        writer.DrawTheText(m_Text.c_str(), reinterpret_cast<int64_t>(this), m_HorizontalAlignment,
                           m_VerticalAlignment);
    };
    // The default point stands for no place of its own: the text is then aligned in the frame
    // around it.
    if (m_DrawPosition == KCPoint2D<short>()) {
        draw();
        return eNoErr;
    }
    KURect<short> place;
    // Top comes before left, so y goes before x.
    place.SetTopLeftWidthHeight(m_DrawPosition.y, m_DrawPosition.x, m_TextBox.Width(), m_TextBox.Height());
    // The frame has to live until the text is drawn, so it needs a name; an unnamed object would
    // be gone at once.
    kvGS::KCStGSFrameStructWriter frame(writer, {place.top, place.left, place.bottom, place.right}, 0);
    draw();
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
