/*
 * Prints for each resource type in the container how many resources it has and how many bytes they
 * take together; each one is opened briefly to ask its size.
 */
#include "Shows.h"

#include <Resources/ResHandles.h>

#include <cstdio>

void ShowResources(KTResContainerType* container) {
    std::puts("\nResources");
    std::vector<KCFixedString<31>> types, ids;
    RM::GetResTypeList(container, types);
    for (const auto& type : types) {
        ids.clear();
        RM::GetResIDList(container, type, ids);
        uint64_t bytes = 0;
        for (const auto& id : ids) bytes += RM::KCStRes(container, KCResKey(type, id)).GetResSize();
        std::printf("  %-12s %3zu of them, %7llu bytes\n", type.c_str(), ids.size(),
                    static_cast<unsigned long long>(bytes));
    }
}
