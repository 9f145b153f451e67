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
    if (property == kPropTalkbackEnabled)
        return false; // it belongs to the studio
    if (auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path)))
        return IsRestoredWithInput (*input, property);
    return property != kPropName && property != kPropIsolate; // of a bus
}

/** The property itself, or the level that it is the position of on a fader. */
DMixer::Property levelOf (DMixer::Property property)
{
    static const auto levels = []
    {
        constexpr auto ending = "Tapered";
        std::vector<DMixer::Property> found;
        for (int i = 0; i < DMixer::kPropertyCount; ++i)
        {
            const auto name = DMixer::GetPropertyName ((DMixer::Property) i);
            const auto level =
                name.endsWith (ending) ? name.upToLastOccurrenceOf (ending, false, false) : name;
            found.push_back ((DMixer::Property) DMixer::GetPropertiesMap().getIntValue (level, i));
        }
        return found;
    }();
    return levels[(size_t) property];
}

CMxUndoStep::Control controlOf (const CMxUndoableProperty::Target& target)
{
    const auto& [path, property] = target;
    const auto level = levelOf (property);
    auto* output = path.contains ("/outputs/")
                       ? dynamic_cast<CMxOutput*> (CMxPathConverter::PathToObject (path))
                       : nullptr;
    if (output != nullptr && output->GetIOType() == DMixer::kIOMonitor)
        return { "monitor", level };
    if (output != nullptr && output->GetIOType() == DMixer::kIOCue)
        return { "cue " + juce::String (output->GetSynchOut()), level };
    return { path, level };
}
} // namespace

void CMxUndoStep::Add (std::unique_ptr<juce::UndoableAction> action)
{
    if (! action->perform())
        return;

    NoteTouched (*action);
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

void CMxUndoStep::NoteTouched (juce::UndoableAction& action)
{
    if (auto* changes = dynamic_cast<CMxUndoableProperty*> (&action))
        changes->ForEach ([this] (auto& target, auto&) { touched[controlOf (target)].insert (target); });
}

void CMxUndoStep::LetPass (CMxUndoStep& ended)
{
    using Target = CMxUndoableProperty::Target;
    using Change = CMxUndoableProperty::Change;

    std::set<Target> targets;
    const bool isSmaller = touched.size() < ended.touched.size();
    const auto &few = isSmaller ? touched : ended.touched, &many = isSmaller ? ended.touched : touched;
    for (const auto& [control, some] : few)
        if (const auto others = many.find (control); others != many.end())
            for (const auto* ofControl : { &some, &others->second })
                targets.insert (ofControl->begin(), ofControl->end());
    if (targets.empty())
        return;

    // the controls that both have touched, from what they were before either of them to what they are now
    CMxUndoableProperty::Changes shared;
    for (auto* step : { this, &ended })
        step->ForEachChange (
            [&] (const Target& target, const Change& change)
            {
                if (targets.count (target) == 0)
                    return;
                auto& whole = shared.try_emplace (target, change).first->second;
                const auto lastSet = std::max (whole.lastSet, change.lastSet);
                if (change.firstSet < whole.firstSet)
                    whole = change;
                whole.lastSet = lastSet;
                whole.newValue = CMxUndoableProperty::Read (target);
            });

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
    NoteTouched (*changes);
    if (! actions.empty())
        if (auto* merged = changes->createCoalescedAction (actions.front().get()))
        {
            actions.front().reset (merged);
            return;
        }

    actions.insert (actions.begin(), std::move (changes));
}

juce::StringArray CMxUndoStep::GetPlaces (Actions::const_iterator first, Actions::const_iterator end)
{
    juce::StringArray places;
    for (; first != end; ++first)
        if (const auto* whole = dynamic_cast<const CMxWholeChange*> (first->get()))
            places.addArray (whole->GetPlaces());
    return places;
}

bool CMxUndoStep::IsInOneOf (const juce::StringArray& places, const juce::String& path)
{
    return std::any_of (places.begin(), places.end(),
                        [&path] (auto& place) { return CMxWholeChange::IsIn (path, place); });
}

bool CMxUndoStep::HasChangedWhole (const juce::String& path) const
{
    return IsInOneOf (GetPlaces (actions), path);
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
    for (auto action = step.actions.begin(); action != step.actions.end(); ++action)
        if (auto* changes = dynamic_cast<CMxUndoableProperty*> (action->get()))
        {
            const auto changedLater = GetPlaces (std::next (action), step.actions.end());
            changes->ForEach (
                [&] (auto& target, auto&)
                {
                    before.push_back (IsInOneOf (changedLater, target.first)
                                          ? std::nullopt
                                          : std::optional (CMxUndoableProperty::Read (target)));
                });
        }
}

CMxUndoStep::StFollow::~StFollow()
{
    const auto& moved = step.moved;
    std::set<Control> movedControls; // where both hands were, a value may be what it was and yet be another's
    for (const auto& [target, change] : moved.targets)
        movedControls.insert (controlOf (target));

    auto value = before.begin();
    step.ForEachChange (
        [&] (auto& target, auto& change)
        {
            const auto now = CMxUndoableProperty::Read (target);
            const auto& then = *value++;
            if ((then.has_value() && now != *then) || movedControls.count (controlOf (target)) != 0
                || (moved.step != nullptr && moved.step->HasChangedWhole (target.first)
                    && isRestoredWithObject (target)))
                change.oldValue = change.newValue = now;
        });
}

juce::var CMxUndoStep::Moved::Read (const CMxUndoableProperty::Target& target) const
{
    const auto entry = targets.find (target);
    auto* input = entry != targets.end()
                      ? dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (target.first))
                      : nullptr;
    return input != nullptr && input->IsLinkedRightChannel() ? entry->second.newValue
                                                             : CMxUndoableProperty::Read (target);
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

    // A level and its position lead back in the order in which they did just now.
    std::multimap<std::int64_t, CMxUndoableProperty::Target> inOrder;
    for (const auto& [target, change] : moved.targets)
        if (HasChangedWhole (target.first))
            inOrder.emplace (change.firstSet, target);
    for (const auto& [number, target] : inOrder)
    {
        const auto now = moved.Read (target);
        left.push_back (std::make_unique<CMxUndoableProperty> (target.first, target.second, now, now));
    }

    for (const auto& action : left)
    {
        action->perform();
        NoteTouched (*action);
    }
    actions.insert (actions.begin(), std::make_move_iterator (left.begin()),
                    std::make_move_iterator (left.end()));
}

//======================================================================================================================
bool CMxUndoStep::perform()
{
    if (std::exchange (isJoining, false))
    {
        touched.clear(); // nobody compares it any more
        return true;
    }

    moved = { this, {} };
    ForEachChange (
        [this] (auto& target, auto& change) {
            moved.targets[target] = { change.newValue, change.newValue, -change.lastSet, -change.firstSet };
        });
    for (const auto& action : actions)
        action->perform();
    return true;
}

/** What can't go back, as to an output that somebody else has taken meanwhile, stays. Were this false, the toolkit would
    drop the whole history. */
bool CMxUndoStep::undo()
{
    moved = { this, {} };
    ForEachChange (
        [this] (auto& target, auto& change)
        {
            moved.targets.insert (
                { target, { change.oldValue, change.oldValue, change.firstSet, change.lastSet } });
        });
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
