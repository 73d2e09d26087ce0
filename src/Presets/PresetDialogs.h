#pragma once

#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Algorithm/PublicAlg.h"
#include "Files/Path.h"

namespace platform {
struct window;
}

/// What the presets manager asks the user. For this room itself.
///
/// The thread's messages run meanwhile, and the host may end the plug-in. Then each answers eUserCanceled:
/// after that code nothing of the instance is touched.
namespace kvKelvoV13_1_0_186::Preset {

/// An instance, and the window that it has, before something that runs the thread's messages. One without a
/// window counts as there.
class KCWindowWatch {
public:
    explicit KCWindowWatch(const CPublicAlg& alg);
    bool IsGone() const;

private:
    const KCAlgorithmWatch m_Alg;
    platform::window* const m_Window;
};

/// A message with OK, or with OK and Cancel. -1: it can't be shown.
int AskUser(const CPublicAlg& alg, const char* title, const KCFixedString<2047>& message, bool withCancel);
/// Why a preset can't have the name that was chosen.
int TellOfMidiEnding(const CPublicAlg& alg);
/// For a preset, which can't have the ending of MIDI maps: says so, and asks again. Proposes the given name.
int AskForPresetName(const CPublicAlg& alg, KCFixedString<127>& name, bool isMidiMap = false);
/// Where to make a preset file.
int AskForNewFile(const CPublicAlg& alg, const KCFixedString<255>& proposedName, const FM::KCStPath& folder,
                  FM::KCStPath& chosen);

} // namespace kvKelvoV13_1_0_186::Preset
