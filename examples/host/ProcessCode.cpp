#include "ProcessCode.h"

#include <algorithm>
#include <cmath>

using namespace KPAPI_PROCESS_MEMORY;

int ProcessCode::Call(int operation, int64_t refcon, void* a, void* b, void* c) {
    auto& self = *reinterpret_cast<ProcessCode*>(refcon);
    auto* chain = static_cast<Buffer*>(a);
    switch (operation) {
    case eHostAllocate: return self.Allocate(*chain, *static_cast<Buffer**>(c));
    case eHostExecute:
    case eHostExecuteNow:
        for (; chain; chain = chain->m_Next) self.Execute(*chain);
        return 0;
    case eHostChain: {
        Buffer* last = chain;
        while (last && last->m_Next) last = last->m_Next;
        if (last) last->m_Next = static_cast<Buffer*>(b);
        *static_cast<Buffer**>(c) = chain ? chain : static_cast<Buffer*>(b);
        return 0;
    }
    case eHostFree:
        while (chain) {
            Buffer* next = chain->m_Next;
            delete[] chain->m_Data;
            delete chain;
            chain = next;
        }
        return 0;
    case eHostGetDSPType: *static_cast<KCFourCC*>(c) = "    "; return 0;
    case eHostTextBox: return 0; // it may open: the user has a keyboard
    default: return -1;          // the library's own number formats are ours too
    }
}

int ProcessCode::Allocate(const Buffer& request, Buffer*& out) {
    if (request.m_Size < 0) return -1;
    out = new Buffer(request);
    out->m_Data = new char[size_t(request.m_Size) * sizeof(float)]();
    return 0;
}

void ProcessCode::Execute(Buffer& buffer) {
    std::vector<float>& memory = buffer.m_MemorySpace == ProcessMemory::eCoefficients ? m_Coefs : m_States;
    if (buffer.m_Offset < 0 || size_t(buffer.m_Offset) + size_t(buffer.m_Size) > memory.size()) return;
    auto* words = reinterpret_cast<float*>(buffer.m_Data);
    enum { write = 0, read = 1, readWrite = 2 };
    float* place = &memory[size_t(buffer.m_Offset)];
    {
        const std::lock_guard lock(m_Lock);
        if (buffer.m_MemoryOperation == write) std::copy_n(words, buffer.m_Size, place);
        if (buffer.m_MemoryOperation == read) std::copy_n(place, buffer.m_Size, words);
        if (buffer.m_MemoryOperation == readWrite) std::swap_ranges(words, words + buffer.m_Size, place);
    }
    if (onBuffer) onBuffer(buffer);
}

/// Three sections with two states each, a gain, and the peak in state 6.
void ProcessCode::Run(std::span<float> samples) {
    if (!m_IsEqualiser) return;
    const std::lock_guard lock(m_Lock);
    for (float& sample : samples) {
        for (int band = 0; band < 3; ++band) {
            const float* c = &m_Coefs[size_t(band) * 5];
            float* s = &m_States[size_t(band) * 2];
            const float out = c[0] * sample + s[0];
            s[0] = c[1] * sample - c[3] * out + s[1];
            s[1] = c[2] * sample - c[4] * out;
            sample = out;
        }
        sample *= m_Coefs[15];
        m_States[6] = std::max(m_States[6], std::abs(sample));
    }
}
