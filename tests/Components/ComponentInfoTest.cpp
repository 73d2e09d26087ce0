/*
 * Checks the description of a plug-in component and the list that holds such descriptions. One
 * test sends a description through XML and back and shows which fields its two comparisons look
 * at. Another takes a list through adding, filtering, sorting, searching and removing, where each
 * step builds on the order left by the one before. The last covers the channel suffixes added to
 * names, first on single strings and then through a list.
 */
#include "Components/ComponentInfo.h"

#include "support/XMLText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

KelvoComponentInfo Component(const char* name, const char* subType, const char* type = "????") {
    KelvoComponentInfo info;
    info.shortName = name;
    info.componentSubType = subType;
    info.componentType = type;
    return info;
}

std::vector<std::string> Names(KCKelvoComponentInfoList& list) {
    std::vector<std::string> names;
    for (const KelvoComponentInfo& info : list.GetCompInfoVec())
        names.push_back(info.shortName.c_str() + std::string("/") +
                        FourCCToString(info.componentSubType).c_str());
    return names;
}

TEST(ComponentInfo, ComesBackFromItsElement) {
    XML::CXMLElement element("KelvoComponentInfo");
    Write_KelvoComponentInfo_ToXML(KelvoComponentInfo(), &element);
    std::vector<std::string> children;
    for (const XML::CXMLElement* child : element.m_SubElements)
        children.push_back(child->m_Name.c_str() + std::string("=") + child->m_Text);
    // Fixes the order of the children and the text of the default values. Of the class ID just the
    // start of the line is compared.
    EXPECT_THAT(children,
                ElementsAre("PluginType=KelvoPlugin", "pluginFilePath=", "componentType=????",
                            "componentSubType=????", "componentAffiliation=ksKV",
                            "shortName=", "pluginInternalVersion=0.0.0.0", "pluginAPIVersion=0.0.0.0",
                            "ePluginInstanceType=eInitPlugin", "compProcCodeDesc=", "vendorName=Kelvo",
                            "categoryName=", testing::StartsWith("VST_class_ID="),
                            "pluginExternalVersion=0.0.0.0", "AudioSuiteDisabledHandle=true"));

    // The values differ from the defaults, so a field lost on the way through XML would show up as
    // its default in read.
    KelvoComponentInfo info = Component("Warm Filter", "WFlM", "ofPI"), read;
    info.PluginType = KPAPIShell;
    info.pluginFilePath = FM::KCStPath("/plug-ins/Warm.bundle");
    info.pluginInternalVersion = "2.5.0.17";
    info.ePluginInstanceType = eInitPluginForTest;
    info.VST_class_ID = KC16BytesID("0123456789abcdef");
    info.compProcCodeDesc.Outputs() = 2;
    info.AudioSuiteDisabledHandle = false;
    XML::CXMLElement written("KelvoComponentInfo");
    Read_KelvoComponentInfo_FromXML(Write_KelvoComponentInfo_ToXML(info, &written), read);
    EXPECT_TRUE(read == info);
    // Compared separately because operator== ignores the channel description, as the changed
    // output count below shows.
    EXPECT_TRUE(read.compProcCodeDesc == info.compProcCodeDesc);

    read.categoryName = "EQ";
    read.compProcCodeDesc.Outputs() = 1;
    EXPECT_TRUE(read == info);
    // The affiliation counts for operator== but not for CompareForCachePurpose, which looks at
    // baseShortName instead.
    read.componentAffiliation = "arti";
    EXPECT_FALSE(read == info);
    EXPECT_TRUE(read.CompareForCachePurpose(info));
    read.baseShortName = "Warm";
    EXPECT_FALSE(read.CompareForCachePurpose(info));
    EXPECT_STREQ(KelvoComponentInfo::TypeToString(KPAPIShell).c_str(), "UnknownType");
}

TEST(ComponentInfo, ListsKeepTheirOrderUntilSorted) {
    KCKelvoComponentInfoList list, others;
    list.Add(Component("X", "xxxx"));
    others.Add(Component("Y", "yyyy", "ofPI"));
    others.Add(Component("Z", "zzzz"));
    // A single component is appended, but a whole list goes in front as a block and keeps its own
    // order.
    list.Add(others);
    EXPECT_THAT(Names(list), ElementsAre("Y/yyyy", "Z/zzzz", "X/xxxx"));
    // Adding a list to itself must double it, 3 to 6, without running on over the entries it is
    // adding.
    list.Add(list);
    EXPECT_EQ(list.GetNumComponents(), 6u);
    EXPECT_EQ(list.FilterOut("none"), 0u);
    // FilterOut matches the type, not the subtype, and returns how many it removed: X and Z, each
    // present twice.
    EXPECT_EQ(list.FilterOut("????"), 4u);
    EXPECT_THAT(Names(list), ElementsAre("Y/yyyy", "Y/yyyy"));

    list.Clear();
    EXPECT_EQ(list.GetKelvoComponentIndex("aaaa"), 0xFFFFFFFFu);
    for (const auto& [name, subType] : {std::pair("B", "aaaa"), {"A", "zzzz"}, {"A", "aaaa"}})
        list.Add(Component(name, subType, "ofPI"));
    // Sorts by name and then by subtype, so A/zzzz comes before B/aaaa.
    list.Sort();
    EXPECT_THAT(Names(list), ElementsAre("A/aaaa", "A/zzzz", "B/aaaa"));
    KelvoComponentInfo found = Component("before", "????");
    // Type and subtype must both match. On failure the output argument keeps its old content.
    EXPECT_EQ(list.GetKelvoComponentInfo("ofPX", "zzzz", found), -8006);
    EXPECT_STREQ(found.shortName.c_str(), "before");
    EXPECT_EQ(list.GetKelvoComponentInfo("ofPI", "zzzz", found), 0);
    EXPECT_STREQ(found.shortName.c_str(), "A");

    XML::CXMLElement element("List");
    list.WriteToXML(&element);
    // A child of another name must be skipped when the list is read.
    element.Add("Other");
    others.Clear();
    others.ReadFromXML(&element);
    EXPECT_EQ(Names(others), Names(list));

    // Removes the first match only, A/aaaa, and leaves B/aaaa. The next two calls change nothing:
    // no entry has that subtype, and index 2 is past the end of the two that are left.
    list.RemoveSubComponentInfo("aaaa");
    list.RemoveSubComponentInfo("none");
    list.RemoveKelvoComponentInfo(2);
    EXPECT_THAT(Names(list), ElementsAre("A/zzzz", "B/aaaa"));
    // Moves each subtype character on by one, where 0 follows z: aaaa becomes bbbb and zzzz
    // becomes 0000.
    list.AdjustToTovrin("ofPI", 1, "Net");
    EXPECT_THAT(Names(list), ElementsAre("A Net/0000", "B Net/bbbb"));
}

TEST(ComponentInfo, NamesTellTheChannels) {
    // Equal counts give one word, different counts give input/output, no inputs name the outputs
    // alone, and an unknown count becomes a question mark. Longer names get shorter forms: at 55
    // characters " Mono" gives way to " [M]". At 60 even that would make 64, more than the 63 the
    // string holds, so the name stays unchanged.
    const struct {
        size_t length;
        unsigned inputs, outputs;
        const char* suffix;
    } cases[] = {
        {2, 1, 1, " Mono"},   {2, 2, 2, " Stereo"},   {2, 1, 2, " Mono/Stereo"},
        {2, 0, 2, " Stereo"}, {2, 6, 6, " 5.1"},      {2, 3, 3, " ?"},
        {2, 0, 0, " "},       {2, 2, 9, " Stereo/?"}, {55, 1, 1, " [M]"},
        {55, 1, 2, " [M/S]"}, {53, 1, 2, " Mono/S"},  {53, 2, 2, " [S]"},
        {61, 1, 1, ""},       {60, 1, 1, ""},         {2, 8, 4, " 7.1/Quad"},
    };
    for (const auto& c : cases) {
        const std::string before(c.length, 'n');
        KCFixedString<63> name(before.c_str());
        AddMonoStereoToPluginName(name, c.inputs, c.outputs);
        EXPECT_EQ(name.c_str(), before + c.suffix);
    }
    KCFixedString<63> name("Warm Filter Stereo");
    // A name that already ends in its suffix must not get it twice.
    AddMonoStereoToPluginName(name, 2, 2);
    EXPECT_STREQ(name.c_str(), "Warm Filter Stereo");

    KCKelvoComponentInfoList list;
    for (const char* shortName : {"Tune ARA", "Tune"}) {
        KelvoComponentInfo info = Component(shortName, "tune");
        // The side chain does not count as a main input: 3 - 1 = 2 inputs and 2 outputs give "
        // Stereo".
        info.compProcCodeDesc.TotalInputs() = 3;
        info.compProcCodeDesc.SideChainInputs() = 1;
        info.compProcCodeDesc.Outputs() = 2;
        list.Add(info);
    }
    list.AddMonoStereoToNames();
    EXPECT_THAT(Names(list), ElementsAre("Tune ARA/tune", "Tune Stereo/tune"));
    // A name ending in ARA gets no suffix, and its base name stays empty. Otherwise the base name
    // keeps the name as it was before.
    EXPECT_STREQ(list.GetKelvoComponentInfo(0).baseShortName.c_str(), "");
    EXPECT_STREQ(list.GetKelvoComponentInfo(1).baseShortName.c_str(), "Tune");
}

} // namespace
