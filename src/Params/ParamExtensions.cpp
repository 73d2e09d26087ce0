#include "Params/ParamExtensions.h"

#include "Algorithm/Algorithm.h"
#include "Params/Registration.h"
#include "PluginView/Menus/Menu.h"
#include "XML/Element.h"

#include <algorithm>
#include <utility>

namespace kvKelvoV13_1_0_186 {

using XML::CXMLElement;

namespace {

/// Of an animation the first frame's, whichever it shows now. 0 when there is none.
int FirstResID(const KCBaseImage& image) {
    CXMLElement written("Image");
    image.WriteToXML(&written);
    const CXMLElement* frame = written.SubElement("Image");
    return (frame ? frame : &written)->GetAttribInt("ResID");
}

} // namespace

void KCParamExtensionImage::ReadFromXML(const CXMLElement* element) {
    for (const CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Image") {
            auto image = std::make_unique<KCBaseImage>(ResourceContainer());
            image->ReadFromXML(child);
            if (image->IsImageLoadable()) imageList.AddImage(image.release());
        } else if (child->m_Name == "Animation") {
            auto animation = std::make_unique<KCAnimation>(ResourceContainer());
            animation->ReadFromXML(child);
            animation->StartAnimation();
            if (animation->IsValid()) imageList.AddImage(animation.release());
        }
    }
}

/// The id stands in the element's text for those who read dumps, and where `ReadFromXML` finds it.
CXMLElement* KCParamExtensionImage::WriteToXML(CXMLElement* element) const {
    element->SetAttrib("Type", "ImageList");
    for (size_t i = 0; i < imageList.GetImagesVectorSize(); ++i) {
        if (!imageList.IsImageLoadable(i)) continue;
        const int id = FirstResID(*imageList.GetImagePtr(i, 0));
        element->Add("Image", id, std::dec)->SetAttrib("ResID", id);
    }
    return element;
}

KCBaseImage* KCParamExtensionImage::GetImagePtr(int index, int frame) const {
    if (index == -1) return nullptr;
    return imageList.GetImagePtr(static_cast<size_t>(index), static_cast<size_t>(frame));
}

void KCParamExtensionMenu::Data::CopyContent(KCParamExtension::Data* target) const {
    if (auto* data = dynamic_cast<Data*>(target)) *data = *this;
}

void KCParamExtensionMenu::PrepareMenu(PluginViewManager::KCEventData*) {}
void KCParamExtensionMenu::PreActivate(PluginViewManager::KCMenuItemInfo&, bool& proceed) { proceed = true; }
void KCParamExtensionMenu::MenuSelect() {}

KSMenu*& KCParamExtensionMenu::GetKCMenuRef() {
    if (Data* data = GetData()) return data->menuRef;
    thread_local KSMenu* none;
    return none = nullptr;
}

int16_t KCParamExtensionMenu::GetCurrentState() const {
    const Data* data = GetData();
    return data ? data->currentState : -1;
}

void KCParamExtensionMenu::SetCurrentState(int16_t state) {
    if (Data* data = GetData()) data->currentState = state;
}

void KCParamExtensionMenu::DestroyMenu() {
    Data* data = GetData();
    if (data && data->menuRef) PluginViewManager::DisposeMenu(data->menuRef);
}

CXMLElement* KCParamExtensionMatrix::WriteToXML(CXMLElement* element) const {
    element->SetAttrib("Type", "Matrix");
    return element;
}

void KCParamExtensionDynamicMarkers::Data::CopyContent(KCParamExtension::Data* target) const {
    if (auto* data = dynamic_cast<Data*>(target)) *data = *this;
}

void KCParamExtensionDynamicMarkers::ReadFromXML(const CXMLElement* element) {
    for (const CXMLElement* child : element->m_SubElements)
        if (child->m_Name == "TemplateControl") child->GetAttrib("Name", templateControlName);
}

CXMLElement* KCParamExtensionDynamicMarkers::WriteToXML(CXMLElement* element) const {
    element->SetAttrib("Type", "DynamicMarkers");
    element->Add("TemplateControl")->SetAttrib("Name", templateControlName.c_str());
    return element;
}

void KCParamExtensionDynamicMarkers::SetRefcon(cALGORITHM* algorithm, size_t paramID) {
    m_Algorithm = algorithm;
    m_ParamID = paramID;
}
void KCParamExtensionDynamicMarkers::SetRefcon(const KCParamRegistrationData* registration) {
    SetRefcon(registration->GetAlg(), registration->GetParamID());
}

void KCParamExtensionDynamicMarkers::MarkForUpdate() const {
    if (m_Algorithm) m_Algorithm->SetParamToUpdateFlag(m_ParamID, kRefreshDisplay);
}

KCDynamicVertexData* KCParamExtensionDynamicMarkers::GetVertex(size_t index) const {
    Data* data = GetData();
    return data && index < data->vertices.size() ? &data->vertices[index] : nullptr;
}

void KCParamExtensionDynamicMarkers::SortVertices(Data& data) const {
    std::ranges::stable_sort(data.vertices, {}, [](const KCDynamicVertexData& v) { return v.point.x; });
    data.envelope.clear();
    for (const KCDynamicVertexData& vertex : data.vertices) data.envelope.push_back(vertex.point);
}

void KCParamExtensionDynamicMarkers::CreateVertex(KCPoint2D<double> point) {
    const KCAlgorithmLocker lock(m_Algorithm);
    Data* data = GetData();
    if (!data) return;
    data->vertices.emplace_back(point);
    SortVertices(*data);
    MarkForUpdate();
}

void KCParamExtensionDynamicMarkers::DisposeVertex(size_t index) {
    const KCAlgorithmLocker lock(m_Algorithm);
    const KCDynamicVertexData* vertex = GetVertex(index);
    if (!vertex) return;
    Data& data = *GetData();
    if (vertex->deletable) {
        MarkForUpdate();
        data.vertices.erase(data.vertices.begin() + static_cast<ptrdiff_t>(index));
    }
    SortVertices(data);
}

void KCParamExtensionDynamicMarkers::UpdateVertex(size_t index, KCPoint2D<double> point) {
    const KCAlgorithmLocker lock(m_Algorithm);
    constexpr double gap = 1e-10; // between neighbours
    KCDynamicVertexData* vertex = GetVertex(index);
    if (!vertex) return;
    Data& data = *GetData();
    if (!vertex->lockedX) {
        const double low = index == 0 ? 0 : data.vertices[index - 1].point.x + gap;
        const double high = index + 1 == data.vertices.size() ? 1000 : data.vertices[index + 1].point.x - gap;
        vertex->point.x = point.x < low ? low : std::min(point.x, high);
    }
    if (!vertex->lockedY) vertex->point.y = std::clamp(point.y, 0.0, 1000.0);
    data.envelope[index] = vertex->point;
    data.isMoved = true;
    MarkForUpdate();
}

bool KCParamExtensionDynamicMarkers::TakeMoved() {
    const KCAlgorithmLocker lock(m_Algorithm);
    Data* data = GetData();
    return data && std::exchange(data->isMoved, false);
}

void KCParamExtensionDynamicMarkers::LockVertex(unsigned int index, bool lockX, bool lockY) {
    const KCAlgorithmLocker lock(m_Algorithm);
    if (KCDynamicVertexData* vertex = GetVertex(index)) {
        vertex->lockedX = lockX;
        vertex->lockedY = lockY;
    }
}

void KCParamExtensionDynamicMarkers::SetDeletable(unsigned int index, bool deletable) {
    const KCAlgorithmLocker lock(m_Algorithm);
    if (KCDynamicVertexData* vertex = GetVertex(index)) vertex->deletable = deletable;
}

void KCParamExtensionDynamicMarkers::SetMasterVertex(int64_t index) {
    const KCAlgorithmLocker lock(m_Algorithm);
    Data* data = GetData();
    if (!data) return;
    data->masterVertex = index;
    MarkForUpdate();
}

int64_t KCParamExtensionDynamicMarkers::GetMasterVertex() const {
    const KCAlgorithmLocker lock(m_Algorithm);
    const Data* data = GetData();
    return data ? data->masterVertex : -1;
}

void KCParamExtensionDynamicMarkers::clear() {
    const KCAlgorithmLocker lock(m_Algorithm);
    Data* data = GetData();
    if (!data) return;
    *data = Data();
    MarkForUpdate();
}

unsigned int KCParamExtensionDynamicMarkers::find(KCPoint2D<double> point) const {
    const KCAlgorithmLocker lock(m_Algorithm);
    return static_cast<unsigned>(std::ranges::find(GetEnvelopeVec(), point) - GetEnvelopeVec().begin());
}

size_t KCParamExtensionDynamicMarkers::size() const {
    const KCAlgorithmLocker lock(m_Algorithm);
    return GetEnvelopeVec().size();
}

const std::vector<KCPoint2D<double>>& KCParamExtensionDynamicMarkers::GetEnvelopeVec() const {
    static const std::vector<KCPoint2D<double>> none;
    const Data* data = GetData();
    return data ? data->envelope : none;
}

KCPoint2D<double> KCParamExtensionDynamicMarkers::GetEnvelopePoint(size_t index) const {
    const KCAlgorithmLocker lock(m_Algorithm);
    const std::vector<KCPoint2D<double>>& envelope = GetEnvelopeVec();
    return index < envelope.size() ? envelope[index] : KCPoint2D<double>();
}

} // namespace kvKelvoV13_1_0_186
