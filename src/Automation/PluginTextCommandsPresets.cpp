/*
 * Loads, saves and steps through presets, switches and copies setups, and records undo steps for
 * text commands. Presets go through the instance's presets manager, and a command that needs it
 * fails when there is none. Loading can make the host end the plug-in, so the loading commands set
 * up a watch first and touch the instance afterwards only if it is still there. The undo commands
 * need the primary window, as they reach the undo data through it, and run there by way of
 * DoInGUI.
 */
#include "Automation/PluginTextCommands.h"

#include "Algorithm/Algorithm.h"
#include "Algorithm/PluginBrowsersRegisterManager.h"
#include "Automation/PluginRedisReporter.h"
#include "GUI/Frame/StandardGUI.h"
#include "Presets/PresetsManager.h"
#include "Presets/UndoAPI.h"

#include <yaml-cpp/yaml.h>

namespace kvKelvoV13_1_0_186::TextCommands {

// A `path` takes precedence over `type` and `name`, and is opened before the lock is taken. The
// other two must come together, and a type other than the two known ones is kNotDone.
static int LoadFrom(cALGORITHM& alg, Preset::CPresetsManager& manager, const YAML::Node& input) {
    const CPublicAlg publicAlg(&alg);
    if (Has(input, "path")) // a folder takes time
        return manager.UserExternalPresetFile_Open(publicAlg, FM::KCStPath(Text(input, "path").c_str()));
    const KCAlgorithmLocker lock(alg);
    if (!Has(input, "type") || !Has(input, "name")) return kNotDone;
    const KCFixedString<63> type(Text(input, "type").c_str());
    const std::string name = Text(input, "name");
    if (type == "FactoryPreset")
        return manager.LoadFactoryPresetToPluginByName(publicAlg, name.c_str(), false);
    if (type != "LoadedPreset") return kNotDone;
    // The list is emptied and read again before the search by name, so the name is looked up among
    // freshly loaded presets.
    manager.ClearUserExternalPresets();
    manager.UserExternalPresetFile_LoadPresets(publicAlg);
    return manager.LoadUserExternalPresetToPluginByName(publicAlg, name.c_str());
}

int LoadPreset(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    Preset::CPresetsManager* manager = alg.GetPresetsManager();
    if (!HasMap(message, "input") || !GetValidReporter(alg) || !manager) return kNotDone;
    const KCAlgorithmWatch watch(alg); // the host hears of the preset, and may end the plug-in
    const int result = LoadFrom(alg, *manager, message["input"]);
    // The watch is asked before the instance is used again. After a failed load the coefficients
    // are left alone.
    if (result == eNoErr && !watch.IsGone()) alg.UpdateDSPCoefs(true);
    return result;
}

int GetCurrentPreset(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj* output) {
    const KCAlgorithmLocker lock(alg);
    const Preset::CPresetsManager* manager = alg.GetPresetsManager();
    // Copied while the lock is held. Without a manager the answer is an empty name, and still
    // eNoErr.
    const KCFixedString<127> name(manager ? manager->GetCurrentPreset().GetPresetName().c_str() : "");
    Answer(output, name.view());
    return eNoErr;
}

int SavePreset(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    if (!HasMap(message, "output")) return kNotDone;
    Utils::KCStMemObj chunk;
    constexpr uint32_t kPresetChunk = 0x58507374; // "XPst"
    // On an error neither the reporter nor the output receives anything.
    if (const int error = alg.GetChunk(kPresetChunk, chunk, true)) return error;
    int result = eNoErr;
    // The chunk is binary, so the string is built from pointer and size; a zero byte doesn't end
    // it. Without a connected reporter the result stays eNoErr and the chunk goes to the output
    // alone.
    if (KCPluginRedisReporter* reporter = GetValidReporter(alg))
        result = reporter->write_data(
            std::string(static_cast<const char*>(chunk.GetPtr()), chunk.GetPtrSize()), message["output"]);
    // This must come after the write, which still reads from the chunk. The output gets the chunk
    // even when the write failed; only the result tells of that.
    if (output) output->TakeOver(chunk);
    return result;
}

int SavePresetByName(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj* output) {
    int result = kNotDone;
    Preset::CPresetsManager* manager = alg.GetPresetsManager();
    if (HasMap(message, "input") && Has(message["input"], "presetPath") && GetValidReporter(alg) && manager) {
        const KCAlgorithmLocker lock(alg);
        const FM::KCStPath path(Text(message["input"], "presetPath").c_str());
        if (path.IsValid()) result = manager->SavePresetFromRedis(CPublicAlg(&alg), path);
    }
    // The result is also written as text, including kNotDone when the message was incomplete or
    // the path invalid.
    Answer(output, std::to_string(result));
    return result;
}

// Without a `direction` the next preset is loaded; a word other than `next` or `prev` is an error.
int LoadNextOrPreviousPreset(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    const KCFixedString<15> direction(Has(message, "direction") ? Text(message, "direction").c_str()
                                                                : "next");
    Preset::CPresetsManager* manager = alg.GetPresetsManager();
    if ((direction != "next" && direction != "prev") || !manager) return eGenericErr;
    const KCAlgorithmWatch watch(alg);
    const int result = manager->LoadPresetFromCurrentPresetSection(CPublicAlg(&alg), direction == "next");
    // Unlike LoadPreset, this updates whatever the result was, as long as the instance still
    // exists.
    if (!watch.IsGone()) alg.UpdateDSPCoefs(true);
    return result;
}

int ChangeActiveSetup(cALGORITHM& alg, const YAML::Node& message, Utils::KCStMemObj*) {
    if (!Has(message, "setup")) return kNotDone;
    KCFixedString<15> setup(Text(message, "setup").c_str());
    // Makes the comparison ignore case: "B" becomes "b" and selects eSetupB. `toggle` is passed on
    // as eSetupActive.
    setup.to_lower();
    if (setup != "a" && setup != "b" && setup != "toggle") return eGenericErr;
    alg.ToggleActiveSetup(setup == "a" ? eSetupA : setup == "b" ? eSetupB : eSetupActive);
    alg.UpdateDSPCoefs(true);
    return eNoErr;
}

int CopySetup(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj*) {
    alg.CopySetup();
    return eNoErr;
}

// Adding the event and recording it are one piece of work, so both happen in the same turn on the
// window's thread, in this order.
int RecordUndo(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj* output) {
    return DoInGUI(alg, "Primary", output, kNoPrimaryGUI, [](CStandardGUI_X& gui, Utils::KCStMemObj&) {
        Undo::API::AddUndoEvent(gui.GetUndoManagerRef(), Undo::TextCommandEvent);
        gui.RecordUndo(Undo::eSkipIfEqual, Undo::eUndoTextCommand);
        return int(eNoErr);
    });
}

// The count is read on the window's thread and answered as decimal text.
int GetNumberOfEvents(cALGORITHM& alg, const YAML::Node&, Utils::KCStMemObj* output) {
    return DoInGUI(alg, "Primary", output, kNoPrimaryGUI, [](CStandardGUI_X& gui, Utils::KCStMemObj& answer) {
        Answer(&answer, std::to_string(gui.GetUndoStackSize()));
        return int(eNoErr);
    });
}

} // namespace kvKelvoV13_1_0_186::TextCommands
