/*
 * Sends parameter values and link laws into a preset and back, and checks what happens with
 * unknown setups, missing blocks and odd counts. The fixture's preset has data for setups A and B,
 * and two parameters get known values in B, so a test can save them, change them and see what a
 * load brings back. Blocks are addressed in two ways: saving gives them a tag, while loading goes
 * by their position in the setup.
 */
#include "Presets/PresetParams.h"

#include "Core/MemObj.h"
#include "Params/Param.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetGroup.h"
#include "support/PresetCase.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetParams : public PresetCase {
protected:
    PresetParams() {
        for (const int setup : {eSetupA, eSetupB}) {
            auto* data = new sPresetData;
            data->SetSetup(EPluginSetup(setup));
            // Set to true at the start, so that a later false shows that a load has really taken
            // values.
            data->SetLoadParams(true);
            preset.SetPresetData(data);
        }
        preset.SetPluginVersion("13.0.0.0");
        params[0].SetRealWorldAndUpdate(1.5, eSetupB);
        params[1].SetRealWorldAndUpdate(0.75, eSetupB);
    }
    std::vector<double> Values(EPluginSetup setup) const {
        return {params[0].dRealWorld[setup], params[1].dRealWorld[setup]};
    }

    std::vector<sCONTROL_PARAM>& params = *instance.plugin->GetParamVector();
    CPresetInfo preset;
    // Selections of parameters by index: -2 stands for all of them and -1 for none.
    const int all[1] = {-2}, none[1] = {-1};
};

TEST_F(PresetParams, ValuesGoByName) {
    EXPECT_EQ(SaveParamsToPreset(&preset, params, 2, 0, eSetupB), 0);
    EXPECT_TRUE(preset.GetPluginSpecificDescriptor_Index("Gain", 0, eSetupB) == "1.5000000000");
    EXPECT_TRUE(preset.GetPluginSpecificName_Index(0, eSetupB) == "Internal Params");
    // Sets the live values to zero, so whatever differs from zero afterwards came out of the
    // preset.
    for (sCONTROL_PARAM& param : params) param.SetRealWorldAndUpdate(0, eSetupB);

    EXPECT_EQ(LoadParamsFromPreset(&preset, params, 2, 0, none, eSetupB), 0);
    EXPECT_TRUE(preset.GetPresetDataVec()[0]->LoadParams());
    // Index 77 doesn't exist and is skipped. Gain isn't selected and keeps its zero, which also
    // shows that the load with none before this changed nothing.
    const int second[] = {1, 77};
    EXPECT_EQ(LoadParamsFromPreset(&preset, params, 2, 0, second, eSetupB), 0);
    EXPECT_THAT(Values(eSetupB), ElementsAre(0, 0.75));
    EXPECT_FALSE(preset.GetPresetDataVec()[0]->LoadParams());
    // The count may be larger than the number of parameters, as 1000 is here with two of them.
    EXPECT_EQ(LoadParamsFromPreset(&preset, params, 1000, 0, all, eSetupB), 0);
    EXPECT_THAT(Values(eSetupB), ElementsAre(1.5, 0.75));
    // Loading brings the state in line as well as the real-world value.
    EXPECT_EQ(params[0].dState[eSetupB], 575);

    // A tag that the setup has already: the block gets both sets.
    EXPECT_EQ(SaveParamsToPreset(&preset, params, 99, 0, eSetupB), 0);
    EXPECT_EQ(preset.GetNumPluginSpecificData(eSetupB), 1);
}

TEST_F(PresetParams, WhatDoesNotExistTouchesNothing) {
    const std::vector<double> before = Values(eSetupA);
    // These lie outside the setups A and B. Saving reports that as an error, whereas loading
    // returns 0 and leaves the values as they were.
    for (const int setup : {-1, 2}) {
        EXPECT_EQ(SaveParamsToPreset(&preset, params, 2, 0, EPluginSetup(setup)), ePluginSpecifcNotExisting);
        EXPECT_EQ(LoadParamsFromPreset(&preset, params, 2, 0, all, EPluginSetup(setup)), 0);
        EXPECT_EQ(LoadAllParamsFromPreset(&preset, params, 2, 0, nullptr, EPluginSetup(setup)), 0);
    }
    EXPECT_EQ(LoadParamsFromPreset(&preset, params, 2, 0, nullptr, eSetupA), 0);
    EXPECT_EQ(SaveSpecificParamsToPreset(&preset, params, 0, 0, eSetupA, nullptr, 2), ePresetInfoNotFound);
    EXPECT_EQ(preset.GetNumPluginSpecificData(eSetupA), 0);
    EXPECT_TRUE(preset.GetPresetDataVec()[0]->LoadParams());
    EXPECT_EQ(LoadAllParamsFromPreset(&preset, params, 99, 5, nullptr, eSetupA), 0); // there is no block 5
    EXPECT_EQ(Values(eSetupA), before);
}

TEST_F(PresetParams, ATextShowsChosenValues) {
    EXPECT_EQ(SaveSpecificParamsToPreset(&preset, params, 0, 4, eSetupB, all, 2), 0);
    KCFixedString<255> text;
    EXPECT_EQ(preset.GetPluginSpecificData_Tag(4, text, eSetupB), 0);
    // Names are padded to seven characters and values have six decimals.
    EXPECT_STREQ(text.c_str(),
                 "\nParams size: 2\n\t\t{\tGain   , 1.500000,\t}\t,\n\t\t{\tQ      , 0.750000,\t}\t,\n");
    // A used tag is refused here, unlike in SaveParamsToPreset, which accepts it.
    EXPECT_EQ(SaveSpecificParamsToPreset(&preset, params, 0, 4, eSetupB, all, 2),
              eDuplicatePluginSpecificTag);

    // Selects Gain 10000 times. At 27 characters a line that would be 270000, so the text has to
    // stop at its limit of 100000, less than one line short of it.
    const std::vector<int> often(10000, 0);
    EXPECT_EQ(SaveSpecificParamsToPreset(&preset, params, 0, 5, eSetupB, often.data(), often.size()), 0);
    const size_t size = preset.FindPluginSpecific_Tag(5, eSetupB)->GetDataSize();
    EXPECT_LE(size, 100000u); // whole lines only
    EXPECT_GT(size, 100000u - 40);
}

TEST_F(PresetParams, LinkLawsHaveTheStatesThatTheyReallyHave) {
    std::vector<LinkLawsConn> laws{{3, -4, {0, 500, 1000}, {1000, 500, 0}}, {5, 6, {1}, {2}}};
    EXPECT_EQ(SaveLinklawToPreset(&preset, 5, eSetupA, laws), 0);
    // Each law gets a block of its own with tags counting up from 5, so the second one has tag 6
    // and slot 1.
    EXPECT_TRUE(preset.GetPluginSpecificDescriptor_Tag("SlotIndex", 6, eSetupA) == "1");

    std::vector<LinkLawsConn> loaded;
    EXPECT_EQ(LoadLinklawFromPreset(&preset, 0, eSetupA, loaded), 0);
    ASSERT_EQ(loaded.size(), 1u);
    EXPECT_EQ(loaded[0].m_SourceParam, 3);
    EXPECT_EQ(loaded[0].m_TargetParam, -4);
    EXPECT_THAT(loaded[0].m_SourceStates, ElementsAre(0, 500, 1000));
    EXPECT_THAT(loaded[0].m_TargetStates, ElementsAre(1000, 500, 0));
    // There is no block at position 9, so the load succeeds without adding a law.
    EXPECT_EQ(LoadLinklawFromPreset(&preset, 9, eSetupA, loaded), 0);
    EXPECT_EQ(loaded.size(), 1u);

    // NumPoints counts source and target values together. 5 gives two whole pairs, 2000000000 is
    // held to the six doubles that exist and gives three, and a negative or empty text gives none.
    for (const auto& [said, states] : {std::pair("2000000000", 3u), {"5", 2u}, {"-5", 0u}, {"", 0u}}) {
        CPresetInfo other;
        other.SetPresetData(new sPresetData);
        const double data[6] = {};
        other.AddPluginSpecifcData(data, sizeof data, KCFixedString<63>("Source/Target States"), 0,
                                   eBufferDouble, eSetupA, eKeepEndianity);
        other.AddPluginSpecifcDescriptor_Index(0, "NumPoints", said, eSetupA);
        // Emptied in each round, so loaded[0] is the law just read. It exists even when it has no
        // states.
        loaded.clear();
        EXPECT_EQ(LoadLinklawFromPreset(&other, 0, eSetupA, loaded), 0);
        EXPECT_EQ(loaded[0].m_SourceStates.size(), states) << said;
        EXPECT_EQ(loaded[0].m_TargetStates.size(), states) << said;
    }
}

} // namespace
