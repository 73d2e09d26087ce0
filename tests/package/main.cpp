/*
 * Checks a plug-in from the outside and the program's own resources, and exits with 0 when all is
 * right. The resource and the version text come first, and a failure there skips the plug-in,
 * whose path is the first argument. The plug-in is then heard at 6 dB and again while bypassed.
 */
#include <Core/Library.h>
#include <Platform/modules.h>

#include "Instance.h"

/// The smallest plug-in, as its host hears it: 6 dB more are twice as loud, left and right, at any sample
/// rate; bypassed, all comes out as it was.
static bool IsGainLiving(const char* file) {
    Instance instance{FM::KCStPath(file)};
    cALGORITHM& plugin = instance.GetPlugin();
    const auto hear = [&] {
        float samples[] = {0.25f, -0.125f}, heard[2] = {};
        KPAPI_PROCESS_MEMORY::KelvoSoundBuf inputs[] = {{samples}, {samples + 1}},
                                            outputs[] = {{heard}, {heard + 1}};
        instance.GetCode().Run(inputs, outputs, 1);
        // The right input is the left one times -0.5, and the outputs must keep that ratio.
        // Otherwise 0 comes back, which fails both checks of the caller.
        return heard[1] == heard[0] / -2 ? heard[0] : 0;
    };
    KTBuffers* chain = plugin.UpdateParamRealWorld(0, 6);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    plugin.DoIdle(kRefreshDisplay);
    plugin.ChangeSampleRate(96000);
    instance.GetCode().Attach(plugin);
    plugin.UpdateDSPCoefs(true);
    const float loud = hear();
    // 6 dB is a factor of about 1.995, so 0.25 becomes about 0.4988: just below twice as loud.
    const bool isLoud = loud > 0.49f && loud < 0.5f && plugin.GetParam(0)->GetStringValue() == "6.0 dB";
    if (!isLoud) std::printf("%g %s\n", loud, plugin.GetParam(0)->GetStringValue().c_str());
    plugin.SetBypass(true);
    plugin.UpdateDSPCoefs(true);
    // Bypassed, the sample must come back exactly, so there is no tolerance.
    const bool isAsItWas = hear() == 0.25f;
    if (!isAsItWas) std::puts("changed while it is bypassed");
    return isLoud && isAsItWas;
}

int main(int, char** arguments) {
    std::span<const uint8_t> source;
    std::string version;
    // The order matters: source has a first byte to look at once the resource is found.
    bool found =
        platform::find_resource(platform::program(), "TEXT", 100, source) && source[0] == '#' &&
        platform::version_text(platform::module_path(platform::program()).c_str(), "FileVersion", version);
    return LibraryInstance() && found && version == "3.1" && IsGainLiving(arguments[1]) ? 0 : 1;
}
