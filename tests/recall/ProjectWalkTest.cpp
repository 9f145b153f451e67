// A random walk over what people do with songs in recording programs, beside a model that knows each song's mix. It takes
// $ZT_WALK_STEPS steps from $ZT_WALK_SEED on, with up to $ZT_WALK_SONGS open songs in $ZT_WALK_PROGRAMS programs. Now and then
// it pauses for $ZT_WALK_PAUSE ms.

#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/HostProgram.h"
#include "support/NumberFrom.h"

#include <random>

namespace
{
juce::MemoryBlock read (const std::string& file)
{
    juce::MemoryBlock data;
    juce::File (file).loadFileAsData (data);
    return data;
}

struct Track
{
    int name, slot;
    std::string state; ///< the file with the last one that it handed out
};

struct SongFile
{
    int family;
    std::vector<Track> tracks;
    int mix;
};

struct Song
{
    SongFile saved;
    size_t program;
    std::vector<Track> tracks;
    std::vector<Track> removed;
    int mix;   ///< what it has
    int known; ///< what its program knows of that
};

class ProjectWalk : public RunningSystem
{
protected:
    int roll (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); }
    template <typename Things>
    auto& anyOf (Things& things)
    {
        return things[size_t (roll (int (things.size())))];
    }

    std::string nextState()
    {
        return std::string (std::getenv ("HOME")) + "/state-" + std::to_string (++numStates);
    }
    bool tell (const Song& song, const std::string& command, const Track& track, const std::string& file = {})
    {
        return programs[song.program]->tell (command + " " + std::to_string (track.slot) + " " + file);
    }

    static int mixIn (const std::string& state)
    {
        const auto data = read (state);
        const std::string text (data.begin(), data.getSize());
        const auto found = text.find ("mix-");
        return found != std::string::npos ? std::atoi (text.c_str() + found + 4) : -1;
    }
    int mixNow()
    {
        const auto name = MixerClient (engine.getPort()).get (input + "/Name");
        return name.size() > 5 ? std::atoi (name.c_str() + 5) : -1;
    }

    //==================================================================================================================
    void mix()
    {
        const auto name = "\"mix-" + std::to_string (++numMixes) + "\"";
        MixerClient (engine.getPort()).set (input + "/Name", name);
        if (front != nullptr)
            front->mix = numMixes;
    }

    /** The song's mixer is the one that is heard. Its own program keeps what is replaced, another one can't. */
    void bringToFront (Song& song, int mix)
    {
        if (front != nullptr && front != &song && front->program != song.program)
            front->mix = front->known;
        front = &song;
        song.mix = song.known = mix;
    }

    void handOut (Song& song, Track& track)
    {
        track.state = nextState();
        ASSERT_TRUE (tell (song, "save", track, track.state));
        song.known = song.mix;
        EXPECT_EQ (mixIn (track.state), song.mix) << "in the state of track " << track.name;
    }

    void save (Song& song)
    {
        const bool isMixedMeanwhile = roll (4) == 0, isAskedTwice = roll (4) == 0;
        for (auto& track : song.tracks)
        {
            if (isAskedTwice)
                handOut (song, track);
            handOut (song, track);
            if (isMixedMeanwhile && &song == front && &track != &song.tracks.back())
                mix();
        }
        song.saved.tracks = song.tracks;
        song.saved.mix = song.mix;
    }

    void open (Song& song, Track track, const std::string& state)
    {
        track.slot = ++numSlots;
        ASSERT_TRUE (tell (song, "open", track, state));
        song.tracks.push_back (track);
        bringToFront (song, mixIn (state));
        EXPECT_EQ (mixNow(), song.mix) << "after a track was opened";
    }

    void open (const SongFile& file, size_t program)
    {
        auto& song = *songs.emplace_back (new Song{ file, program, {}, {}, 0, 0 });
        for (const auto& track : file.tracks)
            open (song, { track.name, 0, {} }, track.state);
        EXPECT_EQ (mixNow(), file.mix) << "after a song was opened";
    }

    void close (Song& song)
    {
        for (const auto& track : song.tracks)
            ASSERT_TRUE (tell (song, "close", track));
        if (front == &song)
            front = nullptr;
        songs.erase (
            std::find_if (songs.begin(), songs.end(), [&] (const auto& s) { return s.get() == &song; }));
    }

    /** What nobody can tell: a song is opened beside itself right after it was saved, or beside another version of it that has
        none of its tracks any more. */
    bool isGuess (const SongFile& file, size_t program) const
    {
        for (const auto& song : songs)
        {
            if (song->program != program || song->saved.family != file.family)
                continue;
            bool hasCommonTrack = false;
            for (const auto& track : file.tracks)
                for (const auto& living : song->tracks)
                {
                    hasCommonTrack = hasCommonTrack || track.name == living.name;
                    if (track.state == living.state)
                        return true;
                }
            if (! hasCommonTrack)
                return true;
        }
        return false;
    }

    //==================================================================================================================
    std::string step()
    {
        auto& song = *anyOf (songs);
        auto& track = anyOf (song.tracks);
        switch (roll (12))
        {
            case 0:
            case 1:
                mix();
                return "mixes " + std::to_string (numMixes);
            case 2:
            case 3:
                save (song);
                return "saves";
            case 4:
                files.push_back (song.saved);
                save (song);
                return "saves under another name";
            case 5:
            case 6:
                return openBeside();
            case 7:
                if (track.state.empty() || roll (2) == 0)
                    handOut (song, track);
                open (song, { ++numTracks, 0, {} }, std::string (track.state));
                return "copies a track";
            case 8:
                return remove (song, track);
            case 9:
                return undoRemoval (song);
            case 10:
                return revert (song);
            default:
                return songs.size() > 1 ? (close (song), "closes a song") : openAllAnew();
        }
    }

    std::string openBeside()
    {
        const auto program = size_t (roll (int (programs.size())));
        const auto& file = anyOf (files);
        if (songs.size() >= maxSongs || isGuess (file, program))
            return "opens nothing";
        open (SongFile (file), program);
        return "opens a song beside";
    }

    std::string remove (Song& song, Track& track)
    {
        if (song.tracks.size() == 1)
            return "removes nothing";
        if (track.state.empty() || roll (2) == 0)
            handOut (song, track);
        EXPECT_TRUE (tell (song, "close", track));
        song.removed.push_back (track);
        song.tracks.erase (song.tracks.begin() + (&track - song.tracks.data()));
        return "removes a track";
    }

    std::string undoRemoval (Song& song)
    {
        if (song.removed.empty())
            return "undoes nothing";
        const auto track = song.removed.back();
        song.removed.pop_back();
        open (song, track, track.state);
        return "brings a removed track back";
    }

    /** Some programs give living plug-ins their former states, others make all anew. */
    std::string revert (Song& song)
    {
        const auto haveSameNames = [] (const Track& a, const Track& b) { return a.name == b.name; };
        if (roll (2) == 0
            && std::equal (song.tracks.begin(), song.tracks.end(), song.saved.tracks.begin(),
                           song.saved.tracks.end(), haveSameNames))
        {
            for (size_t i = 0; i < song.tracks.size(); ++i)
            {
                EXPECT_TRUE (tell (song, "open", song.tracks[i], song.saved.tracks[i].state));
                bringToFront (song, mixIn (song.saved.tracks[i].state));
            }
            EXPECT_EQ (mixNow(), song.saved.mix);
            return "reverts";
        }
        const auto file = song.saved;
        const auto program = song.program;
        close (song);
        if (! isGuess (file, program))
            open (file, program);
        else if (songs.empty())
            return openAllAnew();
        return "closes and opens again";
    }

    std::string openAllAnew()
    {
        while (! songs.empty())
        {
            files.push_back (songs.back()->saved);
            close (*songs.back());
        }
        for (int left = 1 + roll (int (maxSongs)); left > 0; --left)
            openBeside();
        return "opens all anew";
    }

    /** Two tracks from before the names came. */
    void begin()
    {
        Song song{ {}, 0, { { ++numTracks, 0, {} } }, {}, 0, 0 };
        mix();
        song.mix = numMixes;
        handOut (song, song.tracks[0]);
        const auto xml = PlugInHost::read (PlugInHost::withSync (read (song.tracks[0].state)));
        EXPECT_TRUE (tell (song, "close", song.tracks[0]));
        for (const auto* name : { "project", "instance", "save" })
            xml->removeAttribute (name);
        juce::MemoryBlock old;
        juce::AudioProcessor::copyXmlToBinary (*xml, old);
        ASSERT_TRUE (juce::File (song.tracks[0].state).replaceWithData (old.getData(), old.getSize()));
        song.tracks.push_back (song.tracks[0]);
        song.tracks[1].name = ++numTracks;
        open ({ numTracks, song.tracks, song.mix }, 0);
        files.push_back (songs.back()->saved);
        save (*songs.back());
        files.back() = songs.back()->saved;
    }

    const size_t maxSongs = size_t (numberFrom ("ZT_WALK_SONGS", 3));
    const int seed = numberFrom ("ZT_WALK_SEED", 1), pauseMs = numberFrom ("ZT_WALK_PAUSE", 0);
    std::mt19937 random{ unsigned (seed) };
    int numStates = 0, numMixes = 0, numTracks = 0, numSlots = 0;

    std::vector<std::unique_ptr<HostProgram>> programs;
    std::vector<SongFile> files;
    std::vector<std::unique_ptr<Song>> songs;
    Song* front = nullptr; ///< whose mix is heard
};
} // namespace

TEST_F (ProjectWalk, EachSongKeepsItsOwnMix)
{
    for (int left = numberFrom ("ZT_WALK_PROGRAMS", 2); left > 0; --left)
        programs.push_back (std::make_unique<HostProgram>());
    begin();
    std::string story;
    for (int left = numberFrom ("ZT_WALK_STEPS", 40); left > 0 && ! HasFailure(); --left)
    {
        if (roll (20) == 0)
            std::this_thread::sleep_for (std::chrono::milliseconds (pauseMs));
        story += step() + "\n";
    }
    EXPECT_FALSE (HasFailure()) << "seed " << seed << ":\n" << story;
    programs.clear();
}
