#include "commands/CommandsTest.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/services/MixerPluginManager.h"
#include "support/InstalledPlugIns.h"

namespace
{
/** Inserts are moved with plug-ins called A to H. */
class InsertsTest : public CommandsTest
{
protected:
    InsertsTest()
    {
        InstalledPlugIns::folder().createDirectory();
        for (const auto* name : { "A", "B", "C", "D", "E", "F", "G", "H" })
            InstalledPlugIns::install ("ZTK " + juce::String (name));
        MixerPluginManager::getInstance().ScanPlugins();
    }

    /** One letter for each slot, "-" for an empty one. */
    void fill (const juce::String& plugIns)
    {
        for (int i = 0; i < plugIns.length(); ++i)
        {
            const auto name = plugIns.substring (i, i + 1);
            slot (i)->SetString (kPropEffectName, name == "-" ? juce::String() : name);
        }
        undo.Clear();
        ASSERT_EQ (plugIns, listing().substring (0, plugIns.length()));
    }

    juce::String listing()
    {
        juce::String plugIns;
        for (int i = 0; i < channel.NumChildrenOfType (kEffect); ++i)
        {
            const auto name = slot (i)->GetString (kPropEffectName);
            plugIns << (name.isEmpty() ? "-" : name.getLastCharacters (1));
        }
        return plugIns;
    }

    CMxBase* slot (int index) { return channel.FindChild (kEffect, (unsigned) index); }
    void stepBack() { Root().SetInt (kPropUndoRedo, Root().GetInt (kPropUndoRedo) - 1); }
    void stepForward() { Root().SetInt (kPropUndoRedo, Root().GetInt (kPropUndoRedo) + 1); }

    CMxInput& channel = Input (*mixer, 0);
};

TEST_F (InsertsTest, AMovedInsertPushesItsNeighboursTowardsTheNearestFreeSlot)
{
    struct Case
    {
        const char* before;
        int from, to;
        bool copy;
        const char* after;
    };
    const Case cases[] = { { "ABCD----", 1, 3, false, "ACDB----" }, { "ABCD----", 3, 0, false, "DABC----" },
                           { "AB-D----", 0, 1, true, "AABD----" },  { "ABCD----", 0, 5, true, "ABCD-A--" },
                           { "A---EFGH", 0, 5, true, "A---EAGH" },  { "AB------", 0, 2, true, "ABA-----" } };
    for (const auto& test : cases)
    {
        fill (test.before);
        EXPECT_EQ (post ("MoveInsert", { { "srcPath", pathOf (*slot (test.from)) },
                                         { "dstPath", pathOf (*slot (test.to)) },
                                         { "copy", test.copy } }),
                   0);
        EXPECT_EQ (listing(), test.after) << test.before << " " << test.from << " to " << test.to;
        stepBack();
        EXPECT_EQ (listing(), test.before) << test.after << " undone";
        stepForward();
        EXPECT_EQ (listing(), test.after) << test.before << " redone";
    }
}

TEST_F (InsertsTest, NamingThePlugInThatIsThereKeepsItsSettings)
{
    fill ("A");
    const int start = Root().GetInt (kPropUndoRedo);
    slot (0)->FindChild (kParameter, 0)->SetFloat (kPropNormalizedValue, 0.25f);
    slot (0)->SetString (kPropEffectName, "ZTK A");
    EXPECT_EQ (Root().GetInt (kPropUndoRedo), start);
    slot (0)->SetBool (kPropPower, false);
    slot (0)->SetString (kPropEffectName, "A");
    EXPECT_TRUE (slot (0)->GetBool (kPropPower));
    EXPECT_EQ (slot (0)->FindChild (kParameter, 0)->GetFloat (kPropNormalizedValue), 0.25f);
}

TEST_F (InsertsTest, ShufflingLosesNoInsert)
{
    struct Case
    {
        const char* before;
        int from, to;
        const char* after;
    };
    const Case cases[] = { { "ABCD----", 3, 0, "DABC----" },
                           { "ABCD----", 0, 3, "BCDA----" },
                           { "AB-D----", 3, 0, "DAB-----" } };
    for (const auto& test : cases)
    {
        fill (test.before);
        const auto shuffle = [&] (int from, int to)
        {
            return post ("ShuffleInserts",
                         { { "channelPath", pathOf (channel) }, { "srcIndex", from }, { "dstIndex", to } });
        };

        EXPECT_EQ (shuffle (test.from, 9), -4);
        EXPECT_EQ (shuffle (-1, test.to), -4);
        EXPECT_EQ (listing(), test.before);
        EXPECT_EQ (shuffle (test.from, test.to), 0);
        EXPECT_EQ (listing(), test.after) << test.before;
        stepBack();
        EXPECT_EQ (listing(), test.before) << test.after << " undone";
    }
}

TEST_F (InsertsTest, AnEmptySlotIsEmptyAgainAfterUndo)
{
    fill ("A-------");
    EXPECT_EQ (post ("CopyInsert", { { "effectPath", pathOf (*slot (1)) } }), -4);
    EXPECT_EQ (post ("CopyInsert", { { "effectPath", pathOf (*slot (0)) } }), 0);
    EXPECT_EQ (post ("PasteInsert",
                     { { "effectPaths", juce::Array<juce::var>{ pathOf (*slot (1)), pathOf (*slot (5)) } } }),
               0);
    EXPECT_EQ (listing(), "AA---A--");
    stepBack();
    stepBack();
    EXPECT_EQ (listing(), "A-------");

    slot (2)->SetString (kPropEffectName, "B");
    EXPECT_EQ (listing(), "A-B-----");
    stepBack();
    EXPECT_EQ (listing(), "A-------");
    stepForward();
    EXPECT_EQ (listing(), "A-B-----");
}

TEST_F (InsertsTest, OnlyInsertsCanBeMoved)
{
    fill ("AB------");
    for (const auto& source : { pathOf (channel), juce::String ("/devices/9/inputs/0/effects/0") })
        EXPECT_EQ (post ("MoveInsert", { { "srcPath", source }, { "dstPath", pathOf (*slot (1)) } }), -4)
            << source;
    EXPECT_EQ (listing(), "AB------");
}

TEST_F (InsertsTest, APresetIsTakenOverOnlyAfterItWasSaved)
{
    fill ("A-------");
    const auto name = static_cast<CMxEffect*> (slot (0))->getAudioPluginInstance()->getName();
    const auto save = [&] (const juce::String& plugIn, const juce::String& preset)
    {
        return post ("SaveAsPreset",
                     { { "pluginName", plugIn }, { "path", pathOf (*slot (0)) }, { "presetName", preset } });
    };

    EXPECT_EQ (save ("Other", "Soft"), -4);
    EXPECT_EQ (save (name, "Warm/Soft"), 0);
    EXPECT_EQ (slot (0)->GetString (kPropPreset), "Warm/Soft");
    EXPECT_EQ (save (name, "Warm"), 0) << "a folder and a preset can have one name";
    EXPECT_EQ (save (name, "Warm/Soft/Deep"), 0);
}
} // namespace
