#pragma once

#include "Export.h"

#include "Drawing/Drawable.h"
#include "Drawing/TextObject.h"
#include "GraphicStream/VertexArrays.h"

#include <cstddef>
#include <vector>

/// The most elements and points that a description may ask for; a larger number counts as absent.
inline constexpr unsigned int kMaxGraphSize = 1'000'000;

struct sLineDescription {
    KCPoint2D<short> start, end;
    KCRGBAColor color{0, 0, 0, 255};
};

struct sPointDescription {
    KCPoint2D<short> point;
    KCRGBAColor color{0, 0, 0, 255};
};

struct sOvalDescription {
    KURect<short> bounds;
    KCRGBAColor color;
    float value = 0; ///< travels along in the oval's command
};

static_assert(sizeof(sLineDescription) == 12 && sizeof(sPointDescription) == 8 &&
              sizeof(sOvalDescription) == 16);

/// A vertex that the user moves on a graph, in the graph's 1000 by 1000 units.
struct KCDynamicVertexData {
    KCDynamicVertexData() = default;
    explicit KCDynamicVertexData(const KCPoint2D<double>& at) : point(at) {}

    KCPoint2D<double> point;
    bool lockedX = false;
    bool lockedY = false;
    bool deletable = true;
};

/// A drawable that a plug-in fills at run time: a curve, a scope trace, shapes or labels. Points lie in a
/// square of 1000 by 1000 units over the drawable rectangle, y growing upwards. Filled and drawn on the
/// user-interface thread.
class KELVO_API KCGraphDataBase : public CDrawable {
public:
    explicit KCGraphDataBase(KTResContainerType*& container);
    KCGraphDataBase(const KCGraphDataBase&) = default;
    KCGraphDataBase& operator=(const KCGraphDataBase&) = default;
    ~KCGraphDataBase() override;

    using CDrawable::ReadFromXML;
    using CDrawable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    virtual KCGraphDataBase* Clone() = 0;
    virtual void ResizeGraph(unsigned int count);
    /// The first element; null when there is none.
    virtual void* GetGraphData();
    virtual size_t GetGraphSize() const;
    virtual size_t GetGraphSizeInBytes() const;
    virtual KCRGBAColor GetColor();
    /// The y of the first point at or behind x; the middle, 500, behind the last one.
    virtual double GetAmpOfFreq(double x);
    /// Draws it so that the stream outlives it: a copied setup replaces it.
    int DrawCopied(kvGS::KCGraphicStreamBinaryWriter& writer);
    /// Writes copies of the bare points for readers outside; kOutOfRange when the elements are no points.
    virtual int GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter& writer);
    virtual void FinishCreateSelf();
    /// What a window or a skin says, on top of the parameter's own description. Each reads it anew.
    virtual void ReadFromXMLForGUI(const XML::CXMLElement* element) { ReadFromXML(element); }

    void FinishCreate() { FinishCreateSelf(); }
    kvGS::KCGSArrays& GetGSArrays() { return m_Arrays; }

protected:
    // Pieces of a description, for items that don't read all of it.
    void ReadTypeFromXML(const XML::CXMLElement& element);
    void ReadSizeFromXML(const XML::CXMLElement& element);
    static double GetAmpOfFreq(const std::vector<KCPoint2D<short>>& points, double x);

    PluginViewManager::KCTextObject m_TextObject;
    KCFixedString<127> m_Name; ///< the class name that the description gives
    KCRGBAColor m_Color{0, 0, 0, 255};
    kvGS::KCGSArrays m_Arrays; ///< filled anew for each drawing
};

/// Graph data with elements of one type.
template <class T> class KELVO_API KCGraphData : public KCGraphDataBase {
public:
    explicit KCGraphData(KTResContainerType*& container) : KCGraphDataBase(container) {}

    using KCGraphDataBase::ReadFromXML;
    using KCGraphDataBase::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    KCGraphDataBase* Clone() override;
    /// Replaces all elements by `count` new ones.
    void ResizeGraph(unsigned int count) override;
    void* GetGraphData() override;
    size_t GetGraphSize() const override;
    size_t GetGraphSizeInBytes() const override;
    double GetAmpOfFreq(double x) override;
    int GetGraphDataAsGraphicStream(kvGS::KCGraphicStreamBinaryWriter& writer) override;

protected:
    std::vector<T> m_Elements;
};

extern template class KELVO_API KCGraphData<KCPoint2D<short>>;
extern template class KELVO_API KCGraphData<KCPoint2D<float>>;
extern template class KELVO_API KCGraphData<KCPoint2D<double>>;
extern template class KELVO_API KCGraphData<int>;
extern template class KELVO_API KCGraphData<double>;
extern template class KELVO_API KCGraphData<float>;
extern template class KELVO_API KCGraphData<char>;
extern template class KELVO_API KCGraphData<sLineDescription>;
extern template class KELVO_API KCGraphData<sPointDescription>;
extern template class KELVO_API KCGraphData<sOvalDescription>;
extern template class KELVO_API KCGraphData<PluginViewManager::KCTextObject>;
