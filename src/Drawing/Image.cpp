/*
 * Finds, measures and decodes a bitmap resource by its id, doing each step only when a caller
 * needs it. DecideResType picks the resource type and with it the scale. The size comes from an
 * attribute stored with the resource, and the pixels are decoded when a hit test needs them or no
 * size is stored. Both decoders leave the size through RememberSize, so later images of the same
 * resource can skip decoding. Clear drops all of this state, and an id of -1 stands for no image.
 */
#include "Drawing/Image.h"

#include "Core/Convert.h"
#include "Core/Errors.h"
#include "Drawing/DecodePNG.h"
#include "Resources/ResHandles.h"
#include "XML/Values.h"

#include <webp/decode.h>

namespace kvKelvoV13_1_0_186 {

KCBaseImage::KCBaseImage(KTResContainerType*& container) : KCResContainerUser(container) {}

KCBaseImage::KCBaseImage(const KCBaseImage& other)
    : CXMLable(other), KCResContainerUser(other), m_ResID(other.m_ResID), m_BoundRect(other.m_BoundRect) {}

KCBaseImage& KCBaseImage::operator=(const KCBaseImage& other) {
    if (this == &other) return *this;
    // The qualified call keeps a derived class's Clear out of it: assigning the image part of a
    // KCAnimation must not empty its frames.
    KCBaseImage::Clear();
    m_ResID = other.m_ResID;
    m_BoundRect = other.m_BoundRect;
    return *this;
}

KCBaseImage::~KCBaseImage() = default;

void KCBaseImage::ReadFromXML(const XML::CXMLElement* element) {
    Clear();
    if (element->AttribExists("ResID")) m_ResID = static_cast<short>(element->GetAttribInt("ResID"));
    // Rect is read last, so it has the final word when an element holds both. With neither, the
    // old rectangle stays, because Clear doesn't touch it.
    for (const char* place : {"PositionRect", "Rect"})
        if (const XML::CXMLElement* rect = element->SubElement(place))
            XML::ReadFromXML_KURect(rect, m_BoundRect);
}

XML::CXMLElement* KCBaseImage::WriteToXML(XML::CXMLElement* element) const {
    if (IsImageLoadable()) element->SetAttrib("ResID", m_ResID);
    return element;
}

void KCBaseImage::UpdateFromXML(const XML::CXMLElement* element) {
    Clear();
    ReadFromXML(element);
}

void KCBaseImage::SetResID(short id) {
    if (id == m_ResID) return;
    // A type chosen through SetResType survives the change of id; one that DecideResType found for
    // the old id goes back to undecided and is looked up again. It is saved first because Clear
    // resets it.
    const KCFixedString<31> type = m_ResTypeDecided ? "????" : m_ResType;
    KCBaseImage::Clear();
    m_ResType = type;
    m_ResID = id;
}

bool KCBaseImage::IsPixelTransparent(const KCPoint2D<short>& point) {
    DecideResType();
    if (IsImageLoadable() && LoadFromResource() != eNoErr) return false;
    // This also covers an image without an id: nothing was loaded, the count is still 0, and the
    // point counts as opaque.
    if (m_BytesPerPixel != 4) return false;
    // From GUI pixels to image pixels: at a scale of 0.5 the point (10, 3) becomes pixel (20, 6).
    const int x = static_cast<int>(point.x * (1 / m_Scale));
    const int y = static_cast<int>(point.y * (1 / m_Scale));
    if (x < 0 || y < 0 || static_cast<unsigned>(x) >= m_Width || static_cast<unsigned>(y) >= m_Height)
        return true;
    const auto* pixels = static_cast<const unsigned char*>(m_Pixels.GetPtr());
    // Rows follow each other without padding and alpha is the fourth byte. With a width of 40,
    // pixel (20, 6) has its alpha at (6 * 40 + 20) * 4 + 3 = 1043.
    return pixels[(static_cast<uint64_t>(y) * m_Width + static_cast<uint64_t>(x)) * 4 + 3] == 0;
}

int KCBaseImage::LoadFromResource() {
    if (IsImageLoaded()) return eNoErr;
    DecideResType();
    if (m_ResType == "Webp") return LoadWebpFromResource();
    // Both PNG types share one loader, which looks for the double one itself. Any other type that
    // SetResType was given ends in the error below.
    if (m_ResType == "PNG_" || m_ResType == "PNG_2") return LoadPNGFromResource();
    return eGMUnsupportedImageFormat;
}

unsigned int KCBaseImage::GetDefaultWidth() { return static_cast<unsigned>(GetDefaultImageSize().x); }
unsigned int KCBaseImage::GetDefaultHeight() { return static_cast<unsigned>(GetDefaultImageSize().y); }

KCPoint2D<short> KCBaseImage::GetDefaultImageSize() {
    if (!m_SizeKnown) {
        DecideResType();
        // The expensive way, for a resource without a stored size. If it fails before a size is
        // read, width and height stay 0, and the next call tries again because m_SizeKnown is
        // still false.
        if (!ReadKnownSize()) LoadFromResource();
    }
    const auto scaled = [this](unsigned int pixels) {
        return static_cast<short>(Coordinate::Scale(static_cast<int>(pixels), m_Scale));
    };
    return {scaled(m_Width), scaled(m_Height)};
}

short KCBaseImage::GetResID() { return m_ResID; }
KCBaseImage* KCBaseImage::Clone() { return new KCBaseImage(*this); }

void KCBaseImage::Clear() {
    m_Pixels.DisposePtr();
    m_ResID = -1;
    m_ResType = "????";
    m_ResTypeDecided = false;
    m_Width = m_Height = m_BytesPerPixel = 0;
    m_Scale = 1;
    m_SizeKnown = false;
}

int KCBaseImage::LoadWebpFromResource() {
    if (IsImageLoaded()) return eNoErr;
    if (!IsImageLoadable()) return eGMInvalidImage;
    const RM::KCStRes resource(ResourceContainer(), KCResKey(m_ResType, m_ResID));
    if (!resource.IsValid()) return resource.GetError();

    const auto* data = static_cast<const uint8_t*>(resource.GetResData());
    int width = 0, height = 0;
    if (!WebPGetInfo(data, resource.GetResSize(), &width, &height)) return eGMUnsupportedImageFormat;
    // Stored before decoding, so the size is known even if the pixels turn out to be unusable. It
    // also sets m_Width and m_Height, from which the buffer below is sized.
    RememberSize(m_ResType, static_cast<unsigned>(width), static_cast<unsigned>(height));

    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config)) return eGMUnsupportedImageFormat;
    Utils::KCStMemObj pixels;
    if (pixels.ResizePtr(uint64_t{4} * m_Width * m_Height) != eNoErr) return eMemNewFailed;
    config.output.colorspace = MODE_RGBA;
    // The decoder writes straight into our buffer: 100 by 50 pixels take 20000 bytes with a stride
    // of 400. WebPFreeDecBuffer leaves such external memory alone, so pixels still owns it
    // afterwards.
    config.output.is_external_memory = 1;
    config.output.u.RGBA.rgba = static_cast<uint8_t*>(pixels.GetPtr());
    config.output.u.RGBA.stride = 4 * width;
    config.output.u.RGBA.size = pixels.GetPtrSize();
    const VP8StatusCode status = WebPDecode(data, resource.GetResSize(), &config);
    WebPFreeDecBuffer(&config.output);
    if (status != VP8_STATUS_OK) return eGMInvalidImage;
    m_BytesPerPixel = 4;
    // Handed over only after success. IsImageLoaded looks at this pointer, so a failed attempt
    // leaves the image unloaded and can be repeated.
    m_Pixels = std::move(pixels);
    return eNoErr;
}

int KCBaseImage::LoadPNGFromResource() {
    if (IsImageLoaded()) return eNoErr;
    if (!IsImageLoadable()) return eGMInvalidImage;
    const bool isDouble = RM::DoesResourceExist(ResourceContainer(), KCResKey("PNG_2", m_ResID));
    const KCFixedString<31> type = isDouble ? "PNG_2" : "PNG_";
    const RM::KCStRes resource(ResourceContainer(), KCResKey(type, m_ResID));
    if (!resource.IsValid()) return resource.GetError();

    KSDecodedPNG image;
    if (const int error = DecodePNG(resource.GetResData(), resource.GetResSize(), image)) return error;
    RememberSize(type, image.width, image.height);
    // 8 bits and 4 channels give 4 bytes; 8 bits and 3 channels give 3, which IsPixelTransparent
    // takes as having no alpha.
    m_BytesPerPixel = static_cast<unsigned>(image.bitDepth * image.channels / 8);
    m_Pixels = std::move(image.pixels);
    return eNoErr;
}

void KCBaseImage::DecideResType() {
    if (m_ResType != "????") return;
    // Marks the type as found rather than chosen, which decides in SetResID whether it is kept.
    m_ResTypeDecided = true;
    // Holds for both types in the loop; only the fallback behind it goes back to 1.
    m_Scale = 0.5;
    for (const char* type : {"Webp", "PNG_2"})
        if (RM::DoesResourceExist(ResourceContainer(), KCResKey(type, m_ResID))) {
            m_ResType = type;
            return;
        }
    // Taken without asking whether it exists; a missing resource shows up as an error on loading.
    m_ResType = "PNG_";
    m_Scale = 1;
}

/// Whoever decodes an image leaves its size with the resource.
bool KCBaseImage::ReadKnownSize() {
    KCFixedString<63> size;
    if (!RM::GetResourceAttrib(ResourceContainer(), KCResKey(m_ResType, m_ResID), "size", size)) return false;
    const std::string_view text = size.view();
    // For "640,480" the comma is at 3, and the height starts at 4. Without a comma, npos is cut to
    // the text's length; the second min is then needed because substr throws when its start lies
    // behind the end.
    const size_t comma = std::min(text.find(','), text.size());
    m_Width = TextToNumber<unsigned int>(text.substr(0, comma));
    m_Height = TextToNumber<unsigned int>(text.substr(std::min(comma + 1, text.size())));
    m_SizeKnown = true;
    return true;
}

void KCBaseImage::RememberSize(const KCFixedString<31>& type, unsigned int width, unsigned int height) {
    m_Width = width;
    m_Height = height;
    m_SizeKnown = true;
    KCFixedString<63> size;
    size << width << ',' << height;
    // The attribute belongs to the resource, not to this object, so ReadKnownSize finds it for
    // other images with the same key.
    RM::SetResourceAttrib(ResourceContainer(), KCResKey(type, m_ResID), "size", size.c_str());
}

} // namespace kvKelvoV13_1_0_186
