#include "engine/model/CMxUndoableProperty.h"

#include "engine/model/CMxPathConverter.h"
#include "engine/model/PropertyVar.h"

CMxUndoableProperty::CMxUndoableProperty (const juce::String& path, DMixer::Property property,
                                          const juce::var& oldValue, const juce::var& newValue)
{
    ++numRecords;
    changes.emplace (Target (path, property), Change{ oldValue, newValue, numRecords, numRecords });
}

CMxUndoableProperty::CMxUndoableProperty (Changes merged) : changes (std::move (merged))
{
    firstPerform = false;
}

bool CMxUndoableProperty::undo()
{
    Steps steps;
    for (const auto& [target, change] : changes)
        steps.emplace (-change.firstSet, Step (target, change.oldValue));
    return apply (steps);
}

bool CMxUndoableProperty::redo()
{
    Steps steps;
    for (const auto& [target, change] : changes)
        steps.emplace (change.lastSet, Step (target, change.newValue));
    return apply (steps);
}

bool CMxUndoableProperty::apply (const Steps& steps)
{
    bool allSet = true;
    for (const auto& [place, step] : steps)
    {
        const auto& [path, property] = step.first;
        auto* object = path.isNotEmpty() ? CMxPathConverter::PathToObject (path) : nullptr;
        if (object != nullptr && ! object->CanComeBack (property, std::abs (place)))
            continue;

        DMixer::PropValue value;
        allSet = object != nullptr && DMixer::setPropertyValueFromVar (property, step.second, value)
                 && object->Set (property, value) == DMixer::kStatusOk && allSet;
    }
    return allSet;
}

juce::UndoableAction* CMxUndoableProperty::createCoalescedAction (juce::UndoableAction* next)
{
    const auto* later = dynamic_cast<CMxUndoableProperty*> (next);
    if (later == nullptr)
        return nullptr;

    auto merged = std::move (changes);
    for (const auto& [target, change] : later->changes)
    {
        auto& whole = merged.try_emplace (target, change).first->second;
        whole.newValue = change.newValue;
        whole.lastSet = change.lastSet;
    }
    return new CMxUndoableProperty (std::move (merged));
}

bool CMxUndoableProperty::IsVoid() const
{
    return std::all_of (changes.begin(), changes.end(),
                        [] (auto& entry)
                        {
                            const auto& [target, change] = entry;
                            // the new value is what was asked for, which may be out of reach
                            return change.oldValue == change.newValue || change.oldValue == Read (target);
                        });
}

juce::var CMxUndoableProperty::Read (const Target& target)
{
    auto* object = CMxPathConverter::PathToObject (target.first);
    DMixer::PropValue value;
    juce::var result;
    if (object != nullptr && object->Get (target.second, value) == DMixer::kStatusOk)
        DMixer::getPropertyValueVar (target.second, value, result);
    return result;
}
