#include "Presets/UndoCommands.h"

#include "Presets/PresetData.h"
#include "Presets/PresetInfo.h"
#include "support/TestPlugin.h"

#include <gtest/gtest.h>

namespace {

using namespace Undo;

TEST(UndoCommands, AllParametersComeBack) {
    TestInstance instance(R"(<P><Parameter Name="Gain"/>
                          <Parameter Name="Level"><Flags><DisplayOnlyParam/></Flags></Parameter>
                          <Parameter Name="Freq"/></P>)");
    instance.Start(3);
    cALGORITHM& alg = *instance.plugin;
    const auto set = [&](double gain, double level, double freq) {
        size_t id = 0;
        for (const double state : {gain, level, freq}) {
            KTBuffers* chain = alg.UpdateParamState(id++, state, false);
            alg.SendAndFreeBuffers(chain, 0, false);
        }
    };
    set(100, 200, 300);
    KCUndoCommandParameters before(&alg, eUndoEdit);
    EXPECT_TRUE(before == KCUndoCommandParameters(&alg, eUndoReset));
    EXPECT_FALSE(before.IsSameType(nullptr));
    EXPECT_TRUE(before.IsSameType(std::make_unique<KCUndoCommandParameters>(&alg, eUndoEdit).get()));
    EXPECT_FALSE(before.IsSameType(std::make_unique<KCUndoCommandParameters>(&alg, eUndoReset).get()));
    set(400, 500, 600);
    EXPECT_FALSE(before == KCUndoCommandParameters(&alg, eUndoEdit));

    instance.host.Forget();
    before.Execute();
    EXPECT_EQ(alg.GetParamState(0), 100);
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
    both.SetEvents({SwitchSetupEvent, ResetEvent});
    EXPECT_TRUE(both.getName() == "Reset Switch Setup");
    EXPECT_FALSE(both.IsSameType(&one));

    std::set<KCFixedString<63>> many;
    for (int i = 0; i < 9; ++i) many.insert(KCFixedString<63>(i) << "ääääääääääääääääääää");
    both.SetEvents(many);
    EXPECT_TRUE(both.getName().ends_with("ä")) << both.getName(); // not half of one
    both.SetEvents({});
    EXPECT_TRUE(both.getName().empty());
}

} // namespace
