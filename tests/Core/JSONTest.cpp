#include "Core/JSON.h"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <string>

TEST(JSON, IsReadToAHundredLevels) {
    const auto nested = [](size_t depth) {
        std::string text(depth, '[');
        for (size_t i = 0; i < depth; ++i) text += "]";
        return text;
    };
    EXPECT_TRUE(ReadJSON(nested(100)).is_array());
    for (const std::string& text : {nested(101), nested(1'000'000), std::string(1'000'000, '['),
                                    "{\"a\\\"\":" + nested(100) + "}", std::string("[}"), std::string()})
        EXPECT_TRUE(ReadJSON(text).is_discarded()) << text.substr(0, 20);
    // Within a text, and side by side, brackets are no levels.
    EXPECT_TRUE(ReadJSON("[\"\\\\\",\"\\\"" + std::string(200, '[') + "\"]").is_array());
    std::string list = "[0";
    for (int i = 0; i < 200; ++i) list += ",[{}]";
    EXPECT_EQ(ReadJSON(list + "]").size(), 201u);
}
