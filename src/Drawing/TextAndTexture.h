#pragma once

#include "Export.h"

#include "Drawing/GraphData.h"
#include "Drawing/Image.h"

/// An image that shows only below a curve, with the curve drawn over it in the graph colour.
class KELVO_API KCDrawGraph_ClippedTexture : public KCGraphData<KCPoint2D<short>> {
public:
    explicit KCDrawGraph_ClippedTexture(KTResContainerType*& container)
        : KCGraphData(container), m_Texture(container) {}

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;

private:
    bool m_NoAntialiasing = false;
    bool m_Pattern = false; ///< kept for the description; the line is solid
    float m_LineThickness = 1;
    KCBaseImage m_Texture;
};

/// Labels over a background image.
class KELVO_API KCDrawGraph_Text : public KCGraphData<PluginViewManager::KCTextObject> {
public:
    explicit KCDrawGraph_Text(KTResContainerType*& container)
        : KCGraphData(container), m_BackgroundImage(container) {}

    using KCGraphData::ReadFromXML;
    using KCGraphData::WriteToXML;
    /// Appends the description's texts to those that there are.
    void ReadFromXML(const XML::CXMLElement* element) override;
    /// Its texts take the place of those of the last window or skin.
    void ReadFromXMLForGUI(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KCGraphDataBase* Clone() override;
    void ResizeGraph(unsigned int count) override;
    /// One text alone, without frame and image.
    virtual int GetDrawInstructionsTextItem(kvGS::KCGraphicStreamBinaryWriter& writer, unsigned int index);

    /// Null when there is no such text.
    PluginViewManager::KCTextObject* GetText(unsigned int index);
    /// An empty one when there is no such text.
    const PluginViewManager::KCTextObject& GetText(unsigned int index) const;
    // Texts are appended until the index exists: default ones, or copies of the given one.
    void SetText(unsigned int index, KCFixedStringBase& text);
    void SetText(unsigned int index, PluginViewManager::KCTextObject& text);
    void PopBack();
    void Clear() { ResizeGraph(0); }

private:
    void ReadTextItem(const XML::CXMLElement& element);

    KCBaseImage m_BackgroundImage;
    KURect<short> m_ImageRect;                          ///< the frame of the image and all texts
    bool m_RelativeToGraphWin = false;                  ///< kept for the owner
    size_t m_FirstWindowText = 0, m_NumWindowTexts = 0; ///< what the last window or skin has brought
};
