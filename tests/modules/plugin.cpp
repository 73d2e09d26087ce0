// A plug-in that lives its whole life in one call: with a parameter, a host, and messages to itself.
#include "support/TestPlugin.h"

extern "C" KELVO_API int Live() {
    TestInstance instance("<Params><Parameter Name=\"Gain\"><Scale><Maximum>10</Maximum>"
                          "<ScaleType>linear</ScaleType></Scale></Parameter></Params>");
    instance.Start(1);
    TestPlugin& plugin = *instance.plugin;
    plugin.RegisterAsyncMessageListener(&plugin);
    plugin.SendAsyncMessageToInstances("TEST", "mesg", nullptr, 0, true, true);
    KTBuffers* chain = plugin.UpdateParamRequestRealWorld(0, 3);
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    plugin.DoIdle(3);
    return instance.error || instance.host.Word<float>(ProcessMemory::eCoefficients, 0) != 3;
}
