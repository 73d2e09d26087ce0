/*
 * Reads, writes and draws two graph elements: an image clipped by a curve, and a list of texts
 * over a background image. Drawing appends commands to the writer, whose order decides what lies
 * in which frame and on top. The text class also remembers which run of its texts the last
 * ReadFromXMLForGUI brought, so that the next such call can replace just those. Whatever adds,
 * removes or moves texts has to keep that run within the list.
 */
#include "Drawing/TextAndTexture.h"

#include "Drawing/DrawItem.h"
#include "XML/Values.h"

#include <algorithm>

using namespace DrawItem;
using PluginViewManager::KCTextObject;

// ---- Clipped texture ----

void KCDrawGraph_ClippedTexture::ReadFromXML(const XML::CXMLElement* element) {
    ReadFields(*element, {{"LineColor", &m_Color},
                          {"LineThickness", &m_LineThickness},
                          {"NoAntialiasing", &m_NoAntialiasing},
                          {"Pattern", &m_Pattern}});
    for (const XML::CXMLElement* child : element->m_SubElements)
        if (child->m_Name == "Image") m_Texture.ReadFromXML(child);
    KCGraphData::ReadFromXML(element);
}

XML::CXMLElement* KCDrawGraph_ClippedTexture::WriteToXML(XML::CXMLElement* element) const {
    // An image that can't be loaded leaves no element behind.
    if (m_Texture.IsImageLoadable()) m_Texture.WriteToXML(element->Add("Image"));
    WriteField(*element, "LineColor", m_Color);
    WriteField(*element, "LineThickness", m_LineThickness);
    WriteFlag(*element, "NoAntialiasing", m_NoAntialiasing);
    WriteFlag(*element, "Pattern", m_Pattern);
    return KCGraphData::WriteToXML(element);
}

int KCDrawGraph_ClippedTexture::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const kvGS::SGSScale scale = GraphScale(m_DrawableRect);
    kvGS::KCStGSFrameStructWriter frame(writer, {0, 0, m_DrawableRect.Height(), m_DrawableRect.Width()}, 0);
    if (!m_Elements.empty()) {
        constexpr short below = -1000;
        m_Arrays.Start().SetAntialias(false);
        // Each curve point yields two corners, one far below it and the point itself, so the strip
        // covers all between: (0, 500) and (10, 600) become (0, -1000), (0, 500), (10, -1000),
        // (10, 600), which are two triangles.
        for (const KCPoint2D<short>& point : m_Elements)
            m_Arrays.AddPoint_2Ds(point.x, below).AddPoint_2Ds(point);
        // Has to precede the image that it clips. Without points no clip line is written.
        m_Arrays.GetDrawInstructionsForClipLine(writer, scale, kGraphSize, kvGS::eTriangleStrip);
    }
    writer.DrawPNG(m_Texture.GetResID(), {});
    // Closed before the curve is written, so the line lies outside the frame and over the image.
    frame.CloseFrame(kvGS::eEndFrame);

    writer.Data(m_Elements.data(), m_Elements.size(), kvGS::ePoint2D)
        .DrawVertices(LineCommand(scale, m_LineThickness, m_NoAntialiasing, m_Color));
    return 0;
}

KCGraphDataBase* KCDrawGraph_ClippedTexture::Clone() { return new KCDrawGraph_ClippedTexture(*this); }

// ---- Texts ----

void KCDrawGraph_Text::ReadFromXML(const XML::CXMLElement* element) {
    bool hasTexts = false;
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "TextItem") {
            ReadTextItem(*child);
            hasTexts = true;
        } else if (child->m_Name == "Image") {
            // Images of another type are ignored.
            if (child->GetAttribString("Type") == "BackGround") m_BackgroundImage.ReadFromXML(child);
        } else if (child->m_Name == "ImageRect") {
            XML::ReadFromXML_KURect(child, m_ImageRect);
        } else if (child->m_Name == "Flags") {
            ReadFields(*child, {{"RelativeToGraphWin", &m_RelativeToGraphWin}});
        }
    }
    KCGraphDataBase::ReadFromXML(element);
    // The size says how many texts were written; to apply it would replace them by empty ones.
    if (!hasTexts) ReadSizeFromXML(*element);
}

void KCDrawGraph_Text::ReadFromXMLForGUI(const XML::CXMLElement* element) {
    const size_t before = m_Elements.size();
    ReadFromXML(element);
    // Without new texts the old run stays as it is.
    if (!element->SubElement("TextItem")) return;
    const size_t added = m_Elements.size() - before;
    const size_t first = m_NumWindowTexts != 0 ? m_FirstWindowText : before;
    // Taken only now, because reading appends to the vector and may invalidate iterators.
    const auto old = m_Elements.begin() + ptrdiff_t(first);
    // Say 5 texts exist, the run is texts 2 and 3, and 3 new ones were appended at 5 to 7. The
    // rotation moves the new ones to 2 to 4 and the old texts 2 to 4 to 5 to 7; the erasure then
    // removes 5 and 6, the old run. Text 4 ends up behind the new run. On a first call the run is
    // empty, and both steps change nothing.
    std::rotate(old, m_Elements.begin() + ptrdiff_t(before), m_Elements.end());
    m_Elements.erase(old + ptrdiff_t(added), old + ptrdiff_t(added + m_NumWindowTexts));
    m_FirstWindowText = first;
    m_NumWindowTexts = added;
}

void KCDrawGraph_Text::ReadTextItem(const XML::CXMLElement& element) {
    KCTextObject& text = m_Elements.emplace_back();
    text.ReadFromXML(element.SubElement("Font")); // first: the text is measured when it is set
    if (const XML::CXMLElement* string = element.SubElement("String")) text.SetText(string->m_Text.c_str());
    // Without a position the text has no frame of its own and is aligned within that of the whole
    // element.
    if (const XML::CXMLElement* place = element.SubElement("Position")) {
        KCPoint2D<short> position;
        XML::ReadFromXML_KCPoint(place, position);
        text.SetCurrentDrawPosition(position);
    }
}

XML::CXMLElement* KCDrawGraph_Text::WriteToXML(XML::CXMLElement* element) const {
    for (const KCTextObject& text : m_Elements) {
        XML::CXMLElement* item = element->Add("TextItem");
        text.WriteToXML(item->Add("Font"));
        // The text and its position are written here, since KCTextObject::WriteToXML writes only
        // the font and the alignment.
        item->Add("String", text.GetText());
        XML::WriteToXML_KCPoint(text.GetCurrentDrawPosition(), item->Add("Position"));
    }
    if (m_BackgroundImage.IsImageLoadable()) {
        XML::CXMLElement* image = element->Add("Image");
        image->AddAttrib("Type", "BackGround");
        m_BackgroundImage.WriteToXML(image);
    }
    // A rectangle without any edge above 0 counts as not set.
    if (std::max({m_ImageRect.left, m_ImageRect.top, m_ImageRect.right, m_ImageRect.bottom}) > 0)
        XML::WriteToXML_KURect(m_ImageRect, element->Add("ImageRect"));
    if (m_RelativeToGraphWin) element->Add("Flags")->Add("RelativeToGraphWin");
    return KCGraphData::WriteToXML(element);
}

int KCDrawGraph_Text::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    // The names bind to the members of KURect in their declared order, so this depends on that
    // order.
    const auto& [top, left, bottom, right] = m_ImageRect;
    kvGS::KCStGSFrameStructWriter frame(writer, {top, left, bottom, right}, 0);
    writer.DrawPNG(m_BackgroundImage.GetResID(), {});
    for (KCTextObject& text : m_Elements) text.GetDrawInstructions(writer);
    return 0;
}

int KCDrawGraph_Text::GetDrawInstructionsTextItem(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                  unsigned int index) {
    // An index without a text draws nothing and still returns 0.
    if (KCTextObject* text = GetText(index)) text->GetDrawInstructions(writer);
    return 0;
}

KCGraphDataBase* KCDrawGraph_Text::Clone() { return new KCDrawGraph_Text(*this); }

KCTextObject* KCDrawGraph_Text::GetText(unsigned int index) {
    return index < m_Elements.size() ? &m_Elements[index] : nullptr;
}

const KCTextObject& KCDrawGraph_Text::GetText(unsigned int index) const {
    // Shared by all callers that ask for a missing text.
    static const KCTextObject none;
    return index < m_Elements.size() ? m_Elements[index] : none;
}

void KCDrawGraph_Text::SetText(unsigned int index, KCFixedStringBase& text) {
    ElementAt(m_Elements, index).SetText(text.c_str());
}

void KCDrawGraph_Text::SetText(unsigned int index, KCTextObject& text) {
    if (index >= m_Elements.size())
        m_Elements.resize(size_t{index} + 1, text);
    else
        m_Elements[index] = text;
}

void KCDrawGraph_Text::PopBack() {
    if (m_Elements.empty()) return;
    m_Elements.pop_back();
    // True only when the removed text was the last of the run: a run of 3 from index 2 ends at 5,
    // and with 4 texts left it shrinks to 2.
    if (m_FirstWindowText + m_NumWindowTexts > m_Elements.size() && m_NumWindowTexts != 0) --m_NumWindowTexts;
}

void KCDrawGraph_Text::ResizeGraph(unsigned int count) {
    KCGraphData::ResizeGraph(count);
    // Even when the list grows, the run is forgotten, so the next ReadFromXMLForGUI puts its texts
    // at the end and replaces none.
    m_NumWindowTexts = 0;
}
