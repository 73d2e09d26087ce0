#include <Algorithm/Algorithm.h>
#include <Core/Bundle.h>
#include <Core/Library.h>
#include <Platform/modules.h>
#include <Resources/ResourceManager.h>

#include "support/FakeHost.h"

/// The smallest plug-in, as its host sees it: 6 dB more, and the process code multiplies by 2; bypassed,
/// by 1.
static bool IsGainLiving(const char* file) {
    Utils::KCBundle bundle;
    bundle.SetUseCaching(false);
    KTResContainerType* container = nullptr;
    const FM::KCStPath path(file);
    // Its resources are in the module itself.
    if (bundle.Load(path) || RM::AttachResContainer(bundle.GetNativeDLLRef(), container, 2)) return false;
    const auto create = reinterpret_cast<cALGORITHM* (*)(const KelvoComponentInfo&, KTResContainerType*&)>(
        bundle.GetFunctionPointerForName("CreateAlgorithm"));
    KelvoComponentInfo info;
    info.pluginFilePath = path;
    info.componentType = "ofPI";
    info.componentSubType = "GAIN";
    FakeHost host;
    std::unique_ptr<cALGORITHM> plugin(create(info, container));
    plugin->SetExecCallBack(FakeHost::Call, host.Refcon());
    if (plugin->FinishCreate() || plugin->InitInstanceData() || plugin->InitProcessCode() ||
        plugin->InitData())
        return false;
    plugin->SetProcessActive(true);
    KTBuffers* chain = plugin->UpdateParamRealWorld(0, 6);
    plugin->SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    plugin->DoIdle(kRefreshDisplay);
    const float coefficient = host.Word<float>(ProcessMemory::eCoefficients, 0);
    const bool isLoud =
        coefficient > 1.99f && coefficient < 2 && plugin->GetParam(0)->GetStringValue() == "6.0 dB";
    if (!isLoud) std::printf("%g %s\n", coefficient, plugin->GetParam(0)->GetStringValue().c_str());
    plugin->SetBypass(true);
    plugin->UpdateDSPCoefs(true);
    const bool isAudible = host.Word<float>(ProcessMemory::eCoefficients, 0) > 0.99f;
    if (!isAudible) std::puts("silent when it is bypassed");
    plugin->Dispose();
    plugin.reset();
    RM::DetachResContainer(container);
    return isLoud && isAudible;
}

int main(int, char** arguments) {
    std::span<const uint8_t> source;
    std::string version;
    bool found =
        platform::find_resource(platform::program(), "TEXT", 100, source) && source[0] == '#' &&
        platform::version_text(platform::module_path(platform::program()).c_str(), "FileVersion", version);
    return LibraryInstance() && found && version == "3.1" && IsGainLiving(arguments[1]) ? 0 : 1;
}
