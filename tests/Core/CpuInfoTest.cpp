/*
 * Feeds made-up processor answers to KCCPUInfo and checks the type number and the text it derives
 * from them. KCOtherCPU takes the place of the real processor: it serves stored CPUID leaves and a
 * mask of the register sets that the system saves. The choice depends on vendor, family, model,
 * feature bits and that mask together, so the rows of the table vary these inputs against each
 * other.
 */
#include "Core/CpuInfo.h"

#include <gtest/gtest.h>

#include <map>

namespace kvKelvoV13_1_0_186 {
namespace {

constexpr uint32_t SSE = 1u << 25;
constexpr uint32_t SSE2 = 1u << 26;
constexpr uint32_t SSE3 = 1u;
constexpr uint32_t SavesRegisters = 1u << 27;
// Includes the bit for saved registers, since AVX counts only if the system tells what it saves;
// one row below takes that bit away again.
constexpr uint32_t AVX = SavesRegisters | 1u << 28;
constexpr uint32_t AVX512 = 1u << 16;

// The low four bits of each number go to the base field, the rest to the extended one: model 85 is
// 0x55, which gives 5 << 16 | 5 << 4.
uint32_t Signature(uint32_t family, uint32_t model) {
    return (family >> 4) << 20 | (family & 15) << 8 | (model >> 4) << 16 | (model & 15) << 4;
}

class KCOtherCPU : public KCCPU {
public:
    KCOtherCPU(const char* vendor, uint32_t family, uint32_t model, uint32_t leaf1edx, uint32_t leaf1ecx,
               uint32_t leaf7ebx, uint64_t saved, uint32_t highest = 7)
        : m_Saved(saved) {
        KSCPURegisters& first = m_Leaves[0];
        first.eax = highest;
        // CPUID spreads the vendor's twelve characters over ebx, edx and ecx, in this order.
        std::memcpy(&first.ebx, vendor, 4);
        std::memcpy(&first.edx, vendor + 4, 4);
        std::memcpy(&first.ecx, vendor + 8, 4);
        m_Leaves[1] = {Signature(family, model), 0, leaf1ecx, leaf1edx};
        m_Leaves[7].ebx = leaf7ebx;
    }
    // Leaves that weren't filled read as zeros.
    KSCPURegisters Leaf(uint32_t number) const override {
        const auto found = m_Leaves.find(number);
        return found == m_Leaves.end() ? KSCPURegisters{} : found->second;
    }
    uint64_t SavedRegisters() const override { return m_Saved; }

private:
    std::map<uint32_t, KSCPURegisters> m_Leaves;
    uint64_t m_Saved;
};

TEST(CpuInfo, ChoosesTheProcessCode) {
    constexpr const char* intel = "GenuineIntel";
    constexpr const char* amd = "AuthenticAMD";
    struct KSCase {
        const char* m_Why;
        KCOtherCPU m_CPU;
        int m_Type;
        const char* m_Text;
    };
    for (const auto& [why, cpu, type, text] : {
             // Mask 0xE7 covers the AVX-512 registers, 0x07 stops at AVX and 0x03 at SSE, so the
             // type falls from 12 to 11 to 10 with the same feature bits.
             KSCase{"AVX-512", {intel, 6, 85, SSE2, AVX | SSE3, AVX512, 0xE7}, 12, "Multi Core with AVX512"},
             {"AVX only", {intel, 6, 85, SSE2, AVX | SSE3, 0, 0xE7}, 11, "Multi Core with AVX"},
             {"AVX-512 not saved", {intel, 6, 85, SSE2, AVX | SSE3, AVX512, 0x07}, 11, "Multi Core with AVX"},
             {"AVX not saved", {intel, 6, 85, SSE2, AVX | SSE3, AVX512, 0x03}, 10, "Generic Multi Core"},
             {"system doesn't tell",
              {intel, 6, 85, SSE2, (AVX & ~SavesRegisters) | SSE3, 0, 0xE7},
              10,
              "Generic Multi Core"},
             {"leaf 7 not reported",
              {intel, 6, 85, SSE2, AVX | SSE3, AVX512, 0xE7, 6},
              11,
              "Multi Core with AVX"},
             {"known by its model", {intel, 6, 15, SSE2, AVX, AVX512, 0xE7}, 10, "Generic Multi Core"},
             {"known by its model", {intel, 15, 3, SSE2, SSE3, 0, 0}, 8, "Generic"},
             {"old", {intel, 5, 1, 0, 0, 0, 0}, 0, "Generic"},
             {"SSE2", {intel, 6, 1, SSE2 | SSE, 0, 0, 0}, 5, "Generic"},
             {"extended family", {amd, 0x8F, 1, SSE2, AVX | SSE3, 0, 0x07}, 11, "Multi Core with AVX"},
             {"old", {amd, 5, 1, 0, 0, 0, 0}, 1, "Generic"},
             {"SSE2", {amd, 15, 1, SSE2 | SSE, 0, 0, 0}, 6, "Generic"},
             {"other maker", {"SomebodyElse", 6, 85, SSE2, AVX, AVX512, 0xE7}, 0, "Generic"},
         }) {
        const KCCPUInfo info(cpu);
        EXPECT_EQ(info.m_Type, type) << info.m_Vendor << ", " << why;
        EXPECT_EQ(info.GetTypeString(), text) << info.m_Vendor << ", " << why;
    }
    // With 0 as the highest leaf, the family in leaf 1 must be ignored even though it is filled.
    const KCCPUInfo silent(KCOtherCPU(intel, 6, 85, SSE2, AVX, AVX512, 0xE7, 0));
    EXPECT_EQ(silent.m_Features, 1u);
    EXPECT_EQ(silent.m_Family, 0u);
    EXPECT_EQ(GetCPUTypeString(), KCCPUInfo().GetTypeString());
}

} // namespace
} // namespace kvKelvoV13_1_0_186
