/*
 * Steps the parameters once when the button goes down and then repeatedly from a timer while it is
 * held. The mouse methods only start and stop the timer and record the pointer; the callback
 * decides whether a step is due. Time is counted in ticks since the press, and the phase selects
 * the pause between steps. FinishCreateSelf must have run before the timer starts, because it
 * makes sure that the lists of rates and times fit together.
 */
#include "GUI/Controls/IncDec.h"

#include "Core/Convert.h"
#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"
#include "XML/Values.h"

CIncDec::CIncDec(CStandardGUI_X* gui) : CToggle_X(gui), KCTimer(kIncDecDefaultTimerInterval) {
    SetName(KCFixedString<127>("IncDec"));
}

KCBaseControl* CIncDec::Clone() const { return new CIncDec(*this); }

KTBuffers* CIncDec::UpdateValue() {
    KTBuffers* chain = nullptr;
    for (KCParamRegistrationData& registration : GetParamRegDataVec())
        chain = GetGUI()->ChainBuffers(chain, registration.OffsetParamValueToNextDifferentValue(
                                                  m_Constant, eRegisterMouseDown, nullptr));
    return chain;
}

// ---- The press ----

KTBuffers* CIncDec::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>*, bool&) {
    // Capture is requested before the button is tested, so it applies to every button.
    GetGUI()->SetCaptureMouseUpEvent();
    if (!event->GetMouseButtonPressed()[PluginViewManager::eMouseButtonLeft]) return nullptr;
    m_MouseLocation = event->GetMouseLocation();
    SetPushed(true);
    m_Phase = 0;
    m_Ticks = m_LastStep = 0;
    // The callback indexes m_Rates without a check, so the timer waits until FinishCreateSelf has
    // put the lists in order. The first step below does not need them.
    if (IsFinishCreateDone()) Start();
    return UpdateValue();
}

KTBuffers* CIncDec::MouseDragSelf(PluginViewManager::KCEventData* event, double, double, KURect<double>*) {
    // Only the place is noted; the next tick finds out whether the pointer is still on the
    // control.
    m_MouseLocation = event->GetMouseLocation();
    return nullptr;
}

KTBuffers* CIncDec::MouseUpSelf(PluginViewManager::KCEventData*) {
    LetGo();
    return nullptr;
}

void CIncDec::Release() {
    LetGo();
    CToggle_X::Release();
}

void CIncDec::LetGo() {
    // The timer stops first, so that no later tick sets the pushed state again.
    Stop();
    SetPushed(false);
}

void CIncDec::YourCallbackFunc() {
    constexpr double kRounding = 1e-6; // ticks rarely add up to the exact time
    ++m_Ticks;
    // Off the control the steps pause but the ticks go on. When the pointer comes back, a step
    // follows at once if the pause has lasted long enough.
    SetPushed(!IsDisabled() && !IsHidden(true) && GetDrawableRect().PointInRect(m_MouseLocation));
    const double rate = m_Rates[m_Phase];
    if (!m_IsPushed || SecondsSince(m_LastStep) + kRounding < rate) return;
    m_LastStep = m_Ticks;
    // The last phase has no end in the list, so the rate is tested before the list is indexed.
    // With the defaults, tick 6 (0.6 s) makes the first repeated step and moves to phase 1, where
    // every tick of 0.1 s makes one.
    if (rate != m_Rates.back() && m_WhenToChangeRates[m_Phase] <= SecondsSince(0) + kRounding) ++m_Phase;
    CStandardGUI_X& gui = *GetGUI();
    const KCGUIEntryPoint entry(gui); // the step may end all of this
    KTBuffers* chain = UpdateValue();
    gui.ExecuteAndDisposeBuffer(chain);
}

// ---- Its description ----

void CIncDec::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) {
    // Clearing first lets the description replace an earlier list instead of adding to it.
    const auto readList = [](const XML::CXMLElement& list, std::vector<double>& numbers) {
        numbers.clear();
        XML::ReadFromXML_Float_Vector(&list, numbers);
    };
    for (const XML::CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "Constant") m_Constant = TextToNumber<double>(child->m_Text);
        if (child->m_Name == "Resolution") SetInterval(TextToNumber<double>(child->m_Text));
        if (child->m_Name == "Rates") readList(*child, m_Rates);
        if (child->m_Name == "WhenToChangeRates") readList(*child, m_WhenToChangeRates);
    }
    CToggle_X::ReadFromXMLWithAlgSelf(element, alg);
}

XML::CXMLElement* CIncDec::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const {
    element->Add("Constant", FormatShortest(m_Constant).c_str());
    element->Add("Resolution", FormatShortest(GetInterval()).c_str());
    const std::pair<const char*, const std::vector<double>&> lists[] = {
        {"Rates", m_Rates}, {"WhenToChangeRates", m_WhenToChangeRates}};
    for (const auto& [name, numbers] : lists)
        if (!numbers.empty()) XML::WriteToXML_Float_Vector(numbers, element->Add(name));
    return CToggle_X::WriteToXMLWithAlgSelf(element, alg);
}

void CIncDec::FinishCreateSelf() {
    CToggle_X::FinishCreateSelf();
    m_Phase = 0;
    // Written as a negation so that an interval that is not a number is replaced too, along with
    // zero and negative ones.
    if (!(GetInterval() > 0)) SetInterval(kIncDecDefaultTimerInterval);
    // Three rates need exactly two ends. If the counts do not fit, both lists are replaced
    // together, as half a pair would break the indexing in the callback.
    if (!m_Rates.empty() && m_Rates.size() == m_WhenToChangeRates.size() + 1) return;
    m_Rates.assign(std::begin(kIncDecDefaultRates), std::end(kIncDecDefaultRates));
    m_WhenToChangeRates = {kIncDecDefaultWhenToChangeRate};
}
