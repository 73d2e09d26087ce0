#pragma once

#include "Components/ProcessorSpec.h"
#include "Core/FixedString.h"
#include "Core/FourCC.h"
#include "XML/XMLable.h"

#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186::ProcessMemory {

struct SDSPReqRes;

/// One variant of a plug-in's process code: where it is, what memory it needs and which processors run it.
class KELVO_API CProcCodeDesc : public CXMLable {
public:
    /// An external buffer that the code asks for.
    class KELVO_API SExternBuffDesc : public CXMLable {
    public:
        using CXMLable::ReadFromXML;
        using CXMLable::WriteToXML;
        void ReadFromXML(const XML::CXMLElement* element) override;
        XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
        friend bool operator==(const SExternBuffDesc& a, const SExternBuffDesc& b) {
            return a.m_MemorySpace == b.m_MemorySpace && a.m_Size == b.m_Size &&
                   a.m_AccessCount == b.m_AccessCount && a.m_Flags == b.m_Flags &&
                   a.m_Alignment == b.m_Alignment;
        }

        KCFourCC m_MemorySpace; ///< "XMEM", "YMEM" or "LMEM"
        uint32_t m_Size = 0;    ///< in DSP words
        uint32_t m_AccessCount = 0;
        uint32_t m_Flags = 0; ///< bit 0 cyclic, bit 1 DRAM
        uint32_t m_Alignment = 0;
    };

    /// Fields that no child names keep their values: several elements can make one description.
    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    /// The generic code stands in for a processor that isn't listed.
    bool CyclesForSpecificProcessor(const SProcessorSpec& wanted, SProcessorSpec& found, int& cycles) const;
    bool FindWeakestProcessor(SProcessorSpec& processor) const;
    /// What the code needs on this processor; only `m_Cycles` becomes -1 when it doesn't run there.
    void DSPReqResForSpecificProcessor(const SProcessorSpec& processor, SDSPReqRes& out) const;
    uint32_t ExtAccessCount() const;

    KCFourCC& ResType_() { return m_ResType; }
    KCFourCC ResType_() const { return m_ResType; }
    int16_t& ResID_() { return m_ResID; }
    int16_t ResID_() const { return m_ResID; }
    const KCFixedString<63>& GetProcessFuncName() const { return m_ProcessFuncName; }
    void SetProcessFuncName(const KCFixedString<63>& name) { m_ProcessFuncName = name; }
    EProcessorFamily& ProcessorFamily() { return m_Family; }
    EProcessorFamily ProcessorFamily() const { return m_Family; }
    uint32_t& InternalX() { return m_States; }
    uint32_t InternalX() const { return m_States; }
    uint32_t& InternalY() { return m_Coefs; }
    uint32_t InternalY() const { return m_Coefs; }
    uint32_t& InternalP() { return m_ProgramWords; }
    uint32_t InternalP() const { return m_ProgramWords; }
    uint32_t& MaxSampleRate() { return m_MaxSampleRate; }
    uint32_t MaxSampleRate() const { return m_MaxSampleRate; }
    uint32_t& TotalInputs() { return m_TotalInputs; }
    uint32_t TotalInputs() const { return m_TotalInputs; }
    uint32_t& SideChainInputs() { return m_SideChainInputs; }
    uint32_t SideChainInputs() const { return m_SideChainInputs; }
    uint32_t& Outputs() { return m_Outputs; }
    uint32_t Outputs() const { return m_Outputs; }
    std::vector<SExternBuffDesc>& ExternBuffDescs() { return m_Externals; }
    const std::vector<SExternBuffDesc>& ExternBuffDescs() const { return m_Externals; }
    /// By EProcessorSpecific; -1: the code doesn't run there.
    std::vector<int32_t>& CyclesList() { return m_Cycles; }
    const std::vector<int32_t>& CyclesList() const { return m_Cycles; }
    int16_t& IdleResID_() { return m_IdleCodeResID; }
    int16_t IdleResID_() const { return m_IdleCodeResID; }
    uint32_t& IdleInternalP() { return m_IdleProgramWords; }
    uint32_t IdleInternalP() const { return m_IdleProgramWords; }
    bool& HasMIDIInput() { return m_MIDIInput; }
    bool HasMIDIInput() const { return m_MIDIInput; }

    friend KELVO_API bool operator==(const CProcCodeDesc& a, const CProcCodeDesc& b);

private:
    void ReadCanRunOn(const XML::CXMLElement&);
    /// The entry that counts for this model; -1: none.
    int FindSpecific(EProcessorSpecific) const;

    KCFourCC m_ResType;
    int16_t m_ResID = 0;
    KCFixedString<63> m_ProcessFuncName;
    EProcessorFamily m_Family = eProcessorFamilyNone;
    uint32_t m_States = 0, m_Coefs = 0, m_ProgramWords = 0;
    uint32_t m_MaxSampleRate = 0;
    uint32_t m_TotalInputs = 0, m_SideChainInputs = 0, m_Outputs = 0; ///< the first one counts the second
    std::vector<SExternBuffDesc> m_Externals;
    std::vector<int32_t> m_Cycles;
    int16_t m_IdleCodeResID = 0;
    uint32_t m_IdleProgramWords = 0;
    bool m_MIDIInput = false;
};

/// Puts a requirement into its place in the list, which grows as far as needed.
KELVO_API void AllocateExternalBuf(std::vector<CProcCodeDesc>::iterator desc, size_t index,
                                   KCFourCC memorySpace, unsigned size, unsigned flags, unsigned accessCount,
                                   unsigned alignment);

} // namespace kvKelvoV13_1_0_186::ProcessMemory
