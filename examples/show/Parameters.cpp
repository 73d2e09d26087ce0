/*
 * Lists the parameters, turns them by name and prints the gains. Turn asks the plug-in for the
 * buffers that a new value causes and sends them on; TurnGain and ShowGains build on names that a
 * plug-in may lack.
 */
#include "Shows.h"

#include <cstdio>

void ShowParameters(cALGORITHM& plugin) {
    std::puts("\nParameters");
    plugin.DoIdle(kRefreshDisplay); // writes the texts of everything that changed
    for (const sCONTROL_PARAM& param : *plugin.GetParamVector())
        std::printf("  %-16s %s\n", param.m_Name.c_str(), param.GetStringValue().c_str());
}

void Turn(cALGORITHM& plugin, const char* name, double realWorld) {
    const size_t id = plugin.GetParamIDFromName(name);
    // An unknown name is passed over silently, so callers needn't know which knobs there are.
    if (!plugin.GetParam(id)) return;
    std::printf("\nTurning %s to %g\n", name, realWorld);
    KTBuffers* chain = plugin.UpdateParamRequestRealWorld(id, realWorld);
    // Frees the chain too, so it can't be used after this.
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
}

void TurnGain(cALGORITHM& plugin, double decibels) {
    for (const char* name : {"Gain", "Mid Gain"}) Turn(plugin, name, decibels);
}

void ShowGains(cALGORITHM& plugin, const char* when) {
    plugin.DoIdle(kRefreshDisplay);
    std::printf("  %s:", when);
    for (const char* name : {"Gain", "Low Gain", "Mid Gain", "High Gain"})
        if (const sCONTROL_PARAM* param = plugin.GetParam(plugin.GetParamIDFromName(name)))
            std::printf("  %s %s", name, param->GetStringValue().c_str());
    std::puts("");
}
