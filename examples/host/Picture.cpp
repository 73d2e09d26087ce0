/*
 * Turns a recorded drawing into one SVG file with its images inside. SavePicture runs the stream
 * through a converter that builds an XML tree under a local root, then writes that tree out. For
 * an image the base class adds an element, which the override finds again, gives a place and size,
 * and links to the PNG's own bytes as base64 text.
 */
#include "Picture.h"

#include <Core/Base64.h>
#include <Drawing/Image.h>
#include <GraphicStream/ToSVG.h>
#include <Resources/ResHandles.h>
#include <XML/TreeBuilder.h>

namespace {

/// An image's bytes as a link.
std::string ToLink(KTResContainerType* images, short number) {
    Utils::KCStMemObj bytes;
    RM::KCStRes(images, KCResKey("PNG_2", number)).CopyResourceToKCStMemObj(bytes);
    KCBase64::EncodeInPlace(bytes);
    // The size is read after the encoding, which makes the bytes longer: 3 bytes become 4
    // characters.
    return "data:image/png;base64," + std::string(static_cast<char*>(bytes.GetPtr()), bytes.GetPtrSize());
}

void SetRect(XML::CXMLElement& element, const kvGS::SGSRect& rect) {
    element.SetAttrib("x", rect.x);
    element.SetAttrib("y", rect.y);
    element.SetAttrib("width", rect.w);
    element.SetAttrib("height", rect.h);
}

class ToSVGWithImages : public kvGS::KCGraphicStreamToSVG {
public:
    ToSVGWithImages(XML::CXMLElement& svg, KTResContainerType* images)
        : KCGraphicStreamToSVG(&svg), m_SVG(svg), m_Images(images) {}

    int DrawImage(kvGS::SGSDrawImage& record) override {
        if (record.ResID == -1) return 0;
        KCGraphicStreamToSVG::DrawImage(record);
        XML::CXMLElement* image = &m_SVG; // the last element of all is the new one
        while (!image->m_SubElements.empty()) image = image->m_SubElements.back();
        const kvGS::SGSRect& clip = record.clip_rect;
        if (clip.x != 0 || clip.y != 0 || clip.w != 0 || clip.h != 0) { // a view shows a part of it
            // The new element itself becomes the nested svg, and the image moves into a child of
            // it. A clip of 20 by 20 at (10, 0) gets the viewBox "10 0 20 20", the same as its
            // place, so nothing is scaled and the image keeps its own coordinates.
            image->m_Name = "svg";
            SetRect(*image, clip);
            KCFixedString<63> viewBox;
            viewBox << clip.x << ' ' << clip.y << ' ' << clip.w << ' ' << clip.h;
            image->SetAttrib("viewBox", viewBox.c_str());
            image = image->push_sub_element(new XML::CXMLElement("image"));
        }
        SetRect(*image, GetPlace(record));
        image->SetAttrib("href", ToLink(m_Images, short(record.ResID)).c_str());
        return 0;
    }

private:
    kvGS::SGSRect GetPlace(const kvGS::SGSDrawImage& record) {
        kvGS::SGSRect place = record.draw_rect;
        // One zero is enough to take both measures from the resource: 0 by 40 becomes the image's
        // own width and height.
        if (place.w != 0 && place.h != 0) return place;
        KCBaseImage image(m_Images);
        image.SetResID(short(record.ResID));
        place.w = int(image.GetDefaultWidth());
        place.h = int(image.GetDefaultHeight());
        return place;
    }

    XML::CXMLElement& m_SVG;
    KTResContainerType* m_Images;
};

} // namespace

int SavePicture(kvGS::KCGraphicStreamBinaryWriter& drawn, KTResContainerType* images,
                const FM::KCStPath& file) {
    XML::CXMLElement svg("svg");
    char* const stream = static_cast<char*>(drawn.GetStreamMemObj().GetPtr());
    const int error = ToSVGWithImages(svg, images).ExecStream(stream);
    // After an error in the stream no file is written.
    return error ? error : XML::CXMLTreeBuilder(svg).WriteToDataFork(file);
}
