#pragma once

#include <Components/ProcessMemory.h>
#include <Core/FourCC.h>

#include <functional>
#include <mutex>
#include <span>
#include <vector>

/// The host side of one instance: its process memory, the callback that reads and writes it, and the
/// equaliser's process code. Words are floats. The sound of other plug-ins comes out as it went in.
class ProcessCode {
public:
    explicit ProcessCode(KCFourCC component) : m_IsEqualiser(component == KCFourCC("EQ3M")) {}

    /// Told of every buffer that reaches the process code, on the thread that sends it.
    std::function<void(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER&)> onBuffer;

    static int Call(int operation, int64_t refcon, void* a, void* b, void* c);
    int64_t Refcon() { return reinterpret_cast<int64_t>(this); }

    void Run(std::span<float> samples);

private:
    using Buffer = KPAPI_PROCESS_MEMORY::BUFFER_HEADER;

    int Allocate(const Buffer& request, Buffer*& out);
    void Execute(Buffer& buffer);

    /// Guards the memory: the sound is made on a thread of its own. A copy has another one.
    struct Lock : std::mutex {
        Lock() = default;
        Lock(const Lock&) {}
    };

    Lock m_Lock;
    bool m_IsEqualiser;
    std::vector<float> m_Coefs = std::vector<float>(16), m_States = std::vector<float>(7);
};
