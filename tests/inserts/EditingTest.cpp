/*
 * Moves, reorders, copies and pastes inserts through the console's editor, without a window, and
 * compares the slots afterwards. Each test fills the slots of a mixer from the fixture, calls the
 * editor, and reads a channel back as one line of text in which a dash is an empty slot.
 */
#include "plugins/Rack_EditorPlugIns.h"
#include "support/ConsoleFixture.h"

namespace
{
class EditingTest : public ConsoleFixture
{
protected:
    Rack_EditorPlugIns& editor = *console.GetEditor();
};

TEST_F (EditingTest, AMovedPlugInPushesItsNeighboursAsTheEngineWill)
{
    // In the first case A leaves slot 0, B and C step back by one, and A lands in slot 2. In the
    // last one the target lies in the other bank: A takes the place of F in slot 5, and slot 0
    // stays empty.
    const struct
    {
        int numSlots;
        juce::StringArray before;
        int from, to;
        const char* after;
    } cases[] = {
        { 4, { "A", "B", "C", "D" }, 0, 2, "B C A D" },
        { 4, { "A", "B", "C", "D" }, 3, 1, "A D B C" },
        { 4, { "A", "B", "", "D" }, 0, 1, "B A - D" },
        { 4, { "A", "", "", "" }, 0, 3, "- - - A" },
        // A bank of four keeps to itself: nothing beyond it makes room.
        { 8, { "A", "B", "", "D", "E", "F", "G", "H" }, 0, 5, "- B - D E A G H" },
    };

    for (const auto& test : cases)
    {
        makeMixer (2, test.numSlots);
        mixer.overridingApp.Set ("Deck", false); // all slots count
        insert (kAreaInput, 0, test.before);
        editor.MoveInsert (kAreaInput, 0, test.from, kAreaInput, 0, test.to, false);
        EXPECT_EQ (plugInsOf (kAreaInput, 0), test.after) << test.before.joinIntoString (" ");
    }
}

TEST_F (EditingTest, APlugInFromAnotherChannelReplacesOneWhereAllSlotsAreTaken)
{
    makeMixer (2);
    insert (kAreaInput, 0, { "A", "B", "C", "D" });
    insert (kAreaInput, 1, { "X" });

    // The last argument makes it a copy, so X also stays where it was. B gives way because no slot
    // of the four is free.
    editor.MoveInsert (kAreaInput, 1, 0, kAreaInput, 0, 1, true);
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "A X C D");
    EXPECT_EQ (plugInsOf (kAreaInput, 1), "X - - -");
}

TEST_F (EditingTest, ReorderedPlugInsTakeTheirPowerWithThem)
{
    makeMixer (1);
    insert (kAreaInput, 0, { "A", "B", "C", "D" });
    // D is switched off in slot 3. After the move to slot 1 the switch must be off there, and on
    // in slot 3, where C is now.
    mixer.SetEffectPower (kAreaInput, 0, 3, false, false);

    editor.ShuffleInserts (kAreaInput, 0, 3, 1);
    EXPECT_EQ (plugInsOf (kAreaInput, 0), "A D B C");
    EXPECT_FALSE (mixer.GetEffectPower (kAreaInput, 0, 1));
    EXPECT_TRUE (mixer.GetEffectPower (kAreaInput, 0, 3));
}

TEST_F (EditingTest, APasteCoversAColumnOfSlotsOrOneRowOfChannels)
{
    makeMixer (6);
    insert (kAreaInput, 0, { "A" });
    editor.CopyPlugIn (kAreaInput, 0, 0);

    // The range may run backwards: from slot 3 to slot 1 of a single channel.
    editor.PastePlugIn (kAreaInput, 1, 3, 1, 1);
    EXPECT_EQ (plugInsOf (kAreaInput, 1), "- A A A");

    // Over several channels only the row of the first slot named counts, here slot 2, and the
    // slots down to 0 stay empty.
    editor.PastePlugIn (kAreaInput, 5, 2, 3, 0);
    for (int channel = 3; channel <= 5; ++channel)
        EXPECT_EQ (plugInsOf (kAreaInput, channel), "- - A -");
}

TEST_F (EditingTest, TheClipboardHoldsAPlugInOrAChannelOfOneKind)
{
    makeMixer (2);
    insert (kAreaInput, 0, { "ZTK A", "B" });
    editor.CopyPlugIn (kAreaInput, 0, 0);
    EXPECT_EQ (editor.GetCopiedPlugIn (true), "A");

    editor.CopyChannel (kAreaInput, 0);
    // Copying a channel displaces the single plug-in that was copied before.
    EXPECT_TRUE (editor.GetCopiedPlugIn (false).isEmpty());

    editor.PasteChannel (kAreaAux, 0, 0);
    EXPECT_EQ (plugInsOf (kAreaAux, 0), "- - - -") << "an input's channel has no place among the auxes";
    editor.PasteChannel (kAreaInput, 1, 1);
    EXPECT_EQ (plugInsOf (kAreaInput, 1), "ZTK A B - -");
}
} // namespace
