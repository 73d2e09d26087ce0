#pragma once

#include "Export.h"

#include <cstdint>
#include <vector>

namespace kvKelvoV13_1_0_186 {

/// Handles of the resource manager; callers only pass pointers to them.
class KTResContainerType;
class KTResourceType;

namespace RM {

/// The mix-in of every object that loads resources: knows the container to load from and gives everything
/// back together. It follows the owner's handle variable, so an exchanged container takes effect at once;
/// what was loaded before is still released where it came from. Used on its owner's thread.
class KELVO_API KCResContainerUser {
public:
    KCResContainerUser() = default;
    /// Remembers the variable, which must outlive this object.
    explicit KCResContainerUser(KTResContainerType*& container) : m_ContainerRef(&container) {}
    /// Loaded resources are never shared: the copy starts without any.
    KCResContainerUser(const KCResContainerUser& other) : m_ContainerRef(other.m_ContainerRef) {}
    virtual ~KCResContainerUser();

    /// Needs a container reference.
    KTResContainerType*& ResourceContainer() const { return *m_ContainerRef; }
    /// The same container reference and the same resources in the same order.
    bool operator==(const KCResContainerUser& other) const;

    /// Takes over the container reference only.
    KCResContainerUser& operator=(const KCResContainerUser& other) {
        m_ContainerRef = other.m_ContainerRef;
        return *this;
    }
    void SetContainerRef(KTResContainerType*& container) { m_ContainerRef = &container; }
    /// Each call stands for one retain that is given back later; null is ignored.
    void RememberLoadedResource(KTResourceType* resource);
    void ReleaseAllLoadedResources();

private:
    /// A resource and where it was loaded. The opening number tells a container from a later one at the same
    /// address.
    struct Loaded {
        KTResourceType* resource;
        KTResContainerType* container;
        uint64_t opening;
    };

    KTResContainerType** m_ContainerRef = nullptr;
    std::vector<Loaded> m_LoadedResources;
};

} // namespace RM
} // namespace kvKelvoV13_1_0_186
