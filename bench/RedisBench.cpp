/*
 * Times the reporter's writes to a Redis server of its own, once for a single value and once for
 * all parameters. Reported holds what both sides need: the server, a plug-in with its reporter,
 * and a second, bare connection. For the dump, the bare side first lets the reporter write, reads
 * the resulting hashes back, and then sends the same fields again by itself.
 */
#include "Automation/PluginRedisReporter.h"
#include "Versus.h"
#include "support/RedisServer.h"
#include "support/TestPlugin.h"

#include <hiredis/hiredis.h>

// What a plug-in with 2,000 parameters writes to a server, beside hiredis alone with the same commands.
namespace {

constexpr int kParams = 2000, kBatch = 100;

struct Reported {
    Reported() {
        std::string params = "<Params>";
        for (int i = 0; i < kParams; ++i) params += "<Parameter Name='P" + std::to_string(i) + "'/>";
        instance = std::make_unique<TestInstance>(params + "</Params>");
        instance->Start(kParams);
        reporter = std::make_unique<KCPluginRedisReporter>(instance->info, instance->plugin.get());
        // The server is a member declared first, so it exists and has its port before this body
        // runs.
        bare = redisConnect("127.0.0.1", server.port);
    }
    ~Reported() {
        redisFree(bare);
        // The reporter got a pointer to the plug-in, so it goes before the instance does.
        reporter.reset();
    }
    // Passes each word with its length, so spaces or null bytes in a word do no harm. The caller
    // must release the reply with freeReplyObject.
    redisReply* Ask(const std::vector<std::string>& command) const {
        std::vector<const char*> texts;
        std::vector<size_t> lengths;
        for (const std::string& word : command) texts.push_back(word.data()), lengths.push_back(word.size());
        return static_cast<redisReply*>(
            redisCommandArgv(bare, int(texts.size()), texts.data(), lengths.data()));
    }

    RedisServer server;
    std::unique_ptr<TestInstance> instance;
    std::unique_ptr<KCPluginRedisReporter> reporter;
    redisContext* bare = nullptr;
};

void Report(benchmark::State& state) {
    const Reported reported;
    for (auto _ : state) reported.reporter->report_runtime_detail("gain", "-3.5 dB");
}
void ReportBare(benchmark::State& state) {
    const Reported reported;
    const std::string key = reported.reporter->instance_name();
    // hiredis takes each %s as one whole argument, so the space in "-3.5 dB" doesn't split the
    // value.
    for (auto _ : state)
        freeReplyObject(redisCommand(reported.bare, "HSET %s gain %s", key.c_str(), "-3.5 dB"));
}

void Dump(benchmark::State& state) {
    const Reported reported;
    for (auto _ : state) reported.reporter->report_params("id");
}
void DumpBare(benchmark::State& state) {
    const Reported reported;
    reported.reporter->report_params("id");
    std::vector<std::vector<std::string>> commands;
    for (int i = 0; i < kParams; ++i) {
        const std::string key =
            reported.reporter->instance_name() + std::string(":params:") + std::to_string(i);
        redisReply* const fields = reported.Ask({"HGETALL", key});
        commands.push_back({"HSET", key});
        // HGETALL gives names and values in turn, which is just the order that HSET wants. The
        // words are copied, because the reply is freed below.
        for (size_t n = 0; n < fields->elements; ++n)
            commands.back().emplace_back(fields->element[n]->str, fields->element[n]->len);
        freeReplyObject(fields);
    }
    // Ten fields would give 22 words with the command and the key; an empty hash gives only 2.
    if (commands.front().size() < 20) state.SkipWithError("nothing was written");
    std::vector<const char*> texts;
    std::vector<size_t> lengths;
    for (auto _ : state)
        for (size_t i = 0; i < commands.size(); ++i) {
            texts.clear(), lengths.clear();
            for (const std::string& word : commands[i])
                texts.push_back(word.data()), lengths.push_back(word.size());
            // This only puts the command into the connection's buffer, as a copy, so both vectors
            // can be used again for the next one.
            redisAppendCommandArgv(reported.bare, int(texts.size()), texts.data(), lengths.data());
            // After each 100 commands, redisGetReply sends them and collects as many replies.
            // kParams must stay a multiple of kBatch, or replies would be left over for the next
            // pass.
            if (i % kBatch != kBatch - 1) continue;
            for (int n = 0; n < kBatch; ++n) {
                void* reply = nullptr;
                redisGetReply(reported.bare, &reply);
                freeReplyObject(reply);
            }
        }
}

KELVO_BENCH("report a value", "ours", Report);
KELVO_BENCH("report a value", "hiredis", ReportBare);
KELVO_BENCH("dump 2,000 parameters", "ours", Dump);
KELVO_BENCH("dump 2,000 parameters", "hiredis", DumpBare);

} // namespace
