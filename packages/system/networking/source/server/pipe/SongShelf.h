#pragma once

#include "server/pipe/ProjectSong.h"

#include <vector>

/** The songs on the disk, for the engine's next start: what is known of each, and the mixes of those that wait for the mixer.
    They are written in the background. */
class SongShelf
{
public:
    static std::vector<ProjectSongPtr> read (ProjectPlugIns&);
    static void write (const std::vector<ProjectSongPtr>&, const ProjectPlugIns&);

    /** Writes the song's mix, or removes the file when it has none. */
    static void keepMix (const ProjectSong&);

    /** The same for what its own file has. */
    static void keepSaved (const ProjectSong&);

    /** The same for what it was opened with. */
    static void keepOpened (const ProjectSong&);

    /** Returns when all is written. */
    static void finish();
};
