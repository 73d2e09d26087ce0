/*
 * Tests the preset record without any preset file being read: its defaults, its copies, the
 * comparison of presets and of stores, and the extra data blocks that plug-ins attach to a setup.
 * A record holds a list of setups, and most calls on blocks name the setup they mean. Records can
 * also outlive a rename, because moves are noted centrally and each record catches up when
 * FollowMoves is called.
 */
#include "Presets/PresetInfo.h"

#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"
#include "support/TempFolder.h"

#include <gtest/gtest.h>

namespace {

using namespace Preset;

// The callers pass the result to SetPresetData and don't delete it. Each such call adds a setup to
// the preset's list.
sPresetData* NewSetup(int setup, double value = 0) {
    auto* data = new sPresetData;
    data->SetSetup(EPluginSetup(setup));
    data->m_RealWorldValues = {value};
    return data;
}

TEST(PresetInfo, StartsUnassigned) {
    const CPresetInfo preset;
    signed char sideChain = 7;
    preset.GetVST24SideChainActive(sideChain);
    // Nothing is assigned yet, so the caller's value has to stay.
    EXPECT_EQ(sideChain, 7);
    EXPECT_EQ(preset.GetPresetIndex(), size_t(-1));
    EXPECT_EQ(preset.GetResID(), -1);
    EXPECT_TRUE(preset.GetResourceType() == "Presets");
    EXPECT_TRUE(preset.GetGenericType() == KCFourCC("????"));
    // A preset without a version counts as an old one.
    EXPECT_TRUE(preset.IsStringToDoubleObsoleteVersion());
}

TEST(PresetInfo, ASetupIsFoundByItsNameOrByHavingNone) {
    // Here 0 is setup A, 1 is setup B and -1 has no name. The first setup that is A or nameless is
    // taken: {1, -1, 0} gives index 1, although a real A follows. With only B, or nothing, the
    // result is null.
    const struct {
        std::vector<int> setups;
        int found; // by a request for setup A
    } cases[] = {{{1, 0}, 1}, {{-1, 0}, 0}, {{1, -1, 0}, 1}, {{1}, -1}, {{}, -1}};
    for (const auto& [setups, found] : cases) {
        CPresetInfo preset;
        for (const int setup : setups) preset.SetPresetData(NewSetup(setup));
        EXPECT_EQ(preset.GetSetupPresetData(eSetupA),
                  found < 0 ? nullptr : preset.GetPresetDataVec()[size_t(found)]);
    }
}

/// Whoever keeps it: a window, a menu, the host or the undo history.
TEST(PresetInfo, ARecordFollowsItsPreset) {
    // All the records start in /Bank.xps and differ by name and type. The last column is the name
    // each one must have after the moves below.
    struct {
        const char *name, *type, *now;
        CPresetInfo record{CPresetsFileInfo(FM::KCStPath("/Bank.xps"))};
    } cases[] = {{"Lead", "WFlt", "Solo"},
                 {"Pad", "WFlt", "Pad"},
                 {"Solo", "WFlt", "Solo 1"}, // it was deleted
                 {"Lead", "WEqu", "Lead"},   // another plug-in has one of that name
                 {"Solo", "WEqu", "Solo"}};
    for (auto& held : cases) {
        held.record.SetPresetName(held.name);
        held.record.SetGenericType(held.type);
    }
    // "Lead" became "Solo" and took the place of an older "Solo". A record of that older one must
    // go to "Solo 1", or it would suddenly mean the renamed preset. The move counts for WFlt only,
    // so the WEqu records keep their names.
    CPresetInfo::AddMove(cases[0].record, "Solo", "Solo 1");
    // A moved file concerns every record in it, whatever its name or type. The rename above was
    // noted under the old path, so a record has to take it before it moves on to /Warm.xps.
    CPresetInfo::AddMove(FM::KCStPath("/Bank.xps"), FM::KCStPath("/Warm.xps"));
    for (auto& held : cases) {
        held.record.FollowMoves();
        EXPECT_EQ(held.record.GetPresetName().view(), held.now);
        // With a plain path on the left, this compares paths and not stores.
        EXPECT_TRUE(FM::KCStPath("/Warm.xps") == held.record);
    }
}

TEST(PresetInfo, TextsSayWhatThePresetIs) {
    CPresetInfo preset;
    // Only the exact text selects setup B; lower case falls back to index 0.
    for (const auto& [text, index] : {std::pair("SETUP_B", 1), {"setup_b", 0}, {"SETUP_A", 0}}) {
        preset.SetActiveSetup(text);
        EXPECT_EQ(preset.GetActiveSetupIndex(), index) << text;
    }
    // The limit is 11.0.0 itself, which is no longer obsolete.
    for (const auto& [text, isObsolete] :
         {std::pair("10.9.9", true), {"11.0.0", false}, {"11.0.0.5", false}}) {
        preset.SetPluginVersion(text);
        EXPECT_EQ(preset.IsStringToDoubleObsoleteVersion(), isObsolete) << text;
    }
    // The mark has to end the name; one space behind it is enough to spoil it.
    for (const auto& [text, isMidi] :
         {std::pair(" [MIDI]", true), {"Keys [MIDI]", true}, {"Keys [MIDI] ", false}}) {
        preset.SetPresetName(text);
        EXPECT_EQ(preset.IsMIDI(), isMidi) << text;
    }
    // Longer names are cut to 127 characters, and a null pointer clears the name.
    preset.SetPresetName(std::string(200, 'x').c_str());
    EXPECT_EQ(preset.GetPresetName().size(), 127u);
    preset.SetPresetName(nullptr);
    EXPECT_TRUE(preset.GetPresetName().empty());
}

TEST(PresetInfo, SectionsHaveNames) {
    for (int section = eSectionExternalFile; section <= eSectionCloud; ++section)
        EXPECT_EQ(
            CPresetInfo::ConvertCategoryTypeToPresetSection(GetPresetSectionName(EPresetSection(section))),
            section);
    // A text that matches no section gives eSectionNone, and a number without a name gives
    // "Unknown".
    EXPECT_EQ(CPresetInfo::ConvertCategoryTypeToPresetSection("user"), eSectionNone);
    EXPECT_STREQ(GetPresetSectionName(eSectionNone), "Factory");
    EXPECT_STREQ(GetPresetSectionName(EPresetSection(9)), "Unknown");
}

TEST(PresetInfo, EachWayOfCopyingKeepsSomethingElse) {
    CPresetInfo source;
    source.SetPresetName("Bright");
    source.SetShellMessage("hello");
    source.SetChosenMenuItemType(eMenuLoadFullPreset);
    source.SetExternalPresetFilePath(FM::KCStPath("/source.xps"));
    source.SetPresetData(NewSetup(0, 0.5));

    // The copy constructor copies the setups deeply but resets the chosen menu item and leaves out
    // the external path.
    const CPresetInfo copy(source);
    EXPECT_TRUE(copy.GetPresetName() == "Bright");
    EXPECT_EQ(copy.GetChosenMenuItemType(), eMenuLoadPreset);
    EXPECT_FALSE(copy.GetExternalPresetFilePath().IsValid());
    ASSERT_EQ(copy.GetPresetDataVec().size(), 1u);
    EXPECT_NE(copy.GetPresetDataVec()[0], source.GetPresetDataVec()[0]);

    CPresetInfo target;
    target.SetExternalPresetFilePath(FM::KCStPath("/target.xps"));
    // Assignment differs from the constructor: the menu choice comes along, and the target keeps
    // its own external path.
    target = source;
    EXPECT_EQ(target.GetChosenMenuItemType(), eMenuLoadFullPreset);
    EXPECT_TRUE(target.GetExternalPresetFilePath().GetPathString() == "/target.xps");
    EXPECT_EQ(target.GetPresetDataVec().size(), 1u);

    // Kept so that the check below can tell a move from a copy: TakeOver must hand on this very
    // object. The source loses its setups but not its name.
    const sPresetData* const setup = source.GetPresetDataVec()[0];
    target.TakeOver(source);
    EXPECT_EQ(target.GetPresetDataVec(), std::vector{const_cast<sPresetData*>(setup)});
    EXPECT_TRUE(source.GetPresetDataVec().empty());
    EXPECT_TRUE(source.GetPresetName() == "Bright");

    // Assigning just a store resets the name and the setups, while the shell message stays.
    target = CPresetsFileInfo(FM::KCStPath("/store.xps"));
    EXPECT_TRUE(target.GetPresetName().empty());
    EXPECT_TRUE(target.GetPresetDataVec().empty());
    EXPECT_TRUE(target.GetShellMessage() == "hello");
    EXPECT_TRUE(target.GetPathString() == "/store.xps");
}

TEST(PresetInfo, StoresAreEqualWhenTheyMayHoldTheSamePresets) {
    const TempFolder folder;
    const auto store = [&](const char* name, EPresetSection section, EPresetsFormat format = eFormatXMLFile) {
        CPresetsFileInfo info(folder.Path(name));
        info.m_Section = section;
        info.m_Format = format;
        return info;
    };
    for (const char* name : {"a.xps", "b.xps", "EQ.bundle/x", "EQ.bundle/y"}) folder.Write(name, "");
    const auto userA = store("a.xps", eSectionUser);
    EXPECT_TRUE(userA == userA);
    EXPECT_TRUE(userA != store("b.xps", eSectionUser));
    EXPECT_TRUE(userA != store("a.xps", eSectionExternalFile));
    EXPECT_TRUE(userA != store("missing.xps", eSectionUser));
    EXPECT_TRUE(store("missing.xps", eSectionUser) == userA);
    // For factory stores the path doesn't matter as long as the format is the same. With different
    // formats they are equal only inside the same bundle, as the last case shows.
    EXPECT_TRUE(store("a.xps", eSectionFactory) == store("b.xps", eSectionFactory));
    EXPECT_TRUE(store("a.xps", eSectionFactory) != store("b.xps", eSectionFactory, eFormatResource));
    EXPECT_TRUE(store("EQ.bundle/x", eSectionFactory) ==
                store("EQ.bundle/y", eSectionFactory, eFormatResource));
}

TEST(PresetInfo, ComparesTheDataOfTheActiveSetup) {
    CPresetInfo a, b;
    EXPECT_TRUE(CPresetInfo::IsSamePreset(a, b, true));
    // Gives setup A the value 1 and setup B the value 2.
    for (const double value : {1, 2}) a.SetPresetData(NewSetup(int(value) - 1, value));
    EXPECT_FALSE(CPresetInfo::IsSamePreset(a, b, true));
    // Without the data, only the descriptive fields count, and those are still equal.
    EXPECT_TRUE(CPresetInfo::IsSamePreset(a, b, false));
    // Now A differs, 1 against 7, while B has 2 in both. The result therefore changes with the
    // active setup and not with the data.
    b.SetPresetData(NewSetup(0, 7));
    b.SetPresetData(NewSetup(1, 2));
    EXPECT_FALSE(CPresetInfo::IsSamePreset(a, b, true));
    a.SetActiveSetup("SETUP_B");
    b.SetActiveSetup("SETUP_B");
    EXPECT_TRUE(CPresetInfo::IsSamePreset(a, b, true));
    // Index 1 is setup B, the active one, so its additional XML counts as a difference.
    b.GetPresetDataVec()[1]->m_PluginSpecificXMLData.Add("Extra");
    EXPECT_FALSE(CPresetInfo::IsSamePreset(a, b, true));
    // The group is compared even when the data isn't.
    b.SetGroupType("Drums");
    EXPECT_FALSE(CPresetInfo::IsSamePreset(a, b, false));
}

class PluginData : public testing::Test {
protected:
    PluginData() {
        preset.SetPresetData(NewSetup(0));
        preset.SetPresetData(NewSetup(1));
    }
    int Add(const char* name, int id, EPluginSetup setup = eSetupA, const std::string& text = "text",
            EPluginSpecificDataTypes type = eBufferString) {
        return preset.AddPluginSpecifcData(text.data(), text.size(), KCFixedString<63>(name), id, type, setup,
                                           eKeepEndianity);
    }

    CPresetInfo preset;
};

TEST_F(PluginData, IsAddedFoundAndRemoved) {
    EXPECT_EQ(Add("curve", 3), 0);
    // The ID must be unique within a setup, and the name needn't be: "curve" may come again with
    // ID 4, or with ID 3 in setup B.
    EXPECT_EQ(Add("other", 3), eDuplicatePluginSpecificTag);
    EXPECT_EQ(Add("curve", 3, eSetupB), 0);
    EXPECT_EQ(Add("curve", 4), 0);
    EXPECT_EQ(preset.GetNumPluginSpecificData(eSetupA), 2);

    // Two blocks are called "curve". The search by name gives the first, while the index map holds
    // the last.
    EXPECT_EQ(preset.FindPluginSpecific_Tag("curve", eSetupA)->GetID(), 3);
    EXPECT_EQ(preset.GetPluginSpecificIndexMap(eSetupA).at("curve"), 1);
    // SetID doesn't check for duplicates, so both blocks now have ID 3, and the search by ID gives
    // the later one.
    preset.FindPluginSpecific_Index(1, eSetupA)->SetID(3);
    EXPECT_EQ(preset.FindPluginSpecific_Tag(3, eSetupA), preset.FindPluginSpecific_Index(1, eSetupA));
    // Just outside both ends, as there are two blocks.
    for (const int index : {-1, 2}) {
        EXPECT_EQ(preset.FindPluginSpecific_Index(index, eSetupA), nullptr);
        EXPECT_EQ(preset.RemovePluginSpecificData(index, eSetupA), eDeletePluginSpecifcFailed);
    }
    EXPECT_EQ(preset.RemovePluginSpecificData(0, eSetupA), 0);
    EXPECT_EQ(preset.GetNumPluginSpecificData(eSetupA), 1);
    EXPECT_EQ(preset.GetNumPluginSpecificData(eSetupB), 1);

    CPresetInfo withoutSetups;
    EXPECT_EQ(withoutSetups.AddPluginSpecifcData("x", 1, KCFixedString<63>("x"), 1, eBufferString, eSetupA,
                                                 eKeepEndianity),
              0);
}

TEST_F(PluginData, CarriesDescriptorsAndMenuTexts) {
    Add("curve", 3);
    EXPECT_EQ(preset.AddPluginSpecifcDescriptor_Tag("curve", "unit", "dB", eSetupA), 0);
    // Adding the same key again succeeds, but a lookup still gives the first value, "dB".
    EXPECT_EQ(preset.AddPluginSpecifcDescriptor_Tag(3, "unit", "Hz", eSetupA), 0);
    EXPECT_EQ(preset.AddPluginSpecifcDescriptor_Index(1, "unit", "dB", eSetupA), ePluginSpecifcNotExisting);
    EXPECT_TRUE(preset.GetPluginSpecificDescriptor_Tag("unit", 3, eSetupA) == "dB");
    EXPECT_TRUE(preset.GetPluginSpecificDescriptor_Index("none", 0, eSetupA).empty());
    // The block's name serves as the menu text until another is set.
    EXPECT_TRUE(preset.GetPluginSpecificMenuItemString_Index(0, eSetupA) == "curve");
    EXPECT_EQ(preset.SetPluginSpecificMenuItemString_Index(0, "The curve", eSetupA), 0);
    EXPECT_TRUE(preset.GetPluginSpecificMenuItemString_Index(0, eSetupA) == "The curve");
}

TEST_F(PluginData, IsGivenInTheFormsOfItsType) {
    Add("text", 1, eSetupA, std::string(40, 'x'));
    Add("numbers", 2, eSetupA, std::string(8, 'x'), eBufferLong);
    preset.AddPluginSpecifcData(new XML::CXMLElement("Curve"), 0, KCFixedString<63>("xml"), 3, eXMLObject,
                                eSetupA, eKeepEndianity);
    KCFixedString<15> text;
    Utils::KCStMemObj block;
    XML::CXMLElement* element = nullptr;
    char buffer[8] = "before";

    EXPECT_EQ(preset.GetPluginSpecificData_Tag("text", text, eSetupA), 0);
    // The 40 characters are cut to what fits, and the call still reports success.
    EXPECT_EQ(text.size(), 15u);
    EXPECT_EQ(preset.GetPluginSpecificData_Tag("numbers", text, eSetupA), eDataFormatNotSupported);
    EXPECT_EQ(preset.GetPluginSpecificData_Tag("numbers", block, eSetupA), 0);
    EXPECT_EQ(block.GetPtrSize(), 8u);
    EXPECT_EQ(preset.GetPluginSpecificData_Index(2, block, eSetupA), eDataFormatNotSupported);
    // Asking a text block for an element returns 0 but gives null, so a caller must check the
    // pointer and not just the result.
    EXPECT_EQ(preset.GetPluginSpecificData_Tag(1, element, eSetupA), 0);
    EXPECT_EQ(element, nullptr);
    EXPECT_EQ(preset.GetPluginSpecificData_Tag(3, element, eSetupA), 0);
    EXPECT_TRUE(element->m_Name == "Curve");
    EXPECT_EQ(preset.GetPluginSpecificData_Tag("none", block, eSetupA), ePluginSpecifcNotExisting);
    // One byte too few for the 8 in the block. Nothing is copied then, not even a part.
    EXPECT_EQ(preset.GetPluginSpecificData_Tag("numbers", buffer, 7, eSetupA), eBuffSizeToSmall);
    EXPECT_STREQ(buffer, "before");
    EXPECT_EQ(preset.GetPluginSpecificData_Tag("numbers", buffer, 8, eSetupA), 0);
    // Compared by length, because the 8 bytes fill the buffer and leave no room for a terminator.
    EXPECT_EQ(std::string(buffer, 8), std::string(8, 'x'));
}

TEST_F(PluginData, ComesBackFromCompression) {
    // An even size, one that isn't a multiple of four and so leaves a rest when bytes are swapped
    // in groups, and the smallest.
    for (const size_t size : {1000, 1003, 1}) {
        for (const EEndianityCorrection correction : {eKeepEndianity, eSwapEndianity}) {
            std::string data(size, 0);
            for (size_t i = 0; i < size; ++i) data[i] = char(i * i);
            // Without this the ID 1 of the last round would be refused as a duplicate.
            preset.GetPresetDataVec()[0]->ClearPluginSpecific();
            preset.AddPluginSpecifcData(data.data(), size, KCFixedString<63>("zip"), 1, eCompressedBase64,
                                        eSetupA, correction);
            // Five bytes more than needed; they must still be "?" afterwards, so only the real
            // size is written.
            std::string out(size + 5, '?');
            EXPECT_EQ(preset.GetPluginSpecificData_Tag(1, out.data(), out.size(), correction, eSetupA), 0);
            EXPECT_EQ(out, data + "?????");

            // For size 1 this is an empty buffer, which has to be refused as well.
            std::string small(size - 1, '?');
            EXPECT_EQ(preset.GetPluginSpecificData_Tag(1, small.data(), small.size(), correction, eSetupA),
                      eBuffSizeToSmall);
            EXPECT_EQ(small, std::string(size - 1, '?'));

            // A reference to the stored block itself, so resizing it damages the data that the
            // next calls read.
            Utils::KCStMemObj& compressed = preset.FindPluginSpecific_Index(0, eSetupA)->GetData();
            // First the last byte is missing, then everything. Both must be noticed before
            // anything reaches the caller's buffer.
            for (const uint64_t left : {compressed.GetPtrSize() - 1, uint64_t{0}}) {
                compressed.ResizePtr(left);
                std::string damaged(size + 5, '?');
                EXPECT_EQ(
                    preset.GetPluginSpecificData_Tag(1, damaged.data(), damaged.size(), correction, eSetupA),
                    eDataFormatNotSupported);
                EXPECT_EQ(damaged, std::string(size + 5, '?'));
            }
        }
    }
}

} // namespace
