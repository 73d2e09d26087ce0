/*
 * Draws a background picture and over it the part of a foreground picture that the level reaches.
 * Updates store either the level or the choice of pictures, and the static drawing method gets all
 * it needs as arguments, so it works without a meter object. FinishCreateSelf first settles the
 * foreground picture and the drawable area, and shows the parameters last.
 */
#include "GUI/Graphs/VuMeter.h"

#include "GUI/Frame/StandardGUI.h"
#include "GraphicStream/Writer.h"
#include "XML/Element.h"

#include <algorithm>

CVuMeter_X::CVuMeter_X(CStandardGUI_X* gui) : KCGUIControl(gui) { m_Direction = eDirectionVertical; }

KCBaseControl* CVuMeter_X::Clone() const { return new CVuMeter_X(*this); }

double CVuMeter_X::CalculateVUValueByParamValue(double state) {
    // States outside 0 to 1000 count as the nearer end; 250 gives 0.25.
    return std::clamp(state, 0.0, 1000.0) * 0.001;
}

void CVuMeter_X::UpdatePointerSelf(size_t index) {
    const auto& registrations = GetParamRegDataVec();
    if (index >= registrations.size()) return;
    // A change of any registration that isn't for display only reads the level from the first one,
    // not from the one that changed.
    if (!registrations[index].GetRegisterFlag(eRegisterDisplayOnly)) {
        m_Level = CalculateVUValueByParamValue(registrations.front().GetValue());
        return;
    }
    const size_t picture = size_t(registrations[index].GetValue());
    // Both lists get the same index, so that the two pictures belong together.
    m_BackgroundImages.SetCurrentImage(picture); // one behind the end changes nothing
    m_ForegroundImages.SetCurrentImage(picture);
}

// ---- Drawing ----

int CVuMeter_X::GetDrawVUMeterInstructions(kvGS::KCGraphicStreamBinaryWriter& writer,
                                           const KURect<short>& rect, KCBaseImageVector& background,
                                           KCBaseImageVector& foreground, const KCBaseImageVector& selection,
                                           EControlDirection direction, double level, bool isDisabled) {
    writer.Remark("bmpBKGVec.DrawCurrentImage");
    writer.DrawPNG(background.GetCurrentImageResID(), {});
    KURect<short> covered(0, 0, rect.Height(), rect.Width());
    // Only the edge where the level ends moves. Level 0.25 in a height of 100 puts the top at row
    // 75, and fractions of a pixel are dropped.
    if (direction == eDirectionVertical)
        covered.top = short((1 - level) * rect.Height());
    else
        covered.right = short(rect.Width() * level);
    // The text is put together only if remarks are wanted, which spares the work in ordinary
    // drawing.
    if (writer.AreRemarksActive())
        writer.Remark((KCFixedString<63>("Draw VU at ") << covered.left << " - " << covered.top).c_str());
    // A disabled meter shows no level; without a picture for that state, the bare background
    // remains.
    if (!isDisabled)
        writer.DrawPNGAtPositionClipped(foreground.GetCurrentImageResID(), {0, 0}, covered, {});
    else if (KCBaseImage* image = selection.GetImagePtr(eSelectLevelDisabled, 0))
        writer.DrawPNG(image->GetResID(), {});
    return 0;
}

int CVuMeter_X::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer) {
    GetDrawVUMeterInstructions(writer, GetDrawableRect(), m_BackgroundImages, m_ForegroundImages,
                               m_SelectionImages, m_Direction, m_Level, IsDisabled());
    return GetDrawInstructionsParamsData(writer);
}

// ---- The mouse ----

KTBuffers* CVuMeter_X::MouseDownSelf(PluginViewManager::KCEventData* event, KURect<double>* limits,
                                     bool& hideCursor) {
    KTBuffers* chain = KCGUIControl::MouseDownSelf(event, limits, hideCursor);
    // The step comes after the base class has handled the click, and both sets of buffers go back
    // as one chain.
    return GetGUI()->ChainBuffers(chain, StepOnMouseDown(event));
}

// ---- Its description ----

void CVuMeter_X::ReadFromXMLWithAlgSelf(const XML::CXMLElement* element, cALGORITHM*) {
    // The presence of the element is what counts, not its content.
    if (element->SubElement("UsedAsFillControl")) m_IsFillControl = true;
}

XML::CXMLElement* CVuMeter_X::WriteToXMLWithAlgSelf(XML::CXMLElement* element, cALGORITHM*) const {
    if (m_IsFillControl) element->Add("UsedAsFillControl");
    return element;
}

void CVuMeter_X::FinishCreateSelf() {
    BorrowForeground();
    // A description without this rectangle leaves the drawable area as it was.
    if (!m_GeneralRect1.IsEmpty()) SetDrawableRect(m_GeneralRect1);
    // The reset comes before ShowParams, so it can't wipe out a level that arrives from there.
    m_Level = 0;
    ShowParams();
}

// May run again after the selection picture has changed: the remembered ID tells a borrowed
// picture from one of the bar's own.
void CVuMeter_X::BorrowForeground() {
    KCBaseImage* selection = m_SelectionImages.GetImagePtr(eSelectLevelIdle, 0);
    if (!selection) return;
    if (!m_ForegroundImages.GetCurrentImage()) {
        m_ForegroundImages.AddImage(new KCBaseImage(ResourceContainer()));
        // The new picture is at the end of the list and has to be made current, because the lines
        // below work on the current one.
        m_ForegroundImages.SetCurrentImage(m_ForegroundImages.GetImagesVectorSize() - 1);
    }
    KCBaseImage& foreground = *m_ForegroundImages.GetCurrentImage();
    // An ID other than the one borrowed last, or -1 before the first time, means the bar has its
    // own picture, which stays.
    if (foreground.GetResID() != m_BorrowedImage) return;
    m_BorrowedImage = selection->GetResID();
    foreground.SetResID(m_BorrowedImage);
}
