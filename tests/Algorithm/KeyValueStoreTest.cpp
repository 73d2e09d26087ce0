#include "Algorithm/KeyValueStore.h"

#include "support/TestPlugin.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

TEST(KeyValueStore, PlainValuesGoThroughPointersOfTheirType) {
    KCKeyValue store;
    int x = 0;
    store.Set("x", &x);
    store.Set("x", 5);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(store.Get("x", int64_t{-1}), 5);
    store.Set("x", 1.5);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(store.Get("x", 0.0), 1.5);

    x = 7;
    store.Set("x", &x);
    int successor = 3;
    store.Set("y", &successor);
    store.ReplacePointerByValue(&x);
    x = successor = 8;
    EXPECT_EQ(store.Get("x", 0), 7);
    EXPECT_EQ(store.Get("y", 0), 8);
}

TEST(KeyValueStore, ReadersGetTheTypeTheyAskFor) {
    KCKeyValue store;
    store.Set("real", -2.7);
    store.Set("big", (uint64_t{1} << 32) + 1);
    store.Set("nan", std::nan(""));
    store.Set("huge", 1e30);
    store.SetText("text", "true");
    store.Set("call", KCKeyValue::KTFunction<int>([calls = 0]() mutable { return ++calls; }));
    EXPECT_EQ(store.Get("real", 0), -2);
    EXPECT_EQ(store.Get("big", 0), 1);
    EXPECT_TRUE(store.Get("nan", false));
    EXPECT_EQ(store.Get("huge", 0), std::numeric_limits<int>::max());
    EXPECT_FALSE(store.Get("text", false));
    EXPECT_EQ(store.Get("missing", 3.5f), 3.5f);
    EXPECT_EQ(store.Get("call", 0), 1);

    const std::string longKey(200, 'k');
    store.Set(longKey.c_str(), true);
    EXPECT_TRUE(store.Has(longKey.substr(0, 127).c_str()));
}

TEST(KeyValueStore, ValuesHaveTexts) {
    KCKeyValue store;
    store.Set("double", 0.5);
    store.Set("float", 0.5f);
    store.Set("int", -3);
    store.Set("bool", true);
    store.SetText("text", "abc");
    store.Set("function", KCKeyValue::KTFunction<int>([]() -> int { throw 1; })); // the dump doesn't call it
    const struct {
        const char *key, *text;
    } cases[] = {
        {"double", "0.5000000000"}, {"float", "0.50000"}, {"int", "-3"}, {"bool", "true"}, {"text", "abc"}};
    for (const auto& c : cases) EXPECT_STREQ(store.GetText(c.key, "default"), c.text);
    EXPECT_STREQ(store.GetText("missing", "default"), "default");

    KCKeyValue one, none;
    one.Set("a", 5);
    EXPECT_EQ(one.GetAll(), "[\n[\n\"a\",\n\"int\",\n\"5\"\n]\n]");
    EXPECT_EQ(none.GetAll(), "[]");
    EXPECT_NE(store.GetAll().find("\"function\",\n\"int\"\n]"), std::string::npos);
}

TEST(KeyValueStore, BytesAreCheckedForTheirNumber) {
    KCKeyValue store;
    store.SetText("text", "abc");
    store.Set("number", 1);
    char buffer[4] = "???";
    EXPECT_FALSE(store.GetBinary("text", buffer, 2));
    EXPECT_TRUE(store.GetBinary("text", buffer, 3));
    EXPECT_STREQ(buffer, "abc");
    const int value = 9;
    EXPECT_EQ(store.SetBinary("number", &value, 2), -1);
    EXPECT_EQ(store.Get("number", 0), 1);
    EXPECT_EQ(store.SetBinary("number", &value, 4), 0);
    EXPECT_EQ(store.Get("number", 0), 9);
    store.Set("flag", false);
    EXPECT_EQ(store.SetBinary("flag", "\x80", 1), 0);
    EXPECT_EQ(store.Get("flag", 0), 1);
    EXPECT_EQ(store.SetBinary("text", "xyz", 2), 0);
    EXPECT_STREQ(store.GetText("text", ""), "xy");
    EXPECT_EQ(store.SetBinary("new", &value, 4), 0);
    EXPECT_STREQ(store.GetText("new", ""), "std::monostate");
}

TEST(KeyValueStore, AnInstancePublishesItsFields) {
    TestInstance instance;
    instance.Start();
    TestPlugin& plugin = *instance.plugin;
    plugin.SetNumInputs(5);
    EXPECT_EQ(plugin.GetPluginValue_int32_t("inputs:num", -1), 5);
    plugin.SetPluginValue_int32_t("samplerate", 96000);
    EXPECT_EQ(plugin.GetSampleRate(), 96000);
    int channels = -1;
    EXPECT_EQ(plugin.GetPluginValueBinary("channels:num:max", &channels, 4), 0);
    EXPECT_EQ(channels, 0);
    EXPECT_EQ(plugin.GetPluginValue_int32_t("ShowAllHTMLs", 0), -3521);
    EXPECT_EQ(plugin.GetPluginValue_int32_t("GUI_System_ExecuteCopy", 0), -3521);
    EXPECT_EQ(plugin.SetPluginValueBinary("x", nullptr, 4), eMemNullPointer);
}

} // namespace
