/*
 * Checks how presets travel in the chunk that a host stores with its project. Two instances are
 * built from the same resources: the first usually gives the chunk and the other restores it,
 * after which values, setups, the open file and stepping through presets are compared. Other tests
 * ask whether a stored preset has changed, whether an open window shows it, and whether two blocks
 * share a tag and an ID. The helpers work on whole chunks as strings, so a test can also pass in
 * text of its own.
 */
#include "Core/MemObj.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PluginSpecific.h"
#include "support/PresetsManagerCase.h"

#include <atomic>
#include <thread>

namespace {

using namespace Preset;
using testing::HasSubstr;

class PresetsManagerChunks : public PresetsManagerCase {
protected:
    PresetsManagerChunks() {
        // The presets can be told apart by their first parameter: P1 has 1, P2 has 2 and Bass has
        // 1. The tests below rely on these numbers.
        WritePresets("E.xps", {"P1", "P2"});
        WritePresets(userFolder + "Bass.xps", {"Bass"});
    }

    CPresetsManager& Get(const TestInstance& of) const { return *of.plugin->GetPresetsManager(); }
    // Copies the chunk into a string by its size, since the memory object ends with this function.
    // EXPECT is used because ASSERT can't stand in a function that returns a value.
    std::string Chunk(const TestInstance& of) const {
        Utils::KCStMemObj chunk;
        EXPECT_EQ(of.plugin->GetChunk(uint32_t(KCFourCC("XPst")), chunk, true), 0);
        return {static_cast<const char*>(chunk.GetPtr()), chunk.GetPtrSize()};
    }
    int Restore(const std::string& chunk) const {
        return other.plugin->SetChunk(uint32_t(KCFourCC("XPst")),
                                      Utils::KCStConstMemObj(chunk.data(), chunk.size()));
    }
    // Changes the first parameter and passes on the buffers that this yields; they have to be sent
    // and freed by the second call.
    static void Turn(const TestInstance& of, double gain) {
        KTBuffers* chain = of.plugin->UpdateParamRealWorld(0, gain);
        of.plugin->SendAndFreeBuffers(chain, 0, false);
    }
    /// As the host's project has it.
    bool IsChanged(const std::string& chunk) const {
        CPresetInfo restored;
        CPresetAPI::SetPresetChunk(alg, restored, Utils::KCStConstMemObj(chunk.data(), chunk.size()));
        restored.m_Section = eSectionHostPresetChunk;
        return Get(instance).IsChangedPresetExists(alg, restored);
    }

    // Starts in its constructor, so the instance is already running when the members after it are
    // made.
    struct Other : TestInstance {
        Other(const std::string& params, const std::string& alg) : TestInstance(params, alg) { Start(); }
    };
    // Takes the resources of the first instance, so that both have the same parameters and a chunk
    // of one fits the other.
    Other other{instance.bundle.Read("ParamXML/1000.xml"), instance.bundle.Read("AlgXML/1001.xml")};
    const CPublicAlg otherAlg{other.plugin.get()};
};

/// Saving doesn't wait for whoever holds the instance for long.
TEST_F(PresetsManagerChunks, AProjectIsSavedWhileAnotherThreadOpensFiles) {
    std::atomic<bool> isLocked = false, isOver = false;
    std::thread user([&] {
        // Held until isOver is set, so the main thread can't get this lock while it asks for the
        // chunk.
        const KCAlgorithmLocker lock(*instance.plugin);
        const CPresetInfo files[] = {Record("E.xps"),
                                     Record("A much longer name than that of the other.xps")};
        // Set after the lock has been taken and the records made, so the wait below ends with the
        // lock surely held.
        isLocked = true;
        while (!isOver)
            for (const CPresetsFileInfo& file : files) Get(instance).SetUserExternalPresetsFile(alg, file);
    });
    while (!isLocked) std::this_thread::yield();
    // If this waited for the lock it would never return, because isOver is set after it. It must
    // not be an ASSERT either: leaving the test before the join would destroy a running thread and
    // end the program.
    EXPECT_THAT(Chunk(instance), HasSubstr("PresetChunkXMLTree"));
    isOver = true;
    user.join();
}

TEST_F(PresetsManagerChunks, AProjectReplacesThePresetsOfBothSetups) {
    CPresetsManager& manager = Get(other);
    manager.RenewUserMenuPresets(otherAlg);
    other.plugin->ToggleActiveSetup(eSetupB);
    ASSERT_EQ(manager.LoadUserMenuPresetToPluginByName(otherAlg, "Bass"), 0);
    // Setup B is inactive when the project arrives, and its preset must be replaced nevertheless.
    other.plugin->ToggleActiveSetup(eSetupA);
    EXPECT_EQ(Restore(Chunk(instance)), 0);
    other.plugin->ToggleActiveSetup(eSetupB);
    EXPECT_TRUE(other.plugin->GetSetupName().empty());
    // If Bass still counted as the preset of setup B, this would save over the user's file.
    EXPECT_NE(manager.SaveMenu_SaveActiveSetup(otherAlg), 0);
}

TEST_F(PresetsManagerChunks, AProjectThatNeverHadASideChainSwitchesItOff) {
    other.plugin->ChangeSideChainActive(1); // by the user's default preset
    EXPECT_EQ(Restore(Chunk(instance)), 0);
    EXPECT_FALSE(other.plugin->IsSideChainActive());
}

TEST_F(PresetsManagerChunks, TheProjectKeepsBothSetupsAndTheOpenFile) {
    instance.plugin->ToggleActiveSetup(eSetupB);
    ASSERT_EQ(Get(instance).UserExternalPresetFile_Open(alg, folder.Path("E.xps")), 0);
    Turn(instance, 5);
    instance.plugin->ToggleActiveSetup(eSetupA);
    // The setups get opposite values, 5 in B and -5 in A, so that a mix-up would show after the
    // restoring.
    Turn(instance, -5);
    instance.plugin->ToggleActiveSetup(eSetupB);
    const std::string chunk = Chunk(instance);
    for (const char* part : {"<PresetChunkXMLTree version=\"2\">", "<ReadOnly>true</ReadOnly>",
                             "<LoadMenuCategory>ExternalFile</LoadMenuCategory>", "SETUP_B", "E.xps"})
        EXPECT_THAT(chunk, HasSubstr(part));

    EXPECT_EQ(Restore(chunk), 0);
    EXPECT_EQ(other.plugin->GetActiveSetup(), eSetupB);
    EXPECT_EQ(other.plugin->GetParamRealWorld(0), 5);
    EXPECT_THAT(Chunk(other), HasSubstr("E.xps"));
    // Steps go by the preset in the file and not by the changed value 5: from P1 on to P2 with 2,
    // then round to P1 with 1.
    for (const double gain : {2, 1}) { // it was saved with the first one
        EXPECT_EQ(Get(other).LoadPresetFromCurrentPresetSection(otherAlg, true), 0);
        EXPECT_EQ(other.plugin->GetParamRealWorld(0), gain);
    }
    other.plugin->ToggleActiveSetup(eSetupA);
    EXPECT_EQ(other.plugin->GetParamRealWorld(0), -5);
}

TEST_F(PresetsManagerChunks, APresetIsFoundAgainUnderAnotherTitle) {
    // The title in SetupName differs from the preset's name. The plug-in shows the title, but the
    // place in the file has to be found by P1.
    const std::string titled = "<Preset Name='P1'><PresetData SetupName='Title'/></Preset>";
    Write("T.xps",
          titled + "<Preset Name='P2'><PresetData/></Preset><Preset Name='P3'><PresetData/></Preset>");
    ASSERT_EQ(Get(instance).UserExternalPresetFile_Open(alg, folder.Path("T.xps")), 0);
    EXPECT_EQ(Restore(Chunk(instance)), 0);
    EXPECT_TRUE(other.plugin->GetSetupName() == "Title");
    // P1 is the first of three, so a step back goes round to P3, and the next one to P2.
    EXPECT_EQ(Get(other).LoadPresetFromCurrentPresetSection(otherAlg, false), 0);
    EXPECT_TRUE(other.plugin->GetSetupName() == "P3");
    EXPECT_EQ(Get(other).LoadPresetFromCurrentPresetSection(otherAlg, false), 0);
    EXPECT_TRUE(other.plugin->GetSetupName() == "P2");
}

TEST_F(PresetsManagerChunks, WhatCannotBeReadChangesNothing) {
    Get(other).RenewUserMenuPresets(otherAlg);
    Get(other).LoadUserMenuPresetToPluginByName(otherAlg, "Bass");
    // In turn: nothing, no XML, no preset inside, a preset of another type, and one that claims to
    // come from an open file but names no path.
    for (const char* chunk :
         {"", "no document", "<A/>", "<A><Preset Name='x' GenericType='ZZZZ'/></A>",
          "<A><Preset Name='x'><PresetHeader><LoadMenuCategory>ExternalFile</LoadMenuCategory>"
          "</PresetHeader></Preset></A>"}) {
        EXPECT_NE(Restore(chunk), 0) << chunk;
        EXPECT_TRUE(Get(other).GetCurrentPreset().GetPresetName() == "Bass");
        EXPECT_EQ(Get(other).GetCurrentPreset().m_Section, eSectionUser);
    }
    // The value of Bass, which none of the failed attempts has touched.
    EXPECT_EQ(other.plugin->GetParamRealWorld(0), 1);
}

TEST_F(PresetsManagerChunks, AStoredPresetMayHaveChangedSince) {
    Get(instance).RenewUserMenuPresets(alg);
    ASSERT_EQ(Get(instance).LoadUserMenuPresetToPluginByName(alg, "Bass"), 0);
    EXPECT_FALSE(IsChanged(Chunk(instance)));
    Turn(instance, 7);
    EXPECT_TRUE(IsChanged(Chunk(instance)));

    const std::string start =
        "<A><Preset Name='Bass'><PresetHeader><ActiveSetup>SETUP_B</ActiveSetup></PresetHeader>";
    // A record without data has nothing that could differ, whatever setup its header names. With
    // data, its 3 stands against the 1 in the file and counts as a change.
    EXPECT_FALSE(IsChanged(start + "</Preset></A>"));
    EXPECT_TRUE(IsChanged(
        start + "<PresetData><Parameters Type='RealWorld'>3 0</Parameters></PresetData></Preset></A>"));
}

TEST_F(PresetsManagerChunks, AnOpenWindowShowsTheChange) {
    Get(instance).RenewUserMenuPresets(alg);
    Get(instance).LoadUserMenuPresetToPluginByName(alg, "Bass");
    // Taken before the turn, so there is one chunk that matches the file and, later, one that
    // doesn't.
    const std::string asStored = Chunk(instance);
    Turn(instance, 7);
    other.bundle.Write("GUIXML/1000.xml", "<GUITree version=\"4\"/>");
    auto* gui = new CStandardGUI_X(other.container, "Primary");
    gui->InitGui(other.plugin.get(), KCResKey("GUIXML", 1000));
    gui->FinishCreate();
    // The window has to be known to the plug-in before a chunk is restored, or it couldn't be told
    // of the change.
    other.plugin->SetGUIPointer("Primary", gui);
    // The chunk that matches comes first, so the flag is seen to be off before the second one
    // turns it on.
    EXPECT_EQ(Restore(asStored), 0);
    EXPECT_FALSE(gui->IsPresetModified(eSetupA));
    EXPECT_EQ(Restore(Chunk(instance)), 0);
    EXPECT_TRUE(gui->IsPresetModified(eSetupA));
    other.plugin->DisposeAdditionalGUIs();
}

TEST_F(PresetsManagerChunks, BlocksOfOneTagAreFound) {
    CPresetInfo& preset = *presets.emplace_back(new CPresetInfo);
    preset.SetPresetData(new sPresetData);
    for (const int id : {1, 2})
        preset.AddPluginSpecifcData("x", 1, KCFixedString<7>("c"), id, eBufferString, eSetupA,
                                    eKeepEndianity);
    EXPECT_EQ(Get(instance).PresetsSanityCheck(presets, false), 0);
    // One tag with the IDs 1 and 2 is in order. Once the second block has the ID 1 as well, the
    // check returns 1.
    preset.GetPresetDataVec()[0]->m_PluginSpecific[1]->SetID(1);
    EXPECT_EQ(Get(instance).PresetsSanityCheck(presets, false), 1);
}

} // namespace
