/*
 * Builds, chains, sends and frees the buffers through which an algorithm exchanges memory with its
 * process code, with the host doing the work behind CallHost. A buffer comes from NewBuffer, may
 * be joined to others by ChainBufs, and ends in SendAndFreeBuffers or FreeBuffers. Both of these
 * take the caller's pointer by reference and clear it. While this thread holds the algorithm lock
 * and m_Unsent is set, eHostExecute chains are collected there instead of going out.
 */
#include "Algorithm/Algorithm.h"

#include "Core/Threads.h"

#include <algorithm>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

KTBuffers* KCAlgorithmMemory::NewBuffer(int memorySpace, int memoryOperation, int coefficientFlag, int offset,
                                        int size, int64_t externalReference) {
    BUFFER_HEADER request;
    request.m_MemorySpace = memorySpace;
    request.m_MemoryOperation = memoryOperation;
    request.m_CoefficientFlag = coefficientFlag;
    request.m_Refcon = m_ExecRefcon;
    request.m_ExternalReference = externalReference;
    request.m_Offset = offset;
    request.m_Size = size;
    BUFFER_HEADER* buffer = nullptr;
    // A non-zero answer from the host becomes a null pointer, so callers test the buffer and never
    // see the error code.
    return CallHost(eHostAllocate, &request, nullptr, &buffer) == 0 ? buffer : nullptr;
}

KTBuffers* KCAlgorithmMemory::NewBuffer(int memorySpace, int memoryOperation, int coefficientFlag,
                                        const sEXT_BUFF* external) {
    return NewBuffer(memorySpace, memoryOperation, coefficientFlag, external->m_Offset, external->m_Size,
                     external->m_Reference);
}

KTBuffers* KCAlgorithmMemory::ChainBufs(KTBuffers* first, KTBuffers* second) {
    BUFFER_HEADER* chain = nullptr;
    return CallHost(eHostChain, first, second, &chain) == 0 ? chain : nullptr;
}

// Sends without freeing, so the chain still belongs to the caller. A null chain means nothing to
// do and counts as success.
int KCAlgorithmMemory::SendBuffers(KTBuffers* chain, int operation) {
    return chain ? CallHost(operation, chain) : 0;
}

int KCAlgorithmMemory::SendAndFreeBuffers(KTBuffers*& chain, int operation, bool send) {
    if (!chain) return 0;
    // Only eHostExecute is postponed; eHostExecuteNow goes out even under the lock. The postponed
    // chain now belongs to m_Unsent, which is why the caller's pointer is emptied.
    if (send && operation == eHostExecute && m_Alg.IsLockedByMe() && m_Unsent) {
        *m_Unsent = ChainBufs(*m_Unsent, std::exchange(chain, nullptr));
        return 0;
    }
    // The result of sending is dropped; the caller gets the result of freeing.
    if (send) CallHost(operation, chain);
    return FreeBuffers(chain);
}

// Takes the pointer by value, so the caller's own copy is not cleared and must not be used
// afterwards.
int KCAlgorithmMemory::SendAndFree(KTBuffers* chain) { return SendAndFreeBuffers(chain, eHostExecute, true); }
int KCAlgorithmMemory::FreeBuffers(KTBuffers*& chain) {
    return CallHost(eHostFree, std::exchange(chain, nullptr));
}

int KCAlgorithmMemory::SendFreeAndSplitIntoSmallBuffers(int memorySpace, int count, sEXT_BUFF* external,
                                                        int* values, unsigned sleepMs, int chunk) {
    if (count < 1) return 0;
    if (chunk < 1 || !external) return -1;
    int result = 0;
    // With count 2500 and chunk 1000 the sizes are 1000, 1000 and 500, at offsets 0, 1000 and 2000
    // from the external's own. The 64-bit counter can't overflow when the last step passes the int
    // range.
    for (int64_t done = 0; done < count; done += chunk) {
        const int size = int(std::min<int64_t>(chunk, count - done));
        KTBuffers* buffer = NewBuffer(memorySpace, m_MemOperations.m_Write, 0, external->m_Offset + int(done),
                                      size, external->m_Reference);
        const bool isFilled = buffer && WriteWords(buffer->m_Data, values + done, size);
        // A failed piece is freed unsent and the loop goes on with the rest; the -1 stays as the
        // final result.
        if (!isFilled) result = -1;
        SendAndFreeBuffers(buffer, eHostExecuteNow, isFilled);
        if (m_Alg.m_IsTovrin && sleepMs) kvThread::sleep_milliseconds(sleepMs);
    }
    return result;
}

KTBuffers* KCAlgorithmMemory::UpdateDSPCoefs(bool send) {
    const KCAlgorithmLocker lock(m_Alg); // all coefficients of one moment, sent before any newer ones
    KTBuffers* chain = m_Alg.UpdateAlg();
    if (!chain) {
        // No chain from UpdateAlg means that the whole coefficient block is written instead.
        chain = NewBuffer(eCoefficients, m_MemOperations.m_Write, 1, m_CoefsOfs, GetCoefsNum(), 0);
        if (chain) {
            // Must come before GetCoefImage, so that the copied image already holds the bypass
            // coefficients.
            if (m_Alg.m_Bypass) m_Alg.SetBypassCoefsSelf();
            if (chain->m_Data) CopyFromImages(chain, GetCoefImage(true).data());
        }
    }
    // Sending clears chain, so the method then returns null. With send false the caller owns the
    // returned chain and has to free it.
    if (send) SendAndFreeBuffers(chain, eHostExecute, true);
    return chain;
}

int KCAlgorithmMemory::GetProcessMemoryRequest(KSProcessMemoryRequest* request) {
    request->m_NumCoefs = GetCoefsNum();
    request->m_NumStates = GetStatesNum();
    request->m_Externals = m_DSPReqRes.m_Externals;
    request->m_Refcon = m_ExecRefcon;
    return 0;
}

void KCAlgorithmMemory::SetMemOperationEnums() {
    const int32_t base = m_MemOperations.m_Base;
    // With a base of 8 the members become 8, 8, 9, 10 and 12 in declaration order; base + 3 is
    // left out.
    m_MemOperations = {base, base, base + 1, base + 2, base + 4};
}
