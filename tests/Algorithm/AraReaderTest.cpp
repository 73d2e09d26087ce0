#include "Algorithm/AraReader.h"

#include "Core/MemObj.h"
#include "support/TestPlugin.h"

#include <gmock/gmock.h>

using namespace KPAPI_PROCESS_MEMORY;
using testing::ElementsAre;

namespace {

/// Sample i of channel c is 1000 * c + i.
struct FakeDocument : KIAraDocument {
    std::vector<KSAraAudioSource> sources;
    int openReaders = 0;

    size_t GetNumAudioSources() const override { return sources.size(); }
    KSAraAudioSource GetAudioSource(size_t index) const override { return sources[index]; }
    void* createAudioReaderForSource(void* source, bool use64BitSamples) override {
        EXPECT_FALSE(use64BitSamples);
        EXPECT_EQ(source, sources[0].m_Ref);
        ++openReaders;
        return this;
    }
    bool readAudioSamples(void*, int64_t position, int64_t count, void* const* buffers) override {
        for (int c = 0; c < sources[0].m_NumChannels; ++c)
            for (int64_t i = 0; i < count; ++i)
                static_cast<float*>(buffers[c])[i] = float(1000 * c + position + i);
        return true;
    }
    void destroyAudioReader(void*) override { --openReaders; }
};

TEST(AraReader, ReadsTheFirstSourceOfTheDocument) {
    TestInstance instance;
    FakeDocument document;
    KelvoSoundBuf channels[2];
    sNativeShellInfo info = {};
    info.m_Reserved2 = 77;
    int numChannels = -5, numSamples = -6;
    const auto read = [&] { instance.plugin->ReadARASamples(channels, info, numChannels, numSamples); };

    read(); // no host
    instance.plugin->SetExecCallBack(FakeHost::Call, instance.host.Refcon());
    read(); // a host without a document
    instance.host.onOther = [&](const FakeHost::Entry& call) {
        if (call.operation == eHostGetSampleAccess) *static_cast<KIAraDocument**>(call.a) = &document;
    };
    read(); // no sources
    document.sources = {{int64_t{1} << 31, 44100, 2, nullptr}};
    read(); // more than can be told
    EXPECT_EQ(numChannels, -5);
    EXPECT_EQ(numSamples, -6);
    EXPECT_EQ(channels[0].m_Samples, nullptr);
    EXPECT_EQ(info.m_SampleRate, 0);

    int source;
    document.sources = {{480, 44100.9, 2, &source}, {7, 96000, 1, nullptr}};
    channels[1].m_Samples = static_cast<float*>(Utils::NewKTPtr(4));
    channels[1].m_Step = 2;
    read();
    EXPECT_EQ(numChannels, 2);
    EXPECT_EQ(numSamples, 480);
    EXPECT_THAT(std::vector(&info.m_SampleRate, &info.m_Three2 + 1),
                ElementsAre(44100, 0, 0, 480, 0, 77, 0, 0, 3, 3));
    EXPECT_EQ(channels[0].m_Samples[479], 479);
    EXPECT_EQ(channels[1].m_Samples[0], 1000);
    EXPECT_EQ(channels[1].m_Step, 1);
    EXPECT_EQ(document.openReaders, 0);
    for (KelvoSoundBuf& channel : channels) {
        void* samples = channel.m_Samples;
        Utils::DisposeKTPtr(samples);
    }
}

} // namespace
