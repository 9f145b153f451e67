#pragma once

#include "platform/ZTHostProcess.h"
#include "state/PresentMixer.h"
#include "state/ProjectState.h"
#include "vocabulary/CMxObject.h"
#include "vocabulary/PlugInNote.h"

#include <mutex>

/** Speaks for one plug-in with the engine, which decides whose mix the mixer has.

    One fact is known here alone: whether the engine was seen to take what the plug-in was brought. Any thread.
*/
class ProjectVoice
{
public:
    /** The plug-in goes, which the engine hears as long as there is a link. */
    void leave();

    /** The engine hears of a plug-in that never had a state. */
    void greet();

    /** The plug-in was brought a state that isn't recalled. Nobody but its song has to do with one of later software. The engine
        gets the session, so that a click can bring it back, and no save loses it. */
    void bring (const StateOrigin&, bool hasSync, bool isTooNew, const juce::String& session);

    /** Has the engine build the state's mixer, if it doesn't stand already. The host has just switched the plug-in on again, or
        not. 0 when the mixer stands. Without a link it is owed to the project. */
    DMixer::Status recall (const ProjectState&, bool hasLink, bool hasWoken);

    /** The session for the project's next state. Empty when nobody answers, and when the engine never took this project's. */
    PresentMixer ask();

    /** "Sync" was clicked. */
    void click (bool isLit);

    bool isOwed() const { return get().isOwed; }
    StateOrigin getWords() const { return get().words; }
    bool isMeant (const PlugInNote& note) const { return note.plugIn == name; }

private:
    PlugInNote get() const;
    template <typename Change>
    void change (bool isNews, Change&&);

    PlugInNote makeNote (const StateOrigin&, bool hasSync, bool isOwed) const;

    const juce::String name = StateOrigin::newName();
    const bool hasOneSong = ZTHostProcess::get().hasOneSong();

    mutable std::mutex lock; ///< never held while the engine is asked
    PlugInNote present = makeNote ({}, false, false);
};
