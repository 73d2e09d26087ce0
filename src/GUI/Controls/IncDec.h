#pragma once

#include "Core/Timer.h"
#include "GUI/Controls/Toggle.h"

/// "IncDec": a press steps its parameters, and goes on stepping them as long as the mouse is held on it, at
/// first slowly and then faster.
class KELVO_API CIncDec : public CToggle_X, public Utils::KCTimer {
public:
    explicit CIncDec(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// One step; null: nothing changed.
    virtual KTBuffers* UpdateValue();

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseDragSelf(PluginViewManager::KCEventData* event, double dx, double dy,
                             KURect<double>* limits) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;
    void Release() override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    static constexpr double kIncDecDefaultTimerInterval = 0.1;
    static constexpr double kIncDecDefaultConstant = 1.0;
    static constexpr double kIncDecDefaultWhenToChangeRate = 0.6;
    static constexpr double kIncDecDefaultRates[] = {0.6, 0.1};

    void YourCallbackFunc() override;

    double m_Constant = kIncDecDefaultConstant; ///< the step

private:
    void LetGo();
    double SecondsSince(int tick) const { return (m_Ticks - tick) * GetInterval(); }

    // In seconds. The press goes through phases, each but the last with an end.
    std::vector<double> m_Rates;             ///< between the steps of a phase
    std::vector<double> m_WhenToChangeRates; ///< the ends, from the press on
    size_t m_Phase = 0;
    int m_Ticks = 0; ///< since the press
    int m_LastStep = 0;
    KCPoint2D<short> m_MouseLocation;
};
