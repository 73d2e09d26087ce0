#pragma once

#include "GUI/ControlBase/GUIControl.h"
#include "GUI/ControlBase/RingBand.h"
#include "GUI/Controls/KnobScale.h"

/// "RotationKnob": it shows its value by one of many pictures, and may have a ring that fills up. A click can
/// turn it to where the mouse is. The pictures may come in several runs, of which the graph data of a
/// parameter chooses one.
class KELVO_API CRotationKnob : public KCGUIControl {
public:
    explicit CRotationKnob(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// The centre around which it turns goes with the control.
    void SetDrawableRect(const KURect<short>& rect) override;
    void UpdateCenterPoint();
    KURect<short> GetShapeRect() override;
    void UpdatePointerSelf(size_t registration) override;

    KTBuffers* MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                             bool& hideCursor) override;
    KTBuffers* MouseUpSelf(PluginViewManager::KCEventData* event) override;

    int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) override;
    virtual int GetDrawInstructionsBackground(kvGS::KCGraphicStreamBinaryWriter& writer);

    void ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    void UpdateFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM* alg) override;
    XML::CXMLElement* WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM* alg) const override;
    void FinishCreateSelf() override;

protected:
    /// All but the background.
    int DrawKnob(kvGS::KCGraphicStreamBinaryWriter& writer);
    /// It stands where the value is, not where the state would be.
    bool IsQuantized() const { return m_IsQuantized; }

private:
    /// The ring around the knob, filled from its first degree to that of the value. A hand may point there,
    /// and a gloss lie over it all.
    class FilledRingData {
    public:
        explicit FilledRingData(KTResContainerType*& container);
        /// Null: there is no value.
        void Draw(kvGS::KCGraphicStreamBinaryWriter& writer, const KURect<short>& control,
                  const KCParamRegistrationData* value);
        /// All that it covers.
        KURect<short> GetRect(const KURect<short>& control) const;
        void ReadFromXML(const XML::CXMLElement& element);
        void WriteToXML(XML::CXMLElement& parent) const;
        bool IsOn() const { return m_IsOn; }

    private:
        KURect<short> GetMiddle(KURect<short> control) const;
        void DrawHand(kvGS::KCGraphicStreamBinaryWriter& writer, const KCPoint2D<short>& center, int degree);

        bool m_IsOn = false;
        float m_Thickness = 0;
        short m_StartDegree = 0, m_EndDegree = 0; ///< as in RingBand.h
        KCRGBAColor m_Color{0, 0, 0, 255};
        KCBaseImage m_Gloss, m_Rotating;
        KCRingBand m_Band;
    };

    /// Pictures with ids that follow each other.
    struct KSSequence {
        short first = -1;
        size_t count = 0;

        /// -1: there is none.
        short GetResID(size_t index) const;
        void WriteToXML(XML::CXMLElement& image) const;
    };

    /// The picture to show; behind the last one: none.
    size_t GetFrame() const;
    size_t FindPosition(const KCParamRegistrationData& registration, bool isLead) const;
    /// The masks know it for each picture.
    bool IsOnKnob(const KCPoint2D<short>& pixel) const;
    void ReadImage(const XML::CXMLElement& image);

    KSSequence m_Frames, m_Masks;
    size_t m_RunLength = 0; ///< pictures in a run
    size_t m_Position = 0;  ///< within the run
    int m_Run = 0;
    KCKnobRange m_Range;
    KCScaleMarks m_Marks;
    std::optional<KCPoint2D<short>> m_KnobCenter;  ///< from the control's corner; none: its middle
    KCPoint2D<short> m_Center;                     ///< in the GUI
    std::vector<KCPoint2D<short>> m_ReleasePoints; ///< for each position; none: the cursor stays
    size_t m_PositionAtPress = 0;
    bool m_IsStepped = false, m_IsQuantized = false;
    bool m_IsClipable = false; ///< the pictures of its parameters fill their places
    std::optional<FilledRingData> m_Ring;
};
