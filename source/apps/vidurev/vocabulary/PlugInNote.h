#pragma once

#include "vocabulary/StateOrigin.h"

/** What a recall plug-in and the engine tell each other about a recording project, beside the commands of their link.

    Nobody answers a note, and programs that don't know them pass over them.
*/
struct PlugInNote
{
    enum class Verb
    {
        none,
        speaks, ///< the next command on this link is the plug-in's
        lives,  ///< as each link begins, and when something has changed
        takes,  ///< its "Sync" was clicked: its song wants the mixer
        goes,
        has,  ///< the engine's word: its song's mix is heard
        lacks ///< so is another song's
    };

    Verb verb = Verb::none;
    juce::String plugIn;     ///< the instance's name for life
    StateOrigin words;       ///< of the state that it has
    bool hasSync = false;    ///< lit
    bool isOwed = false;     ///< the engine wasn't seen to take what the plug-in was brought
    bool hasWoken = false;   ///< its host had switched it off for a while
    bool hasOneSong = false; ///< its program has one song at a time

    /** What a state holds that isn't recalled. It goes behind the text, once. */
    juce::String session{};

    juce::String toText() const;

    /** `none` for a text that says something else. */
    static PlugInNote read (const juce::String&);

    /** Names alone, as the answers have them. */
    static juce::String toText (const StateOrigin&);
    static StateOrigin readWords (const juce::String&);
};
