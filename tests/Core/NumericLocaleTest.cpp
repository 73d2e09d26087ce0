#include "Core/NumericLocale.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <thread>

TEST(NumericLocale, RulesThisThreadOnly) {
    auto number = [] {
        char text[16];
        std::snprintf(text, sizeof text, "%.1f", 1.5);
        return std::string(text);
    };
    const locale_t before = uselocale(nullptr);
    {
        const Utils::KCScopedNumericLocale scope("C");
        EXPECT_EQ(number(), "1.5");
        EXPECT_NE(uselocale(nullptr), before);
        std::thread([] { EXPECT_EQ(uselocale(nullptr), LC_GLOBAL_LOCALE); }).join();
        const Utils::KCScopedNumericLocale unknown("no such locale"), null(nullptr);
        EXPECT_EQ(number(), "1.5");
    }
    EXPECT_EQ(uselocale(nullptr), before);
}
