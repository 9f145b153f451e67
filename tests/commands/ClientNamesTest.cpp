#include "commands/CommandsTest.h"
#include "engine/plugins/CMxPlugIn.h"
#include "platform/ZTVolumes.h"

namespace
{
/** Whatever a client sends as a name, nothing outside the folder that the name belongs to may change. */
class ClientNamesTest : public CommandsTest
{
protected:
    ClientNamesTest()
    {
        for (const auto* file :
             { "Sessions/Show.ztkmix", "Snapshots/001 - Live/001 - A.ztkmix", "IOPresets/Stage.ztkio",
               "victim.ztkmix", "victim.ztkio", "victim.fxp", "victim" })
            create (documents (file));
        create (channelPresets().getChildFile ("Vocals.ztkchannel"));
        create (channelPresets().getSiblingFile ("Comp/Soft.fxp"));
        before = listing();
    }

    static juce::File channelPresets() { return { CMxPlugIn::GetPresetFolderBasePath ("Channel Strip") }; }

    static void create (const juce::File& file)
    {
        file.create();
        file.replaceWithText ("victim");
    }

    static juce::String listing()
    {
        juce::StringArray files;
        const juce::File home (ZTFolders::home());
        for (const auto& file : home.findChildFiles (juce::File::findFilesAndDirectories, true))
            if (! file.getFileName().contains ("Plugins.cache")) // written when all plug-ins are known
                files.add (file.getRelativePathFrom (home) + " " + juce::String (file.getSize()));
        files.sort (false);
        return files.joinIntoString ("\n");
    }

    juce::String before;
};

TEST_F (ClientNamesTest, NoNameLeadsOutOfItsFolder)
{
    const juce::String strip = "Channel Strip";
    const juce::String channel = pathOf (Input (*mixer, 0));
    const juce::String presetProperty = channel + "/Preset";
    const juce::String volume = ZTVolumes::list().front().name;

    for (const juce::String bad : { "..", ".", "~", "../victim", "x/../../victim", "/etc/victim", "../..",
                                    "~/victim", "a//b", "a\nb", "" })
    {
        EXPECT_NE (post ("DeleteSnapshot", { { "snapshotName", bad } }), 0) << bad;
        EXPECT_NE (post ("MoveSnapshot", { { "origName", bad }, { "newName", "002 - X" } }), 0) << bad;
        EXPECT_NE (post ("MoveSnapshot", { { "origName", "001 - Live" }, { "newName", bad } }), 0) << bad;
        EXPECT_NE (post ("SaveAsSnapshot", { { "snapshotName", bad } }), 0) << bad;
        EXPECT_NE (post ("ExportSnapshots", { { "volume", volume }, { "folder", bad } }), 0) << bad;
        EXPECT_NE (post ("ExportSnapshots", { { "volume", bad }, { "folder", "x" } }), 0) << bad;
        EXPECT_NE (post ("ImportSnapshots", { { "volume", volume }, { "folder", bad } }), 0) << bad;
        EXPECT_NE (post ("SaveIOMapPreset", { { "ioPresetName", bad } }), 0) << bad;
        EXPECT_NE (post ("DeleteIOMapPreset", { { "ioPresetName", bad } }), 0) << bad;
        EXPECT_NE (post ("RenameIOMapPreset", { { "origPreset", bad }, { "newPreset", "x" } }), 0) << bad;
        EXPECT_NE (post ("RenameIOMapPreset", { { "origPreset", "Stage" }, { "newPreset", bad } }), 0) << bad;
        EXPECT_NE (post ("DeletePreset", { { "pluginName", strip }, { "presetName", bad } }), 0) << bad;
        EXPECT_NE (post ("DeletePreset", { { "pluginName", bad }, { "presetName", "victim" } }), 0) << bad;
        EXPECT_NE (
            post ("SaveAsPreset", { { "pluginName", strip }, { "path", channel }, { "presetName", bad } }), 0)
            << bad;
        EXPECT_NE (
            post ("MovePreset",
                  { { "pluginName", strip }, { "origPresetName", "Vocals" }, { "newPresetName", bad } }),
            0)
            << bad;
        EXPECT_NE (post ("MovePreset",
                         { { "pluginName", bad }, { "origPresetName", "victim" }, { "newPresetName", "x" } }),
                   0)
            << bad;
        EXPECT_NE (post ("NewFolder", { { "path", presetProperty }, { "folder", bad } }), 0) << bad;
        EXPECT_NE (post ("DeleteFolder", { { "path", presetProperty }, { "folder", bad } }), 0) << bad;
        EXPECT_NE (post ("SaveSessionAs", { { "name", bad } }), 0) << bad;
        EXPECT_NE (sessions.LoadModifiedSession (bad), 0) << bad;
    }
    EXPECT_EQ (listing(), before);
}

TEST_F (ClientNamesTest, PresetsAreSavedMovedAndDeleted)
{
    const juce::String strip = "Channel Strip";
    const auto preset = [] (const juce::String& name)
    { return channelPresets().getChildFile (name + ".ztkchannel"); };
    const auto move = [&] (const juce::String& from, const juce::String& to)
    {
        return post ("MovePreset",
                     { { "pluginName", strip }, { "origPresetName", from }, { "newPresetName", to } });
    };

    const auto channel = pathOf (Input (*mixer, 0));
    EXPECT_EQ (post ("SaveAsPreset",
                     { { "pluginName", strip }, { "path", channel }, { "presetName", "Drums/Kick" } }),
               0);
    const auto document = juce::parseXML (preset ("Drums/Kick"));
    ASSERT_NE (document, nullptr);
    EXPECT_TRUE (document->hasTagName ("channel_strip"));
    EXPECT_NE (document->getChildByName ("mixer_object"), nullptr);
    EXPECT_EQ (post ("SaveAsPreset",
                     { { "pluginName", strip }, { "path", pathOf (*mixer) }, { "presetName", "No" } }),
               -4);

    EXPECT_EQ (move ("Vocals", "Drums/Kick"), 0);
    EXPECT_EQ (preset ("Drums/Kick").loadFileAsString(), "victim") << "replaces the preset of that name";
    EXPECT_EQ (move ("Vocals", "Other"), -15);
    EXPECT_EQ (error, "Original Preset file doesn't exist: " + preset ("Vocals").getFullPathName());
    EXPECT_EQ (move ("Drums", "Percussion"), 0);

    EXPECT_EQ (post ("NewFolder", { { "path", channel + "/Preset" }, { "folder", "Percussion" } }), -15);
    EXPECT_EQ (error, "Folder Exists");
    EXPECT_EQ (post ("NewFolder", { { "path", channel + "/Mute" }, { "folder", "New" } }), -4);
    EXPECT_EQ (post ("DeletePreset", { { "pluginName", strip }, { "presetName", "Percussion/Kick" } }), 0);
    EXPECT_EQ (post ("DeletePreset", { { "pluginName", strip }, { "presetName", "Percussion/Kick" } }), -4);
    EXPECT_EQ (post ("DeleteFolder", { { "path", channel + "/Preset" }, { "folder", "Percussion" } }), 0);
    EXPECT_EQ (channelPresets().getNumberOfChildFiles (juce::File::findFilesAndDirectories), 0);
}
} // namespace
