#include "engine/commands/CMxUndoableProperty.h"

#include "engine/model/CMxPathConverter.h"
#include "server/mixer/CMxNtwk_Maps.h"

CMxUndoableProperty::CMxUndoableProperty (const juce::String& path, DMixer::Property property,
                                          const juce::var& oldValue, const juce::var& newValue)
    : changes{ { { path, property }, { oldValue, newValue } } }
{
}

CMxUndoableProperty::CMxUndoableProperty (Changes merged) : changes (std::move (merged))
{
    firstPerform = false;
}

bool CMxUndoableProperty::undo() { return apply (&Change::oldValue); }
bool CMxUndoableProperty::redo() { return apply (&Change::newValue); }

bool CMxUndoableProperty::apply (juce::var Change::*which) const
{
    bool allSet = true;
    for (const auto& [target, change] : changes)
    {
        const auto& [path, property] = target;
        auto* object = path.isNotEmpty() ? CMxPathConverter::PathToObject (path) : nullptr;

        DMixer::PropValue value;
        allSet = object != nullptr && CMxNtwk_Maps::setPropertyValueFromVar (property, change.*which, value)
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
        merged.try_emplace (target, change).first->second.newValue = change.newValue;
    return new CMxUndoableProperty (std::move (merged));
}
