/*
 * Drives a test plugin against a fake host that logs the operations and keeps the words sent to
 * it, then checks what arrived in which memory. A test starts an instance, calls the plugin and
 * reads the host's words or log; Forget empties the log so that later expectations start afresh.
 * Prepare and init calls return a chain of buffers, or null when there is nothing to send. A chain
 * has to go to SendAndFreeBuffers, after which the host's list of live buffers is expected to be
 * empty.
 */
#include "Components/ProcessMemory.h"

#include "support/TestPlugin.h"

#include <gmock/gmock.h>
#include <latch>
#include <thread>

using namespace ProcessMemory;
using testing::Each;
using testing::ElementsAre;

namespace {

// Reduces the requests to offset and size, in the order the host got them, so that a test can
// compare how a transfer was cut.
std::vector<std::pair<int, int>> Places(const FakeHost& host) {
    std::vector<std::pair<int, int>> places;
    for (const auto& request : host.requests) places.emplace_back(request.m_Offset, request.m_Size);
    return places;
}

sEXT_BUFF External(const char* memorySpace, int size, int offset = 0) {
    sEXT_BUFF external;
    external.m_MemorySpace = memorySpace;
    external.m_Size = size;
    external.m_Offset = offset;
    return external;
}

TEST(ProcessMemory, LongWritesAreSplit) {
    TestInstance instance;
    instance.Start();
    sEXT_BUFF external = External("XMEM", 10, 100);
    int values[10] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    TestPlugin& plugin = *instance.plugin;
    EXPECT_EQ(plugin.SendFreeAndSplitIntoSmallBuffers(eExternalX, 10, &external, values, 0, 4), 0);
    // Ten words in pieces of at most four, counted from the external's own offset of 100, leave
    // two for the last piece.
    EXPECT_THAT(Places(instance.host), ElementsAre(std::pair(100, 4), std::pair(104, 4), std::pair(108, 2)));
    // The same three operations repeat for each piece, so one piece is finished before the next
    // begins.
    EXPECT_THAT(instance.host.Operations(), ElementsAre(5, 1, 4, 5, 1, 4, 5, 1, 4));

    instance.host.SetWord(eExternalX, 104, 77);
    values[9] = 99;
    // Refuses only the middle piece. The call then reports -1, yet the last piece still goes out:
    // word 104 keeps its 77 while word 109 receives the new 99.
    instance.host.grants = [](const auto& request) { return request.m_Offset != 104; };
    EXPECT_EQ(plugin.SendFreeAndSplitIntoSmallBuffers(eExternalX, 10, &external, values, 0, 4), -1);
    EXPECT_EQ(instance.host.Word<int>(eExternalX, 104), 77);
    EXPECT_EQ(instance.host.Word<int>(eExternalX, 109), 99);

    instance.host.Forget();
    // A length of zero succeeds with nothing to do, but a piece size of zero fails, as it could
    // never advance. Neither reaches the host.
    EXPECT_EQ(plugin.SendFreeAndSplitIntoSmallBuffers(eExternalX, 0, &external, values, 0, 4), 0);
    EXPECT_EQ(plugin.SendFreeAndSplitIntoSmallBuffers(eExternalX, 10, &external, values, 0, 0), -1);
    EXPECT_TRUE(instance.host.log.empty());
}

TEST(ProcessMemory, CoefficientsComeFromTheImageOfTheMoment) {
    TestInstance instance;
    instance.Start(3);
    TestPlugin& plugin = *instance.plugin;
    plugin.ConvertFracToCoefs(1.5, 2);
    plugin.SetBypass(true);
    plugin.ConvertFracToCoefsWithBypass(-2.5, 2);
    // While bypass is on, the ordinary call gives no chain, so 1.5 cannot overwrite the bypass
    // value. It stays in its own image and is sent once bypass is off.
    EXPECT_EQ(plugin.PrepareCoefBuffer(2, 1, plugin.GetPointerToCoef(0, 2), true), nullptr);
    KTBuffers* chain = plugin.PrepareCoefBufferWithBypass(2, 1, true);
    ASSERT_NE(chain, nullptr);
    plugin.SendAndFreeBuffers(chain, 0, true);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 2), -2.5f);

    plugin.SetBypass(false);
    plugin.SetPluginValue_int32_t("coefs:num", 1000); // the images stay as they were sized
    plugin.UpdateDSPCoefs(true);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 2), 1.5f);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 999), 0.0f);
    // Index 500 lies within the announced 1000 but past the end of the image, so the value is
    // dropped. The chain prepared for it still exists and carries 0.
    plugin.ConvertFracToCoefs(0.5, 500);
    chain = plugin.PrepareCoefBufferWithBypass(500, 1, true);
    ASSERT_NE(chain, nullptr);
    plugin.SendAndFreeBuffers(chain, 0, true);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 500), 0.0f);

    plugin.SetProcessActive(false);
    EXPECT_EQ(plugin.PrepareCoefBuffer(2, 1, plugin.GetPointerToCoef(0, 2), true), nullptr);
    EXPECT_EQ(plugin.PrepareCoefBufferWithBypass(2, 1, true), nullptr);
    EXPECT_TRUE(instance.host.live.empty());
}

TEST(ProcessMemory, AllCoefficientsAreOfOneMoment) {
    TestInstance instance;
    instance.Start(2);
    TestPlugin& plugin = *instance.plugin;
    std::latch half(1);
    std::thread turning([&] {
        // The lock is held across both conversions, and the latch opens between them, so the
        // update below starts when only the first coefficient has changed. Without waiting for the
        // lock it could send 1 and 0.
        const KCAlgorithmLocker lock(plugin);
        plugin.ConvertFracToCoefs(1, 0);
        half.count_down();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        plugin.ConvertFracToCoefs(1, 1);
    });
    half.wait();
    // The lock has to be held during the send as well as while copying. Otherwise another thread
    // could send newer values in between, and the older copy would overwrite them.
    instance.host.onSend = [&] { EXPECT_TRUE(plugin.IsLockedByMe()) << "older ones may come last"; };
    plugin.UpdateDSPCoefs(true);
    turning.join();
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 0), 1.0f);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 1), 1.0f);
}

TEST(ProcessMemory, WithoutAProcessCodeCoefficientsAreZero) {
    TestInstance instance;
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    // Puts a value other than zero in place first, so that the 0 at the end must have been sent.
    instance.host.SetWord(eCoefficients, 0, 5.0f);
    KTBuffers* chain = plugin.PrepareCoefBuffer(0, 1, plugin.GetPointerToCoef(0, 0), true);
    ASSERT_NE(chain, nullptr);
    plugin.SendAndFreeBuffers(chain, 0, true);
    EXPECT_EQ(instance.host.Word<float>(eCoefficients, 0), 0.0f);
}

TEST(ProcessMemory, ExternalsAreInitialisedInTheirMemories) {
    TestInstance instance;
    instance.Start();
    std::vector<sEXT_BUFF> externals = {External("LMEM", 8), External("XMEM", 5, 20), External("XMEM", 0)};
    TestPlugin& plugin = *instance.plugin;
    plugin.SetExtBuffInfo(&externals);
    const auto send = [&](KTBuffers* chain) {
        ASSERT_NE(chain, nullptr);
        plugin.SendAndFreeBuffers(chain, 0, true);
    };
    const double values[20] = {0.5, 1.5};
    // Twenty values are offered to an external of eight words, so the transfer is cut to eight.
    // LMEM takes the same words in both X and Y, each at offset 0.
    send(plugin.InitExternalFromArray(0, values, 20));
    EXPECT_EQ(instance.host.Word<float>(eExternalX, 1), 1.5f);
    EXPECT_EQ(instance.host.Word<float>(eExternalY, 1), 1.5f);
    EXPECT_THAT(Places(instance.host), Each(std::pair(0, 8)));
    const cmplx pairs[] = {{1, 2}, {3, 4}};
    // The count is in words and a complex value takes two. Three words therefore carry 1 and 2 to
    // 20 and 21, and the 3 of the next pair is not written at 22.
    send(plugin.InitExternalFromArray(1, pairs, 3));
    EXPECT_EQ(instance.host.Word<float>(eExternalX, 21), 2.0f);
    EXPECT_EQ(instance.host.Word<float>(eExternalX, 22), 0.0f); // half a value is none
    // Fills the whole external: five words from offset 20 end at 24.
    send(plugin.InitOneExternal(1, 3));
    EXPECT_EQ(instance.host.Word<float>(eExternalX, 24), 3.0f);
    // An external of size zero and an index past the last external both give null, so there is no
    // chain to free.
    EXPECT_EQ(plugin.InitOneExternal(2, 3), nullptr);
    EXPECT_EQ(plugin.InitExternalFromArray(7, values, 1), nullptr);
    EXPECT_EQ(plugin.PrepareExtReadBuffer(plugin.GetExternalBuffer(0), 0, 1), nullptr);
    EXPECT_TRUE(instance.host.live.empty());
}

TEST(ProcessMemory, PortsStemsAndTheSideChainFollowTheHost) {
    TestInstance instance;
    TestPlugin& plugin = *instance.plugin;
    plugin.SetNumInputs(3);
    plugin.SetNumSideChainInputs(1);
    plugin.SetNumOutputs(1);
    instance.Start();
    // Three inputs less one side chain leave two main inputs, which give 101; the single output
    // gives 100.
    EXPECT_EQ(plugin.GetInputStem(), 101);
    EXPECT_EQ(plugin.GetOutputStem(), 100);

    plugin.SetNumInputs(1000); // more than there are ports
    // Holds an entry for each of the 1000 inputs, so that reading one ID per input stays within
    // the array.
    int ids[1000] = {7, 8, 9};
    const sIO_PORT* ports = plugin.RefreshInputPORTInfo(ids);
    EXPECT_EQ(ports[1].m_ChannelID, 8);
    EXPECT_EQ(ports[1].m_Flags, 17u);
    ports = plugin.RefreshInputPORTInfo(nullptr);
    // Without IDs the port falls back to 65535 and loses the 16 that made its flags 17.
    EXPECT_EQ(ports[1].m_ChannelID, 65535);
    EXPECT_EQ(ports[1].m_Flags, 1u);

    struct Listener : KCAlgorithmListener {
        std::vector<bool> heard;
        void ActiveSideChainChanged(bool active) override { heard.push_back(active); }
    } listener;
    plugin.Broadcaster()->insert(&listener);
    instance.host.Forget();
    // A negative value changes nothing: the host is not called, and the listener below has heard
    // only the later change.
    plugin.ChangeSideChainActive(-1);
    EXPECT_TRUE(instance.host.log.empty());
    plugin.ChangeSideChainActive(2);
    ASSERT_THAT(instance.host.Operations(), ElementsAre(74));
    EXPECT_EQ(reinterpret_cast<intptr_t>(instance.host.log[0].a), 2);
    EXPECT_THAT(listener.heard, ElementsAre(true));

    // The host answers from within the change by switching the side chain off again. The inner
    // change must win over the outer one, both in the state and in what listeners hear last. The
    // check for an active side chain ends the recursion if the inner change reaches the host too.
    instance.host.onOther = [&](const FakeHost::Entry&) { // it has none to offer
        if (plugin.IsSideChainActive()) plugin.ChangeSideChainActive(0);
    };
    plugin.ChangeSideChainActive(1);
    EXPECT_FALSE(plugin.IsSideChainActive());
    EXPECT_FALSE(listener.heard.back());
    // The listener is a local that is destroyed before the instance, so it has to be taken out of
    // the broadcaster first.
    plugin.Broadcaster()->remove(&listener);
}

} // namespace
