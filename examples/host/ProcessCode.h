#pragma once

#include <Algorithm/Algorithm.h>

#include <functional>
#include <mutex>
#include <pthread.h>
#include <span>
#include <vector>

/// The host side of one instance: the memory of its process code, the callback that reads and writes it, and
/// the function that makes the sound. Words are floats.
class ProcessCode {
public:
    /// Makes room for what the plug-in has loaded (InitProcessCode). Once more after ChangeSampleRate.
    void Attach(cALGORITHM& plugin);

    /// Told of every buffer that reaches the process code, on the thread that sends it.
    std::function<void(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER&)> onBuffer;
    /// Gets what isn't about memory, as KTExecCallBack does: automation, the plug-in's size, presets, text
    /// boxes.
    std::function<int(int operation, void* a, void* b, void* c)> onCall;

    static int Call(int operation, int64_t refcon, void* a, void* b, void* c);
    int64_t Refcon() { return reinterpret_cast<int64_t>(this); }

    /// A block of sound, with a buffer for each input and output that the plug-in has. False: it has no
    /// sound.
    bool Run(std::span<KPAPI_PROCESS_MEMORY::KelvoSoundBuf> inputs,
             std::span<KPAPI_PROCESS_MEMORY::KelvoSoundBuf> outputs, int numSamples);

private:
    using Buffer = KPAPI_PROCESS_MEMORY::BUFFER_HEADER;

    /// Who has it while the sound waits for it is as urgent as the sound. A std::mutex can't do that.
    class Lock {
    public:
        Lock();
        Lock(const Lock&) : Lock() {}
        Lock& operator=(const Lock&) = delete;
        ~Lock() { pthread_mutex_destroy(&m_Mutex); }
        void lock() { pthread_mutex_lock(&m_Mutex); }
        void unlock() { pthread_mutex_unlock(&m_Mutex); }

    private:
        pthread_mutex_t m_Mutex;
    };

    int Allocate(const Buffer& request, Buffer*& out);
    void Execute(Buffer* chain);
    void Move(Buffer& buffer);
    char* Place(int memorySpace) { return reinterpret_cast<char*>(m_Memory[memorySpace].data()); }

    Lock m_Lock; ///< guards the memory: the sound is made on a thread of its own
    KCNativeProcessFunc::MainProcessFunc m_Function = nullptr;
    KPAPI_PROCESS_MEMORY::sNativeShellInfo m_Info = {};
    std::vector<float> m_Memory[2]; ///< states and coefficients
};
