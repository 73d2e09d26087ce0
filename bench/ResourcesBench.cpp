/*
 * Times how fast the resource manager hands out a resource that is already loaded, on one thread
 * and on eight. LoadedBundles writes eight bundles, opens them and asks for each resource once, so
 * the timed loops find everything in memory. All benchmarks share that one set, and each thread
 * works on a container of its own.
 */
#include "Files/File.h"
#include "Files/Path.h"
#include "Resources/ResourceManager.h"
#include "Versus.h"

#include <array>
#include <filesystem>
#include <map>
#include <mutex>
#include <string>

namespace {

constexpr int kResources = 350;

/// Eight bundles of 350 small images each, all of them loaded.
class LoadedBundles {
public:
    LoadedBundles() {
        RM::Init(0, "bench");
        for (size_t i = 0; i < m_Containers.size(); ++i) {
            const FM::KCStPath bundle((m_Folder / (std::to_string(i) + ".bundle")).c_str());
            // The files must all be there before the container is opened below.
            for (short id = 0; id < kResources; ++id)
                FM::ReplaceFile(
                    FM::KCStPath(bundle, ("Contents/Resources/PNG_/" + std::to_string(id)).c_str()), "image");
            RM::OpenResContainer(bundle, 0, m_Containers[i], 0);
            KTResourceType* resource;
            for (short id = 0; id < kResources; ++id)
                RM::GetAResource(m_Containers[i], {"PNG_", id}, resource, 0);
        }
    }
    ~LoadedBundles() {
        // Dispose ends the manager as a whole, so the containers aren't closed one by one. The
        // files go last.
        RM::Dispose();
        std::filesystem::remove_all(m_Folder);
    }
    KTResContainerType* operator[](size_t i) const { return m_Containers[i]; }

private:
    const std::filesystem::path m_Folder = std::filesystem::temp_directory_path() / "kelvo-resources-bench";
    std::array<KTResContainerType*, 8> m_Containers{};
};

const LoadedBundles& Bundles() {
    // Built on first use. When eight threads arrive together, C++ lets one of them build it while
    // the others wait.
    static const LoadedBundles bundles;
    return bundles;
}

void HandOut(benchmark::State& state) {
    // The thread's number picks the container, so there may be no more than eight threads.
    KTResContainerType* const container = Bundles()[static_cast<size_t>(state.thread_index())];
    const KCResKey key("PNG_", 170);
    for (auto _ : state) {
        KTResourceType* resource = nullptr;
        if (RM::GetAResource(container, key, resource, 0) != 0) state.SkipWithError("not loaded");
        benchmark::DoNotOptimize(resource);
    }
}

/// The least that the task needs: the set of containers and the container's records, each under a lock.
void LockAndLookUp(benchmark::State& state) {
    std::mutex setLock, containerLock;
    std::map<const void*, int> containers;
    for (size_t i = 0; i < 8; ++i) containers[Bundles()[i]] = 0;
    std::map<KCResKey, int> records;
    for (short id = 0; id < kResources; ++id) records[{"PNG_", id}] = 0;
    const KCResKey key("PNG_", 170);
    for (auto _ : state) {
        setLock.lock();
        // The first lock is released before the second is taken, so the two are never held
        // together.
        benchmark::DoNotOptimize(containers.find(Bundles()[3]));
        setLock.unlock();
        const std::lock_guard lock(containerLock);
        // The increment is for the count of users that handing out a resource has to keep.
        benchmark::DoNotOptimize(++records.find(key)->second);
    }
}

KELVO_BENCH("hand out a loaded resource", "ours", HandOut);
KELVO_BENCH("hand out a loaded resource", "two locks and look-ups", LockAndLookUp);
// Real time makes the two lines comparable: HandOut is the same, and only the number of threads
// differs.
KELVO_BENCH("hand out on eight containers", "ours", HandOut)->Threads(8)->UseRealTime();
KELVO_BENCH("hand out on eight containers", "one thread", HandOut)->UseRealTime();

} // namespace
