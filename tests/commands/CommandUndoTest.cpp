#include "commands/CommandsTest.h"
#include "engine/commands/CMxPostCommand.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/services/MixerPluginManager.h"
#include "support/InstalledPlugIns.h"

namespace
{
/** They change no mix, end the history, or are for the test bench. */
const auto othersThanEditing = juce::StringArray::fromTokens (
    "AddDevice ClearClips CloseModalDialog CloseWindow CopyChannel CopyInsert DeleteFolder DeleteIOMapPreset "
    "DeletePreset DeleteSnapshot DumpChains Export ExportSnapshots GetMidiBuffers Identify Import "
    "ImportSnapshots "
    "MovePreset MoveSnapshot NewFolder NewSession OpenSession OpenWindow PluginBarCopySettings RemoveDevice "
    "RenameIOMapPreset SaveAsPreset SaveAsSnapshot SaveIOMapPreset SaveLastUsedSession SaveSession "
    "SaveSessionAs "
    "ToXML "
    "Connectfromaestest Connectfromandtospdiftest Connectfromspdiftest Connecttospdiftest Ledtest "
    "Sethizimpedancetest Sethizonofftest Sethpleveltest Setmadiconvertertest Setparamtest",
    false);

/** Two channels with different mixes and plug-ins, the second one linked with its neighbour. */
class CommandUndoTest : public CommandsTest
{
protected:
    CommandUndoTest()
    {
        InstalledPlugIns::folder().createDirectory();
        for (const auto* name : { "ZTK A", "ZTK B" })
            InstalledPlugIns::install (name);
        MixerPluginManager::getInstance().ScanPlugins();

        insert (first, 0).SetString (kPropEffectName, "A");
        insert (first, 1).SetString (kPropEffectName, "B");
        insert (second, 0).SetString (kPropEffectName, "B");
        turnKnob (first, 0, 0.25f);
        turnKnob (second, 0, 0.75f);
        first.SetFloat (kPropFaderLevel, -7);
        first.SetFloat (kPropHP1SendLevel, -9);
        first.SetBool (kPropSolo, true);
        Input (*mixer, 4).SetBool (kPropSolo, true); // one alone is a single step anyway
        Input (*mixer, 3).SetFloat (kPropHP1SendLevel, -12);
        second.SetBool (kPropStereo, true);
    }

    static CMxBase& insert (CMxBase& channel, unsigned index) { return *channel.FindChild (kEffect, index); }
    static void turnKnob (CMxBase& channel, unsigned index, float position)
    {
        insert (channel, index).FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, position);
    }

    juce::StringArray wholeMix()
    {
        const StPellaneXMLMode emptyInsertsToo;
        return juce::StringArray::fromLines (mixer->ToXml()->toString());
    }

    /** The first line that is another one, as both have it. */
    static juce::String difference (const juce::StringArray& a, const juce::StringArray& b)
    {
        for (int i = 0, end = juce::jmax (a.size(), b.size()); i < end; ++i)
            if (a[i] != b[i])
                return a[i].trim() + " / " + b[i].trim();
        return {};
    }

    int place() { return Root().GetInt (kPropUndoRedo); }
    void step (int by) { ASSERT_EQ (Root().SetInt (kPropUndoRedo, place() + by), DMixer::kStatusOk); }

    CMxInput& first = Input (*mixer, 0);
    CMxInput& second = Input (*mixer, 2);
};

TEST_F (CommandUndoTest, EachCommandThatEditsIsOneStep)
{
    const auto in = [] (CMxBase& channel, unsigned index) { return pathOf (insert (channel, index)); };
    const std::map<juce::String, Arguments> editing{
        { "ClearSolos", {} },
        { "CopyToSends", { { "send", 0 } } },
        { "FromXML", { { "path", pathOf (second) }, { "xml", first.ToXml()->toString() } } },
        { "MoveChannel", { { "srcPath", pathOf (first) }, { "dstPath", pathOf (second) } } },
        { "MoveInsert", { { "srcPath", in (first, 1) }, { "dstPath", in (first, 0) }, { "copy", false } } },
        { "PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (second) } } } },
        { "PasteInsert", { { "effectPaths", juce::Array<juce::var>{ in (second, 1) } } } },
        { "PluginBarPasteSettings", { { "effectPath", in (first, 0) } } },
        { "ShuffleInserts", { { "channelPath", pathOf (first) }, { "srcIndex", 1 }, { "dstIndex", 0 } } },
    };
    ASSERT_EQ (post ("CopyChannel", { { "channelPath", pathOf (first) } }), 0);
    ASSERT_EQ (post ("CopyInsert", { { "effectPath", in (first, 0) } }), 0);
    ASSERT_EQ (post ("PluginBarCopySettings", { { "effectPath", in (first, 0) } }), 0);
    turnKnob (first, 0, 0.5f);

    for (const auto& command : CreatePostCommands())
    {
        const auto& name = command->getName();
        if (othersThanEditing.contains (name))
            continue;
        const auto row = editing.find (name);
        ASSERT_NE (row, editing.end()) << name << " is in neither list: does undo take it back?";

        const auto before = wholeMix();
        const int start = place();
        ASSERT_EQ (post (name, row->second), 0) << name;
        const auto after = wholeMix();
        ASSERT_NE (difference (before, after), "")
            << name << " has changed nothing: it wants other arguments";
        ASSERT_EQ (place(), start + 1) << name;
        step (-1);
        EXPECT_EQ (difference (before, wholeMix()), "") << name << " undone";
        step (1);
        EXPECT_EQ (difference (after, wholeMix()), "") << name << " redone";
        step (-1);
    }
}

TEST_F (CommandUndoTest, NothingMovesOntoAnIsolatedChannel)
{
    second.SetBool (kPropIsolate, true);
    const auto before = wholeMix();
    EXPECT_NE (post ("MoveChannel", { { "srcPath", pathOf (first) }, { "dstPath", pathOf (second) } }), 0);
    EXPECT_EQ (difference (before, wholeMix()), "") << "plug-ins that arrive nowhere would be lost";
}

TEST_F (CommandUndoTest, AStateForAWholeUnitEndsTheHistory)
{
    ASSERT_TRUE (undo.canUndo());
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (*mixer) }, { "xml", mixer->ToXml()->toString() } }), 0);
    EXPECT_FALSE (undo.canUndo()) << "it would take back what is no longer there";
}
} // namespace
