// The entry of the library: a static object that is built after all others and destroyed before them.

#include "Core/Library.h"

#include "Core/System.h"
#include "Platform/modules.h"
#include "PluginView/ViewManager.h"
#include "Resources/ResourceManager.h"
#include "Scanner/PontelClient.h"

#include <cfenv>
#include <memory>

namespace kvKelvoV13_1_0_186 {

namespace {

// These flags are handed to the initializer together with kServices. eCheckLocalServer has an
// entry in that table but isn't among them.
constexpr uint64_t kOwnFlags = eInitResources | eInitViews | eInitUtilities | eHandedOn;

constexpr KSLibraryService kServices[] = {
    {eInitResources, [](HINSTANCE, uint64_t flags, const char* owner) { return RM::Init(flags, owner); },
     RM::Dispose},
    {eInitViews,
     [](HINSTANCE module, uint64_t flags, const char*) { return PluginViewManager::Init(module, flags); },
     PluginViewManager::Dispose},
    {eInitUtilities, [](HINSTANCE, uint64_t flags, const char*) { return Utils::Init(flags); }, nullptr},
    {eCheckLocalServer,
     [](HINSTANCE, uint64_t, const char*) {
         // Whatever the connection check finds, the service returns 0 unless the check throws.
         Pontel::KCPontelClient(Pontel::eLocalServer).verify_connection();
         return 0;
     },
     nullptr},
};

// Null until KSEntry's constructor has run. Its own address serves there to find the module that
// this code lies in.
HINSTANCE g_LibraryInstance = nullptr;

struct KSEntry {
    KSEntry() {
        // Puts the floating-point environment of the loading thread, such as rounding and
        // exception masks, back to its default before the services start.
        std::fesetenv(FE_DFL_ENV);
        g_LibraryInstance = platform::module_of(&g_LibraryInstance);
        // An exception that left the constructor of a static object would end the whole process
        // through std::terminate.
        try {
            m_Initializer = std::make_unique<KCLibraryInitializer>(g_LibraryInstance, kOwnFlags, "KelvoLib",
                                                                   kServices, std::size(kServices));
        } catch (...) {
            // The host goes on without the services.
        }
    }
    ~KSEntry() {
        // The pointer is null when the constructor caught an exception, and then there is nothing
        // to dispose of.
        if (m_Initializer) m_Initializer->DisposeLibrarySubsystems();
    }

    std::unique_ptr<KCLibraryInitializer> m_Initializer;
};

const KSEntry g_Entry;

} // namespace

HINSTANCE LibraryInstance() { return g_LibraryInstance; }
void ForceExport() {}

} // namespace kvKelvoV13_1_0_186
