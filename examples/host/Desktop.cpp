/*
 * Runs a plug-in's window as a host would, again and again until the console input ends. Each
 * Session pairs a PluginWindow with the XWindow around it and hooks both up through callbacks:
 * XWindow's onFrame leads to Live, which feeds the tone, idles the plug-in and invalidates its
 * window, and the plug-in window's onUpdate leads to Draw. Drawing goes through one binary stream,
 * which is filled, played by CairoEngine and cleared twice per update. Closing the window destroys
 * the PluginWindow first, so whatever runs afterwards has to expect a null m_Plugged.
 */
#include "Browser.h"
#include "CairoEngine.h"
#include "GUIEvents.h"
#include "PluginWindow.h"
#include "Shows.h"
#include "TextField.h"

#include <GUI/Frame/StandardGUI.h>

#include "XWindow.h"

#include <chrono>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <iostream>
#include <numbers>
#include <string>

namespace {

/// A tone that swells and fades, in real time: the plug-in's meter has something to show.
class Tone {
public:
    explicit Tone(double sampleRate) : m_SampleRate(sampleRate) {}

    void Play(ProcessCode& code) {
        const auto now = Clock::now();
        // At most 0.1 s is made up for, so at 48000 Hz a call gives no more than 4800 samples.
        // Since m_Until still moves to now, time beyond that is dropped after a stall, not caught
        // up later.
        const double seconds = std::min(std::chrono::duration<double>(now - m_Until).count(), 0.1);
        m_Until = now;
        m_Samples.resize(size_t(seconds * m_SampleRate));
        for (float& sample : m_Samples) {
            // The position runs on across calls, which keeps the sine free of jumps between
            // blocks.
            const double time = double(m_Position++) / m_SampleRate;
            // Goes from 0.2 at 0 s to 1.0 at 1 s and back, once every two seconds; the peak level
            // thus moves between 0.05 and 0.25.
            const double swell = 0.6 - 0.4 * std::cos(2 * std::numbers::pi * 0.5 * time);
            sample = float(0.25 * swell * std::sin(2 * std::numbers::pi * 1000 * time));
        }
        code.Run(m_Samples);
    }

private:
    using Clock = std::chrono::steady_clock;
    double m_SampleRate;
    Clock::time_point m_Until = Clock::now();
    uint64_t m_Position = 0;
    std::vector<float> m_Samples;
};

/// What the user changes, and how it sounds, is written to the console once the mouse is released.
class Report {
public:
    // Takes the first values here, so that the first Write reports changes only and not the whole
    // list.
    explicit Report(cALGORITHM& plugin) : m_Plugin(plugin) { Find(); }

    void Write(ProcessCode& code) {
        if (platform::key_down(platform::keys::left_button, true)) return;
        // Find appends, so the old list has to be moved out first.
        const std::vector<std::string> before = std::exchange(m_Values, {});
        Find();
        if (m_Values == before) return;
        // The same index means the same parameter only while the plug-in keeps the number and
        // order of its parameters.
        for (size_t i = 0; i < m_Values.size(); ++i)
            if (m_Values[i] != before[i]) std::printf("  %s\n", m_Values[i].c_str());
        ProcessCode copy = code; // so that no meter moves
        ShowLevel(m_Plugin, copy);
        std::fflush(stdout);
    }

private:
    void Find() {
        for (const sCONTROL_PARAM& param : *m_Plugin.GetParamVector())
            if (!param.GetFlags().Test(eParamFlagDisplayOnlyParam))
                m_Values.push_back(param.m_Name.c_str() + std::string(" ") + param.GetStringValue().c_str());
    }

    cALGORITHM& m_Plugin;
    std::vector<std::string> m_Values;
};

/// The plug-in's window, from opening to closing.
class Session {
public:
    Session(cALGORITHM& plugin, ProcessCode& code, KTResContainerType*& container);
    int Run();

private:
    void Live();
    void Draw();

    cALGORITHM& m_Plugin;
    ProcessCode& m_Code;
    // Stays ahead of m_Window: members are initialized in this order, and the window takes its
    // first size from here.
    std::unique_ptr<PluginWindow> m_Plugged; ///< null once the user has closed the window
    XWindow m_Window;
    Tone m_Tone;
    Report m_Report;
    CairoEngine m_Engine;
    kvGS::KCGraphicStreamBinaryWriter m_Drawn;
    bool m_HadTextField = false;
};

Session::Session(cALGORITHM& plugin, ProcessCode& code, KTResContainerType*& container)
    : m_Plugin(plugin), m_Code(code), m_Plugged(std::make_unique<PluginWindow>(plugin, container)),
      m_Window(plugin.GetAlgName().c_str(), m_Plugged->GetSize()), m_Tone(plugin.GetSampleRate()),
      m_Report(plugin) {}

int Session::Run() {
    if (const int error = m_Plugged->Open(m_Window.GetNative())) return error;
    platform::set_focus(m_Plugged->GetNative());   // keys work before the first click
    m_Plugged->GetGUI()->EnableNoAlwaysDraw(true); // the window keeps its picture
    m_Plugged->onUpdate = [this] { Draw(); };
    m_Window.onFrame = [this] { Live(); };
    m_Window.onClose = [this] { m_Plugged.reset(); };
    OpenBrowser(m_Plugin, *m_Plugged->GetGUI());
    std::puts("\nIts window is open");
    std::fflush(stdout);
    while (m_Window.IsOpen()) {
        const bool fed = m_Window.Feed();
        // Runs after each Feed, so what the X events caused is handled before the loop may sleep
        // in Wait; false ends the session.
        if (!platform::run_pending()) break;
        if (!fed) m_Window.Wait();
    }
    // Does nothing after onClose, but the break above can leave the plug-in's window open.
    m_Plugged.reset();
    return 0;
}

/// What a host does all the time.
void Session::Live() {
    m_Tone.Play(m_Code);
    m_Plugin.GetMeterManager().ReadFromDSP();
    m_Plugin.DoIdle(3);
    m_Report.Write(m_Code);
    // The tone and the report above need no window; all below does.
    if (!m_Plugged) return;
    const platform::extent size = m_Plugged->GetSize();
    // The plug-in leads: when its size differs, the outer window follows, then the view is told
    // and everything is drawn anew.
    if (size != m_Window.GetSize()) {
        m_Window.Resize(size);
        PluginViewManager::ResizeView(m_Plugged->GetView(), uint16_t(size.width), uint16_t(size.height),
                                      true);
        m_Plugged->GetGUI()->SetNeedToRedrawGUI();
    }
    platform::invalidate(m_Plugged->GetNative());
}

/// The GUI draws what has changed since the last time.
void Session::Draw() {
    CStandardGUI_X& gui = *m_Plugged->GetGUI();
    m_Window.Paint([&](cairo_t* context) {
        const auto draw = [&] {
            m_Engine.Draw(context, static_cast<char*>(m_Drawn.GetStreamMemObj().GetPtr()));
            // Without this, the second call would play the GUI's instructions again.
            m_Drawn.ClearStream();
        };
        // The scale holds for the GUI only. The text field is drawn after the restore, in the
        // context's own units.
        const double scale = GetPixelsPerUnit(gui);
        cairo_save(context);
        cairo_scale(context, scale, scale);
        gui.GetDrawInstructions(m_Drawn);
        draw();
        cairo_restore(context);

        m_Drawn.OpenStream({});
        const bool hasTextField = DrawTextField(m_Drawn, m_Plugged->GetNative());
        m_Drawn.CloseFrame(kvGS::eEndStream);
        draw();
        // True just once, in the update where the field has gone (before true, now false). The GUI
        // draws only its changes, so it must be told to paint over what the field left behind.
        if (std::exchange(m_HadTextField, hasTextField) && !hasTextField) gui.SetNeedToRedrawGUI();
        return m_Engine.TakeDrawn();
    });
}

} // namespace

int ShowDesktop(cALGORITHM& plugin, ProcessCode& code, KTResContainerType*& container) try {
    std::setlocale(LC_CTYPE, ""); // for texts from input methods; numbers stay as they are
    std::string line;
    do {
        // The Session is gone before the next line prints, while plugin and code live on, so a
        // reopened window shows the same plug-in with its current settings.
        if (const int error = Session(plugin, code, container).Run()) return error;
        std::puts("Its window is closed. Return opens it again, Ctrl+D ends.");
        std::fflush(stdout);
    } while (std::getline(std::cin, line));
    return 0;
} catch (const XWindow::NoDisplay&) {
    return 0;
}
