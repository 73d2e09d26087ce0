/*
 * Opens the plug-in's window on the display, keeps it supplied with sound, and reports on the
 * console what the user changes. Run handles one window: on each frame Tone sends a stretch of
 * sound through the process code, then Report compares the parameters with those it last saw.
 * ShowDesktop repeats this for as long as Return is pressed on the console; a missing display ends
 * it without an error.
 */
#include "Browser.h"
#include "PluginXWindow.h"
#include "Shows.h"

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

    void Play(cALGORITHM& plugin, ProcessCode& code) {
        const auto now = Clock::now();
        // After a stall no more than 0.1 s is made up for: at 48000 Hz a pause of 2 s gives 4800
        // samples, not 96000.
        const double seconds = std::min(std::chrono::duration<double>(now - m_Until).count(), 0.1);
        m_Until = now;
        m_Samples.resize(size_t(seconds * m_SampleRate));
        for (float& sample : m_Samples) {
            // The position runs on from call to call, so the sine continues without a jump where
            // two blocks meet.
            const double time = double(m_Position++) / m_SampleRate;
            // Goes from 0.2 to 1 and back in two seconds, so the peaks lie between 0.05 and 0.25.
            const double swell = 0.6 - 0.4 * std::cos(2 * std::numbers::pi * 0.5 * time);
            sample = float(0.25 * swell * std::sin(2 * std::numbers::pi * 1000 * time));
        }
        // What comes back is dropped; the run itself is what counts.
        Hear(plugin, code, m_Samples);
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
    explicit Report(cALGORITHM& plugin) : m_Plugin(plugin) { Find(); }

    void Write(ProcessCode& code) {
        // During a drag nothing is compared, so all its steps end up in one report.
        if (platform::key_down(platform::keys::left_button, true)) return;
        // Find appends, so the old values have to be moved out first.
        const std::vector<std::string> before = std::exchange(m_Values, {});
        Find();
        if (m_Values == before) return;
        for (size_t i = 0; i < m_Values.size(); ++i)
            if (m_Values[i] != before[i]) std::printf("  %s\n", m_Values[i].c_str());
        ProcessCode copy = code; // so that no meter moves
        ShowLevel(m_Plugin, copy);
        std::fflush(stdout);
    }

private:
    void Find() {
        // Parameters for display only are left out, or their own changes would count as the
        // user's.
        for (const sCONTROL_PARAM& param : *m_Plugin.GetParamVector())
            if (!param.GetFlags().Test(eParamFlagDisplayOnlyParam))
                m_Values.push_back(param.m_Name.c_str() + std::string(" ") + param.GetStringValue().c_str());
    }

    cALGORITHM& m_Plugin;
    std::vector<std::string> m_Values;
};

/// The plug-in's window, from opening to closing.
int Run(cALGORITHM& plugin, ProcessCode& code) {
    Tone tone(plugin.GetSampleRate());
    Report report(plugin);
    CairoEngine engine;
    // Declared after tone, report and engine, so it's destroyed before them; the frame callback
    // refers to the first two.
    PluginXWindow plugged(plugin, engine);
    if (const int error = plugged.Open()) return error;
    plugged.onFrame = [&] {
        tone.Play(plugin, code);
        report.Write(code);
    };
    OpenBrowser(plugin, *plugged.GetGUI());
    std::puts("\nIts window is open");
    std::fflush(stdout);
    while (plugged.GetWindow().IsOpen() && platform::run_pending(10)) {
    }
    return 0;
}

} // namespace

int ShowDesktop(cALGORITHM& plugin, ProcessCode& code) try {
    std::setlocale(LC_CTYPE, ""); // for texts from input methods; numbers stay as they are
    std::string line;
    do {
        if (const int error = Run(plugin, code)) return error;
        std::puts("Its window is closed. Return opens it again, Ctrl+D ends.");
        std::fflush(stdout);
    } while (std::getline(std::cin, line));
    return 0;
} catch (const XWindow::NoDisplay&) {
    return 0;
}
