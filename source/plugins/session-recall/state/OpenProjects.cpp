#include "state/OpenProjects.h"

#include "remote/DMixerRemote.h"
#include "vocabulary/PipeRecord.h"

namespace
{
constexpr int rebuildLimitMs = 10000;

DMixer::Status build (const ProjectState& state, const juce::String& name)
{
    const auto session = state.getSessionToLoad();
    session->setAttribute (pipeProjectAttribute, name);
    const auto status = DMixerRemote::LoadFromXml (*session);
    if (status != DMixer::kStatusOk)
        return status; // the host has waited long enough; what the engine still does, the editors hear of
    return DMixerRemote::WaitUntilLoaded (rebuildLimitMs) ? status : PipeClient::noAnswer;
}
} // namespace

OpenProjects& OpenProjects::get()
{
    static OpenProjects projects;
    return projects;
}

void OpenProjects::open (Instance instance, const ProjectState& state, bool isTooNew)
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto project = table.bring (instance, state.getOrigin());
    if (isTooNew)
        project->mixer = { Claim::owed, {}, {} };
}

DMixer::Status OpenProjects::recall (Instance instance, const ProjectState& state, bool hasLink)
{
    const std::lock_guard<std::mutex> oneAtATime (loading);
    const auto arrival = bring (instance, state);
    if (hasLink && isThereAlready (arrival, state))
        return DMixer::kStatusOk;

    const auto status = hasLink ? build (state, arrival.project->name) : PipeClient::noAnswer;
    const bool mayBeTaken = hasLink && status == PipeClient::noAnswer;
    const auto name = mayBeTaken || status == DMixer::kStatusOk ? arrival.project->name : juce::String();

    const std::lock_guard<std::mutex> guard (lock);
    const auto project = table.find (instance); // a part may have become one with the whole
    ProjectTable::noteArrival (*project);
    if (status == DMixer::kStatusOk)
    {
        project->mixer = { Claim::own, name, state.getCurrentSession(), ++numMixers };
        last = { project, name, arrival.session, { instance } };
    }
    else if (arrival.isRevert || project->mixer.claim != Claim::own)
        project->mixer = { Claim::owed, name, {} };
    return status;
}

OpenProjects::Arrival OpenProjects::bring (Instance instance, const ProjectState& state)
{
    const auto session = state.getSessionHash();
    const std::lock_guard<std::mutex> guard (lock);
    const auto before = table.find (instance);
    const auto project = table.bring (instance, state.getOrigin());
    return { project, session, project == before,
             project->isOrBelongsTo (last.project) && last.session == session
                 && last.broughtBy.insert (instance).second,
             table.getOthers (project).empty() && project->mixer.claim != Claim::own };
}

/** Tracks of one opening, a copied one and one that comes back bring what the engine has. When it has another mix, that is
    kept for its project. */
bool OpenProjects::isThereAlready (const Arrival& arrival, const ProjectState& state)
{
    if (arrival.isAlone)
        return false;
    const PresentMixer present (DMixerRemote::SaveToText());
    if (arrival.wasBuilt && present.owner == last.name
        && DMixerRemote::GetRootProperty (kPropDirty).GetInt() == 0)
        return true;
    if (present.isEmpty())
        return false;

    std::unique_lock<std::mutex> guard (lock);
    const bool isHeard = arrival.project->isHeard (present.owner);
    guard.unlock();
    if (isHeard && state.isCurrentSession (present.session))
        return true;
    keepForOthers (present, arrival.project);
    return false;
}

/** What was mixed since the last save would go with the mixer that is replaced. */
void OpenProjects::keepForOthers (const PresentMixer& present, const ProjectTable::ProjectPtr& project)
{
    const std::lock_guard<std::mutex> guard (lock);
    for (const auto& other : table.getOthers (project))
        if (other->mixer.claim == Claim::own && other->mixer.name == present.owner)
            other->mixer.session = present.session;
}

//======================================================================================================================
void OpenProjects::choosePresentMixer (Instance instance)
{
    const std::lock_guard<std::mutex> guard (lock);
    if (const auto project = table.find (instance))
        project->mixer.claim = Claim::any;
}

bool OpenProjects::wantsPresentMixer (Instance instance, const ProjectState& state) const
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto project = table.find (instance);
    return project == nullptr || project->mixer.claim != Claim::owed || project->mixer.name.isNotEmpty()
           || state.getUntouched().isEmpty();
}

/** A session that somebody has opened or saved at the console is nobody's: it goes to the project that had the mixer last. */
bool OpenProjects::isOwn (const ProjectTable::ProjectPtr& project, const juce::String& owner,
                          bool loadsMixer) const
{
    const auto& mixer = project->mixer;
    const auto others = table.getOthers (project);
    const auto isInFront = [&] (const auto& other) { return other->mixer.number > mixer.number; };
    switch (mixer.claim)
    {
        case Claim::any:
            return loadsMixer;
        case Claim::owed:
            return owner.isNotEmpty() && owner == mixer.name;
        case Claim::own:
            break;
    }
    return owner.isNotEmpty() ? owner == mixer.name : std::none_of (others.begin(), others.end(), isInFront);
}

juce::MemoryBlock OpenProjects::save (Instance instance, ProjectState& state, const PresentMixer& present)
{
    const std::lock_guard<std::mutex> guard (lock);
    auto project = table.settle (instance);
    if (project == nullptr && present.isEmpty())
        return state.write ({}, {});
    const bool isNew = project == nullptr;
    if (isNew)
        project = table.begin (instance, present.owner);
    auto& mixer = project->mixer;
    if (! present.isEmpty() && (isNew || isOwn (project, present.owner, state.getLoadsMixer())))
        mixer = { Claim::own, present.owner, present.session, ++numMixers };

    if (const auto untouched = state.getUntouched(); mixer.claim == Claim::owed && ! untouched.isEmpty())
    {
        table.giveBack (instance);
        return untouched;
    }
    // A project that doesn't bring its mixer back just notes the present one.
    const bool onlyNotes = ! state.getLoadsMixer() && ! present.isEmpty();
    return state.write (table.handOut (instance), onlyNotes ? present.session : mixer.session);
}

void OpenProjects::forget (Instance instance)
{
    const std::lock_guard<std::mutex> guard (lock);
    table.remove (instance);
    last.broughtBy.erase (instance);
}
