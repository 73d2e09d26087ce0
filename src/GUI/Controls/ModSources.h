#pragma once

// What can modulate a parameter, as the plug-in lists it. A parameter chooses one of them by its number.

#include "Core/Color.h"
#include "GUI/Frame/Forward.h"

#include <cstddef>
#include <cstdint>

struct KSModSource {
    int32_t kind = 0; ///< 1: it adds to the value, -1: it takes away, 0: both
    char reserved[36]{};
    char label[4]{}; ///< at most three characters and a terminator
    KCRGBAColor color;
};
static_assert(sizeof(KSModSource) == 48 && offsetof(KSModSource, label) == 40);

struct KSModSourceTable {
    KSModSource sources[16];
    uint32_t count = 0;
};
static_assert(offsetof(KSModSourceTable, count) == 768);

/// The plug-in's own; null: it has none.
const KSModSourceTable* GetModSources(cALGORITHM* alg);
/// `number` is a parameter's state: 1 is the first source. Null: there is none of that number.
const KSModSource* FindModSource(const KSModSourceTable* table, double number);
