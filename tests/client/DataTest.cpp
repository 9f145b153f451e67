/*
 * Tests the client's model of a mixer: how it takes in a tree, routes values to their keys, names
 * channels and routes, orders files and saves its state for the next start. Most tests build a
 * tree with makeTree, hand it to TestMixer::load, feed values through receive as a server would,
 * and then ask the mixer or the snapshots what they made of it. The order matters, because a value
 * finds its place only through the paths that load has set up. Where it counts what the client
 * sends, a ScriptedServer notes the requests. File tests fill lists from makeFiles and compare
 * them as plain strings through getPaths.
 */
#include "client/TestMixer.h"
#include "vocabulary/Vocabulary.h"

namespace
{
/** Three inputs, the third with a preamp; two aux buses; three outputs, of which two are monitors. */
juce::var makeStudio()
{
    // Many tests rely on this layout: inputs 0 and 1 are a stereo pair, input 2 is mono and the
    // only one with a preamp and an effect. A word without "=", such as Pan or HiZ, makes a
    // property that exists but has no value, which is enough to show that the mixer supports it.
    return makeTree ({ " root SoundCheck", "devices/0 device DeviceTypeID=Tarnwell",
                       "devices/0/inputs/0 input Stereo=true Pan", "devices/0/inputs/0/meters/0 meter",
                       "devices/0/inputs/0/sends/0 send", "devices/0/inputs/0/sends/0/meters/0 meter",
                       "devices/0/inputs/1 input", "devices/0/inputs/2 input",
                       "devices/0/inputs/2/preamps/0 preamp HiZ",
                       "devices/0/inputs/2/preamps/0/effects/0 effect EffectName=\"ZTK Vintage Tube\"",
                       "devices/0/auxs/0 aux", "devices/0/auxs/1 aux", "devices/0/auxs/1/sends/0 send",
                       "devices/0/outputs/0 output IOType=Line", "devices/0/outputs/1 output IOType=Monitor",
                       "devices/0/outputs/2 output IOType=Monitor", "plugins/0 plugin", "plugins/1 plugin" });
}

std::vector<std::string> getPaths (const MxClnt_FileList& list)
{
    // The strings are converted so that GoogleTest can compare whole lists and print them when
    // they differ.
    std::vector<juce::String> paths;
    list.getPaths (paths);
    std::vector<std::string> result;

    for (auto& path : paths)
        result.push_back (path.toStdString());

    return result;
}

// Keeps the order given, which matters to tests that expect folders in the order they first
// appear.
std::vector<MxClnt_File> makeFiles (std::initializer_list<const char*> paths)
{
    std::vector<MxClnt_File> files;

    for (auto* path : paths)
        files.emplace_back (path, false, false);

    return files;
}

using Strings = std::vector<std::string>;
} // namespace

TEST (Data, TheTreeTellsWhereEverythingIsAndWhatItCan)
{
    TestMixer app;
    const auto& paths = app.paths;
    // Before a tree has been loaded there is a fallback path, in the singular and with the channel
    // number as given. After the load the same call answers with the path from the tree, or with
    // an empty one if the channel doesn't exist.
    EXPECT_EQ ("/device/0/input/3/Mute/value", paths.GetInputPropertyValuePath (3, "Mute").toStdString());

    app.load (makeStudio());
    // The pairs show both results: input 99 isn't in the tree and input 2 has no effect of its
    // own, only its preamp has one, so both give an empty path. The last flag of GetEffectName
    // drops the "ZTK " in front.
    const std::pair<juce::String, const char*> expected[] = {
        { paths.GetInputPropertyValuePath (2, "Mute"), "/devices/0/inputs/2/Mute/value" },
        { paths.GetInputPropertyValuePath (99, "Mute"), "" },
        { paths.GetParameterPath (kAreaPreamp, 2, 0, 4),
          "/devices/0/inputs/2/preamps/0/effects/0/parameters/4/" },
        { paths.GetParameterPath (kAreaInput, 2, 0, 4), "" },
        { paths.GetSendPath (kAreaAux, 1, 0), "/devices/0/auxs/1/sends/0/" },
        { paths.GetSendMeterPath (0, 0, 0), "/devices/0/inputs/0/sends/0/meters/0/" },
        { paths.GetPreampPath (2), "/devices/0/inputs/2/preamps/0/" },
        { app.mixer.GetEffectName (kAreaPreamp, 2, 0, false), "ZTK Vintage Tube" },
        { app.mixer.GetEffectName (kAreaPreamp, 2, 0, true), "Vintage Tube" },
    };

    for (auto& [path, text] : expected)
        EXPECT_EQ (text, path.toStdString());

    EXPECT_EQ (1, app.mixer.monitorOutputChannel.Get()); // the first of them
    EXPECT_TRUE (app.mixer.IsMonitorOutputChannel (2));
    EXPECT_TRUE (app.mixer.SupportsHiZ (2));
    EXPECT_TRUE (app.mixer.GetHasSoundCheck());
    EXPECT_TRUE (app.mixer.HasRawInputMeters());
    // With -1 for channel and effect the question is whether the area has an effect anywhere. Only
    // the preamp of input 2 has one, so the input area answers false.
    EXPECT_TRUE (app.mixer.HasEffect (kAreaPreamp, -1, -1));
    EXPECT_FALSE (app.mixer.HasEffect (kAreaInput, -1, -1));
}

TEST (Data, EveryPathLandsUnderItsOwnKey)
{
    TestMixer app;
    app.load (makeStudio());

    // Three gains and a pad of the same input get different values, so that a path bound to the
    // wrong area shows up as the wrong number. The pad is sent to the preamp only and must not
    // appear under the input.
    app.receive ("/devices/0/inputs/2/GainTapered/value", 0.1);
    app.receive ("/devices/0/inputs/2/FaderLevelTapered/value", 0.2);
    app.receive ("/devices/0/inputs/2/preamps/0/GainTapered/value", 0.3);
    app.receive ("/devices/0/inputs/2/preamps/0/Pad/value", true);
    app.receive ("/devices/0/auxs/1/sends/0/Bypass/value", true);
    EXPECT_FLOAT_EQ (0.1f, app.mixer.GetGain (kAreaInputGain, 2));
    EXPECT_FLOAT_EQ (0.2f, app.mixer.GetGain (kAreaInput, 2));
    EXPECT_FLOAT_EQ (0.3f, app.mixer.GetPreampGain (2));
    EXPECT_TRUE (app.mixer.GetPad (kAreaPreamp, 2));
    EXPECT_FALSE (app.mixer.GetPad (kAreaInput, 2));
    EXPECT_TRUE (app.mixer.GetSendBypass (kAreaAux, 1, 0));
    // Here the area itself says which send is meant, so the send index 7, which doesn't exist, has
    // no influence: the bypass of send 0 on aux 1 is found.
    EXPECT_TRUE (app.mixer.GetSendBypass (GetAuxSendArea (0), 1, 7));

    // what is no value of the type, or of nobody, changes nothing
    app.receive ("/devices/0/inputs/2/FaderLevelTapered/value", makeStudio());
    // The tree has only device 0, so this path belongs to nothing and the fader stays at 0.2.
    app.receive ("/devices/7/inputs/2/FaderLevelTapered/value", 1);
    EXPECT_FLOAT_EQ (0.2f, app.mixer.GetGain (kAreaInput, 2));

    app.receive ("/devices/0/inputs/2/preamps/0/PreampInputKnobSteps/value", 0x2310);
    EXPECT_EQ (49, app.mixer.GetPreampKnobUISteps (2));
}

// A channel key names a unit and a channel within it, while the mixer counts channels across all
// units. The test takes keys from the second unit, then removes, replaces and moves units and
// checks which number each key leads to.
TEST (Data, AChannelIsFoundAgainWhenItsNumberHasChanged)
{
    // The smallest long long has only the top bit set. Combined with an ID by "|" it marks the
    // unit as away and leaves the rest of the ID readable.
    constexpr long long a = 0x00A1B2C3, b = 0x00A1B2C4, c = 0x00A1B2C5,
                        offline = std::numeric_limits<long long>::min();
    // The units differ in their outputs, one on the first and two on the second, so an offset
    // taken from the wrong area gives a wrong number.
    const auto makeUnits = [] (const char* first, const char* second)
    {
        return makeTree ({ " root", first, "devices/0/inputs/0 input", "devices/0/inputs/1 input",
                           "devices/0/auxs/0 aux", "devices/0/outputs/0 output", second,
                           "devices/1/inputs/0 input", "devices/1/inputs/1 input", "devices/1/auxs/0 aux",
                           "devices/1/outputs/0 output", "devices/1/outputs/1 output" });
    };
    TestMixer app;
    const auto load = [&] (int first, long long firstUnit, int second, long long secondUnit)
    {
        // Units known from an earlier load have to be forgotten first, or the check below, that no
        // key is valid before TakeUnits, wouldn't hold.
        app.mixer.ForgetUnits();
        // The temporary strings behind c_str() live until the end of this whole statement, and
        // makeTree has copied their text by then. Storing the pointers for later use would leave
        // them dangling.
        app.load (makeUnits (("devices/0 device ObjectID=" + std::to_string (first)).c_str(),
                             ("devices/1 device ObjectID=" + std::to_string (second)).c_str()));
        app.receive ("/devices/0/DeviceHwID/value", firstUnit);
        app.receive ("/devices/1/DeviceHwID/value", secondUnit);
        EXPECT_FALSE (app.mixer.GetChannelKey (kAreaInput, 0).IsValid()) << "whose it is will be known later";
        app.mixer.TakeUnits();
    };

    load (7, a, 8, b);
    // All three belong to the second unit: input 3 is its second input after the two of the first
    // unit, aux 1 its only aux, and output 2 its second output after the one of the first unit.
    const auto right = app.mixer.GetChannelKey (kAreaInput, 3), aux = app.mixer.GetChannelKey (kAreaAux, 1),
               output = app.mixer.GetChannelKey (kAreaOutput, 2);
    // A send area of the inputs leads to the same key as the input itself, so a channel is
    // recognised whichever of its areas is asked.
    EXPECT_EQ (right, app.mixer.GetChannelKey (GetInputSendArea (2), 3));
    EXPECT_FALSE (app.mixer.GetChannelKey (kAreaInput, 4).IsValid());
    EXPECT_EQ (3, app.mixer.FindChannel (right));
    // Without the first unit in front, the numbers drop by what it had: input 3 becomes 1, aux 1
    // becomes 0 and output 2 becomes 1.
    const auto expectMoved = [&] (const char* when)
    {
        EXPECT_EQ (1, app.mixer.FindChannel (right)) << when;
        EXPECT_EQ (0, app.mixer.FindChannel (aux)) << when;
        EXPECT_EQ (1, app.mixer.FindChannel (output)) << when;
    };

    const juce::var saved (new juce::DynamicObject());
    right.save (*saved.getDynamicObject());
    // The key goes through JSON text and back, as it would in a settings file, so the 64-bit ID
    // has to survive that as well. Something that isn't an object gives an invalid key.
    EXPECT_EQ (right, MxClnt_ChannelKey::load (juce::JSON::parse (juce::JSON::toString (saved))));
    EXPECT_FALSE (MxClnt_ChannelKey::load ("none").IsValid());

    app.mixer.ForgetUnits();
    app.load (makeTree ({ " root", "devices/0 device ObjectID=8", "devices/0/inputs/0 input",
                          "devices/0/inputs/1 input", "devices/0/auxs/0 aux", "devices/0/outputs/0 output",
                          "devices/0/outputs/1 output" }));
    app.receive ("/devices/0/DeviceHwID/value", b);
    app.mixer.TakeUnits();
    expectMoved ("the first unit's mixer was removed");

    // Only the hardware ID changes here, while the device keeps ObjectID 8. Keys made for unit b
    // must still lead to the same channels.
    app.receive ("/devices/0/DeviceHwID/value", c);
    app.mixer.TakeUnits();
    expectMoved ("another unit has come in its place");

    // Unit b returns as the second device with another ObjectID and the away bit set. Its key has
    // to match without that bit, and input 3 is back at 2 + 1.
    load (7, a, 9, b | offline);
    EXPECT_EQ (3, app.mixer.FindChannel (right)) << "it has another mixer, and is away";
    // The unit has inputs 0 and 1, so index 2 is refused instead of running on into whatever
    // follows. The largest int checks that the range is tested before an offset is added, as 2
    // plus that number would overflow.
    EXPECT_EQ (-1, app.mixer.FindChannel ({ b, kAreaInput, 2 }));
    EXPECT_EQ (-1, app.mixer.FindChannel ({ b, kAreaInput, std::numeric_limits<int>::max() }));
    EXPECT_EQ (-1, app.mixer.FindChannel ({ c, kAreaInput, 1 })) << "its mixer is gone";
}

/** A row of MxClnt_Values.inc alone is no value yet: somebody has to keep the copy and bind it to its property. */
TEST (Data, EveryValueIsBoundToAProperty)
{
    // All property names in one string, each with a space in front, so that it can be appended to
    // any line for makeTree. Every object then offers every property, and whatever the mixer can
    // bind gets bound.
    juce::String everything;
    for (const auto& property : g_PropertyDescriptions)
        everything << " " << property.pathName;
    const auto with = [&] (const char* object) { return (object + everything).toStdString(); };

    TestMixer app;
    // Stereo and IOType stand before the appended names on purpose: makeTree leaves a value alone
    // when the same name comes again without one.
    app.load (makeTree (
        { with (" root").c_str(), with ("devices/0 device").c_str(),
          with ("devices/0/inputs/0 input Pan Stereo=true").c_str(),
          with ("devices/0/inputs/0/effects/0 effect").c_str(),
          with ("devices/0/inputs/0/sends/0 send").c_str(), "devices/0/inputs/0/meters/0 meter",
          with ("devices/0/inputs/1 input").c_str(), with ("devices/0/inputs/2 input").c_str(),
          with ("devices/0/inputs/2/preamps/0 preamp").c_str(), with ("devices/0/auxs/0 aux").c_str(),
          with ("devices/0/outputs/0 output IOType=Monitor").c_str(),
          with ("devices/0/outputs/1 output IOType=Line").c_str(), "plugins/0 plugin" }));
    // One value can be bound under many paths, so its ID is collected in a set and counts as 0 or
    // 1.
    std::set<int> bound;
    for (const auto& [path, value] : app.mixer.getValueList().getPaths())
        bound.insert (value->getID());

    // The console works these out, or binds them once it knows what there is.
    const std::set<std::string> others{
        "ServerConnection",    "HasMonitorSection",   "MonitorOutputChannel",
        "HasTalkback",         "TalkbackChannel",     "HiddenChannelsInSession",
        "ChannelShown",        "InputConfiguration",  "SupportsPan",
        "SupportsFlexRouting", "SupportsMixInSource", "FlexRoutesAvailable",
        "RouteName",           "RouteNameIndirectly", "RouteType",
        "RouteHwID",           "RouteIndex",          "RouteActive",
        "DeviceRouteName",     "DeviceRouteType",     "DeviceRouteIndex",
        "DeviceRouteActive",   "PlugInCategories",    "PlugInTandor",
        "PlugInRemoteGUI",     "PlugInPresets"
    };
// Both counts are 0 or 1, so EXPECT_NE demands exactly one of them: a value is either bound by the
// tree or listed in others. A new row that is neither fails, and so does an entry in others that
// the tree binds after all. The included file expands this macro once for each row.
#define MX_VALUE(id, name, callback, keys, selector, undo)                                                   \
    EXPECT_NE (bound.count (id), others.count (#name))                                                       \
        << #name " has no line in MxClnt_DataPaths, or no copy";
#include "client/MxClnt_Values.inc"
#undef MX_VALUE
}

TEST (Data, ChannelsHaveNames)
{
    TestMixer app;
    app.load (makeStudio());
    auto& mixer = app.mixer;
    EXPECT_EQ ("1-2", mixer.GetChannelName (kAreaInput, 0).toStdString());
    EXPECT_EQ ("3", mixer.GetChannelName (kAreaPreamp, 2).toStdString());
    EXPECT_TRUE (mixer.IsRightChannel (kAreaInput, 1));

    // a pair has a name of its own; what feeds a bus doesn't change where the bus keeps its name
    for (const auto area : { kAreaInput, GetInputSendArea (0), kAreaAux })
    {
        mixer.SetChannelName (area, 0, "Name " + juce::String (area), false);
        EXPECT_EQ ("Name " + std::to_string (area), mixer.GetChannelName (area, 0).toStdString());
    }

    // Names were set for channel 0 only, yet channel 2 answers too: in a send area the name
    // belongs to the bus, not to the channel that feeds it.
    EXPECT_EQ ("Name 5", mixer.GetChannelName (GetInputSendArea (0), 2).toStdString());
    // Once the pair is split, its name no longer applies and the input falls back to its number,
    // "1" instead of "1-2".
    mixer.SetStereo (kAreaInput, 0, false, false);
    EXPECT_EQ ("1", mixer.GetChannelName (kAreaInput, 0).toStdString());
}

// A clip light that nobody can see any more must not keep the button for clearing clips enabled.
// Both ways of losing a meter are tried: a pair becoming mono loses its right meter, and a mono
// channel disappears as the right half of a new pair.
TEST (Data, AClipOfAHalfThatIsNoMoreGoesOut)
{
    TestMixer app;
    app.load (makeTree ({ "devices/0 device", "devices/0/inputs/0 input Stereo=true",
                          "devices/0/inputs/0/meters/0 meter", "devices/0/inputs/0/meters/1 meter",
                          "devices/0/inputs/1 input", "devices/0/inputs/1/meters/0 meter" }));
    app.receive ("/devices/0/inputs/0/meters/1/MeterClip/value", true);
    EXPECT_TRUE (app.mixer.EnableClearClips());
    app.receive ("/devices/0/inputs/0/Stereo/value", false);
    EXPECT_FALSE (app.mixer.EnableClearClips());

    // Input 1 is a channel of its own now. Making input 0 stereo again turns it into the right
    // half, and its clip goes with it.
    app.receive ("/devices/0/inputs/1/meters/0/MeterClip/value", true);
    EXPECT_TRUE (app.mixer.EnableClearClips());
    app.receive ("/devices/0/inputs/0/Stereo/value", true);
    EXPECT_FALSE (app.mixer.EnableClearClips());
}

TEST (Data, SoundChecksAreBits)
{
    TestMixer app;
    app.mixer.SetSoundCheck (63, true);
    // Channel 63 is the top bit of the 64-bit mask, which read as a signed number is the smallest
    // long long.
    EXPECT_EQ (std::numeric_limits<long long>::min(), app.mixer.soundCheck.Get());
    // There is no bit for channel 64, so the call must do nothing. If the shift wrapped round to
    // bit 0, the mask would be 1 at the end and not 0.
    app.mixer.SetSoundCheck (64, true);
    app.mixer.SetSoundCheck (63, false);
    EXPECT_EQ (0, app.mixer.soundCheck.Get());
    EXPECT_FALSE (app.mixer.GetSoundCheck (64));
}

TEST (Data, APlugInThatHasGoneLosesNoFolderOfItsSuccessor)
{
    ScriptedServer server;
    TestMixer app;
    app.connectTo (server.getBoundPort());
    app.load (makeStudio());
    app.receive ("/plugins/0/Name/value", "Tube");
    app.receive ("/plugins/1/Name/value", "Plate");
    // Loading the tree again drops the old plug-in names. Then "Plate" arrives at index 0, where
    // "Tube" was, so a request for "Tube" that went by the old index would hit a folder of
    // "Plate".
    app.load (makeStudio());
    app.receive ("/plugins/0/Name/value", "Plate");

    app.mixer.DeletePresetFolder ("Tube", "Mine");
    app.mixer.DeletePresetFolder ("", "Mine");
    // A marker: it is sent after the two deletions, so once the server has heard it, a deletion
    // sent before would have been noted too. Without it the count of 0 could merely mean that
    // nothing had arrived yet.
    app.client.getValue ("/end");
    ASSERT_TRUE (server.hears ("get /end"));
    EXPECT_EQ (0, server.count ("post /DeleteFolder"));

    app.mixer.DeletePresetFolder ("Plate", "Mine");
    EXPECT_TRUE (server.hears ("post /DeleteFolder"));
}

TEST (Data, APlugInOfAnotherProcessIsNeverLookedUp)
{
    ScriptedServer server;
    TestMixer app;
    app.load (makeStudio());
    // The number stands for an address that means nothing in this process. It is kept as a plain
    // value, but GetEffectInstance must not turn it into a pointer.
    app.receive ("/devices/0/inputs/2/preamps/0/effects/0/EffectInstance/value", 1234567);
    EXPECT_EQ (nullptr, app.mixer.GetEffectInstance (kAreaPreamp, 2, 0));
    EXPECT_EQ (1234567, app.mixer.effectInstance.Get ({ { kAreaPreamp, 2 }, 0 }));
}

TEST (Data, AlternateMonitorsAreSwitchedInPairs)
{
    TestMixer app;
    const juce::var tree =
        makeTree ({ "devices/0 device", "devices/0/outputs/0 output AltMonTrim",
                    "devices/0/outputs/1 output AltMonTrim", "devices/0/outputs/2 output AltMonTrim",
                    "devices/0/outputs/3 output AltMonTrim", "devices/0/outputs/4 output AltMonTrim",
                    "devices/0/outputs/5 output AltMonTrim", "devices/0/outputs/6 output AltMonTrim",
                    "devices/0/outputs/7 output AltMonTrim" });
    app.load (tree);
    EXPECT_EQ (4, app.mixer.GetNumAltMons());
    // Going up to 4 first gives the call with 1 something to switch off again.
    app.mixer.SetNumAltMons (4);
    app.mixer.SetNumAltMons (1);
    // IsAltEnabled counts pairs and GetAltMonEnabled counts outputs: with one alternate on, pair 0
    // covers outputs 0 and 1. Eight outputs make pairs 0 to 3, so pair 4 is out of range and
    // answers false.
    EXPECT_TRUE (app.mixer.IsAltEnabled (0));
    EXPECT_TRUE (app.mixer.GetAltMonEnabled (1));
    EXPECT_FALSE (app.mixer.IsAltEnabled (1));
    EXPECT_FALSE (app.mixer.IsAltEnabled (4));
}

TEST (Data, RoutesOfOneNameAreNumbered)
{
    TestMixer app;
    app.load (makeStudio());
    app.paths.ParseRoutes (kAreaOutput, makeTree ({ "0 outputroute", "1 outputroute", "2 outputroute" }));
    app.receive ("/TotalDriverOutputRoutes/value", 2000000000); // more than there are
    app.mixer.AddIORoutePaths (kAreaOutput);
    app.receive ("/outputroutes/0/Name/value", "Main");
    app.receive ("/outputroutes/1/Name/value", "Main");

    // Names are compared without regard to case, and the route named last keeps its plain name.
    // The others that share it are numbered from 2 in their order, so routes 0 and 1 become "Main
    // (2)" and "Main (3)".
    app.mixer.SetRouteName (kAreaOutput, 2, "main");
    EXPECT_EQ ("Main (2)", app.mixer.GetRouteName (kAreaOutput, 0).toStdString());
    EXPECT_EQ ("Main (3)", app.mixer.GetRouteName (kAreaOutput, 1).toStdString());
    EXPECT_FALSE (app.mixer.ioMapUsingDefault.Get());

    // Clearing works like naming a route "None": route 1 is cleared first, and has to give up the
    // plain name when route 0 is cleared after it.
    app.mixer.ClearRoute (kAreaOutput, 1);
    app.mixer.ClearRoute (kAreaOutput, 0);
    EXPECT_EQ ("None (2)", app.mixer.GetRouteName (kAreaOutput, 1).toStdString());
}

TEST (Data, NamesOfEffectsFitTheirPlace)
{
    TestMixer app;
    app.load (makeStudio());
    app.mixer.SetShortPlugInNames ("ZTK Vintage Tube", { "V Tube", "VT" });
    const juce::Font font (14.0f);
    // The width of the given text serves as the space there is, so the expectations don't depend
    // on the font's measurements. "V Tubes" leaves too little room for "Vintage Tube" but enough
    // for "V Tube".
    const auto fit = [&] (const char* text)
    {
        return app.mixer.GetEffectNameForFont (kAreaPreamp, 2, 0, &font, font.getStringWidth (text))
            .toStdString();
    };
    EXPECT_EQ ("Vintage Tube", fit ("Vintage Tube"));
    EXPECT_EQ ("V Tube", fit ("V Tubes"));
    EXPECT_EQ ("VT", fit ("VT"));
}

//======================================================================================================================

TEST (Files, OfAFolderStandTogether)
{
    MxClnt_FileList list;
    list.setFiles (makeFiles ({ "C/1", "C/2", "D" }));
    EXPECT_EQ (1, list.getNumFolders());
    // Top entries are folders and files without a folder, here C and D.
    EXPECT_EQ (2u, list.getTopEntries().size());

    // Folders stand in the order of their first file, and "Take/c" moves up to "Take/a". "Take 2"
    // must not be taken for a part of "Take", "E/" is an empty folder, and a path with two slashes
    // counts as a single entry at the top.
    list.setFiles (makeFiles ({ "Take/a", "Take 2/b", "Take/c", "E/", "A/B/C" }));
    EXPECT_EQ ((Strings{ "Take/", "Take/a", "Take/c", "Take 2/", "Take 2/b", "E/", "A/B/C" }),
               getPaths (list));
    EXPECT_EQ ("A/B/C", list.getName (3).toStdString());

    list.setFiles (makeFiles ({ "003 - A/x", "010 - B/x" }));
    // The highest folder number is 10, so the next is 11. The file "x" has no number, which gives
    // 0.
    EXPECT_EQ (11, list.getNextFolderIndex());
    EXPECT_EQ (0, list.getNextFileIndex (0));
    // The new folder is sorted in by its number, between 003 and 010. Adding it a second time
    // changes nothing, so there are three folders and not four.
    list.newFolder ("005 - Mix");
    list.newFolder ("005 - Mix");
    EXPECT_EQ ("005 - Mix", list.getName (1).toStdString());
    EXPECT_EQ (3, list.getNumFolders());
}

TEST (Files, SnapshotsMakeRoomForOneAnother)
{
    // In the first case 003 is taken, and the free number 001 below lets c and b move down by one;
    // folder G disappears with its last file. In the second nothing is free below, so a and b move
    // up by one. In the third shuffle is false, and the snapshot that held the number is replaced.
    const struct
    {
        std::initializer_list<const char*> before;
        const char *from, *to;
        bool shuffle;
        Strings after;
    } cases[] = {
        { { "F/002 - b", "F/003 - c", "G/007 - g" },
          "G/007 - g",
          "F/003 - g",
          true,
          { "F/", "F/001 - b", "F/002 - c", "F/003 - g" } },
        { { "F/001 - a", "F/002 - b", "F/009 - z" },
          "F/009 - z",
          "F/001 - z",
          true,
          { "F/", "F/001 - z", "F/002 - a", "F/003 - b" } },
        { { "F/001 - a", "F/009 - z" }, "F/009 - z", "F/001 - z", false, { "F/", "F/001 - z" } },
    };

    for (auto& each : cases)
    {
        TestMixer app;
        app.snapshots.setSnapshots (makeFiles (each.before));
        app.snapshots.renameSnapshot (each.from, each.to, each.shuffle);
        MxClnt_FileList list;
        app.snapshots.getSnapshots (list);
        EXPECT_EQ (each.after, getPaths (list));
    }

    TestMixer app;
    app.snapshots.setSnapshots (makeFiles ({ "001 - A/001 - x", "002 - B/001 - y" }));
    // Folders make room in the same way: A gives up 001 and takes 002. The files inside keep their
    // own numbers.
    app.snapshots.renameFolder ("002 - B", "001 - B", true);
    MxClnt_FileList list;
    app.snapshots.getSnapshots (list);
    EXPECT_EQ ((Strings{ "001 - B/", "001 - B/001 - y", "002 - A/", "002 - A/001 - x" }), getPaths (list));
}

TEST (Files, SnapshotsAnswerProgramChanges)
{
    TestMixer app;
    app.snapshots.setSnapshots (makeFiles ({ "388 - A/005 - x", "B/005 - y" }));
    // The two bank numbers form one folder number: 3 * 128 + 4 = 388.
    app.snapshots.setMSBBank (3);
    app.snapshots.setLSBBank (4);
    // The folder has no snapshot 006, so nothing is recalled. Program 5 then finds 005 in folder
    // 388, and not the one in "B", which has no number.
    app.snapshots.setProgramChange (6);
    EXPECT_EQ ("", app.mixer.snapshot.Get().toStdString());
    app.snapshots.setProgramChange (5);
    EXPECT_EQ ("388 - A/005 - x", app.mixer.snapshot.Get().toStdString());
}

TEST (Files, SessionsMayDifferInTheirCaseOnly)
{
    TestMixer app;
    app.snapshots.SetSessions (makeFiles ({ "mix", "Mix", "Alone" }));
    MxClnt_FileList list;
    app.snapshots.GetSessions (list);
    // Both spellings are kept and have a fixed order. A comparison that ignored case altogether
    // would merge them or leave their order to chance.
    EXPECT_EQ ((Strings{ "Alone", "Mix", "mix" }), getPaths (list));
}

//======================================================================================================================

TEST (Digest, TheNextStartKnowsWhatTheLastOneKnew)
{
    juce::PropertySet properties;
    {
        TestMixer app;
        app.load (makeStudio());
        app.mixer.SetChannelName (kAreaInput, 2, "Voice", false);
        app.mixer.SetChannelName (GetInputSendArea (0), 0, "Reverb", false);
        app.mixer.SetVisiblePlugIn ("Tube", false);
        app.mixer.SetCueBusCount (2);
        app.snapshots.setSnapshots (makeFiles ({ "001 - A/001 - x" }));
        app.mixer.SaveProperties (properties);
    }

    // The second run reads what the first one saved, not what the model with the tree saved.
    // Anything that is dropped when saving without a tree therefore fails only in the second run.
    for (int run = 0; run < 2; ++run)
    {
        TestMixer app;
        app.mixer.LoadProperties (properties);
        EXPECT_EQ (3, app.mixer.GetNumInputs());
        EXPECT_EQ ("Voice", app.mixer.GetChannelName (kAreaInput, 2).toStdString());
        EXPECT_EQ ("Reverb", app.mixer.GetChannelName (GetInputSendArea (0), 0).toStdString());
        EXPECT_TRUE (app.mixer.IsStereo (kAreaInput, 0));
        EXPECT_FALSE (app.mixer.IsVisiblePlugIn ("Tube"));
        EXPECT_EQ (2, app.mixer.GetCueBusCount());
        EXPECT_EQ (1, app.mixer.monitorOutputChannel.Get());
        EXPECT_TRUE (app.snapshots.snapshotExists ("001 - a/001 - X"));

        // this run never reads the tree, and must not forget what the last one saved
        app.mixer.SaveProperties (properties);
    }
}

TEST (Digest, DamagedAndOldFilesAreTaken)
{
    // Text that isn't a number counts as 0, and both give 16. A number within the limits is taken
    // as it is, while one that is negative or far too large gives 8.
    const std::pair<const char*, int> counts[] = {
        { "0", 16 }, { "26", 26 }, { "2600000", 8 }, { "-4", 8 }, { "x", 16 }
    };

    for (auto& [text, expected] : counts)
    {
        juce::PropertySet properties;
        properties.setValue ("CachedNumInputs", text);
        TestMixer app;
        app.mixer.LoadProperties (properties);
        EXPECT_EQ (expected, app.mixer.GetNumInputs()) << text;
    }

    juce::PropertySet properties;
    properties.setValue (
        "Cached Session Data",
        "<CachedMixer><ChannelInfo channel=\"1\" name=\"Old\" stereo=\"0\" active=\"1\"/></CachedMixer>");
    // This XML breaks off in the middle. Loading must pass over it and still take what the entries
    // around it hold.
    properties.setValue ("MixerData", "<Mixer");
    properties.setValue ("Session Data", "<Session><HiddenPlugIn plugin=\"Tube\"/></Session>");
    // The 4 is no object and is skipped, while the entry before it is kept although no such unit
    // is present. It is read with the older key "channel" and saved with "channelIndex".
    properties.setValue ("HiddenChannels", "[{\"hwId\": 5, \"channelArea\": 1, \"channel\": 3}, 4]");
    TestMixer app;
    app.mixer.LoadProperties (properties);
    EXPECT_EQ ("Old", app.mixer.GetChannelName (kAreaInput, 1).toStdString());
    EXPECT_FALSE (app.mixer.IsVisiblePlugIn ("Tube"));
    EXPECT_EQ (3, static_cast<int> (app.mixer.SaveHiddenChannels()[0]["channelIndex"]));
}

/** What we hear of another console's step may be over already. */
TEST (Data, AnUndoStepIsNotKeptOpenForAnotherConsole)
{
    TestMixer app;
    app.load (makeStudio());
    app.receive ("/UndoRecording/value", true);
    {
        // The braces matter: the step ends when this object is destroyed. Recording was only
        // reported by the server, so the end of the step switches it off, whereas below it was
        // begun here and has to stay on until the gesture ends.
        const MxClnt_StRecordUndo oneStep (app.mixer);
    }
    EXPECT_FALSE (app.mixer.GetUndoRecording());

    app.mixer.SetUndoRecording (true); // a gesture of our own
    {
        const MxClnt_StRecordUndo partOfIt (app.mixer);
    }
    EXPECT_TRUE (app.mixer.GetUndoRecording());
}
