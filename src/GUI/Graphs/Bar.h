#pragma once

#include "GUI/Graphs/ValueShape.h"

/// Bars lie in "GeneralRect1", along their direction. They draw what all controls do: colours and thickness
/// are for plug-ins that draw more.
class KELVO_API CBarBase_X : public KCValueShape {
public:
    explicit CBarBase_X(CStandardGUI_X* gui);

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void FinishCreateSelf() override;

protected:
    bool IsHorizontal() const { return m_Direction == eDirectionHorizontal; }
    /// Where a state is on the axis of the bar.
    short GetPlace(double state) const;

    float m_MarkThickness = 0;
    short m_BarMargin = 5;
};

/// "Bar": from the value to the end of the rectangle, or from one value to another.
class KELVO_API CBar_X : public CBarBase_X {
public:
    using CBarBase_X::CBarBase_X;
    KCBaseControl* Clone() const override;

    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;
    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void FinishCreateSelf() override;

protected:
    /// `isSwapped`: its second edge lies before the first one. Null: nobody asks.
    KURect<short> GetBarRect(bool* isSwapped = nullptr) const;
};

/// "BarMarker": a line across the bar, where its value is.
class KELVO_API CBarMarker_X : public CBarBase_X {
public:
    using CBarBase_X::CBarBase_X;
    KCBaseControl* Clone() const override;

    void UpdatePointerSelf(size_t registration) override;
    bool IsPointInsideSelf(const KCPoint2D<short>& point, PluginViewManager::KCEventData* event) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;

protected:
    /// On the axis of the bar.
    short GetMarkPlace() const;
    /// Which way its own side lies: 1 is right, or down.
    int GetSide() const;
};
