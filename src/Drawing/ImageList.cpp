/*
 * Keeps owned images with a current index, and builds on that an image whose frames change with
 * time. Reading XML fills a list with plain images and started animations, and an animation holds
 * its frames in a list of its own. No timer runs: while an animation is running, asking for its
 * current image calls UpdateTimer, which works out the frame from the clock, makes it the list's
 * current one and tells the listener. StartAnimation has to come after the frames and the period
 * are in place, since it derives the frame duration from both.
 */
#include "Drawing/ImageList.h"

#include "Core/Errors.h"
#include "Core/Microseconds.h"
#include "Drawing/NeedToDrawListener.h"
#include "XML/Values.h"

#include <cmath>

namespace kvKelvoV13_1_0_186 {

KCBaseImageVector::KCBaseImageVector(KTResContainerType*& container, size_t count)
    : KCResContainerUser(container), m_Images(count) {}

KCBaseImageVector::KCBaseImageVector(const KCBaseImageVector& other)
    : CXMLable(other), KCResContainerUser(other), m_CurrentIndex(other.m_CurrentIndex) {
    KCBaseImageVector::CopyImages(other);
}

KCBaseImageVector& KCBaseImageVector::operator=(const KCBaseImageVector& other) {
    if (this == &other) return *this;
    m_CurrentIndex = other.m_CurrentIndex;
    CopyImages(other);
    return *this;
}

KCBaseImageVector::~KCBaseImageVector() = default;

void KCBaseImageVector::ReadFromXML(const XML::CXMLElement* element) {
    Clear();
    AddFromXML(element);
}

XML::CXMLElement* KCBaseImageVector::WriteToXML(XML::CXMLElement* element) const {
    // IsImageLoadable looks at the image's own id, which an animation doesn't get from its XML;
    // that is why animations drop out here.
    for (const auto& image : m_Images)
        if (image && image->IsImageLoadable()) image->WriteToXML(element->Add("Image"));
    return element;
}

void KCBaseImageVector::Clear() {
    // The current index may now lie behind the end. Lookups then give null until the list has been
    // refilled that far.
    m_Images.clear();
    m_HasAnimation = false;
}

void KCBaseImageVector::PopBack() {
    if (!m_Images.empty()) m_Images.pop_back();
}

void KCBaseImageVector::AddImage(KCBaseImage* image) {
    m_Images.emplace_back(image);
    // The flag is only raised here, not recomputed. A null image is fine, as dynamic_cast turns
    // null into null.
    m_HasAnimation |= dynamic_cast<KCAnimation*>(image) != nullptr;
}

void KCBaseImageVector::AddFromXML(const XML::CXMLElement* element) {
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Image") {
            AddFromXML_OneImage(child);
        } else if (child->m_Name == "Animation") {
            auto animation = std::make_unique<KCAnimation>(ResourceContainer());
            animation->ReadFromXML(child);
            // Needs the frames and the period that were just read. Without frames it returns -1,
            // and the animation is added all the same.
            animation->StartAnimation();
            AddImage(animation.release());
        }
    }
}

void KCBaseImageVector::AddFromXML_OneImage(const XML::CXMLElement* element) {
    auto image = std::make_unique<KCBaseImage>(ResourceContainer());
    image->ReadFromXML(element);
    AddImage(image.release());
}

void KCBaseImageVector::UpdateFromXML(const XML::CXMLElement* element) {
    Clear();
    AddFromXML(element);
}

int KCBaseImageVector::InsertImage(KCBaseImage* image, size_t index) {
    // Checks the index and makes it current in one step, so nothing has changed when it is out of
    // range.
    if (SetCurrentImage(index) != eNoErr) return eOutOfRangeNumber;
    // Resetting a unique_ptr to the pointer it already holds would delete the image and keep the
    // dangling pointer. In the other case the old image is deleted here, and pointers that
    // GetImagePtr gave out for it become invalid.
    if (m_Images[index].get() != image) m_Images[index].reset(image);
    m_HasAnimation |= dynamic_cast<KCAnimation*>(image) != nullptr;
    return eNoErr;
}

int KCBaseImageVector::GetCurrentImageIndex(size_t& index) {
    index = m_CurrentIndex;
    return eNoErr;
}

int KCBaseImageVector::SetCurrentImage(size_t index) {
    if (index >= m_Images.size()) return eOutOfRangeNumber;
    m_CurrentIndex = index;
    return eNoErr;
}

int KCBaseImageVector::SetNextImage() {
    // With 3 images, index 2 goes on to 0. The check for an empty list also prevents a modulo by
    // 0.
    if (!m_Images.empty()) m_CurrentIndex = (m_CurrentIndex + 1) % m_Images.size();
    return eNoErr;
}

short KCBaseImageVector::GetCurrentImageResID() {
    KCBaseImage* image = GetCurrentImage();
    return image ? image->GetResID() : -1;
}

size_t KCBaseImageVector::GetImagesVectorSize() const { return m_Images.size(); }
bool KCBaseImageVector::Empty() const { return m_Images.empty(); }
KCBaseImage* KCBaseImageVector::GetCurrentImage() { return GetImagePtr(m_CurrentIndex, ~size_t{0}); }

// The second argument has no effect, since this list has one image at each index. An index behind
// the end gives null, which GetCurrentImage relies on after Clear or PopBack.
KCBaseImage* KCBaseImageVector::GetImagePtr(size_t index, size_t) const {
    return index < m_Images.size() ? m_Images[index].get() : nullptr;
}

bool KCBaseImageVector::IsImageLoadable(size_t index) const {
    // Asks the virtual GetResID, so an animation answers with its current frame's id, unlike in
    // WriteToXML. The call can move a running animation on.
    return index < m_Images.size() && m_Images[index] && m_Images[index]->GetResID() != -1;
}

void KCBaseImageVector::CopyImages(const KCBaseImageVector& other) {
    m_Images.reserve(m_Images.size() + other.m_Images.size());
    // Clone is virtual, so an animation is copied as an animation. Null entries are copied as null
    // to keep the positions.
    for (const auto& image : other.m_Images) m_Images.emplace_back(image ? image->Clone() : nullptr);
    // Combined rather than assigned, because images that were here before the copy are still in
    // the list.
    m_HasAnimation |= other.m_HasAnimation;
}

KCAnimation::KCAnimation(KTResContainerType*& container) : KCBaseImage(container), m_Frames(container, 0) {}

KCAnimation::KCAnimation(const KCAnimation& other) : KCBaseImage(other), m_Frames(other.m_Frames) {
    CopyFrom(other);
}

KCAnimation& KCAnimation::operator=(const KCAnimation& other) {
    if (this == &other) return *this;
    KCBaseImage::operator=(other);
    m_Frames = other.m_Frames;
    CopyFrom(other);
    return *this;
}

KCAnimation::~KCAnimation() = default;

void KCAnimation::ReadFromXML(const XML::CXMLElement* element) {
    // Stops a running animation. After reading, StartAnimation has to be called again, as
    // AddFromXML does.
    Clear();
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Time") XML::ReadFromXML_Int(child, m_Period);
        if (child->m_Name == "ImageList") m_Frames.ReadFromXML(child);
    }
}

XML::CXMLElement* KCAnimation::WriteToXML(XML::CXMLElement* element) const {
    if (m_Period != 0) element->Add("Time", m_Period, std::dec);
    return m_Frames.WriteToXML(element);
}

bool KCAnimation::IsPixelTransparent(const KCPoint2D<short>& point) {
    KCBaseImage* image = GetCurrentImage();
    // Without a frame every point is transparent, whereas a plain image that can't be loaded
    // counts as opaque.
    return !image || image->IsPixelTransparent(point);
}

unsigned int KCAnimation::GetDefaultWidth() {
    KCBaseImage* image = GetCurrentImage();
    return image ? image->GetDefaultWidth() : 0;
}

unsigned int KCAnimation::GetDefaultHeight() {
    KCBaseImage* image = GetCurrentImage();
    return image ? image->GetDefaultHeight() : 0;
}

KCPoint2D<short> KCAnimation::GetDefaultImageSize() {
    KCBaseImage* image = GetCurrentImage();
    return image ? image->GetDefaultImageSize() : KCPoint2D<short>();
}

short KCAnimation::GetResID() {
    KCBaseImage* image = GetCurrentImage();
    return image ? image->GetResID() : -1;
}

KCBaseImage* KCAnimation::Clone() { return new KCAnimation(*this); }

KCBaseImage* KCAnimation::GetCurrentImage() {
    if (m_Running) UpdateTimer();
    return m_Frames.GetCurrentImage();
}

KCBaseImage* KCAnimation::GetImageByIndex(size_t index) {
    if (index == 0 || m_Frames.Empty()) return nullptr;
    // With 4 frames, index 5 gives frame 1 and index 4 gives frame 0, so the first frame is
    // reached through multiples of the count. The clock isn't consulted.
    return m_Frames.GetImagePtr(index % m_Frames.GetImagesVectorSize(), ~size_t{0});
}

int KCAnimation::StartAnimation() {
    // Also keeps SetRelativeTimeOut from dividing by a count of 0.
    if (m_Frames.Empty()) return -1;
    // Without a period the animation still counts as running, but UpdateTimer returns early and
    // the frame stays.
    if (m_Period != 0) SetRelativeTimeOut();
    m_Running = true;
    return eNoErr;
}

int KCAnimation::StopAnimation() {
    // The elapsed and the last time are kept, so after a restart the pause counts as time that has
    // passed.
    m_Running = false;
    return eNoErr;
}

int KCAnimation::UpdateTimer() {
    if (!m_Timed || m_Period == 0) return -1;
    const double now = UMicroseconds().MilliSeconds();
    // m_LastTime starts at 0, so the first call adds the whole clock reading, and the remainder
    // below gives the phase. At 10250 ms, with a period of 1000 and 4 frames, 250 ms remain, and
    // 250 / 250 is frame 1. Animations with equal periods and frame counts thus run in step,
    // whenever each was started.
    m_Elapsed += now - m_LastTime;
    m_LastTime = now;
    if (m_Elapsed > m_Period) m_Elapsed = std::fmod(m_Elapsed, m_Period);
    // Worked out from the time instead of counted up, so a late call skips frames and doesn't lag
    // behind.
    const auto frame = static_cast<size_t>(m_Elapsed / m_FrameDuration);
    size_t current = 0;
    m_Frames.GetCurrentImageIndex(current);
    // Only a change of frame reaches the listener; asking more often causes no extra redraws.
    if (frame == current) return eNoErr;
    m_Frames.SetCurrentImage(frame);
    if (m_Listener) m_Listener->SetNeedToRedrawControl();
    return eNoErr;
}

void KCAnimation::Clear() {
    // Otherwise GetCurrentImage would go on calling UpdateTimer with a frame duration that belongs
    // to the removed frames.
    if (m_Running) m_Running = m_Timed = false;
    m_Frames.Clear();
}

void KCAnimation::SetRelativeTimeOut() {
    // A period of 1000 ms and 4 frames give 250 ms for each. Later changes to the frames or the
    // period don't reach this value until StartAnimation is called again.
    m_FrameDuration = static_cast<double>(m_Period) / static_cast<double>(m_Frames.GetImagesVectorSize());
    m_Timed = true;
}

void KCAnimation::CopyFrom(const KCAnimation& other) {
    m_FrameDuration = other.m_FrameDuration;
    m_Period = other.m_Period;
    // The running state and the clock values go along, so the copy of a running animation carries
    // on from the same point without being started.
    m_Running = other.m_Running;
    m_Timed = other.m_Timed;
    m_Elapsed = other.m_Elapsed;
    m_LastTime = other.m_LastTime;
    // The listener was set for the original and need not live as long as the copy; whoever wants
    // to hear from the copy has to call SetListner on it.
    m_Listener = nullptr;
}

} // namespace kvKelvoV13_1_0_186
