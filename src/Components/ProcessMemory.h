#pragma once

// What an instance and its host exchange about the process code's memory: the host's callback with its
// operation codes, buffers and the requests for them, external buffers, and the host's number formats.

#include "Core/FourCC.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186 {

/// The host's one entry for everything about process memory. 0 means success; after any other result
/// nothing that the call was to return is used.
///
/// It is called on any thread, also on several at once: on that of whoever changes something.
///
/// Values, buffers and events may reach the host under the instance's lock: it mustn't wait there for a
/// thread that calls the instance. Touches and releases reach it without.
using KTExecCallBack = int (*)(int operation, int64_t refcon, void* a, void* b, void* c);

namespace KPAPI_PROCESS_MEMORY {

/// Operations of the callback. What a, b and c mean is said behind each.
enum KEHostOperation : int {
    eHostExecute = 0,       ///< a: chain
    eHostExecuteNow = 1,    ///< a: chain; done before the call returns, so that data can be read
    eHostChain = 3,         ///< a, b: chains, either may be null; c: out, the joined chain
    eHostFree = 4,          ///< a: chain
    eHostAllocate = 5,      ///< a: request; c: out, the new buffer
    eHostGetConverters = 7, ///< c: out, the whole KSValueConverters
    eHostGetIntToWord = 8,  ///< c: out, one converter, as for the next ones
    eHostGetWordToFrac = 9,
    eHostGetWordToInt = 10,
    eHostGetDSPType = 11,     ///< c: out, int32
    eHostGetDSPWordSize = 12, ///< c: out, int32, in bytes
    eHostGetFixToWord = 13,
    eHostGetWordToFix = 14,
    eHostAutomationValue = 16,   ///< a: the control's host reference; b: the new value (double*)
    eHostAutomationTouch = 17,   ///< a: the control's host reference; b: which of its parameters leads
    eHostAutomationRelease = 18, ///< the same
    eHostGetDFracToWord = 20,
    eHostGetWordToDFrac = 21,
    eHostResetClips = 30,         ///< a, c: pointers to zeroed 64-bit values
    eHostPresetEvent = 36,        ///< a: factory preset's index or -1; b: KEPresetEvent
    eHostGUISize = 52,            ///< a: rectangle of four int16; b: name of the GUI
    eHostGetProcessorKind = 64,   ///< a: out, int32; b: out, int32 success flag
    eHostGetProcessorFamily = 65, ///< a: out, int32; b: out, int32 success flag
    eHostSideChain = 74,          ///< a: the new side-chain state
    eHostUpdateBracket = 78,      ///< a: 1 before a burst of control values, 0 after it
    eHostMessage = 87,            ///< a: sub-code; b: value
    eHostGetSampleAccess = 104,   ///< a: out, pointer to the host's sample-access object
    eHostTextBox = 108,           ///< a: KSActivateTextBoxParams*
};

enum KEPresetEvent : int { ePresetEventLoaded = 0, ePresetEventModified = 1, ePresetEventActiveSetup = 2 };

/// One buffer of process memory. The host allocates and frees it; a request for one has the same layout.
struct BUFFER_HEADER {
    char* m_Data = nullptr; ///< m_Size DSP words
    BUFFER_HEADER* m_Next = nullptr;
    int32_t m_MemorySpace = 0; ///< KEMemorySpace
    int32_t m_MemoryOperation = 0;
    int32_t m_CoefficientFlag = 0; ///< 1 for the coefficient block
    int32_t m_Reserved = 0;
    int64_t m_Refcon = 0;
    int64_t m_ExternalReference = 0;
    int32_t m_Offset = 0; ///< in DSP words from the start of the memory space
    int32_t m_Size = 0;   ///< in DSP words
};
static_assert(sizeof(BUFFER_HEADER) == 56 && offsetof(BUFFER_HEADER, m_Refcon) == 32 &&
              offsetof(BUFFER_HEADER, m_Size) == 52);

} // namespace KPAPI_PROCESS_MEMORY

using KTBuffers = KPAPI_PROCESS_MEMORY::BUFFER_HEADER; ///< a chain; null: nothing to send

namespace KPAPI_1 {

/// Where the host put an instance's regions. The host's record is longer; only these fields are read.
struct LocateInfo {
    char m_HostData[44];
    KCFourCC m_DSPType;
    int32_t m_Reserved;
    int32_t m_CodeOfs;
    int32_t m_StatesOfs;
    int32_t m_CoefsOfs;
    int32_t m_IdleCodeOfs;
};
static_assert(offsetof(LocateInfo, m_CodeOfs) == 52 && offsetof(LocateInfo, m_IdleCodeOfs) == 64);

} // namespace KPAPI_1

namespace ProcessMemory {

enum KEMemorySpace : int {
    eStates = 0,
    eCoefficients = 1,
    eProgramCode = 2,
    eExternalX = 100,
    eExternalY = 500
};

/// One external buffer (a delay line, a table), as library and host describe it to each other.
struct sEXT_BUFF {
    KCFourCC m_MemorySpace;  ///< "XMEM", "YMEM", or "LMEM": the same data in both
    int32_t m_Size = 0;      ///< in DSP words
    uint32_t m_Flags = 0;    ///< bit 0 cyclic, bit 1 DRAM
    int32_t m_Offset = 0;    ///< in DSP words; the host's
    int64_t m_Reference = 0; ///< the host's handle
    int64_t m_Reserved1 = 0;
    uint32_t m_AccessCount = 0;
    uint32_t m_Reserved2 = 0;
    uint32_t m_Alignment = 0;
    uint32_t m_Reserved3 = 0;

    bool operator==(const sEXT_BUFF&) const = default;
    bool InX() const { return m_MemorySpace == KCFourCC("XMEM") || m_MemorySpace == KCFourCC("LMEM"); }
    bool InY() const { return m_MemorySpace == KCFourCC("YMEM") || m_MemorySpace == KCFourCC("LMEM"); }
};
static_assert(sizeof(sEXT_BUFF) == 48 && offsetof(sEXT_BUFF, m_Reference) == 16 &&
              offsetof(sEXT_BUFF, m_Alignment) == 40);

/// What the host must provide for an instance.
struct KSProcessMemoryRequest {
    int64_t m_NumCoefs = 0;
    int64_t m_NumStates = 0;
    std::vector<sEXT_BUFF> m_Externals;
    char m_HostData[128 - 16 - sizeof(std::vector<sEXT_BUFF>)] = {};
    int64_t m_Refcon = 0;
};
static_assert(offsetof(KSProcessMemoryRequest, m_Refcon) == 128);

/// The host's number formats. Each writer returns how many bytes the word took, each reader how many it read.
struct KSValueConverters {
    int (*m_FracToWord)(double value, char* word) = nullptr;
    int (*m_FixToWord)(double value, char* word) = nullptr;
    int (*m_IntToWord)(int value, char* word) = nullptr;
    int (*m_DFracToWord)(double value, char* word) = nullptr;
    int (*m_WordToFrac)(const char* word, double* value) = nullptr;
    int (*m_WordToFix)(const char* word, double* value) = nullptr;
    int (*m_WordToInt)(const char* word, int* value) = nullptr;
    int (*m_WordToDFrac)(const char* word, double* reserved, double* value) = nullptr;
};
static_assert(sizeof(KSValueConverters) == 64);

/// Floats, 32-bit integers and doubles in this machine's own form, for a host that answers no query.
KSValueConverters DefaultConverters();

} // namespace ProcessMemory

/// A complex value for an external buffer, where it takes two words.
struct cmplx {
    float re, im;
};

/// One audio port of an instance.
struct sIO_PORT {
    int32_t m_ChannelID = 0; ///< 65535: none
    uint32_t m_Flags = 0;    ///< 1: an input; 16: bound to a host channel
};

/// The host's time code, handed on as it is.
struct sKelvoTimeCodeType {
    char m_Data[16] = {};
    int64_t m_Value = 0;
};
static_assert(sizeof(sKelvoTimeCodeType) == 24);

/// An instance's delay in samples, as the host asks for it.
struct KCDelayInfo {
    int32_t m_Delays[3] = {};
};

} // namespace kvKelvoV13_1_0_186
