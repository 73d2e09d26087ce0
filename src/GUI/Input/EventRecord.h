#pragma once

#include "PluginView/EventData.h"

#include "GUI/Frame/Forward.h"

/// The view in which it happened: the GUI's, or that of whoever passes the event on. Null: none.
KELVO_API KSPluginView* GetEventView(const CStandardGUI_X& gui, const PluginViewManager::KCEventData& event);
/// GUI units for a pixel of that view: above 0, whatever the event says.
KELVO_API double GetUnitsPerPixel(const PluginViewManager::KCEventData& event);

/// A handler's own copy of a window's record: controls may open menus and boxes, whose messages change the
/// record, and whoever hears of a change may close the window, which frees it. What the rest of the gesture
/// needs goes back at the end, if the window is still there.
class KELVO_API KCOwnEvent {
public:
    KCOwnEvent(const CStandardGUI_X& gui, PluginViewManager::KCEventData* record);
    ~KCOwnEvent();
    KCOwnEvent(const KCOwnEvent&) = delete;
    KCOwnEvent& operator=(const KCOwnEvent&) = delete;

    PluginViewManager::KCEventData* Get() { return &m_Event; }

private:
    PluginViewManager::KCEventData m_Event;
    PluginViewManager::KCEventData* m_Record;
    void* m_Window = nullptr; ///< the record's; null: it belongs to no window
};
