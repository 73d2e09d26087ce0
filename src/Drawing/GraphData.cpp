#include "Drawing/GraphData.h"

#include "XML/Element.h"
#include "XML/Values.h"

#include <algorithm>
#include <type_traits>

namespace {

using ShortPoint = KCPoint2D<short>;
using FloatPoint = KCPoint2D<float>;

/// What a description calls elements of this type; null for those of draw items.
template <class T> constexpr const char* kDataTypeName = nullptr;
template <> constexpr const char* kDataTypeName<ShortPoint> = "Point";
template <> constexpr const char* kDataTypeName<FloatPoint> = "fPoint";
template <> constexpr const char* kDataTypeName<KCPoint2D<double>> = "dPoint";
template <> constexpr const char* kDataTypeName<int> = "long";
template <> constexpr const char* kDataTypeName<double> = "double";
template <> constexpr const char* kDataTypeName<float> = "float";
template <> constexpr const char* kDataTypeName<char> = "char";

} // namespace

KCGraphDataBase::KCGraphDataBase(KTResContainerType*& container) : CDrawable(container) {
    m_Arrays.SetCopyOwnElements(true);
}

KCGraphDataBase::~KCGraphDataBase() = default;

void KCGraphDataBase::ReadTypeFromXML(const XML::CXMLElement& element) {
    if (element.AttribExists("Type")) element.GetAttrib("Type", m_Name);
}

void KCGraphDataBase::ReadSizeFromXML(const XML::CXMLElement& element) {
    for (const XML::CXMLElement* child : element.m_SubElements) {
        if (child->m_Name != "DataSize") continue;
        unsigned int count = 0;
        XML::ReadFromXML_Int(child, count);
        if (count <= kMaxGraphSize) ResizeGraph(count);
    }
}

double KCGraphDataBase::GetAmpOfFreq(const std::vector<ShortPoint>& points, double x) {
    const auto found =
        std::ranges::lower_bound(points, x, {}, [](const ShortPoint& p) -> double { return p.x; });
    return found == points.end() ? 500 : found->y;
}

void KCGraphDataBase::ReadFromXML(const XML::CXMLElement* element) {
    ReadTypeFromXML(*element);
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Font")
            m_TextObject.ReadFromXML(child);
        else if (child->m_Name == "GraphColor")
            XML::ReadFromXML_KCRGBAColor(child, m_Color);
        else if (child->m_Name == "PositionRect")
            XML::ReadFromXML_KURect(child, m_DrawableRect);
    }
}

XML::CXMLElement* KCGraphDataBase::WriteToXML(XML::CXMLElement* element) const {
    element->SetAttrib("Type", m_Name.c_str());
    m_TextObject.WriteToXML(element->Add("Font"));
    if (!m_DrawableRect.IsReset()) XML::WriteToXML_KURect(m_DrawableRect, element->Add("PositionRect"));
    XML::WriteToXML_KCRGBAColor(m_Color, element->Add("GraphColor"));
    return element;
}

void KCGraphDataBase::ResizeGraph(unsigned int) {}
void* KCGraphDataBase::GetGraphData() { return nullptr; }
size_t KCGraphDataBase::GetGraphSize() const { return 0; }
size_t KCGraphDataBase::GetGraphSizeInBytes() const { return 0; }
KCRGBAColor KCGraphDataBase::GetColor() { return m_Color; }
double KCGraphDataBase::GetAmpOfFreq(double) { return 0; }
int KCGraphDataBase::DrawCopied(kvGS::KCGraphicStreamBinaryWriter& writer) {
    const uint64_t threshold = writer.SetDataPtrThreshold(0);
    const int result = GetDrawInstructions(writer);
    writer.SetDataPtrThreshold(threshold);
    return result;
}
int KCGraphDataBase::GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter&) { return 0; }
void KCGraphDataBase::FinishCreateSelf() {}

template <class T> void KCGraphData<T>::ReadFromXML(const XML::CXMLElement* element) {
    KCGraphDataBase::ReadFromXML(element);
    ReadSizeFromXML(*element);
}

template <class T> XML::CXMLElement* KCGraphData<T>::WriteToXML(XML::CXMLElement* element) const {
    KCGraphDataBase::WriteToXML(element);
    if (kDataTypeName<T> && m_Name == "GraphData") element->SetAttrib("DataType", kDataTypeName<T>);
    element->Add("DataSize", static_cast<long long>(m_Elements.size()), std::dec);
    return element;
}

template <class T> KCGraphDataBase* KCGraphData<T>::Clone() { return new KCGraphData(*this); }

template <class T> void KCGraphData<T>::ResizeGraph(unsigned int count) { m_Elements.assign(count, T()); }

template <class T> void* KCGraphData<T>::GetGraphData() {
    return m_Elements.empty() ? nullptr : m_Elements.data();
}

template <class T> size_t KCGraphData<T>::GetGraphSize() const { return m_Elements.size(); }
template <class T> size_t KCGraphData<T>::GetGraphSizeInBytes() const {
    return m_Elements.size() * sizeof(T);
}

template <class T> double KCGraphData<T>::GetAmpOfFreq(double x) {
    if constexpr (std::is_same_v<T, ShortPoint>)
        return KCGraphDataBase::GetAmpOfFreq(m_Elements, x);
    else
        return KCGraphDataBase::GetAmpOfFreq(x);
}

template <class T>
int KCGraphData<T>::GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter& writer) {
    constexpr bool shortPoints = std::is_same_v<T, ShortPoint>;
    if constexpr (shortPoints || std::is_same_v<T, FloatPoint>) {
        writer.DataHere(static_cast<const T*>(GetGraphData()), GetGraphSize(),
                        shortPoints ? kvGS::ePoint2D : kvGS::eFloatPoint2D);
        return 0;
    } else {
        return kOutOfRange;
    }
}

template class KCGraphData<KCPoint2D<short>>;
template class KCGraphData<KCPoint2D<float>>;
template class KCGraphData<KCPoint2D<double>>;
template class KCGraphData<int>;
template class KCGraphData<double>;
template class KCGraphData<float>;
template class KCGraphData<char>;
template class KCGraphData<sLineDescription>;
template class KCGraphData<sPointDescription>;
template class KCGraphData<sOvalDescription>;
template class KCGraphData<PluginViewManager::KCTextObject>;
