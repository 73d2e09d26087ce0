/*
 * Plays the host for a plug-in's process code: it owns the memory for states and coefficients,
 * moves buffers in and out of it, and runs the sound function on it. Attach comes first, since it
 * sizes the memory and fetches the function. Requests arrive at the static Call, where refcon is
 * the object's address, so the object must stay in place as long as they can come. One lock covers
 * Attach's changes to the memory, the moves and Run.
 */
#include "ProcessCode.h"

#include <algorithm>
#include <utility>

using namespace KPAPI_PROCESS_MEMORY;

ProcessCode::Lock::Lock() {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
    pthread_mutex_init(&m_Mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

void ProcessCode::Attach(cALGORITHM& plugin) {
    const KCAlgorithmLocker instance(plugin); // others turn its parameters meanwhile
    std::vector<float> states(size_t(plugin.GetStatesNum()));
    // Fetched before the lock is taken, so that the sound doesn't wait for it.
    plugin.GetInitialStates(reinterpret_cast<char*>(states.data()));
    const std::lock_guard lock(m_Lock); // an open window reads meters
    m_Memory[ProcessMemory::eCoefficients].resize(size_t(plugin.GetCoefsNum()));
    m_Memory[ProcessMemory::eStates] = std::move(states);
    m_Info.m_SampleRate = plugin.GetSampleRate();
    if (const KCNativeProcessFunc* code = plugin.GetNativeProcessFunc())
        m_Function = code->GetMainProcessFunc();
}

int ProcessCode::Call(int operation, int64_t refcon, void* a, void* b, void* c) {
    auto& self = *reinterpret_cast<ProcessCode*>(refcon);
    auto* chain = static_cast<Buffer*>(a);
    switch (operation) {
    case eHostAllocate: return self.Allocate(*chain, *static_cast<Buffer**>(c));
    case eHostExecute:
    case eHostExecuteNow: self.Execute(chain); return 0;
    case eHostChain: {
        // Hangs `b` on the end of the chain: A, B and then C gives A, B, C, with A as the result.
        // If there is no chain yet, `b` is the result.
        Buffer* last = chain;
        while (last && last->m_Next) last = last->m_Next;
        if (last) last->m_Next = static_cast<Buffer*>(b);
        *static_cast<Buffer**>(c) = chain ? chain : static_cast<Buffer*>(b);
        return 0;
    }
    case eHostFree:
        while (chain) {
            // The link is read first, because it goes with the buffer. Data and header are freed
            // separately, as Allocate made them.
            Buffer* next = chain->m_Next;
            delete[] chain->m_Data;
            delete chain;
            chain = next;
        }
        return 0;
    case eHostGetDSPType: *static_cast<KCFourCC*>(c) = "    "; return 0; // this processor
    case eHostTextBox:
        if (self.onCall) self.onCall(operation, a, b, c);
        return 0; // it may open: the user has a keyboard
    // The library's own number formats are ours too.
    default: return self.onCall ? self.onCall(operation, a, b, c) : -1;
    }
}

int ProcessCode::Allocate(const Buffer& request, Buffer*& out) {
    if (request.m_Size < 0) return -1;
    out = new Buffer(request);
    // The size counts words, not bytes: 5 words take 20 bytes, all zero at first.
    out->m_Data = new char[size_t(request.m_Size) * sizeof(float)]();
    return 0;
}

void ProcessCode::Execute(Buffer* chain) {
    {
        const std::lock_guard lock(m_Lock); // a block hears all of a change, or nothing yet
        for (Buffer* buffer = chain; buffer; buffer = buffer->m_Next) Move(*buffer);
    }
    // Called after the lock is released, so a slow listener doesn't hold up the sound. Buffers
    // that read have their words by now.
    for (; onBuffer && chain; chain = chain->m_Next) onBuffer(*chain);
}

void ProcessCode::Move(Buffer& buffer) {
    // The cast makes a negative number huge, so one test covers both ends.
    if (size_t(buffer.m_MemorySpace) >= std::size(m_Memory)) return;
    std::vector<float>& memory = m_Memory[buffer.m_MemorySpace];
    // A buffer that doesn't fit is dropped whole, not cut: in 100 words, offset 96 with 4 words
    // fits, and with 5 nothing is moved.
    if (buffer.m_Offset < 0 || size_t(buffer.m_Offset) + size_t(buffer.m_Size) > memory.size()) return;
    auto* words = reinterpret_cast<float*>(buffer.m_Data);
    float* place = memory.data() + buffer.m_Offset;
    enum { write = 0, read = 1, readWrite = 2 };
    if (buffer.m_MemoryOperation == write) std::copy_n(words, buffer.m_Size, place);
    if (buffer.m_MemoryOperation == read) std::copy_n(place, buffer.m_Size, words);
    // The memory gets the new words, and the buffer goes back with the old ones.
    if (buffer.m_MemoryOperation == readWrite) std::swap_ranges(words, words + buffer.m_Size, place);
}

bool ProcessCode::Run(std::span<KelvoSoundBuf> inputs, std::span<KelvoSoundBuf> outputs, int numSamples) {
    if (!m_Function) return false;
    const std::lock_guard lock(m_Lock);
    m_Info.m_NumSamples = numSamples;
    // The function works on bare pointers into the vectors, so the lock is held throughout: Attach
    // could otherwise replace them during a block.
    m_Function(inputs.data(), int(inputs.size()), numSamples, outputs.data(), int(outputs.size()),
               &numSamples, Place(ProcessMemory::eCoefficients), Place(ProcessMemory::eStates), nullptr,
               &m_Info);
    return true;
}
