/*
 * Covers the plug-in base class from its XML description to its traffic with the host: creation,
 * parameter changes, initialisation and preset events. Most tests start an instance with a fake
 * host, clear or read the host's log of operations, and compare the calls in their exact order.
 * Buffers are made by the plug-in, sent to the host and then freed, and the tests check that none
 * stays behind.
 */
#include "Algorithm/Algorithm.h"

#include "Presets/PresetInfo.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Two kinds of scale: a linear one over -10 to 10, and a toggle with four steps.
constexpr const char* kGain = R"(<Params>
  <Parameter Name="Gain"><Scale><Minimum>-10</Minimum><Maximum>10</Maximum><ScaleType>linear</ScaleType></Scale>
    <InitialValue Type="RealWorld">0</InitialValue><Units>dB</Units><DisplayFunction>DisplayGainWithDB</DisplayFunction></Parameter>
  <Parameter Name="Mode"><Scale><Resolution>4</Resolution><ScaleType>toggle</ScaleType></Scale></Parameter>
</Params>)";

TEST(Algorithm, ReadsItsDescription) {
    // Without a description the defaults hold; the cases below return to them for unusable values.
    TestInstance none;
    EXPECT_EQ(none.plugin->GetAlgType(), KCFourCC());
    EXPECT_EQ(none.plugin->GetUndoLevel(), 32u);
    EXPECT_EQ(none.plugin->GetPresetResourceNumber(), 1000);
    EXPECT_EQ(none.plugin->GetOptimalRefreshRate(), 80u);
    EXPECT_THAT(none.plugin->GetPresetCompatibleSubComps(), ElementsAre(KCFourCC("TEST")));

    // Both elements without a SubComp apply, one after the other, while the one for another
    // SubComp is skipped. The later AlgType wins, but both types stay compatible for presets. The
    // undo level remains 16 although the second element says 32.
    TestInstance two("", R"(<Alg>
      <cALGORITHM><AlgName>Warm Filter</AlgName><AlgType>WFlt</AlgType><UndoLevel>16</UndoLevel><IsTempoListener/>
        <AlgNameList><Name NumChars="31">Warm</Name><Name NumChars="3">WaFi</Name></AlgNameList>
        <OptimalRefreshRate>0</OptimalRefreshRate></cALGORITHM>
      <cALGORITHM><AlgType>WFl2</AlgType><UndoLevel>32</UndoLevel><DontNotifyPresetLoadedToHost/></cALGORITHM>
      <cALGORITHM SubComp="ELSE"><AlgName>Another</AlgName></cALGORITHM></Alg>)");
    TestPlugin& plugin = *two.plugin;
    EXPECT_STREQ(plugin.GetAlgName().c_str(), "Warm Filter");
    EXPECT_STREQ(plugin.GetUserManualName().c_str(), "Warm Filter");
    EXPECT_EQ(plugin.GetAlgType(), KCFourCC("WFl2"));
    EXPECT_THAT(plugin.GetPresetCompatibleTypes(), ElementsAre(KCFourCC("WFlt"), KCFourCC("WFl2")));
    EXPECT_EQ(plugin.GetUndoLevel(), 16u);
    // A rate of 0 is not accepted and leaves the default of 80.
    EXPECT_EQ(plugin.GetOptimalRefreshRate(), 80u);
    KCFixedString<31> name;
    // The name given for 3 characters has 4, so "WaFi" is cut to "WaF". A length that is not in
    // the list, such as 10, gives an error.
    EXPECT_EQ(plugin.GetAlgNameOfLength(3, name), 0);
    EXPECT_STREQ(name.c_str(), "WaF");
    EXPECT_EQ(plugin.GetAlgNameOfLength(10, name), -1);
    // Each fallback is the opposite of what is expected, so a value that was not set would fail.
    // The element beginning with "Dont" sets the value without that word to false.
    EXPECT_TRUE(plugin.GetPluginValue_bool("IsTempoListener", false));
    EXPECT_FALSE(plugin.GetPluginValue_bool("NotifyPresetLoadedToHost", true));
}

TEST(Algorithm, AsksTheHostForItsNumberFormats) {
    TestInstance instance;
    // A host that answers nothing is still asked everything, in this order, and the word size then
    // stays at 4 bytes.
    instance.host.answersQueries = false;
    instance.plugin->SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    EXPECT_THAT(instance.host.Operations(), ElementsAre(11, 12, 7, 8, 20, 9, 10, 21, 13, 14));
    EXPECT_EQ(instance.plugin->GetDSPWordSize(), 4);
}

TEST(Algorithm, FinishCreateTellsOfUnreadableParameters) {
    std::string arrays;
    // The sizes add up to about 200 billion parameters, which must end in an error code and not in
    // a crash.
    for (int i = 0; i < 100; ++i) arrays += "<Parameter ParamArraySize=\"2147483647\"/>";
    TestInstance endless("<Params>" + arrays + "</Params>");
    // No parameters at all is no error. A wrong closing tag and a missing one are told apart by
    // their codes.
    TestInstance good(kGain), none, damaged("<Params></Other>"), cut("<Params><Parameter/>");
    good.host.answersQueries = false;
    good.Start();
    none.Start();
    damaged.Start();
    cut.Start();
    endless.Start();
    EXPECT_EQ(good.error, 0);
    EXPECT_EQ(good.plugin->GetNumParams(), 2u);
    EXPECT_EQ(none.error, 0);
    EXPECT_EQ(damaged.error, eXMLParserFailed);
    EXPECT_EQ(cut.error, eXMLElementIncomplete);
    EXPECT_EQ(endless.error, eMemOutOfMemory);
    EXPECT_TRUE(good.plugin->GetPluginValue_bool("FinishCreateWasCalled", false));
}

TEST(Algorithm, AParameterChangeReachesTheProcessCode) {
    TestInstance instance(kGain);
    instance.Start(2);
    TestPlugin& plugin = *instance.plugin;
    // State 750 lies three quarters up the scale, so the process code must receive 5. The chain
    // belongs to the caller until SendAndFreeBuffers sends and frees it.
    KTBuffers* chain = plugin.UpdateParamRequestState(0, 750);
    ASSERT_NE(chain, nullptr);
    EXPECT_EQ(plugin.SendAndFreeBuffers(chain, 0, true), 0);
    EXPECT_FLOAT_EQ(instance.host.Word<float>(ProcessMemory::eCoefficients, 0), 5.0f);
    EXPECT_THAT(plugin.notified, ElementsAre(0u));
    // No buffer may be left at the host after the chain was freed.
    EXPECT_TRUE(instance.host.live.empty());

    plugin.DoIdle(3);
    KCFixedString<127> text;
    plugin.GetParamValueString(0, text);
    EXPECT_STREQ(text.c_str(), "5.0 dB");
}

TEST(Algorithm, InitAlgSendsOnlyWhenAsked) {
    struct Initial : TestPlugin {
        using TestPlugin::TestPlugin;
        // One buffer is enough to see whether it is sent.
        KTBuffers* InitAlgSelf(bool) override { return NewBuffer(0, getToWRITE(), 0, 0, 1, 0); }
    };
    TestInstance instance;
    Initial plugin(instance.info, instance.container);
    plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    // Drops the queries made when the callback was set, so that only the calls of InitAlg are
    // compared.
    instance.host.Forget();
    EXPECT_EQ(plugin.InitAlg(false), nullptr);
    // The buffer is made and released in both cases, so null comes back each time; the operation 1
    // in between appears only when sending is asked for.
    EXPECT_THAT(instance.host.Operations(), ElementsAre(5, 4));
    instance.host.Forget();
    EXPECT_EQ(plugin.InitAlg(true), nullptr);
    EXPECT_THAT(instance.host.Operations(), ElementsAre(5, 1, 4));
}

TEST(Algorithm, BeginsWithTheBypassAndTheSideChainThatWereRestored) {
    TestInstance instance;
    instance.Start(1);
    // Brings the plug-in to the point where a change of the bypass alone could do with a partial
    // update. InitAlg must end that, as it starts on fresh memory.
    instance.plugin->ClearUpdateAlgRequired();
    instance.plugin->SetBypass(true);
    instance.plugin->ChangeSideChainActive(1);
    instance.host.Forget();
    instance.plugin->InitAlg(false);
    // Without sending, the host hears nothing; the restored bypass and side chain go out with the
    // second call.
    EXPECT_TRUE(instance.host.log.empty());
    EXPECT_FALSE(instance.plugin->DoPartialUpdateAfterBypass()) << "new memory has nothing yet";
    instance.plugin->InitAlg(true);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostSideChain), 1u);
    EXPECT_EQ(instance.host.Count(KPAPI_PROCESS_MEMORY::eHostExecute), 1u) << "of the bypass coefficients";
}

TEST(Algorithm, TheHostHearsOfPresets) {
    TestInstance instance;
    instance.Start();
    std::vector<std::pair<intptr_t, intptr_t>> events;
    instance.host.onOther = [&](const FakeHost::Entry& entry) {
        EXPECT_EQ(entry.operation, 36);
        events.emplace_back(reinterpret_cast<intptr_t>(entry.a), reinterpret_cast<intptr_t>(entry.b));
    };
    Preset::CPresetInfo preset;
    // The index reaches the host only for a factory preset. The user preset with the same index is
    // reported as -1.
    preset.SetPresetIndex(7);
    preset.m_Section = Preset::eSectionUser;
    instance.plugin->Broadcaster()->PresetLoaded(preset);
    preset.m_Section = Preset::eSectionFactory;
    instance.plugin->Broadcaster()->PresetLoaded(preset);
    instance.plugin->Broadcaster()->PresetModified(eSetupA);
    instance.plugin->Broadcaster()->ActiveSetupChanged(eSetupB);
    // The second number tells the kind of event: 0 for a loaded preset, 1 for a modified one, 2
    // for a change of the setup.
    EXPECT_THAT(events, ElementsAre(std::pair(-1, 0), std::pair(7, 0), std::pair(-1, 1), std::pair(-1, 2)));
}

TEST(Algorithm, ListenersMayLeaveDuringAnEvent) {
    struct Listener : KCAlgorithmListener {
        KCAlgorithmBroadcaster* broadcaster = nullptr;
        int heard = 0;
        void PresetModified(EPluginSetup) override {
            ++heard;
            // Changes the broadcaster's listeners while it is going through them, which must
            // neither skip nor repeat another listener.
            if (broadcaster) broadcaster->remove(this);
        }
    };
    KCAlgorithmBroadcaster broadcaster;
    Listener once, always;
    once.broadcaster = &broadcaster;
    broadcaster.insert(&once);
    // A second insert has no effect: one event is heard once, and one remove is enough to leave.
    broadcaster.insert(&once);
    broadcaster.insert(&always);
    broadcaster.PresetModified(eSetupA);
    broadcaster.PresetModified(eSetupA);
    EXPECT_EQ(once.heard, 1);
    EXPECT_EQ(always.heard, 2);
}

} // namespace
