#pragma once

#include "MixerTurns.h"
#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/HiddenDisplay.h"
#include "support/HostProgram.h"
#include "support/NumberFrom.h"

#include <optional>
#include <random>

/** Songs in recording programs, and what a hand does to them. Each act is judged by the rule in MixerTurns.h.

    A program either has one song at a time, or several in tabs; then the engine has to guess what belongs together, and the walk
    leaves out what nobody can tell.
*/
class WalkedSongs : public RunningSystem
{
protected:
    using Mix = MixerTurns::Mix;
    using Clock = std::chrono::steady_clock;

    struct State
    {
        std::string file;
        Mix mix{};
        bool isSynced = false;
        Clock::time_point savedAt{};
        int song = 0, track = 0; ///< that have handed it out
    };

    struct Track
    {
        int name = 0, number = 0, numPlugIns = 1;
        bool isSynced = false;
        State state{};            ///< what it handed out last, or else was brought
        std::string brought{};    ///< the file of the last one that it was brought
        bool isOfOpening = false; ///< it came with its song
        Clock::time_point broughtAt{};
        std::optional<State> frozen{};
        Clock::time_point frozenAt{};

        bool wasAsked() const { return state.savedAt > broughtAt; }
        void wasBrought (const State& next)
        {
            state = next;
            isSynced = next.isSynced;
            brought = next.file;
            broughtAt = Clock::now();
        }
    };

    struct SongFile
    {
        int family = 0;
        std::vector<Track> tracks{};
    };

    struct Song
    {
        int name, family;
        size_t program;
        int file = -1; ///< none yet
        std::vector<Track> tracks{}, removed{};
        Clock::time_point openedFrom{}, openedTo{}; ///< when the first and the last track of that were saved
        int openedAs = 0;                           ///< the song that has saved it
    };

    /** A state on its way to a track. */
    struct Delivery
    {
        Song* song;
        size_t track;
        State state;
    };

    /** $ZT_HOST_PROCESS plays a host that has one song at a time. */
    explicit WalkedSongs (bool tabs) : hasTabs (tabs)
    {
        if (! hasTabs)
            ::setenv ("ZT_HOST_PROCESS", "ardour;org.ardour.Ardour;7.3.0", 1);
    }

    //==================================================================================================================
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }
    template <typename Things>
    auto& anyOf (Things& things)
    {
        return things[size_t (roll (int (things.size())))];
    }

    bool tell (const Song& song, const std::string& command, const Track& track, const std::string& word = {})
    {
        return programs[song.program]->tell (command + " " + std::to_string (track.number) + " " + word);
    }

    static bool hasSync (const Song& song)
    {
        return std::any_of (song.tracks.begin(), song.tracks.end(),
                            [] (auto& track) { return track.isSynced; });
    }

    /** The two values of a mix are names of channels, such as "one-12" and "two-7". */
    static constexpr const char* marks[] = { "one-", "two-" };

    static Mix mixIn (const std::string& text)
    {
        Mix mix{ -1, -1 };
        for (size_t value = 0; value < mix.size(); ++value)
            if (const auto found = text.find (marks[value]); found != std::string::npos)
                mix[value] = std::atoi (text.c_str() + found + std::strlen (marks[value]));
        return mix;
    }

    static std::string textOf (const Mix& mix)
    {
        return std::to_string (mix[0]) + "/" + std::to_string (mix[1]);
    }

    //==================================================================================================================
    /** A busy machine may need a second question. */
    Mix getHeard()
    {
        Mix mix;
        eventually (
            [&]
            {
                MixerClient client (engine.getPort());
                mix = mixIn (client.get (input + "/Name") + client.get (secondInput + "/Name"));
                return mix[0] >= 0 && mix[1] >= 0;
            },
            soon);
        return mix;
    }

    /** Who closes a song while the mixer is away can't tell it. */
    void waitForChange() const
    {
        std::this_thread::sleep_until (std::max (Clock::now() + changingHands, startedAt + greetingTime));
    }

    void expectRightMix (const char* when)
    {
        if (turns.isLate())
        {
            waitForChange();
            eventually ([this] { return getHeard() == turns.getHeard(); }, soon);
            turns.hasCome();
        }
        EXPECT_EQ (textOf (getHeard()), textOf (turns.getHeard())) << when;
    }

    void setValue (size_t value)
    {
        MixerClient (engine.getPort())
            .set ((value == 0 ? input : secondInput) + "/Name",
                  std::string ("\"") + marks[value] + std::to_string (++numMixes) + "\"");
    }

    void mix()
    {
        const size_t value = size_t (roll (2));
        const auto own = turns.getHeard();
        setValue (value);
        turns.change (value, numMixes);
        if (! turns.isLate())
            return;

        // The song that comes back may bring its own value, but nothing of the closed one's, which may have had the same there.
        waitForChange();
        eventually ([&] { return getHeard()[1 - value] == own[1 - value]; }, soon);
        if (eventually ([&] { return getHeard() == own; }, aMoment))
            turns.change (value, own[value]);
        turns.hasCome();
        for (auto mix = searched.begin(); mix != searched.end();)
        {
            auto touched = *mix; // what was closed is kept with the touch
            touched[value] = numMixes;
            mix = isModifiedSession (touched) ? searched.erase (mix) : std::next (mix);
        }
    }

    //==================================================================================================================
    /** A new plug-in that is asked may be about to be brought a state, and so that is no save of its song yet. */
    void handOut (Song& song, Track& track)
    {
        if (! turns.isSynced (song.name))
            expectRightMix ("before a song without \"Sync\" is saved");
        const bool isNew = track.state.file.empty();
        const auto file = std::getenv ("HOME") + ("/state-" + std::to_string (++numStates));
        ASSERT_TRUE (tell (song, "save", track, file));
        const auto text = PlugInHost::textOf (file);
        track.state = { file, mixIn (text), track.isSynced, Clock::now(), song.name, track.name };
        EXPECT_EQ (text.find ("load_mixer_tree=\"1\"") != std::string::npos, track.isSynced);
        if (hasTabs && ! track.isSynced && turns.isSynced (song.name))
            return; // it may as well be another song's
        EXPECT_EQ (textOf (track.state.mix), textOf (turns.getMix (song.name)))
            << "in the state of track " << track.name;
        if (! isNew || ! turns.wasGiven (song.name))
            turns.give (song.name, track.state.mix);
    }

    void save (Song& song, bool underAnotherName = false)
    {
        const auto isDark = [] (const Track& track) { return ! track.isSynced; };
        const bool isMixedMeanwhile = roll (4) == 0 && turns.hasMixer (song.name) && ! turns.isLate()
                                      && std::none_of (song.tracks.begin(), song.tracks.end(), isDark),
                   isAskedTwice = roll (4) == 0, isSlow = isMixedMeanwhile && numMixes % 4 == 0;
        for (auto& track : song.tracks)
        {
            if (isAskedTwice)
                handOut (song, track);
            handOut (song, track);
            if (isMixedMeanwhile && &track != &song.tracks.back())
                mix();
            if (isSlow)
                std::this_thread::sleep_for (slowSave);
        }
        if (song.file < 0 || underAnotherName)
        {
            song.file = int (files.size());
            files.emplace_back();
        }
        files[size_t (song.file)] = { song.family, song.tracks };
    }

    //==================================================================================================================
    /** Hosts bring states one after the other. Of a song's, the newest mix counts. */
    void bring (const std::vector<Delivery>& deliveries)
    {
        struct Newest
        {
            Clock::time_point withSync{}, withoutSync{};
            Mix dark{};
        };
        std::map<Song*, Newest> songsNow;
        for (const auto& [song, number, state] : deliveries)
        {
            auto& track = song->tracks[number];
            auto& newest = songsNow[song];
            if (track.number == 0)
                make (*song, track);
            ASSERT_TRUE (tell (*song, "open", track, state.file));
            track.wasBrought (state);
            if (state.isSynced && state.savedAt > newest.withSync)
            {
                if (std::exchange (newest.withSync, state.savedAt) == Clock::time_point())
                    turns.open (song->name, state.mix);
                else
                    turns.openFurther (song->name, state.mix);
            }
            else if (! state.isSynced && state.savedAt > newest.withoutSync)
            {
                newest.withoutSync = state.savedAt;
                newest.dark = state.mix;
            }
            if (! hasTabs && state.isSynced && turns.hasMixer (song->name) && roll (8) == 0)
                mix();
        }
        for (const auto& [song, newest] : songsNow)
            if (! hasSync (*song))
            {
                turns.openWithoutSync (song->name, newest.dark);
                settle ("after a song was opened without \"Sync\"");
            }
    }

    /** A touch in the two seconds would be in its mix, or not. */
    void settle (const char* when)
    {
        if (turns.isLate())
            expectRightMix (when);
        std::this_thread::sleep_for (aHand);
    }

    /** Some hosts want to know first what a new plug-in has. */
    void make (Song& song, Track& track)
    {
        const bool isFirst = std::none_of (song.tracks.begin(), song.tracks.end(),
                                           [] (const auto& other) { return other.number != 0; });
        track.number = ++numSlots;
        EXPECT_TRUE (tell (song, "new", track, std::to_string (track.numPlugIns)));
        if (hasTabs || roll (8) != 0)
            return;
        Track asked{ track.name, track.number };
        if (isFirst)
            EXPECT_TRUE (tell (song, "save", asked, std::getenv ("HOME") + std::string ("/unused")));
        else
            handOut (song, asked);
    }

    /** Its tracks, still without their states. */
    std::vector<Delivery> prepare (const SongFile& file, size_t program, int number)
    {
        const auto isOpenFrom = [&] (const auto& song) { return song->file == number; };
        const bool isInUse = std::any_of (songs.begin(), songs.end(), isOpenFrom); // so this is a copy
        auto& song = *songs.emplace_back (new Song{ ++numSongs, file.family, program });
        song.file = isInUse ? -1 : number;
        std::vector<Delivery> states;
        for (const auto& track : file.tracks)
        {
            states.push_back ({ &song, song.tracks.size(), track.state });
            auto& next = song.tracks.emplace_back (Track{ track.name, 0, track.numPlugIns });
            next.isOfOpening = true;
            if (hasTabs)
                make (song, next);
        }
        song.openedFrom = states.front().state.savedAt;
        song.openedTo = states.back().state.savedAt;
        song.openedAs = states.front().state.song;
        std::shuffle (states.begin(), states.end(), random);
        return states;
    }

    void open (size_t file, size_t program)
    {
        if (hasTabs)
            std::this_thread::sleep_for (betweenSongs);
        bring (prepare (SongFile (files[file]), program, int (file)));
    }

    /** The host puts one more track into an open song, with a state that a plug-in had. */
    void join (Song& song, Track track)
    {
        track.frozen.reset();
        track.isOfOpening = false;
        track.wasBrought (track.state);
        make (song, track);
        ASSERT_TRUE (tell (song, "open", track, track.state.file));
        song.tracks.push_back (track);
        if (hasTabs && track.isSynced)
            turns.take (song.name);
        if (hasTabs)
            return;

        // With another one's state it looks like one more copy of that effect, until both are asked.
        for (auto& other : song.tracks)
            if (other.brought == track.brought)
                handOut (song, other);
    }

    void forget (Song& song)
    {
        turns.close (song.name);
        songs.erase (
            std::find_if (songs.begin(), songs.end(), [&] (const auto& s) { return s.get() == &song; }));
    }

    void close (Song& song)
    {
        if (turns.hasMixer (song.name))
            expectRightMix ("before its song is closed");
        for (const auto& track : song.tracks)
            ASSERT_TRUE (tell (song, "close", track));
        forget (song);
    }

    /** A half-lit key is lit again: another song has the mixer, and this one gets it back. */
    void clickSync (Song& song, Track& track)
    {
        const bool isOut = track.isSynced && turns.hasMixer (song.name);
        EXPECT_TRUE (tell (song, "click", track, isOut ? "lit" : track.isSynced ? "half" : "dark"));
        track.isSynced = ! isOut;
        if (! isOut)
            turns.take (song.name);
        else if (! hasSync (song))
            turns.leave (song.name);
        settle ("after \"Sync\" was put out");
    }

    //==================================================================================================================
    /** Every mix that somebody had for longer than a step is in a song or a file, or else among the modified sessions. So is what
        a save has replaced, unless the song itself was mixed on. */
    void expectNothingLost()
    {
        for (const auto& mix : std::exchange (turns.replaced, {}))
            expectCopy (mix, "was replaced by another song's");
        for (const auto& mix : std::exchange (turns.dropped, {}))
            if (known.count (mix) != 0)
                searched.insert (mix);
        for (const auto& mix : std::exchange (searched, {}))
        {
            if (isInFile (mix) || turns.outgrown.count (mix) != 0)
                continue;
            if (turns.has (mix) || turns.isLate())
                searched.insert (mix);
            else
                expectCopy (mix, "has gone with its song");
        }
        if (! turns.isLate())
            known.insert (turns.getHeard());
    }

    void expectCopy (const Mix& mix, const char* why) const
    {
        EXPECT_TRUE (thrownAway.count (mix) != 0
                     || eventually ([&] { return isModifiedSession (mix); }, 2 * greetingTime))
            << "mix " << textOf (mix) << " " << why << ", and isn't a modified session";
    }

    /** There is room for 50 modified sessions, and each mix lies there once. A user who throws them away makes room for more. */
    void tidyUp()
    {
        std::multiset<Mix> copies;
        PlugInHost::isModifiedSession ([&] (const std::string& session)
                                       { return copies.insert (mixIn (session)), false; });
        for (const auto& mix : std::set<Mix> (copies.begin(), copies.end()))
        {
            EXPECT_EQ (copies.count (mix), 1U) << "mix " << textOf (mix) << " lies there more than once";
            thrownAway.insert (mix);
        }
        juce::File (ZTFolders::preferences() + "/Modified").deleteRecursively();
    }

    static bool isModifiedSession (const Mix& mix)
    {
        return PlugInHost::isModifiedSession ([&] (const std::string& session)
                                              { return mixIn (session) == mix; });
    }

    bool isInFile (const Mix& mix) const
    {
        const auto hasMix = [&] (const Track& track) { return track.state.mix == mix; };
        return std::any_of (files.begin(), files.end(),
                            [&] (const SongFile& file)
                            { return std::any_of (file.tracks.begin(), file.tracks.end(), hasMix); });
    }

    /** Two tracks from before states had words. */
    void begin (int numPrograms)
    {
        HiddenDisplay::get();
        for (; numPrograms > 0; --numPrograms)
            programs.push_back (std::make_unique<HostProgram>());
        for (const size_t value : { 0, 1 })
        {
            setValue (value);
            turns.change (value, numMixes);
        }

        Song song{ ++numSongs, 1, 0, -1, { { ++numTracks, ++numSlots } } };
        auto& track = song.tracks[0];
        handOut (song, track);
        EXPECT_TRUE (tell (song, "close", track));
        turns.close (song.name);
        juce::MemoryBlock state;
        ASSERT_TRUE (juce::File (track.state.file).loadFileAsData (state));
        const auto xml = PlugInHost::read (PlugInHost::withSync (state));
        for (const auto* word : { "project", "instance", "save" })
            xml->removeAttribute (word);
        juce::AudioProcessor::copyXmlToBinary (*xml, state);
        ASSERT_TRUE (juce::File (track.state.file).replaceWithData (state.getData(), state.getSize()));
        track.state.isSynced = true;

        SongFile file{ 1, { track, track } };
        file.tracks[1].name = ++numTracks;
        files.push_back (file);
        open (0, 0);
        save (*songs.back());
    }

    //==================================================================================================================
    static constexpr std::chrono::milliseconds
        /** Between two tracks, where a host saves others that have much to say. */
        slowSave{ 3500 },
        /** Nobody opens two songs faster in one program. */
        betweenSongs{ 1100 },
        /** The mixer changes hands two seconds after a song was closed, also when both have the same mix. */
        changingHands{ 2500 },
        /** After a start of the mixer, who hasn't greeted by then has closed his songs. */
        greetingTime{ 5500 },
        /** Until a mix has come that has begun to, and until it is clear that another one doesn't. */
        soon{ 20000 }, aMoment{ 3000 },
        /** A hand needs as long to get from one program to the mixer. */
        aHand{ 100 };

    const bool hasTabs;
    const int seed = numberFrom ("ZT_WALK_SEED", 1);
    std::mt19937 random{ unsigned (seed) };
    int numStates = 0, numMixes = 0, numTracks = 0, numSlots = 0, numSongs = 0;

    std::vector<std::unique_ptr<HostProgram>> programs;
    std::vector<SongFile> files;
    std::vector<std::unique_ptr<Song>> songs;
    MixerTurns turns;
    Clock::time_point startedAt{};
    std::set<Mix> known, searched, thrownAway;
};
