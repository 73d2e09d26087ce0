/*
 * Checks the undo steps that are made from a running plug-in: one kind holds parameters alone, the
 * other a whole preset. Each test gives parameters known numbers, makes a step, changes the
 * numbers, then runs the step and looks at what has come back and what was left alone. A parameter
 * change takes two calls: UpdateParamState returns a chain of buffers, which SendAndFreeBuffers
 * then takes. Later tests put steps into a KCUndoManager and undo from there, also with a plug-in
 * whose own data can fail to load. The last test limits the memory a step may take.
 */
#include "Presets/UndoCommands.h"

#include "Core/MemObj.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoManager.h"
#include "support/AllocationCount.h"
#include "support/PresetsManagerCase.h"

namespace {

using namespace Undo;

TEST(UndoCommands, AllParametersComeBack) {
    TestInstance instance(R"(<P><Parameter Name="Gain"/>
                          <Parameter Name="Level"><Flags><DisplayOnlyParam/></Flags></Parameter>
                          <Parameter Name="Freq"/></P>)");
    instance.Start(3);
    cALGORITHM& alg = *instance.plugin;
    // The id counts along with the list, so gain goes to parameter 0, level to 1 and freq to 2.
    const auto set = [&](double gain, double level, double freq) {
        size_t id = 0;
        for (const double state : {gain, level, freq}) {
            KTBuffers* chain = alg.UpdateParamState(id++, state, false);
            alg.SendAndFreeBuffers(chain, 0, false);
        }
    };
    set(100, 200, 300);
    KCUndoCommandParameters before(&alg, eUndoEdit);
    // Two steps are equal when they hold the same values, whatever their change was. The type is a
    // separate question: below, an edit and a reset with equal values are not of the same type.
    EXPECT_TRUE(before == KCUndoCommandParameters(&alg, eUndoReset));
    EXPECT_FALSE(before.IsSameType(nullptr));
    EXPECT_TRUE(before.IsSameType(std::make_unique<KCUndoCommandParameters>(&alg, eUndoEdit).get()));
    EXPECT_FALSE(before.IsSameType(std::make_unique<KCUndoCommandParameters>(&alg, eUndoReset).get()));
    set(400, 500, 600);
    EXPECT_FALSE(before == KCUndoCommandParameters(&alg, eUndoEdit));

    // Leaves out what the host has seen so far, so that the count below is of Execute alone.
    instance.host.Forget();
    before.Execute();
    EXPECT_EQ(alg.GetParamState(0), 100);
    // Level is a DisplayOnlyParam, so the step leaves it at 500, while its neighbours return to
    // 100 and 300.
    EXPECT_EQ(alg.GetParamState(1), 500);
    EXPECT_EQ(alg.GetParamState(2), 300);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1u); // in one go
    EXPECT_TRUE(instance.host.live.empty());
}

TEST(UndoCommands, APresetIsNamedAfterItsChanges) {
    TestInstance instance;
    instance.Start();
    const CPublicAlg alg(instance.plugin.get());
    const Preset::CPresetInfo preset;
    KCUndoCommandPreset both(alg, eUndoReset, &preset), one(alg, eUndoReset, &preset);
    EXPECT_TRUE(both.getName() == "Setup change");
    EXPECT_TRUE(both.IsSameType(&one));
    EXPECT_TRUE(both == one);
    // The events go in as a std::set, so the order written here has no influence on the name.
    // Different events also make two steps of the same change differ in type, as the check after
    // the name shows.
    both.SetEvents({SwitchSetupEvent, ResetEvent});
    EXPECT_TRUE(both.getName() == "Reset Switch Setup");
    EXPECT_FALSE(both.IsSameType(&one));

    std::set<KCFixedString<63>> many;
    // In UTF-8 each name takes 41 bytes, a digit and twenty letters of two bytes, so nine of them
    // come to 369 bytes. Wherever such a long name is cut, the cut may not fall between the two
    // bytes of a letter.
    for (int i = 0; i < 9; ++i) many.insert(KCFixedString<63>(i) << "ääääääääääääääääääää");
    both.SetEvents(many);
    EXPECT_TRUE(both.getName().ends_with("ä")) << both.getName(); // not half of one
    // An empty set gives an empty name. The default "Setup change" stands only where SetEvents was
    // not called.
    both.SetEvents({});
    EXPECT_TRUE(both.getName().empty());
}

TEST(UndoCommands, APresetBringsBackTheWholeState) {
    TestInstance instance(
        R"(<P><Parameter Name="Gain"/><Parameter Name="View"><Flags><DontRecordUndo/></Flags>
                          </Parameter></P>)");
    instance.Start(2);
    cALGORITHM& alg = *instance.plugin;
    const auto set = [&](double gain, double view) {
        for (const auto& [id, state] : {std::pair(0, gain), {1, view}}) {
            KTBuffers* chain = alg.UpdateParamState(size_t(id), state, false);
            alg.SendAndFreeBuffers(chain, 0, false);
        }
    };
    const CPublicAlg handle(&alg);
    Preset::CPresetsManager& manager = *alg.GetPresetsManager();
    Preset::CPresetInfo map;
    map.SetPresetName("Keys [MIDI]");
    map.SetPresetIndex(3);
    map.m_Section = Preset::eSectionUser;
    // The manager has to hold this preset before the steps are made, because the section and index
    // expected below come from it.
    manager.UpdatePluginSetup(handle, map);
    alg.SetSetupName(map.GetPresetName());
    set(100, 200);

    // A MIDI map has no parameters, but the state after it was loaded has.
    for (const Preset::CPresetInfo* preset : {static_cast<Preset::CPresetInfo*>(nullptr), &map}) {
        // The first round gives the step no preset, the second gives it the map. Both have to
        // bring back the live Gain of 100. The second round starts from what the first left: Gain
        // 100, View 500.
        KCUndoCommandPreset before(handle, eUndoEdit, preset);
        set(400, 500);
        EXPECT_FALSE(before == KCUndoCommandPreset(handle, eUndoEdit, nullptr));
        // Moves away from everything the step should restore: the other setup is made active, and
        // a blank preset replaces the current one.
        alg.ToggleActiveSetup(eSetupB);
        Preset::CPresetInfo later;
        manager.UpdatePluginSetup(handle, later);
        before.Execute();
        EXPECT_EQ(alg.GetActiveSetup(), eSetupA);
        EXPECT_EQ(alg.GetParamState(0), 100);
        // View has DontRecordUndo, so the later 500 stays although the step was made before it.
        EXPECT_EQ(alg.GetParamState(1), 500);
        EXPECT_EQ(manager.GetCurrentPreset().m_Section, Preset::eSectionUser);
        EXPECT_EQ(manager.GetCurrentPreset().GetPresetIndex(), 3u);
        // Section and index come back, but the name does not.
        EXPECT_TRUE(manager.GetCurrentPreset().GetPresetName().empty()) << "its file gets no sound";
        // The mark of a snapshot may not stay on the preset that the manager holds as its current
        // one.
        EXPECT_FALSE(manager.GetCurrentPreset().GetFlag(Preset::eFlagUndoSnapshot));
    }
}

TEST(UndoCommands, APresetOfBothSetupsBringsBackBoth) {
    TestInstance instance("<P><Parameter Name=\"Gain\"/></P>");
    instance.Start(1);
    cALGORITHM& alg = *instance.plugin;
    // Setup B is visited before the preset is saved, so that both setups are there to be saved.
    alg.ToggleActiveSetup(eSetupB);
    Preset::CPresetInfo preset;
    const CPublicAlg handle(&alg);
    handle.SaveToPreset(&preset, true, true, true, true);
    KCUndoCommandPreset step(handle, eUndoLoadPreset, &preset);
    const double before = alg.GetParamState(0);
    for (const EPluginSetup setup : {eSetupA, eSetupB}) {
        alg.ToggleActiveSetup(setup);
        // Mirrors the value around 500, which gives another number for any start but 500 itself.
        // Both setups are changed this way, so each has something to restore.
        KTBuffers* chain = alg.UpdateParamState(0, 1000 - before, false);
        alg.SendAndFreeBuffers(chain, 0, false);
    }
    // Setup B is active at this point, yet setup A has to come back too. The loop below visits
    // both.
    step.Execute();
    for (const EPluginSetup setup : {eSetupA, eSetupB}) {
        alg.ToggleActiveSetup(setup);
        EXPECT_EQ(alg.GetParamState(0), before);
    }
}

/// Also what presets leave alone, and the plug-in's own data. The rest is as others have left it.
TEST(UndoCommands, AStepTakesBackWhatItHasChanged) {
    // A plug-in with a value of its own beside the parameters. It travels as the text of the XML
    // element that a preset hands over for such data.
    struct Sampler : TestPlugin {
        using TestPlugin::TestPlugin;
        int SaveToPresetSelf(XML::CXMLElement& data, EPluginSetup) override {
            data.m_Text = sample;
            return 0;
        }
        int LoadFromPresetSelf(XML::CXMLElement& data, bool, EPluginSetup) override {
            sample = data.m_Text;
            return 0;
        }
        // Has to be a number from the start, because get reads it with std::stoi, which throws on
        // other text.
        std::string sample = "0";
    };
    TestInstance instance(R"(<P><Parameter Name="Gain"/>
        <Parameter Name="Kept"><Flags><DontReadFromPreset/></Flags></Parameter>
        <Parameter Name="Host"><Flags><LoadFromHostOnly/></Flags></Parameter></P>)");
    // Takes the place of the instance's plug-in before Start, from the same info and container.
    instance.plugin = std::make_unique<Sampler>(instance.info, instance.container);
    instance.Start(3);
    auto& plugin = static_cast<Sampler&>(*instance.plugin);
    // Numbers 0 to 2 are parameters and 3 is the sampler's own value, so that the loops below can
    // treat all four alike. Number 3 has no buffers to send, hence the null chain.
    const auto set = [&](int which, int value) {
        if (which == 3) plugin.sample = std::to_string(value);
        KTBuffers* chain = which < 3 ? plugin.UpdateParamState(size_t(which), value, false) : nullptr;
        plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, false);
    };
    const auto get = [&](int which) {
        return which == 3 ? std::stoi(plugin.sample) : int(plugin.GetParamState(size_t(which)));
    };
    KCUndoManager steps;
    const auto record = [&] {
        // The manager owns the step from here on. A state equal to the last one adds no step.
        steps.InsertCommand(new KCUndoCommandPreset(CPublicAlg(&plugin), eUndoEdit, nullptr), eSkipIfEqual);
    };
    for (int which = 0; which < 4; ++which) set(which, 100);
    record();
    // Each round turns one value to 500 and records it, then moves the three others without
    // recording them. The undo has to take back the turned value and leave the others where they
    // are.
    for (int turned = 0; turned < 4; ++turned) {
        set(turned, 500);
        record();
        for (int which = 0; which < 4; ++which)
            if (which != turned) set(which, 200 + turned);
        steps.Undo();
        // In round 0 the turned value returns to 100. Later it returns to what the round before
        // gave it: in round 1 that is 200, as 199 + 1. The first record held 100 there, so an undo
        // has to go by the state that was in place when the previous undo ran.
        for (int which = 0; which < 4; ++which)
            EXPECT_EQ(get(which), which != turned ? 200 + turned : turned ? 199 + turned : 100) << turned;
    }
}

/// "Save" writes what is heard only where nothing is missing.
TEST_F(PresetsManagerCase, AMissingSampleGetsIntoNoFile) {
    // A plug-in whose sample can be missing. Loading then fails before the sample is touched, so
    // the old one goes on sounding while the preset asks for another.
    struct Sampler : TestPlugin {
        using TestPlugin::TestPlugin;
        int SaveToPresetSelf(XML::CXMLElement& data, EPluginSetup) override {
            data.Add("Sample", sample.c_str());
            return 0;
        }
        int LoadFromPresetSelf(XML::CXMLElement& data, bool, EPluginSetup) override {
            const std::string wanted = data.SubElementText("Sample");
            if (wanted == missing) return eFMFileNotFound;
            sample = wanted;
            return 0;
        }
        std::string sample, missing;
    };
    instance.plugin = std::make_unique<Sampler>(instance.info, instance.container);
    instance.Start();
    auto& plugin = static_cast<Sampler&>(*instance.plugin);
    const CPublicAlg alg(&plugin);
    Preset::CPresetsManager& own = *plugin.GetPresetsManager();
    Write(userFolder + "Lead.xps", "<Preset Name='Lead'><PresetData><PluginSpecificXMLData><Sample>Organ"
                                   "</Sample></PluginSpecificXMLData></PresetData></Preset>");
    // The file was written behind the manager's back, so the menu is read anew before the preset
    // is asked for by name.
    own.RenewUserMenuPresets(alg);
    const auto load = [&] { return own.LoadUserMenuPresetToPluginByName(alg, "Lead"); };
    const auto save = [&] { return own.SaveMenu_SaveActiveSetup(alg); };
    EXPECT_EQ(load(), 0);
    EXPECT_EQ(plugin.sample, "Organ");
    EXPECT_EQ(save(), 0);

    KCUndoManager steps;
    const auto record = [&] {
        steps.InsertCommand(new KCUndoCommandPreset(alg, eUndoEdit, nullptr), eSkipIfEqual);
    };
    record();
    plugin.sample = "Flute";
    record();
    plugin.missing = "Organ";
    // The step asks for "Organ", which can't be loaded, so "Flute" is still heard. Saving now
    // would put "Flute" where "Organ" belongs, and is refused. The redo loads "Flute" in full, and
    // saving works again.
    steps.Undo();
    EXPECT_EQ(save(), ePresetFileProblem);
    steps.Redo();
    EXPECT_EQ(plugin.sample, "Flute");
    // This puts "Flute" into the file, which is why the next load fails once "Flute" is missing.
    EXPECT_EQ(save(), 0);

    plugin.missing = "Flute";
    EXPECT_EQ(load(), eFMFileNotFound);
    record();
    plugin.sample = "Piano";
    record();
    // Steps recorded after a failed load carry the failure with them: saving is refused at
    // "Piano", after the undo and after the redo.
    for (const bool undoes : {true, false, true}) {
        EXPECT_EQ(save(), ePresetFileProblem);
        undoes ? steps.Undo() : steps.Redo();
    }
    plugin.missing.clear();
    // The file still holds "Flute", so none of the refused saves has written "Piano" into it.
    EXPECT_EQ(load(), 0);
    EXPECT_EQ(plugin.sample, "Flute");

    constexpr uint32_t project = 0x58507374; // "XPst"
    Utils::KCStMemObj chunk;
    plugin.GetChunk(project, chunk, true);
    plugin.missing = "Flute";
    // The project asks for "Flute", which is missing now. A new name for the preset does not lift
    // the ban on saving.
    plugin.SetChunk(project, Utils::KCStConstMemObj(chunk.GetPtr(), chunk.GetPtrSize()));
    std::string name = "Soft", file = folder / userFolder + "Lead.xps";
    EXPECT_EQ(own.RenamePreset(alg, Preset::eCategoryUser, "Lead", name, file, true), 0);
    EXPECT_EQ(plugin.GetSetupName().view(), "Soft");
    EXPECT_EQ(save(), ePresetFileProblem);
}

TEST(UndoCommands, StepsTakeLittleMoreThanTheirValues) {
    TestInstance instance("<P><Parameter Name=\"Knob\" ParamArraySize=\"2000\"/></P>");
    instance.Start();
    const CPublicAlg alg(instance.plugin.get());
    ASSERT_TRUE(alg.GetAlg()->GetPresetsManager());
    // Sets the counter to zero first, so that it tells the bytes of this one call.
    const auto measure = [](auto make) {
        allocatedBytes = 0;
        make();
        return size_t{allocatedBytes};
    };
    // With doubles of 8 bytes the values take 16000 bytes and the markers 8000. A parameter step
    // has to stay under 16100 bytes, a preset step under 2 * (16000 + 8000 + 6000) = 60000.
    constexpr size_t values = 2000 * sizeof(double), markers = 2000 * sizeof(int32_t);
    constexpr size_t setups = 2;
    EXPECT_LT(measure([&] { KCUndoCommandParameters(alg.GetAlg(), eUndoEdit); }), values + 100);
    EXPECT_LT(measure([&] { KCUndoCommandPreset(alg, eUndoEdit, nullptr); }),
              setups * (values + markers + 6000));
}

} // namespace
