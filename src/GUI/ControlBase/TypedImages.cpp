/*
 * Reads and writes images whose index in the vector is the position of their type name in a list.
 * Reading and writing need the same list in the same order, or images change their roles.
 */
#include "GUI/ControlBase/TypedImages.h"

#include "XML/Element.h"

#include <algorithm>

bool ReadTypedImage(const XML::CXMLElement& element, KTImageTypes types, KCBaseImageVector& images) {
    const KCFixedString<63> type = element.GetAttribString("Type");
    const auto found = std::ranges::find_if(types, [&type](const char* name) { return type == name; });
    if (element.m_Name != "Image" || found == types.end()) return false;
    auto image = std::make_unique<KCBaseImage>(images.ResourceContainer());
    image->ReadFromXML(&element);
    // The vector owns the image only after a successful insertion; otherwise the unique_ptr still
    // deletes it. The result is true either way, since the element was recognised.
    if (images.InsertImage(image.get(), size_t(found - types.begin())) == eNoErr) image.release();
    return true;
}

void WriteTypedImages(XML::CXMLElement& parent, KTImageTypes types, const KCBaseImageVector& images) {
    for (size_t i = 0; i < types.size(); ++i) {
        if (!images.IsImageLoadable(i)) continue;
        XML::CXMLElement* element = parent.Add("Image");
        images.GetImagePtr(i, 0)->WriteToXML(element);
        element->SetAttrib("Type", types[i]);
    }
}
