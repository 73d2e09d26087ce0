#include "Core/SharedMem.h"

#include "Core/Errors.h"

#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

TEST(SharedMem, IsOneBlockForEachName) {
    const std::string name = "Kelvo test " + std::to_string(getpid());
    struct {
        char* address = nullptr;
        void* handle = nullptr;
    } first, second;
    auto open = [&](auto& m, uint64_t size) {
        return KCSharedMem::openSharedMem(name.c_str(), &m.address, size, m.handle);
    };
    auto close = [&](auto& m) {
        return KCSharedMem::closeSharedMem(name.c_str(), &m.address, false, 0, m.handle);
    };

    ASSERT_EQ(open(first, 16), 0);
    first.address[3] = 7;
    ASSERT_EQ(open(second, 16), 0);
    EXPECT_EQ(second.address[3], 7);
    EXPECT_EQ(close(second), 0);
    EXPECT_EQ(second.address, nullptr);
    EXPECT_EQ(second.handle, nullptr);
    EXPECT_EQ(close(second), 0);

    EXPECT_EQ(open(second, 1 << 20), eFMEndOfFile) << "a caller would write past its end";
    EXPECT_EQ(second.address, nullptr);
    EXPECT_EQ(second.handle, nullptr);
    close(first);
    ASSERT_EQ(open(second, 16), 0);
    EXPECT_EQ(second.address[3], 0) << "the last one took it away";
    close(second);
}
