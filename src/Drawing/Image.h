#pragma once

#include "Export.h"

#include "Core/FixedString.h"
#include "Core/Geometry.h"
#include "Core/MemObj.h"
#include "Resources/ResUser.h"
#include "XML/XMLable.h"

namespace kvKelvoV13_1_0_186 {

/// An image of the plug-in's resources, known by its id and its place in a control. It is drawn by its id;
/// the pixels are decoded only for a hit test, or for a size that nobody has asked for before. Used on the
/// user-interface thread.
///
/// A resource exists as "Webp" or "PNG_2", both at double resolution, or as "PNG_"; the first of them that
/// the container has is taken.
class KELVO_API KCBaseImage : public CXMLable, public RM::KCResContainerUser {
public:
    explicit KCBaseImage(KTResContainerType*& container);
    /// The same resource at the same place, not loaded yet.
    KCBaseImage(const KCBaseImage& other);
    KCBaseImage& operator=(const KCBaseImage& other);
    ~KCBaseImage() override;

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    /// The id only, and nothing without one.
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    virtual void UpdateFromXML(const XML::CXMLElement* element);

    /// In GUI pixels from the image's corner. Outside the image is transparent; an image without an alpha
    /// channel, or one that can't be loaded, is not.
    virtual bool IsPixelTransparent(const KCPoint2D<short>& point);
    /// Decodes the pixels, once. eGMInvalidImage, eGMUnsupportedImageFormat or the resource's error.
    virtual int LoadFromResource();
    /// In GUI pixels; 0 when there is no such image.
    virtual unsigned int GetDefaultWidth();
    virtual unsigned int GetDefaultHeight();
    virtual KCPoint2D<short> GetDefaultImageSize();
    virtual short GetResID();
    /// The caller owns it.
    virtual KCBaseImage* Clone();

    /// Another id means another image: what was found out about the old one is forgotten.
    void SetResID(short id);
    /// "Webp", "PNG_2" or "PNG_", in place of the one that the container suggests.
    void SetResType(const KCFixedString<31>& type) {
        m_ResType = type;
        m_ResTypeDecided = false;
    }
    bool IsImageLoadable() const { return m_ResID != -1; }
    bool IsImageLoaded() const { return m_Pixels.GetPtr() != nullptr; }
    const KURect<short>& GetBoundRect() const { return m_BoundRect; }
    void UpdateBoundRect(const KURect<short>& rect) { m_BoundRect = rect; }
    KCPoint2D<short> GetPosition() const { return m_BoundRect.TopLeft(); }

protected:
    /// Forgets everything but the bound rectangle.
    virtual void Clear();
    virtual int LoadWebpFromResource();
    virtual int LoadPNGFromResource();

private:
    void DecideResType();
    bool ReadKnownSize();
    void RememberSize(const KCFixedString<31>& type, unsigned int width, unsigned int height);

    unsigned int m_Width = 0, m_Height = 0; ///< in image pixels
    unsigned int m_BytesPerPixel = 0;
    KCFixedString<31> m_ResType{"????"}; ///< not decided yet
    bool m_ResTypeDecided = false;       ///< by the container, not by SetResType
    short m_ResID = -1;
    double m_Scale = 1; ///< GUI pixels for an image pixel
    KURect<short> m_BoundRect;
    Utils::KCStMemObj m_Pixels; ///< row after row
    bool m_SizeKnown = false;
};

/// An image that also knows the file it came from.
class KELVO_API KCBaseImageFromFile : public KCBaseImage {
public:
    using KCBaseImage::KCBaseImage;

    KCFixedString<1023> GetImagePath() const { return m_ImagePath; }
    void SetImagePath(KCFixedString<1023>& path) { m_ImagePath = path; }

private:
    KCFixedString<1023> m_ImagePath;
};

namespace kvOGL::Draw {
class TexturedImage;
}

namespace kvGS {

/// An image as the renderer keeps it: a resource id and the texture made from it, which isn't owned.
class KELVO_API CKVImage {
public:
    CKVImage() = default;
    explicit CKVImage(short id) : m_ResID(id) {}

    short GetResID() const { return m_ResID; }
    bool IsImageLoadable() const { return m_ResID != -1; }
    bool IsTextureLoaded() const { return m_ImageRef != nullptr; }
    kvOGL::Draw::TexturedImage* GetImageRef() const { return m_ImageRef; }
    void SetImageRef(kvOGL::Draw::TexturedImage* image) { m_ImageRef = image; }

private:
    short m_ResID = -1;
    kvOGL::Draw::TexturedImage* m_ImageRef = nullptr;
};

class KELVO_API CKVImageFromFile : public CKVImage {
public:
    CKVImageFromFile() = default;
    explicit CKVImageFromFile(const KCFixedString<1023>& path) : m_ImagePath(path) {}

    const KCFixedString<1023>& GetImagePath() const { return m_ImagePath; }

private:
    KCFixedString<1023> m_ImagePath;
};

} // namespace kvGS
} // namespace kvKelvoV13_1_0_186

/// What every decoded image knows about its pixels.
class KELVO_API KCImage {
public:
    KCImage(unsigned int width, unsigned int height, int bitsPerPixel)
        : m_Width(width), m_Height(height), m_BitsPerPixel(bitsPerPixel) {}
    KCImage(const KCImage&) = default;
    KCImage& operator=(const KCImage&) = default;
    virtual ~KCImage() = default;

    unsigned int GetWidth() const { return m_Width; }
    unsigned int GetHeight() const { return m_Height; }
    KCPoint2D<short> GetImageSize() const {
        return {static_cast<short>(m_Width), static_cast<short>(m_Height)};
    }
    int GetBitsPerPixel() const { return m_BitsPerPixel; }
    int BytesPerPixel() const { return (m_BitsPerPixel + 7) / 8; }

    /// GUI pixels for an image pixel; the default size is in GUI pixels.
    double GetDefaultImageScaling() const { return m_DefaultImageScaling; }
    void SetDefaultImageScaling(double scaling) { m_DefaultImageScaling = scaling; }
    short GetDefaultWidth() const { return Scaled(m_Width); }
    short GetDefaultHeight() const { return Scaled(m_Height); }
    KCPoint2D<short> GetDefaultImageSize() const { return {GetDefaultWidth(), GetDefaultHeight()}; }

private:
    short Scaled(unsigned int pixels) const {
        return static_cast<short>(Coordinate::Scale(static_cast<int>(pixels), m_DefaultImageScaling));
    }

    unsigned int m_Width, m_Height;
    int m_BitsPerPixel;
    double m_DefaultImageScaling = 1;
};
