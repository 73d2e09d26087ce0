/*
 * Records a snapshot, turns the gain, records another and undoes the change, with the gains
 * printed before and after. The undo manager lives only within this function.
 */
#include "Shows.h"

#include <Algorithm/PublicAlg.h>
#include <Presets/UndoCommands.h>

/// Each step is a snapshot of the state after a change.
void ShowUndo(cALGORITHM& plugin) {
    Undo::KTUndoManagerType* undo = nullptr;
    Undo::API::CreateDefaultUndoManager(undo);
    const auto record = [&](const char* change) {
        Undo::API::AddUndoEvent(undo, change);
        Undo::API::InsertCommand(undo,
                                 new Undo::KCUndoCommandPreset(CPublicAlg(&plugin), Undo::eUndoEdit, nullptr),
                                 Undo::eSkipIfEqual);
    };
    // Undoing needs an earlier state to return to, so this one comes before the first change.
    record(Undo::InitialSettingsEvent);
    TurnGain(plugin, -12);
    record("Gain");
    ShowGains(plugin, "turned");
    Undo::API::ExecuteUndo(undo);
    ShowGains(plugin, "undone");
    Undo::API::DisposeUndoManager(undo);
}
