#pragma once

// The library's start-up and shut-down. Loading it runs the first, unloading it the second.
//
// What the whole process has once (the desktop, the resource manager, the messages between instances, each
// static object of the library) stays usable until the last caller is gone: it ends when the library is
// unloaded, and not at all in a process that ends, where other threads and the host's globals still use it.

#include "Core/FixedString.h"
#include "Platform/names.h"

#include <cstdint>

namespace kvKelvoV13_1_0_186 {

/// What start-up initialises and shut-down disposes of. The whole word goes to each of them.
enum KEInitFlags : uint64_t {
    eInitResources = 0x100,
    eInitViews = 0x400,
    eInitUtilities = 0x800,
    eCheckLocalServer = 0x8000,
    eHandedOn = 0x20 | 0x1000 | 0x2000, ///< of the library's own word; nothing here reads them
};

/// A service of the process that start-up brings up.
struct KSLibraryService {
    uint64_t m_Flag;
    int (*m_Init)(HINSTANCE module, uint64_t flags, const char* ownerName);
    int (*m_Dispose)(); ///< null: nothing to give back
};

/// Counts its users: the first one initialises the services that the flags name, the last one disposes of
/// them.
class KELVO_API KCLibraryInitializer {
public:
    /// An exception of a service passes on, after those before it are disposed of.
    KCLibraryInitializer(HINSTANCE module, uint64_t flags, const char* ownerName,
                         const KSLibraryService* services, size_t numServices);

    int InitLibrarySubsystems(HINSTANCE module, uint64_t flags);
    void DisposeLibrarySubsystems();

private:
    uint64_t m_Flags = 0;
    KCFixedString<255> m_OwnerName;
    int32_t m_UseCount = 0;
    const KSLibraryService* m_Services;
    size_t m_NumServices;
};

/// The library's own module, from the moment it is loaded; null before.
KELVO_API HINSTANCE LibraryInstance();
/// Does nothing. It exists for plug-ins that name it to keep the library linked.
KELVO_API void ForceExport();

} // namespace kvKelvoV13_1_0_186
