// A random walk over what people do with songs in recording programs, judged by the rule in MixerTurns.h. It takes
// $ZT_WALK_STEPS steps from $ZT_WALK_SEED on, with up to $ZT_WALK_SONGS open songs in $ZT_WALK_PROGRAMS programs. Now and then
// it pauses for $ZT_WALK_PAUSE ms.

#include "MixerTurns.h"
#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/HiddenDisplay.h"
#include "support/HostProgram.h"
#include "support/NumberFrom.h"

#include <optional>
#include <random>
#include <set>

namespace
{
using Mix = MixerTurns::Mix;
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

/** Hosts give back what they have just had, and open a song's tracks one right after the other. So who does the same with a song
    beside another one can't be told from them. */
constexpr auto oneMoment = 10s, oneSave = 5s;

/** Between two tracks, where a host saves others that have much to say. */
constexpr auto slowSave = 3500ms;

/** Nobody opens two songs faster. */
constexpr auto betweenSongs = 1100ms;

/** The mixer changes hands two seconds after a song was closed, also when both have the same mix. */
constexpr auto changingHands = 2500ms;

/** After a start of the mixer, who hasn't greeted by then has closed his songs. */
constexpr auto greetingTime = 5500ms;

/** For how long a host switches off what it freezes, at least. */
constexpr auto oneFreeze = 1200ms;

/** Nobody reverts a song faster after that: its states would look like those of unfrozen tracks. */
constexpr auto afterFreeze = 3s;

struct State
{
    std::string file;
    Mix mix{};
    bool isSynced = false;
    Clock::time_point savedAt{};
};

struct Track
{
    int name = 0, number = 0, numPlugIns = 1;
    bool isSynced = false;
    State state{};         ///< what it handed out last, or else was brought
    std::string brought{}; ///< the file of the last one that it was brought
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
};

/** The two values of a mix are names of channels, such as "one-12" and "two-7". */
constexpr const char* marks[] = { "one-", "two-" };

Mix mixIn (const std::string& text)
{
    Mix mix{ -1, -1 };
    for (size_t value = 0; value < mix.size(); ++value)
        if (const auto found = text.find (marks[value]); found != std::string::npos)
            mix[value] = std::atoi (text.c_str() + found + std::strlen (marks[value]));
    return mix;
}

std::string textOf (const Mix& mix) { return std::to_string (mix[0]) + "/" + std::to_string (mix[1]); }

class ProjectWalk : public RunningSystem
{
protected:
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

    Mix getHeard()
    {
        MixerClient client (engine.getPort());
        return mixIn (client.get (input + "/Name") + client.get (secondInput + "/Name"));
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
            eventually ([this] { return getHeard() == turns.getHeard(); }, 20s);
            turns.hasCome();
        }
        EXPECT_EQ (textOf (getHeard()), textOf (turns.getHeard())) << when;
    }

    //==================================================================================================================
    void mix()
    {
        const size_t value = size_t (roll (2));
        const auto own = turns.getHeard();
        const auto name = std::string ("\"") + marks[value] + std::to_string (++numMixes) + "\"";
        MixerClient (engine.getPort()).set ((value == 0 ? input : secondInput) + "/Name", name);
        turns.change (value, numMixes);
        if (! turns.isLate())
            return;

        // The song that comes back may bring its own value, but nothing of the closed one's.
        waitForChange();
        eventually ([&] { return getHeard()[1 - value] == own[1 - value]; }, 20s);
        if (eventually ([&] { return getHeard() == own; }, 3s)) // the closed one may have had the same there
            turns.change (value, own[value]);
        turns.hasCome();
        for (auto mix = searched.begin(); mix != searched.end();)
        {
            auto touched = *mix; // what was closed is kept with the touch
            touched[value] = numMixes;
            mix = isModifiedSession (touched) ? searched.erase (mix) : std::next (mix);
        }
    }

    void handOut (Song& song, Track& track)
    {
        if (! turns.isSynced (song.name))
            expectRightMix ("before a song without \"Sync\" is saved");
        const auto file = std::getenv ("HOME") + ("/state-" + std::to_string (++numStates));
        ASSERT_TRUE (tell (song, "save", track, file));
        const auto text = PlugInHost::textOf (file);
        track.state = { file, mixIn (text), track.isSynced, Clock::now() };
        EXPECT_EQ (text.find ("load_mixer_tree=\"1\"") != std::string::npos, track.isSynced);
        if (track.isSynced || ! turns.isSynced (song.name))
            EXPECT_EQ (textOf (track.state.mix), textOf (turns.getMix (song.name)))
                << "in the state of track " << track.name;
    }

    void save (Song& song, bool underAnotherName = false)
    {
        const bool isMixedMeanwhile = roll (4) == 0 && turns.hasMixer (song.name) && ! turns.isLate(),
                   isAskedTwice = roll (4) == 0, isSlow = isMixedMeanwhile && numMixes % 4 == 0;
        for (auto& track : song.tracks)
        {
            if (isAskedTwice)
                handOut (song, track);
            handOut (song, track);
            saved.insert (track.state.mix);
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
    /** A host brings states one after the other. The newest mix counts. */
    void bring (Song& song, const std::vector<std::pair<Track*, State>>& states)
    {
        Clock::time_point newest{};
        for (const auto& [track, state] : states)
        {
            ASSERT_TRUE (tell (song, "open", *track, state.file));
            track->wasBrought (state);
            if (state.isSynced && state.savedAt > newest)
            {
                turns.load (song.name, state.mix);
                newest = state.savedAt;
            }
        }
        if (! hasSync (song))
            leave (song);
    }

    /** A touch in the two seconds would be in its mix, or not. */
    void leave (Song& song)
    {
        turns.leave (song.name);
        if (turns.isLate())
            expectRightMix ("after \"Sync\" was put out");
    }

    static bool hasSync (const Song& song)
    {
        return std::any_of (song.tracks.begin(), song.tracks.end(),
                            [] (auto& track) { return track.isSynced; });
    }

    void open (size_t whichFile, size_t program)
    {
        std::this_thread::sleep_for (betweenSongs);
        const auto file = files[whichFile];
        auto& song = *songs.emplace_back (new Song{ ++numSongs, file.family, program, int (whichFile) });
        std::vector<std::pair<Track*, State>> states;
        for (const auto& track : file.tracks)
            song.tracks.push_back ({ track.name, ++numSlots, track.numPlugIns });
        for (size_t i = 0; i < file.tracks.size(); ++i)
        {
            ASSERT_TRUE (tell (song, "new", song.tracks[i], std::to_string (song.tracks[i].numPlugIns)));
            states.emplace_back (&song.tracks[i], file.tracks[i].state);
        }
        song.openedFrom = states.front().second.savedAt;
        song.openedTo = states.back().second.savedAt;
        std::shuffle (states.begin(), states.end(), random);
        bring (song, states);
    }

    /** The host puts one more track into an open song, with a state that its plug-in had. */
    void join (Song& song, Track track)
    {
        track.number = ++numSlots;
        track.frozen.reset();
        track.wasBrought (track.state);
        ASSERT_TRUE (tell (song, "new", track, std::to_string (track.numPlugIns)));
        ASSERT_TRUE (tell (song, "open", track, track.state.file));
        song.tracks.push_back (track);
        if (track.isSynced)
            turns.take (song.name);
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

    /** What nobody can tell: the file is opened beside a song that has just had its states, or that misses a track of it. */
    bool isGuess (const SongFile& file) const
    {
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

    //==================================================================================================================
    std::string openBeside()
    {
        const auto file = size_t (roll (int (files.size())));
        if (songs.size() >= maxSongs || isGuess (files[file]))
            return "opens nothing";
        open (file, size_t (roll (int (programs.size()))));
        return "opens file " + std::to_string (file) + " in program "
               + std::to_string (songs.back()->program);
    }

    /** Where the program's song has no "Sync", the new plug-in may as well be that one's. */
    std::string beginSong()
    {
        const auto program = size_t (roll (int (programs.size())));
        const bool isGuess =
            std::any_of (songs.begin(), songs.end(),
                         [&] (const auto& song) { return song->program == program && ! hasSync (*song); });
        if (isGuess || songs.size() >= maxSongs || ! HiddenDisplay::get().isRunning())
            return "begins nothing";
        expectRightMix ("before a song is begun");
        const int name = ++numSongs;
        auto& song = *songs.emplace_back (new Song{ name, name, program });
        auto& track = song.tracks.emplace_back (Track{ ++numTracks, ++numSlots, 1 + roll (3) });
        EXPECT_TRUE (tell (song, "new", track, std::to_string (track.numPlugIns)));
        clickSync (song, track);
        return "begins a song";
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

    std::string remove (Song& song, Track& track)
    {
        const auto others = std::count_if (song.tracks.begin(), song.tracks.end(),
                                           [&] (const auto& t) { return &t != &track && t.isSynced; });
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
        if (song.removed.empty() || ! hasSync (song))
            return "undoes nothing";
        const auto track = song.removed.back();
        song.removed.pop_back();
        join (song, track);
        return "brings a removed track back";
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
        if (roll (2) == 0
            && std::equal (song.tracks.begin(), song.tracks.end(), tracks.begin(), tracks.end(), isSame))
        {
            std::this_thread::sleep_until (unfrozenAt + afterFreeze);
            std::vector<std::pair<Track*, State>> states;
            for (size_t i = 0; i < tracks.size(); ++i)
                states.emplace_back (&song.tracks[i], tracks[i].state);
            std::shuffle (states.begin(), states.end(), random);
            bring (song, states);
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

    /** A half-lit key is lit again: another song has the mixer, and this one gets it back. */
    void clickSync (Song& song, Track& track)
    {
        const bool isOut = track.isSynced && turns.hasMixer (song.name);
        EXPECT_TRUE (tell (song, "click", track, isOut ? "lit" : track.isSynced ? "half" : "dark"));
        track.isSynced = ! isOut;
        if (! isOut)
            turns.take (song.name);
        else if (! hasSync (song))
            leave (song);
        std::this_thread::sleep_for (100ms); // a hand needs as long to get to the mixer
    }

    std::string click (Song& song, Track& track)
    {
        if (track.frozen.has_value() || ! HiddenDisplay::get().isRunning())
            return "clicks nothing";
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
        if (std::count_if (songs.begin(), songs.end(),
                           [&] (const auto& other) { return other->program == song.program; })
            > 1)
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
        };
        int sides = 0;
        for (const auto& [weight, take] : steps)
            sides += weight;
        auto* next = steps;
        for (int number = roll (sides) - next->first; number >= 0; number -= next->first)
            ++next;
        auto& song = *anyOf (songs);
        const auto who = "song " + std::to_string (song.name) + " ";
        return who + next->second (song, anyOf (song.tracks));
    }

    //==================================================================================================================
    /** Every mix that somebody had for longer than a step is in a song or its file, or else among the modified sessions. */
    void expectNothingLost()
    {
        for (const auto& mix : std::exchange (turns.dropped, {}))
            if (known.count (mix) != 0)
                searched.insert (mix);
        for (const auto& mix : std::exchange (searched, {}))
        {
            if (saved.count (mix) != 0)
                continue;
            if (turns.has (mix) || turns.isLate())
                searched.insert (mix);
            else
                EXPECT_TRUE (eventually ([&] { return isModifiedSession (mix); }, 2 * greetingTime))
                    << "mix " << textOf (mix) << " is lost";
        }
        if (! turns.isLate())
            known.insert (turns.getHeard());
    }

    static bool isModifiedSession (const Mix& mix)
    {
        return PlugInHost::isModifiedSession ([&] (const std::string& session)
                                              { return mixIn (session) == mix; });
    }

    /** Two tracks from before states had words. */
    void begin()
    {
        for (int value = 0; value < 2; ++value)
            MixerClient (engine.getPort())
                .set ((value == 0 ? input : secondInput) + "/Name",
                      std::string ("\"") + marks[value] + std::to_string (++numMixes) + "\"");
        turns.change (0, 1);
        turns.change (1, 2);

        Song song{ ++numSongs, 1, 0, -1, { { ++numTracks, ++numSlots } } };
        auto& track = song.tracks[0];
        handOut (song, track);
        EXPECT_TRUE (tell (song, "close", track));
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

    const size_t maxSongs = size_t (numberFrom ("ZT_WALK_SONGS", 3));
    const int seed = numberFrom ("ZT_WALK_SEED", 1), pauseMs = numberFrom ("ZT_WALK_PAUSE", 0);
    std::mt19937 random{ unsigned (seed) };
    int numStates = 0, numMixes = 0, numTracks = 0, numSlots = 0, numSongs = 0;

    std::vector<std::unique_ptr<HostProgram>> programs;
    std::vector<SongFile> files;
    std::vector<std::unique_ptr<Song>> songs;
    MixerTurns turns;
    Clock::time_point startedAt{}, unfrozenAt{};
    std::set<Mix> known, saved, searched;
};
} // namespace

TEST_F (ProjectWalk, EachSongKeepsItsOwnMix)
{
    HiddenDisplay::get();
    for (int left = numberFrom ("ZT_WALK_PROGRAMS", 2); left > 0; --left)
        programs.push_back (std::make_unique<HostProgram>());
    begin();
    std::string story;
    for (int left = numberFrom ("ZT_WALK_STEPS", 40); left > 0 && ! HasFailure(); --left)
    {
        if (roll (20) == 0)
            std::this_thread::sleep_for (std::chrono::milliseconds (pauseMs));
        story += step() + "\n";
        if (! turns.isLate() || roll (2) == 0)
            expectRightMix ("after a step");
        expectNothingLost();
    }
    EXPECT_FALSE (HasFailure()) << "seed " << seed << ":\n" << story;
    programs.clear();
}
