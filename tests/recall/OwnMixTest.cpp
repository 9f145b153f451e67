// Programs with one song at a time: whatever is open, begun, copied or taken over beside a song, it keeps its own mix.

#include "SongsFixture.h"
#include "support/HiddenDisplay.h"

namespace
{
using namespace std::chrono_literals;

// Steers host programs by text commands and compares three places: what is heard, what a saved
// file holds, and what lies among the modified sessions. A mix that a song loses to another has to
// turn up in the last of these.
class OwnMix : public Songs
{
protected:
    // The variable is set after the base set-up and replaces a value that is already there, as its
    // last argument is 1. The tests create their host programs only after that.
    void SetUp() override
    {
        HiddenDisplay::get();
        Songs::SetUp();
        ::setenv ("ZT_HOST_PROCESS", "ardour;ardour;7.3.0", 1);
    }

    /** Among the modified sessions, and how often. */
    static int countCopies (const std::string& mix)
    {
        int count = 0;
        // The condition answers false for each session, so the search never stops at a first match
        // and the count covers all copies.
        PlugInHost::isModifiedSession (
            [&] (const std::string& session)
            {
                // The brackets make it match a whole text element: "own" isn't found in
                // ">own-too<". A copy that holds the mix several times still adds only one.
                count += session.find (">" + mix + "<") != std::string::npos;
                return false;
            });
        return count;
    }

    /** Each song that was closed leaves a copy within two seconds. What is found after this was put there since. */
    static bool dropCopyOf (const std::string& mix)
    {
        // The folder is deleted only once the copy was found, so false means either that there was
        // none or that the deletion failed.
        return isModifiedSession (mix)
               && juce::File (ZTFolders::preferences() + "/Modified").deleteRecursively();
    }

    // Lights "Sync" on the first track. The last word is "lit" where a test puts it out instead.
    static bool click (HostProgram& program) { return program.tell ("click 1 dark"); }
};
} // namespace

// Both programs open the same file, so only the order of events can tell the copy from its song.
// The mix made after the second opening belongs to the copy.
TEST_F (OwnMix, ACopyThatIsOpenedBesideItsSongIsAnotherSong)
{
    make ("song");
    HostProgram first, second;
    ASSERT_TRUE (open (first, "song") && save (first, "song"));
    ASSERT_TRUE (second.tell ("open 1 " + fileOf ("song")));
    mix ("copy");
    ASSERT_TRUE (save (second, "copy") && save (first, "song"));
    EXPECT_TRUE (isIn ("copy", "copy"));
    EXPECT_TRUE (isIn ("song", "song"));
    // The copy had the mixer. When it closes, the song gets back the mix that it had before.
    ASSERT_TRUE (second.tell ("close 1"));
    EXPECT_TRUE (hears ("song"));
}

// A track that is loaded into a running song from another song's file stores that song's mix from
// then on, not the one it came with.
TEST_F (OwnMix, TracksFromOtherSongsChangeNothing)
{
    make ("other");
    make ("song");
    HostProgram program;
    ASSERT_TRUE (open (program, "song"));
    ASSERT_TRUE (program.tell ("open 2 " + fileOf ("other")));
    EXPECT_EQ (heard(), "\"song\"");
    mix ("mixed on");
    ASSERT_TRUE (program.tell ("save 2 " + fileOf ("taken")) && save (program, "song"));
    EXPECT_TRUE (isIn ("taken", "mixed on"));
    EXPECT_TRUE (isIn ("song", "mixed on"));
    ASSERT_TRUE (program.tell ("close 2"));
    // Longer than the two seconds in which a closed song leaves its copy, so a late change of the
    // mix would be noticed as well.
    std::this_thread::sleep_for (2500ms);
    EXPECT_EQ (heard(), "\"mixed on\"");
    // The first track is already there. A state that is loaded over it replaces the song's mix,
    // unlike one that comes with a further track.
    ASSERT_TRUE (program.tell ("open 1 " + fileOf ("other"))); // as a preset
    EXPECT_EQ (heard(), "\"other\"");
}

/** Big songs take their time to save, and to open. */
TEST_F (OwnMix, TheNewestMixOfAllTracksCounts)
{
    make ("song");
    {
        HostProgram program;
        ASSERT_TRUE (open (program, "song") && program.tell ("open 2 " + fileOf ("song"))
                     && save (program, "song"));
        // This falls between the saves of the two tracks: "song" holds the older mix, "late" the
        // newer one.
        mix ("mixed meanwhile");
        std::this_thread::sleep_for (3500ms);
        ASSERT_TRUE (program.tell ("save 2 " + fileOf ("late")));
    }
    HostProgram program;
    ASSERT_TRUE (open (program, "song"));
    // The first track has already brought "song" to the mixer when the second comes. The newer mix
    // has to win even so.
    std::this_thread::sleep_for (1500ms);
    ASSERT_TRUE (program.tell ("open 2 " + fileOf ("late")));
    EXPECT_EQ (heard(), "\"mixed meanwhile\"");
    // The newer mix belongs to the song by now, so it stays when the track that brought it goes.
    ASSERT_TRUE (program.tell ("close 2"));
    std::this_thread::sleep_for (2500ms);
    EXPECT_EQ (heard(), "\"mixed meanwhile\"");
}

/** With "Sync" out a song stores whatever is heard. What it had comes back with a click, unless somebody has mixed for it. */
TEST_F (OwnMix, ASongWithoutSyncLosesNothing)
{
    // With nothing mixed after the opening, the click brings "own" back and "somebody's" needs a
    // copy. With "worked on" mixed, the click keeps that, and it is "own" that needs one.
    const struct
    {
        const char *mixed, *heard; ///< after the opening; after the click, and in the song's next save
        bool isSaved, isRestarted; ///< before the click
    } cases[] = { { nullptr, "own", false, false },
                  { nullptr, "own", true, false },
                  { nullptr, "own", true, true },
                  { "worked on", "worked on", false, false },
                  { "worked on", "worked on", true, true } };
    for (const auto& row : cases)
    {
        // A song made with false has "Sync" out, so that opening it leaves "somebody's" in the
        // mixer.
        make ("own", false);
        mix ("somebody's");
        HostProgram program;
        ASSERT_TRUE (program.tell ("open 1 " + fileOf ("own")));
        std::this_thread::sleep_for (500ms); // a hand needs as long to get to the mixer
        if (row.mixed != nullptr)
            mix (row.mixed);
        if (row.isSaved)
            ASSERT_TRUE (save (program, "own"));
        // What the song was opened with has to outlive the engine, as the click comes only after
        // the restart.
        if (row.isRestarted)
            ASSERT_TRUE (engine.stop() && engine.start());
        ASSERT_TRUE (click (program));
        EXPECT_TRUE (hears (row.heard));
        ASSERT_TRUE (save (program, "own"));
        EXPECT_TRUE (isIn ("own", row.heard));
        EXPECT_TRUE (isModifiedSession (row.mixed == nullptr ? "somebody's" : "own"));
    }
    // The last two cases both replace "own", but the same mix must not pile up among the copies.
    EXPECT_EQ (countCopies ("own"), 1);
}

TEST_F (OwnMix, OneTrackWithSyncBringsTheSongBackWhicheverComesFirst)
{
    make ("lit");
    make ("dark", false);
    {
        HostProgram program; // both tracks get the song's name
        ASSERT_TRUE (open (program, "lit") && program.tell ("open 2 " + fileOf ("dark")));
        ASSERT_TRUE (save (program, "lit") && program.tell ("save 2 " + fileOf ("dark")));
    }
    // The dark track alone would leave "somebody's" in the mixer. One lit track is enough for the
    // whole song, whether it comes before or after the dark one.
    for (const auto& [first, second] : { std::pair ("lit", "dark"), std::pair ("dark", "lit") })
    {
        mix ("somebody's");
        HostProgram program;
        ASSERT_TRUE (program.tell ("open 1 " + fileOf (first)) && program.tell ("open 2 " + fileOf (second)));
        EXPECT_EQ (heard(), "\"lit\"") << first;
        mix ("mixed on");
        // Saved under another name, so that "lit" and "dark" are unchanged for the second round.
        ASSERT_TRUE (save (program, "unused") && program.tell ("save 2 " + fileOf ("unused")));
    }
    // "mixed on" was made from "lit" within the same song, so replacing it is no loss and leaves
    // no copy. MixerTurns counts such mixes as outgrown.
    EXPECT_EQ (countCopies ("lit"), 0);
}

/** A bus has the effect three times, and a pasted one looks the same. */
TEST_F (OwnMix, ASongIsWithoutSyncWhenThatIsOutOnAllItsBuses)
{
    make ("bus");
    make ("another");
    HostProgram program, second;
    ASSERT_TRUE (program.tell ("new 1 3") && open (program, "bus"));
    ASSERT_TRUE (program.tell ("new 2 3") && program.tell ("open 2 " + fileOf ("bus"))
                 && save (program, "bus") && program.tell ("save 2 " + fileOf ("pasted")));
    // "Sync" goes out on both tracks before one of them is closed, so the pasted track stays
    // behind in a song with no lit button.
    ASSERT_TRUE (program.tell ("click 1 lit") && program.tell ("click 2 lit") && program.tell ("close 1"));
    ASSERT_TRUE (open (second, "another") && program.tell ("save 2 " + fileOf ("pasted")));
    EXPECT_TRUE (isIn ("pasted", "another")) << "it stores what is heard";
}

// Follows the rule in MixerTurns: after an opening without "Sync" the heard mix may be somebody
// else's, so the first save puts "own" aside. Each later save replaces only what this song had
// stored itself.
TEST_F (OwnMix, SavesWithoutSyncLeaveOneCopy)
{
    make ("own", false);
    HostProgram program;
    ASSERT_TRUE (program.tell ("open 1 " + fileOf ("own")));
    std::this_thread::sleep_for (500ms);
    for (const auto* next : { "first", "second", "third", "fourth", "fifth" })
    {
        mix (next);
        ASSERT_TRUE (save (program, "own"));
        EXPECT_TRUE (isIn ("own", next));
    }
    EXPECT_TRUE (isModifiedSession ("own"));
    for (const auto* next : { "first", "second", "third", "fourth", "fifth" })
        EXPECT_EQ (countCopies (next), 0) << next;
}

/** Nobody can tell for whom that was mixed. */
TEST_F (OwnMix, ASaveKeepsWhatItReplacesByAMixForAnotherSong)
{
    for (const bool hasSync : { true, false })
    {
        // Each round has a name of its own, so the copy from the first can't be taken for that of
        // the second.
        const std::string own = hasSync ? "own" : "own-too";
        make (own);
        HostProgram first, second;
        ASSERT_TRUE (open (first, own) && save (first, own));
        // Without this, a copy from the making of the song would satisfy the last check of the
        // round.
        ASSERT_TRUE (dropCopyOf (own));
        mix ("new song");
        ASSERT_TRUE (second.tell ("new 1 1"));
        if (hasSync)
            ASSERT_TRUE (click (second));
        // The new song was mixed while the first one had the mixer, so both saves hold "new song".
        // The first song's earlier mix is then found only among the copies.
        ASSERT_TRUE (save (second, "new") && save (first, own));
        EXPECT_TRUE (isIn ("new", "new song"));
        EXPECT_TRUE (isIn (own, "new song"));
        EXPECT_TRUE (isModifiedSession (own));
    }
}

/** Hosts ask for their safety copies as for a save. */
TEST_F (OwnMix, SafetyCopiesDontLoseWhatASongWasOpenedWith)
{
    for (const bool isRestarted : { false, true })
    {
        const std::string own = isRestarted ? "own-too" : "own";
        make (own);
        HostProgram first, second;
        ASSERT_TRUE (open (first, own));
        ASSERT_TRUE (dropCopyOf (own));
        // Three saves come between the opening and the real save. The mix from the opening must
        // still get its copy when "new song" replaces it.
        for (const auto* next : { "first copy", "second copy", "new song" })
        {
            mix (next);
            ASSERT_TRUE (save (first, "safety copy"));
        }
        if (isRestarted)
            ASSERT_TRUE (engine.stop() && engine.start());
        ASSERT_TRUE (second.tell ("new 1 1") && click (second) && save (second, "new") && save (first, own));
        EXPECT_TRUE (isIn (own, "new song"));
        EXPECT_TRUE (isModifiedSession (own));
        // Those two were only steps on the way within the song, so the copies must not fill up
        // with them.
        EXPECT_EQ (countCopies ("first copy") + countCopies ("second copy"), 0);
    }
}

/** The new mixer hears of the song's other tracks first. */
TEST_F (OwnMix, TracksThatComeWhileTheMixerStartsAnewAreTheSongs)
{
    make ("taken", false);
    make ("other");
    make ("song");
    HostProgram program, second;
    // Both songs are open when the engine stops, and "other" was the last to take the mixer. The
    // tracks that follow are opened while no engine runs.
    ASSERT_TRUE (open (program, "song") && open (second, "other") && engine.stop());
    const auto tracks = { "2 ", "3 ", "4 ", "5 ", "6 " };
    for (const std::string track : tracks)
        ASSERT_TRUE (program.tell ("open " + track + fileOf ("taken")));
    ASSERT_TRUE (engine.start());
    for (const std::string track : tracks)
    {
        ASSERT_TRUE (program.tell ("save " + track + fileOf ("track")));
        // Neither "taken", which the tracks were loaded with, nor "other" from the neighbouring
        // song may get into them.
        EXPECT_TRUE (isIn ("track", "song"));
    }
}
