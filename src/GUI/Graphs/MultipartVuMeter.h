#pragma once

#include "GUI/ControlBase/GUIControl.h"

/// "MultipartVU": a bar of sections, each with a picture of its own, such as green, yellow and red. The first
/// parameter is the level; the next ones are the borders between the sections.
///
/// The background pictures are the unlit meter and then a lit one for each section. A parameter for "User1"
/// may choose among several such sets, and one for "User2" moves a mark along the meter. In the last section
/// the value's text changes its colour, until somebody clicks.
class KELVO_API CMultipartVuMeter : public KCGUIControl {
public:
    explicit CMultipartVuMeter(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    void UpdatePointerSelf(size_t registration) override;
    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    /// No selection rectangle catches it.
    bool DoYouIntersectSelf(const KURect<short>&, PluginViewManager::KCEventData*) override { return false; }
    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    /// As much of a section as is lit. The first one is 1, the last one the number of sections.
    virtual void GetDrawInstructionsColorSegment(kvGS::KCGraphicStreamBinaryWriter& writer,
                                                 unsigned short section, double level);

private:
    /// The value window of the first registration, which shows the level. Null: none.
    KCStaticText* GetLevelText() const;
    /// 0: the unlit meter. Null: there is none.
    KCBaseImage* GetPicture(size_t section) const;

    unsigned short m_NumSections = 1;
    std::vector<double> m_Boundaries; ///< of the sections, from 0 to 1
    double m_Level = 0;
    size_t m_ImageSet = 0;
    KCBaseImage m_Marker;
    short m_MarkerPosition = 0; ///< in pixels; 0: it isn't shown
    KCRGBAColor m_NormalColor{0, 0, 0, 255}, m_ClipColor{0, 0, 0, 255};
    bool m_IsResetByText = false; ///< not by a click elsewhere
};
