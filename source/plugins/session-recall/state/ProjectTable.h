#pragma once

#include "state/StateOrigin.h"

#include <chrono>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

/** Which of the projects that are open in this program each living instance belongs to.

    A state says where it was saved, not what it is now. A copied track, a song beside its copy under another name and a
    template that is opened twice all bring names that are known here. What tells them apart is who lives, and what he has
    handed out last.
*/
class ProjectTable
{
public:
    using Instance = const void*;

    /** What a project knows of its mixer. It has one, whichever of its instances knew it last. */
    struct Mixer
    {
        enum class Claim
        {
            any,  ///< takes the present one: nothing was loaded, or the user has chosen it
            owed, ///< the engine wasn't seen to take what it was sent
            own
        };
        Claim claim = Claim::any;
        juce::String name;   ///< by which the engine knows it; empty when it knows none
        std::string session; ///< as it was last heard of
        int number = 0;      ///< the later ones of this program have higher ones
    };

    struct Project
    {
        juce::String name; ///< in the states that it hands out
        Mixer mixer;

        bool isOrBelongsTo (const std::shared_ptr<Project>& other) const
        {
            return other != nullptr && (other.get() == this || other == host);
        }

        /** Whether the engine's mixer is the one that the project has, or that of the one it may be a part of. */
        bool isHeard (const juce::String& owner) const
        {
            return (mixer.claim == Mixer::Claim::own && mixer.name == owner)
                   || (host != nullptr && host->isHeard (owner));
        }

    private:
        friend class ProjectTable;

        int opening = 0;
        StateOrigin openedFrom;
        std::chrono::steady_clock::time_point lastArrival{};
        std::shared_ptr<Project> host; ///< it may be a part of that one

        std::map<juce::String, juce::String> removed; ///< the last states of instances that have gone
        std::set<Instance> asked;                     ///< in this round
        Instance lastAsked = nullptr;
        juce::String round;
    };
    using ProjectPtr = std::shared_ptr<Project>;

    /** The instance is brought a state: finds its project, or opens it. */
    ProjectPtr bring (Instance, const StateOrigin&);

    /** An instance without a state belongs to the project whose mixer it takes. When there is none, it begins one. */
    ProjectPtr begin (Instance, const juce::String& mixer);

    /** Null for an instance that has no state yet. */
    ProjectPtr find (Instance) const;

    /** The same for one that is about to hand out its state. That settles who belongs to the project. */
    ProjectPtr settle (Instance);

    /** Names the state that the instance hands out now. */
    StateOrigin handOut (Instance);

    /** The instance hands out the very state that it was brought. */
    void giveBack (Instance);

    /** A project is open as long as one of its instances lives. */
    void remove (Instance);

    /** All open projects but this one. */
    std::vector<ProjectPtr> getOthers (const ProjectPtr&) const;

    /** Tracks of older projects belong together when one follows the other within seconds. */
    static void noteArrival (Project& project) { project.lastArrival = std::chrono::steady_clock::now(); }

private:
    struct Row
    {
        ProjectPtr project;
        juce::String name;
        StateOrigin brought;
        juce::String lastSave;

        bool hasHad (const StateOrigin&) const;
    };

    ProjectPtr open (const StateOrigin&);
    ProjectPtr findOlder (const StateOrigin&) const;
    ProjectPtr findCopied (const StateOrigin&) const;
    ProjectPtr findPlace (const StateOrigin&);
    bool hasInstance (const Project&, const juce::String& name) const;
    void absorb (ProjectPtr whole, ProjectPtr part);

    std::map<Instance, Row> rows;
    int numOpenings = 0;
};
