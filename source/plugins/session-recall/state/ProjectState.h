#pragma once

#include "ZTToolkit.h"

#include <map>
#include <string>

/** What a recording project keeps of the mixer: whole sessions, each under the type of its mixers.

    The current session of all units has a key of its own. Sessions of single types come from old projects; they stay in the
    project beside the current one. Sessions are kept as the text that they are sent and stored in.
*/
class ProjectState
{
public:
    static constexpr int version = 2;

    enum class Result
    {
        damaged,     ///< no state of ours: nothing has changed
        tooNew,      ///< written by a later version
        notRecalled, ///< the project doesn't want its mixer loaded
        recalled
    };

    /** Takes a project's state over. Only what is to be recalled becomes current; anything else is put aside and goes back
        into the project when there is nothing newer. */
    Result read (const void* data, size_t size);

    /** The session to load now, as an element; null when there is none. */
    std::unique_ptr<juce::XmlElement> getSessionToLoad() const;

    /** Stores the engine's current session: the text of an XML document with a `mixer_tree`. False when it is none. */
    bool setCurrentSession (const juce::MemoryBlock& document);

    juce::MemoryBlock write() const;

    bool getLoadsMixer() const { return loadsMixer; }
    void setLoadsMixer (bool shouldLoad) { loadsMixer = shouldLoad; }

private:
    /** By mixer type; the current session comes first. */
    using Trees = std::map<int, std::string>;

    static constexpr int currentSession = -2000;

    static Trees readTrees (const juce::XmlElement& state);

    bool loadsMixer = false;
    Trees trees;
    Trees aside;
    juce::MemoryBlock fromLaterVersion;
};
