#include "GUI/Controls/ButtonCtrl.h"

#include "GUI/Frame/StandardGUI.h"
#include "PluginView/EventData.h"

KTBuffers* DragDirectly(KCGUIControl& control, PluginViewManager::KCEventData* event, double dx, double dy,
                        KURect<double>* limits) {
    KTBuffers* chain = nullptr;
    const auto join = [&](KTBuffers* next) { chain = control.GetGUI()->ChainBuffers(chain, next); };
    const bool* modifiers = event->GetKeyModifiers();
    for (KCParamRegistrationData& registration : control.GetParamRegDataVec()) {
        join(registration.OffsetParamValue(dy, eRegisterMouseVertical, modifiers));
        join(registration.OffsetParamValue(dx, eRegisterMouseHorizontal, modifiers));
    }
    join(control.MouseDragSelf(event, dx, dy, limits));
    return chain;
}

KCBaseControl* CButton_CTRL_X::Clone() const { return new CButton_CTRL_X(*this); }

KTBuffers* CButton_CTRL_X::MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                                     KURect<double>* limits) {
    return DragDirectly(*this, event, dx, dy, limits);
}
