#include "server/pipe/SongFinder.h"

#include "server/pipe/StateWord.h"

using namespace std::chrono_literals;

SongFinder::Place SongFinder::findPlace (const SongProgram& program, const PlugInNote& note) const
{
    const auto& words = note.words;
    Place place{ Place::elsewhere,
                 {},
                 words.instance.isNotEmpty() ? words.instance : StateOrigin::newName() };
    if (words.save.isEmpty())
        return place;
    if (const auto own = open.plugIns.find (note.plugIn);
        own != open.plugIns.end()
        && (own->second.hasHad (words) || (note.hasOneSong && own->second.isSettled())))
        return { Place::own, own->second.song, own->second.track };
    return note.hasOneSong ? findInProgram (program, note, place) : guess (program, note, place);
}

SongFinder::Place SongFinder::findInProgram (const SongProgram& program, const PlugInNote& note,
                                             Place place) const
{
    place.song = findSongOf (program, note.plugIn);
    if (place.song == nullptr)
        return place;
    place.kind = place.song->origins[0] == note.words.project ? Place::opened : Place::taken;
    for (const auto& [name, other] : open.plugIns)
        if (name != note.plugIn && other.song == place.song && other.brought == note.words.save)
            return { place.kind, place.song, other.track }; // one track runs its effect several times
    if (open.hasTrack (place.song, place.track))
        return { Place::taken, place.song, StateOrigin::newName() };
    return place;
}

SongFinder::SongPtr SongFinder::findSongOf (const SongProgram& program, const juce::String& butFor) const
{
    SongPtr found;
    for (const auto& [name, plugIn] : open.plugIns)
        if (name != butFor && plugIn.program == &program
            && (found == nullptr || plugIn.song->turn > found->turn))
            found = plugIn.song;
    return found;
}

//======================================================================================================================
// What follows is guessed, for programs that may have several songs, or a process for each plug-in.

namespace
{
using Clock = ProjectSong::Clock;

/** Hosts give the copies of an effect their states one right after the other. */
constexpr auto aMoment = 5s;

/** So much lies between the states of two songs when one person opens them. */
constexpr auto betweenFiles = 1s;

/** The states of one file were handed out that close to each other. */
constexpr juce::int64 oneSaveMs = 3000;

juce::Range<juce::int64> around (juce::Range<juce::int64> times)
{
    return times.getEnd() != 0 ? times.expanded (oneSaveMs) : juce::Range<juce::int64> (0, 1);
}

juce::Range<juce::int64> with (juce::Range<juce::int64> times, juce::int64 time)
{
    return times.getEnd() != 0 && time != 0 ? times.getUnionWith (time) : times;
}
} // namespace

SongFinder::Place SongFinder::guess (const SongProgram& program, const PlugInNote& note, Place place) const
{
    const auto& words = note.words;
    if (note.hasWoken) // its host has unfrozen the track, with a state of before
        for (const auto& song : open.songs)
            if (song->name == words.project && open.hasTrack (song, words.instance))
                return { Place::again, song, words.instance };
    for (const auto& [name, other] : open.plugIns)
        if (name != note.plugIn && ! other.song->isAlone && other.brought == words.save
            && Clock::now() - other.broughtAt < aMoment)
            return { Place::again, other.song, other.track };
    for (const auto& [name, other] : open.plugIns)
        if (name != note.plugIn && ! other.song->isAlone && other.state == words.save && other.isAsked)
            return { Place::copied, other.song, StateOrigin::newName() };

    const bool hasNoTime =
        StateWord::handedOutAt (words.save) == 0; // all tracks of such a file may look like one
    for (const auto& song : open.songs)
    {
        if (! open.lives (song) || song->isAlone)
            continue;
        for (const auto& [track, last] : song->removed)
            if (last == words.save && (! open.hasTrack (song, track) || hasNoTime))
                return { Place::returned, song, track };
        const bool isOfSameSave = around (song->handedOut).contains (StateWord::handedOutAt (words.save));
        if (lacks (song, words)
            && (isOfSameSave || isBeingOpened (program, song) || isOpenedUnseen (program, note, song))
            && (place.song == nullptr || song->openedAt > place.song->openedAt))
            place = { Place::missing, song, words.instance };
    }
    return place;
}

/** Whether the track may still come: it isn't there, and nobody has removed it since the song was opened. */
bool SongFinder::lacks (const SongPtr& song, const StateOrigin& words) const
{
    const bool wasRemoved =
        song->removed.count (words.instance) != 0 && Clock::now() - song->openedAt >= aMoment;
    return ! wasRemoved && ! open.hasTrack (song, words.instance) && song->owns (words.project);
}

/** Hosts bring a song's states one right after the other, however long they took to save them. */
bool SongFinder::isBeingOpened (const SongProgram& program, const SongPtr& song) const
{
    return opening.program == &program && isOfOpening (song) && Clock::now() - opening.last < betweenFiles;
}

/** What isn't recalled greets when it likes. With the name of one opening, it is one song of its program's. */
bool SongFinder::isOpenedUnseen (const SongProgram& program, const PlugInNote& note,
                                 const SongPtr& song) const
{
    const auto isOfProgram = [&] (const auto& plugIn) { return plugIn.program == &program; };
    return (! note.hasSync || song->turn == 0) && song->origins.contains (note.words.project)
           && OpenSongs::hasPlugIn (song, open.plugIns, isOfProgram);
}

//======================================================================================================================
bool SongFinder::isOfOpening (const SongProgram& program, const PlugInNote& note, const Place& place,
                              bool isMixChanged) const
{
    if (opening.plugIns.count (note.plugIn) != 0)
        return false;
    const auto handedOut = StateWord::handedOutAt (note.words.save);
    const bool isOfSameSave = around (opening.handedOut).contains (handedOut);
    const auto pause = Clock::now() - opening.last;
    if (place.kind == Place::elsewhere) // two songs in one file
        return isOfSameSave && handedOut != 0 && pause < betweenFiles && ! isMixChanged;
    return isOfOpening (place.song) && (isOfSameSave || isBeingOpened (program, place.song))
           && (place.kind == Place::own ? pause < aMoment
                                        : place.kind == Place::again || place.kind == Place::missing);
}

bool SongFinder::isNewest (const PlugInNote& note, const juce::String& session) const
{
    return StateWord::heardAt (note.words.save) > opening.heardAt && session != opening.session;
}

void SongFinder::noteOpening (const SongProgram& program, const PlugInNote& note, const SongPtr& song,
                              const juce::String& built)
{
    const auto handedOut = StateWord::handedOutAt (note.words.save);
    if (opening.songs.empty())
    {
        opening.handedOut = song->handedOut = { handedOut, handedOut };
        song->openedAt = Clock::now();
    }
    if (built.isNotEmpty())
    {
        opening.heardAt = StateWord::heardAt (note.words.save);
        opening.session = built;
    }
    opening.program = &program;
    opening.songs.insert (song);
    opening.handedOut = with (opening.handedOut, handedOut);
    song->handedOut = with (song->handedOut, handedOut);
    opening.last = Clock::now();
}
