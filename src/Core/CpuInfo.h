#pragma once

#include "Core/FixedString.h"
#include "Core/ProcessorType.h"

namespace kvKelvoV13_1_0_186 {

struct KSCPURegisters {
    uint32_t eax = 0;
    uint32_t ebx = 0;
    uint32_t ecx = 0;
    uint32_t edx = 0;
};

/// The processor that answers; a test gives the answers of another one.
class KELVO_API KCCPU {
public:
    virtual ~KCCPU() = default;
    virtual KSCPURegisters Leaf(uint32_t number) const;
    /// Which registers the system saves for each thread. Asked only when the processor says that it can tell.
    virtual uint64_t SavedRegisters() const;
};

/// What the processor is, and which variant of the process code suits it.
class KELVO_API KCCPUInfo {
public:
    enum KEFeature : uint32_t {
        eTimeStampCounter = 0x10,
        eMMX = 0x20,
        eConditionalMove = 0x40,
        eSSE = 0x400,
        eMemoryTypeRanges = 0x1000,
        eSSE2 = 0x2000,
        eSSE3 = 0x4000,
        eSSE41 = 0x8000,
        eSSE42 = 0x10000,
        eAVX = 0x20000,    ///< only when the system saves its registers
        eAVX512 = 0x40000, ///< likewise
    };

    explicit KCCPUInfo(const KCCPU& cpu = KCCPU());

    KCFixedString<31> GetTypeString() const;

    KCFixedString<31> m_Vendor = "UnknownVendr";
    KCFixedString<127> m_Brand = "UnknownCPUName";
    uint32_t m_Features = 0;
    uint32_t m_Family = 0; // with its extension, as the model
    uint32_t m_Model = 0;
    uint32_t m_Stepping = 0;
    uint32_t m_HighestLeaf = 0;
    ProcessorType m_Type = eProcessorGeneric;

private:
    void ReadCPUID(const KCCPU& cpu);
    ProcessorType Classify() const;
};

KELVO_API ProcessorType GetCPUType();
KELVO_API KCFixedString<31> GetCPUTypeString();

} // namespace kvKelvoV13_1_0_186
