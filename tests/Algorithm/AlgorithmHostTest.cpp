/*
 * Checks what happens in a plug-in when the host changes its settings: sample rate, bypass, mute,
 * track, music information, main thread and data folder. The fixture sets up a second plug-in
 * whose overridden hooks write down their calls, connects it to the fake host and to a reporter
 * that keeps each report as text, and clears the host's log. The tests then call the setters and
 * compare hooks, host calls and reports. A recurring rule is that hooks which may send buffers run
 * under the instance's lock, whereas reports leave only when it is free.
 */
#include "Automation/PluginInfo.h"
#include "Core/MemObj.h"
#include "Core/Random.h"
#include "Resources/ResKey.h"
#include "support/ScriptedUser.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Writes down which hooks are called, and with what.
struct Hooked : TestPlugin {
    using TestPlugin::TestPlugin;
    std::vector<std::string> calls;
    // Hands over the calls and empties the list, so each check sees only what came after the one
    // before.
    std::vector<std::string> Calls() { return std::exchange(calls, {}); }

    // The odd result lets a test see whether a hook's return value reaches the caller:
    // ChangeSampleRate passes the 5 on, while SetTrackVolume returns 0 in spite of the 7.
    int ChangeSampleRateSelf() override { return calls.push_back("rate"), 5; }
    void SetBypassSelf() override { calls.push_back("bypass"); }
    KTBuffers* SetMuteSelf(bool mute) override {
        // Only muting makes a buffer, of one word. With a null result there is nothing to send,
        // and the host must not be called.
        return mute ? NewBuffer(0, getToWRITE(), 0, 0, 1, 0) : nullptr;
    }
    int SetTrackNameSelf(const char* key, const char* name) override {
        return calls.push_back(std::string(key) + ":" + name), 7;
    }
    int SetTrackVolumeSelf(const char*, double volume) override {
        return calls.push_back("volume " + std::to_string(volume)), 7;
    }
    void SetMusicInfoSelf() override { calls.push_back("music"); }
};

struct Reporter : KIRuntimeReporter {
    std::vector<std::string> reports;
    std::vector<std::string> Reports() { return std::exchange(reports, {}); }

    bool IsUsable() const override { return true; }
    void Report(const char* key, std::string_view text) override { Add(key, std::string(text)); }
    void Report(const char* key, int64_t value) override { Add(key, std::to_string(value)); }
    void Report(const char* key, bool value) override { Add(key, value ? "yes" : "no"); }
    void Add(const std::string& key, const std::string& value) {
        reports.push_back(key + "=" + value);
        // Runs inside the report, so a test can look at the lock or cause further reports while
        // one is being delivered.
        if (onReport) onReport();
    }
    std::function<void()> onReport;
};

struct HostSettings : testing::Test {
    HostSettings() {
        plugin.SetExecCallBack(FakeHost::Call, instance.host.Refcon());
        plugin.SetRuntimeReporter(&reporter);
        // Drops the host calls made during the set-up, so that the logs start empty in each test.
        instance.host.Forget();
    }
    ~HostSettings() override { plugin.Dispose(); }

    // The order of these members matters. The plug-in is built from the instance's info and
    // container, so it comes last, and it is destroyed before the reporter and the host it was
    // given.
    TestInstance instance;
    Reporter reporter;
    Hooked plugin{instance.info, instance.container};
};

TEST_F(HostSettings, SampleRatesHaveALimit) {
    auto& descriptions = plugin.GetProcessCodeManager().ProcCodeDescs();
    descriptions.resize(1);
    descriptions[0].ProcessorFamily() = eProcessorFamilyX86;
    descriptions[0].CyclesList() = {0};
    descriptions[0].MaxSampleRate() = 96000;
    // The limit belongs to the description of the current processor, so the processor has to be
    // chosen after the description is filled in.
    plugin.SetCurrentProcessor(plugin.GetDefaultProcessorForComponent());
    // 44100 is the present rate already, so it is reported but the hook does not run.
    EXPECT_EQ(plugin.ChangeSampleRate(44100), 0);
    EXPECT_THAT(plugin.Calls(), IsEmpty());
    // One above the limit is refused and the report still names the old rate. The limit itself is
    // allowed.
    EXPECT_EQ(plugin.ChangeSampleRate(96001), -5026);
    EXPECT_THAT(plugin.Calls(), IsEmpty());
    EXPECT_EQ(plugin.ChangeSampleRate(96000), 5);
    EXPECT_THAT(plugin.Calls(), ElementsAre("rate"));
    EXPECT_THAT(reporter.Reports(), ElementsAre("SampleRate=44100", "SampleRate=44100", "SampleRate=96000"));
}

TEST_F(HostSettings, BypassAndMuteReachAnActiveProcess) {
    EXPECT_EQ(plugin.SetBypass(false), nullptr);
    // While the process is inactive the new bypass is taken without calling the hook.
    plugin.SetBypass(true);
    EXPECT_THAT(plugin.Calls(), IsEmpty());
    plugin.SetProcessActive(true);
    reporter.Reports();
    plugin.SetBypass(false);
    EXPECT_THAT(plugin.Calls(), ElementsAre("bypass"));
    EXPECT_EQ(plugin.SetMute(false), 0);
    EXPECT_TRUE(instance.host.log.empty());
    EXPECT_EQ(plugin.SetMute(true), 0);
    // The one buffer from SetMuteSelf leads to exactly three host calls, in this order.
    EXPECT_THAT(instance.host.Operations(), ElementsAre(5, 0, 4));
    EXPECT_THAT(reporter.Reports(), ElementsAre("isBypassed=no", "isMute=no", "isMute=yes"));
}

TEST_F(HostSettings, HooksThatMaySendBuffersHaveTheLock) {
    struct Sending : TestPlugin {
        using TestPlugin::TestPlugin;
        std::string calls;
        // Writes the hook's name if the calling thread holds the lock, otherwise a word that
        // spoils the comparison below. The null result means that there is nothing to send.
        KTBuffers* Call(const char* hook) {
            calls += IsLockedByMe() ? hook : "unlocked ";
            return nullptr;
        }
        KTBuffers* SetMuteSelf(bool) override { return Call("mute "); }
        KTBuffers* SetDelaySelf(int) override { return Call("delay "); }
        KTBuffers* SetNoiseRatioSelf(bool) override { return Call("noise "); }
        KTBuffers* InitAlgSelf(bool) override { return Call("init "); }
        void SetTrimModeRatioSelf(double) override { Call("trim "); }
        int UpdateHostTrackStateSelf(bool) override { return Call("monitoring "), 0; }
        int SetTrackNameSelf(const char*, const char*) override { return Call("name "), 0; }
        int SetSideChainNum(unsigned) override { return Call("side chain "), 0; }
    } sending(instance.info, instance.container);
    sending.SetMute(true);
    sending.SetDelay(5);
    sending.SetNoiseRatio(0.5);
    // This ends in InitAlgSelf as well, which is why the expected text has "init" twice.
    sending.ResetAudioBuffers();
    sending.InitAlg(true);
    sending.SetTrimModeRatio(0.5);
    sending.UpdateHostTrackState(true);
    sending.SetTrackName("k", "Bass");
    // The side chain is set through the host's function, which finds the plug-in by the handle's
    // algorithm pointer.
    PluginInstance handle;
    handle.m_Algorithm = &sending;
    SetPluginInfo_uint32_t(handle, uint32_t(KCFourCC("side")), 1, 0);
    EXPECT_EQ(sending.calls, "mute delay noise init init trim monitoring name side chain ");
    sending.Dispose();
}

TEST_F(HostSettings, ReportsWaitForTheInstancesLock) {
    // Asks from another thread, as the lock's owner could enter again and would always find it
    // free. A lock that was obtained is given back at once.
    const auto isFree = [this] {
        bool isFree = false;
        std::thread([&] {
            isFree = plugin.TryLockAlg();
            if (isFree) plugin.UnLockAlg();
        }).join();
        return isFree;
    };
    reporter.onReport = [&] { EXPECT_TRUE(isFree()) << "the reporter may wait for its server"; };
    plugin.SetBypass(true);
    plugin.ToggleActiveSetup(eSetupActive);
    {
        // Both changes are made under the lock, so their reports have to wait. The list read
        // inside the block holds just the two from before, and the others arrive in their order
        // when the lock is released.
        const KCAlgorithmLocker lock(plugin);
        plugin.SetBypass(false);
        plugin.SetMute(true);
        EXPECT_THAT(reporter.Reports(), ElementsAre("isBypassed=yes", "active_setup=1"));
    }
    EXPECT_THAT(reporter.Reports(), ElementsAre("isBypassed=no", "isMute=yes"));
}

TEST_F(HostSettings, NobodySendsForeverWhatOthersReport) {
    int count = 0;
    // Each delivered report causes another one from a second thread, so a sender that went on
    // until nothing was left would be kept busy up to the 1000 that end the test. The join also
    // requires that Report does not wait for the thread that is sending.
    reporter.onReport = [&] { // meanwhile another thread has something to say, too
        if (++count < 1000) std::thread([&] { plugin.Report("other", int64_t{count}); }).join();
    };
    plugin.SetMute(true);
    // One call delivers a limited number of reports and leaves the rest.
    EXPECT_LT(count, 100);
    reporter.onReport = nullptr;
    // With the chain of reports cut, an idle call delivers what was left, and the newest value
    // must not be lost.
    plugin.DoIdle(3);
    EXPECT_EQ(reporter.reports.back(), "other=" + std::to_string(count)) << "the last word comes later";
}

TEST_F(HostSettings, TheTrackHasANameAndAVolume) {
    // The name has 112 characters. Carriage return and line feed become one space each, the hook
    // gets the full length, and the stored name is cut to 63.
    const std::string longName = "Lead\r\nVocals" + std::string(100, '!');
    plugin.SetTrackName("k", longName.c_str());
    EXPECT_THAT(plugin.Calls(), ElementsAre("k:Lead  Vocals" + std::string(100, '!')));
    EXPECT_EQ(plugin.GetTrackName().size(), 63u);
    // The stored, shortened name given back is no change, so the hook stays silent.
    plugin.SetTrackName("k", plugin.GetTrackName().c_str());
    EXPECT_THAT(plugin.Calls(), IsEmpty());
    // A null name and an empty one together make a single call with an empty name.
    plugin.SetTrackName("k", nullptr);
    plugin.SetTrackName("k", "");
    EXPECT_THAT(plugin.Calls(), ElementsAre("k:"));

    // The repeated volume makes no second call. The text that is no number and the null pointer
    // together add one call, with 0.
    for (const char* text : {"-6.5", "-6.5", "loud", static_cast<const char*>(nullptr)})
        EXPECT_EQ(plugin.SetTrackVolume("k", text), 0);
    EXPECT_THAT(plugin.Calls(), ElementsAre("volume -6.500000", "volume 0.000000"));
}

TEST_F(HostSettings, MusicInfoMayBeGivenInPart) {
    // A field of -1 is not given and keeps its value, so the tempo of 90 survives the second call.
    // Resolution and denominator are given in neither call and show their defaults, 1 and 4.
    plugin.SetMusicInfo({-1, 90, -1, -1});
    plugin.SetMusicInfo({-1, -1, -1, 3});
    EXPECT_EQ(plugin.GetMusicInfo().m_Resolution, 1);
    EXPECT_EQ(plugin.GetMusicInfo().m_Tempo, 90);
    EXPECT_EQ(plugin.GetMusicInfo().m_Denominator, 4);
    EXPECT_EQ(plugin.GetMusicInfo().m_Numerator, 3);
    EXPECT_THAT(plugin.Calls(), ElementsAre("music", "music"));
}

TEST_F(HostSettings, TheMainThreadIsSetOnce) {
    bool isMain = false;
    const auto ask = [&] { isMain = plugin.IsCurThreadMainThread(); };
    // Until a main thread is set, every thread that asks counts as the main thread.
    std::thread(ask).join();
    EXPECT_TRUE(isMain);
    EXPECT_TRUE(plugin.SetMainThreadRef(kvThread::GetCurrentThreadRef()));
    // A second thread cannot take over the role: the call returns false and the first reference
    // stays.
    std::thread([&] { EXPECT_FALSE(plugin.SetMainThreadRef(kvThread::GetCurrentThreadRef())); }).join();
    std::thread(ask).join();
    EXPECT_FALSE(isMain);
    EXPECT_TRUE(plugin.IsCurThreadMainThread());
}

TEST_F(HostSettings, DataLieBesideThePlugin) {
    const TempFolder& folder = instance.bundle.Folder();
    // Starts with a valid path to show that a failed search clears it.
    FM::KCStPath path("/");
    EXPECT_EQ(plugin.GetDataFolder(path), -1016);
    EXPECT_FALSE(path.IsValid());
    folder.Write("Data/IRs/hall.wav", "");
    KelvoComponentInfo inner = instance.info;
    // The bundle lies in Plug-ins/V13 and the data two levels further up, so the search has to
    // climb through the parent folders.
    inner.pluginFilePath = folder.Path("Plug-ins/V13/X.bundle");
    Hooked plugin(inner, instance.container);
    EXPECT_EQ(plugin.GetDataFolder(path), 0);
    EXPECT_EQ(path, folder.Path("Data"));
    EXPECT_EQ(plugin.GetDataSubFolder("IRs", path), 0);
    // A missing subfolder is an error, yet the path is filled in with the place where it would be.
    EXPECT_EQ(plugin.GetDataSubFolder("Rooms", path), -1016);
    EXPECT_EQ(path, folder.Path("Data/Rooms"));
    EXPECT_EQ(plugin.GetPathToFileInDataFolder("IRs/hall.wav", path), 0);
    // The path exists but is a folder, which does not count as a file.
    EXPECT_EQ(plugin.GetPathToFileInDataFolder("IRs", path), -1002);

    // A remembered folder counts as long as it exists.
    folder.Write("Plug-ins/Data/x", "");
    EXPECT_EQ(plugin.GetDataFolder(path), 0);
    EXPECT_EQ(path, folder.Path("Data"));
    std::filesystem::rename(folder / "Data", folder / "Gone");
    EXPECT_EQ(plugin.GetDataFolder(path), 0);
    EXPECT_EQ(path, folder.Path("Plug-ins/Data"));
    EXPECT_STREQ(plugin.GetPluginValue_c_str("DataFolderPath", ""), path.GetNativePathString().c_str());
    // A remembered path that does not exist leads to a new search, and its result replaces the
    // value.
    plugin.SetPluginValue_c_str("DataFolderPath", "/no such folder");
    EXPECT_EQ(plugin.GetDataFolder(path), 0);
    EXPECT_STREQ(plugin.GetPluginValue_c_str("DataFolderPath", ""), path.GetNativePathString().c_str());
}

TEST_F(HostSettings, ALongDataFolderIsNotCut) {
    const TempFolder& folder = instance.bundle.Folder();
    // The first 127 characters of the data folder's path name another folder.
    const std::string parent(127 - folder.Text().size() - 1, 'p');
    folder.Write(parent + "/x", "");
    folder.Write(parent + "long/Data/x", "");
    KelvoComponentInfo info = instance.info;
    info.pluginFilePath = folder.Path(parent + "long/V13/X.bundle");
    Hooked plugin(info, instance.container);
    // The first round searches for the folder and the second uses what was remembered. Both must
    // give the full path.
    for (int i = 0; i < 2; ++i) {
        FM::KCStPath path;
        EXPECT_EQ(plugin.GetDataFolder(path), 0);
        EXPECT_EQ(path, folder.Path(parent + "long/Data"));
    }
}

TEST_F(HostSettings, PlugInsAskForSmallThings) {
    Utils::KCStMemObj data;
    EXPECT_EQ(plugin.GetPluginResource(KCResKey("AlgXML", 7), data), -3000);
    instance.bundle.Write("AlgXML/7.xml", "<a/>");
    EXPECT_EQ(plugin.GetPluginResource(KCResKey("AlgXML", 7), data), 0);
    EXPECT_EQ(data.GetPtrSize(), 4u);

    KTNativeDLLRefType* module = nullptr;
    EXPECT_EQ(cALGORITHM::GetKelvoLibHandle(module), 0);
    EXPECT_NE(module, nullptr);

    // The seed comes from the object's address as a cALGORITHM. The cast matters, since the
    // address of a base can differ from that of the derived object.
    EXPECT_EQ(plugin.get_rnd_seed(true),
              KURand(reinterpret_cast<int64_t>(static_cast<cALGORITHM*>(&plugin))));
    // This file's presence next to the plug-in forces the seed to 0, which makes runs repeatable.
    instance.bundle.Folder().Write("Diagnostics/zero_seed/on", "");
    EXPECT_EQ(plugin.get_rnd_seed(true), 0);

    scripted_user user;
    // The answers are used in this order, one for each question. Cancelling gives a fixed word in
    // place of a path.
    user.choose_file(instance.bundle.Folder().Text()).cancel_file();
    EXPECT_EQ(plugin.GetPathFromUser().c_str(), instance.bundle.Folder().Text());
    EXPECT_STREQ(plugin.GetPathFromUser().c_str(), "Canceled");
}

} // namespace
