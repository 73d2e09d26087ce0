#pragma once

// A plug-in's native process code: the library loads its module and hands its entry points to the host.

#include "Core/Errors.h"
#include "Core/FixedString.h"
#include "Core/ProcessorType.h"
#include "DSP/SoundBuffer.h"
#include "Files/Path.h"
#include "Platform/names.h"

#include <cstddef>

namespace kvKelvoV13_1_0_186 {

namespace Utils {
class KCStMemObj;
}

namespace KPAPI_PROCESS_MEMORY {

struct ExternStruct; ///< the native code's own

/// What the host tells native code about the block. Only the named fields are written here.
struct sNativeShellInfo {
    int32_t m_SampleRate;
    int32_t m_Reserved1[2];
    int32_t m_NumSamples;
    int32_t m_Zero1;
    int32_t m_Reserved2;
    int32_t m_Zero2;
    int32_t m_Reserved3;
    int32_t m_Three1, m_Three2;
};
static_assert(offsetof(sNativeShellInfo, m_NumSamples) == 12 && offsetof(sNativeShellInfo, m_Zero2) == 24 &&
              offsetof(sNativeShellInfo, m_Three2) == 36);

} // namespace KPAPI_PROCESS_MEMORY

/// The system that process code is built for.
enum EOSType : int { eOSWindows = 1, eOSWindows64 = 3, eOSTovrin = 4 };

/// The name of the variant, as a resource type and as a file; empty for other systems.
KELVO_API KCFixedString<31> ObtainProcessCodeResourceType(ProcessorType processor, EOSType system);
/// Reads a whole file into an empty block; -1 when it holds bytes already.
KELVO_API int GetDataPtrFromBinFile(FM::KCStPath path, Utils::KCStMemObj& data);

/// A loaded module of process code. Invalid with eSomeThingNotInitailzed while nothing is loaded.
class KELVO_API KCNativeProcessFunc : public KUValidatable {
public:
    using MainProcessFunc = void (*)(KPAPI_PROCESS_MEMORY::KelvoSoundBuf* inputs, int, int,
                                     KPAPI_PROCESS_MEMORY::KelvoSoundBuf* outputs, int, int*, char*, char*,
                                     KPAPI_PROCESS_MEMORY::ExternStruct*,
                                     KPAPI_PROCESS_MEMORY::sNativeShellInfo*);
    using AllocFunc = void (*)(char*, char*, KPAPI_PROCESS_MEMORY::ExternStruct*);
    using Func = void (*)();

    KCNativeProcessFunc();
    KCNativeProcessFunc(const FM::KCStPath& path, const char* name);
    KCNativeProcessFunc(const KCNativeProcessFunc&) = delete;
    KCNativeProcessFunc& operator=(const KCNativeProcessFunc&) = delete;
    ~KCNativeProcessFunc() override;

    /// The entry points are `name`, `name`_Alloc and `name`_Dealloc; only the first one must exist.
    void LoadProcessFunc(const FM::KCStPath& path, const char* name);
    void UnloadProcessFunc();
    /// A missing symbol leaves this object invalid.
    Func GetAFunc(const char* name);
    Func GetAFuncIfExists(const char* name) const;

    MainProcessFunc GetMainProcessFunc() const { return m_Main; }
    AllocFunc GetProcessAllocFunc() const { return m_Alloc; }
    AllocFunc GetProcessDeallocFunc() const { return m_Dealloc; }
    void CallAllocForProcessFunc(char* a, char* b, KPAPI_PROCESS_MEMORY::ExternStruct* external) const;

private:
    FM::KCStPath m_Path;
    KTNativeDLLRefType* m_Module = nullptr;
    MainProcessFunc m_Main = nullptr;
    AllocFunc m_Alloc = nullptr, m_Dealloc = nullptr;
};

/// The process code's own vector library, set up for a size and disposed of through two of its functions.
class KELVO_API KCPluginVecLibSetup {
public:
    KCPluginVecLibSetup() = default;
    explicit KCPluginVecLibSetup(KCNativeProcessFunc& code) { InitVecLibSetupPtrs(code); }
    KCPluginVecLibSetup(KCNativeProcessFunc& code, int n);

    void InitVecLibSetupPtrs(KCNativeProcessFunc& code);
    void PrepareNewVecLibSetup(int n);
    void Dispose();
    void* GetVecLibSetupPtr() const { return m_Setup; }

private:
    void* (*m_Get)(int n) = nullptr;
    void (*m_Dispose)(void** setup) = nullptr;
    void* m_Setup = nullptr;
};

} // namespace kvKelvoV13_1_0_186
