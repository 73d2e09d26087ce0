// A plug-in that lives its whole life in one call: with a parameter, a host, and messages to itself.
#include "Core/System.h"
#include "Core/Threads.h"
#include "Core/Timer.h"
#include "Platform/windows.h"
#include "PluginView/Cursor.h"
#include "support/TestPlugin.h"

namespace {

/// The host may unload the plug-in right afterwards.
int JoinAThread() {
    const kvThread::ThreadHandle thread = kvThread::StartThread([](void*) { return 1; }, nullptr, 2);
    int code = 0;
    kvThread::JoinThread(thread, &code, 5000);
    kvThread::Close(thread);
    return code;
}

int LiveAsAnInstance() {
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

/// What the process has once.
int UseTheDesktop() {
    struct Timer : Utils::KCTimer {
        Timer() : KCTimer(1) {}
        void YourCallbackFunc() override {}
    } timer;
    std::vector<KURect<short>> screens;
    Utils::GetAllScreensRectsInPixels(screens);
    Utils::HideCursor();
    Utils::ShowCursor();
    return timer.Start() || !platform::run_pending(0) || timer.Stop() || screens.empty();
}

} // namespace

extern "C" KELVO_API int Live() { return LiveAsAnInstance() || UseTheDesktop() || JoinAThread() != 1; }
