/*
 * Starts a table of services for the first user and disposes of them after the last, counting
 * users under one mutex. While services start, m_Flags collects those that are up, so that an
 * exception part-way disposes of just these. Later users only raise the count; their flags are
 * ignored.
 */
#include "Core/Library.h"

#include <mutex>

namespace kvKelvoV13_1_0_186 {

namespace {

/// Around everything that initialises or disposes of services.
std::recursive_mutex& LibraryMutex() {
    static std::recursive_mutex mutex;
    return mutex;
}

} // namespace

KCLibraryInitializer::KCLibraryInitializer(HINSTANCE module, uint64_t flags, const char* ownerName,
                                           const KSLibraryService* services, size_t numServices)
    : m_OwnerName(ownerName), m_Services(services), m_NumServices(numServices) {
    InitLibrarySubsystems(module, flags);
}

int KCLibraryInitializer::InitLibrarySubsystems(HINSTANCE module, uint64_t flags) {
    const std::lock_guard lock(LibraryMutex());
    // Surplus disposals leave the count negative; from -2 it starts over at 1.
    m_UseCount = m_UseCount < 0 ? 1 : m_UseCount + 1;
    if (m_UseCount > 1) return 0;
    m_Flags = 0;
    try {
        for (size_t i = 0; i < m_NumServices; ++i) {
            if (!(flags & m_Services[i].m_Flag)) continue;
            m_Services[i].m_Init(module, flags, m_OwnerName.c_str());
            // A failing service is disposed of all the same, one that throws isn't.
            m_Flags |= m_Services[i].m_Flag;
        }
    } catch (...) {
        // The count is 1 here, so this call disposes and returns it to 0. It locks again, hence
        // the recursive mutex.
        DisposeLibrarySubsystems();
        throw;
    }
    m_Flags = flags;
    return 0;
}

void KCLibraryInitializer::DisposeLibrarySubsystems() {
    const std::lock_guard lock(LibraryMutex());
    if (m_UseCount-- != 1) return;
    for (size_t i = 0; i < m_NumServices; ++i)
        if ((m_Flags & m_Services[i].m_Flag) && m_Services[i].m_Dispose) m_Services[i].m_Dispose();
}

} // namespace kvKelvoV13_1_0_186
