#pragma once

#include "Components/ComponentInfo.h"
#include "Components/ProcCodeDesc.h"
#include "Components/ProcessMemory.h"
#include "Resources/ResUser.h"

#include <map>

namespace kvKelvoV13_1_0_186 {

namespace ProcessMemory {

/// What one process code needs on one processor.
struct KELVO_API SDSPReqRes {
    SDSPReqRes() = default;
    explicit SDSPReqRes(const SProcessorSpec& processor) : m_Processor(processor) {}
    SDSPReqRes(int programWords, int cycles, const SProcessorSpec& processor)
        : m_ProgramWords(uint32_t(programWords)), m_Cycles(cycles), m_Processor(processor) {}
    /// A copy has the default kind; assignment takes it over.
    SDSPReqRes(const SDSPReqRes& other) {
        *this = other;
        m_Kind = kDefaultKind;
    }
    SDSPReqRes& operator=(const SDSPReqRes&) = default;
    bool operator==(const SDSPReqRes&) const = default;
    void ResetAllMembers();

    static constexpr uint32_t kDefaultKind = 3;

    uint32_t m_Kind = kDefaultKind;
    uint32_t m_Reserved = 0;
    uint32_t m_States = 0;
    uint32_t m_Coefs = 0;
    uint32_t m_ProgramWords = 0;
    uint32_t m_MaxSampleRate = 0;
    uint32_t m_TotalInputs = 0; ///< with the side chain's
    uint32_t m_SideChainInputs = 0;
    uint32_t m_Outputs = 0;
    uint32_t m_MainInputs = 0; ///< 0 without a side chain
    std::vector<sEXT_BUFF> m_Externals;
    int32_t m_Cycles = 0; ///< -1: none
    int32_t m_CodeResID = 0;
    SProcessorSpec m_Processor;
    int32_t m_IdleCodeResID = 0;
    uint32_t m_IdleProgramWords = 0;
};

/// Loose: program words, cycles and surplus external buffers of b don't matter.
KELVO_API bool CompareDSPReqRes(const SDSPReqRes& a, const SDSPReqRes& b, bool compareExternals, bool loose,
                                bool compareProcessor);

} // namespace ProcessMemory

/// Knows the process codes of one component, and what each needs where.
class KELVO_API CProcessCodeManager : public CXMLable {
public:
    CProcessCodeManager() = default;
    /// Both take over the descriptions and the resource base.
    CProcessCodeManager(const CProcessCodeManager& other);
    CProcessCodeManager& operator=(const CProcessCodeManager& other);
    friend bool operator==(const CProcessCodeManager& a, const CProcessCodeManager& b) {
        return a.m_ResBase == b.m_ResBase && a.m_Descriptions == b.m_Descriptions;
    }

    /// Adds what the plug-in's two "ProcessXML" resources have for the component.
    int ReadProcCodeDescForComponent(KelvoComponentInfo& component, RM::KCResContainerUser& resources);
    /// For many components of one plug-in: read the resources once, and take each one's descriptions from
    /// them.
    static int ReadXMLTrees(RM::KCResContainerUser& resources, XML::CXMLElement& first,
                            XML::CXMLElement& second);
    int ReadProcCodeDescForComponentFromXMLTrees(KelvoComponentInfo& component, XML::CXMLElement& first,
                                                 XML::CXMLElement& second);
    /// Appends; the list is not emptied first.
    using CXMLable::ReadFromXML;
    using CXMLable::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;

    std::vector<ProcessMemory::CProcCodeDesc>& ProcCodeDescs() { return m_Descriptions; }
    int16_t GetResBase() const { return m_ResBase; }
    void SetResBase(short base) { m_ResBase = base; }

    /// An exact match wins; else the last description that can stand in.
    bool CanRunOnSpecificProcessor(const SProcessorSpec& wanted, SProcessorSpec& found) const;
    bool FindWeakestProcessor(SProcessorSpec& processor) const;
    bool GetDSPReqResForSpecificProcessor(const SProcessorSpec& processor,
                                          ProcessMemory::SDSPReqRes& out) const;
    void FixCodeNum(short resourceNumber, int words);
    void FixIdleCodeNum(short idleResourceNumber, int words);

    /// A default name is appended to the text, a given one replaces it.
    void GetExternalMemoryName(size_t index, KCFixedStringBase& name) const;
    void SetExternalMemoryName(size_t index, const char* name);

private:
    std::vector<ProcessMemory::CProcCodeDesc> m_Descriptions;
    int16_t m_ResBase = 0;
    KelvoComponentInfo m_Component;
    std::map<size_t, KCFixedString<1023>> m_ExternalMemoryNames;
};

} // namespace kvKelvoV13_1_0_186
