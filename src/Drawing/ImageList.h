#pragma once

#include "Drawing/Image.h"

#include <cstddef>
#include <memory>
#include <vector>

class KCNeedToDrawListener;

namespace kvKelvoV13_1_0_186 {

/// Images with a current one: a control's picture for each value, or the frames of an animation. Entries may
/// be null. The list owns its images; the copy of a list has images of its own.
class KELVO_API KCBaseImageVector : public CXMLable, public RM::KCResContainerUser {
public:
    /// So many null entries.
    KCBaseImageVector(KTResContainerType*& container, size_t count);
    KCBaseImageVector(const KCBaseImageVector& other);
    /// Appends the other's images to those that are here.
    KCBaseImageVector& operator=(const KCBaseImageVector& other);
    ~KCBaseImageVector() override;

    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    /// The children "Image" and "Animation". Animations run from then on.
    void ReadFromXML(const XML::CXMLElement* element) override;
    /// Animations and images without an id are left out.
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    /// The current index stays.
    virtual void Clear();
    virtual void PopBack();
    /// Takes the image over.
    virtual void AddImage(KCBaseImage* image);
    virtual void AddFromXML(const XML::CXMLElement* element);
    virtual void AddFromXML_OneImage(const XML::CXMLElement* element);
    virtual void UpdateFromXML(const XML::CXMLElement* element);
    /// Replaces the image there, which becomes the current one. Behind the end the result is
    /// eOutOfRangeNumber and the image stays the caller's.
    virtual int InsertImage(KCBaseImage* image, size_t index);
    virtual int GetCurrentImageIndex(size_t& index);
    /// eOutOfRangeNumber behind the end.
    virtual int SetCurrentImage(size_t index);
    /// After the last one comes the first.
    virtual int SetNextImage();
    /// -1 without a current image.
    virtual short GetCurrentImageResID();
    virtual size_t GetImagesVectorSize() const;
    virtual bool Empty() const;
    /// Null when there is none.
    virtual KCBaseImage* GetCurrentImage();
    /// The frame is for lists that have several images at one index.
    virtual KCBaseImage* GetImagePtr(size_t index, size_t frame) const;
    virtual bool IsImageLoadable(size_t index) const;
    /// Whether there was one since the list was empty.
    bool HasAnimation() const { return m_HasAnimation; }

protected:
    virtual void CopyImages(const KCBaseImageVector& other);

private:
    bool m_HasAnimation = false;
    size_t m_CurrentIndex = 0;
    std::vector<std::unique_ptr<KCBaseImage>> m_Images;
};

/// An image that shows the frames of a list one after the other, evenly over a period and in phase with the
/// system's clock. It moves on whenever its current image is asked for.
class KELVO_API KCAnimation : public KCBaseImage {
public:
    explicit KCAnimation(KTResContainerType*& container);
    /// Copies have frames of their own and no listener.
    KCAnimation(const KCAnimation& other);
    /// Appends the other's frames to those that are here.
    KCAnimation& operator=(const KCAnimation& other);
    ~KCAnimation() override;

    using KCBaseImage::ReadFromXML;
    using KCBaseImage::WriteToXML;
    /// "Time" is the period in milliseconds, "ImageList" holds the frames.
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    // The current frame's.
    bool IsPixelTransparent(const KCPoint2D<short>& point) override;
    unsigned int GetDefaultWidth() override;
    unsigned int GetDefaultHeight() override;
    KCPoint2D<short> GetDefaultImageSize() override;
    short GetResID() override;
    KCBaseImage* Clone() override;

    /// Moves on first while the animation runs. Null without frames.
    virtual KCBaseImage* GetCurrentImage();
    /// Index 0 is null; the others go round.
    virtual KCBaseImage* GetImageByIndex(size_t index);

    /// -1 without frames. Without a period nothing moves by itself.
    int StartAnimation();
    int StopAnimation();
    /// -1 when there is no period.
    int UpdateTimer();
    bool IsValid() const { return !m_Frames.Empty(); }
    /// Is told when the frame changes; must outlive the animation or be taken off with null.
    void SetListner(KCNeedToDrawListener* listener) { m_Listener = listener; }

    /// The index of no animation.
    static constexpr unsigned int kvInvalidAnimationIndex = 0xFFFFFFFF;

protected:
    void Clear() override;
    void SetRelativeTimeOut();
    /// All but the frames.
    void CopyFrom(const KCAnimation& other);

private:
    bool m_Running = false;
    bool m_Timed = false;
    double m_FrameDuration = 1000; ///< milliseconds, like all times here
    double m_LastTime = 0;
    double m_Elapsed = 0; ///< within the period
    unsigned int m_Period = 0;
    KCBaseImageVector m_Frames;
    KCNeedToDrawListener* m_Listener = nullptr;
};

} // namespace kvKelvoV13_1_0_186
