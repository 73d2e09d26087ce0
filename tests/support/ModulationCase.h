#pragma once

#include "GUI/Controls/ModSources.h"
#include "support/ControlsCase.h"

/// "Mode" chooses among three sources: one adds to the value, one takes away, one does both. "Depth" tells
/// how much, and "Level" is the value.
struct ModulationCase : ControlsCase {
    static constexpr int kBothWays = 3;

    ModulationCase() {
        for (const int kind : {1, -1, 0, 2}) sources.sources[sources.count++].kind = kind;
        for (KSModSource& source : sources.sources) source.color = {1, 2, 3, 255};
        plugin.modSources = &sources;
    }
    void Set(double mode, double level, double depth) {
        SetState(kMode, mode);
        SetState(kLevel, level);
        SetState(kDepth, depth);
    }

    KSModSourceTable sources;
};
