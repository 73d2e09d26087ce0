#pragma once

#include "Export.h"

#include "Core/Geometry.h"
#include "GraphicStream/FontDescription.h"
#include "GraphicStream/Format.h"

namespace kvKelvoV13_1_0_186 {
namespace kvGS {
class KCGraphicStreamBinaryWriter;
}

namespace PluginViewManager {

/// How a text that is too wide gets shorter.
enum ETruncationTextMode : int32_t {
    eTruncNone,
    eTruncMiddle,
    eTruncEnd,
    eTruncShortName,          ///< as FormatShortName does it
    eTruncShortNameAfterLabel ///< the same, behind a label that ends with ":"
};

enum ETruncationTextSpacesMode : int32_t { eLeaveSpaces, eRemoveSpaces };

/// One piece of text to draw, with its font, alignment and place.
class KELVO_API KCTextObject : public CXMLable {
public:
    KCTextObject() : m_Font(GetDefaultFont(), 12) {}

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    /// Ignores what is meant for other systems.
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* parent) const override;

    /// The size of a text in this font; null: the object's own text.
    virtual KCSize2D<short> CalculateTextBox(const char* text);
    virtual bool IsFontSupported(const KCFixedString<31>& name);
    // These don't measure the text again.
    virtual void SetBold(bool on);
    virtual void SetItalic(bool on);
    virtual void SetAntialias(bool on);
    virtual void SetUnderlined(bool on);
    virtual void SetText(const char* text);
    virtual void SetTextColor(KCRGBAColor color);
    virtual void SetTextSize(unsigned short size);
    /// An unsupported name becomes the default one.
    virtual void SetFontName(const KCFixedString<31>& name);
    virtual void SetFontDescription(KCFontDescription& font);

    static const KCFixedString<31>& GetDefaultFont();

    const char* GetText() const { return m_Text.c_str(); }
    const KCFontDescription& GetFontDescription() const { return m_Font; }
    bool IsHidden() const { return m_Hidden; }
    // Of the object's own text as it was measured last, or of another text.
    KCSize2D<short> GetTextBox(const char* text);
    short GetTextWidth(const char* text) { return GetTextBox(text).Width(); }
    short GetTextHeight(const char* text) { return GetTextBox(text).Height(); }
    /// Equal fonts, positions and texts.
    bool operator==(const KCTextObject& other) const;

    // The alignments are kvGS::KETextAlignment.
    void SetHorizontalAllignment(int alignment) { m_HorizontalAlignment = alignment; }
    void SetVerticalAllignment(int alignment) { m_VerticalAlignment = alignment; }
    /// The top left corner; (0, 0): the text fills the frame around it.
    void SetCurrentDrawPosition(KCPoint2D<short> position) { m_DrawPosition = position; }
    KCPoint2D<short> GetCurrentDrawPosition() const { return m_DrawPosition; }
    void SetHidden(bool hidden) { m_Hidden = hidden; }

    /// Writes into `result` what fits `maxPixels` (0: all of it) and returns the width measured last.
    unsigned int TruncateStringToPixelsSize(const char* text, const char* replacement, unsigned int maxPixels,
                                            ETruncationTextMode mode, ETruncationTextSpacesMode spaces,
                                            KCFixedStringBase& result);
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer);

private:
    KCFontDescription m_Font;
    int32_t m_HorizontalAlignment = kvGS::eHCenter;
    int32_t m_VerticalAlignment = kvGS::eVCenter;
    KCPoint2D<short> m_DrawPosition;
    KCFixedString<255> m_Text;
    KCSize2D<short> m_TextBox;
    bool m_Hidden = false;
};

} // namespace PluginViewManager
} // namespace kvKelvoV13_1_0_186
