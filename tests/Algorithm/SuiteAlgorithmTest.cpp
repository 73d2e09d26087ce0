/*
 * Checks how a plug-in built on SuiteChildrenBaseAlg keeps its skin, link, bypass and track name
 * in step with its window and its host. The fixture writes the GUI and skin descriptions, creates
 * the plug-in on a fake host that records calls, and opens the window "Primary". A test then sets
 * parameters through Suite, usually calls DoIdle so that a changed skin reaches the window and the
 * link, and reads the parameters, the window and the recorded calls. Hooks on touches and host
 * calls let a test act in the middle of an operation.
 */
#include "Algorithm/SuiteAlgorithm.h"

#include "GUI/Frame/SkinsData.h"
#include "Presets/PresetInfo.h"
#include "Presets/UndoAPI.h"
#include "Presets/UndoCommands.h"
#include "support/TestGUI.h"

#include <gmock/gmock.h>

namespace {

// Supplies the overrides that give the base its parameter IDs, and makes the members the tests
// call public through using declarations.
class Suite : public SuiteChildrenBaseAlg {
public:
    using SuiteChildrenBaseAlg::eUserUnlinked;
    using SuiteChildrenBaseAlg::GetParamBool;
    using SuiteChildrenBaseAlg::SetParamRealWorldInt;
    using SuiteChildrenBaseAlg::SetUserLink;
    using SuiteChildrenBaseAlg::TranslateTextToState_Self;
    using SuiteChildrenBaseAlg::UpdateTheLinkControl;

    Suite(const KelvoComponentInfo& info, KTResContainerType*& container)
        : SuiteChildrenBaseAlg(info, container) {
        // The position is the value of the skin parameter: 0 is Default, 1 is Expand.
        // Skin/1000.xml uses the same two names.
        m_SkinNames = {"Default", "Expand"};
    }

    // The order is that of the names in Params(), since a parameter's ID is its position there. A
    // new parameter has to go into both lists at the same place.
    enum { eSkin, eBucketSkin, eLink, eUser, eMode, eTrack, eBypass };

    // A null answer makes no control here. Typing, of type TextEntry, gets null and still exists
    // in the window, so the base must make it.
    KCGUIControl* CreateSpecificControls(CStandardGUI_X* gui, const KCFixedStringBase& type) override {
        return type == "Box" ? new TestControl(gui) : nullptr;
    }
    // The hook runs before the base does, so it sees the plug-in as it was when the touch began,
    // and may even close the windows at that point.
    void Touch(size_t param) override {
        if (onTouch) onTouch();
        SuiteChildrenBaseAlg::Touch(param);
    }
    std::function<void()> onTouch; ///< what the host does then

protected:
    size_t GetSkinParamID() override { return eSkin; }
    size_t GetBucketSkinParamID() override { return eBucketSkin; }
    size_t GetLinkParamID() override { return eLink; }
    size_t GetLinkUserModifiedParamID() override { return eUser; }
    size_t GetChannelModeParamID() override { return eMode; }
    size_t GetTrackNameParamID() override { return eTrack; }
    size_t GetBucketBypassParamID() const override { return eBypass; }
    int GetAbbreviationLengthForTrackName() override { return 8; }

    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    bool GetInitialStatesSelf(char*) override { return true; }
};

// Seven linear parameters from -1 to 9 in steps of 1. The range has to begin below zero because
// the user's parameter takes -1 for "not decided".
std::string Params() {
    std::string params = "<Params>";
    for (const char* name : {"Skin", "Bucket", "Link", "User", "Mode", "Track", "Bypass"})
        params += std::string("<Parameter Name='") + name +
                  "'><Scale><ScaleType>linear</ScaleType><Minimum>-1</Minimum><Maximum>9</Maximum>"
                  "<Resolution>1</Resolution></Scale></Parameter>";
    return params + "</Params>";
}

const char* const kPictures = R"(
    <Pict_List><Image Type="Base" ResID="1"/>
    <AdditionalImageList><Image Type="Base" ResID="2"/></AdditionalImageList></Pict_List>)";
const char* const kControls = R"(
    <cCONTROLLER Name="Typing"><Class Type="TextEntry"/><ParameterList><Param Name="Track"/></ParameterList>
    </cCONTROLLER>
    <cCONTROLLER Name="Skin"><Class Type="Box"/><Flags><Automatable/></Flags><ParameterList>
    <Param Name="Skin" LeadParam="true"/></ParameterList></cCONTROLLER>)";

struct SuiteAlgorithm : testing::Test {
    SuiteAlgorithm() {
        files.bundle.Write("GUIXML/1000.xml", "<GUITree version='4'>" + std::string(kPictures) +
                                                  "<Control_List>" + Boxes({"Track Name"}) + kControls +
                                                  "</Control_List></GUITree>");
        files.bundle.Write(
            "Skin/1000.xml",
            "<Skins><Skin Name='Default' FatherName=''/><Skin Name='Expand' FatherName=''/></Skins>");
        // The host's callback is in place before FinishCreate, and the parameters get their values
        // before the window is created from them. The user's parameter therefore starts at 0, not
        // at the undecided -1.
        suite.SetExecCallBack(FakeHost::Call, files.host.Refcon());
        suite.FinishCreate();
        suite.SetProcessActive(true);
        for (int id = 0; id <= Suite::eBypass; ++id) suite.SetParamRealWorldInt(size_t(id), 0);
        KCResKey description("GUIXML", 1000);
        suite.CreateGuiAndAddToMap(files.container, description, "Primary");
    }
    // The windows go first, while the plug-in they belong to is still whole.
    ~SuiteAlgorithm() override {
        suite.DisposeAdditionalGUIs();
        suite.Dispose();
    }

    // The files stand before the suite because the suite is constructed from their info and
    // container, and is destroyed before them.
    TestInstance files{Params()};
    Suite suite{files.info, files.container};
};

TEST_F(SuiteAlgorithm, TheLinkFollowsTheModeUntilTheUserDecides) {
    // With -1 the mode decides: 0 links, 1 and 2 do not. With 0 it is linked even in mode 2, and
    // with 1 it is unlinked even in mode 0, so the user's choice outweighs the mode.
    for (const auto& [user, mode, isLinked] :
         {std::tuple(-1, 0, true), {-1, 1, false}, {-1, 2, false}, {0, 2, true}, {1, 0, false}}) {
        suite.SetParamRealWorldInt(Suite::eUser, user);
        suite.SetParamRealWorldInt(Suite::eMode, mode);
        suite.UpdateTheLinkControl();
        EXPECT_EQ(suite.GetParamBool(Suite::eLink), isLinked) << user << ", " << mode;
    }
}

TEST_F(SuiteAlgorithm, ASharedBypassIsShownInBothSetups) {
    // The parameter holds the opposite of bypass: SetBypass(true) must leave 0 in both setups. The
    // flag marks it as common to them; without it nothing here asks for the second setup to
    // follow.
    sCONTROL_PARAM& shown = *suite.GetParam(Suite::eBypass);
    shown.SetFlags(shown.GetFlags().Set(eParamFlagSetupsCommon));
    for (const bool bypass : {true, false}) {
        suite.SetBypass(bypass);
        for (const int setup : {eSetupA, eSetupB}) EXPECT_EQ(shown.dRealWorld[setup], !bypass);
    }
}

TEST_F(SuiteAlgorithm, TheHostMayCloseTheWindowWhenASkinChangesTheLink) {
    // A copy, taken while the window exists. The hook closes the window in the middle of
    // UpdateSkin, and the host must still get exactly one size, equal to this one.
    const KURect<short> rect = suite.GetGUIPtr("Primary")->GetDrawableRect();
    suite.onTouch = [&] { suite.DisposeAdditionalGUIs(); };
    int numSizes = 0;
    files.host.onOther = [&](const FakeHost::Entry& entry) {
        if (entry.operation != KPAPI_PROCESS_MEMORY::eHostGUISize) return;
        EXPECT_EQ(std::memcmp(entry.a, &rect, sizeof rect), 0);
        ++numSizes;
    };
    suite.SetParamRealWorldInt(Suite::eSkin, 1);
    suite.UpdateSkin();
    EXPECT_EQ(suite.GetGUIPtr("Primary"), nullptr);
    EXPECT_EQ(numSizes, 1);
}

TEST_F(SuiteAlgorithm, ANewWindowLeavesTheLinkAsItIs) {
    suite.SetParamRealWorldInt(Suite::eLink, 1);
    suite.SetParamRealWorldInt(Suite::eUser, -1);
    suite.SetParamRealWorldInt(Suite::eMode, 1);
    suite.SetParamRealWorldInt(Suite::eSkin, 1);
    int numTouches = 0;
    // Counts a touch that comes without the lock; one made under the lock adds nothing, and the
    // expected 1 would not be reached.
    suite.onTouch = [&] { numTouches += !suite.IsLockedByMe(); };
    suite.DoIdle(3);
    EXPECT_EQ(numTouches, 1) << "the host may wait for a thread that needs the lock";
    EXPECT_FALSE(suite.GetParamBool(Suite::eLink)) << "two channels, and room for both";
    suite.DisposeAdditionalGUIs();
    // The user is undecided and the mode is 1, so working the link out again would clear it. A
    // reopened window must show Expand and report its size once, yet leave this value alone.
    suite.SetParamRealWorldInt(Suite::eLink, 1); // by the host
    suite.onTouch = [] { ADD_FAILURE() << "automation is written"; };
    files.host.Forget();
    KCResKey description("GUIXML", 1000);
    suite.CreateGuiAndAddToMap(files.container, description, "Primary");
    suite.DoIdle(3);
    EXPECT_TRUE(suite.GetParamBool(Suite::eLink));
    EXPECT_EQ(suite.GetGUIPtr("Primary")->GetSkinsData().GetCurrentSkinName(), "Expand");
    EXPECT_EQ(files.host.Count(KPAPI_PROCESS_MEMORY::eHostGUISize), 1u);
}

TEST_F(SuiteAlgorithm, TheOtherSetupKeepsItsLink) {
    // Setup B gets the wide skin while A keeps Default and a link of 0. Going back to A changes
    // the skin shown, but it is no choice of a skin, so no link may be written.
    suite.ToggleActiveSetup(eSetupB);
    suite.SetParamRealWorldInt(Suite::eSkin, 1);
    suite.DoIdle(3);
    suite.onTouch = [] { ADD_FAILURE() << "automation is written"; };
    suite.ToggleActiveSetup(eSetupA);
    suite.DoIdle(3);
    EXPECT_EQ(suite.GetGUIPtr("Primary")->GetSkinsData().GetCurrentSkinName(), "Default");
    EXPECT_FALSE(suite.GetParamBool(Suite::eLink)) << "the small skin links only when it is chosen";

    suite.onTouch = nullptr;
    suite.ToggleActiveSetup(eSetupB);
    suite.DoIdle(3);
    suite.Broadcaster()->PresetLoaded(Preset::CPresetInfo());
    // The skin changes after the preset is announced and before idle has dealt with it. It must
    // still count as a choice, so the small skin links setup B.
    suite.SetParamRealWorldInt(Suite::eSkin, 0); // before the window shows the preset
    suite.DoIdle(3);
    EXPECT_TRUE(suite.GetParamBool(Suite::eLink));
}

TEST_F(SuiteAlgorithm, UndoOfASkinGivesTheLinkBack) {
    // The command is made right after the parameter changes and before idle, so it captures the
    // skin but not yet the link that follows from it.
    const auto choose = [this](int skin) {
        suite.SetParamRealWorldInt(Suite::eSkin, skin);
        return std::make_unique<Undo::KCUndoCommandPreset>(CPublicAlg(&suite), Undo::eUndoEdit, nullptr);
    };
    suite.SetUserLink(Suite::eUserUnlinked);
    const auto wide = choose(1);
    suite.DoIdle(3);
    const auto small = choose(0);
    small->Follow(*wide, false);
    suite.DoIdle(3);
    EXPECT_TRUE(suite.GetParamBool(Suite::eLink));
    // Steps from small back to wide. Choosing the small skin had linked the channels although the
    // user had unlinked them; going back must restore the unlinked state as well as the skin.
    wide->ExecuteStep(*small);
    suite.DoIdle(3);
    EXPECT_FALSE(suite.GetParamBool(Suite::eLink));
}

TEST_F(SuiteAlgorithm, ACommandNamesTheSkin) {
    // The command gives the skin by name; the window takes it on the next idle.
    suite.TextCommand("{command: set-skin, control_name: Skin, skin: Expand}", nullptr);
    suite.DoIdle(3);
    EXPECT_EQ(suite.GetGUIPtr("Primary")->GetSkinsData().GetCurrentSkinName(), "Expand");
}

TEST_F(SuiteAlgorithm, ShowsTheTracksName) {
    KCGUIControl* control = suite.GetGUIPtr("Primary")->GetControlPtrByName("Track Name");
    ASSERT_NE(control, nullptr);
    // Text entry is switched on first so that the later check shows SetTrackName taking it away.
    control->SetControlFlag("ReciveTextEntery", true);
    suite.SetTrackName("track_name", "Stereo Microphone Channel");
    const auto shown = [&] { return std::string(suite.GetParam(Suite::eTrack)->GetStringValue().c_str()); };
    // The 25 characters are cut to the 8 that GetAbbreviationLengthForTrackName allows.
    EXPECT_EQ(shown(), "StrMcChn");
    EXPECT_FALSE(control->CanReciveTextEntry());

    double state = -1;
    files.host.Forget();
    // Text equal to the name shown returns 0 and sends nothing; a new one returns 1 and is sent.
    // Over both calls the host therefore hears a single operation.
    EXPECT_EQ(suite.TranslateTextToState_Self(Suite::eTrack, KCFixedString<31>("StrMcChn"), state), 0);
    EXPECT_EQ(suite.TranslateTextToState_Self(Suite::eTrack, KCFixedString<31>("Vox"), state), 1);
    EXPECT_EQ(state, 1);
    EXPECT_EQ(shown(), "Vox");
    EXPECT_EQ(files.host.Operations(), std::vector<int>{87});

    std::string heard;
    files.host.onOther = [&](const FakeHost::Entry& call) {
        EXPECT_FALSE(suite.IsLockedByMe()) << "the host may wait for a thread that shows the name";
        heard = static_cast<const char*>(call.b);
    };
    {
        // The name is entered under the lock, and the host may hear of it only after the locker's
        // scope ends. That is why heard is read below the block.
        const KCAlgorithmLocker typing(suite);
        suite.TranslateTextToState_Self(Suite::eTrack, KCFixedString<31>("Bass"), state);
    }
    EXPECT_EQ(heard, "Bass");
    files.host.onOther = nullptr;
}

TEST_F(SuiteAlgorithm, TakesATracksNameFromATextEntry) {
    KCGUIControl* control = suite.GetGUIPtr("Primary")->GetControlPtrByName("Typing");
    ASSERT_NE(control, nullptr);
    for (const char* name : {"Vox", "Drums"}) {
        files.host.Forget();
        // Starts as a failure, so success has to be written by the control. Forgetting the calls
        // each time makes the second name prove its own message to the host.
        ETranslateTextRetType result = eTextNotTranslated;
        control->EnterText(KCFixedString<31>(name), result);
        EXPECT_EQ(result, eTextTranslated);
        EXPECT_STREQ(suite.GetParam(Suite::eTrack)->GetStringValue().c_str(), name);
        EXPECT_THAT(files.host.Operations(), testing::Contains(87));
    }
}

TEST_F(SuiteAlgorithm, BypassReachesAllWindows) {
    // Looks the window up at each call instead of keeping a pointer: 1 is the picture of the
    // active state, 0 that of the bypassed one.
    const auto picture = [&] { return suite.GetGUIPtr("Primary")->GetCurrentBasePictIndex(); };
    EXPECT_EQ(picture(), 1u) << "that of an active plug-in";
    EXPECT_EQ(suite.CreateAdditionalGUIs(), 0);
    EXPECT_EQ(suite.GetStandardGUIMap().size(), 3u);
    EXPECT_TRUE(suite.GetParamBool(Suite::eBypass));
    suite.SetBypass(true);
    EXPECT_FALSE(suite.GetParamBool(Suite::eBypass));
    EXPECT_EQ(picture(), 0u);

    // Bypass is lifted while processing is off. Parameter and picture must both show it once
    // processing is on again.
    suite.SetProcessActive(false);
    suite.SetBypass(false);
    suite.SetProcessActive(true);
    EXPECT_TRUE(suite.GetParamBool(Suite::eBypass));
    EXPECT_EQ(picture(), 1u);
}

TEST(DisplayMSMode, NamesTheChannelMode) {
    KCFixedString<63> text;
    // 2.7 gives MS while 3.0 gives Stereo, so a fraction is not rounded up. A value below the
    // known modes also reads Stereo.
    for (const auto& [value, name] :
         {std::pair(2.7, "MS"), {1.0, "Duo"}, {3.0, "Stereo"}, {-1.0, "Stereo"}}) {
        DisplayMSMode(0, value, text);
        EXPECT_STREQ(text.c_str(), name);
    }
}

} // namespace
