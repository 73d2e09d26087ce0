#include "Core/MemObj.h"

#include "Core/Errors.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

namespace {

using namespace Utils;

constexpr std::uint64_t TooMuch = std::uint64_t{1} << 62;
constexpr std::uint64_t Most = ~std::uint64_t{0};

KCStMemObj Block(std::string_view text) { return KCStMemObj(text.data(), text.size()); }
std::string Text(const KCStMemObj& block) {
    return block.Empty() ? std::string()
                         : std::string(static_cast<const char*>(block.GetPtr()), block.GetPtrSize());
}

void ExpectSizes(const KCStMemObj& block, std::uint64_t used, std::uint64_t allocated) {
    EXPECT_EQ(block.GetPtrSize(), used);
    EXPECT_EQ(block.GetAllocatedPtrSize(), allocated);
}

TEST(RawBlocks, ComeAndGo) {
    EXPECT_EQ(NewKTPtr(0), nullptr);
    EXPECT_EQ(NewKTPtrClear(0), nullptr);
    void* block = nullptr;
    EXPECT_EQ(ResizeKTPtr(block, 0), 0);
    EXPECT_EQ(block, nullptr);
    EXPECT_EQ(ResizeKTPtr(block, 4), 0);
    std::memcpy(block, "abc", 4);
    EXPECT_EQ(ResizeKTPtr(block, 100), 0);
    EXPECT_STREQ(static_cast<char*>(block), "abc");

    void* const before = block;
    EXPECT_EQ(ResizeKTPtr(block, TooMuch), eMemOutOfMemory);
    EXPECT_EQ(block, before);

    void* copy = nullptr;
    EXPECT_EQ(DuplicateKTPtr(block, 4, copy), 0);
    EXPECT_STREQ(static_cast<char*>(copy), "abc");
    DisposeKTPtr(copy);
    EXPECT_EQ(DuplicateKTPtr(block, TooMuch, copy), eMemOutOfMemory);
    EXPECT_EQ(copy, nullptr);

    EXPECT_EQ(ResizeKTPtr(block, 0), 0);
    DisposeKTPtr(block);
    EXPECT_EQ(block, nullptr);
    DisposeKTPtr(block);
}

TEST(RawBlocks, CarryStandardContainers) {
    std::vector<int, KTPtrSTLAllocator<int>> numbers(1000, 7);
    EXPECT_EQ(numbers.back(), 7);
    KTPtrSTLAllocator<int> allocator;
    EXPECT_THROW((void)allocator.allocate(TooMuch), std::bad_alloc);
    EXPECT_THROW((void)allocator.allocate(TooMuch / 4), std::bad_alloc);
}

TEST(MemObj, GrowsExactlyOrTwofold) {
    KCStMemObj block;
    EXPECT_EQ(block.Append(nullptr, 0), 0);
    ExpectSizes(block, 0, 0);
    EXPECT_EQ(block.AppendAndReserve("0123456789", 10), 0);
    ExpectSizes(block, 10, 20);
    EXPECT_EQ(block.AppendAndReserve("abcde", 5), 0);
    ExpectSizes(block, 15, 20);
    EXPECT_EQ(block.Append("ABCDEFGHIJ", 10), 0);
    ExpectSizes(block, 25, 25);
    std::memcpy(block.InPlaceAppendAndReserve(1), "!", 1);
    ExpectSizes(block, 26, 52);
    EXPECT_EQ(Text(block), "0123456789abcdeABCDEFGHIJ!");

    EXPECT_EQ(block.ReserveHeadroom(26), 0);
    ExpectSizes(block, 26, 52);
    EXPECT_EQ(block.ReserveHeadroom(27), 0);
    ExpectSizes(block, 26, 53);
    EXPECT_EQ(block.ResizePtr(3), 0);
    EXPECT_EQ(block.ResizePtrDelta(2), 0);
    ExpectSizes(block, 5, 53);
    EXPECT_EQ(block, Block("01234"));
    EXPECT_EQ(block.Assign(nullptr, 9), 0);
    ExpectSizes(block, 0, 53);
    EXPECT_TRUE(block.Empty());
}

TEST(MemObj, PadsToAnAlignment) {
    KCStMemObj block = Block("12345678");
    EXPECT_EQ(block.ResizePtrAlign(4, '.'), 0);
    ExpectSizes(block, 8, 8);
    block.Append("9", 1);
    EXPECT_EQ(block.ResizePtrAlign(4, '.'), 0);
    ExpectSizes(block, 12, 12);
    EXPECT_EQ(Text(block), "123456789...");
    EXPECT_EQ(block.ResizePtrAlign(0, '.'), 0);
    ExpectSizes(block, 12, 12);
}

TEST(MemObj, IsUnchangedWithoutMemory) {
    KCStMemObj block = Block("kept");
    const char byte = 0;
    for (const std::uint64_t size : {TooMuch, Most, Most - 2}) {
        EXPECT_EQ(block.Append(&byte, size), eMemOutOfMemory);
        EXPECT_EQ(block.AppendAndReserve(&byte, size), eMemOutOfMemory);
        EXPECT_EQ(block.InPlaceAppendAndReserve(size), nullptr);
        EXPECT_EQ(block.Assign(&byte, size), eMemOutOfMemory);
        EXPECT_EQ(block.ReservePtr(size), eMemOutOfMemory);
        EXPECT_EQ(block.ReserveHeadroom(size), eMemOutOfMemory);
        EXPECT_EQ(block.ResizePtr(size), eMemOutOfMemory);
        EXPECT_EQ(block.ResizePtrDelta(size), eMemOutOfMemory);
        EXPECT_EQ(block.ResizePtrAlign(size, 0), eMemOutOfMemory);
        EXPECT_EQ(KCStMemObjVec<std::uint64_t>(block).reserve(size), eMemOutOfMemory);
        ExpectSizes(block, 4, 4);
        EXPECT_EQ(Text(block), "kept");
    }

    KCStMemObj refused(TooMuch);
    ExpectSizes(refused, 0, 0);
    EXPECT_EQ(refused.Append("ok", 2), 0);
    EXPECT_EQ(Text(refused), "ok");
}

TEST(MemObj, TakesDataFromInsideItself) {
    KCStMemObj block = Block("abcdef");
    EXPECT_EQ(block.Append(block), 0);
    EXPECT_EQ(Text(block), "abcdefabcdef");
    EXPECT_EQ(block.AppendAndReserve(static_cast<const char*>(block.GetPtr()) + 2, 3), 0);
    EXPECT_EQ(Text(block), "abcdefabcdefcde");
    const char* begin = static_cast<const char*>(block.GetPtr()) + 1;
    EXPECT_EQ(block.Assign(begin, begin + 6), 0);
    EXPECT_EQ(Text(block), "bcdefa");
    const KCStMemObj& same = block;
    block = same;
    EXPECT_EQ(Text(block), "bcdefa");
}

TEST(MemObj, CopiesBytesAndMovesBlocks) {
    KCStMemObj source = Block("source");
    source.ReservePtr(100);
    KCStMemObj copy(source);
    ExpectSizes(copy, 6, 6);
    KCStMemObj target = Block("a longer target");
    target = source;
    ExpectSizes(target, 6, 15);
    EXPECT_EQ(target, copy);

    const void* const block = source.GetPtr();
    KCStMemObj moved(std::move(source));
    EXPECT_EQ(moved.GetPtr(), block);
    ExpectSizes(source, 0, 0);
    target.TakeOver(moved);
    EXPECT_EQ(target.GetPtr(), block);
    ExpectSizes(target, 6, 100);
    ExpectSizes(moved, 0, 0);

    void* given = nullptr;
    std::uint64_t length = 0;
    target.GiveAway(given, length);
    EXPECT_EQ(given, block);
    EXPECT_EQ(length, 6u);
    ExpectSizes(target, 0, 0);
    DisposeKTPtr(given);
}

TEST(MemObj, ComparesLengthsFirst) {
    EXPECT_LT(KCStMemObj::Compare(Block("zzz"), Block("aaaaa")), 0);
    EXPECT_LT(KCStMemObj::Compare(Block("aab"), Block("aac")), 0);
    EXPECT_EQ(KCStMemObj::Compare(KCStMemObj(), KCStMemObj()), 0);
}

TEST(MemoryState, CountsTheLastOfTheAddressSpaceAsFull) {
    EXPECT_DOUBLE_EQ(NormalizeMemoryUsage(30, false), 70);
    EXPECT_DOUBLE_EQ(NormalizeMemoryUsage(53.5, true), 50);
    EXPECT_DOUBLE_EQ(NormalizeMemoryUsage(7, true), 100);
    EXPECT_DOUBLE_EQ(NormalizeMemoryUsage(4.5, true), 100 - 0.5 / 96 * 100);

    for (const auto read : {GetPhysicalMemoryRawData, GetVirtualMemoryRawData}) {
        std::uint64_t total = 0, available = 0, used = 0;
        EXPECT_EQ(read(total, available, used), 0);
        EXPECT_GT(available, 0u);
        EXPECT_GT(used, 0u);
        EXPECT_EQ(used, total - available);
    }
    double percent = -1;
    EXPECT_EQ(GetNormalizedMemoryUsagePercent(percent, false), 0);
    EXPECT_TRUE(percent > 0 && percent < 100) << percent;
}

TEST(MemObjVec, DoublesItsCapacity) {
    KCStMemObj block;
    KCStMemObjVec<std::uint64_t> numbers(block);
    for (const std::uint64_t capacity : {1, 2, 4, 4, 8}) {
        EXPECT_EQ(numbers.push_back(capacity), 0);
        EXPECT_EQ(numbers.capacity(), capacity);
    }
    while (numbers.size() < numbers.capacity()) numbers.push_back(0);
    EXPECT_EQ(numbers.push_back(numbers[1]), 0);
    EXPECT_EQ(KCStMemObjVecConst<std::uint64_t>(block)[8], 2u);
    EXPECT_EQ(std::vector<std::uint64_t>(numbers.begin(), numbers.end()),
              (std::vector<std::uint64_t>{1, 2, 4, 4, 8, 0, 0, 0, 2}));
}

} // namespace
