#include "Core/CpuInfo.h"

#include <cpuid.h>

namespace kvKelvoV13_1_0_186 {

namespace {

constexpr uint32_t FirstExtendedLeaf = 0x80000000;

bool HasBit(uint32_t bits, int bit) { return bits >> bit & 1; }

struct KSFeatureBit {
    int m_Bit;
    uint32_t m_Feature;
};

uint32_t Features(uint32_t bits, std::initializer_list<KSFeatureBit> table) {
    uint32_t features = 0;
    for (const auto& [bit, feature] : table)
        if (HasBit(bits, bit)) features |= feature;
    return features;
}

} // namespace

KSCPURegisters KCCPU::Leaf(uint32_t number) const {
    KSCPURegisters registers;
    __cpuid_count(number, 0, registers.eax, registers.ebx, registers.ecx, registers.edx);
    return registers;
}

uint64_t KCCPU::SavedRegisters() const {
    uint32_t low;
    uint32_t high;
    __asm__("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
    return uint64_t{high} << 32 | low;
}

KCCPUInfo::KCCPUInfo(const KCCPU& cpu) {
    ReadCPUID(cpu);
    m_Type = Classify();
}

void KCCPUInfo::ReadCPUID(const KCCPU& cpu) {
    const KSCPURegisters first = cpu.Leaf(0);
    m_HighestLeaf = first.eax;
    m_Vendor.clear();
    for (const uint32_t part : {first.ebx, first.edx, first.ecx})
        m_Vendor.append(reinterpret_cast<const char*>(&part), sizeof part);
    m_Features = 0x1;
    if (m_HighestLeaf == 0) return;

    const KSCPURegisters leaf = cpu.Leaf(1);
    m_Family = (leaf.eax >> 20 & 0xFF) << 4 | (leaf.eax >> 8 & 0xF);
    m_Model = (leaf.eax >> 16 & 0xF) << 4 | (leaf.eax >> 4 & 0xF);
    m_Stepping = leaf.eax & 0xF;
    m_Features |= 0x2;
    m_Features |= Features(leaf.edx, {{4, eTimeStampCounter},
                                      {23, eMMX},
                                      {15, eConditionalMove},
                                      {25, eSSE},
                                      {12, eMemoryTypeRanges},
                                      {26, eSSE2}});
    m_Features |= Features(leaf.ecx, {{0, eSSE3}, {19, eSSE41}, {20, eSSE42}});

    // Code that uses registers which the system doesn't save dies on its first instruction.
    constexpr uint64_t avxRegisters = 0x06;
    constexpr uint64_t avx512Registers = 0xE6;
    const uint64_t saved = HasBit(leaf.ecx, 27) ? cpu.SavedRegisters() : 0;
    if (HasBit(leaf.ecx, 28) && (saved & avxRegisters) == avxRegisters) m_Features |= eAVX;
    if (m_HighestLeaf >= 7 && HasBit(cpu.Leaf(7).ebx, 16) && (saved & avx512Registers) == avx512Registers)
        m_Features |= eAVX512;

    const bool amd = m_Vendor == "AuthenticAMD";
    const uint32_t signature = leaf.eax & 0xFFF;
    if (amd && signature >= 0x588 && signature <= 0x5FF) m_Features |= 0x800;
    if (cpu.Leaf(FirstExtendedLeaf).eax <= FirstExtendedLeaf) return;
    const uint32_t extended = cpu.Leaf(FirstExtendedLeaf + 1).edx;
    m_Features |= 0x4 | Features(extended, {{31, 0x80}});
    if (amd) m_Features |= Features(extended, {{30, 0x100}, {22, 0x200}});
}

ProcessorType KCCPUInfo::Classify() const {
    struct KSModel {
        uint32_t m_Family;
        uint32_t m_Model;
        int m_Type;
    };
    constexpr KSModel models[] = {
        {6, 7, 4},   {6, 8, 4},   {6, 10, 4},  {6, 11, 4}, {6, 9, 7},  {6, 13, 7}, {6, 14, 10},
        {6, 15, 10}, {6, 22, 10}, {6, 23, 10}, {15, 1, 5}, {15, 2, 5}, {15, 3, 8}, {15, 6, 8},
    };
    const bool amd = m_Vendor == "AuthenticAMD";
    if (!amd && m_Vendor != "GenuineIntel") return eProcessorGeneric;
    if (amd && m_Family < 6) return ProcessorType{1};
    if (!amd) {
        if (m_Family == 4 || m_Family == 5) return eProcessorGeneric;
        for (const KSModel& each : models)
            if (m_Family == each.m_Family && m_Model == each.m_Model)
                return static_cast<ProcessorType>(each.m_Type);
    }
    if (m_Features & eAVX512) return eProcessorMultiCoreAVX512;
    if (m_Features & eAVX) return eProcessorMultiCoreAVX;
    if (m_Features & eSSE3) return eProcessorMultiCore;
    if (m_Features & eSSE2) return ProcessorType{amd ? 6 : 5};
    if (m_Features & eSSE) return ProcessorType{amd ? 3 : 4};
    return ProcessorType{amd ? 2 : 0};
}

KCFixedString<31> KCCPUInfo::GetTypeString() const {
    switch (m_Type) {
    case eProcessorMultiCore: return "Generic Multi Core";
    case eProcessorMultiCoreAVX: return "Multi Core with AVX";
    case eProcessorMultiCoreAVX512: return "Multi Core with AVX512";
    default: return "Generic";
    }
}

ProcessorType GetCPUType() { return KCCPUInfo().m_Type; }
KCFixedString<31> GetCPUTypeString() { return KCCPUInfo().GetTypeString(); }

} // namespace kvKelvoV13_1_0_186
