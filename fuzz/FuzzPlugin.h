/*
 * Hands out one plug-in instance with four parameters, built at the first request and shared by
 * later callers, and makes paths inside the fuzz folder.
 */
#pragma once

#include "Algorithm/Algorithm.h"
#include "Algorithm/PublicAlg.h"
#include "FuzzFolder.h"

/// An instance of type WFlt with a few parameters, for formats that need one.
class FuzzPlugin : public cALGORITHM {
public:
    static FuzzPlugin& Get() {
        // The constructor takes a reference to a container pointer, so a named variable is needed.
        // It is static because the instance is not destroyed and may hold on to that reference.
        static KTResContainerType* none = nullptr;
        static auto* const plugin = new FuzzPlugin(none);
        return *plugin;
    }
    static FM::KCStPath File(const char* name) { return FM::KCStPath((FuzzFolder() + "/" + name).c_str()); }

protected:
    explicit FuzzPlugin(KTResContainerType*& container) : cALGORITHM(KelvoComponentInfo(), container) {
        setenv("KELVO_PLATFORM_ROOT", "/dev/null", 1);
        // Indices 0 to 2 get a scale below; index 3 stays as resize() leaves it.
        GetParamVector()->resize(4);
        GetParam(0)->SetScaleLin(-10, 10, 0.1);
        GetParam(1)->SetScaleLog(20, 20000, 1);
        GetParam(2)->SetScaleToggle(3);
        AddPresetCompatibleType("****");
        SetPluginValue_bool("DontLoadDefaultPreset", true);
    }
    KTBuffers* UpdateParamSelf(size_t) override { return nullptr; }
    KTBuffers* UpdateAlgSelf() override { return nullptr; }
    KTBuffers* InitAlgSelf(bool) override { return nullptr; }
    int UpdateDisplaySelf(size_t) override { return 0; }
    bool GetInitialStatesSelf(char*) override { return true; }
};
