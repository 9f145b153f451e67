#include "commands/CommandsTest.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/settings/GlobalSettings.h"
#include "server/mixer/CMxNtwk_Server.h"

namespace
{
class IOMapPresetTest : public CommandsTest
{
protected:
    IOMapPresetTest()
    {
        settings.Init();
        setRoute ("Stage");
    }

    void setRoute (const juce::String& name)
    {
        for (const int direction : { 0, 1 })
            settings.SetIOMapEntry (0, direction, { "4660", "Corvane", name, "Line", 1 });
    }

    juce::String route() { return settings.GetIOMapEntry (0, 1)->name; }
    DMixer::Status recall (const juce::String& name) { return Root().SetString (kPropIOMapPreset, name); }
    juce::String current() { return Root().GetString (kPropIOMapPreset); }

    GlobalSettings& settings = *DMixer::GetGlobalSettings();
};

TEST_F (IOMapPresetTest, AMapIsSavedAndRecalled)
{
    EXPECT_EQ (post ("SaveIOMapPreset", { { "ioPresetName", "" } }), -15);
    EXPECT_EQ (error, "The name of the preset to save was empty.");
    EXPECT_EQ (post ("SaveIOMapPreset", { { "ioPresetName", "Stage" } }), 0);
    EXPECT_EQ (current(), "Stage");
    EXPECT_EQ (settings.GetIOMapPresetFile(), "Stage");

    setRoute ("Studio");
    EXPECT_NE (recall ("Missing"), 0);
    EXPECT_EQ (route(), "Studio");
    EXPECT_EQ (recall ("Stage"), 0);
    EXPECT_EQ (route(), "Stage");
}

TEST_F (IOMapPresetTest, ANumberOfRoutesThatSomebodyChoseIsNotReplacedAtTheNextStart)
{
    post ("SaveIOMapPreset", { { "ioPresetName", "Stage" } });
    CMxNtwk_Server server;
    const auto client = std::make_unique<Ntwk_Socket> (server, nullptr);
    const ZTSrv_Server::StInSet inSet (client.get(), nullptr);

    EXPECT_EQ (Root().SetInt (kPropDriverRouteTotInputRoutes, 64), 0);
    EXPECT_EQ (settings.GetIOMapPresetFile(), "");
    EXPECT_TRUE (Root().GetBool (kPropIOMapPresetDirty));

    EXPECT_EQ (recall ("Stage"), 0);
    EXPECT_EQ (settings.GetIOMapPresetFile(), "Stage");
    EXPECT_FALSE (Root().GetBool (kPropIOMapPresetDirty));
}

TEST_F (IOMapPresetTest, UndoBringsBackRoutesThatAreInNoPreset)
{
    const auto step = [] (int by) { Root().SetInt (kPropUndoRedo, Root().GetInt (kPropUndoRedo) + by); };
    post ("SaveIOMapPreset", { { "ioPresetName", "Stage" } });
    setRoute ("By hand");
    undo.Clear();

    const auto replaceMap = std::map<const char*, std::function<void()>>{
        { "recall", [this] { recall ("Stage"); } },
        { "import", [] { CMxSaveIOMapPreset::Import (CMxSaveIOMapPreset::getPresetFile ("Stage")); } }
    };
    for (const auto& [how, replace] : replaceMap)
    {
        replace();
        EXPECT_EQ (route(), "Stage") << how;
        step (-1);
        EXPECT_EQ (route(), "By hand") << how;
        step (1);
        EXPECT_EQ (route(), "Stage") << how;
        step (-1);
    }
}

TEST_F (IOMapPresetTest, TheNextStartLooksForThePresetUnderItsNewName)
{
    const auto rename = [this] (const char* from, const char* to) {
        return post ("RenameIOMapPreset", { { "origPreset", from }, { "newPreset", to } });
    };

    post ("SaveIOMapPreset", { { "ioPresetName", "Other" } });
    post ("SaveIOMapPreset", { { "ioPresetName", "Stage" } });
    EXPECT_EQ (rename ("Stage", "Other"), -15);
    EXPECT_EQ (error, "The renamed preset file already exists.");
    EXPECT_EQ (rename ("Stage", "Tour"), 0);
    EXPECT_EQ (current(), "Tour");
    EXPECT_EQ (settings.GetIOMapPresetFile(), "Tour");

    EXPECT_EQ (post ("DeleteIOMapPreset", { { "ioPresetName", "Tour" } }), 0);
    EXPECT_EQ (current(), "");
    EXPECT_EQ (settings.GetIOMapPresetFile(), "");
    EXPECT_EQ (post ("DeleteIOMapPreset", { { "ioPresetName", "Tour" } }), -15);
}

TEST_F (IOMapPresetTest, AnImportedMapIsKeptByTheSettingsAndNotByItsName)
{
    const auto file = documents ("From a friend.ztkio");
    const auto rest = CMxSaveIOMapPreset::Export (file);
    rest.write();
    ASSERT_EQ (rest.finish (result), 0);
    setRoute ("Studio");
    EXPECT_TRUE (CMxSaveIOMapPreset::Import (file));
    EXPECT_EQ (route(), "Stage");
    EXPECT_EQ (current(), "From a friend");
    EXPECT_EQ (settings.GetIOMapPresetFile(), "");

    file.replaceWithText (file.loadFileAsString().replace ("version=\"1\"", "version=\"2\""));
    EXPECT_FALSE (CMxSaveIOMapPreset::Import (file));
}

//======================================================================================================================
class UnitSettingsTest : public CommandsTest
{
protected:
    GlobalSettings& settings = *DMixer::GetGlobalSettings();
    static constexpr std::uint64_t unit = 0x123456789au;
};

TEST_F (UnitSettingsTest, TheConsolesHiddenChannelsReachEachUnitOnce)
{
    mixer->SetInt64 (kPropDeviceHwID, unit | HardwareIds::offlineBit);
    const auto isHidden = [this] (unsigned input)
    { return Input (*mixer, input).GetBool (kPropChannelHidden); };

    settings.ClearHiddenChannelsHaveBeenSet (0);
    settings.SetClientHiddenChannelCache ("[{\"hwId\":" + juce::String (unit)
                                          + ",\"channelIndex\":2},{\"hwId\":" + juce::String (unit)
                                          + ",\"channel\":3},{\"hwId\":1,\"channelIndex\":4}]");
    settings.SetSessionHasHiddenChannelData (true);
    settings.UpdateMixerTreeFromClientHiddenChannelCache();
    EXPECT_FALSE (isHidden (2)) << "the session's own choice stands";

    settings.SetSessionHasHiddenChannelData (false);
    settings.UpdateMixerTreeFromClientHiddenChannelCache();
    for (unsigned i = 0; i < 6; ++i)
        EXPECT_EQ (isHidden (i), i == 2 || i == 3) << i;
}

TEST_F (UnitSettingsTest, UnitsThatAreOnlyOfflineKeepTheirSettings)
{
    mixer->SetInt64 (kPropDeviceHwID, unit | HardwareIds::offlineBit);
    settings.SetPad (unit, true, 0, true);
    for (std::uint64_t other = 1; other <= 12; ++other)
        settings.SetPad (other, true, 0, true);

    settings.LastSessionLoaded();
    EXPECT_TRUE (settings.GetPad (unit, true, 0, false));
    EXPECT_FALSE (settings.GetPad (3, true, 0, false));
}
} // namespace
