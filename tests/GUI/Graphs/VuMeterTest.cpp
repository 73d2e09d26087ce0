/*
 * Checks two meters made of pictures: one that reveals a foreground picture up to the level, and
 * one that divides the level among several sections. The fixture numbers the background pictures
 * from 10, and Draw turns the image commands into text, so that a test sees which picture is drawn
 * and how it is clipped. Tests set parameter states from 0 to 1000 and call Draw, which first lets
 * the meter catch up with them. The multipart meter also marks its value text, places a mark and
 * chooses among sets of pictures.
 */
#include "GUI/Graphs/VuMeter.h"

#include "GUI/ControlBase/StaticText.h"
#include "GUI/Graphs/MultipartVuMeter.h"
#include "support/ControlsCase.h"

#include <gtest/gtest.h>

namespace {

struct VuMeter : testing::Test, ControlsCase {
    template <class T> T& AddMeter(size_t param, int numPictures, const std::string& description = "") {
        T& meter = Add<T>(param, {eRegisterMouseDown}, description);
        for (int i = 0; i < numPictures; ++i) AddPicture(meter.GetBackgroundBitmapVector(), short(10 + i));
        return meter;
    }
    void AddPicture(KCBaseImageVector& pictures, short resID) {
        auto* picture = new KCBaseImage(instance.container);
        picture->SetResID(resID);
        pictures.AddImage(picture);
    }
    /// Each picture with its clip, such as "10 11:0,25-100,50 ".
    std::string Draw(KCGUIControl& meter) {
        // Passes pending parameter changes on to the meter; without it the drawing could still
        // show the old state.
        Idle();
        kvGS::KCGraphicStreamBinaryWriter writer;
        meter.GetDrawInstructions(writer);
        const StreamRecords records(writer);
        std::string drawn;
        for (size_t i = 0; i < records.size(); ++i) {
            if (records.As<kvGS::SGSCommandHeader>(i).code != kvGS::eDrawImage) continue;
            const auto& image = records.As<kvGS::SGSDrawImage>(i);
            const KURect<short> clip = kvGS::SGSRectToKTRects(image.clip_rect);
            drawn += std::to_string(image.ResID);
            // A picture with a clip shows its edges as left,top-right,bottom. One without shows
            // its x, unless that is 0, and then the number stands alone.
            if (!clip.IsReset())
                drawn += ':' + std::to_string(clip.left) + ',' + std::to_string(clip.top) + '-' +
                         std::to_string(clip.right) + ',' + std::to_string(clip.bottom);
            else if (image.draw_rect.x != 0)
                drawn += '@' + std::to_string(image.draw_rect.x);
            drawn += ' ';
        }
        return drawn;
    }
};

TEST_F(VuMeter, TheBarIsAsHighAsTheLevel) {
    auto& meter = AddMeter<CVuMeter_X>(kLevel, 2);
    for (const short resID : {20, 21}) AddPicture(meter.GetForegroundBitmapVector(), resID);
    SetState(kLevel, 250);
    // A quarter of 50 pixels is 12.5, which puts the top of the clip at 37.
    EXPECT_EQ(Draw(meter), "10 20:0,37-100,50 ");
    // The second parameter chooses the picture for background and bar alike. State 5 is beyond the
    // two pictures there are, and the last one is used.
    gui->Register(meter, kMode, {eRegisterDisplayOnly});
    for (const auto& [picture, drawn] :
         {std::pair(1, "11 21:0,37-100,50 "), std::pair(5, "11 21:0,37-100,50 ")}) {
        SetState(kMode, picture);
        EXPECT_EQ(Draw(meter), drawn) << picture;
    }
    // A disabled meter keeps its background but draws no bar.
    meter.SetDisabled();
    EXPECT_EQ(Draw(meter), "11 ");
}

TEST_F(VuMeter, TheBarMayBeThePictureOfTheSelection) {
    auto& meter = AddMeter<CVuMeter_X>(kLevel, 1);
    KCBaseImageVector& selection = meter.GetSelectionBitmapVector();
    selection.InsertImage(new KCBaseImage(instance.container), 0);
    SetState(kLevel, 1000);
    // FinishCreateSelf takes the bar from the selection picture, and it has to do so again when it
    // is called once more, or the bar would keep picture 30.
    for (const short resID : {30, 31}) { // the second time for a skin
        selection.GetImagePtr(0, 0)->SetResID(resID);
        meter.FinishCreateSelf();
        EXPECT_EQ(Draw(meter), "10 " + std::to_string(resID) + ":0,0-100,50 ");
    }
    // A rectangle set here becomes the drawable one when the meter is finished again.
    meter.GetGeneralRect1() = {0, 0, 10, 20};
    meter.FinishCreateSelf();
    EXPECT_EQ(meter.GetDrawableRect(), KURect<short>(0, 0, 10, 20));
}

const char* const kTextColors = "<TextNormalColor red='1' green='2' blue='3'/>"
                                "<TextClipColor red='9' green='0' blue='0'/>";

TEST_F(VuMeter, SectionsLightUpOneAfterTheOther) {
    auto& meter = AddMeter<CMultipartVuMeter>(kLevel, 3, "<MeterSections>2</MeterSections>");
    // 100 high and 10 wide, so that ten states make one pixel of height.
    meter.SetDrawableRect({0, 0, 100, 10});
    // The border, and two more than there are.
    for (const size_t param : {kDepth, kLevel, kLevel}) gui->Register(meter, param, {eRegisterUser9});
    SetState(kLevel, 875);
    SetState(kDepth, 750);
    // The border at 750 leaves the first section 25 to 100. Level 875 reaches 87.5 pixels, so the
    // second section lights up from 12 to 25. At 500 the level stays below the border, and the
    // second section is not drawn.
    EXPECT_EQ(Draw(meter), "10 11:0,25-10,100 12:0,12-10,25 ");
    SetState(kLevel, 500);
    EXPECT_EQ(Draw(meter), "10 11:0,50-10,100 ");
}

TEST_F(VuMeter, TheTextIsMarkedUntilSomebodyClicks) {
    constexpr KCRGBAColor kNormal(1, 2, 3, 255), kClip(9, 0, 0, 255);
    for (const bool onlyOnText : {false, true}) {
        auto& meter = AddMeter<CMultipartVuMeter>(
            kLevel, 0, std::string(kTextColors) + (onlyOnText ? "<ResetOnlyOnValueWin/>" : ""));
        auto* text = new KCStaticText(instance.container);
        // Top 200, left 100, bottom 210, right 120: the click at (190, 240) hits the meter beside
        // the text, the one at (110, 205) hits the text itself.
        text->SetDrawableRect({200, 100, 210, 120});
        meter.GetParamRegDataVec()[0].SetValueWin(text);
        SetState(kLevel, 700);
        // Called for its effect on the text colour; what it draws does not matter here.
        Draw(meter);
        EXPECT_EQ(text->GetTextColor(), kClip);
        SetState(kLevel, 0);
        Draw(meter);
        EXPECT_EQ(text->GetTextColor(), kClip) << "it stays";
        gui->Click(190, 240);
        // With ResetOnlyOnValueWin a click beside the text leaves the mark alone, otherwise it
        // already clears it.
        EXPECT_EQ(text->GetTextColor(), onlyOnText ? kClip : kNormal);
        gui->Click(110, 205);
        EXPECT_EQ(text->GetTextColor(), kNormal);
    }
}

TEST_F(VuMeter, AMarkAndASetOfPicturesHaveParameters) {
    // Six pictures make three sets of a background and one section: 10 and 11, 12 and 13, 14 and
    // 15. Set 2 is therefore the last.
    auto& meter = AddMeter<CMultipartVuMeter>(kLevel, 6, "<Image ResID='5' Type='Marker'/>");
    gui->Register(meter, kMode, {eRegisterUser1});
    gui->Register(meter, kDepth, {eRegisterUser2});
    meter.SetDrawableRect({0, 0, 10, 200});
    SetState(kLevel, 1000);
    SetState(kMode, 2);
    SetState(kDepth, 10);
    EXPECT_EQ(Draw(meter), "14 15:0,0-200,10 5@5 ");
    SetState(kMode, 3); // there is no such set
    SetState(kDepth, 0);
    // Draw would still print the number of a picture at x = 0, so the empty text proves that the
    // mark is not drawn at all.
    EXPECT_EQ(Draw(meter), "");
    // The extremes of a 16-bit count, with a single picture. Nothing is compared; drawing just has
    // to get through.
    for (const char* sections : {"0", "65535"})
        Draw(AddMeter<CMultipartVuMeter>(kLevel, 1,
                                         "<MeterSections>" + std::string(sections) + "</MeterSections>"));
}

} // namespace
