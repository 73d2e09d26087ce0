/*
 * Builds nested preset groups and checks who owns what: copies have their own presets, while
 * AddSubGroup and TakeOver empty the source. Another test names a group after its file, without
 * folder and extension.
 */
#include "Presets/PresetGroup.h"

#include "Presets/PresetInfo.h"

#include <gtest/gtest.h>

namespace {

using Preset::SPresetGroupDesc;

SPresetGroupDesc Group(const char* name, int presets) {
    SPresetGroupDesc group;
    group.m_GroupName = name;
    while (presets--) group.m_Presets.push_back(new Preset::CPresetInfo);
    return group;
}

TEST(PresetGroup, CopiesAreDeepAndMovesEmptyTheSource) {
    SPresetGroupDesc drums = Group("Drums", 0);
    for (const char* name : {"Kick", "Snare"}) {
        SPresetGroupDesc group = Group(name, 3);
        EXPECT_EQ(drums.AddSubGroup(group).m_Presets.size(), 3u);
        EXPECT_TRUE(group.m_GroupName.empty());
        EXPECT_TRUE(group.m_Presets.empty());
    }
    {
        SPresetGroupDesc copy = Group("Old", 1);
        copy = drums;
        ASSERT_EQ(copy.m_SubGroups.size(), 2u);
        EXPECT_NE(copy.m_SubGroups[1].m_Presets[2], drums.m_SubGroups[1].m_Presets[2]);
    }
    // The copy is gone by now. Had it shared its presets, this one would have been deleted with
    // it.
    drums.m_SubGroups[1].m_Presets[2]->SetPresetName("still there");

    // The source is part of what gets replaced, so its contents must be saved before the old
    // subgroups go.
    drums.TakeOver(drums.m_SubGroups[1]); // a group that ends with its new owner's old ones
    EXPECT_TRUE(drums.m_GroupName == "Snare");
    EXPECT_EQ(drums.m_Presets.size(), 3u);
    EXPECT_TRUE(drums.m_SubGroups.empty());
}

TEST(PresetGroup, IsNamedAfterItsFile) {
    SPresetGroupDesc group;
    group.SetGroupName(FM::KCStPath("/presets/Drums.xps"));
    EXPECT_TRUE(group.m_GroupName == "Drums");
}

} // namespace
