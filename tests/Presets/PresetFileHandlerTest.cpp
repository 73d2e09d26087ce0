/*
 * Checks the slot list that holds presets in memory and its way to and from a file. Holding()
 * fills the first slots with one-letter presets and Slots() turns the list back into a string, so
 * each edit reads as one string before and another after.
 */
#include "Presets/PresetFileHandler.h"

#include "support/PresetCase.h"

namespace {

using namespace Preset;
using testing::ElementsAre;

class PresetFileHandler : public PresetCase {
protected:
    /// In the first slots.
    KCPresetFileHandler Holding(const char* names) const {
        KCPresetFileHandler handler(folder.Path("clipboard.yps"));
        for (size_t slot = 0; names[slot]; ++slot) handler.Insert(slot, *New(names[slot]));
        return handler;
    }
    CPresetInfo* New(char name) const {
        return new CPresetInfo(Record("other.xps", std::string(1, name).c_str(), "", {1, 0.5}));
    }
    /// A letter for each slot, "-" for a free one.
    static std::string Slots(const KCPresetFileHandler& handler) {
        std::string names;
        for (size_t slot = 0; slot < 6; ++slot) {
            KCFixedString<127> name;
            names += handler.GetPresetNameByIndex(slot, name) == 0 ? name.c_str() : "-";
        }
        // Cuts the free slots at the end. With no preset at all, npos + 1 is 0 and the result is
        // empty.
        return names.substr(0, names.find_last_not_of('-') + 1);
    }
};

TEST_F(PresetFileHandler, PresetsMakeRoom) {
    KCPresetFileHandler handler = Holding("ABC");
    handler.Insert(1, *New('X'));
    EXPECT_EQ(Slots(handler), "AXBC");
    handler = Holding("ABC");
    // Slot 7 is free and skipped; the copy of A pushes C on.
    handler.Duplicate({0, 7}, 2);
    EXPECT_EQ(Slots(handler), "ABAC");
    handler = Holding("ABC");
    // A is taken out before it goes in at 2, hence BCA.
    handler.Move({0}, 2);
    EXPECT_EQ(Slots(handler), "BCA");
    handler = Holding("ABC");
    // A slot named twice moves once.
    handler.Move({2, 2}, 0);
    EXPECT_EQ(Slots(handler), "CAB");
    handler = Holding("ABCDE");
    handler.Delete({2, 9});
    handler.Insert(1, *New('X')); // the gap takes the push
    EXPECT_EQ(Slots(handler), "AXBDE");
}

TEST_F(PresetFileHandler, GapsCloseInTheFile) {
    KCPresetFileHandler handler = Holding("ABC");
    handler.Delete(1);
    EXPECT_TRUE(handler.IsEmptyPreset(1));
    EXPECT_FALSE(handler.IsEmptyPreset(2));
    // One past the last preset: C is in slot 2.
    EXPECT_EQ(handler.GetIndexOfLastPreset(), 3u);
    handler.PresetRename(2, KCFixedString<15>("Z"));
    EXPECT_EQ(handler.WriteToDisk(alg), 0);

    KCPresetFileHandler read;
    FM::KCStPath path = folder.Path("clipboard.yps");
    EXPECT_EQ(read.ReadFromDisk(alg, path, "????", eParseList), 0);
    EXPECT_EQ(Slots(read), "AZ");
    EXPECT_TRUE(read.GetName() == "clipboard.yps");
    EXPECT_THAT(read.GetFirstPreset()->GetPresetDataVec()[0]->m_RealWorldValues, ElementsAre(1, 0.5));
    KCFixedString<15> name("old");
    // A failed lookup also clears the old text.
    EXPECT_EQ(read.GetPresetNameByIndex(KCPresetFileHandler::kNoSlot, name), eMemNullPointer);
    EXPECT_TRUE(name.empty());
}

TEST_F(PresetFileHandler, ReadingWritesNothing) {
    Write("A.xps", "<Title>Mine</Title><Preset Name='Other' GenericType='ZZZZ'/>");
    const std::string before = folder.Read("A.xps");
    KCPresetFileHandler handler;
    FM::KCStPath path = folder.Path("A.xps");
    EXPECT_EQ(handler.ReadFromDisk(alg, path, "????", eParseData), 0);
    EXPECT_EQ(Slots(handler), "Mine");
    EXPECT_EQ(folder.Read("A.xps"), before);
    path = folder.Path("none.xps");
    EXPECT_NE(handler.ReadFromDisk(alg, path, "????", eParseData), 0);
    // A failed read drops the presets read before, too.
    EXPECT_EQ(handler.Size(), 0u);
}

} // namespace
