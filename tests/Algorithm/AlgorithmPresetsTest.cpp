/*
 * Exercises saving and loading of plug-in state: whole projects with both setups, single presets,
 * MIDI maps, raw state buffers, host chunks and internal presets. The fixture gives setups A and B
 * different values of two parameters, and a test then saves or loads and compares both setups,
 * which shows at once whether a load touched the wrong one. Markers, parameter flags and a filter
 * decide for each parameter whether it is taken, reset or left alone. The plug-in class records
 * its hooks and can refuse or throw, which shows what survives a failure and that locks are
 * released.
 */
#include "Algorithm/AlgorithmPresets.h"

#include "Core/MemObj.h"
#include "Presets/DynamicFactoryPreset.h"
#include "Presets/PresetsManager.h"
#include "support/PresetCase.h"

#include <thread>

namespace {

using namespace Preset;
using testing::ElementsAre;

/// Keeps what it is given, and refuses on demand.
class StatefulPlugin : public TestPlugin {
public:
    using TestPlugin::TestPlugin;

    // The setup number is appended on saving, so "saved1 to 1" proves that a block went back to
    // the setup it came from.
    std::string own = "saved";
    // A value other than 0 makes the hook before loading stop the load, and LoadFromPreset returns
    // that value.
    int refusal = 0;
    // The first breaks a load before any value is set, the second only the plug-in's own blocks,
    // on saving as well as on loading.
    bool fails = false, failsWithBlocks = false;
    std::vector<std::string> calls;

protected:
    int PreLoadFromPreset(CPresetInfo*, bool) override {
        if (fails) throw std::runtime_error("can't");
        return refusal;
    }
    int PostLoadFromPreset(CPresetInfo*, bool) override {
        calls.push_back("loaded");
        return 0;
    }
    int SaveToPresetSelf(XML::CXMLElement& element, EPluginSetup setup) override {
        if (failsWithBlocks) throw std::runtime_error("can't");
        element.Add("Own", (own + std::to_string(setup)).c_str());
        return 0;
    }
    int LoadFromPresetSelf(XML::CXMLElement& element, bool, EPluginSetup setup) override {
        if (failsWithBlocks) throw std::runtime_error("can't");
        // The text is null if the element is absent, and a std::string must not be built from
        // null.
        const char* text = element.SubElementText("Own");
        calls.push_back(std::string(text ? text : "") + " to " + std::to_string(setup));
        return 0;
    }
    // An unusual result, by which a test recognises that SaveToPreset took the way of the MIDI
    // maps.
    int SaveToMidiPresetSelf(CPresetInfo*) override { return 42; }
};

class AlgorithmPresets : public PresetCase {
protected:
    AlgorithmPresets() {
        // The host must be reachable before FinishCreate, and the parameters must exist before Set
        // uses them.
        plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
        plugin.FinishCreate();
        Set(eSetupA, 1, 0.25);
        Set(eSetupB, 2, 0.5);
        // In this section a preset keeps its values even if its name marks it as a MIDI map; the
        // tests of MIDI maps change it.
        preset.m_Section = eSectionHostPresetChunk;
    }
    ~AlgorithmPresets() override { plugin.Dispose(); }

    void Set(EPluginSetup setup, double gain, double q) {
        // The scales run over states 0 to 1000: gain from -10 to 10, the second parameter from 0
        // to 1.
        plugin.GetParam(0)->SetRealWorldAndUpdate(gain, setup);
        plugin.GetParam(1)->SetRealWorldAndUpdate(q, setup);
    }
    std::vector<double> Values(EPluginSetup setup) {
        return {plugin.GetParam(0)->dRealWorld[setup], plugin.GetParam(1)->dRealWorld[setup]};
    }
    void SetFlag(size_t param, EParamFlag flag) {
        // Adds to the flags that are there, since SetFlags alone would be given only the new one.
        plugin.GetParam(param)->SetFlags(plugin.GetParamFlags(param).Set(flag));
    }
    /// Loads these values into setup A.
    int Load(std::vector<double> values, std::vector<int32_t> markers = {}) {
        CPresetInfo other = Record("P.xps", "Other", "", std::move(values));
        // Without markers the values themselves decide: those present are loaded, those missing at
        // the end are reset.
        other.GetPresetDataVec()[0]->m_ValueMarkers = std::move(markers);
        other.SetAllLoadFlags(true);
        return plugin.LoadFromPreset(&other, false);
    }

    // Separate from the plug-in that the instance holds, so the fixture starts and disposes of it
    // itself.
    StatefulPlugin plugin{instance.info, instance.container};
    CPresetInfo preset;
};

TEST_F(AlgorithmPresets, TheWholeStateComesBack) {
    plugin.SetSetupName(KCFixedString<63>("Keys [MIDI]"), eSetupB); // as a saved MIDI map leaves it
    plugin.ToggleActiveSetup(eSetupB);
    preset.SetPresetName("Keys [MIDI]");
    EXPECT_EQ(plugin.SaveToPreset(&preset, true, true, true, false, true), 0);
    EXPECT_TRUE(preset.GetActiveSetup() == "SETUP_B");
    EXPECT_TRUE(preset.GetPluginName() == "Filter" && preset.GetPluginSubComp() == "TEST");
    ASSERT_EQ(preset.GetPresetDataVec().size(), 2u);
    // The text format makes the writer fill m_XMLText, which is read back below.
    preset.m_Format = eFormatXMLText;
    ASSERT_EQ(CPresetAPI::WritePresetInfo(CPublicAlg(&plugin), preset), 0);

    // Everything that was saved is changed first, so that only the chunk can bring it back.
    Set(eSetupA, 7, 0);
    Set(eSetupB, 8, 0);
    plugin.ToggleActiveSetup(eSetupA);
    plugin.ClearSetupName(eSetupB);
    plugin.calls.clear();
    CPresetInfo read;
    const Utils::KCStConstMemObj chunk(preset.m_XMLText.data(), preset.m_XMLText.size());
    ASSERT_EQ(CPresetAPI::SetPresetChunk(CPublicAlg(&plugin), read, chunk), 0);
    read.m_Section = eSectionHostPresetChunk;
    EXPECT_EQ(plugin.LoadFromPreset(&read, true), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(1, 0.25));
    EXPECT_THAT(Values(eSetupB), ElementsAre(2, 0.5));
    // Gain 2 lies 12 above the minimum of a range of 20, and 12 / 20 of 1000 is 600. The state
    // must follow the restored value.
    EXPECT_EQ(plugin.GetParam(0)->dState[eSetupB], 600);
    EXPECT_EQ(plugin.GetActiveSetup(), eSetupB);
    EXPECT_TRUE(plugin.GetSetupName(eSetupB) == "Keys [MIDI]");
    EXPECT_TRUE(plugin.GetSetupName(eSetupA).empty());
    // Each setup gets its own block, A before B, and the final hook runs once after both.
    EXPECT_THAT(plugin.calls, ElementsAre("saved0 to 0", "saved1 to 1", "loaded"));
}

TEST_F(AlgorithmPresets, APresetChangesItsOwnSetupAlone) {
    // Even a parameter that both setups share must change in A alone when a preset is loaded. The
    // marker picks the value: 0.75 if given, the reset value 0 if not.
    SetFlag(1, eParamFlagSetupsCommon);
    for (const int marker : {eValueGiven, eValueReset}) {
        EXPECT_EQ(Load({3, 0.75}, {eValueGiven, marker}), 0);
        EXPECT_THAT(Values(eSetupA), ElementsAre(3, marker == eValueGiven ? 0.75 : 0));
        EXPECT_THAT(Values(eSetupB), ElementsAre(2, 0.5));
    }
}

TEST_F(AlgorithmPresets, MidiMapsHoldNoValues) {
    preset.SetPresetName("Keys [MIDI]");
    preset.m_Section = eSectionUser;
    preset.SetActiveSetup("SETUP_B");
    // The first round is a MIDI map by its name, the second, renamed to "Plain", only because the
    // argument asks for it. Both drop the values and the active setup set above.
    for (const bool asked : {false, true}) {
        EXPECT_EQ(plugin.SaveToPreset(&preset, true, false, true, asked, false), 42);
        EXPECT_TRUE(preset.GetActiveSetup().empty());
        EXPECT_TRUE(preset.GetPresetDataVec().at(0)->m_RealWorldValues.empty());
        preset.SetPresetName("Plain");
    }
    SetFlag(1, eParamFlagDontRecordUndo);
    preset.SetPresetName("Keys [MIDI]");
    // A snapshot for undo needs the values in spite of the MIDI name. The parameter that is not
    // recorded keeps its place with a 0 and an ignore marker, so that the positions of the others
    // stay right.
    preset.SetFlag(eFlagUndoSnapshot, true);
    plugin.SaveToPreset(&preset, true, false, false, false, false);
    EXPECT_THAT(preset.GetPresetDataVec().at(0)->m_RealWorldValues, ElementsAre(1, 0));
    EXPECT_THAT(preset.GetPresetDataVec()[0]->m_ValueMarkers, ElementsAre(eValueGiven, eValueIgnore));
}

TEST_F(AlgorithmPresets, WhatAPresetLacksIsReset) {
    // Reset and initial value differ here, which shows that a load falls back on the reset value.
    plugin.GetParam(1)->SetRealWorldResetValue(0.75);
    plugin.GetParam(1)->SetRealWorldInitialValue(0.1);
    EXPECT_EQ(Load({5}), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(5, 0.75));
    // Neither number is used: the ignored gain stays at 5 rather than 6, and the second parameter
    // is reset to 0.75 rather than set to 1.
    EXPECT_EQ(Load({6, 1}, {eValueIgnore, eValueReset}), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(5, 0.75));
    EXPECT_EQ(Load({6, 1, 3, 4}), 0); // more than there are
    EXPECT_THAT(Values(eSetupA), ElementsAre(6, 1));
    // From outside, the host's parameters keep their values, whether the preset has them or not.
    SetFlag(1, eParamFlagLoadFromHostOnly);
    Load({2, 0});
    Load({3});
    EXPECT_THAT(Values(eSetupA), ElementsAre(3, 1));
}

TEST_F(AlgorithmPresets, ParametersStayOutOfPresets) {
    // A true mark keeps a parameter out of the load. The array must have one mark for each
    // parameter, so three marks for two parameters are refused.
    const bool marks[] = {true, false, false};
    EXPECT_EQ(plugin.SetLoadParamsDynFilter(marks, 3), -1);
    EXPECT_EQ(plugin.SetLoadParamsDynFilter(marks, 2), 0);
    Load({5, 0.5});
    EXPECT_THAT(Values(eSetupA), ElementsAre(1, 0.5));
    // The filter outlasts a load, so it has to be removed before the flags can be tested alone.
    plugin.ResetLoadParamsDynFilter();
    SetFlag(1, eParamFlagDontReadFromPreset);
    Load({5, 1});
    EXPECT_THAT(Values(eSetupA), ElementsAre(5, 0.5));
    // This flag acts on saving: the gain still has its place in the data, but is marked to be
    // ignored by a later load.
    SetFlag(0, eParamFlagDontSaveToPreset);
    plugin.SaveToPreset(&preset, true, false, false, false, false);
    EXPECT_THAT(preset.GetPresetDataVec()[0]->m_ValueMarkers, ElementsAre(eValueIgnore, eValueGiven));
}

TEST_F(AlgorithmPresets, StatesOfOldPresetsAndHosts) {
    CPresetInfo old = Record("P.xps", "Old");
    auto* data = new sPresetData;
    data->m_ParametersData = eParametersStates;
    // State 750 of 1000 gives 0.75 * 20 - 10 = 5. A state of -1 leaves the parameter as it is.
    data->m_States = {750, -1};
    data->m_NumParametersData = 2;
    old.SetPresetData(data);
    old.SetAllLoadFlags(true);
    EXPECT_EQ(plugin.LoadFromPreset(&old, false), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(5, 0.25));

    // The name picks the setup, here B: state 250 gives -5, and -1 again changes nothing.
    int states[] = {250, -1};
    EXPECT_EQ(plugin.LoadSetupFromBuffer(states, "setB", 2), 0);
    EXPECT_THAT(Values(eSetupB), ElementsAre(-5, 0.5));
    // A state beyond the scale is limited to its end, so 5000 acts as 1000 and gives 10.
    int wild[] = {5000, -1};
    EXPECT_EQ(plugin.LoadSetupFromBuffer(wild, "setB", 2), 0);
    EXPECT_THAT(Values(eSetupB), ElementsAre(10, 0.5));
    // The buffer of one state below does not reach this parameter, which therefore goes to its
    // reset state 1000, that is 1. The unknown name "none" loads into the active setup.
    plugin.GetParam(1)->dResetState = 1000;
    EXPECT_EQ(plugin.LoadSetupFromBuffer(states, "none", 1), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(-5, 1));
    plugin.GetParam(0)->dResetState = 500;
    // Arranges the case in which only the bypass has changed; the load must then ask for a full
    // update again.
    plugin.SetBypassChanged();
    plugin.ClearUpdateAlgRequired();
    // A negative count is treated as no states at all, so both parameters go to their reset states
    // 500 and 1000, that is 0 and 1.
    EXPECT_EQ(plugin.LoadSetupFromBuffer(states, "curS", -7), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(0, 1));
    EXPECT_FALSE(plugin.DoPartialUpdateAfterBypass()) << "the process code needs more than the bypass";

    // Steps 0 and 2 share the value 64, so the value alone cannot tell which step was meant.
    plugin.GetParam(1)->SetScale(0, 0, 1, 3, 0, KCFixedString<15>("toggleMap"), nullptr, nullptr, {0, 1, 2},
                                 {64, 32, 64});
    // A buffer brings the step itself: 2 stays 2 though step 0 has the same value. Step 7 does not
    // exist and ends at 0.
    for (const auto [loaded, state, value] : {std::array{2, 2, 64}, {1, 1, 32}, {7, 0, 64}}) {
        int modes[] = {0, loaded};
        plugin.LoadSetupFromBuffer(modes, "curS", 2);
        EXPECT_EQ(plugin.GetParamState(1), state) << loaded;
        EXPECT_EQ(plugin.GetParamRealWorld(1), value) << loaded;
    }
    data->m_States = {0, 2};
    EXPECT_EQ(plugin.LoadFromPreset(&old, false), 0);
    EXPECT_EQ(plugin.GetParamState(1), 0) << "a preset brings the value, which the first step has, too";
}

TEST_F(AlgorithmPresets, ALoadThatFailsLeavesNoLockBehind) {
    // A preset without any data is refused with an error of its own.
    EXPECT_EQ(plugin.LoadFromPreset(&preset, false), -5011);
    plugin.refusal = 7;
    EXPECT_EQ(Load({5}), 7);
    plugin.fails = true;
    EXPECT_THROW(Load({5}), std::runtime_error);
    // Another thread has to try, because a lock left behind would belong to this one.
    std::thread([this] {
        ASSERT_TRUE(plugin.TryLockAlg());
        plugin.UnLockAlg();
    }).join();
    // None of the three failed loads may have changed a value on its way out.
    EXPECT_THAT(Values(eSetupA), ElementsAre(1, 0.25));
}

TEST_F(AlgorithmPresets, AProjectKeepsWhatTheHooksOfAPluginLeave) {
    // The hooks throw both on saving and on loading, yet the parameters must make the whole trip.
    plugin.failsWithBlocks = true;
    Utils::KCStMemObj chunk;
    EXPECT_EQ(plugin.GetChunk(uint32_t(KCFourCC("XPst")), chunk, true), 0);
    Set(eSetupA, 7, 0);
    Set(eSetupB, 8, 0);
    // A current preset is set first, so that its absence at the end is the work of the load.
    CPresetInfo former = Record(".", "Former");
    plugin.UpdatePresetManager(&former);
    // The error is reported, but only after the values of both setups have been restored.
    EXPECT_NE(plugin.SetChunk(uint32_t(KCFourCC("XPst")), chunk), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(1, 0.25));
    EXPECT_THAT(Values(eSetupB), ElementsAre(2, 0.5));
    EXPECT_FALSE(plugin.GetPresetsManager()->GetCurrentPreset().IsValid()) << "saving would overwrite it";
}

/// Hosts answer each value that they are told, rounded.
TEST(LoadedPresets, LinkedParametersKeepTheirDistance) {
    struct Linking : TestPlugin {
        using TestPlugin::TestPlugin;
        // Moves the linked parameters and returns no buffers, as there is no process code to feed.
        KTBuffers* UpdateParamSelf(size_t id) override { return LinkParams(id, true), nullptr; }
    };
    std::string params, controls;
    for (const std::string name : {"Left", "Right"}) {
        params += "<Parameter Name='" + name +
                  "'><Scale><ScaleType>linear</ScaleType><Maximum>1000</Maximum></Scale>"
                  "<LinkGroups>1</LinkGroups></Parameter>";
        controls += "<cCONTROLLER Name='" + name +
                    "'><Flags><Automatable/></Flags><ParameterList><Param Name='" + name +
                    "' LeadParam='true'/></ParameterList></cCONTROLLER>";
    }
    TestInstance instance("<P>" + params + R"(<Parameter Name="Link"><Scale><Resolution>2</Resolution>
        <ScaleType>toggle</ScaleType></Scale><LinkGroupsThisParamControls><Group>
        <GroupNumbers>1</GroupNumbers><LinkEnabledValue>1</LinkEnabledValue>
        <LinkFunction>Relative</LinkFunction></Group></LinkGroupsThisParamControls></Parameter></P>)");
    instance.bundle.Write("GUIXML/1000.xml",
                          "<GUITree version='4'><Control_List>" + controls + "</Control_List></GUITree>");
    // Linking has to be in place before Start, which sets up the instance's plug-in.
    instance.plugin = std::make_unique<Linking>(instance.info, instance.container);
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    for (const int control : {0, 1}) plugin.SetAutomationRefCons(control, 1, control);
    // Sends each told value back as a float, so 200.3 returns slightly changed. Such an echo in
    // the middle of a load could move the linked partner or mark the preset as modified.
    instance.host.onOther = [&](const FakeHost::Entry& e) {
        if (e.operation == KPAPI_PROCESS_MEMORY::eHostAutomationValue)
            plugin.SetControllerValue(unsigned(intptr_t(e.a)), double(float(*static_cast<double*>(e.b))));
    };
    // The left one moves to 100 with the link switched on, but the right one must stand at its own
    // 300 and not be shifted along.
    int states[] = {100, 300, 1000};
    plugin.LoadSetupFromBuffer(states, KCFourCC("curS"), 3);
    EXPECT_EQ(plugin.GetParamRealWorld(1), 300);
    CPresetInfo preset;
    auto* setup = new sPresetData;
    setup->m_ParametersData = eParametersRealWorld;
    setup->m_NumParametersData = 3;
    // The distance grows from 200 to about 400, so the link must not carry the old distance into
    // the loaded values.
    setup->m_RealWorldValues = {200.3, 600.7, 1};
    setup->SetLoadParams(true);
    preset.SetPresetData(setup);
    for (const bool withTouches : {false, true}) {
        plugin.SetPluginValue_bool("NotifyTouchReleaseOnPresetLoad", withTouches);
        EXPECT_EQ(plugin.LoadFromPreset(&preset, true), 0);
        // The tolerance of 1 is one step of a scale of 1000 states over 1000 units.
        EXPECT_NEAR(plugin.GetParamRealWorld(0), 200.3, 1);
        EXPECT_NEAR(plugin.GetParamRealWorld(1), 600.7, 1);
        EXPECT_FALSE(plugin.GetPresetMark(eSetupA).isModified);
    }
    // The callback refers to the plug-in and must be gone before the instance is taken down.
    instance.host.onOther = nullptr;
}

TEST_F(AlgorithmPresets, SavingDoesNotWaitForAnOpenMenu) {
    // Held until the test ends, so the saving thread can never get this lock.
    const KCAlgorithmLocker menu(plugin);
    std::thread([this] {
        const auto start = std::chrono::steady_clock::now();
        // Gives up waiting after a limited time and lets the save go on. SaveToPreset inside it
        // must not wait anew: two waits of at least 1 second would exceed the limit of 1.9.
        const KCAlgorithmPresets::KCSavingLocker project(plugin); // as the host's thread saves
        plugin.SaveToPreset(&preset, true, true, false, false, false);
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        EXPECT_GE(time.count(), 1);
        EXPECT_LT(time.count(), 1.9) << "it waits only once";
    }).join();
    EXPECT_EQ(preset.GetPresetDataVec().size(), 2u);
}

TEST_F(AlgorithmPresets, ChunksHaveNames) {
    KCFourCC id;
    EXPECT_EQ(plugin.GetIndexedChunkID(0, id), 0);
    // The four characters of "XPst" as bytes, the first one highest: 58, 50, 73, 74.
    EXPECT_EQ(uint32_t(id), 0x58507374u);
    EXPECT_EQ(plugin.GetIndexedChunkID(1, id), -7971);
    Utils::KCStMemObj chunk;
    // This chunk is known but empty: reading and writing it succeed, while an unknown name gives
    // -1.
    EXPECT_EQ(plugin.GetChunk(uint32_t(KCFourCC("pref")), chunk, true), 0);
    EXPECT_TRUE(chunk.Empty());
    EXPECT_EQ(plugin.GetChunk(uint32_t(KCFourCC("abcd")), chunk, true), -1);
    EXPECT_EQ(plugin.SetChunk(uint32_t(KCFourCC("pref")), chunk), 0);
    // A name that LoadSetupFromBuffer understands is still no chunk that can be set here.
    EXPECT_EQ(plugin.SetChunk(uint32_t(KCFourCC("curS")), chunk), -1);
}

TEST_F(AlgorithmPresets, FactoryPresetsMayStandInTheDataFolder) {
    std::vector<KCDynamicFactoryPreset> folders;
    EXPECT_EQ(plugin.GetPluginDynamicFactoryPresetsDirectories(folders), eFMNoSuchSystemFolder);
    // An empty file is enough, since only the folder is looked for.
    folder.Write("Data/Presets/Filter/A.xps", "");
    plugin.SetPluginValue_c_str("DataFolderPath", (folder / "Data").c_str());
    EXPECT_EQ(plugin.GetPluginDynamicFactoryPresetsDirectories(folders), 0);
    // Asking again with the same vector must not list the folder twice.
    EXPECT_EQ(plugin.GetPluginDynamicFactoryPresetsDirectories(folders), 0);
    ASSERT_EQ(folders.size(), 1u);
    EXPECT_TRUE(folders[0].m_Folder == folder.Path("Data/Presets/Filter"));
    EXPECT_FALSE(folders[0].m_HasSeparator);
}

TEST_F(AlgorithmPresets, InternalPresetsSetSingleParameters) {
    // -2 stands for all parameters, other numbers are parameter indexes. The size is passed in
    // bytes, hence sizeof.
    const int all[] = {-2}, second[] = {1};
    EXPECT_EQ(plugin.InitializeInternalPresets(), ePresetFileProblem);
    EXPECT_EQ(plugin.LoadInternalPresetParams(*plugin.GetParamVector(), "Safe", all, sizeof all), -7863);
    instance.bundle.Write("Presets/1001.xml",
                          "<T><Preset Name='Safe'><PresetData><PluginSpecific TagID='0'><Ds>"
                          "<Descriptor Name='Gain'>-3</Descriptor><Descriptor Name='Q'>1</Descriptor>"
                          "</Ds></PluginSpecific></PresetData></Preset><Preset Name='Empty'/></T>");
    EXPECT_EQ(plugin.InitializeInternalPresets(), 0);
    // Only index 1 is listed, so the gain of -3 in the preset is left out and stays at 1.
    EXPECT_EQ(plugin.LoadInternalPresetParams(*plugin.GetParamVector(), "Safe", second, sizeof second), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(1, 1));
    EXPECT_EQ(plugin.LoadInternalPresetParams(*plugin.GetParamVector(), "Safe", all, sizeof all), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(-3, 1));
    // A preset that exists but has no data gives the same error as an unknown name.
    EXPECT_EQ(plugin.LoadInternalPresetParams(*plugin.GetParamVector(), "Empty", all, sizeof all), -7863);
    EXPECT_EQ(plugin.LoadFromInternalPresets(), 0); // the plug-in names none
    plugin.ClearInternalPresets();
    EXPECT_EQ(plugin.LoadInternalPresetParams(*plugin.GetParamVector(), "Safe", all, sizeof all), -7863);

    // Cleared presets are read anew from the file, which now has one preset without a name.
    // LoadFromInternalPresets picks that one.
    instance.bundle.Write("Presets/1001.xml", "<T><Preset><PresetData><Parameters Type='RealWorld'>5 0"
                                              "</Parameters></PresetData></Preset></T>");
    EXPECT_EQ(plugin.InitializeInternalPresets(), 0);
    // The setup's name must not make this load pass for a MIDI map, which would leave out the
    // values.
    plugin.SetSetupName(KCFixedString<127>("Keys [MIDI]"), eSetupA); // after a MIDI map was saved
    EXPECT_EQ(plugin.LoadFromInternalPresets(), 0);
    EXPECT_THAT(Values(eSetupA), ElementsAre(5, 0));
}

} // namespace
