/*
 * Holds one label with its font, alignment and place, measures it, shortens it to a pixel width
 * and draws it. SetText measures the text with the font of that moment and keeps the size in
 * m_TextBox, which drawing and truncation use later; the font therefore has to be set before the
 * text. Truncation works on a copy: it removes whole UTF-8 characters and measures again until the
 * rest fits.
 */
#include "Drawing/TextObject.h"

#include "Core/Utf8.h"
#include "GraphicStream/Writer.h"
#include "Platform/drawing.h"
#include "XML/ElementIndex.h"
#include "XML/Values.h"

#include <algorithm>
#include <limits>
#include <span>
#include <string_view>
#include <vector>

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
    // Without the attribute, or with a name that isn't in the table, the alignment stays.
    if (!element.GetAttrib(attribute, text)) return;
    for (const AlignmentName& name : names)
        if (text == name.text) alignment = name.alignment;
}

void WriteAlignment(XML::CXMLElement& element, const char* attribute, std::span<const AlignmentName> names,
                    int32_t alignment) {
    for (const AlignmentName& name : names)
        if (alignment == name.alignment) element.SetAttrib(attribute, name.text);
}

/// Where each character begins, and the end of the text. No character is empty, also in a broken text.
std::vector<size_t> CharacterBounds(std::string_view text) {
    std::vector<size_t> bounds;
    // Bytes of the form 10xxxxxx continue a character. The first byte counts as a beginning
    // whatever it is, so a text of n characters gives n + 1 bounds: "a" followed by a two-byte
    // character gives 0, 1, 3.
    for (size_t i = 0; i < text.size(); ++i)
        if (i == 0 || (text[i] & 0xC0) != 0x80) bounds.push_back(i);
    bounds.push_back(text.size());
    return bounds;
}

// Each takes at least one character away, and goes on until the rest fits.

template <class Fits>
std::string CutMiddle(const std::string& text, const std::string& replacement, Fits fits) {
    // The text must not be empty, or the counters below would wrap round. The caller ensures this,
    // as only a text wider than the limit gets here.
    const std::vector<size_t> bounds = CharacterBounds(text);
    size_t before = (bounds.size() - 1) / 2; // characters that stay
    size_t behind = bounds.size() - 1 - before;
    std::string left, right;
    do {
        // Takes from the longer side, and from the back when both are equal: 4 and 4 become 4 and
        // 3, then 3 and 3.
        before > behind ? --before : --behind;
        left = text.substr(0, bounds[before]);
        right = text.substr(bounds[bounds.size() - 1 - behind]);
    } while (!fits(left, right));
    return left + replacement + right;
}

template <class Fits> std::string CutEnd(std::string text, const std::string& replacement, Fits fits) {
    const std::vector<size_t> bounds = CharacterBounds(text);
    // Like CutMiddle, this needs at least one character to take away.
    size_t kept = bounds.size() - 1;
    do {
        text.resize(bounds[--kept]);
    } while (!fits(text));
    return text + replacement;
}

template <class Fits> std::string ShortenName(std::string name, Fits fits) {
    while (!name.empty()) {
        const std::vector<size_t> bounds = CharacterBounds(name);
        const size_t kept = bounds.size() - 2;
        FormatShortName(kept, name);
        // When the formatted name hasn't become shorter, its last character is cut off instead. So
        // each round removes something and the loop ends, at the latest with an empty name.
        if (name.size() >= bounds.back()) name.resize(bounds[kept]);
        if (fits(name)) break;
    }
    return name;
}

} // namespace

const KCFixedString<31>& KCTextObject::GetDefaultFont() {
    static const KCFixedString<31> name("Tahoma");
    return name;
}

// Alignment and the hidden flag don't count.
bool KCTextObject::operator==(const KCTextObject& other) const {
    return m_Font == other.m_Font && m_DrawPosition == other.m_DrawPosition && m_Text == other.m_Text;
}

KCSize2D<short> KCTextObject::CalculateTextBox(const char* text) {
    if (!text) text = m_Text.c_str();
    // An empty text has no extent, and no font is made for it. The truncation relies on this width
    // of 0 to stop.
    if (!*text) return {};
    platform::font_description description = platform::describe_font(
        m_Font.name.c_str(), m_Font.size, (m_Font.style & KCFontDescription::eBold) != 0,
        (m_Font.style & KCFontDescription::eItalic) != 0);
    const platform::extent size = platform::measure(platform::make_font(description), text);
    const auto pixels = [](int value) {
        // Sizes are kept as short, so a very long text is held at 32767 instead of turning
        // negative.
        return static_cast<short>(std::min<int>(value, std::numeric_limits<short>::max()));
    };
    return {pixels(size.width), pixels(size.height)};
}

KCSize2D<short> KCTextObject::GetTextBox(const char* text) {
    // Null gives the size kept by SetText; any other text is measured anew.
    return text ? CalculateTextBox(text) : m_TextBox;
}

bool KCTextObject::IsFontSupported(const KCFixedString<31>&) { return true; }
// This and the other font setters don't measure again; m_TextBox stays as SetText left it.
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
    // Null counts as empty. The text is cut to the room there is before it is compared, so setting
    // the same overlong text twice is recognised as no change.
    const std::string_view fitting = UTF8Cut(text ? text : "", m_Text.max_size());
    // Skips the costly measuring, and so keeps the box even if the font has changed since.
    if (m_Text.view() == fitting) return;
    m_Text.assign(fitting.data(), fitting.size());
    m_TextBox = CalculateTextBox(m_Text.c_str());
}

unsigned int KCTextObject::TruncateStringToPixelsSize(const char* text, const char* replacement,
                                                      unsigned int maxPixels, ETruncationTextMode mode,
                                                      ETruncationTextSpacesMode spaces,
                                                      KCFixedStringBase& result) {
    const auto measure = [this](const std::string& of) {
        return static_cast<unsigned int>(CalculateTextBox(of.c_str()).Width());
    };
    // A copy, as the steps below change it; it holds at most 1023 bytes.
    std::string rest = KCFixedString<1023>(text ? text : m_Text.c_str()).c_str();
    unsigned int width = text ? measure(rest) : static_cast<unsigned int>(m_TextBox.Width());
    const auto finish = [&] {
        result = rest.c_str();
        return width;
    };
    // A limit of 0 means no limit.
    if (maxPixels == 0 || width <= maxPixels || mode == eTruncNone) return finish();
    // Tried first, as it may save every other character; the spaces stay away even if more has to
    // go.
    if (spaces == eRemoveSpaces) {
        std::erase(rest, ' ');
        width = measure(rest);
        if (width <= maxPixels) return finish();
    }

    const auto gap = static_cast<unsigned int>(GetTextWidth(replacement));
    const auto fits = [&](const auto&... pieces) {
        const unsigned int pixels = (measure(pieces) + ...);
        // The replacement takes its share: with a limit of 100 and a gap of 12 the pieces may have
        // 88. When nothing is left it counts as fitting, which ends the loops even if the
        // replacement alone is too wide.
        return pixels == 0 || gap + pixels <= maxPixels;
    };
    const std::string between = replacement ? replacement : "";
    switch (mode) {
    case eTruncMiddle: rest = CutMiddle(rest, between, fits); break;
    case eTruncEnd: rest = CutEnd(rest, between, fits); break;
    case eTruncShortName:
    case eTruncShortNameAfterLabel: {
        const size_t colon = mode == eTruncShortNameAfterLabel ? rest.find(':') : std::string::npos;
        // Without a colon npos + 1 wraps to 0. "Amp: Bass" gives the label "Amp:", and only "
        // Bass" is shortened.
        const std::string label = rest.substr(0, colon + 1); // empty without one
        // The label is measured along with the name but never shortened, so the result can stay
        // wider than the limit. The replacement isn't used in these modes.
        rest = label + ShortenName(rest.substr(label.size()), [&](const std::string& name) {
                   return measure(label + name) <= maxPixels;
               });
        break;
    }
    // Leaves `result` untouched, unlike the other ways out.
    default: return width;
    }
    // Measured as a whole, replacement included, because the caller gets the real width, which may
    // exceed the limit.
    width = measure(rest);
    return finish();
}

void KCTextObject::ReadFromXML(const XML::CXMLElement* element) {
    if (!element) return;
    // The filter changes the tree it is given, so it works on a copy and the caller's element
    // stays whole.
    XML::CXMLElement ours(*element);
    FilterXMLTreeByAttrib(ours, {"OS", "Win"});
    m_Font.ReadFromXML(&ours);
    SetFontName(m_Font.name);
    for (const XML::CXMLElement* child : ours.m_SubElements) {
        if (child->m_Name == "Hidden") {
            m_Hidden = true;
        } else if (child->m_Name == "Color") {
            // Starts from opaque black rather than from the colour that the font description has
            // just read.
            m_Font.color = {0, 0, 0, 255};
            XML::ReadFromXML_KCRGBAColor(child, m_Font.color);
        } else if (child->m_Name == "Alignment") {
            ReadAlignment(*child, "Vertical", kVertical, m_VerticalAlignment);
            ReadAlignment(*child, "Horizontal", kHorizontal, m_HorizontalAlignment);
        }
    }
}

XML::CXMLElement* KCTextObject::WriteToXML(XML::CXMLElement* parent) const {
    // Text and position are left to the caller.
    XML::CXMLElement* alignment = parent->Add("Alignment");
    WriteAlignment(*alignment, "Vertical", kVertical, m_VerticalAlignment);
    WriteAlignment(*alignment, "Horizontal", kHorizontal, m_HorizontalAlignment);
    m_Font.WriteToXML(parent);
    return parent;
}

int KCTextObject::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // A hidden text still counts as success.
    if (m_Hidden || m_Text.empty()) return eNoErr;
    writer.Font(m_Font, m_Font.color);
    const auto draw = [&] {
        // The address of the object goes along as a number, so a text that has moved in its list
        // passes another one.
        writer.DrawTheText(m_Text.c_str(), reinterpret_cast<int64_t>(this), m_HorizontalAlignment,
                           m_VerticalAlignment);
    };
    // A text at the default position gets no frame and is aligned within the surrounding one.
    if (m_DrawPosition == KCPoint2D<short>()) {
        draw();
        return eNoErr;
    }
    KURect<short> place;
    // Takes y before x. The size is that of the last measurement, so the frame encloses the text
    // just as SetText found it.
    place.SetTopLeftWidthHeight(m_DrawPosition.y, m_DrawPosition.x, m_TextBox.Width(), m_TextBox.Height());
    kvGS::KCStGSFrameStructWriter frame(writer, {place.top, place.left, place.bottom, place.right}, 0);
    draw();
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::PluginViewManager
