#pragma once

#include "vocabulary/StateOrigin.h"

#include <chrono>
#include <map>
#include <memory>

/** A song that is open in a recording program, as long as one of its plug-ins lives. Times that are
    numbers are the computer's, in milliseconds. */
struct ProjectSong
{
    using Clock = std::chrono::steady_clock;

    juce::String name;         ///< in the states that it hands out
    juce::StringArray origins; ///< the openings before this one, whose states are its own as well
    juce::Range<juce::int64>
        handedOut; ///< when the states were that it was opened with; 0 for those without a time
    std::map<juce::String, juce::String> removed; ///< the last states of tracks that have gone

    juce::int64 turn = 0; ///< when it came to have the mixer; 0 for never

    juce::String mix;        ///< its own, while it hasn't the mixer
    juce::int64 heardAt = 0; ///< for the last time
    bool isMixInFile = false;

    juce::String saved;       ///< the last mix that it was brought, or has handed out
    juce::int64 savedAt = 0;  ///< when that one was heard
    bool isSavedKept = true;  ///< on the shelf
    bool mayBeOthers = false; ///< since then somebody may have mixed for another song
    juce::String opened;      ///< the mix that it was opened with, as long as no copy of it was kept

    juce::int64 found = 0; ///< the mixer's print when the song was opened without "Sync"
    bool isAlone = false;  ///< its program has no other

    Clock::time_point openedAt{}, endsAt{}; ///< ends if nobody is there by then
    Clock::time_point awaitedUntil{}; ///< after a start of the engine, or when the program has lost its link

    bool isAwaited() const { return Clock::now() < awaitedUntil; }
    bool owns (const juce::String& project) const { return project == name || origins.contains (project); }
};

using ProjectSongPtr = std::shared_ptr<ProjectSong>;

/** A plug-in that lives in a song. */
struct ProjectPlugIn
{
    ProjectSongPtr song;
    juce::String track; ///< the copies of an effect on one track share it
    juce::String state; ///< the last one's word
    juce::String model; ///< the track whose state it was brought; a copied one has a name of its own
    bool hasSync = false;
    bool isAsked = false;   ///< the state was handed out, not brought
    bool isClicked = false; ///< "Sync" was
    bool isNew = false;     ///< never had a state, or the mixer
    bool isOpened = false;  ///< was brought a state

    bool decides() const { return isAsked || isClicked; }

    /** Whether the next state is another one for it, and doesn't only bring it into the song. */
    bool isSettled() const { return isOpened || isClicked; }

    /** Whether it had states with these words before, and not only others of its song. */
    bool hasHad (const StateOrigin& words) const
    {
        return song->owns (words.project) && (words.instance == track || words.instance == model);
    }
};

/** By their names for life. */
using ProjectPlugIns = std::map<juce::String, ProjectPlugIn>;
