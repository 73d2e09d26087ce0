#include "Components/ProcCodeDesc.h"

#include "Components/ProcessCodeManager.h"
#include "Core/Logger.h"
#include "XML/Values.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::ProcessMemory {

namespace {

using XML::CXMLElement;

constexpr uint32_t kCyclic = 1, kDRAM = 2;

void AddNumber(CXMLElement* parent, const char* name, long value) { parent->Add(name, value, std::dec); }

} // namespace

// ---- An external buffer ----

void CProcCodeDesc::SExternBuffDesc::ReadFromXML(const CXMLElement* element) {
    XML::ReadSubElements<uint32_t>(
        *element, {{"theSize", m_Size}, {"accessCount", m_AccessCount}, {"memAlign", m_Alignment}});
    for (const CXMLElement* child : element->m_SubElements) {
        if (child->m_Name == "memSpace") XML::ReadFromXML_KCFourCC(child, m_MemorySpace);
        if (child->m_Name == "cyclic") m_Flags |= kCyclic;
        if (child->m_Name == "DRAM") m_Flags |= kDRAM;
    }
}

CXMLElement* CProcCodeDesc::SExternBuffDesc::WriteToXML(CXMLElement* element) const {
    element->Add("memSpace", FourCCToString(m_MemorySpace).c_str());
    AddNumber(element, "theSize", m_Size);
    AddNumber(element, "accessCount", m_AccessCount);
    if (m_Flags & kCyclic) element->Add("cyclic");
    if (m_Flags & kDRAM) element->Add("DRAM");
    AddNumber(element, "memAlign", m_Alignment);
    return element;
}

void AllocateExternalBuf(std::vector<CProcCodeDesc>::iterator desc, size_t index, KCFourCC memorySpace,
                         unsigned size, unsigned flags, unsigned accessCount, unsigned alignment) {
    auto& externals = desc->ExternBuffDescs();
    if (index >= externals.size()) externals.resize(index + 1);
    CProcCodeDesc::SExternBuffDesc& external = externals[index];
    external.m_MemorySpace = memorySpace;
    external.m_Size = size;
    external.m_Flags = flags;
    external.m_AccessCount = accessCount;
    external.m_Alignment = alignment;
}

// ---- The description's element ----

void CProcCodeDesc::ReadFromXML(const CXMLElement* element) {
    XML::ReadSubElements<uint32_t>(*element, {{"States", m_States},
                                              {"Coefs", m_Coefs},
                                              {"InternalP", m_ProgramWords},
                                              {"NumInputs", m_TotalInputs},
                                              {"NumSideChainInputs", m_SideChainInputs},
                                              {"NumOutputs", m_Outputs},
                                              {"MaxSampleRate", m_MaxSampleRate},
                                              {"IdleInternalP", m_IdleProgramWords}});
    bool hasExternals = false;
    for (const CXMLElement* child : element->m_SubElements) {
        const std::string_view name = child->m_Name.view();
        if (name == "resType")
            XML::ReadFromXML_KCFourCC(child, m_ResType);
        else if (name == "ProcessFunctionName")
            m_ProcessFuncName = child->m_Text.c_str();
        else if (name == "resID")
            XML::ReadFromXML_Int(child, m_ResID);
        else if (name == "IdleCodeResID")
            XML::ReadFromXML_Int(child, m_IdleCodeResID);
        else if (name == "MIDIInput")
            XML::ReadFromXML_Bool(child, m_MIDIInput);
        else if (name == "ProcessorFamily")
            m_Family = NameToProcessorFamily(child->m_Text.c_str());
        else if (name == "DSPCode")
            child->GetAttrib("resID", m_ResID);
        else if (name == "IdleDSPCode")
            child->GetAttrib("resID", m_IdleCodeResID);
        else if (name == "CanRunOn")
            ReadCanRunOn(*child);
        else if (name == "ExternalReq") {
            if (!std::exchange(hasExternals, true)) m_Externals.clear();
            m_Externals.emplace_back().ReadFromXML(child);
        }
    }
}

void CProcCodeDesc::ReadCanRunOn(const CXMLElement& element) {
    int32_t cycles = 0;
    if (const CXMLElement* count = element.SubElement("CycleCount")) XML::ReadFromXML_Int(count, cycles);
    for (const CXMLElement* child : element.m_SubElements) {
        if (child->m_Name != "ProcessorSpecific") continue;
        const int specific = NameToProcessorSpecific(m_Family, child->m_Text.c_str());
        if (specific < 0) {
            KELVO_LOG(eLogWarning, "CProcCodeDesc::ReadFromXML",
                      "\"CanRunOn\" names " << child->m_Text.c_str()
                                            << ", which the \"ProcessorFamily\" before it doesn't have");
            continue;
        }
        if (size_t(specific) >= m_Cycles.size()) m_Cycles.resize(size_t(specific) + 1, -1);
        m_Cycles[size_t(specific)] = cycles;
    }
}

CXMLElement* CProcCodeDesc::WriteToXML(CXMLElement* element) const {
    element->Add("resType", FourCCToString(m_ResType).c_str());
    element->Add("ProcessFunctionName", m_ProcessFuncName.c_str());
    AddNumber(element, "resID", m_ResID);
    AddNumber(element, "IdleCodeResID", m_IdleCodeResID);
    element->Add("ProcessorFamily", ProcessorFamilyName(m_Family));
    AddNumber(element, "States", m_States);
    AddNumber(element, "Coefs", m_Coefs);
    AddNumber(element, "InternalP", m_ProgramWords);
    AddNumber(element, "IdleInternalP", m_IdleProgramWords);
    AddNumber(element, "NumInputs", m_TotalInputs);
    AddNumber(element, "NumSideChainInputs", m_SideChainInputs);
    AddNumber(element, "NumOutputs", m_Outputs);
    AddNumber(element, "MaxSampleRate", m_MaxSampleRate);
    element->Add("MIDIInput", m_MIDIInput);
    for (size_t i = 0; i < m_Cycles.size(); ++i) {
        const SProcessorSpec processor(m_Family, EProcessorSpecific(i));
        if (m_Cycles[i] == -1 || !processor.IsValidSpec()) continue;
        CXMLElement* canRunOn = element->Add("CanRunOn");
        canRunOn->Add("ProcessorSpecific", ProcessorSpecificName(processor));
        if (m_Cycles[i] != 0) AddNumber(canRunOn, "CycleCount", m_Cycles[i]);
    }
    for (const SExternBuffDesc& external : m_Externals) external.WriteToXML(element->Add("ExternalReq"));
    return element;
}

// ---- Processors ----

int CProcCodeDesc::FindSpecific(EProcessorSpecific specific) const {
    if (specific >= 0 && size_t(specific) < m_Cycles.size() && m_Cycles[size_t(specific)] != -1)
        return specific;
    return m_Cycles.empty() || m_Cycles[0] == -1 ? -1 : 0;
}

bool CProcCodeDesc::CyclesForSpecificProcessor(const SProcessorSpec& wanted, SProcessorSpec& found,
                                               int& cycles) const {
    cycles = -1;
    if (wanted.m_Family != m_Family) return false;
    found.m_Family = m_Family;
    const int specific = FindSpecific(wanted.m_Specific);
    if (specific < 0) return false;
    found.m_Specific = EProcessorSpecific(specific);
    cycles = m_Cycles[size_t(specific)];
    return true;
}

bool CProcCodeDesc::FindWeakestProcessor(SProcessorSpec& processor) const {
    processor.m_Family = m_Family;
    const auto weakest = std::ranges::find_if(m_Cycles, [](int32_t cycles) { return cycles != -1; });
    if (weakest == m_Cycles.end()) return false;
    processor.m_Specific = EProcessorSpecific(weakest - m_Cycles.begin());
    return true;
}

void CProcCodeDesc::DSPReqResForSpecificProcessor(const SProcessorSpec& processor, SDSPReqRes& out) const {
    SProcessorSpec found;
    out.m_Reserved = 0;
    if (!CyclesForSpecificProcessor(processor, found, out.m_Cycles)) return;
    out.m_Processor = processor;
    out.m_States = m_States;
    out.m_Coefs = m_Coefs;
    out.m_ProgramWords = m_ProgramWords;
    out.m_IdleProgramWords = m_IdleProgramWords;
    out.m_MaxSampleRate = m_MaxSampleRate;
    out.m_TotalInputs = m_TotalInputs;
    out.m_SideChainInputs = m_SideChainInputs;
    out.m_Outputs = m_Outputs;
    out.m_MainInputs = m_SideChainInputs ? m_TotalInputs - m_SideChainInputs : 0;
    out.m_CodeResID = m_ResID;
    out.m_IdleCodeResID = m_IdleCodeResID;
    if (m_Externals.empty()) return;
    out.m_Externals.clear();
    for (const SExternBuffDesc& required : m_Externals) {
        sEXT_BUFF& external = out.m_Externals.emplace_back();
        external.m_MemorySpace = required.m_MemorySpace;
        external.m_Size = int32_t(required.m_Size);
        external.m_Flags = required.m_Flags;
        external.m_AccessCount = required.m_AccessCount;
        external.m_Alignment = required.m_Alignment;
    }
}

uint32_t CProcCodeDesc::ExtAccessCount() const {
    uint32_t sum = 0;
    for (const SExternBuffDesc& external : m_Externals) sum += external.m_AccessCount;
    return sum;
}

bool operator==(const CProcCodeDesc& a, const CProcCodeDesc& b) {
    return a.m_ResType == b.m_ResType && a.m_ResID == b.m_ResID &&
           a.m_ProcessFuncName == b.m_ProcessFuncName && a.m_Family == b.m_Family &&
           a.m_States == b.m_States && a.m_Coefs == b.m_Coefs && a.m_ProgramWords == b.m_ProgramWords &&
           a.m_MaxSampleRate == b.m_MaxSampleRate && a.m_TotalInputs == b.m_TotalInputs &&
           a.m_SideChainInputs == b.m_SideChainInputs && a.m_Outputs == b.m_Outputs &&
           a.m_Externals == b.m_Externals && a.m_Cycles == b.m_Cycles &&
           a.m_IdleCodeResID == b.m_IdleCodeResID && a.m_IdleProgramWords == b.m_IdleProgramWords &&
           a.m_MIDIInput == b.m_MIDIInput;
}

} // namespace kvKelvoV13_1_0_186::ProcessMemory
