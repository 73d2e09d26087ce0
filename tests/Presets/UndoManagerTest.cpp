/*
 * Checks the undo manager through its API functions, with a plug-in that is nothing but a number.
 * Record changes the number, announces an event and inserts a snapshot of the new number. A step
 * thus holds the state after its change, and undoing it runs the snapshot below it. The first
 * snapshot is only the ground to return to. Snapshots count themselves in the plug-in, which lets
 * the fixture see at the end that the manager has deleted all it was given.
 */
#include "Presets/UndoManager.h"

#include "Core/Errors.h"
#include "Presets/UndoCommands.h"

#include <gmock/gmock.h>

#include <functional>

namespace {

using namespace Undo;
using testing::ElementsAre;

/// What a plug-in would be: one number, whose snapshots count themselves.
struct Plugin {
    int state = 0;
    int snapshots = 0;
    // Called at the end of a snapshot's Execute, so that a test can record something in the middle
    // of an undo.
    std::function<void()> onLoad;
};

class Snapshot : public Command {
public:
    // Takes the state as it is now, so the plug-in has to be changed before its snapshot is made.
    explicit Snapshot(Plugin& plugin) : Command("", 0), m_Plugin(plugin), m_State(plugin.state) {
        ++plugin.snapshots;
    }
    ~Snapshot() override { --m_Plugin.snapshots; }

    bool IsSameType(const Command* other) const override { return other && IsSameChange(*other); }
    bool operator==(const Command& other) const override {
        // The cast is unchecked. It holds because these tests give a manager nothing but
        // snapshots.
        return m_State == static_cast<const Snapshot&>(other).m_State;
    }
    void Execute() override {
        m_Plugin.state = m_State;
        if (m_Plugin.onLoad) m_Plugin.onLoad();
    }
    void SetEvents(const std::set<KCFixedString<63>>& events) override {
        // The base class goes first, so that the bare event is the name that remains. With several
        // events it is the first in the order of the set.
        Command::SetEvents(events);
        if (!events.empty()) m_Name = *events.begin();
    }

private:
    Plugin& m_Plugin;
    const int m_State;
};

class UndoManager : public testing::Test {
protected:
    ~UndoManager() override {
        // The snapshots still count down in the plug-in while they are deleted, so the manager has
        // to go before the plug-in does.
        API::DisposeUndoManager(manager);
        EXPECT_EQ(plugin.snapshots, 0);
    }
    KCUndoManager& Get() { return static_cast<KCUndoManager&>(*manager); }

    void Record(const char* event, int state, EInsertToStackType type = eSkipIfEqual) {
        plugin.state = state;
        // The event comes before the command, because the manager names the command after the
        // events that have gathered by then.
        API::AddUndoEvent(manager, event);
        EXPECT_EQ(API::InsertCommand(manager, new Snapshot(plugin), type), 0);
    }
    /// The steps for a menu, the farthest first.
    std::vector<std::string> Names(int (*name)(KTUndoManagerType*, size_t, KCFixedString<255>&)) {
        // The number of names so far is the next index to ask for. The first result other than 0
        // ends the list.
        std::vector<std::string> names;
        KCFixedString<255> text;
        while (name(manager, names.size(), text) == 0) names.emplace_back(text.c_str());
        return names;
    }

    Plugin plugin;
    KTUndoManagerType* manager = [] {
        KTUndoManagerType* made = nullptr;
        API::CreateDefaultUndoManager(made);
        return made;
    }();
};

TEST_F(UndoManager, GoesBackAndForth) {
    // Four states are recorded, but two steps are kept. The change from 0 to 1 falls off the end,
    // and 1 becomes the farthest state to return to.
    API::SetUndoLevel(manager, 2);
    Record(InitialSettingsEvent, 0);
    EXPECT_TRUE(API::IsPresetCommand(manager));
    EXPECT_FALSE(API::CanUndo(manager));
    Record("Gain", 1);
    Record("Freq", 2);
    Record("Gain", 3);
    EXPECT_THAT(Names(API::GetUndoCommandName), ElementsAre("Freq", "Gain"));
    EXPECT_FALSE(API::IsPresetCommand(manager));
    // Counts the three changes since the first snapshot, also the one that can no longer be
    // undone.
    EXPECT_EQ(Get().GetCleanCount(), 3u);

    // Undoing with nothing left is no error: it returns 0 and leaves the state at 1.
    for (const int state : {2, 1, 1}) { // the third time there is nothing left
        EXPECT_EQ(API::ExecuteUndo(manager), 0);
        EXPECT_EQ(plugin.state, state);
    }
    EXPECT_EQ(Get().GetCleanCount(), 1u);
    EXPECT_THAT(Names(API::GetRedoCommandName), ElementsAre("Gain", "Freq"));
    for (const int state : {2, 3, 3}) {
        EXPECT_EQ(API::ExecuteRedo(manager), 0);
        EXPECT_EQ(plugin.state, state);
    }
    EXPECT_THAT(Names(API::GetUndoCommandName), ElementsAre("Freq", "Gain"));

    API::ExecuteUndo(manager);
    API::ExecuteUndo(manager);
    // The new step replaces the two that could be redone. It counts as 4, not as 2, and so shares
    // no number with the steps 2 and 3 that are gone.
    Record("Q", 4);
    EXPECT_FALSE(API::CanRedo(manager));
    EXPECT_EQ(Get().GetCleanCount(), 4u);
    API::ExecuteUndo(manager);
    EXPECT_EQ(plugin.state, 1);
}

TEST_F(UndoManager, KnowsWhetherTheStateIsClean) {
    API::SetUndoLevel(manager, 9);
    for (const int state : {0, 1, 2}) Record("Gain", state);
    API::SetClean(manager);
    API::ExecuteUndo(manager);
    API::ExecuteUndo(manager);
    // The count is relative to the clean state and goes below zero before it, hence the signed
    // cast: two undos from clean make -2.
    EXPECT_EQ(int64_t(Get().GetCleanCount()), -2);
    API::ExecuteRedo(manager);
    API::ExecuteRedo(manager);
    EXPECT_FALSE(API::IsDirty(manager));
    API::ExecuteUndo(manager);
    Record("Gain", 5); // the clean state is lost
    // The clean state was 2, and recording 5 dropped it. What remains is 0, 1 and 5, so no undo
    // can arrive at a clean state.
    while (API::CanUndo(manager)) {
        API::ExecuteUndo(manager);
        EXPECT_TRUE(API::IsDirty(manager));
    }

    Get().Clear();
    EXPECT_TRUE(API::IsDirty(manager));
    API::SetClean(manager);
    // With a level of 0 the records below leave nothing to undo, and they don't make the state
    // dirty either.
    API::SetUndoLevel(manager, 0);
    for (const int state : {6, 7}) Record("Gain", state);
    EXPECT_FALSE(API::CanUndo(manager));
    EXPECT_FALSE(API::IsDirty(manager));
}

TEST_F(UndoManager, SkipsAndMergesSnapshots) {
    API::SetUndoLevel(manager, 9);
    for (const int state : {0, 1}) Record("Gain", state);
    API::ExecuteUndo(manager);
    // The undo has led back to 0, so this snapshot equals the current one and is skipped. Its
    // event is used up all the same, and the redo step survives.
    Record("Nothing", 0);
    EXPECT_EQ(API::GetNumEvents(manager), 0);
    EXPECT_EQ(API::GetRedoStackSize(manager), 1u);

    Record("Gain", 2, eMergeSameType); // over something that can be redone nothing is merged
    EXPECT_EQ(API::GetUndoStackSize(manager), 1u);
    // The same event as the step on top, so 3 takes the place of 2. "Freq" is of another type and
    // gets a step of its own, which is why one undo leads to 3.
    Record("Gain", 3, eMergeSameType);
    Record("Freq", 4, eMergeSameType);
    EXPECT_THAT(Names(API::GetUndoCommandName), ElementsAre("Gain", "Freq"));
    API::ExecuteUndo(manager);
    EXPECT_EQ(plugin.state, 3);
}

TEST_F(UndoManager, APluginMayRecordWhileAStepIsUndone) {
    API::SetUndoLevel(manager, 9);
    for (const int state : {0, 1, 2}) Record("Gain", state);
    plugin.onLoad = [this] {
        plugin.onLoad = {};
        Record("Follows", 7);
    };
    // The undo runs the snapshot of 1, and 7 is recorded before that has returned. What can be
    // redone is then "Follows" with 7, no longer "Gain" with 2.
    API::ExecuteUndo(manager);
    EXPECT_THAT(Names(API::GetRedoCommandName), ElementsAre("Follows"));
    API::ExecuteRedo(manager);
    EXPECT_EQ(plugin.state, 7);
}

TEST(UndoAPI, WithoutAManager) {
    KTUndoManagerType* manager = nullptr;
    EXPECT_EQ(API::CreateDefaultUndoManager(manager), 0);
    KCFixedString<255> name("as it was");
    // A new manager has no step 0, which is another error than having no manager. Neither touches
    // the name.
    EXPECT_EQ(API::GetUndoCommandName(manager, 0, name), eMemAddressSpaceError);
    EXPECT_EQ(API::DisposeUndoManager(manager), 0);
    EXPECT_EQ(manager, nullptr);
    // Disposing sets the pointer to null, so a second call reports an error and deletes nothing
    // twice.
    EXPECT_EQ(API::DisposeUndoManager(manager), eMemNullPointer);
    EXPECT_EQ(API::GetUndoCommandName(manager, 0, name), eMemNullPointer);
    EXPECT_TRUE(name == "as it was");
    unsigned short level = 7;
    EXPECT_EQ(API::GetUndoLevel(manager, level), eMemNullPointer);
    // The level is written even though the call fails: 7 becomes 1.
    EXPECT_EQ(level, 1);
    EXPECT_FALSE(API::CanUndo(manager) || API::CanRedo(manager) || API::IsDirty(manager) ||
                 API::IsPresetCommand(manager));
    EXPECT_EQ(API::GetUndoStackSize(manager) + API::GetRedoStackSize(manager), 0u);

    Plugin plugin;
    Snapshot snapshot(plugin); // stays ours
    // A failed insert may not take over the command. This one lives on the stack, and deleting it
    // would be fatal.
    EXPECT_EQ(API::InsertCommand(manager, &snapshot, eSkipIfEqual), eMemNullPointer);
}

} // namespace
