/*
 * Checks the text that a plug-in shows when its memory is dumped to the screen. Each test puts
 * known words into a fake host, runs a dump while a scripted user answers its message box, and
 * compares the box with the expected text. Native and DSP plug-ins go through the same steps,
 * since they differ in where the dumped values come from. The fake host also records requests and
 * live buffers, which shows how much a dump asks for and that it gives everything back.
 */
#include "support/ScriptedUser.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

using namespace ProcessMemory;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

/// What a dump shows to the user.
template <class Dump> platform::message_request Shown(Dump dump) {
    // The answer must be queued before the dump runs, because the dump asks during the call. A
    // dump that shows nothing gives an empty request instead of an access past the end.
    scripted_user user;
    user.reply(platform::answer::ok);
    dump();
    return user.messages.empty() ? platform::message_request() : user.messages[0];
}

TEST(MemoryDumps, StatesAreShownPageByPage) {
    TestInstance instance;
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    plugin.GetProcessCodeManager().ProcCodeDescs().resize(1);
    auto& description = plugin.GetProcessCodeManager().ProcCodeDescs()[0];
    description.ProcessorFamily() = eProcessorFamilyX86;
    description.CyclesList() = {0};
    description.InternalX() = 25;
    ASSERT_EQ(plugin.SetCurrentProcessor({eProcessorFamilyX86, eProcessorSpecificGeneric}), 0);
    // Quarters are exact as floats, so the printed numbers can be compared as text: word 10 holds
    // 2.5, whose bits read as an integer are 1075838976.
    for (int i = 0; i < 25; ++i) instance.host.SetWord(eStates, i, float(i) / 4);

    const auto page = [&](int number, int perPage) {
        return Shown([&] { plugin.DumpDSPToScreen(eStates, number, perPage); }).text;
    };
    const std::string header = " ===  index: int32_t = double  ====\n";
    EXPECT_THAT(page(1, 10), StartsWith(header + "10: 1075838976 = 2.5\n"));
    EXPECT_THAT(page(1, 10), HasSubstr("\n19: 1083703296 = 4.75\n"));
    EXPECT_THAT(page(1, 10), Not(HasSubstr("\n20: ")));
    // Page 2 begins at word 20 of 25, so five lines follow the header.
    EXPECT_EQ(std::ranges::count(page(2, 10), '\n'), 1 + 5);
    // Pages before the first or past the last word, a product that overflows int and a negative
    // page size all leave just the header.
    for (const auto& [number, perPage] : {std::pair(-1, 10), {3, 10}, {INT_MAX, INT_MAX}, {1, -10}})
        EXPECT_EQ(page(number, perPage), header);
    instance.host.grants = [](const auto&) { return false; };
    EXPECT_EQ(page(0, 10), header);
    EXPECT_TRUE(instance.host.live.empty());
}

TEST(MemoryDumps, NativeCodeHasItsCoefficientsHere) {
    TestInstance native, dsp("", "", "pDPI");
    for (TestInstance* instance : {&native, &dsp}) {
        instance->Start(2);
        TestPlugin& plugin = *instance->plugin;
        plugin.ConvertFracToCoefs(0.5, 1);
        // The plug-in's own coefficient is 0.5 and the host's is -0.5, so the sign in the text
        // tells which of the two was shown.
        instance->host.SetWord(eCoefficients, 1, -0.5f);
        const auto shown = Shown([&] { plugin.DumpDSPToScreen(eCoefficients, 0, 8); });
        EXPECT_EQ(shown.title, "======== Coefs ========\n");
        EXPECT_THAT(shown.text, HasSubstr(instance == &native ? "\n1: 1056964608 = 0.5 = 0x3f000000\n"
                                                              : "\n1: -1090519040 = -0.5 = 0xbf000000\n"));
        const std::string program = Shown([&] { plugin.DumpDSPToScreen(eProgramCode, 0, 8); }).text;
        EXPECT_EQ(program.find("Invalid request") != program.npos, instance == &native);
        EXPECT_EQ(Shown([&] { plugin.DumpDSPToScreen(3, 0, 8); }).text, "Invalid DSP type to dump");

        instance->host.Forget();
        // Kind 3 is invalid and asks for nothing. The DSP plug-in needs the host for the other
        // three kinds, the native one for a single kind.
        for (const int which : {0, 1, 2, 3}) plugin.DumpDSP(which);
        EXPECT_EQ(instance->host.requests.size(), instance == &native ? 1u : 3u);
        EXPECT_TRUE(instance->host.live.empty());
    }
}

TEST(MemoryDumps, ExternalsShowTheirFirstWords) {
    TestInstance instance;
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    std::vector<sEXT_BUFF> externals(1);
    externals[0].m_MemorySpace = "LMEM";
    externals[0].m_Size = 100;
    externals[0].m_Offset = 1000;
    plugin.SetExtBuffInfo(&externals);
    // Host address 1028 is index 28 of an external that begins at 1000, the last index shown. The
    // integer 7 read as float bits gives the tiny 9.80909e-45.
    instance.host.SetWord(eExternalX, 1028, 7);
    const std::string all = Shown([&] { plugin.DumpAllDSPExternalsToScreen(0); }).text;
    EXPECT_THAT(all, StartsWith("===== External #0 Count=100, Offset=1000 - 1099 *****\n"
                                "===== Dumping Externals 0..29  =====\n"
                                "===== XMEM =====\n===== index: int: double: =====0: 0  : 0\n"));
    EXPECT_THAT(all, HasSubstr("\n28: 7  : 9.80909e-45\n===== YMEM =====\n"));
    EXPECT_THAT(all, Not(HasSubstr("\n29: ")));

    std::ostringstream text;
    instance.host.Forget();
    // Ten words from index 98 would pass the end of 100, so the request is cut to two words at
    // 1000 + 98.
    plugin.DumpAnExternalToScreen(0, 98, 10, text);
    EXPECT_THAT(text.str(), HasSubstr("99: 0"));
    EXPECT_EQ(instance.host.requests[0].m_Offset, 1098);
    EXPECT_EQ(instance.host.requests[0].m_Size, 2);
    text.str("");
    // There is one external, so -1 and 1 lie just outside the list and must write nothing.
    for (const int index : {-1, 1}) plugin.DumpAnExternalToScreen(index, 0, 10, text);
    EXPECT_EQ(text.str(), "");
}

} // namespace
