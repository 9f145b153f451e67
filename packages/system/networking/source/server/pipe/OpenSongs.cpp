#include "server/pipe/OpenSongs.h"

#include "server/pipe/StateWord.h"

bool OpenSongs::lives (const ProjectSongPtr& song) const
{
    return hasPlugIn (song, plugIns, [] (const auto&) { return true; });
}

bool OpenSongs::hasTrack (const ProjectSongPtr& song, const juce::String& track) const
{
    return hasPlugIn (song, plugIns, [&] (const auto& plugIn) { return plugIn.track == track; });
}

/** Nobody sees the second and third copy of an effect on a track. They do as the one does that is asked, also before that one has
    greeted. Where the track was pasted, they may belong to either of the two, and one of these may go. */
bool OpenSongs::hasSync (const ProjectPlugIn& plugIn) const
{
    if (plugIn.decides())
        return plugIn.hasSync;

    bool hasOther = false, isLit = false;
    const auto lookAt = [&] (const auto& others)
    {
        for (const auto& [name, other] : others)
            if (other.decides() && other.song == plugIn.song
                && (other.track == plugIn.track
                    || (plugIn.model.isNotEmpty() && other.model == plugIn.model)))
            {
                hasOther = true;
                isLit = isLit || other.hasSync;
            }
    };
    lookAt (plugIns);
    lookAt (away);
    return hasOther ? isLit : plugIn.hasSync;
}

bool OpenSongs::hasSync (const ProjectSongPtr& song, bool evenAway) const
{
    const auto isLit = [this] (const auto& plugIn) { return hasSync (plugIn); };
    return hasPlugIn (song, plugIns, isLit) || (evenAway && hasPlugIn (song, away, isLit));
}

ProjectSongPtr OpenSongs::add (const StateOrigin& words)
{
    const auto handedOut = StateWord::handedOutAt (words.save);
    const auto song = songs.emplace_back (std::make_shared<ProjectSong>());
    song->name = StateOrigin::newName();
    if (words.project.isNotEmpty())
        song->origins.add (words.project);
    song->handedOut = { handedOut, handedOut };
    song->openedAt = ProjectSong::Clock::now();
    return song;
}
