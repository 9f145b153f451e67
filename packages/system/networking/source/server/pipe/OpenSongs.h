#pragma once

#include "server/pipe/ProjectSong.h"
#include "vocabulary/PlugInNote.h"

#include <algorithm>
#include <optional>
#include <vector>

/** A recording program's link. */
class SongProgram
{
public:
    virtual ~SongProgram() = default;
    virtual void tell (const PlugInNote&) = 0;
};

/** The songs that are open in recording programs, and the plug-ins that live in them. */
struct OpenSongs
{
    struct PlugIn : ProjectPlugIn
    {
        SongProgram* program = nullptr;
        juce::String brought{}; ///< the last state's word that it didn't hand out itself
        ProjectSong::Clock::time_point broughtAt{};
        std::optional<bool> lacksMixer{}; ///< as it was told
    };
    using PlugIns = std::map<juce::String, PlugIn>;

    std::vector<ProjectSongPtr> songs;
    PlugIns plugIns;     ///< by their names for life
    ProjectPlugIns away; ///< they may live, but have no link

    template <typename PlugIns, typename Condition>
    static bool hasPlugIn (const ProjectSongPtr& song, const PlugIns& plugIns, Condition&& isMeant)
    {
        return std::any_of (plugIns.begin(), plugIns.end(),
                            [&] (const auto& entry)
                            { return entry.second.song == song && isMeant (entry.second); });
    }

    bool lives (const ProjectSongPtr&) const;
    bool hasTrack (const ProjectSongPtr&, const juce::String& track) const;

    /** Whether "Sync" is lit in the plug-in, or in one of the song's. Those that are away count with `evenAway`. */
    bool hasSync (const ProjectPlugIn&) const;
    bool hasSync (const ProjectSongPtr&, bool evenAway) const;

    /** A song for a state that belongs to none of them. */
    ProjectSongPtr add (const StateOrigin&);
};
