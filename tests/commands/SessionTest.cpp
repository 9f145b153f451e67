/*
 * Drives the saving, opening and restoring of mixer sessions and checks the result in the mix, the
 * current session and the files on disk. Most tests give the first input's fader a distinct level,
 * save or open something, and read the level back to learn which state is loaded. A mix that is
 * left while dirty becomes a copy in the list of modified sessions, and opening that copy takes it
 * off the list. The state for the next start goes through a separate last used session file, so
 * calling LoadLastUsedSession within a test plays the part of a restart. The order of Save,
 * setFader and Open decides which file holds which level.
 */
#include "commands/CommandsTest.h"
#include "engine/root/SessionTree.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/ZTVolumes.h"
#include "support/Eventually.h"

#include <csignal>
#include <sys/wait.h>
#include <thread>

namespace
{
// The helpers reduce a mix to one level, a dirty flag and lists of names, so a test can tell which
// state is loaded without comparing whole documents.
class SessionTest : public CommandsTest
{
protected:
    // GoogleTest builds a new fixture for each test, so Init runs again before every test body.
    SessionTest() { DMixer::GetGlobalSettings()->Init(); }

    /** The first input's fader tells the sessions apart. */
    void setFader (float dB)
    {
        // Needs a mixer that has an input, as both lookups are used directly.
        Root().FindChild (kMixer, 0)->FindChild (kInput, 0)->SetFloat (kPropFaderLevel, dB);
    }
    // Looks the input up anew on each call, so no pointer is held while a session is opened or a
    // mixer replaced.
    float fader() { return Root().FindChild (kMixer, 0)->FindChild (kInput, 0)->GetFloat (kPropFaderLevel); }
    bool isDirty() { return Root().GetBool (kPropDirty); }

    // Keeps the order of GetModifiedSessions, which is newest first. Tests that care only about
    // the names sort them.
    juce::StringArray copies()
    {
        std::vector<juce::File> files;
        sessions.GetModifiedSessions (files);
        juce::StringArray names;
        for (const auto& file : files)
            names.add (file.getFileNameWithoutExtension());
        return names;
    }

    /** Mixes that were set aside and wait for the user's answer. */
    int offers()
    {
        // The pattern matches only names that end in .bad.offered, so the .bad file itself is not
        // counted.
        return sessions.GetLastUsedSessionFile (false).getParentDirectory().getNumberOfChildFiles (
            juce::File::findFiles, "*.bad.offered");
    }

    // This one lies in a subfolder, so its session name is "Band/Show" while a copy of it is
    // called just "Show".
    const juce::File show = documents ("Sessions/Band/Show.ztkmix");
    const juce::File other = documents ("Sessions/Other.ztkmix");
};

TEST_F (SessionTest, ASessionComesBackAsItWasSaved)
{
    setFader (-7);
    EXPECT_EQ (post ("SaveSessionAs", { { "name", "Band/Show.ztkmix" } }), 0);
    EXPECT_EQ (sessions.GetCurSession(), show);
    // The property holds the path below the Sessions folder without the extension.
    EXPECT_EQ (Root().GetString (kPropSessionFile), "Band/Show");
    EXPECT_FALSE (isDirty());

    setFader (-20);
    EXPECT_TRUE (isDirty());
    EXPECT_EQ (sessions.Open (show, true), 0);
    EXPECT_EQ (fader(), -7);
    EXPECT_FALSE (isDirty());
}

TEST_F (SessionTest, AnUnsavedSessionIsKeptUnderItsNameBeforeAnotherOneOpens)
{
    // Both files get -1 and show is saved last, so it is the current session when -2 makes it
    // dirty. Only the copy can hold -2 afterwards.
    setFader (-1);
    sessions.Save (other);
    sessions.Save (show);
    setFader (-2);

    EXPECT_EQ (sessions.Open (other, true), 0);
    EXPECT_EQ (copies(), juce::StringArray ("Show"));

    // Writing a copy's name to the property opens that copy. The session is show again but stays
    // dirty, because its own file still has -1.
    EXPECT_EQ (Root().SetString (kPropModifiedSessions, "Show"), 0);
    EXPECT_EQ (fader(), -2);
    EXPECT_EQ (sessions.GetCurSession(), show) << "goes on where it was left";
    EXPECT_TRUE (isDirty());
    EXPECT_TRUE (copies().isEmpty());
}

TEST_F (SessionTest, AnUnsavedSessionWhoseNameLooksLikeAHomeFolderIsKept)
{
    sessions.Save (other);
    // JUCE treats a path that starts with a tilde as absolute except on Windows, so getChildFile
    // would leave the folder. The path is therefore joined as text. The copy's name loses the
    // tilde.
    sessions.Save (juce::File (show.getParentDirectory().getFullPathName() + "/~Draft.ztkmix"));
    setFader (-2);
    EXPECT_EQ (sessions.Open (other, true), 0);
    EXPECT_EQ (copies(), juce::StringArray ("Draft"));
}

TEST_F (SessionTest, ClientsHearWhichCopyThereIsNow)
{
    sessions.Save (other);
    sessions.Save (show);
    // Leaves a copy of Show with -2 and makes the open session, Other, dirty with -3.
    setFader (-2);
    sessions.Open (other, false);
    setFader (-3);

    // Static, because a lambda can only be passed as a plain function pointer if it captures
    // nothing.
    static juce::String heard;
    std::uint64_t id;
    const auto listen = [] (DMixer::Property, const DMixer::PropValue& value, void*,
                            DMixer::CMxObject*) -> DMixer::Status
    {
        heard = value.GetString();
        return 0;
    };
    Root().SetPropertyChangeCallback (kPropModifiedSessions, listen, nullptr, id);
    // Opening the copy of Show pushes the dirty Other into the list, so listeners hear "Other" and
    // not the name that was just written.
    ASSERT_EQ (Root().SetString (kPropModifiedSessions, "Show"), 0);
    EXPECT_EQ (heard, other.getFileNameWithoutExtension());
    EXPECT_EQ (Root().GetString (kPropModifiedSessions), heard);

    // Saving clears the dirty flag, so opening the last copy puts no new one in its place and the
    // list runs empty.
    sessions.Save (show);
    ASSERT_EQ (Root().SetString (kPropModifiedSessions, heard), 0);
    EXPECT_EQ (heard, "") << "the last one is open now";
}

/** They stand in the session beside the mix, as no unit keeps them yet. */
TEST_F (SessionTest, ClientsHearTheReferenceLevelsOfAMixerWithoutAUnit)
{
    // The reference and its callback are used again after Open, so the load has to change this
    // output in place.
    auto& output = *AddMixer (kMixerTypeCorvane).FindChild (kOutput, 0);
    ASSERT_EQ (output.SetBool (kPropPad, true), 0);
    sessions.Save (show);
    // Now differs from the saved value, so that opening the session brings a real change for the
    // callback to report.
    output.SetBool (kPropPad, false);

    static bool heard;
    std::uint64_t id;
    const auto listen = [] (DMixer::Property, const DMixer::PropValue& value, void*,
                            DMixer::CMxObject*) -> DMixer::Status
    {
        heard = value.GetBool();
        return 0;
    };
    output.SetPropertyChangeCallback (kPropPad, listen, nullptr, id);
    EXPECT_EQ (sessions.Open (show, true), 0);
    EXPECT_TRUE (output.GetBool (kPropPad));
    EXPECT_TRUE (heard);
}

TEST_F (SessionTest, ACopyOpenedWhileItsSessionIsModifiedAgainDoesNotTakeTheNewCopyWithIt)
{
    sessions.Save (other);
    sessions.Save (show);
    setFader (-2);
    // Dropping show at -2 makes the copy "Show". Other is left unchanged, so opening show again
    // adds nothing, and -3 then makes show dirty a second time.
    sessions.Open (other, false);
    sessions.Open (show, false);
    setFader (-3);

    // The mix with -3 is set aside while "Show" is still taken, so it becomes "Show (2)". Only the
    // opened copy leaves the list.
    EXPECT_EQ (sessions.LoadModifiedSession ("Show"), 0);
    EXPECT_EQ (fader(), -2);
    EXPECT_EQ (copies(), juce::StringArray ("Show (2)"));
    EXPECT_EQ (sessions.LoadModifiedSession ("Show (2)"), 0);
    EXPECT_EQ (fader(), -3);
}

/** Those of projects have no names, and lie there once. The one without changes is in the project's file, and has no need of more
    than one copy. */
TEST_F (SessionTest, EachMixThatIsDroppedHasACopyOfItsOwn)
{
    Root().SetString (
        kPropSessionGetName,
        sessions.GetLastUsedSessionFile (false).getSiblingFile ("extAppSyncSession").getFullPathName());
    // Together with the two calls after the loop, the levels are -1, -2, -3 and -4. Although -1
    // comes up four times, four copies remain.
    const struct
    {
        int fader;
        bool dirty;
    } mixes[] = { { -1, true }, { -1, false }, { -2, true }, { -3, false }, { -1, true } };
    for (const auto& row : mixes)
    {
        setFader (float (row.fader));
        Root().SetBool (kPropDirty, row.dirty);
        sessions.SaveModifiedSession();
    }
    sessions.KeepProjectMix (DMixer::SaveToXml()->toString(), false);
    setFader (-4);
    sessions.KeepProjectMix (DMixer::SaveToXml()->toString(), false);
    auto names = copies();
    // Only the set of names counts here, not which copy is newest.
    names.sort (false);
    EXPECT_EQ (names, juce::StringArray ("extAppSyncSession", "extAppSyncSession (2)",
                                         "extAppSyncSession (3)", "extAppSyncSession (4)"));
}

TEST_F (SessionTest, FiftyCopiesAreKept)
{
    constexpr int most = 50;
    // Two more than the limit, so the copies named 1 and 2 have to go.
    for (int i = 1; i <= most + 2; ++i)
    {
        sessions.Save (documents ("Sessions/" + juce::String (i) + ".ztkmix"));
        setFader ((float) -i);
        sessions.SaveModifiedSession();
        std::vector<juce::File> files;
        sessions.GetModifiedSessions (files);
        // The number in the name becomes the minute, so the order does not depend on how fast the
        // loop runs. While the real clock is before 2036, a copy just written looks older than all
        // the others and must still not be the one that is dropped.
        for (const auto& file : files) // the clock is set back before each of them
            file.setLastModificationTime (
                juce::Time (2036, 1, 1, 0, file.getFileNameWithoutExtension().getIntValue()));
    }
    EXPECT_EQ (copies().size(), most);
    // Newest first, 52 stands at index 0 and 3 at index 49.
    EXPECT_EQ (copies()[most - 1], "3");
}

TEST_F (SessionTest, WhatWasNeverSavedGoesLast)
{
    const auto keep = [this] (int fader, bool isInSong)
    {
        // The half makes a level easy to find in the XML: -1 is stored as -1.5.
        setFader (float (fader) - 0.5f);
        sessions.KeepProjectMix (DMixer::SaveToXml()->toString(), isInSong);
    };
    const auto isThere = [this] (int fader)
    {
        // The angle brackets make the whole element text match, so ">-1.5<" is not found in
        // ">-11.5<".
        const auto value = ">" + juce::String (fader) + ".5<";
        std::vector<juce::File> files;
        sessions.GetModifiedSessions (files);
        return std::any_of (files.begin(), files.end(),
                            [&] (const auto& file) { return file.loadFileAsString().contains (value); });
    };
    // One mix outside a song, one in a song and 48 more make exactly 50, so nothing is dropped
    // yet.
    keep (-1, false);
    keep (-2, true);
    for (int fader = -3; fader >= -50; --fader)
        keep (fader, false);
    EXPECT_TRUE (isThere (-1) && isThere (-2));
    // The 51st copy pushes out -2, the older of the two in a song, although -1 is older still.
    keep (-51, true);
    EXPECT_FALSE (isThere (-2));
    EXPECT_TRUE (isThere (-1) && isThere (-51)) << "the newest one stays in any case";
    // Now -51 is the only one in a song and no longer the newest, so it goes.
    keep (-52, false);
    EXPECT_FALSE (isThere (-51));
    // No copy in a song is left, so the oldest of the others goes.
    keep (-53, false);
    EXPECT_FALSE (isThere (-1));
}

TEST_F (SessionTest, TheNextStartGoesOnWhereTheLastOneEnded)
{
    const auto snapshot = documents ("Snapshots/001 - Live/003 - Verse.ztkmix");
    sessions.Save (snapshot);
    setFader (-4);
    sessions.SaveLastUsedSession();
    EXPECT_EQ (sessions.GetCurSession(), snapshot);
    EXPECT_TRUE (isDirty()) << "quitting saves the state, not the session";

    setFader (-30);
    // Session, level and dirty flag are all changed first, so that what is checked below can only
    // come from the loaded state.
    sessions.ClearCurSession();
    Root().SetBool (kPropDirty, false);
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (fader(), -4);
    EXPECT_TRUE (isDirty());
    EXPECT_EQ (sessions.GetCurSession(), snapshot);
    // The snapshot name follows from the session's path below the Snapshots folder.
    EXPECT_EQ (Root().GetString (kPropSnapshot), "001 - Live/003 - Verse");
}

TEST_F (SessionTest, AfterACrashTheNextStartHasWhatTheSessionsFileHolds)
{
    sessions.Save (show);
    // The state for the next start is written before -4 and show's file after it, so the two
    // disagree as they may after a crash. The -30 is never saved and stands for what is lost.
    sessions.SaveLastUsedSession();
    setFader (-4);
    sessions.Save (show);

    setFader (-30);
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (sessions.GetCurSession(), show);
    EXPECT_EQ (fader(), -4) << "saving again would put an old state into the file";
}

TEST_F (SessionTest, OnlyTheStateOfTheNextStartKnowsWhoIsIsolated)
{
    auto& input = *Root().FindChild (kMixer, 0)->FindChild (kInput, 2);
    input.SetBool (kPropIsolate, true);
    ASSERT_TRUE (sessions.Save (show));
    // A session file may be opened at another time, so the isolate flag is kept out of it.
    EXPECT_FALSE (show.loadFileAsString().contains ("kPropIsolate"));

    input.SetBool (kPropIsolate, false);
    // No SaveLastUsedSession comes before this, so Save itself has to leave a state for the next
    // start, with the flag in it.
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_TRUE (Root().FindChild (kMixer, 0)->FindChild (kInput, 2)->GetBool (kPropIsolate));
    EXPECT_FALSE (isDirty());
}

TEST_F (SessionTest, AChangedMixIsKeptWithoutAQuit)
{
    const auto file = sessions.GetLastUsedSessionFile (false);
    setFader (-4);
    sessions.KeepChangedState();
    // The file may appear only after the call has returned, so the test polls for it.
    EXPECT_TRUE (eventually ([&] { return file.exists(); }));

    setFader (-30);
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (fader(), -4);
    EXPECT_TRUE (isDirty());
}

TEST_F (SessionTest, AnOpenedCopyOutlivesACrash)
{
    sessions.Save (show);
    setFader (-2);
    sessions.Open (show, false);
    // Opening takes the copy off the list. Its -2 is not in show's file either, so it has to reach
    // the state for the next start without a further call.
    EXPECT_EQ (sessions.LoadModifiedSession ("Show"), 0);

    setFader (-30);
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (fader(), -2);
    EXPECT_TRUE (isDirty());
}

TEST_F (SessionTest, ANewSessionHasTheMixerThatWasAskedFor)
{
    // Collects the types of all mixers, so a leftover from the old session would show up as an
    // extra entry.
    const auto types = []
    {
        std::vector<int> found;
        for (auto* each : Root().ChildrenOfType (kMixer))
            found.push_back (each->GetInt (kPropMixerTypeId));
        return found;
    };

    sessions.Save (show);
    EXPECT_EQ (
        post ("NewSession", { { "type", MixerFactory::get().GetMixerNameFromTypeId (kMixerTypeC16) } }), 0);
    EXPECT_EQ (types(), std::vector<int>{ kMixerTypeC16 });
    // A new session belongs to no file until it is saved.
    EXPECT_EQ (sessions.GetCurSession(), juce::File());
    // An empty type keeps the kind of mixer that is there.
    EXPECT_EQ (post ("NewSession", { { "type", "" } }), 0);
    EXPECT_EQ (types(), std::vector<int>{ kMixerTypeC16 });
}

TEST_F (SessionTest, AForeignFileDoesNotChooseWhatTheNextSaveOverwrites)
{
    sessions.Save (show);
    const auto victim = documents ("victim.ztkmix");
    auto document = juce::parseXML (show);
    // The attribute names a different file from the one being opened. The current session must
    // follow the path given to Open, or the next save would write to victim.
    document->getChildByName ("vidurev_settings")->setAttribute ("origSessionPath", victim.getFullPathName());
    document->writeTo (other);

    EXPECT_EQ (sessions.Open (other, false), 0);
    EXPECT_EQ (sessions.GetCurSession(), other);
}

/** Whoever ends the program once says nothing against the mix. */
TEST_F (SessionTest, AStateThatEndsTheStartEndsOnlyTwo)
{
    const auto file = sessions.GetLastUsedSessionFile (false);
    // One program start: the level is saved and then loaded. An ASSERT in here leaves only the
    // lambda, not the test.
    const auto startWith = [&] (float dB)
    {
        setFader (dB);
        ASSERT_TRUE (sessions.SaveLastUsedSession());
        ASSERT_TRUE (sessions.LoadLastUsedSession());
    };
    startWith (-4);
    // Marks the start with -4 as one that got through, which makes that state the one to fall back
    // on.
    sessions.KeepChangedState(); // the first second has passed
    startWith (-9);              // and this time the program ends here

    // The second load of -9 without a sign of success. It is still tried, and only the third load
    // falls back to -4 and sets -9 aside.
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (fader(), -9) << "somebody may have ended it";
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_EQ (fader(), -4);
    const juce::File kept (file.getFullPathName() + ".bad");
    EXPECT_FALSE (file.existsAsFile());
    EXPECT_EQ (sessions.Open (kept, false), 0);
    EXPECT_EQ (fader(), -9);

    // The fallback gets the same two tries: this is the second load of -4, and the next one finds
    // nothing left to load.
    EXPECT_TRUE (sessions.LoadLastUsedSession());
    EXPECT_FALSE (sessions.LoadLastUsedSession()) << "that one did not get through either";
    EXPECT_EQ (offers(), 2);
    EXPECT_EQ (Root().NumChildrenOfType (kMixer), 1) << "factory settings";
}

/** As when the home folder is mounted only now. */
TEST_F (SessionTest, AStateThatTheStartHasNotSeenIsKept)
{
    const auto file = sessions.GetLastUsedSessionFile (false);
    // There is no state yet, so this run knows of none when one turns up later.
    EXPECT_FALSE (sessions.LoadLastUsedSession());
    setFader (-4);
    ASSERT_TRUE (sessions.SaveLastUsedSession());
    const auto ofThisRun = file.loadFileAsString();
    // Gives the file content that this run has not written, as if it came from an earlier one.
    file.replaceWithText (ofThisRun.replace ("-4", "-11"));
    setFader (-5);
    // The first save sets the unknown state aside. The second finds only what this run wrote and
    // must not set that aside as well.
    for (int time = 0; time < 2; ++time)
        EXPECT_TRUE (sessions.SaveLastUsedSession());

    const juce::File kept (file.getFullPathName() + ".bad");
    EXPECT_FALSE (file.getSiblingFile (file.getFileName() + ".2.bad").exists());
    EXPECT_EQ (offers(), 1) << "the user is told, if need be after the next start";
    EXPECT_EQ (sessions.Open (kept, false), 0);
    EXPECT_EQ (fader(), -11);
}

TEST_F (SessionTest, AModifiedSessionThatCannotBeWrittenIsNotLost)
{
    sessions.Save (other);
    sessions.Save (show);
    setFader (-2);
    const auto folder = sessions.GetModifiedSessionsDir();
    // With a file in place of the folder, no copy can be written into it.
    folder.deleteRecursively();
    folder.replaceWithText ("in the way, like a full disk");

    EXPECT_EQ (sessions.Open (other, true), 0);
    // The copy is listed and can be opened although it could not be written to its folder.
    EXPECT_EQ (copies(), juce::StringArray ("Show"));
    EXPECT_EQ (sessions.LoadModifiedSession ("Show"), 0);
    EXPECT_EQ (fader(), -2);
    EXPECT_TRUE (isDirty());

    // The folder is still blocked, so the copy has to wait again. Once the way is free, the next
    // save of the state writes it out, and the list shows it once, not twice.
    EXPECT_EQ (sessions.Open (other, true), 0);
    folder.deleteFile();
    EXPECT_TRUE (sessions.SaveLastUsedSession());
    EXPECT_TRUE (folder.getChildFile ("Show.ztkmix").existsAsFile());
    EXPECT_EQ (copies(), juce::StringArray ("Show"));
}

TEST_F (SessionTest, ADamagedLastSessionIsKept)
{
    const auto file = sessions.GetLastUsedSessionFile (false);
    // XML that breaks off in the middle of a tag, as after an interrupted write.
    file.replaceWithText ("<ztk_mixer_session><mixer_tree ver");
    EXPECT_FALSE (sessions.LoadLastUsedSession());
    // Has to move the damaged file aside before it writes a new one under the same name.
    sessions.SaveLastUsedSession();
    EXPECT_TRUE (juce::File (file.getFullPathName() + ".bad").existsAsFile());
    EXPECT_NE (juce::parseXML (file), nullptr);
}

TEST_F (SessionTest, WhatCannotBeOpenedLeavesTheMix)
{
    sessions.Save (show);
    setFader (-4);
    other.replaceWithText ("<ztk_mixer_session><mixer_tree ver");
    // A damaged file, a name without a file and an empty name. Each has to fail before the mix,
    // the current session or the dirty flag is touched.
    for (const auto* name : { "Other", "Misspelt", "" })
    {
        EXPECT_NE (Root().SetString (kPropSessionFile, name), 0) << name;
        EXPECT_EQ (fader(), -4) << name;
        EXPECT_EQ (sessions.GetCurSession(), show) << name;
        EXPECT_TRUE (isDirty()) << name;
    }
}

TEST_F (SessionTest, ANameAloneMakesASessionThatCanBeOpened)
{
    setFader (-7);
    // The name has no extension, and the same bare name has to find the file again.
    EXPECT_EQ (post ("SaveSessionAs", { { "name", "Live" } }), 0);
    setFader (-20);
    EXPECT_EQ (Root().SetString (kPropSessionFile, "Live"), 0);
    EXPECT_EQ (fader(), -7);

    // An extension in capitals counts as one too. Live is opened in between, so that the last call
    // really switches sessions.
    EXPECT_EQ (post ("SaveSessionAs", { { "name", "Loud.ZTKMIX" } }), 0);
    EXPECT_EQ (Root().SetString (kPropSessionFile, "Live"), 0);
    EXPECT_EQ (Root().SetString (kPropSessionFile, "Loud.ZTKMIX"), 0);
}

TEST_F (SessionTest, ASoloComesBackOnAChannelThatWasOffMeanwhile)
{
    auto& input = *Root().FindChild (kMixer, 0)->FindChild (kInput, 0);
    input.SetBool (kPropSolo, true);
    sessions.Save (show);
    // Switching the channel off drops its solo. The saved session has both on, so the load has to
    // end with the solo set, whichever of the two it applies first.
    input.SetBool (kPropEnabledByUser, false);
    EXPECT_FALSE (input.GetBool (kPropSolo));
    EXPECT_EQ (sessions.Open (show, false), 0);
    EXPECT_TRUE (input.GetBool (kPropSolo));
}

TEST_F (SessionTest, AFailedSaveIsNoSave)
{
    sessions.Save (show);
    setFader (-4);
    const juce::File blocked = documents ("Sessions/Show2.ztkmix");
    blocked.createDirectory(); // nothing can be renamed onto a folder
    // An empty folder could be removed to make room for the file; one with something in it cannot
    // be removed that simply.
    blocked.getChildFile ("x").create();

    EXPECT_EQ (post ("SaveSessionAs", { { "name", "Show2.ztkmix" } }), -5);
    EXPECT_TRUE (isDirty());
    EXPECT_EQ (sessions.GetCurSession(), show);
}

TEST_F (SessionTest, ANewSnapshotThatCannotBeWrittenLeavesTheMix)
{
    setFader (-4);
    // With number and extension the file name has 268 characters, more than the 255 bytes common
    // file systems allow.
    const auto tooLong = "001 - Live/001 - " + juce::String::repeatedString ("x", 255);
    EXPECT_EQ (post ("SaveAsSnapshot", { { "snapshotName", tooLong }, { "isNew", true } }), -4);
    EXPECT_EQ (fader(), -4);
}

TEST_F (SessionTest, AKillWhileSavingLeavesAWholeSession)
{
    // A whole file exists before the first kill, so each round must find either the old or the new
    // content, never a part.
    ASSERT_TRUE (sessions.Save (show));
    for (int round = 0; round < 10; ++round)
    {
        // The child saves without end and never returns into the test run; only the signal stops
        // it.
        const auto child = ::fork();
        if (child == 0)
            for (;;)
                sessions.Save (show);

        // From 20 to 83 ms, so the kills land at different points of a save. SIGKILL cannot be
        // caught, so the child gets no chance to tidy up, and waitpid ensures it is gone before
        // the file is read.
        std::this_thread::sleep_for (std::chrono::milliseconds (20 + 7 * round));
        ::kill (child, SIGKILL);
        ::waitpid (child, nullptr, 0);
        const auto document = juce::parseXML (show);
        ASSERT_TRUE (document != nullptr && document->getChildByName ("mixer_tree") != nullptr) << round;
    }
}

TEST_F (SessionTest, TheNewestOlderLastSessionIsTaken)
{
    const auto folder = sessions.GetLastUsedSessionFile (false).getParentDirectory();
    // The content is no session, as only the name and the time count for the choice.
    const auto make = [&] (const char* name, int minute)
    {
        const auto file = folder.getChildFile (name);
        file.replaceWithText ("x");
        file.setLastModificationTime (juce::Time (2026, 1, 1, 0, minute));
    };
    make ("LastUsedSession_Corvane.ztkmix", 5);
    make ("LastUsedSession_Corvane16.ztkmix", 5);
    // Both files have the same time, and the tie goes to Corvane16.
    EXPECT_EQ (sessions.GetLastUsedSessionFile (true).getFileName(), "LastUsedSession_Corvane16.ztkmix");
    make ("LastUsedSession_CorvaneBrisa.ztkmix", 4);
    // Now the newest at minute 6, ahead of Corvane16 at 5 and CorvaneBrisa at 4.
    make ("LastUsedSession_Corvane.ztkmix", 6);
    EXPECT_EQ (sessions.GetLastUsedSessionFile (true).getFileName(), "LastUsedSession_Corvane.ztkmix");
    EXPECT_EQ (sessions.GetLastUsedSessionFile (false).getFileName(), "LastUsedSession.ztkmix");
}

//======================================================================================================================
TEST_F (SessionTest, MovedSnapshotsTakeTheSessionAlong)
{
    const auto file = [] (const char* name)
    { return documents ("Snapshots/001 - Live/" + juce::String (name) + ".ztkmix"); };
    const auto move = [&] (const char* from, const char* to)
    {
        return post ("MoveSnapshot", { { "origName", "001 - Live/" + juce::String (from) },
                                       { "newName", "001 - Live/" + juce::String (to) },
                                       { "shuffle", true } });
    };
    // Each save makes its snapshot the current session, so C is current after the loop.
    for (const auto* name : { "001 - A", "002 - B", "003 - C" })
        EXPECT_EQ (post ("SaveAsSnapshot", { { "snapshotName", "001 - Live/" + juce::String (name) } }), 0);
    EXPECT_EQ (sessions.GetCurSession(), file ("003 - C"));

    Root().SetSnapshotName ("001 - Live/003 - C", false);
    Root().SetPrimedSnapshotName ("001 - Live/001 - A", false);
    // With shuffle the others close the gap: A goes from 1 to 3, B from 2 to 1 and C from 3 to 2.
    // The current session, the active snapshot and the primed one all follow their files.
    EXPECT_EQ (move ("001 - A", "003 - A"), 0);
    EXPECT_EQ (Root().GetString (kPropSnapshot), "001 - Live/002 - C");
    EXPECT_EQ (Root().GetString (kPropPrimedSnapshot), "001 - Live/003 - A");
    EXPECT_TRUE (file ("001 - B").exists() && file ("002 - C").exists() && file ("003 - A").exists());
    EXPECT_EQ (sessions.GetCurSession(), file ("002 - C"));

    EXPECT_EQ (move ("009 - X", "001 - X"), -4);
    Root().SetPrimedSnapshotName ("001 - Live/001 - B", false);
    // Without shuffle the snapshot that holds the target number is displaced. B has number 1, so
    // it goes although its name differs from A's.
    EXPECT_EQ (
        post ("MoveSnapshot", { { "origName", "001 - Live/003 - A" }, { "newName", "001 - Live/001 - A" } }),
        0);
    EXPECT_EQ (Root().GetString (kPropPrimedSnapshot), ""); // it went to the trash
    // A name without a slash moves the whole folder. C keeps its number 2 inside it.
    EXPECT_EQ (post ("MoveSnapshot", { { "origName", "001 - Live" }, { "newName", "002 - Tour" } }), 0);
    EXPECT_EQ (sessions.GetCurSession(), documents ("Snapshots/002 - Tour/002 - C.ztkmix"));
    EXPECT_EQ (Root().GetString (kPropSnapshot), "002 - Tour/002 - C");
    EXPECT_EQ (post ("DeleteSnapshot", { { "snapshotName", "002 - Tour/002 - C" } }), 0);
    EXPECT_FALSE (sessions.GetCurSession().exists());
}
TEST_F (SessionTest, SnapshotsTravelOnAVolume)
{
    const auto count = []
    { return documents ("Snapshots").getNumberOfChildFiles (juce::File::findDirectories); };
    // Uses the first volume in the list, so there has to be at least one.
    const Arguments stick{ { "volume", juce::String (ZTVolumes::list().front().name) },
                           { "folder", "Tour" } };

    EXPECT_EQ (post ("SaveAsSnapshot", { { "snapshotName", "001 - Live/001 - A" }, { "isNew", true } }), 0);
    EXPECT_EQ (Root().GetString (kPropSnapshot), "001 - Live/001 - A");
    EXPECT_EQ (post ("ImportSnapshots", stick), -4) << "nothing has been exported";
    EXPECT_EQ (post ("ExportSnapshots", stick), 0);

    auto append = stick;
    append["append"] = true;
    // Appending gives the imported folder the next free number: 001 is taken, so Live arrives as
    // 002.
    EXPECT_EQ (post ("ImportSnapshots", append), 0);
    EXPECT_EQ (count(), 2);
    EXPECT_TRUE (documents ("Snapshots/002 - Live/001 - A.ztkmix").existsAsFile());
    // Without append the import replaces what is there, so two folders become one.
    EXPECT_EQ (post ("ImportSnapshots", stick), 0);
    EXPECT_EQ (count(), 1);
}
} // namespace
