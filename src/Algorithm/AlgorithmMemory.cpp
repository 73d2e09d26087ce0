#include "Algorithm/AlgorithmMemory.h"

#include "Algorithm/Algorithm.h"
#include "Core/Logger.h"

#include <algorithm>
#include <cstring>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

int KCAlgorithmMemory::Locate(KPAPI_1::LocateInfo* info, int*, int*) {
    m_DSPType = info->m_DSPType;
    m_CodeOfs = info->m_CodeOfs;
    m_StatesOfs = info->m_StatesOfs;
    m_CoefsOfs = info->m_CoefsOfs;
    m_IdleCodeOfs = info->m_IdleCodeOfs;
    return 0;
}

int16_t KCAlgorithmMemory::GetCodeResID() const {
    return m_Alg.m_IsNative ? 1000 : int16_t(m_DSPReqRes.m_CodeResID);
}

// ---- Coefficients ----

// The images are sized in InitData, for the counts of that moment: a coefficient that they don't hold has the
// image's end for its place, and nothing is written there.

char* KCAlgorithmMemory::FindWord(std::vector<char>& image, int index) const {
    return image.data() + std::min(size_t(int64_t{m_DSPWordSize} * index), image.size());
}
std::vector<char>& KCAlgorithmMemory::GetCoefImage(bool withBypass) {
    return (withBypass && m_Alg.m_Bypass ? m_BypassCoefImages : m_CoefImages)[m_Alg.m_ActiveSetup];
}
template <class T>
void KCAlgorithmMemory::WriteCoef(int (*toWord)(T, char*), T value, int index, bool withBypass) {
    std::vector<char>& image = GetCoefImage(withBypass);
    char* const word = FindWord(image, index);
    const ptrdiff_t room = image.data() + image.size() - word;
    if (room > 0 && room >= m_DSPWordSize)
        toWord(value, word);
    else
        KELVO_LOG(eLogWarning, "KCAlgorithmMemory::WriteCoef",
                  m_Alg.GetAlgName() << " writes coefficient " << index << ", but \"Coefs\" says "
                                     << GetCoefsNum());
}

/// Fills a buffer from one of the instance's images. The counts can change after the images were sized: what
/// the image doesn't hold is zero.
void KCAlgorithmMemory::CopyFromImages(KTBuffers* buffer, const char* source) const {
    const size_t wanted = size_t(std::max(buffer->m_Size, 0)) * size_t(m_DSPWordSize);
    size_t held = source ? wanted : 0;
    for (const auto* image :
         {&m_CoefImages[0], &m_CoefImages[1], &m_BypassCoefImages[0], &m_BypassCoefImages[1]}) {
        const char* const end = image->data() + image->size();
        if (source < image->data() || source > end) continue;
        held = std::min(wanted, size_t(end - source));
        if (source != end) break; // else another image may begin right there
    }
    std::fill_n(std::copy_n(source, held, buffer->m_Data), wanted - held, char{});
}

char* KCAlgorithmMemory::GetPointerToCoef(int setup, int index) {
    return FindWord(m_CoefImages[setup], index);
}
char* KCAlgorithmMemory::GetPointerToBypassCoef(int setup, int index) {
    return FindWord(m_BypassCoefImages[setup], index);
}
char* KCAlgorithmMemory::GetPointerToCoefWithBypass(int, int index) {
    return FindWord(GetCoefImage(true), index);
}

void KCAlgorithmMemory::ConvertFracToCoefs(double value, int index) {
    WriteCoef(m_Converters.m_FracToWord, value, index, false);
}
void KCAlgorithmMemory::ConvertFixToCoefs(int value, int index) {
    WriteCoef(m_Converters.m_FixToWord, double(value), index, false);
}
void KCAlgorithmMemory::ConvertIntToCoefs(int value, int index) {
    WriteCoef(m_Converters.m_IntToWord, value, index, false);
}
void KCAlgorithmMemory::ConvertDFracToCoefs(double value, int index) {
    WriteCoef(m_Converters.m_DFracToWord, value, index, false);
}
void KCAlgorithmMemory::ConvertFracToCoefsWithBypass(double value, int index) {
    WriteCoef(m_Converters.m_FracToWord, value, index, true);
}
void KCAlgorithmMemory::ConvertFixToCoefsWithBypass(int value, int index) {
    WriteCoef(m_Converters.m_FixToWord, double(value), index, true);
}
void KCAlgorithmMemory::ConvertIntToCoefsWithBypass(int value, int index) {
    WriteCoef(m_Converters.m_IntToWord, value, index, true);
}
void KCAlgorithmMemory::ConvertDFracToCoefsWithBypass(double value, int index) {
    WriteCoef(m_Converters.m_DFracToWord, value, index, true);
}

KTBuffers* KCAlgorithmMemory::PrepareCoefBuffer(int index, int count, char* source, bool make) {
    return m_Alg.m_Bypass ? nullptr : NewCoefBuffer(index, count, source, make);
}

KTBuffers* KCAlgorithmMemory::PrepareCoefBufferWithBypass(int index, int count, bool make) {
    return NewCoefBuffer(index, count, GetPointerToCoefWithBypass(m_Alg.m_ActiveSetup, index), make);
}

KTBuffers* KCAlgorithmMemory::NewCoefBuffer(int index, int count, const char* source, bool make) {
    if (!make || !m_ProcessActive) return nullptr;
    KTBuffers* buffer = NewBuffer(eCoefficients, m_MemOperations.m_Write, 1, m_CoefsOfs + index, count, 0);
    if (buffer && buffer->m_Data) CopyFromImages(buffer, source);
    return buffer;
}

// ---- States ----

KTBuffers* KCAlgorithmMemory::PrepareStatesBuffer(int memoryOperation, int index, int count) {
    return m_ProcessActive ? NewBuffer(eStates, memoryOperation, 0, m_StatesOfs + index, count, 0) : nullptr;
}
KTBuffers* KCAlgorithmMemory::PrepareStatesReadBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_Read, index, count);
}
KTBuffers* KCAlgorithmMemory::PrepareStatesWriteBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_Write, index, count);
}
KTBuffers* KCAlgorithmMemory::PrepareStatesReadWriteBuffer(int index, int count) {
    return PrepareStatesBuffer(m_MemOperations.m_ReadWrite, index, count);
}

// A host may hand out a buffer without data; there is nothing to write then.

char* KCAlgorithmMemory::WriteWords(char* word, const int* values, int count) const {
    for (int i = 0; word && i < count; ++i) word += m_Converters.m_IntToWord(values[i], word);
    return word;
}
template <class Float> char* KCAlgorithmMemory::WriteWords(char* word, const Float* values, int count) const {
    for (int i = 0; word && i < count; ++i) word += m_Converters.m_FracToWord(values[i], word);
    return word;
}

char* KCAlgorithmMemory::WriteWords(char* word, const cmplx* values, int count) const {
    for (int i = 0; i < count / 2; ++i) {
        const float parts[] = {values[i].re, values[i].im};
        word = WriteWords(word, parts, 2);
    }
    const float rest = 0; // an odd word belongs to no complex value
    return WriteWords(word, &rest, count % 2);
}

template <class T> KTBuffers* KCAlgorithmMemory::NewStates(int first, const T* values, int count) {
    KTBuffers* buffer = NewBuffer(eStates, m_MemOperations.m_Write, 0, m_StatesOfs + first, count, 0);
    if (buffer) WriteWords(buffer->m_Data, values, count);
    return buffer;
}

void KCAlgorithmMemory::InitOneState(int index, int value) { SendAndFree(NewStates(index, &value, 1)); }
void KCAlgorithmMemory::InitOneState(int index, float value) { SendAndFree(NewStates(index, &value, 1)); }
void KCAlgorithmMemory::InitStatesBuffer(int first, int* values, int count) {
    SendAndFree(NewStates(first, values, count));
}
void KCAlgorithmMemory::InitStatesBuffer(int first, double* values, int count) {
    SendAndFree(NewStates(first, values, count));
}
KTBuffers* KCAlgorithmMemory::SetSingleStateFloat(int stateIndex, double value) {
    return NewStates(stateIndex, &value, 1);
}
KTBuffers* KCAlgorithmMemory::SetSingleStateInt(int stateIndex, int value) {
    return NewStates(stateIndex, &value, 1);
}

// ---- External buffers ----

sEXT_BUFF* KCAlgorithmMemory::GetExternalBuffer(size_t index) {
    return index < m_DSPReqRes.m_Externals.size() ? &m_DSPReqRes.m_Externals[index] : nullptr;
}

int KCAlgorithmMemory::GetExternalBuffersInfo(std::vector<sEXT_BUFF>* out) {
    if (out != &m_DSPReqRes.m_Externals) *out = m_DSPReqRes.m_Externals;
    return 0;
}

int KCAlgorithmMemory::SetExtBuffInfo(std::vector<sEXT_BUFF>* in) {
    if (in != &m_DSPReqRes.m_Externals) m_DSPReqRes.m_Externals = *in;
    return 0;
}

int KCAlgorithmMemory::GetExtAccessCount() const {
    uint32_t sum = 0;
    for (const sEXT_BUFF& external : m_DSPReqRes.m_Externals) sum += external.m_AccessCount;
    return int(sum);
}

int KCAlgorithmMemory::GetExternalMemoryName(int index, KCFixedStringBase& name) {
    if (index < 0) return -1;
    m_Alg.m_ProcessCodeManager.GetExternalMemoryName(size_t(index), name);
    return 0;
}

KTBuffers* KCAlgorithmMemory::PrepareExtBuffer(sEXT_BUFF* external, int memoryOperation, int offset,
                                               int count) {
    if (!external || count > external->m_Size || !m_ProcessActive) return nullptr;
    if (external->InX() == external->InY()) return nullptr;
    return NewBuffer(external->InX() ? eExternalX : eExternalY, memoryOperation, 0,
                     external->m_Offset + offset, count, external->m_Reference);
}
KTBuffers* KCAlgorithmMemory::PrepareExtReadBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_Read, offset, count);
}
KTBuffers* KCAlgorithmMemory::PrepareExtWriteBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_Write, offset, count);
}
KTBuffers* KCAlgorithmMemory::PrepareExtReadWriteBuffer(sEXT_BUFF* external, int offset, int count) {
    return PrepareExtBuffer(external, m_MemOperations.m_ReadWrite, offset, count);
}

/// Asks for a buffer in each memory that the external lies in, lets `write` fill them, and joins them.
template <class Write>
KTBuffers* KCAlgorithmMemory::NewExternal(const sEXT_BUFF& external, int memoryOperation, int size,
                                          Write write) {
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

template <class T> KTBuffers* KCAlgorithmMemory::InitExternal(int index, const T* values, int count) {
    const sEXT_BUFF* external = GetExternalBuffer(size_t(index));
    if (!external || external->m_Size <= 0) return nullptr;
    const int size = std::clamp(count, 0, external->m_Size);
    return NewExternal(*external, m_MemOperations.m_Write, size,
                       [&](char* word) { WriteWords(word, values, size); });
}

KTBuffers* KCAlgorithmMemory::InitExternalFromArray(int index, const int* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* KCAlgorithmMemory::InitExternalFromArray(int index, const float* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* KCAlgorithmMemory::InitExternalFromArray(int index, const double* values, int count) {
    return InitExternal(index, values, count);
}
KTBuffers* KCAlgorithmMemory::InitExternalFromArray(int index, const cmplx* values, int count) {
    return InitExternal(index, values, count);
}

KTBuffers* KCAlgorithmMemory::InitOneExternal(int index, double value) {
    return InitOneExternalByPtr(GetExternalBuffer(size_t(index)), value);
}

KTBuffers* KCAlgorithmMemory::InitOneExternalByPtr(sEXT_BUFF* external, double value) {
    if (!external || external->m_Size <= 0) return nullptr;
    return NewExternal(*external, m_MemOperations.m_Fill, external->m_Size,
                       [&](char* word) { WriteWords(word, &value, 1); });
}

bool KCAlgorithmMemory::IsSharedExternalInitialized(size_t index) {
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
