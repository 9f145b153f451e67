#pragma once

#include "state/PresentMixer.h"
#include "state/ProjectState.h"
#include "state/ProjectTable.h"
#include "vocabulary/CMxObject.h"

#include <mutex>

/** The projects that are open in this program, and the mixer that each of them has.

    The engine has one mixer, and remembers whose it was given last. So a project never takes another one's for its own, here
    or in another program, and hands back the one that it had. No instance keeps an answer from here: who belongs to a project
    can change when its next track arrives. Any thread.
*/
class OpenProjects
{
public:
    using Instance = ProjectTable::Instance;

    static OpenProjects& get();

    /** The instance was brought a state that isn't recalled: the project doesn't want it, or only newer software can. */
    void open (Instance, const ProjectState&, bool isTooNew);

    /** The same for one that is: has the engine build its mixer, unless another track of the project has just done so. 0 when
        the mixer stands. Without a link nothing is sent, and the mixer is owed to the project. */
    DMixer::Status recall (Instance, const ProjectState&, bool hasLink);

    /** The user has chosen the present mixer for the instance's project, whosever it is. */
    void choosePresentMixer (Instance);

    /** Whether the engine has to be asked before the instance's state is handed out. */
    bool wantsPresentMixer (Instance, const ProjectState&) const;

    /** The state to hand out now. */
    juce::MemoryBlock save (Instance, ProjectState&, const PresentMixer&);

    /** The instance goes. */
    void forget (Instance);

private:
    using Claim = ProjectTable::Mixer::Claim;

    bool isOwn (const ProjectTable::ProjectPtr&, const juce::String& owner, bool loadsMixer) const;
    /** An instance that was brought a state to recall. */
    struct Arrival
    {
        ProjectTable::ProjectPtr project;
        juce::int64 session;
        bool isRevert, ///< it had one of this project's before
            wasBuilt,  ///< the engine was last given this very mixer, by another track
            isAlone;   ///< no project has a mixer yet
    };
    Arrival bring (Instance, const ProjectState&);
    bool isThereAlready (const Arrival&, const ProjectState&);
    void keepForOthers (const PresentMixer&, const ProjectTable::ProjectPtr&);

    std::mutex loading; ///< one at a time

    mutable std::mutex lock; ///< never held while the engine is asked
    ProjectTable table;
    int numMixers = 0;

    /** What the engine has built last for a project: once, however many tracks bring it. */
    struct
    {
        ProjectTable::ProjectPtr project;
        juce::String name;
        juce::int64 session = 0;
        std::set<Instance> broughtBy;
    } last;
};
