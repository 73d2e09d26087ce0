#include "Core/Logger.h"

#include "Platform/modules.h"
#include "Platform/process.h"

#include <gtest/gtest.h>

namespace {

KSLogRecord s_Record;
std::string s_Text;
HMODULE s_Module;

void Log(const KSLogRecord* record, const char* text, uint64_t length, HMODULE module) {
    s_Record = *record;
    s_Text.assign(text, length);
    s_Module = module;
}
bool IsEnabled(int level, int) { return level >= 5; }

constinit KSLoggerState s_State{nullptr, 1, 0};
constinit KSLoggerProxy s_Proxy{nullptr, Log, nullptr, IsEnabled, nullptr, nullptr, &s_State};

} // namespace

// The library asks for it while it is loaded.
extern "C" KSLoggerProxy* klog_get_logger_proxy_instance_v8() { return &s_Proxy; }

namespace {

TEST(Logger, MessagesReachTheHostWhileItListens) {
    int formatted = 0;
    auto text = [&formatted](const char* message) { return ++formatted, message; };
    KELVO_LOG(eLogError, "f", text("lost"));
    EXPECT_FALSE(IsLogEnabled(eLogError));

    s_State.active = &s_Proxy;
    KELVO_LOG(eLogWarning, "f", text("too low"));
    EXPECT_EQ(formatted, 0);
    KELVO_LOG(eLogError, "Some::Function", text("line ") << 7);
    EXPECT_EQ(s_Text, "line 7");
    EXPECT_STREQ(s_Record.function, "Some::Function");
    EXPECT_TRUE(std::string(s_Record.file).ends_with("LoggerTest.cpp"));
    EXPECT_EQ(s_Record.one, 1);
    EXPECT_EQ(s_Record.level, 6);
    EXPECT_EQ(std::string(s_Record.channel) + s_Record.blanks + s_Record.category, "MIXER   general");
    EXPECT_EQ(s_Module, platform::module_of(reinterpret_cast<void*>(&IsLogEnabled)));

    KELVO_LOG(eLogError, "f", std::string(5000, 'x'));
    EXPECT_EQ(s_Text.size(), 2047u);
    s_State.active = nullptr;
    EXPECT_FALSE(IsLogEnabled(eLogError));
}

TEST(Logger, TheLibrarySharesTheHostsState) {
    auto exported = platform::symbol(platform::module_of(reinterpret_cast<void*>(&IsLogEnabled)),
                                     "klog_get_logger_proxy_instance_v8");
    KSLoggerProxy* ours = reinterpret_cast<KSLoggerProxy* (*)()>(exported)();
    EXPECT_NE(ours, &s_Proxy);
    EXPECT_EQ(ours->state, &s_State);
    EXPECT_EQ(s_State.references, 2);
    EXPECT_FALSE(ours->isEnabled(eLogError, 0));
}

TEST(Logger, AHostWithoutLoggerHearsNothing) {
    platform::outcome result;
    ASSERT_TRUE(platform::run({KELVO_TEST_MODULES "/ProbeProgram", "", {}}, 20000, result));
    EXPECT_EQ(result.code, 0);
}

} // namespace
