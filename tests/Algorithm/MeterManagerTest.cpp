#include "Algorithm/MeterManager.h"

#include "Core/FixedString.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>
#include <optional>
#include <thread>

using testing::ElementsAre;

namespace {

std::string Meter(const char* name, int offset, const char* more = "") {
    return std::string("<Parameter Name=\"") + name +
           "\"><Scale><Minimum>-60</Minimum><Maximum>6</Maximum><Resolution>0.1</"
           "Resolution><ScaleType>linear</ScaleType>"
           "</Scale><ExtensionClass Type=\"Meter\"><Dsp><StateOffset>" +
           std::to_string(offset) + "</StateOffset>" + more + "</Dsp></ExtensionClass></Parameter>";
}

struct MeterReading : testing::Test {
    void Start(const std::string& meters) {
        instance.emplace("<P>" + meters + "</P>");
        instance->Start();
    }
    TestPlugin& Plugin() { return *instance->plugin; }
    double Value(const char* name) {
        return static_cast<KCParamExtensionMeter*>(
                   Plugin().GetParamExtension(Plugin().GetParamIDFromName(name)))
            ->GetStateValue();
    }
    std::vector<int> Sizes() const {
        std::vector<int> sizes;
        for (const auto& request : instance->host.requests) sizes.push_back(request.m_Size);
        return sizes;
    }
    std::optional<TestInstance> instance;
};

TEST_F(MeterReading, NeighboursAreReadTogether) {
    Start(Meter("C", 13) + Meter("A", 10) + Meter("B", 11));
    instance->host.SetWord(0, 11, 0.5f);
    instance->host.SetWord(0, 13, 0.25f);
    Plugin().GetMeterManager().ReadFromDSP();
    EXPECT_THAT(Sizes(), ElementsAre(2, 1));
    EXPECT_EQ(Value("B"), 0.5);
    EXPECT_EQ(Value("C"), 0.25);
    EXPECT_TRUE(instance->host.live.empty());

    std::string many;
    for (int i = 0; i < 60; ++i) many += Meter("M", i);
    Start(many);
    Plugin().GetMeterManager().ReadFromDSP();
    EXPECT_THAT(Sizes(), ElementsAre(50, 10));
}

TEST_F(MeterReading, TheChainStaysUntilTheMetersChange) {
    const char* reset = "<ReadResetVal Type=\"Native\">0</ReadResetVal>";
    Start(Meter("A", 4, reset) + Meter("B", 5, reset) + Meter("C", 9));
    KCMeterManager& manager = Plugin().GetMeterManager();
    const auto read = [&] {
        KTBuffers* chain = manager.ReadMetersSend();
        Plugin().SendBuffers(chain, 1);
        manager.ReadMetersReceive();
        return chain;
    };
    instance->host.SetWord(0, 5, 0.75f);
    instance->host.SetWord(0, 9, 0.5f);
    KTBuffers* chain = read();
    EXPECT_EQ(Value("B"), 0.75);
    EXPECT_EQ(Value("C"), 0.5);
    EXPECT_EQ(instance->host.Word<float>(0, 5), 0.0f); // the process code starts anew
    EXPECT_EQ(read(), chain);

    manager.DeleteMeter(0);
    instance->host.SetWord(0, 5, 0.125f);
    read();
    EXPECT_EQ(Value("B"), 0.0); // the old chain no longer fits
    instance->host.SetWord(0, 5, 0.125f);
    read();
    EXPECT_EQ(Value("B"), 0.125);
    EXPECT_EQ(Value("C"), 0.5);
    Plugin().Dispose();
    instance->plugin.reset();
    EXPECT_TRUE(instance->host.live.empty());
}

TEST_F(MeterReading, ARefusedBufferLeavesTheOtherMetersInPlace) {
    Start(Meter("A", 4) + Meter("B", 9));
    instance->host.grants = [](const FakeHost::Buffer& request) { return request.m_Offset != 4; };
    instance->host.SetWord(0, 9, 0.5f);
    Plugin().SendBuffers(Plugin().GetMeterManager().ReadMetersSend(), 1);
    Plugin().GetMeterManager().ReadMetersReceive();
    EXPECT_EQ(Value("A"), 0.0);
    EXPECT_EQ(Value("B"), 0.5);
}

TEST_F(MeterReading, TheHostReadsWhileMetersAreShown) {
    Start(Meter("A", 0) + Meter("B", 1));
    instance->host.SetWord(0, 1, 0.5f);
    KCMeterManager& manager = Plugin().GetMeterManager();
    manager.AutoTrimRegister(0, 6);
    std::thread host([&] {
        for (int i = 0; i < 500; ++i) manager.ReadFromDSP();
    });
    for (int i = 0; i < 500; ++i) {
        Plugin().DoIdle(3);
        manager.AutoTrimExecute();
        Plugin().RequestRefreshMetersBuffers();
        Plugin().SetProcessActive(i % 2 == 1);
    }
    host.join();
    manager.ReadFromDSP();
    EXPECT_EQ(Value("B"), 0.5);
}

TEST_F(MeterReading, TrimStaysWithinItsRange) {
    const struct { double peak, trim; } cases[] = {{0.25, 6}, {4, -6}, {1, 0}};
    for (const auto& c : cases) {
        KTResContainerType* container = nullptr;
        KCParamExtensionMeter meter(container);
        KCMeterManager manager;
        manager.AddMeter(&meter, 0);
        EXPECT_EQ(manager.AutoTrimRegister(0, 6), 0);
        EXPECT_EQ(manager.AutoTrimRegister(1, 6), -1);
        meter.SetValue(c.peak);
        manager.UpdateDisplay();
        EXPECT_NEAR(manager.AutoTrimGet(), c.trim, 1e-9) << c.peak;
    }
}

TEST_F(MeterReading, SingleStatesAreReadAndReset) {
    Start("");
    instance->host.SetWord(0, 3, 0.5f);
    EXPECT_EQ(Plugin().ReadVU(3, 0, 9.0), 0.5);
    EXPECT_EQ(Plugin().ReadVU(3, 1, 9.0), 0.5);
    EXPECT_EQ(instance->host.Word<float>(0, 3), 9.0f);
    instance->host.grants = [](const auto&) { return false; };
    EXPECT_EQ(Plugin().ReadVU(3, 1, 8), 8);
    Plugin().SetProcessActive(false);
    instance->host.Forget();
    EXPECT_EQ(Plugin().ReadVU(3, 1, 7), 7);
    EXPECT_TRUE(instance->host.log.empty());
}

} // namespace
