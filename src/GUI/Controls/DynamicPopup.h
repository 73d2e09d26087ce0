#pragma once

#include "GUI/Controls/ModSources.h"
#include "GUI/Controls/Popup.h"

#include <memory>

/// "DynamicPopup": its menu is made when it opens, by the menu extension of its parameter
/// (ParamExtensions.h). The chosen item's place in the menu is the new state.
class KELVO_API KCDynamicPopup : public KCMenuControl {
public:
    explicit KCDynamicPopup(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    /// The menu opens when the finger lifts.
    KTBuffers* TouchDown(PluginViewManager::KCEventData*, KURect<double>*, bool&) override { return nullptr; }
    KTBuffers* TouchUp(PluginViewManager::KCEventData* event) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;

private:
    KTBuffers* ShowMenu(PluginViewManager::KCEventData* event, size_t param);
    KTBuffers* SetState(const PluginViewManager::KCEventData& event, short state);

    KCBaseImageVector m_Images; ///< "Pushed" and "Released"
};

/// "DynamicPopupModSource": chooses what modulates a parameter, and shows it. Its two registrations are the
/// source, for "PopUpRightButton", and the target. As long as there is no source, a click opens the menu;
/// then a drag turns the target, and the menu is on the right button.
class KELVO_API KCDynamicPopupModSource : public KCDynamicPopup {
public:
    using KCDynamicPopup::KCDynamicPopup;
    KCBaseControl* Clone() const override;

    bool IsModSourceConnected() { return GetModSource() != nullptr; }
    void UpdatePointerSelf(size_t registration) override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    /// Only with a source.
    int GetDrawInstructionsParamValueWindow(kvGS::KCGraphicStreamBinaryWriter& writer,
                                            KCParamRegistrationData& registration) override;
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseDrag(PluginViewManager::KCEventData* event, double dx, double dy,
                         KURect<double>* limits) override;
    void FinishCreateSelf() override;

private:
    /// Null unless there is one more, the target.
    KCParamRegistrationData* GetSourceRegistration();
    /// Null: none is chosen.
    const KSModSource* GetModSource();

    const KSModSourceTable* m_Sources = nullptr; ///< the plug-in's
};

/// "DynamicPopupWithAlg": the plug-in makes the menu and does what the user has chosen.
class KELVO_API KCDynamicPopupWithAlg : public KCDynamicPopup {
public:
    using KCDynamicPopup::KCDynamicPopup;
    KCBaseControl* Clone() const override;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    // The two steps, always 0.
    int CreateMenu(PluginViewManager::KCEventData* event, KURect<double>* limits, bool& hideCursor);
    /// `setsParam` comes as true; the plug-in clears it when that is all.
    int HandleWithSelection(int choice, bool& setsParam);

private:
    std::shared_ptr<KSMenu> m_Menu; ///< `DisposeMenu` is its deleter
};
