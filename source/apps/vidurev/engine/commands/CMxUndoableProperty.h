#pragma once

#include "engine/commands/CMxUndoableAction.h"
#include "engine/model/Vocabulary.h"

#include <map>
#include <memory>

/** Changes of single properties. Records that follow one another within a step merge: each property then
    goes back to its first value and forward to its last one. */
class CMxUndoableProperty : public CMxUndoableAction
{
public:
    /** The values are in the form that network clients see. */
    CMxUndoableProperty (const juce::String& path, DMixer::Property, const juce::var& oldValue,
                         const juce::var& newValue);

    bool undo() override;
    bool redo() override;
    juce::UndoableAction* createCoalescedAction (juce::UndoableAction* next) override;

private:
    struct Change
    {
        juce::var oldValue;
        juce::var newValue;
    };

    using Target = std::pair<juce::String, DMixer::Property>;

    using Changes = std::map<Target, Change>;

    explicit CMxUndoableProperty (Changes merged);
    bool apply (juce::var Change::*value) const;

    Changes changes;
};
