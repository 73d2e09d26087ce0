#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// What controls that open a menu have in common: they look pressed as long as it is open.
class KELVO_API KCMenuControl : public KCGUIControl {
public:
    explicit KCMenuControl(CStandardGUI_X* gui);

    /// With the flag "DisplayCursor" a cursor of its own shows where a menu is.
    KTBuffers* MouseOverSelf(PluginViewManager::KCEventData* event, bool over, bool* modifiers) override;

protected:
    /// Lives as long as the menu is open.
    class Pressed {
    public:
        explicit Pressed(KCMenuControl& control);
        ~Pressed();
        Pressed(const Pressed&) = delete;
        Pressed& operator=(const Pressed&) = delete;

    private:
        void Set(bool pressed);

        KCMenuControl& m_Control;
    };

    /// Without a picture to draw, a plain rectangle if the control has the flag "DefaultDraw".
    void DrawPicture(kvGS::KCGraphicStreamBinaryWriter& writer, KCBaseImage* image);

    bool m_IsPressed = false;
};

/// "Popup": its menu (ControlPopupMenuHandler.h) has an item for each state of its parameter.
class KELVO_API CPopup_X : public KCMenuControl {
public:
    /// The number has no meaning any more.
    explicit CPopup_X(CStandardGUI_X* gui, short = 10);
    KCBaseControl* Clone() const override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;
};
