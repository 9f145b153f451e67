#pragma once

#include "remote/PipeClient.h"

#include <deque>
#include <mutex>
#include <set>

/** What this program's projects have given the engine.

    Every instance in a project brings the same mixer, one right after the other: the engine builds it once. It also learns a
    name for the project, so that another one, here or in another program, doesn't take that mixer for its own. Any thread.
*/
class OpenProjects
{
public:
    static OpenProjects& get();

    /** Has the engine build the session, unless another instance of the project has just done so. 0 when the mixer stands;
        `project` receives the project's name.
    */
    DMixer::Status load (juce::XmlElement& session, juce::int64 hash, const void* instance,
                         juce::String& project);

    /** The project has saved this session. A copy of the plug-in that brings it belongs to the same one. */
    void noteSaved (juce::int64 session, const juce::String& project);

    /** The instance goes: who brings its session from now on opens the project anew. */
    void forget (const void* instance);

private:
    bool isStillThere (juce::int64 session, const void* instance) const;
    juce::String findProject (juce::int64 session) const;

    std::mutex loading;           ///< one at a time
    mutable std::mutex notesLock; ///< guards the rest
    std::chrono::steady_clock::time_point time{};
    std::weak_ptr<PipeClient> link;
    juce::int64 loaded = 0;
    juce::String project, fileName;
    std::set<const void*> instances; ///< that have brought it
    std::deque<std::pair<juce::int64, juce::String>> saved;
};
