#include "Algorithm/Algorithm.h"

#include "Core/Threads.h"

#include <algorithm>

using namespace KPAPI_PROCESS_MEMORY;
using namespace ProcessMemory;

KTBuffers* cALGORITHM::NewBuffer(int memorySpace, int memoryOperation, int coefficientFlag, int offset,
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
    return CallHost(eHostAllocate, &request, nullptr, &buffer) == 0 ? buffer : nullptr;
}

KTBuffers* cALGORITHM::NewBuffer(int memorySpace, int memoryOperation, int coefficientFlag,
                                 const sEXT_BUFF* external) {
    return NewBuffer(memorySpace, memoryOperation, coefficientFlag, external->m_Offset, external->m_Size,
                     external->m_Reference);
}

KTBuffers* cALGORITHM::ChainBufs(KTBuffers* first, KTBuffers* second) {
    BUFFER_HEADER* chain = nullptr;
    return CallHost(eHostChain, first, second, &chain) == 0 ? chain : nullptr;
}

void cALGORITHM::BreakChainAtLastBuffer() {
    if (m_LastMeterBuffer) m_LastMeterBuffer->m_Next = nullptr;
}

int cALGORITHM::SendBuffers(KTBuffers* chain, int operation) {
    return chain ? CallHost(operation, chain) : 0;
}

int cALGORITHM::SendAndFreeBuffers(KTBuffers*& chain, int operation, bool send) {
    if (!chain) return 0;
    if (send) CallHost(operation, chain);
    return FreeBuffers(chain);
}

int cALGORITHM::FreeBuffers(KTBuffers*& chain) { return CallHost(eHostFree, std::exchange(chain, nullptr)); }

int cALGORITHM::SendFreeAndSplitIntoSmallBuffers(int memorySpace, int count, sEXT_BUFF* external, int* values,
                                                 unsigned sleepMs, int chunk) {
    if (count < 1) return 0;
    if (chunk < 1 || !external) return -1;
    int result = 0;
    for (int64_t done = 0; done < count; done += chunk) {
        const int size = int(std::min<int64_t>(chunk, count - done));
        KTBuffers* buffer = NewBuffer(memorySpace, m_MemOperations.m_Write, 0, external->m_Offset + int(done),
                                      size, external->m_Reference);
        const bool isFilled = buffer && WriteWords(buffer->m_Data, values + done, size);
        if (!isFilled) result = -1;
        SendAndFreeBuffers(buffer, eHostExecuteNow, isFilled);
        if (m_IsTovrin && sleepMs) kvThread::sleep_milliseconds(sleepMs);
    }
    return result;
}

/// Fills a buffer from one of the instance's images. The counts can change after the images were sized: what
/// the image doesn't hold is zero.
void cALGORITHM::CopyFromImages(KTBuffers* buffer, const char* source) const {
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

KTBuffers* cALGORITHM::UpdateDSPCoefs(bool send) {
    KTBuffers* chain = UpdateAlg();
    if (!chain) {
        chain = NewBuffer(eCoefficients, m_MemOperations.m_Write, 1, m_CoefsOfs, GetCoefsNum(), 0);
        if (chain) {
            if (m_Bypass) SetBypassCoefsSelf();
            if (chain->m_Data) CopyFromImages(chain, GetCoefImage(true).data());
        }
    }
    if (send) SendAndFreeBuffers(chain, eHostExecute, true);
    return chain;
}

int cALGORITHM::GetProcessMemoryRequest(KSProcessMemoryRequest* request) {
    request->m_NumCoefs = GetCoefsNum();
    request->m_NumStates = GetStatesNum();
    request->m_Externals = m_DSPReqRes.m_Externals;
    request->m_Refcon = m_ExecRefcon;
    return 0;
}

void cALGORITHM::SetMemOperationEnums() {
    const int32_t base = m_MemOperations.m_Base;
    m_MemOperations = {base, base, base + 1, base + 2, base + 4};
}

void cALGORITHM::SetProcessActive(bool active) {
    SetProcessActiveSelf(active);
    m_ProcessActive = active;
    m_MeterManager.ResetAllValue();
    Report("isProcessActive", active);
}
