#pragma once

#include "ZTToolkit.h"

#include <map>
#include <string>

/** What a recording project keeps of the mixer: whole sessions, each under the type of its mixers.

    The current session of all units has a key of its own. Sessions of single types come from old projects; they stay in the
    project beside the current one. Sessions are kept as the text that they are sent and stored in.

    What a project brought is owed to it until the engine has taken it: each save gives the very bytes back.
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

    /** Takes a project's state over. Only what is to be recalled becomes current; anything else goes back into the project
        when there is nothing newer. */
    Result read (const void* data, size_t size);

    /** Whether the engine may still have taken what is owed, or nothing is. */
    bool wantsCurrentSession() const { return ! owed || name.isNotEmpty(); }

    /** The engine was sent the mixer, and knows the project by this name. */
    void setSent (const juce::String& project, bool wasTaken)
    {
        name = project;
        owed = ! wasTaken;
    }

    /** The user has chosen the present mixer, whosever it is. */
    void takePresentMixer()
    {
        owed = false;
        takesPresentMixer = true;
    }

    /** The session to load now, as an element; null when there is none. */
    std::unique_ptr<juce::XmlElement> getSessionToLoad() const;

    /** Stores the engine's current session: the text of an XML document with a `mixer_tree`. False when it is none, and when
        it is another project's, which the engine was given after ours.
    */
    bool setCurrentSession (const juce::MemoryBlock& document);

    const juce::String& getName() const { return name; }

    /** Tells the sessions apart that projects hold. */
    juce::int64 getSessionHash() const;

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
    juce::String name; ///< by which the engine knows the project
    bool takesPresentMixer = true;

    juce::MemoryBlock brought; ///< empty when there is something newer
    bool owed = false;
};
