#include "Algorithm/Algorithm.h"

#include <algorithm>
#include <cstring>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

int cALGORITHM::Locate(KPAPI_1::LocateInfo* info, int*, int*) {
    m_DSPType = info->m_DSPType;
    m_CodeOfs = info->m_CodeOfs;
    m_StatesOfs = info->m_StatesOfs;
    m_CoefsOfs = info->m_CoefsOfs;
    m_IdleCodeOfs = info->m_IdleCodeOfs;
    return 0;
}

int16_t cALGORITHM::GetCodeResID() const { return m_IsNative ? 1000 : int16_t(m_DSPReqRes.m_CodeResID); }

// ---- Coefficients ----

// The images are sized in InitData, for the counts of that moment: a coefficient that they don't hold has the
// image's end for its place, and nothing is written there.

char* cALGORITHM::FindWord(std::vector<char>& image, int index) const {
    return image.data() + std::min(size_t(int64_t{m_DSPWordSize} * index), image.size());
}
std::vector<char>& cALGORITHM::GetCoefImage(bool withBypass) {
    return (withBypass && m_Bypass ? m_BypassCoefImages : m_CoefImages)[m_ActiveSetup];
}
template <class T> void cALGORITHM::WriteCoef(int (*toWord)(T, char*), T value, int index, bool withBypass) {
    std::vector<char>& image = GetCoefImage(withBypass);
    char* const word = FindWord(image, index);
    const ptrdiff_t room = image.data() + image.size() - word;
    if (room > 0 && room >= m_DSPWordSize) toWord(value, word);
}

char* cALGORITHM::GetPointerToCoef(int setup, int index) { return FindWord(m_CoefImages[setup], index); }
char* cALGORITHM::GetPointerToBypassCoef(int setup, int index) {
    return FindWord(m_BypassCoefImages[setup], index);
}
char* cALGORITHM::GetPointerToCoefWithBypass(int, int index) { return FindWord(GetCoefImage(true), index); }

void cALGORITHM::ConvertFracToCoefs(double value, int index) {
    WriteCoef(m_Converters.m_FracToWord, value, index, false);
}
void cALGORITHM::ConvertFixToCoefs(int value, int index) {
    WriteCoef(m_Converters.m_FixToWord, double(value), index, false);
}
void cALGORITHM::ConvertIntToCoefs(int value, int index) {
    WriteCoef(m_Converters.m_IntToWord, value, index, false);
}
void cALGORITHM::ConvertDFracToCoefs(double value, int index) {
    WriteCoef(m_Converters.m_DFracToWord, value, index, false);
}
void cALGORITHM::ConvertFracToCoefsWithBypass(double value, int index) {
    WriteCoef(m_Converters.m_FracToWord, value, index, true);
}
void cALGORITHM::ConvertFixToCoefsWithBypass(int value, int index) {
    WriteCoef(m_Converters.m_FixToWord, double(value), index, true);
}
void cALGORITHM::ConvertIntToCoefsWithBypass(int value, int index) {
    WriteCoef(m_Converters.m_IntToWord, value, index, true);
}
void cALGORITHM::ConvertDFracToCoefsWithBypass(double value, int index) {
    WriteCoef(m_Converters.m_DFracToWord, value, index, true);
}

KTBuffers* cALGORITHM::PrepareCoefBuffer(int index, int count, char* source, bool make) {
    return m_Bypass ? nullptr : NewCoefBuffer(index, count, source, make);
}

KTBuffers* cALGORITHM::PrepareCoefBufferWithBypass(int index, int count, bool make) {
    return NewCoefBuffer(index, count, GetPointerToCoefWithBypass(m_ActiveSetup, index), make);
}

KTBuffers* cALGORITHM::NewCoefBuffer(int index, int count, const char* source, bool make) {
    if (!make || !m_ProcessActive) return nullptr;
    KTBuffers* buffer = NewBuffer(eCoefficients, m_MemOperations.m_Write, 1, m_CoefsOfs + index, count, 0);
    if (buffer && buffer->m_Data) CopyFromImages(buffer, source);
    return buffer;
}

// ---- States ----

KTBuffers* cALGORITHM::PrepareStatesBuffer(int memoryOperation, int index, int count) {
    return m_ProcessActive ? NewBuffer(eStates, memoryOperation, 0, m_StatesOfs + index, count, 0) : nullptr;
}
KTBuffers* cALGORITHM::PrepareStatesReadBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_Read, index, count);
}
KTBuffers* cALGORITHM::PrepareStatesWriteBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_Write, index, count);
}
KTBuffers* cALGORITHM::PrepareStatesReadWriteBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_ReadWrite, index, count);
}

// A host may hand out a buffer without data; there is nothing to write then.

char* cALGORITHM::WriteWords(char* word, const int* values, int count) const {
    for (int i = 0; word && i < count; ++i) word += m_Converters.m_IntToWord(values[i], word);
    return word;
}
template <class Float> char* cALGORITHM::WriteWords(char* word, const Float* values, int count) const {
    for (int i = 0; word && i < count; ++i) word += m_Converters.m_FracToWord(values[i], word);
    return word;
}

char* cALGORITHM::WriteWords(char* word, const cmplx* values, int count) const {
    for (int i = 0; i < count / 2; ++i) {
        const float parts[] = {values[i].re, values[i].im};
        word = WriteWords(word, parts, 2);
    }
    const float rest = 0; // an odd word belongs to no complex value
    return WriteWords(word, &rest, count % 2);
}

template <class T> KTBuffers* cALGORITHM::NewStates(int first, const T* values, int count) {
    KTBuffers* buffer = NewBuffer(eStates, m_MemOperations.m_Write, 0, m_StatesOfs + first, count, 0);
    if (buffer) WriteWords(buffer->m_Data, values, count);
    return buffer;
}

void cALGORITHM::InitOneState(int index, int value) { SendAndFree(NewStates(index, &value, 1)); }
void cALGORITHM::InitOneState(int index, float value) { SendAndFree(NewStates(index, &value, 1)); }
void cALGORITHM::InitStatesBuffer(int first, int* values, int count) {
    SendAndFree(NewStates(first, values, count));
}
void cALGORITHM::InitStatesBuffer(int first, double* values, int count) {
    SendAndFree(NewStates(first, values, count));
}
KTBuffers* cALGORITHM::SetSingleStateFloat(int stateIndex, double value) {
    return NewStates(stateIndex, &value, 1);
}
KTBuffers* cALGORITHM::SetSingleStateInt(int stateIndex, int value) {
    return NewStates(stateIndex, &value, 1);
}

// ---- External buffers ----

sEXT_BUFF* cALGORITHM::GetExternalBuffer(size_t index) {
    return index < m_DSPReqRes.m_Externals.size() ? &m_DSPReqRes.m_Externals[index] : nullptr;
}

int cALGORITHM::GetExternalBuffersInfo(std::vector<sEXT_BUFF>* out) {
    if (out != &m_DSPReqRes.m_Externals) *out = m_DSPReqRes.m_Externals;
    return 0;
}

int cALGORITHM::SetExtBuffInfo(std::vector<sEXT_BUFF>* in) {
    if (in != &m_DSPReqRes.m_Externals) m_DSPReqRes.m_Externals = *in;
    return 0;
}

int cALGORITHM::GetExtAccessCount() const {
    uint32_t sum = 0;
    for (const sEXT_BUFF& external : m_DSPReqRes.m_Externals) sum += external.m_AccessCount;
    return int(sum);
}

int cALGORITHM::GetExternalMemoryName(int index, KCFixedStringBase& name) {
    if (index < 0) return -1;
    m_ProcessCodeManager.GetExternalMemoryName(size_t(index), name);
    return 0;
}

KTBuffers* cALGORITHM::PrepareExtBuffer(sEXT_BUFF* external, int memoryOperation, int offset, int count) {
    if (!external || count > external->m_Size || !m_ProcessActive) return nullptr;
    if (external->InX() == external->InY()) return nullptr;
    return NewBuffer(external->InX() ? eExternalX : eExternalY, memoryOperation, 0,
                     external->m_Offset + offset, count, external->m_Reference);
}
KTBuffers* cALGORITHM::PrepareExtReadBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_Read, offset, count);
}
KTBuffers* cALGORITHM::PrepareExtWriteBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_Write, offset, count);
}
KTBuffers* cALGORITHM::PrepareExtReadWriteBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_ReadWrite, offset, count);
}

/// Asks for a buffer in each memory that the external lies in, lets `write` fill them, and joins them.
template <class Write>
KTBuffers* cALGORITHM::NewExternal(const sEXT_BUFF& external, int memoryOperation, int size, Write write) {
    const auto make = [&](int memorySpace) {
        KTBuffers* buffer =
            NewBuffer(memorySpace, memoryOperation, 0, external.m_Offset, size, external.m_Reference);
        if (buffer) write(buffer->m_Data);
        return buffer;
    };
    KTBuffers* x = external.InX() ? make(eExternalX) : nullptr;
    if (!external.InY()) return x;
    KTBuffers* y = make(eExternalY);
    KTBuffers* chain = ChainBufs(x, y);
    if (!chain) {
        if (x) FreeBuffers(x);
        if (y) FreeBuffers(y);
    }
    return chain;
}

template <class T> KTBuffers* cALGORITHM::InitExternal(int index, const T* values, int count) {
    const sEXT_BUFF* external = GetExternalBuffer(size_t(index));
    if (!external || external->m_Size <= 0) return nullptr;
    const int size = std::clamp(count, 0, external->m_Size);
    return NewExternal(*external, m_MemOperations.m_Write, size,
                       [&](char* word) { WriteWords(word, values, size); });
}

KTBuffers* cALGORITHM::InitExternalFromArray(int index, const int* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* cALGORITHM::InitExternalFromArray(int index, const float* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* cALGORITHM::InitExternalFromArray(int index, const double* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* cALGORITHM::InitExternalFromArray(int index, const cmplx* values, int count) {
    return InitExternal(index, values, count);
}

KTBuffers* cALGORITHM::InitOneExternal(int index, double value) {
    return InitOneExternalByPtr(GetExternalBuffer(size_t(index)), value);
}

KTBuffers* cALGORITHM::InitOneExternalByPtr(sEXT_BUFF* external, double value) {
    if (!external || external->m_Size <= 0) return nullptr;
    return NewExternal(*external, m_MemOperations.m_Fill, external->m_Size,
                       [&](char* word) { WriteWords(word, &value, 1); });
}

bool cALGORITHM::IsSharedExternalInitialized(size_t index) {
    // The host puts this mark at the start of a shared block that no instance has initialised yet.
    static constexpr char notInitialised[16] = "NotInitialized!";
    const sEXT_BUFF* external = GetExternalBuffer(index);
    if (!external) return false;
    KTBuffers* buffer =
        NewBuffer(eExternalX, m_MemOperations.m_Read, 0, external->m_Offset, 16, external->m_Reference);
    if (!buffer) return false;
    const bool isRead = SendBuffers(buffer, eHostExecuteNow) == 0 && buffer->m_Data;
    const bool isInitialised = isRead && std::strncmp(buffer->m_Data, notInitialised, 16) != 0;
    FreeBuffers(buffer);
    return isInitialised;
}

// ---- Ports, stems and the side chain ----

namespace {

constexpr uint32_t kInputPort = 1, kBoundPort = 16;
constexpr int kNoChannel = 65535;

sIO_PORT* RefreshPorts(std::vector<sIO_PORT>& ports, int count, const int* ids, uint32_t kept, uint32_t set) {
    if (count < 1 || ports.empty()) return nullptr;
    const size_t size = std::min(size_t(count), ports.size());
    for (size_t i = 0; i < size; ++i) ports[i] = {ids ? ids[i] : kNoChannel, (ports[i].m_Flags & kept) | set};
    return ports.data();
}

int DefaultStem(int channels, int present) {
    switch (channels) {
    case 0: return 131;
    case 1: return 100;
    case 2: return 101;
    default: return present;
    }
}

} // namespace

sIO_PORT* cALGORITHM::RefreshInputPORTInfo(int* ids) {
    return RefreshPorts(m_InputPorts, GetNumInputs(), ids, ~(ids ? 0 : kBoundPort),
                        ids ? kInputPort | kBoundPort : kInputPort);
}
sIO_PORT* cALGORITHM::RefreshOutputPORTInfo(int* ids) {
    return RefreshPorts(m_OutputPorts, GetNumOutputs(), ids, ~(kInputPort | kBoundPort),
                        ids ? kBoundPort : 0);
}

void cALGORITHM::InitDefaultStemFormats() {
    const auto isOpen = [](int stem) { return stem == 0 || stem == -100; };
    if (isOpen(m_InputStem)) {
        const int stem = DefaultStem(GetNumInputs() - int(m_DSPReqRes.m_SideChainInputs), m_InputStem);
        if (stem != m_InputStem) SetInputStem(stem);
    }
    if (isOpen(m_OutputStem)) {
        const int stem = DefaultStem(GetNumOutputs(), m_OutputStem);
        if (stem != m_OutputStem) SetOutputStem(stem);
    }
}

int cALGORITHM::ChangeSideChainActive(signed char state) {
    const KCAlgorithmLocker lock(*this);
    if (state != -1) CallHost(eHostSideChain, reinterpret_cast<void*>(intptr_t{state}));
    if (state >= 0) Broadcaster()->ActiveSideChainChanged(state > 0);
    m_SideChainActive = state;
    return 0;
}

// ---- Host settings that end in buffers ----

int cALGORITHM::SendAndFree(KTBuffers* chain) { return SendAndFreeBuffers(chain, eHostExecute, true); }

void cALGORITHM::SetNoiseRatio(double ratio) {
    if (ratio == m_NoiseRatio) return;
    m_NoiseRatio = ratio;
    SendAndFree(SetNoiseRatioSelf(true));
}

KTBuffers* cALGORITHM::ResetAudioBuffers() {
    const KCAlgorithmLocker lock(*this);
    KTBuffers* chain = InitAlgSelf(true);
    SendAndFreeBuffers(chain, eHostExecuteNow, true);
    return nullptr;
}

void cALGORITHM::SetTimeCodeData(sKelvoTimeCodeType& timeCode) {
    m_TimeCode = timeCode;
    SetTimeCodeDataSelf(m_TimeCode);
}
void cALGORITHM::GetTimeCodeData(sKelvoTimeCodeType& timeCode) const { timeCode = m_TimeCode; }

int cALGORITHM::MidiProcessInput(kvMIDI::KelvoMidiEvent& event) {
    bool passOn = true;
    return MidiProcessInputSelf(event, passOn);
}
