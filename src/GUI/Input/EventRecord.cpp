/*
 * Finds an event's view and scale, and gives a handler a copy of the record whose results the
 * destructor writes back.
 */
#include "GUI/Input/EventRecord.h"

#include "GUI/Frame/StandardGUI.h"
#include "Platform/windows.h"
#include "PluginView/PluginView.h"

KSPluginView* GetEventView(const CStandardGUI_X& gui, const PluginViewManager::KCEventData& event) {
    return event.GetEventComingFromOtherWindowFlag() ? event.GetParentViewRef() : gui.GetPluginView();
}

double GetUnitsPerPixel(const PluginViewManager::KCEventData& event) {
    const double factor = event.GetEventScalingFactor();
    // 0, a negative factor and NaN all give 1, so callers can divide by it.
    return factor > 0 ? factor : 1.0;
}

KCOwnEvent::KCOwnEvent(const CStandardGUI_X& gui, PluginViewManager::KCEventData* record)
    : m_Event(*record), m_Record(record) {
    if (KSPluginView* view = GetEventView(gui, *record)) PluginViewManager::GetNativeView(view, m_Window);
}

KCOwnEvent::~KCOwnEvent() {
    // If the window has gone, m_Record may be dangling and must not be touched. Without a window
    // there is nothing to test, and the values go back.
    if (m_Window && !platform::is_window(m_Window)) return;
    m_Record->SetDragDrop(m_Event.GetDragDrop());
    m_Record->SetMouseDelta(m_Event.GetMouseDelta());
    m_Record->SetHotspotOffset(m_Event.GetHotspotOffset());
    m_Record->SetCursorReleaseLocation(m_Event.GetCursorReleaseLocation());
    m_Record->SetModalWindowOnMouseDownFlag(m_Event.GetModalWindowOnMouseDownFlag());
    if (m_Event.GetCustomDataType() == PluginViewManager::KCEventData::eNoCustomData)
        m_Record->ClearCustomData(); // the file has been dropped
}
