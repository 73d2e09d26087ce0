/*
 * Drives an equaliser plug-in in a plain X11 window as a DAW would, with xdotool's clicks and
 * keys, and checks what becomes of its parameters. The host's window belongs to an X connection of
 * the test, while the plug-in and its view are made, asked and destroyed on a separate window
 * thread through `thread.Do`. These tests act from outside and then poll until the result shows.
 * Two others need no host window: one destroys a view within an idle call, the other compares the
 * sound at two linked parameter updates.
 */
#include "support/Desktop.h"
#include "support/TestPlugin.h"

#include "Instance.h"
#include "PluginXWindow.h"
#include "WindowThread.h"

#include <chrono>

namespace {

/// An equaliser, and the window that a DAW has for it.
struct Track {
    Track(const char* title, const WindowThread& thread, CairoEngine& engine) : thread(thread) {
        XStoreName(display, window, title);
        XMapWindow(display, window);
        // Xlib buffers requests. XSync sends them and waits for the server, so the window exists
        // there before the thread uses its number.
        XSync(display, False);
        thread.Do([&] {
            instance = std::make_unique<Instance>(FM::KCStPath(KELVO_BUILD "/Equaliser.bundle", true));
            gui = std::make_unique<PluginXWindow>(instance->GetPlugin(), engine, window);
            EXPECT_EQ(gui->Open(), 0);
        });
    }
    ~Track() {
        // The view goes first because it was built on the plug-in that `instance` holds. Closing
        // the display destroys the host window, so that comes last.
        thread.Do([&] {
            gui.reset();
            instance.reset();
        });
        XCloseDisplay(display);
    }
    double MidGain() const {
        double value = 0;
        // Relies on `Do` returning after the work is done, as the lambda writes to a local.
        thread.Do([&] {
            const cALGORITHM& plugin = instance->GetPlugin();
            value = plugin.GetParamRealWorld(plugin.GetParamIDFromName("Mid Gain"));
        });
        return value;
    }

    const WindowThread& thread;
    // Has to stay above `window`, which needs it: members are initialised in the order of their
    // declaration.
    Display* const display = XOpenDisplay(nullptr);
    const Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 760, 500, 0, 0, 0);
    std::unique_ptr<Instance> instance;
    std::unique_ptr<PluginXWindow> gui;
};

/// Whether it becomes so.
template <class Condition> bool Await(const Condition& isSo) {
    // At most 1000 sleeps of 10 ms, about ten seconds. The condition is asked again after the
    // loop, so asking must not change its answer.
    for (int i = 0; i < 1000 && !isSo(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return isSo();
}

TEST(Wrapper, TakesAValueWhileItsThreadIsBusy) {
    const TempFolder folder;
    const ScopedEnvironment root("KELVO_PLATFORM_ROOT", folder.Text().c_str());
    const Desktop desktop(true);
    CairoEngine engine;
    const WindowThread thread;
    const Track track("Busy", thread, engine);
    const std::string knob = "search --sync --onlyvisible --name ^Busy$ mousemove --window %1 262 328 ";
    // It hears of the clicks once the mouse is beside the window.
    thread.Do([&] { desktop.Do(knob + "click --repeat 2 --delay 50 1 mousemove_relative 0 100"); });
    // The double click was on the knob and the mouse went 100 down. "5" is typed first, then a
    // click 40 below the knob and End put the caret behind it, and ".5" makes it 5.5. The "--"
    // keeps -60 from being read as an option.
    desktop.Do("sleep 0.5 key 5 mousemove_relative -- 0 -60 click 1 sleep 0.2 key End period 5 Return");
    EXPECT_TRUE(Await([&] { return track.MidGain() == 5.5; })) << track.MidGain();
}

TEST(Wrapper, EndsOnePluginWhileItsMenuIsOpen) {
    const TempFolder folder;
    const ScopedEnvironment root("KELVO_PLATFORM_ROOT", folder.Text().c_str());
    const Desktop desktop;
    CairoEngine engine;
    const WindowThread thread;
    // Thrown on the window thread, the exception has to come out of `Do` here.
    EXPECT_THROW(thread.Do([] { Instance none(FM::KCStPath("/none.bundle", true)); }), std::runtime_error);
    const auto openMenu = [&](const std::string& track) {
        // The semicolon starts a second xdotool, which waits until the menu is visible, so that
        // the caller goes on with it open.
        desktop.Do("search --sync --onlyvisible --name ^" + track +
                   "$ windowraise mousemove --window %1 300 26 click 1; "
                   "xdotool search --sync --onlyvisible --name ^Menu$");
    };
    Track stays("Stays", thread, engine);
    {
        // Destroyed at the end of this block with its menu open, while `stays` lives on with the
        // same thread and engine.
        const Track goes("Goes", thread, engine);
        openMenu("Goes");
    }
    const double before = stays.MidGain();
    // Button 4 is the wheel turned up, so the gain has to rise. The pointer then rests on the
    // knob, where the drag below starts.
    desktop.Do("search --onlyvisible --name ^Stays$ windowraise mousemove --window %1 262 328 click 4");
    EXPECT_TRUE(Await([&] { return stays.MidGain() > before; }));

    const auto isAtKnob = [&] {
        Window ignored = 0;
        int x = 0, y = 0, number = 0;
        unsigned buttons = 0;
        XQueryPointer(stays.display, stays.window, &ignored, &ignored, &number, &number, &x, &y, &buttons);
        return std::abs(x - 262) < 30 && std::abs(y - 328) < 30;
    };
    // The drag ends at 328 + 40 + 200 = 568, below the window's height of 500. The pointer has to
    // come back from there to within 30 pixels of the knob.
    desktop.Do("mousedown 1 mousemove_relative 0 40 sleep 0.1 mousemove_relative 0 200 sleep 0.1 mouseup 1");
    EXPECT_TRUE(Await(isAtKnob)) << "a drag that ends beside the window leaves the pointer there";
    openMenu("Stays"); // the DAW unloads the plug-in's module with the last one
}

TEST(Wrapper, ClosesAWindowWhosePluginAsksTheUserWhenIdle) {
    struct Asking : TestPlugin {
        using TestPlugin::TestPlugin;
        int DoIdle(short) override { return onIdle(), 0; }
        std::function<void()> onIdle;
    };
    TestInstance instance;
    Asking plugin(instance.info, instance.container);
    instance.Start(plugin);
    const Desktop desktop;
    CairoEngine engine;
    auto window = std::make_unique<PluginXWindow>(plugin, engine);
    // `reset` empties the pointer before it deletes the window, so a further idle call finds
    // nothing left to delete.
    plugin.onIdle = [&] { window.reset(); }; // as the DAW does while a dialog is open
    for (int i = 0; i < 1000 && window; ++i) platform::run_pending(10);
    EXPECT_FALSE(window);
    plugin.Dispose();
}

TEST(Wrapper, HearsAllOfAChangeAtOnce) {
    const TempFolder folder;
    const ScopedEnvironment root("KELVO_PLATFORM_ROOT", folder.Text().c_str());
    Instance instance(FM::KCStPath(KELVO_BUILD "/Equaliser.bundle", true));
    cALGORITHM& plugin = instance.GetPlugin();
    std::vector<float> heard;
    instance.GetCode().onBuffer = [&](const KTBuffers&) {
        ProcessCode copy = instance.GetCode(); // with the same states each time
        float sample = 1;
        KPAPI_PROCESS_MEMORY::KelvoSoundBuf sound{&sample};
        // Input and output are the same buffer, so `sample` holds the result afterwards.
        copy.Run({&sound, 1}, {&sound, 1}, 1);
        heard.push_back(sample);
    };
    // Linked into one chain, both gains have to be in force by the first buffer; with just one of
    // them, the two samples would differ. C++ leaves open which update is made first, and the test
    // holds for either.
    KTBuffers* chain = plugin.ChainBufs(plugin.UpdateParamRealWorld(plugin.GetParamIDFromName("Mid Gain"), 6),
                                        plugin.UpdateParamRealWorld(plugin.GetParamIDFromName("Output"), -6));
    plugin.SendAndFreeBuffers(chain, KPAPI_PROCESS_MEMORY::eHostExecute, true);
    // Stops the test here on failure, since the next line reads both elements.
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0], heard[1]);
}

} // namespace
