#pragma once

#include "SoundInstance.h"

#include <optional>
#include <sstream>

/// All that a project and undo know of an instance.
struct KSState {
    struct KSSetup {
        std::string name;
        std::array<int, SoundPlugin::eNumSamples> samples{};
        std::array<float, SoundPlugin::eNumParams> values{}; ///< as the process code gets them
        bool operator==(const KSSetup&) const = default;
    };
    std::array<KSSetup, 2> setups;
    EPluginSetup active;
    bool isSideChainOn;
    /// By setup, another one since each preset that was loaded.
    std::array<std::shared_ptr<const std::vector<double>>, 2> loaded;

    bool operator==(const KSState& other) const {
        return setups == other.setups && active == other.active && isSideChainOn == other.isSideChainOn;
    }

    explicit KSState(const SoundPlugin& plugin)
        : active(plugin.GetActiveSetup()), isSideChainOn(plugin.IsSideChainActive()) {
        for (const EPluginSetup setup : {eSetupA, eSetupB}) {
            KSSetup& state = setups[size_t(setup)];
            loaded[size_t(setup)] = plugin.GetPresetMark(setup).values;
            state.name = plugin.GetSetupName(setup).c_str();
            state.samples = plugin.samples[size_t(setup)];
            for (size_t id = 0; id < SoundPlugin::eNumParams; ++id)
                if (id != SoundPlugin::eTrim) // nobody saves it
                    state.values[id] = float(plugin.GetParam(id)->dRealWorld[setup]);
        }
    }
    const KSSetup& GetActive() const { return setups[size_t(active)]; }

    /// For whoever reads it.
    std::string GetText() const {
        std::ostringstream text;
        for (const KSSetup& setup : setups) {
            text << (&setup == &GetActive() ? " * " : "   ") << setup.name << ":";
            for (const float value : setup.values) text << ' ' << value;
            for (const int sample : setup.samples) text << " #" << sample;
            text << (isSideChainOn ? " >\n" : "\n");
        }
        return text.str();
    }
};

/// What must be the same. `from`: the state before.
inline void ExpectSame(const KSState& state, const KSState& wanted, const char* what,
                       const KSState* from = nullptr) {
    if (state == wanted) return; // the texts take their time
    Expect(false, "%s\n%snot\n%s%s", what, state.GetText().c_str(), wanted.GetText().c_str(),
           from ? ("from\n" + from->GetText()).c_str() : "");
}

/// What the user has done in a window, step by step.
class SoundHistory {
public:
    // What a step has changed goes, or comes back as it was at the last moment. What others have changed
    // since stays.
    KSState Undo(KSState present) {
        KSStep& step = m_Steps[--m_Size];
        step.after = present;
        step.after.active = step.latter.active;
        return Go(std::move(present), step, step.before);
    }
    KSState Redo(KSState present) {
        KSStep& step = m_Steps[m_Size++];
        step.before = present;
        step.before.active = step.former.active;
        return Go(std::move(present), step, step.after);
    }
    size_t GetSize() const { return m_Size; }

    /// The window has so many steps now. They led from each of these states to the next one.
    void Follow(std::vector<KSState> states, size_t size) {
        m_Steps.resize(m_Size, {states[0], states[0]}); // nothing can be done again
        if (m_Setup !=
            states[0].active) { // the host has switched, which becomes a step when the next one begins
            states.insert(states.begin(), states[0]);
            states[0].active = m_Setup;
        }
        const size_t count = size - m_Size;
        for (size_t i = 1; i < states.size() && states.size() > count + 1;)
            IsSame(states[i], states[i - 1]) ? void(states.erase(states.begin() + ptrdiff_t(i))) : void(++i);
        // What others have done during a drag goes with it.
        while (states.size() > count + 1 && states.size() > 2) states.erase(states.end() - 2);
        Expect(states.size() == count + 1, "what was done is %zu steps of undo, not %zu", count,
               states.size() - 1);
        for (size_t i = 0; i < count; ++i) m_Steps.push_back({states[i], states[i + 1]});
        m_Size = size;
        m_Setup = states.back().active;
    }
    /// Steps of one kind become one.
    void Extend(const KSState& before, const KSState& after) {
        if (m_Size == 0) return;
        KSStep& step = m_Steps[m_Size - 1];
        ForEach(
            [](int, auto& former, auto& latter, auto& first, auto& from, auto& to) {
                if (from == to) return;
                if (former == latter) first = former = from;
                latter = to;
            },
            step.former, step.latter, step.before, before, after);
    }
    /// The window opens.
    void Begin(EPluginSetup setup) {
        m_Steps.clear();
        m_Size = 0;
        m_Setup = setup;
    }

private:
    struct KSStep {
        KSStep(const KSState& before, const KSState& after)
            : former(before), latter(after), before(before), after(after) {}
        KSState former, latter; ///< as it was done: what differs is what it has changed
        KSState before, after;  ///< where undo and redo lead
    };

    KSState Go(KSState present, const KSStep& step, const KSState& to) {
        const auto isPreset = [&](int setup) { // which comes and goes with its whole sound
            return setup >= 0 && step.former.loaded[size_t(setup)] != step.latter.loaded[size_t(setup)];
        };
        ForEach(
            [&](int setup, auto& value, auto& other, auto& from, auto& changed) {
                if (from != changed || isPreset(setup)) value = other;
            },
            present, to, step.former, step.latter);
        present.active = to.active; // where it was done
        m_Setup = present.active;
        return present;
    }

    /// Calls it with each thing that undo knows, of all the states. The setup is -1 for what both share.
    template <class Call, class... States> static void ForEach(Call call, States&... states) {
        call(-1, states.active...);
        call(-1, states.isSideChainOn...);
        for (const int setup : {0, 1}) {
            call(setup, states.loaded[size_t(setup)]...);
            call(setup, states.setups[size_t(setup)].name...);
            call(setup, states.setups[size_t(setup)].samples...);
            for (size_t id = 0; id < SoundPlugin::eNumParams; ++id)
                if (id != SoundPlugin::eView) // it says that undo leaves it alone
                    call(setup, states.setups[size_t(setup)].values[id]...);
        }
    }

    static bool IsSame(const KSState& a, const KSState& b) {
        bool isSame = true;
        ForEach([&](int, auto& x, auto& y) { isSame = isSame && x == y; }, a, b);
        return isSame;
    }

    std::vector<KSStep> m_Steps; ///< also those that can be done again
    size_t m_Size = 0;
    EPluginSetup m_Setup = eSetupA; ///< that of the latest step
};
