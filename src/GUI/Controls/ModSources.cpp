#include "GUI/Controls/ModSources.h"

#include "Algorithm/Algorithm.h"

#include <algorithm>

const KSModSourceTable* GetModSources(cALGORITHM* alg) {
    constexpr int64_t kModSources = 1;
    const KSModSourceTable* table = nullptr;
    if (alg) alg->GetPluginInfo_struct_Private(&table, kModSources);
    return table;
}

const KSModSource* FindModSource(const KSModSourceTable* table, double number) {
    const size_t count = table ? std::min<size_t>(table->count, std::size(table->sources)) : 0;
    return number >= 1 && number < double(count) + 1 ? &table->sources[size_t(number) - 1] : nullptr;
}
