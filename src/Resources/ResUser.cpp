#include "Resources/ResUser.h"

#include "Resources/ResourceManager.h"

#include <algorithm>

namespace kvKelvoV13_1_0_186::RM {

KCResContainerUser::~KCResContainerUser() { ReleaseAllLoadedResources(); }

bool KCResContainerUser::operator==(const KCResContainerUser& other) const {
    return m_ContainerRef == other.m_ContainerRef &&
           std::ranges::equal(m_LoadedResources, other.m_LoadedResources, {}, &Loaded::resource,
                              &Loaded::resource);
}

void KCResContainerUser::RememberLoadedResource(KTResourceType* resource) {
    if (!resource) return;
    if (m_LoadedResources.empty()) m_LoadedResources.reserve(32);
    const KSResourceOrigin origin = GetResourceOrigin(resource);
    m_LoadedResources.push_back({resource, origin.m_Container, origin.m_OpeningNumber});
}

void KCResContainerUser::ReleaseAllLoadedResources() {
    for (const Loaded& loaded : m_LoadedResources)
        ReleaseResourceOf({loaded.container, loaded.opening}, loaded.resource);
    m_LoadedResources.clear();
}

} // namespace kvKelvoV13_1_0_186::RM
