// A random walk over what people do with songs in recording programs, judged by the rule in MixerTurns.h. It takes
// $ZT_WALK_STEPS steps from $ZT_WALK_SEED on, with up to $ZT_WALK_SONGS open songs in $ZT_WALK_PROGRAMS programs. Now and then
// it pauses for $ZT_WALK_PAUSE ms.

#include "WalkedSongs.h"

namespace
{
using namespace std::chrono_literals;

/** Hosts give back what they have just had, and open a song's tracks one right after the other. So who does the same with a song
    beside another one can't be told from them, where a program has several. */
constexpr auto oneMoment = 10s, oneSave = 5s;

/** For how long a host switches off what it freezes, at least. */
constexpr auto oneFreeze = 1200ms;

/** Nobody brings a track another state faster after that: it would look like an unfrozen one's. */
constexpr auto afterFreeze = 3s;

class ProjectWalk : public WalkedSongs
{
protected:
    explicit ProjectWalk (bool tabs = true) : WalkedSongs (tabs) {}

    /** What nobody can tell: the file is opened beside a song that has just had its states, or that misses a track of it. */
    bool isGuess (const SongFile& file) const
    {
        if (! hasTabs)
            return false;
        const auto wasSavedWith = [] (const Track& track, const Song& song)
        {
            const auto time = track.state.savedAt;
            return time > song.openedFrom - oneSave && time < song.openedTo + oneSave;
        };
        for (const auto& song : songs)
            for (const auto& track : file.tracks)
            {
                const auto isIn = [&track] (const std::vector<Track>& others, auto&& condition)
                {
                    return std::any_of (others.begin(), others.end(),
                                        [&] (const auto& other) { return condition (track, other); });
                };
                const auto wasJustHad = [] (const Track& a, const Track& b)
                {
                    return (a.state.file == b.state.file && b.wasAsked())
                           || (a.state.file == b.brought && Clock::now() - b.broughtAt < oneMoment);
                };
                const auto hasSameState = [] (const Track& a, const Track& b)
                { return a.state.file == b.state.file; };
                const auto hasSameName = [] (const Track& a, const Track& b) { return a.name == b.name; };
                if (isIn (song->tracks, wasJustHad) || isIn (song->removed, hasSameState)
                    || (song->family == file.family && ! isIn (song->tracks, hasSameName)
                        && wasSavedWith (track, *song)))
                    return true;
            }
        return false;
    }

    /** Where the next song can be opened or begun; none when all have theirs. */
    std::optional<size_t> findProgram()
    {
        std::vector<size_t> free;
        for (size_t program = 0; program < programs.size(); ++program)
            if (hasTabs || countSongs (program) == 0)
                free.push_back (program);
        if (songs.size() >= maxSongs || free.empty())
            return std::nullopt;
        return anyOf (free);
    }

    long countSongs (size_t program) const
    {
        return std::count_if (songs.begin(), songs.end(),
                              [&] (const auto& song) { return song->program == program; });
    }

    //==================================================================================================================
    std::string openBeside()
    {
        const auto file = size_t (roll (int (files.size())));
        const auto program = findProgram();
        if (! program.has_value() || isGuess (files[file]))
            return "opens nothing";
        open (file, *program);
        return "opens file " + std::to_string (file) + " in program " + std::to_string (*program);
    }

    /** Their tracks come one among the other. */
    std::string openTwo()
    {
        const auto program = findProgram();
        if (! program.has_value())
            return "opens nothing";
        const auto file = size_t (roll (int (files.size()))), other = size_t (roll (int (files.size())));
        auto states = prepare (files[file], *program, int (file));
        const auto second = findProgram();
        if (second.has_value())
        {
            const auto more = prepare (files[other], *second, int (other));
            states.insert (states.end(), more.begin(), more.end());
            std::shuffle (states.begin(), states.end(), random);
        }
        bring (states);
        return "opens file " + std::to_string (file)
               + (second.has_value() ? " and file " + std::to_string (other) + " at once" : "");
    }

    /** Where one of the program's songs has no "Sync", the new plug-in may as well be that one's. */
    std::string beginSong()
    {
        const auto program = findProgram();
        const bool isGuess =
            std::any_of (songs.begin(), songs.end(),
                         [&] (const auto& song) { return song->program == program && ! hasSync (*song); });
        if (! program.has_value() || isGuess || ! HiddenDisplay::get().isRunning())
            return "begins nothing";
        expectRightMix ("before a song is begun");
        const int name = ++numSongs;
        auto& song = *songs.emplace_back (new Song{ name, name, *program });
        auto& track = song.tracks.emplace_back (Track{ ++numTracks, ++numSlots, 1 + roll (3) });
        EXPECT_TRUE (tell (song, "new", track, std::to_string (track.numPlugIns)));
        turns.begin (name);
        if (! hasTabs)
            handOut (song, track); // hosts note it for their "Undo"
        if (! hasTabs && roll (2) == 0)
            return "begins a song without \"Sync\" in program " + std::to_string (*program);
        clickSync (song, track);
        return "begins a song in program " + std::to_string (*program);
    }

    std::string copy (Song& song, Track& track)
    {
        if (! track.wasAsked() || roll (2) == 0)
            handOut (song, track);
        if (roll (2) == 0)
            mix();
        auto pasted = track;
        pasted.name = ++numTracks;
        join (song, pasted);
        return "copies a track";
    }

    /** From a song's file into this one. One with "Sync" would decide about a song that has none. What another version of this song
        has, and this one hasn't, looks like a track that comes late. */
    std::string takeOver (Song& song)
    {
        auto track = anyOf (anyOf (files).tracks);
        const bool isLate =
            track.state.song == song.openedAs
            && std::none_of (song.tracks.begin(), song.tracks.end(),
                             [&] (const auto& other) { return other.name == track.state.track; });
        if (isLate || (track.state.isSynced && ! hasSync (song)))
            return "takes nothing over";
        track.name = ++numTracks;
        join (song, track);
        return "takes a track over with " + textOf (track.state.mix);
    }

    /** A plug-in that never had a state looks like that of a track which comes. */
    std::string usePreset (Song& song, Track& track)
    {
        const auto& state = anyOf (anyOf (files).tracks).state;
        if (track.frozen.has_value() || track.brought.empty() || ! state.isSynced)
            return "uses no preset";
        std::this_thread::sleep_until (unfrozenAt + afterFreeze);
        bring ({ { &song, size_t (&track - song.tracks.data()), state } });
        return "uses a preset with " + textOf (state.mix);
    }

    /** A song without "Sync" gets no other mixer when its tracks go, and neither does one that keeps it on another track. */
    std::string remove (Song& song, Track& track)
    {
        const bool isDark = ! hasTabs && ! hasSync (song);
        const auto others =
            std::count_if (song.tracks.begin(), song.tracks.end(),
                           [&] (const auto& t) { return &t != &track && (t.isSynced || isDark); });
        if (others == 0)
            return "removes nothing";
        if (track.state.file.empty() || roll (2) == 0)
            handOut (song, track);
        EXPECT_TRUE (tell (song, "close", track));
        song.removed.push_back (track);
        song.tracks.erase (song.tracks.begin() + (&track - song.tracks.data()));
        return "removes a track";
    }

    std::string undoRemoval (Song& song)
    {
        if (song.removed.empty() || (! hasSync (song) && (hasTabs || song.removed.back().state.isSynced)))
            return "undoes nothing";
        const auto track = song.removed.back();
        song.removed.pop_back();
        join (song, track);
        return "brings a removed track back";
    }

    /** "Undo" brings the last tracks into a program that has none of ours any more: the song is opened again. */
    std::string undoRemovalOfAll (Song& song)
    {
        if (! hasSync (song))
            return "removes nothing";
        for (auto& track : song.tracks)
            handOut (song, track);
        const SongFile last{ song.family, song.tracks };
        const auto program = song.program;
        const int file = song.file;
        close (song);
        bring (prepare (last, program, file));
        return "removes all tracks and brings them back";
    }

    /** Some programs give living plug-ins their former states, others make all anew. */
    std::string revert (Song& song)
    {
        if (song.file < 0)
            return "reverts nothing";
        const auto file = size_t (song.file);
        const auto& tracks = files[file].tracks;
        const auto isSame = [] (const Track& now, const Track& then)
        { return now.name == then.name && ! now.frozen.has_value(); };
        if (hasTabs && roll (2) == 0
            && std::equal (song.tracks.begin(), song.tracks.end(), tracks.begin(), tracks.end(), isSame))
        {
            std::this_thread::sleep_until (unfrozenAt + afterFreeze);
            std::vector<Delivery> states;
            for (size_t i = 0; i < tracks.size(); ++i)
                states.push_back ({ &song, i, tracks[i].state });
            std::shuffle (states.begin(), states.end(), random);
            bring (states);
            return "reverts";
        }
        const auto program = song.program;
        close (song);
        if (isGuess (files[file]))
            return "closes, and opens nothing";
        open (file, program);
        return "closes and opens again";
    }

    /** As a host that frees the processor: it plays a recording of the track meanwhile. */
    std::string freeze (Song& song, Track& track)
    {
        if (! track.frozen.has_value())
        {
            handOut (song, track);
            track.frozen = track.state;
            track.frozenAt = Clock::now();
            EXPECT_TRUE (tell (song, "off", track));
            return "freezes a track";
        }
        std::this_thread::sleep_until (track.frozenAt + oneFreeze);
        EXPECT_TRUE (tell (song, "on", track));
        EXPECT_TRUE (tell (song, "open", track, track.frozen->file));
        track.frozen.reset();
        unfrozenAt = Clock::now();
        return "unfreezes a track";
    }

    /** In a song that was opened without "Sync", a track that has come since has another mix, or none. */
    std::string click (Song& song, Track& track)
    {
        if (track.frozen.has_value() || (turns.isResting (song.name) && ! track.isOfOpening)
            || ! HiddenDisplay::get().isRunning())
            return "clicks nothing";
        if (turns.isResting (song.name)) // a new mixer still waits for those that have gone
            std::this_thread::sleep_until (startedAt + greetingTime);
        expectRightMix ("before a click");
        clickSync (song, track);
        if (roll (2) == 0)
        {
            expectRightMix ("between two clicks");
            clickSync (song, track);
            return "clicks \"Sync\" twice";
        }
        return "clicks \"Sync\"";
    }

    /** A new plug-in belongs to its program's song, and nobody can tell which one that is if there are several. */
    std::string addTrack (Song& song)
    {
        if (countSongs (song.program) > 1)
            return "adds nothing";
        Track track{ ++numTracks, ++numSlots, 1 + roll (3) };
        EXPECT_TRUE (tell (song, "new", track, std::to_string (track.numPlugIns)));
        handOut (song, track); // hosts note it for their "Undo"
        song.tracks.push_back (track);
        return "adds a track with a new plug-in";
    }

    std::string restartMixer()
    {
        const bool isMixed = roll (2) == 0;
        if (isMixed)
            mix();
        EXPECT_TRUE (engine.stop());
        EXPECT_TRUE (engine.start());
        startedAt = Clock::now();
        return isMixed ? "mixes and restarts the mixer" : "restarts the mixer";
    }

    std::string endProgram()
    {
        expectRightMix ("before a program ends");
        auto& program = anyOf (programs);
        const auto number = size_t (&program - programs.data());
        const bool isKilled = roll (2) == 0;
        if (isKilled)
            program->kill();
        program = std::make_unique<HostProgram>();
        std::vector<Song*> closed;
        for (const auto& song : songs)
            if (song->program == number)
                closed.insert (turns.hasMixer (song->name) ? closed.end() : closed.begin(), song.get());
        for (auto* song : closed)
            forget (*song); // none of them gets the mixer for a moment
        return (isKilled ? "kills program " : "ends program ") + std::to_string (number);
    }

    std::string step()
    {
        if (songs.empty())
            return openBeside();
        using Step = std::function<std::string (Song&, Track&)>;
        const int ofOneSong = hasTabs ? 0 : 1;
        const std::pair<int, Step> steps[] = {
            { 8, [this] (Song&, Track&) { return mix(), "mixes " + std::to_string (numMixes); } },
            { 5, [this] (Song& song, Track&) { return save (song), "saves"; } },
            { 2, [this] (Song& song, Track&) { return save (song, true), "saves under another name"; } },
            { 5, [this] (Song&, Track&) { return openBeside(); } },
            { 2, [this] (Song&, Track&) { return beginSong(); } },
            { 4, [this] (Song& song, Track&) { return close (song), "closes a song"; } },
            { 2, [this] (Song& song, Track&) { return revert (song); } },
            { 2, [this] (Song& song, Track& track) { return copy (song, track); } },
            { 2, [this] (Song& song, Track& track) { return remove (song, track); } },
            { 2, [this] (Song& song, Track&) { return undoRemoval (song); } },
            { 1, [this] (Song& song, Track&) { return addTrack (song); } },
            { 2, [this] (Song& song, Track& track) { return freeze (song, track); } },
            { 2, [this] (Song& song, Track& track) { return click (song, track); } },
            { 1, [this] (Song&, Track&) { return restartMixer(); } },
            { 1, [this] (Song&, Track&) { return endProgram(); } },
            { 2 * ofOneSong, [this] (Song&, Track&) { return openTwo(); } },
            { 1 * ofOneSong, [this] (Song& song, Track&) { return undoRemovalOfAll (song); } },
            { 3 * ofOneSong, [this] (Song& song, Track&) { return takeOver (song); } },
            { 1 * ofOneSong, [this] (Song& song, Track& track) { return usePreset (song, track); } },
        };
        int sides = 0;
        for (const auto& [weight, take] : steps)
            sides += weight;
        auto* next = steps;
        for (int number = roll (sides) - next->first; number >= 0; number -= next->first)
            ++next;
        auto& song = *anyOf (songs);
        const auto who = "song " + std::to_string (song.name) + " in program " + std::to_string (song.program)
                         + (turns.hasMixer (song.name) ? ", which has the mixer, "
                            : hasSync (song)           ? " "
                                                       : ", without \"Sync\", ");
        return who + next->second (song, anyOf (song.tracks));
    }

    void walk()
    {
        begin (numberFrom ("ZT_WALK_PROGRAMS", hasTabs ? 2 : 3));
        std::string story;
        int number = 0, tidiedAt = 0;
        for (const int last = numberFrom ("ZT_WALK_STEPS", 40); number < last && ! HasFailure(); ++number)
        {
            if (roll (20) == 0)
                std::this_thread::sleep_for (std::chrono::milliseconds (pauseMs));
            story += std::to_string (number) + ": " + step() + " -> " + textOf (turns.getHeard()) + "\n";
            if (! turns.isLate() || roll (2) == 0)
                expectRightMix ("after a step");
            expectNothingLost();
            if (number - tidiedAt >= 40 && ! turns.isLate())
            {
                tidyUp();
                tidiedAt = number;
            }
        }
        if (! HasFailure())
            tidyUp();
        EXPECT_FALSE (HasFailure()) << "seed " << seed << ", step " << number << ":\n" << story;
        programs.clear();
    }

    const size_t maxSongs = size_t (numberFrom ("ZT_WALK_SONGS", 3));
    const int pauseMs = numberFrom ("ZT_WALK_PAUSE", 0);
    Clock::time_point unfrozenAt{};
};

class ProgramsWithOneSong : public ProjectWalk
{
protected:
    ProgramsWithOneSong() : ProjectWalk (false) {}
};
} // namespace

TEST_F (ProjectWalk, EachSongKeepsItsOwnMix) { walk(); }
TEST_F (ProgramsWithOneSong, HaveTheirOwnMix) { walk(); }
