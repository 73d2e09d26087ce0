#include "Versus.h"

#include "Core/Base64.h"
#include "Core/MemObj.h"
#include "Core/Threads.h"

#include <boost/beast/core/detail/base64.hpp>
#include <boost/beast/core/detail/base64.ipp>

#include <condition_variable>
#include <mutex>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

namespace {

namespace peer = boost::beast::detail::base64;

const std::vector<std::uint8_t> Chunk = [] {
    std::vector<std::uint8_t> bytes(30'000);
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{});
    return bytes;
}();

const std::string ChunkText = [] {
    std::string text(peer::encoded_size(Chunk.size()), 0);
    peer::encode(text.data(), Chunk.data(), Chunk.size());
    return text;
}();

KELVO_BENCH("encode 30 kB", "ours", [](benchmark::State& state) {
    for (auto _ : state) {
        std::string text;
        KCBase64::Encode(Chunk, text);
        benchmark::DoNotOptimize(text.data());
    }
});
KELVO_BENCH("encode 30 kB", "boost::beast", [](benchmark::State& state) {
    for (auto _ : state) {
        std::string text(peer::encoded_size(Chunk.size()), 0);
        peer::encode(text.data(), Chunk.data(), Chunk.size());
        benchmark::DoNotOptimize(text.data());
    }
});

KELVO_BENCH("decode 40 kB", "ours", [](benchmark::State& state) {
    for (auto _ : state) {
        std::vector<std::uint8_t> bytes;
        KCBase64::Decode(ChunkText, bytes);
        benchmark::DoNotOptimize(bytes.data());
    }
});
KELVO_BENCH("decode 40 kB", "boost::beast", [](benchmark::State& state) {
    for (auto _ : state) {
        std::vector<std::uint8_t> bytes(peer::decoded_size(ChunkText.size()));
        peer::decode(bytes.data(), ChunkText.data(), ChunkText.size());
        benchmark::DoNotOptimize(bytes.data());
    }
});

/// Records as a graphics stream adds them.
KELVO_BENCH("append 1000 records of 48 bytes", "ours", [](benchmark::State& state) {
    for (auto _ : state) {
        Utils::KCStMemObj block;
        for (int i = 0; i < 1000; ++i) std::memcpy(block.InPlaceAppendAndReserve(48), Chunk.data(), 48);
        benchmark::DoNotOptimize(block.GetPtr());
    }
});
KELVO_BENCH("append 1000 records of 48 bytes", "std::vector", [](benchmark::State& state) {
    for (auto _ : state) {
        std::vector<std::uint8_t> block;
        for (int i = 0; i < 1000; ++i) block.insert(block.end(), Chunk.begin(), Chunk.begin() + 48);
        benchmark::DoNotOptimize(block.data());
    }
});

class OurSignal : public kvThread::ThreadConditionSignal {
public:
    void Lock() { obtain_mutex(); }
    void Unlock() { release_mutex(); }
    bool Await() { return await_condition(1'000'000); }
    void Signal() { signal_condition_single(); }
};

class StandardSignal {
public:
    void Lock() { m_Mutex.lock(); }
    void Unlock() { m_Mutex.unlock(); }
    bool Await() {
        return m_Condition.wait_for(m_Mutex, std::chrono::seconds(1)) == std::cv_status::no_timeout;
    }
    void Signal() { m_Condition.notify_one(); }

private:
    std::recursive_mutex m_Mutex;
    std::condition_variable_any m_Condition;
};

/// Two threads wake each other in turn. A signal that gets lost shows in the counter "lost".
template <typename T> void PassTheBall(benchmark::State& state) {
    constexpr int Signals = 100'000;
    int lost = 0;
    for (auto _ : state) {
        T signal;
        int turn = 0;
        const auto play = [&](int me) {
            signal.Lock();
            for (int i = 0; i < Signals / 2; ++i) {
                while (turn != me) lost += !signal.Await();
                turn = 1 - me;
                signal.Signal();
            }
            signal.Unlock();
        };
        std::thread other(play, 1);
        play(0);
        other.join();
    }
    state.counters["lost"] = lost;
}
KELVO_BENCH("100,000 signals", "ours", PassTheBall<OurSignal>)->Unit(benchmark::kMillisecond)->UseRealTime();
KELVO_BENCH("100,000 signals", "std::condition_variable_any", PassTheBall<StandardSignal>)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
