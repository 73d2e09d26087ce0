/*
 * Checks the life of a parameter: how it is read from XML, changed by state, real-world value,
 * text, drag or step, and announced to the algorithm and to preset listeners. The tests build
 * small parameter lists, where a parameter's id is its place in the list, and then watch which ids
 * the plug-in updates and how often a preset counts as modified. A state is a position on the
 * control and a real-world value is what it stands for on the scale. Changes that are out of
 * range, unknown or without effect must leave everything as it was.
 */
#include "Drawing/GraphData.h"
#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "XML/Element.h"
#include "support/AllocationCount.h"
#include "support/TestPlugin.h"

#include <cmath>
#include <gmock/gmock.h>
#include <limits>

using testing::ElementsAre;

namespace {

// Builds one parameter element. Scale and flags are inserted as they are, so they have to be XML
// elements or empty.
std::string Param(const char* name, const char* scale, const char* flags = "") {
    return std::string("<Parameter Name=\"") + name + "\"><Scale>" + scale + "</Scale><Flags>" + flags +
           "</Flags></Parameter>";
}
// States of a linear scale run from 0 to 1000, so on this one state 700 stands for 7.
const std::string kLinear = "<Minimum>0</Minimum><Maximum>10</Maximum><ScaleType>linear</ScaleType>";
// A toggle counts its states directly, here from 0 to 3.
const std::string kFourStates = "<Resolution>4</Resolution><ScaleType>toggle</ScaleType>";

// Counts how often a change marks the preset as modified, in whichever setup.
struct CountModified : KCAlgorithmListener {
    int count = 0;
    void PresetModified(EPluginSetup) override { ++count; }
};

TEST(ParamOperations, AListMakesArraysInheritsAndLeavesOutOtherSystems) {
    TestInstance instance(R"(<Params>
      <Template Name="Base"><Units>dB</Units></Template>
      <Parameter Name="Band" ParamArraySize="3" Parent="Base"/>
      <Parameter Name="Old" OS="Mac"/>
      <Template Name="Base"><Units>Hz</Units></Template>
      <Parameter Name="Gain" ParamArraySize="0"/></Params>)");
    instance.Start();
    std::vector<std::string> names;
    for (const sCONTROL_PARAM& param : *instance.plugin->GetParamVector())
        names.push_back(param.m_Name.c_str());
    // An array of three becomes three parameters with numbered names, while a size of 0 leaves a
    // single one with its plain name. The parameter for the other system takes no id, so Gain
    // follows as 3.
    EXPECT_THAT(names, ElementsAre("Band_0", "Band_1", "Band_2", "Gain"));
    // The later template of the same name does not change the units that Band has inherited.
    EXPECT_STREQ((*instance.plugin->GetParamVector())[1].mUnitsString.c_str(), "dB");
    EXPECT_EQ(instance.plugin->GetParamIDFromName("Gain"), 3u);
    // A null name gives the largest size_t, which is no valid id.
    EXPECT_EQ(instance.plugin->GetParamIDFromName(nullptr), size_t(-1));
}

TEST(ParamOperations, GraphsAreMadeByNameAndKeepIt) {
    const char* names[] = {"DrawColorRect",      "DrawPolygon",       "DrawLineStrip",   "DrawLineStripShort",
                           "DrawLineStripFloat", "DrawText",          "DrawLineSeries",  "DrawClippedTexture",
                           "DrawGradientPipe",   "DrawSurroundScope", "DrawPointSeries", "DrawOvalSeries"};
    std::string params;
    for (const std::string name : names) // bits that are none lose nothing else
        params += R"(<Parameter><DrawClass Type=")" + name +
                  R"("><Pattern Bits="dashed"/></DrawClass><Units>dB</Units></Parameter>)";
    TestInstance instance("<Params>" + params + "</Params>");
    instance.Start();
    ASSERT_EQ(instance.plugin->GetParamVector()->size(), std::size(names));
    for (size_t id = 0; id < std::size(names); ++id) {
        KCGraphDataBase* graph = instance.plugin->GetParamGraphData(id);
        ASSERT_NE(graph, nullptr) << names[id];
        XML::CXMLElement written("DrawClass");
        // Writing the graph back to XML shows that the class made from the name also knows that
        // name.
        graph->WriteToXML(&written);
        EXPECT_STREQ(written.GetAttribString("Type").c_str(), names[id]);
        // The units come after the unreadable pattern in the XML, so they show that reading went
        // on.
        EXPECT_STREQ((*instance.plugin->GetParamVector())[id].mUnitsString.c_str(), "dB");
    }
}

TEST(ParamOperations, UpdateParamStateRunsOnlyWhatIsNeeded) {
    TestInstance instance("<P>" + Param("Mode", kFourStates.c_str()) + Param("Gain", kLinear.c_str()) +
                          Param("Always", kLinear.c_str(), "<AlwaysUpdate/>") +
                          Param("Common", kLinear.c_str(), "<SetupsCommon/><DontSaveToPreset/>") + "</P>");
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    CountModified modified;
    // The listener lives on the stack and has to be removed before the test ends, as the plug-in
    // outlives it.
    plugin.Broadcaster()->insert(&modified);

    // A toggle has whole states only, so 2.4 becomes 2.
    plugin.UpdateParamState(0, 2.4, false);
    EXPECT_EQ(plugin.GetParamState(0), 2);
    // States above 1000, below 0 or not a number are refused: nothing is sent, the state stays 0
    // and no update runs.
    for (const double state : {1000.5, -1.0, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_EQ(plugin.UpdateParamState(1, state, true), nullptr);
    plugin.UpdateParamRealWorld(1, std::numeric_limits<double>::quiet_NaN());
    EXPECT_EQ(plugin.GetParamState(1), 0);
    EXPECT_THAT(plugin.updated, ElementsAre(0u));
    EXPECT_EQ(modified.count, 1);

    // AlwaysUpdate runs the algorithm's update even without a change, but the preset is not
    // modified by it.
    plugin.UpdateParamState(2, 0, false); // the present state
    EXPECT_THAT(plugin.updated, ElementsAre(0u, 2u));
    EXPECT_EQ(modified.count, 1);

    plugin.UpdateParamState(3, 500, false);
    // A common parameter is written to both setups, so setup B follows although setup A was
    // changed: 500 of 1000 on a scale up to 10 is 5, and 7 becomes state 700. As it is not saved
    // to presets, the count stays at 1.
    EXPECT_EQ((*plugin.GetParamVector())[3].dRealWorld[eSetupB], 5);
    plugin.UpdateParamRealWorld(3, 7);
    EXPECT_EQ((*plugin.GetParamVector())[3].dRealWorld[eSetupB], 7);
    EXPECT_EQ((*plugin.GetParamVector())[3].dState[eSetupB], 700);
    EXPECT_EQ(modified.count, 1);
    plugin.Broadcaster()->remove(&modified);
}

TEST(ParamOperations, AChangeAllocatesNothingOfItsOwn) {
    TestInstance instance("<P>" + Param("Gain", kLinear.c_str()) + "</P>");
    instance.Start(1);
    TestPlugin& plugin = *instance.plugin;
    // The test plug-in's own notes must not allocate while the count is taken, so their room is
    // reserved first.
    plugin.updated.reserve(8);
    plugin.notified.reserve(8);
    // Stands in for the host without allocating. It has to be free of captures to serve as a plain
    // function pointer, hence the static buffer with room for one float. Anything other than an
    // allocation is refused.
    const KTExecCallBack reuseOneBuffer = [](int operation, int64_t, void* a, void*, void* c) {
        static FakeHost::Buffer buffer;
        static char word[4];
        if (operation != KPAPI_PROCESS_MEMORY::eHostAllocate) return -1;
        buffer = *static_cast<FakeHost::Buffer*>(a);
        buffer.m_Data = word;
        *static_cast<FakeHost::Buffer**>(c) = &buffer;
        return 0;
    };
    plugin.SetExecCallBack(reuseOneBuffer, 0);
    plugin.NotifyParamValue(0); // looks up who follows, until controls change
    // Counting begins only after the lookup above, which may allocate once.
    const int before = allocationCount;
    KTBuffers* fromState = plugin.UpdateParamRequestState(0, 700);
    KTBuffers* fromRealWorld = plugin.UpdateParamRequestRealWorld(0, 3);
    EXPECT_EQ(allocationCount, before);
    EXPECT_NE(fromState, nullptr);
    ASSERT_NE(fromRealWorld, nullptr);
    // Both changes share the one static buffer, so only the value of the later change can be read
    // here.
    EXPECT_EQ(*reinterpret_cast<float*>(fromRealWorld->m_Data), 3);
    plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
}

TEST(ParamOperations, NumbersOfNoParameterChangeNothing) {
    TestInstance instance("<Params>" + Param("Gain", kLinear.c_str()) + "</Params>");
    instance.Start(1);
    cALGORITHM& plugin = *instance.plugin;
    // Tries the first id past the end and the one that an unknown name gives, which as the largest
    // size_t would wrap round if something were added to it.
    for (const size_t id : {size_t{1}, plugin.GetParamIDFromName("Gian")}) {
        // Starts with the opposite of the expected result, so the call must set it even though it
        // does nothing else.
        ETranslateTextRetType result = eTextTranslated;
        EXPECT_EQ(plugin.UpdateParamState(id, 500, true), nullptr);
        EXPECT_EQ(plugin.UpdateParamRealWorld(id, 3), nullptr);
        EXPECT_EQ(plugin.UpdateParamRequestRealWorld(id, 3), nullptr);
        EXPECT_EQ(plugin.UpdateParamFromText(id, KCFixedString<15>("3"), result), nullptr);
        EXPECT_EQ(result, eTextNotTranslated);
        double state = 3;
        EXPECT_EQ(plugin.SetParamResetState(id, state), nullptr);
        EXPECT_EQ(plugin.DragParam(id, 500), nullptr);
        plugin.FinishDragParam(id);
        plugin.ResetDragParam(id);
        plugin.SetParamToUpdateFlag(id, kRefreshDisplay);
        plugin.SetParamValueString(id, KCFixedString<15>("3"));
        EXPECT_EQ(plugin.OffsetToNextDifferentState(id, 1), 0);
        EXPECT_TRUE(plugin.GetParamName(id).empty());
        EXPECT_EQ(plugin.GetParamExtension(id), nullptr);
    }
    EXPECT_THAT(instance.plugin->updated, testing::IsEmpty());
}

TEST(ParamOperations, PresetsLeaveAloneWhatOnlyTheHostSets) {
    struct Plugin : TestPlugin {
        using TestPlugin::IgnoreHostOnlyParams;
        using TestPlugin::TestPlugin;
    };
    const char* hostOnly = "<LoadFromHostOnly/>";
    TestInstance instance("<P>" + Param("A", "", hostOnly) + Param("B", "") + Param("C", "", hostOnly) +
                          "</P>");
    Plugin plugin(instance.info, instance.container);
    ASSERT_EQ(plugin.FinishCreate(), 0);
    const auto markersAfter = [&](Preset::EPresetSection section) {
        Preset::CPresetInfo preset;
        preset.m_Section = section;
        auto* setup = new Preset::sPresetData;
        // The preset has markers for two parameters and the plug-in has three. The third is for
        // the host only, so marking it without looking at the size would write past the end.
        setup->m_NumParametersData = 2; // saved before the third parameter was there
        setup->m_ValueMarkers.resize(2);
        preset.SetPresetData(setup);
        plugin.IgnoreHostOnlyParams(&preset);
        // The markers are copied into the result while the preset is still alive.
        return setup->m_ValueMarkers;
    };
    // A user preset must not touch A, while B is loaded as usual. In the host's own chunk nothing
    // is ignored, so both markers keep their initial 0.
    EXPECT_THAT(markersAfter(Preset::eSectionUser), ElementsAre(Preset::eValueIgnore, Preset::eValueGiven));
    EXPECT_THAT(markersAfter(Preset::eSectionHostPresetChunk), ElementsAre(0, 0));
}

TEST(ParamOperations, ADragUpdatesWhenItEnds) {
    TestInstance instance("<P>" + Param("Gain", kLinear.c_str(), "<Drag/>") + "</P>");
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    CountModified modified;
    plugin.Broadcaster()->insert(&modified);
    // Moves during a drag change the parameter without running the algorithm's update.
    plugin.DragParam(0, 300);
    plugin.DragParam(0, 700);
    EXPECT_TRUE(plugin.updated.empty());
    // The end of a drag is these three calls in this order. The final state equals the last
    // dragged one, yet the update must run once, because the drag has held it back.
    plugin.FinishDragParam(0);
    plugin.UpdateParamState(0, 700, true);
    plugin.ResetDragParam(0);
    EXPECT_THAT(plugin.updated, ElementsAre(0u));
    EXPECT_EQ(modified.count, 1);
    // After the reset the same state is no change again, so nothing runs.
    plugin.UpdateParamState(0, 700, true);
    EXPECT_EQ(plugin.updated.size(), 1u);

    plugin.UpdateParamState(0, 500, true);
    plugin.FinishDragParam(0); // of a click that moves nothing
    plugin.UpdateParamState(0, 500, true);
    plugin.ResetDragParam(0);
    plugin.GetParam(0)->SetNeedToReset(true); // Alt and a click, and it has its initial value already
    plugin.UpdateParamState(0, 500, true);
    plugin.GetParam(0)->SetNeedToReset(false);

    plugin.DragParam(0, 300);
    // The host's value of 700 replaces the dragged 300, so ending the drag at 700 changes nothing
    // for the preset.
    int loaded = 700; // by the host, before the user lets go
    plugin.LoadSetupFromBuffer(&loaded, "curS", 1);
    plugin.FinishDragParam(0);
    plugin.UpdateParamState(0, 700, true);
    // One modification comes from the first drag and one from the change to 500. The click, the
    // reset to a value already present and the drag overtaken by the host add none.
    EXPECT_EQ(modified.count, 2);
    plugin.Broadcaster()->remove(&modified);
}

TEST(ParamOperations, AFaderComesBackFromMinusInfinity) {
    TestInstance instance(R"(<P><Parameter Name="Fader"><LinkGroups>1</LinkGroups>
      <Scale><Minimum>-60</Minimum><Maximum>0</Maximum><ScaleType>linear</ScaleType></Scale></Parameter></P>)");
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    constexpr double kMinusInfinity = -std::numeric_limits<double>::infinity();
    // Minus infinity lies below the scale's minimum of -60 and is kept as it is, not raised to it.
    plugin.UpdateParamRealWorld(0, kMinusInfinity);
    // A difference taken from minus infinity is infinite or not a number, so the link group must
    // not carry one over into later values.
    plugin.LinkParams(0, true);
    plugin.ScaleAllParams(eSetupActive);
    EXPECT_EQ(plugin.GetParamRealWorld(0), kMinusInfinity);
    plugin.UpdateParamState(0, 500, true);
    plugin.LinkParams(0, true);
    // State 500 is the middle of -60 to 0. The fader reaches it exactly, with no trace of the
    // infinite value.
    EXPECT_EQ(plugin.GetParamRealWorld(0), -30);
}

TEST(ParamOperations, TextsBecomeValues) {
    TestInstance instance("<P>" +
                          Param("Level", "<Minimum>-60</Minimum><Maximum>12</Maximum><Resolution>0.5</"
                                         "Resolution><ScaleType>linear</ScaleType>") +
                          Param("Cut",
                                "<Minimum>-60</Minimum><Maximum>0</Maximum><ScaleType>linear</ScaleType>",
                                "<PositiveTextEntryToNegative/>") +
                          "</P>");
    instance.Start();
    const struct {
        size_t id;
        const char* text;
        ETranslateTextRetType result;
        double realWorld;
    } cases[] = {{0, "-inf", eTextTranslated, -60},      {0, "-Inf dB", eTextTranslated, -60},
                 {0, "5.5 dB", eTextTranslated, 5.5},    {0, "5,5 dB", eTextTranslated, 5.5},
                 {0, "500", eTextNotTranslated, 500},    {0, " +.5", eTextTranslated, 0.5},
                 {0, "0", eTextTranslated, 0},           {0, "banana", eTextNotTranslated, 7},
                 {0, "infinite", eTextNotTranslated, 7}, {0, "-", eTextNotTranslated, 7},
                 {1, "5", eTextTranslated, -5}};
    for (const auto& c : cases) {
        // The 7 shows whether the text gave a number: "banana" leaves it alone, whereas "500" is
        // stored although it lies above the maximum of 12 and counts as not translated. "-inf"
        // gives the minimum, a comma works as decimal point, and for id 1 a positive entry is made
        // negative.
        double realWorld = 7;
        EXPECT_EQ(instance.plugin->TranslateTextToRealWorld(c.id, KCFixedString<31>(c.text), realWorld),
                  c.result)
            << c.text;
        EXPECT_NEAR(realWorld, c.realWorld, 1e-9) << c.text;
    }
}

TEST(ParamOperations, StepsLeadToTheNextValue) {
    TestInstance instance("<P>" + Param("Mode", kFourStates.c_str()) +
                          Param("Stop", kFourStates.c_str(), "<NotCyclic/>") +
                          Param("Gain", (kLinear + "<Resolution>1</Resolution>").c_str()) +
                          Param("Nothing", "<Resolution>0</Resolution><ScaleType>toggle</ScaleType>") +
                          Param("One", (kLinear + "<NumberOfStates>1</NumberOfStates>").c_str()) + "</P>");
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    plugin.UpdateParamState(0, 3, false);
    plugin.UpdateParamState(1, 3, false);
    plugin.UpdateParamState(2, 500, false);
    // The offset is added to the present state. From 3, the last of four, a cyclic toggle goes
    // back to 0 with -3, while one that is not cyclic stays where it is.
    EXPECT_EQ(plugin.OffsetToNextDifferentState(0, 1), -3);
    EXPECT_EQ(plugin.OffsetToNextDifferentState(1, 1), 0);
    // A resolution of 1 on a scale of 10 makes ten steps, each 100 states wide.
    EXPECT_DOUBLE_EQ(plugin.OffsetToNextDifferentState(2, 1), 100);
    EXPECT_DOUBLE_EQ(plugin.OffsetToNextDifferentState(2, -1), -100);
    // A toggle without states has nowhere to go. With a single state there is no interval between
    // states to divide by, and the offset must still be finite.
    EXPECT_EQ(plugin.OffsetToNextDifferentState(3, 1), 0);
    EXPECT_TRUE(std::isfinite(plugin.OffsetToNextDifferentState(4, 1)));
    // At 1e300 a single step is lost in rounding, yet a step down still has to lead downwards.
    plugin.UpdateParamRealWorld(2, 1e300); // far above the scale
    EXPECT_LT(plugin.OffsetToNextDifferentState(2, -1), 0);

    const struct {
        size_t id;
        int state, next;
    } toggles[] = {{0, 4, 0}, {0, -1, 3}, {1, 4, 3}, {1, -1, 0}, {3, 7, 0}};
    // Each entry is copied because the call replaces the state it is given. Past either end a
    // cyclic toggle wraps, 4 to 0 and -1 to 3, while one that is not cyclic stops at 3 or 0.
    for (auto toggle : toggles) {
        EXPECT_EQ(plugin.GetPluginInfo_GetNextToggleState(toggle.id, toggle.state), 0);
        EXPECT_EQ(toggle.state, toggle.next);
    }
    int state = 0;
    EXPECT_EQ(plugin.GetPluginInfo_GetNextToggleState(99, state), -18001);
}

} // namespace
