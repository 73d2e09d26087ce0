#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// "LRB": chooses which channel of a two-channel plug-in its dependents turn, or links both. Of their
/// registrations, the left channel's are the first half and the right channel's the second. Linked, they turn
/// both, and show the chosen one.
///
/// Dependents whose names begin with "Gain" always show the left channel, and only the link changes them. A
/// first dependent named "Graph" is only shown anew.
class KELVO_API CLRB_X : public KCGUIControl {
public:
    explicit CLRB_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    /// The area between the boxes is the link's. The parameter for "User1" hears of each click: 1 is linked,
    /// and 2 the right channel.
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    /// The first time, the channel is the one that the host's automation turns.
    void FinishCreateSelf() override;

    // The dependents follow what was clicked.
    virtual void ChangeLinkLR();
    virtual void SetCurrentChan();

private:
    enum KEChannel : size_t { eLeft, eRight };

    /// A dependent. Each skin may have another control of its name.
    struct LRB_List {
        bool IsGain() const { return name.view().starts_with("Gain"); }
        size_t GetHalf() const { return records.size() / 2; }
        const KCParamRegistrationData& GetRecord(KEChannel channel, size_t number) const {
            return records[GetHalf() * channel + number];
        }

        KCFixedString<127> name;
        std::vector<KCParamRegistrationData> records; ///< what it turned at first, but for "IgnoreLRB"
    };

    KURect<short> GetLinkBox() const;
    KCGUIControl* GetControl(const LRB_List& list) const;
    KEChannel GetAutomatedChannel() const;
    KEChannel GetPassiveChannel(const LRB_List& list) const;

    void AddNewLRBDependent(const KCGUIControl& dependent);
    void UpdateControlDependents();
    void UpdateLRBDependent(LRB_List& list);
    void RemoveDrawAttributesFromPassiveParams(const LRB_List& list);
    void ChangeLinkLR(const LRB_List& list);
    void SetCurrentChan(const LRB_List& list);
    void Bind(KCBaseControl& control, const LRB_List& list) const;

    KEChannel m_Channel = eLeft;
    bool m_IsLinked = true;
    bool m_HasGraph = false;
    KURect<short> m_Boxes[2]; ///< by channel, from the control's corner
    KCBaseImageVector m_Images;
    std::vector<LRB_List> m_Lists;
};
