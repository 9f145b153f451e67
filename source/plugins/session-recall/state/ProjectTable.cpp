#include "state/ProjectTable.h"

#include <algorithm>

namespace
{
constexpr auto oneOpening = std::chrono::seconds (5);
} // namespace

/** A host's revert or undo. A copy was brought its original's states. */
bool ProjectTable::Row::hasHad (const StateOrigin& origin) const
{
    return origin.isKnown() ? origin.instance == name || origin.instance == brought.instance
                            : ! brought.isKnown() && origin.save == brought.save;
}

ProjectTable::ProjectPtr ProjectTable::bring (Instance instance, const StateOrigin& origin)
{
    if (const auto own = rows.find (instance); own != rows.end() && own->second.hasHad (origin))
        return own->second.project;
    remove (instance);

    Row next{ nullptr, StateOrigin::newName(), origin, {} };
    if (! origin.isKnown())
        next.project = findOlder (origin);
    else if (next.project = findCopied (origin); next.project == nullptr)
    {
        next.name = origin.instance;
        next.project = findPlace (origin);
    }
    if (next.project == nullptr)
        next.project = open (origin);
    noteArrival (*next.project);
    next.project->round = {};
    return (rows[instance] = next).project;
}

ProjectTable::ProjectPtr ProjectTable::begin (Instance instance, const juce::String& mixer)
{
    Row next{ {}, StateOrigin::newName(), {}, {} };
    for (const auto& [other, row] : rows)
        if (row.project->mixer.claim == Mixer::Claim::own && row.project->mixer.name == mixer
            && (next.project == nullptr || row.project->opening > next.project->opening))
            next.project = row.project;
    if (next.project == nullptr)
    {
        next.project = open ({});
        next.project->mixer = { Mixer::Claim::own, mixer, {} };
    }
    next.project->round = {};
    return (rows[instance] = next).project;
}

ProjectTable::ProjectPtr ProjectTable::find (Instance instance) const
{
    const auto found = rows.find (instance);
    return found != rows.end() ? found->second.project : nullptr;
}

//======================================================================================================================
ProjectTable::ProjectPtr ProjectTable::open (const StateOrigin& origin)
{
    auto project = std::make_shared<Project>();
    project->name = StateOrigin::newName();
    project->openedFrom = origin;
    project->opening = ++numOpenings;
    return project;
}

/** States without names: equal ones that come together are one project. */
ProjectTable::ProjectPtr ProjectTable::findOlder (const StateOrigin& origin) const
{
    for (const auto& [other, row] : rows)
        if (const auto& project = *row.project;
            ! project.openedFrom.isKnown() && project.openedFrom.save == origin.save
            && origin.save.isNotEmpty()
            && std::chrono::steady_clock::now() - project.lastArrival < oneOpening)
            return row.project;
    return nullptr;
}

/** Who brings what a living instance has just handed out is its copy. */
ProjectTable::ProjectPtr ProjectTable::findCopied (const StateOrigin& origin) const
{
    for (const auto& [other, row] : rows)
        if (row.lastSave == origin.save)
            return row.project;
    return nullptr;
}

bool ProjectTable::hasInstance (const Project& project, const juce::String& name) const
{
    return std::any_of (rows.begin(), rows.end(),
                        [&] (const auto& entry)
                        { return entry.second.project.get() == &project && entry.second.name == name; });
}

/** The open project in which the state's instance is missing. Null when it lives in all of them: this is another version of
    the song, and will be a project beside them. */
ProjectTable::ProjectPtr ProjectTable::findPlace (const StateOrigin& origin)
{
    enum Likelihood
    {
        unlikely,
        hasLeft, ///< with this very state
        isAwaited
    };
    const auto judge = [&] (const Project& project)
    {
        const auto removed = project.removed.find (origin.instance);
        if (removed == project.removed.end())
            return project.openedFrom.getRound() == origin.getRound() ? isAwaited : unlikely;
        return removed->second == origin.save ? hasLeft : unlikely;
    };

    const auto isMissing = [&] (const Project& project)
    {
        // What seems to be a part is another version when the next one was saved with it, and lives in the whole.
        const bool livesInWhole = project.host != nullptr && hasInstance (*project.host, origin.instance);
        return (origin.project == project.name || origin.project == project.openedFrom.project)
               && ! hasInstance (project, origin.instance)
               && (! livesInWhole || judge (project) == isAwaited);
    };

    ProjectPtr best;
    std::pair<Likelihood, int> likelihood;
    for (const auto& [other, row] : rows)
    {
        const auto next =
            std::make_pair (judge (*row.project), row.project->opening); // the newest of equal ones
        if (isMissing (*row.project) && (best == nullptr || next > likelihood))
        {
            best = row.project;
            likelihood = next;
        }
    }
    if (best == nullptr)
        return nullptr;
    if (best->host != nullptr && hasInstance (*best->host, origin.instance))
        best->host = nullptr;
    if (likelihood.first == isAwaited)
        return best;

    // A removed track that comes back, or the first one of another version. Whoever comes or saves next tells.
    const auto part = open (origin);
    part->host = best->host != nullptr ? best->host : best;
    return part;
}

//======================================================================================================================
ProjectTable::ProjectPtr ProjectTable::settle (Instance instance)
{
    const auto found = rows.find (instance);
    if (found == rows.end())
        return nullptr;
    if (const auto whole = found->second.project->host)
        absorb (whole, found->second.project);
    const auto project = found->second.project;
    std::set<ProjectPtr> parts;
    for (const auto& [other, row] : rows)
        if (row.project->host == project)
            parts.insert (row.project);
    for (const auto& part : parts)
        absorb (project, part);
    return project;
}

/** The mixer that came last is the project's. By value: the rows that the two may have been named by change. */
void ProjectTable::absorb (const ProjectPtr whole, const ProjectPtr part)
{
    for (auto& [other, row] : rows)
        if (row.project == part)
        {
            if (hasInstance (*whole, row.name))
                row.name = StateOrigin::newName(); // a copy of one that has come back
            row.project = whole;
        }
    if (part->mixer.claim == Mixer::Claim::own && part->mixer.number > whole->mixer.number)
        whole->mixer = part->mixer;
    whole->removed.merge (part->removed);
    part->host = nullptr;
}

/** A round ends when somebody is asked again. Hosts that ask each instance twice in a row are still at the same one. */
StateOrigin ProjectTable::handOut (Instance instance)
{
    auto& row = rows.at (instance);
    auto& project = *row.project;
    const bool isAskedAgain = project.asked.count (instance) != 0 && project.lastAsked != instance;
    if (isAskedAgain || project.round.isEmpty())
    {
        project.round = StateOrigin::newHalf();
        project.asked.clear();
    }
    project.asked.insert (instance);
    project.lastAsked = instance;
    row.lastSave = project.round + StateOrigin::newHalf();
    return { project.name, row.name, row.lastSave };
}

void ProjectTable::giveBack (Instance instance)
{
    auto& row = rows.at (instance);
    row.lastSave = row.brought.save;
}

void ProjectTable::remove (Instance instance)
{
    const auto row = rows.find (instance);
    if (row == rows.end())
        return;
    const auto [project, name, brought, lastSave] = row->second;
    project->removed[name] = lastSave.isNotEmpty() ? lastSave : brought.save;
    project->round = {};
    rows.erase (row);

    const bool isLast =
        std::none_of (rows.begin(), rows.end(),
                      [&, &p = project] (const auto& entry) { return entry.second.project == p; });
    if (isLast && project->host != nullptr)
        absorb (project->host, project); // it came back and was removed again, but its mixer is still there
}

std::vector<ProjectTable::ProjectPtr> ProjectTable::getOthers (const ProjectPtr& project) const
{
    std::set<ProjectPtr> others;
    for (const auto& [instance, row] : rows)
        if (row.project != project)
            others.insert (row.project);
    return { others.begin(), others.end() };
}
