#pragma once

#include "server/pipe/OpenSongs.h"

#include <set>

/** Which song a state belongs to. Programs bring their plug-ins states, and say nothing of songs.

    Where a program has one song at a time, it is the song: what comes into one where another of our plug-ins lives is a track
    of that song, and what comes into an empty one a song of its own. All that is guessed here is for other programs.
*/
class SongFinder
{
public:
    using SongPtr = ProjectSongPtr;

    explicit SongFinder (const OpenSongs& s) : open (s) {}

    /** How a state fits to the songs that are open. */
    struct Place
    {
        enum Kind
        {
            elsewhere, ///< it is another song's, or another version's
            own,       ///< the plug-in lives in that song, and has had it or one like it
            opened,    ///< it was saved with the other tracks of its program's only song
            taken,     ///< it comes into such a song from elsewhere, also from the song itself

            // guesses
            again,    ///< another plug-in was brought the same one a moment ago
            copied,   ///< it is what another plug-in has handed out last
            returned, ///< it is the last one of a track that was removed
            missing   ///< it is that of a track which the song was saved with, and lacks
        };
        Kind kind = elsewhere;
        SongPtr song{};
        juce::String track{};

        /** For the first time, or anew. One that no plug-in with "Sync" lives in isn't open yet. */
        bool opensSong() const
        {
            return kind == own || song == nullptr || (kind == missing && song->turn == 0);
        }
    };

    Place findPlace (const SongProgram&, const PlugInNote&) const;

    /** The one that had the mixer last, if the program has several. This plug-in doesn't count. */
    SongPtr findSongOf (const SongProgram&, const juce::String& plugIn) const;

    //==================================================================================================================
    /** Whether that song came with what was opened last. */
    bool isOfOpening (const SongPtr& song) const { return opening.songs.count (song) != 0; }

    /** Whether the state does. The tracks of one song may come however late: others take their time. */
    bool isOfOpening (const SongProgram&, const PlugInNote&, const Place&, bool isMixChanged) const;

    /** Of all that a program is opening, the newest mix counts. */
    bool isNewest (const PlugInNote&, const juce::String& session) const;

    /** The plug-in's state opens that song, or is one more of the same opening. `built` is the session that the mixer has for
        it, if it is a new one. */
    void noteOpening (const SongProgram&, const PlugInNote&, const SongPtr&, const juce::String& built);

    /** The plug-in was brought something, whatever it was. */
    void noteBrought (const PlugInNote& note) { opening.plugIns.insert (note.plugIn); }
    void endOpening() { opening = {}; }

private:
    Place findInProgram (const SongProgram&, const PlugInNote&, Place) const;
    Place guess (const SongProgram&, const PlugInNote&, Place) const;
    bool lacks (const SongPtr&, const StateOrigin&) const;
    bool isBeingOpened (const SongProgram&, const SongPtr&) const;
    bool isOpenedUnseen (const SongProgram&, const PlugInNote&, const SongPtr&) const;

    const OpenSongs& open;

    /** What a program is opening, with one plug-in after the other. */
    struct
    {
        const SongProgram* program = nullptr; ///< the last one that brought something; it may have gone
        std::set<SongPtr> songs;
        std::set<juce::String> plugIns;
        juce::Range<juce::int64> handedOut;
        juce::int64 heardAt = 0;
        juce::String session;
        ProjectSong::Clock::time_point last{};
    } opening;
};
