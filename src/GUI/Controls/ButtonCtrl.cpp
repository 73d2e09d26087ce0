/*
 * Hands each mouse drag straight to DragDirectly, in place of the drag handling inherited from
 * CButton_X.
 */
#include "GUI/Controls/ButtonCtrl.h"

#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"

KCBaseControl* CButton_CTRL_X::Clone() const { return new CButton_CTRL_X(*this); }

KTBuffers* CButton_CTRL_X::MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                                     KURect<double>* limits) {
    return DragDirectly(event, dx, dy, limits);
}
