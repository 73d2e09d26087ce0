/*
 * Checks the two setups of a plug-in: switching, copying, naming and the mark that a preset was
 * modified. The fixture is itself a listener of the plug-in and writes each event down as text, so
 * a test can compare what was announced with the state afterwards. Marks are followed through
 * edits, copies, restored chunks and drags, including parameters that both setups share.
 */
#include "Algorithm/AlgorithmSetups.h"

#include "support/PresetCase.h"

namespace {

using testing::ElementsAre;

class AlgorithmSetups : public PresetCase, public KCAlgorithmListener {
protected:
    // The base class has already built the instance, and the reference below is bound before this
    // body runs.
    AlgorithmSetups() { plugin.Broadcaster()->insert(this); }
    // The plug-in lives on until the base class is destroyed and must not keep a pointer to a
    // listener that is gone.
    ~AlgorithmSetups() override { plugin.Broadcaster()->remove(this); }

    void PresetModified(EPluginSetup setup) override {
        events.push_back("modified " + std::to_string(setup));
    }
    void ActiveSetupChanged(EPluginSetup setup) override {
        events.push_back("active " + std::to_string(setup));
    }
    void SetupTitleChangedWithString(EPluginSetup setup, const KCFixedStringBase& title) override {
        events.push_back(std::to_string(setup) + " is " + title.c_str());
    }

    TestPlugin& plugin = *instance.plugin;
    std::vector<std::string> events;
};

TEST_F(AlgorithmSetups, OneOfTwoIsActive) {
    // Passing eSetupActive means the other setup: from A to B, then back to A.
    EXPECT_EQ(plugin.ToggleActiveSetup(eSetupActive), eSetupB);
    EXPECT_EQ(plugin.ToggleActiveSetup(eSetupActive), eSetupA);
    EXPECT_THAT(events, ElementsAre("active 1", "active 0"));
    // Asking for the setup that is active already, or for one that does not exist, must cause
    // neither a call to the host nor an event.
    const size_t calls = instance.host.log.size();
    EXPECT_EQ(plugin.ToggleActiveSetup(eSetupA), eSetupA);
    EXPECT_EQ(plugin.ToggleActiveSetup(EPluginSetup(7)), eSetupA);
    // The result tells whether anything changed, so naming the active setup gives false.
    EXPECT_FALSE(plugin.ChangeActiveSetup(eSetupActive));
    EXPECT_FALSE(plugin.ChangeActiveSetup(eSetupA));
    EXPECT_EQ(instance.host.log.size(), calls);
    EXPECT_EQ(events.size(), 2u);
    EXPECT_TRUE(plugin.ChangeActiveSetup(eSetupB));
}

TEST_F(AlgorithmSetups, TheActiveOneIsCopied) {
    // Makes B the source, so the copy goes to A and the event names setup 0.
    plugin.ToggleActiveSetup(eSetupB);
    plugin.GetParam(0)->SetRealWorldAndUpdate(3, eSetupB);
    // A name has room for 127 characters, and the rest of the 200 is cut off.
    plugin.SetSetupName(KCFixedString<255>(std::string(200, 'x').c_str()));
    EXPECT_EQ(plugin.GetSetupName().size(), 127u);
    events.clear();
    plugin.CopySetup();
    EXPECT_THAT(events, ElementsAre("modified 0"));
    EXPECT_EQ(plugin.GetParam(0)->dRealWorld[eSetupA], 3);
    EXPECT_TRUE(plugin.GetSetupName(eSetupA) == plugin.GetSetupName(eSetupB));
    plugin.ClearSetupName(eSetupB);
    EXPECT_TRUE(plugin.GetSetupName().empty());
}

TEST_F(AlgorithmSetups, TheirPresetsAreMarkedAsModifiedUntilOthersAreLoaded) {
    const unsigned whole(uint32_t(KCFourCC("XPst")));
    Utils::KCStMemObj state;
    // The chunk keeps the unmodified state; saving it leaves no mark either.
    plugin.GetChunk(whole, state, true);
    EXPECT_FALSE(plugin.IsPresetModified());
    KTBuffers* chain = plugin.UpdateParamState(0, 500, false);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    EXPECT_TRUE(plugin.IsPresetModified());
    EXPECT_FALSE(plugin.IsPresetModified(eSetupB));
    // B now holds values that its own preset did not bring, so the copy marks it too.
    plugin.CopySetup();
    EXPECT_TRUE(plugin.IsPresetModified(eSetupB));
    // Restoring the chunk replaces the values and with them the reason for the mark.
    plugin.SetChunk(whole, Utils::KCStConstMemObj(state.GetPtr(), state.GetPtrSize()));
    EXPECT_FALSE(plugin.IsPresetModified());

    sCONTROL_PARAM& shared = *plugin.GetParam(1);
    shared.SetFlags(shared.GetFlags().Set(eParamFlagSetupsCommon));
    // One change of a shared parameter alters both setups, so both are marked.
    chain = plugin.UpdateParamState(1, 500, false);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    for (const EPluginSetup setup : {eSetupA, eSetupB}) EXPECT_TRUE(plugin.IsPresetModified(setup));

    sCONTROL_PARAM& gain = *plugin.GetParam(0);
    gain.SetFlags(gain.GetFlags().Set(eParamFlagSetupsCommon).Set(eParamFlagDontUpdateWhileDrag));
    for (const double state : {0, 500}) { // a preset has given A another value, and B's is at 0
        gain.SetStateAndUpdate(0, eSetupA);
        // Written past the setter, which would have changed the shared parameter in both setups. A
        // now starts at 300 and B at 0.
        gain.dState[eSetupA] = 300;
        gain.UpdateRealWorldFromState(eSetupA);
        for (const EPluginSetup setup : {eSetupA, eSetupB}) plugin.SetPresetModified(false, setup);
        // The drag passes 700 in both rounds, but only where it ends counts. Ending at 0 changes A
        // from 300 and leaves B where it was; ending at 500 changes both.
        for (const double dragged : {700.0, state}) plugin.DragParam(0, dragged);
        plugin.EndDragParam(0);
        EXPECT_TRUE(plugin.IsPresetModified(eSetupA));
        EXPECT_EQ(plugin.IsPresetModified(eSetupB), state != 0);
    }
}

TEST_F(AlgorithmSetups, HaveNamesInTexts) {
    EXPECT_TRUE(KCAlgorithmSetups::SetupToSetupString(eSetupB) == "SETUP_B");
    EXPECT_TRUE(KCAlgorithmSetups::SetupToSetupString(eSetupActive) == "CURRENT_SETUP");
    EXPECT_EQ(KCAlgorithmSetups::SetupStringToSetup("SETUP_A"), eSetupA);
    EXPECT_EQ(KCAlgorithmSetups::SetupStringToSetup("CURRENT_SETUP"), eSetupActive);
}

} // namespace
