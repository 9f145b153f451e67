#include "engine/commands/CMxUndoStep.h"

#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/RestoredProperties.h"
#include "engine/commands/CMxWholeChange.h"
#include "engine/model/CMxPathConverter.h"

#include <algorithm>

namespace
{
/** Whether the value comes back when its object does as a whole. */
bool isRestoredWithObject (const CMxUndoableProperty::Target& target)
{
    const auto& [path, property] = target;
    if (property == kPropIsolate || property == kPropTalkbackEnabled)
        return false; // they belong to the studio
    if (auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path)))
        return IsRestoredWithInput (*input, property);
    return property != kPropName; // a send's is that of its bus
}

/** Whether they are the same setting of a monitor or cue, which all units share. */
bool areShared (const CMxUndoableProperty::Target& a, const CMxUndoableProperty::Target& b)
{
    const auto find = [] (const CMxUndoableProperty::Target& target)
    { return dynamic_cast<CMxOutput*> (CMxPathConverter::PathToObject (target.first)); };

    auto* output = a.second == b.second ? find (a) : nullptr;
    auto* other = output != nullptr ? find (b) : nullptr;
    if (other == nullptr || output->GetIOType() != other->GetIOType())
        return false;
    return output->GetIOType() == DMixer::kIOMonitor
           || (output->GetIOType() == DMixer::kIOCue && output->GetSynchOut() == other->GetSynchOut());
}
} // namespace

void CMxUndoStep::Add (std::unique_ptr<juce::UndoableAction> action)
{
    if (! action->perform())
        return;

    if (! actions.empty())
        if (auto* merged = actions.back()->createCoalescedAction (action.get()))
        {
            actions.back().reset (merged);
            return;
        }

    actions.push_back (std::move (action));
}

bool CMxUndoStep::IsVoid() const
{
    return std::all_of (actions.begin(), actions.end(),
                        [] (auto& action)
                        {
                            const auto* changes = dynamic_cast<const CMxUndoableProperty*> (action.get());
                            return changes != nullptr && changes->IsVoid();
                        });
}

bool CMxUndoStep::InterruptsRecordings() const
{
    return std::any_of (actions.begin(), actions.end(),
                        [] (auto& action)
                        {
                            const auto* record = dynamic_cast<const CMxUndoableAction*> (action.get());
                            return record != nullptr && record->interruptsRecordings();
                        });
}

template <typename Function>
void CMxUndoStep::ForEachChange (Function&& function)
{
    for (const auto& action : actions)
        if (auto* changes = dynamic_cast<CMxUndoableProperty*> (action.get()))
            changes->ForEach (function);
}

bool CMxUndoStep::HasTouched (const CMxUndoableProperty::Target& control)
{
    bool found = false;
    ForEachChange (
        [&] (const CMxUndoableProperty::Target& target, const CMxUndoableProperty::Change&) {
            found =
                found || CMxUndoableProperty::AreSameControl (target, control) || areShared (target, control);
        });
    return found;
}

void CMxUndoStep::LetPass (CMxUndoStep& ended)
{
    using Target = CMxUndoableProperty::Target;
    using Change = CMxUndoableProperty::Change;

    // the controls that both have touched, from what they were before either of them to what they are now
    CMxUndoableProperty::Changes shared;
    const auto collect = [&shared] (CMxUndoStep& step, CMxUndoStep& other)
    {
        step.ForEachChange (
            [&] (const Target& target, const Change& change)
            {
                if (! other.HasTouched (target))
                    return;
                auto& whole = shared.try_emplace (target, change).first->second;
                const auto lastSet = std::max (whole.lastSet, change.lastSet);
                if (change.firstSet < whole.firstSet)
                    whole = change;
                whole.lastSet = lastSet;
                whole.newValue = CMxUndoableProperty::Read (target);
            });
    };
    collect (*this, ended);
    collect (ended, *this);
    if (shared.empty())
        return;

    ForEachChange (
        [&shared] (const Target& target, Change& change)
        {
            if (const auto entry = shared.find (target); entry != shared.end())
                change.oldValue = change.newValue = entry->second.newValue;
        });
    ended.ForEachChange (
        [&shared] (const Target& target, Change& change)
        {
            if (const auto entry = shared.find (target); entry != shared.end())
                change = entry->second;
        });
    ended.AddInFront (std::make_unique<CMxUndoableProperty> (std::move (shared)));
}

/** Goes back last. So a level and its position do in the order in which they were first touched, by whomever. */
void CMxUndoStep::AddInFront (std::unique_ptr<CMxUndoableProperty> changes)
{
    if (! actions.empty())
        if (auto* merged = changes->createCoalescedAction (actions.front().get()))
        {
            actions.front().reset (merged);
            return;
        }

    actions.insert (actions.begin(), std::move (changes));
}

juce::StringArray CMxUndoStep::GetPlaces (const Actions& actions)
{
    juce::StringArray places;
    for (const auto& action : actions)
        if (const auto* whole = dynamic_cast<const CMxWholeChange*> (action.get()))
            places.addArray (whole->GetPlaces());
    return places;
}

bool CMxUndoStep::HasChangedWhole (const juce::String& path) const
{
    const auto places = GetPlaces (actions);
    return std::any_of (places.begin(), places.end(),
                        [&path] (auto& place) { return CMxWholeChange::IsIn (path, place); });
}

bool CMxUndoStep::Overlaps (const Actions& others) const
{
    const auto own = GetPlaces (actions);
    if (own.isEmpty())
        return false;

    auto touched = GetPlaces (others);
    for (const auto& place : touched)
        if (std::any_of (own.begin(), own.end(),
                         [&place] (auto& path) { return CMxWholeChange::IsIn (path, place); }))
            return true;

    for (const auto& action : others)
        if (auto* changes = dynamic_cast<CMxUndoableProperty*> (action.get()))
            changes->ForEach ([&touched] (auto& target, auto&) { touched.add (target.first); });
    return std::any_of (touched.begin(), touched.end(),
                        [this] (auto& path) { return HasChangedWhole (path); });
}

void CMxUndoStep::CollectChanges (const juce::String& path, CMxUndoableProperty::Changes& found)
{
    ForEachChange (
        [&] (const CMxUndoableProperty::Target& target, const CMxUndoableProperty::Change& change)
        {
            if (target.first != path && ! target.first.startsWith (path + "/"))
                return;
            auto& first = found.try_emplace (target, change).first->second;
            if (change.firstSet < first.firstSet)
                first = change;
        });
}

//======================================================================================================================
CMxUndoStep::StFollow::StFollow (CMxUndoStep& s) : step (s)
{
    step.moved = {}; // the way back or forward may yet be refused
    step.ForEachChange ([this] (auto& target, auto&)
                        { before.push_back (CMxUndoableProperty::Read (target)); });
}

CMxUndoStep::StFollow::~StFollow()
{
    auto value = before.begin();
    step.ForEachChange (
        [&value, &moved = step.moved] (auto& target, auto& change)
        {
            const auto now = CMxUndoableProperty::Read (target);
            if (now != *value++ || moved.targets.count (target) != 0
                || (moved.step != nullptr && moved.step->HasChangedWhole (target.first)
                    && isRestoredWithObject (target)))
                change.oldValue = change.newValue = now;
        });
}

void CMxUndoStep::FollowObjects()
{
    if (moved.step == nullptr || ! Overlaps (moved.step->actions))
        return;

    Actions left;
    for (const auto& action : moved.step->actions)
        if (const auto* whole = dynamic_cast<const CMxWholeChange*> (action.get()))
            for (auto& record : whole->RecordWhatStands())
                left.push_back (std::move (record));
    for (const auto& target : moved.targets)
        if (HasChangedWhole (target.first))
        {
            const auto now = CMxUndoableProperty::Read (target);
            left.push_back (std::make_unique<CMxUndoableProperty> (target.first, target.second, now, now));
        }
    for (const auto& action : left)
        action->perform();
    actions.insert (actions.begin(), std::make_move_iterator (left.begin()),
                    std::make_move_iterator (left.end()));
}

//======================================================================================================================
bool CMxUndoStep::perform()
{
    if (std::exchange (isJoining, false))
        return true;

    NoteMoved();
    for (const auto& action : actions)
        action->perform();
    return true;
}

void CMxUndoStep::NoteMoved()
{
    moved = { this, {} };
    ForEachChange ([this] (auto& target, auto&) { moved.targets.insert (target); });
}

/** What can't go back, as to an output that somebody else has taken meanwhile, stays. Were this false, the toolkit would
    drop the whole history. */
bool CMxUndoStep::undo()
{
    NoteMoved();
    std::for_each (actions.rbegin(), actions.rend(), [] (auto& action) { action->undo(); });
    return true;
}

int CMxUndoStep::getSizeInUnits()
{
    int size = 0;
    for (const auto& action : actions)
        size += action->getSizeInUnits();
    return size;
}
