/*
 * Checks the properties of the root as clients see them: which values are accepted, what is
 * stored, what menus offer and when callbacks are told. Most tests start an engine without a unit,
 * set properties and read them back. Later tests follow the session file through the time in which
 * another application owns the mixer. The user's session is put aside in the caches folder
 * meanwhile and is brought back by EndOverridingApp.
 */
#include "RunningEngine.h"

#include "engine/root/MixerServerUpdateTimer.h"
#include "engine/root/MixerSet.h"
#include "interface/ZTK2Models.h"
#include "server/pipe/PipeSession.h"
#include "vocabulary/HardwareIds.h"

#include <gtest/gtest.h>

namespace
{
// The cell refers to the local record, so the answer of GetInfo ends up there. A status other than
// 0 fails the test.
juce::var GetInfo (CMxRoot& root, DMixer::Property property)
{
    juce::var record;
    DMixer::PropValue cell (record);
    EXPECT_EQ (root.GetInfo (property, cell), 0);
    return record;
}

// Joins one field of all menu entries: entries with the values 0, 1 and 2 give "0,1,2". The record
// must have an array under "values", since the pointer to it is used without a check.
juce::String Column (const juce::var& record, const char* key)
{
    juce::StringArray texts;
    for (const auto& entry : *record["values"].getArray())
        texts.add (entry[key].toString());
    return texts.joinIntoString (",");
}

constexpr int kSlow = (int) MixerTimerPriority::low;

// The context is the pointer that was handed over with the callback, and it must point to an int.
DMixer::Status CountCall (DMixer::Property, const DMixer::PropValue&, void* count, DMixer::CMxObject*)
{
    ++*static_cast<int*> (count);
    return 0;
}

DMixer::Status KeepText (DMixer::Property, const DMixer::PropValue& value, void* text, DMixer::CMxObject*)
{
    *static_cast<juce::String*> (text) = value.GetString();
    return 0;
}
} // namespace

TEST (RootProperties, ValuesAreStoredAsTheRootUnderstandsThem)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();

    struct Case
    {
        DMixer::Property property;
        int set;
        DMixer::Status status;
        int get;
    };
    // The rows run in this order on the same root, so later ones build on earlier ones. 50000 is
    // refused and 96000 from the row before remains. kPropV2Cue4Mode is refused at first and
    // accepted at the end, after the connection mode has been changed.
    const Case cases[] = {
        { kPropPTMode, 2, 0, 0 }, // only 1 switches it on
        { kPropPTMode, 1, 0, 1 },
        { kPropDirty, 2, 0, 1 },
        { kPropV2Cue4Mode, 1, -1, 0 }, // not on Thunderbolt
        { kPropSampleRate, 96000, 0, 96000 },
        { kPropSampleRate, 50000, -3, 96000 },
        { kPropLatency, 77, 0, 77 },
        { kPropClockLocked, 1, 0, 0 }, // there is no unit
        { kPropDriverRouteTotOutputRoutes, 193, -3, 0 },
        { kPropDriverRouteTotOutputRoutes, 192, 0, 192 },
        { kPropTalkbackMaster, 7, 0, 7 },
        { kPropDeviceConnectionMode, 1, 0, 1 },
        { kPropV2Cue4Mode, 1, 0, 1 },
    };

    for (const auto& c : cases)
    {
        // The type in the description decides which pair of functions is used, so a flag set to 2
        // is read back as 0 or 1.
        const bool isFlag = g_PropertyDescriptions[(size_t) c.property].type == kPTBoolean;
        const auto status = isFlag ? root.SetBool (c.property, c.set) : root.SetInt (c.property, c.set);
        EXPECT_EQ (status, c.status) << DMixer::PropertyToCStr (c.property) << " " << c.set;
        EXPECT_EQ (isFlag ? root.GetBool (c.property) : root.GetInt (c.property), c.get)
            << DMixer::PropertyToCStr (c.property) << " after " << c.set;
    }
}

TEST (RootProperties, ClientsHearTheCueBusesThatThereAre)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    const int standard = root.GetInt (kPropCueBusCount);
    int heard = 0;
    std::uint64_t id = 0;
    const auto keep = [] (DMixer::Property, const DMixer::PropValue& value, void* number, DMixer::CMxObject*)
    {
        *static_cast<int*> (number) = value.GetInt();
        return DMixer::kStatusOk;
    };
    root.SetPropertyChangeCallback (kPropCueBusCount, keep, &heard, id);

    root.SetInt (kPropCueBusCount, 1);
    EXPECT_EQ (heard, 1);
    // The callback gets the number that results and not the -1 that was set.
    root.SetInt (kPropCueBusCount, -1); // as many as the model has by default
    EXPECT_EQ (heard, standard);
}

TEST (RootProperties, OnlyAUnitCanBeTheClockMaster)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    // 700 is not the number of a unit and is refused. The value for no clock master is accepted
    // further down although it is no unit either.
    EXPECT_EQ (root.SetInt64 (kPropClockMasterHwId, 700), -7);
    EXPECT_EQ (root.SetInt64 (kPropClockMasterHwId, 0x1000001), 0);
    EXPECT_EQ (root.GetInt64 (kPropClockMasterHwId), 0x1000001u);
    // The offline bit is taken off before the number is stored, so reading gives the plain number
    // of the unit.
    EXPECT_EQ (root.SetInt64 (kPropClockMasterHwId, HardwareIds::offlineBit | 0x1000002), 0);
    EXPECT_EQ (root.GetInt64 (kPropClockMasterHwId), 0x1000002u) << "also while it is away";
    EXPECT_EQ (root.SetInt64 (kPropClockMasterHwId, CMxRoot::kNoClockMaster), 0);
    EXPECT_EQ (root.GetInt64 (kPropClockMasterHwId), CMxRoot::kNoClockMaster);
}

TEST (RootProperties, MenusOfferWhatTheMasterCanDo)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    EXPECT_EQ (Column (GetInfo (root, kPropMaxDelayComp), "string"), "Off,Short,Medium,Medium-Long,Long");
    // The values do not follow the order of the menu: "Medium-Long" is the fourth entry but has
    // the value 4, and "Long" after it has 3. A client must send the value and not the position.
    EXPECT_EQ (Column (GetInfo (root, kPropMaxDelayComp), "value"), "0,1,2,4,3");
    EXPECT_EQ (Column (GetInfo (root, kPropSampleRate), "value"), "44100,48000,88200,96000,176400,192000");
    EXPECT_EQ (Column (GetInfo (root, kPropClockSource), "string"), "Internal");

    DMixer::NewMixer (kMixerTypeCorvane, 0, true);
    // At this rate the master has fewer cue buses to offer. The entries for more than three stay
    // in the menu but are disabled.
    root.SetInt (kPropSampleRate, 192000);
    EXPECT_EQ (Column (GetInfo (root, kPropCueBusCount), "enabled"), "1,1,1,0,0");

    // Every property answers something or says that it has no record.
    for (int i = 0; i < DMixer::kPropertyCount; ++i)
    {
        juce::var record;
        DMixer::PropValue cell (record);
        if (root.GetInfo ((DMixer::Property) i, cell) == 0)
        {
            EXPECT_TRUE (record.isObject()) << i;
        }
    }
}

TEST (RootProperties, ClientsHearOfUnsavedChangesOnceASecond)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    int calls = 0;
    std::uint64_t id = 0;
    root.SetPropertyChangeCallback (kPropDirty, CountCall, &calls, id);

    // Three changes in a row set the flag at once, but nobody is told until the slow timer runs.
    // The first tick makes one call for all three, and the second has nothing new to tell.
    for (const float level : { -1.0f, -2.0f, -3.0f })
        engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, level);
    EXPECT_EQ (root.GetBool (kPropDirty), 1);
    EXPECT_EQ (calls, 0);

    MixerServerUpdateTimer::sInstance->timerCallback (kSlow);
    MixerServerUpdateTimer::sInstance->timerCallback (kSlow);
    EXPECT_EQ (calls, 1);
}

TEST (RootProperties, SessionNamesStayInTheirFolder)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    const auto sessions = juce::File (ZTFolders::documents()).getChildFile ("Sessions");
    sessions.getChildFile ("Live").createDirectory();
    // The name is given relative to the Sessions folder and without the extension.
    ASSERT_TRUE (engine.sessions->Save (sessions.getChildFile ("Live/Show.ztkmix")));
    EXPECT_EQ (root.GetString (kPropSessionFile), "Live/Show");

    // This one lies beside the folder and not in it. It is reported by its bare name, and setting
    // that same name again has to succeed.
    ASSERT_TRUE (engine.sessions->Save (sessions.getSiblingFile ("Outside.ztkmix")));
    EXPECT_EQ (root.GetString (kPropSessionFile), "Outside");
    EXPECT_EQ (root.SetString (kPropSessionFile, "Outside"), 0) << "what a client has just read";
    EXPECT_EQ (root.SetString (kPropSessionFile, "Live/Show"), 0);
    EXPECT_EQ (root.GetString (kPropSessionFile), "Live/Show");
    // A path that leads out of the folder is refused, for snapshots as well, and the current
    // session stays as it is.
    EXPECT_EQ (root.SetString (kPropSessionFile, "../Outside"), -1);
    EXPECT_EQ (root.SetString (kPropSnapshot, "../Outside"), -1);
    EXPECT_EQ (root.GetString (kPropSessionFile), "Live/Show");
}

TEST (RootProperties, AnotherApplicationBorrowsTheMixer)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    const auto file = juce::File (ZTFolders::documents()).getChildFile ("Sessions/Mine.ztkmix");
    auto* input = engine.Mixer().FindChild (kInput, 0);
    input->SetFloat (kPropFaderLevel, -6.0f);
    ASSERT_TRUE (engine.sessions->Save (file));
    // This change is not saved. Finding -9 again at the end proves that the mixer came back from
    // the copy put aside and not from the file, which holds -6.
    input->SetFloat (kPropFaderLevel, -9.0f);

    EXPECT_EQ (root.SetString (kPropOverridingApp, "Recorder"), 0);
    EXPECT_EQ (root.GetString (kPropOverridingApp), "Recorder");
    EXPECT_EQ (root.GetString (kPropSessionGetName), "");
    // Belongs to the other application and must be gone once it has ended.
    input->SetFloat (kPropFaderLevel, -60.0f);

    root.EndOverridingApp();
    EXPECT_EQ (root.GetString (kPropOverridingApp), "");
    EXPECT_FLOAT_EQ (engine.Mixer().FindChild (kInput, 0)->GetFloat (kPropFaderLevel), -9.0f);
    EXPECT_EQ (root.GetString (kPropSessionGetName), file.getFullPathName());
    EXPECT_EQ (root.GetBool (kPropDirty), 1) << "the changes had not been saved";
    std::vector<juce::File> copies;
    engine.sessions->GetModifiedSessions (copies);
    EXPECT_TRUE (copies.empty()) << "nobody needs the other application's mixer";
    // The copy put aside has to be deleted after it was restored.
    EXPECT_EQ (
        juce::File (ZTFolders::caches()).findChildFiles (juce::File::findFiles, true, "*.ztkmix").size(), 0);
}

TEST (RootProperties, ASessionThatCouldNotBeRestoredDoesNotReturnLater)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    root.SetString (kPropOverridingApp, "Recorder");
    // Taking over the mixer writes the user's session to the caches folder, and exactly one copy
    // is expected there.
    const auto kept =
        juce::File (ZTFolders::caches()).findChildFiles (juce::File::findFiles, true, "*.ztkmix");
    ASSERT_EQ (kept.size(), 1);
    const auto good = kept[0].loadFileAsString();
    // With a damaged copy the restoring fails. The good text is put back afterwards, so that a
    // copy still remembered by the engine could be loaded the next time and would be noticed.
    kept[0].replaceWithText ("damaged");
    root.EndOverridingApp();
    kept[0].replaceWithText (good);

    // The user has gone on working when the next application comes.
    engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -12.0f);
    // A new copy with -12 has to be made now. If the old one were used, the level from before the
    // first takeover would appear at the end.
    root.SetString (kPropOverridingApp, "Recorder");
    engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -60.0f);
    root.EndOverridingApp();
    EXPECT_FLOAT_EQ (engine.Mixer().FindChild (kInput, 0)->GetFloat (kPropFaderLevel), -12.0f);
}

TEST (RootProperties, OtherProgramsMixersAreNotSavedToTheUsersFile)
{
    RunningEngine engine;
    engine.Start();
    auto& root = engine.Root();
    const auto file = juce::File (ZTFolders::documents()).getChildFile ("Sessions/Mine.ztkmix");
    ASSERT_TRUE (engine.sessions->Save (file));
    const auto mine = file.loadFileAsString();
    // Changes the mixer before saving, so that a save to the user's file would be visible in its
    // text.
    const auto changeAndSave = [&]
    {
        engine.Mixer().FindChild (kInput, 0)->SetFloat (kPropFaderLevel, -60.0f);
        juce::var none;
        root.ExecuteCommand ("SaveSession", none, none);
    };

    root.SetString (kPropOverridingApp, "Recorder");
    changeAndSave();
    EXPECT_EQ (file.loadFileAsString(), mine);
    root.EndOverridingApp();

    // Loading a session through the pipe also detaches the mixer from the user's file, so the same
    // save must leave that file untouched.
    ASSERT_EQ (PipeSession::load (PipeSession::save()), 0);
    changeAndSave();
    EXPECT_EQ (file.loadFileAsString(), mine);

    const auto project = root.GetString (kPropSessionGetName);
    EXPECT_TRUE (project.isNotEmpty());
    // The name from the pipe session has to survive a takeover just as the path of a file does.
    root.SetString (kPropOverridingApp, "Recorder");
    root.EndOverridingApp();
    EXPECT_EQ (root.GetString (kPropSessionGetName), project);
}

TEST (RootProperties, ClientsHearOfTheSnapshotThatIsLoaded)
{
    RunningEngine engine;
    engine.Start();
    // Starts with a text that differs from the expected empty one, so a callback that never came
    // would be noticed.
    juce::String heard = "nothing";
    std::uint64_t id = 0;
    engine.Root().SetPropertyChangeCallback (kPropSnapshot, KeepText, &heard, id);
    // A snapshot that does not exist gives no error status. Clients learn from the empty name that
    // none is loaded.
    EXPECT_EQ (engine.Root().SetString (kPropSnapshot, "Missing"), 0);
    EXPECT_EQ (heard, "");
}
