#pragma once

#include "engine/model/CMxUndoableAction.h"
#include "vocabulary/Vocabulary.h"

#include <map>
#include <memory>

/** Changes of single properties. Records that follow one another within a step merge: each property then
    goes back to its first value and forward to its last one, in an order that suits properties that change
    each other, such as a level and its fader position. */
class CMxUndoableProperty : public CMxUndoableAction
{
public:
    /** The values are in the form that network clients see. */
    CMxUndoableProperty (const juce::String& path, DMixer::Property, const juce::var& oldValue,
                         const juce::var& newValue);

    bool undo() override;
    bool redo() override;
    juce::UndoableAction* createCoalescedAction (juce::UndoableAction* next) override;

    struct Change
    {
        juce::var oldValue;
        juce::var newValue;
        std::int64_t firstSet; ///< counted over all records
        std::int64_t lastSet;
    };

    using Target = std::pair<juce::String, DMixer::Property>;
    using Changes = std::map<Target, Change>;

    explicit CMxUndoableProperty (Changes merged);

    /** Calls function (target, change) for each property. */
    template <typename Function>
    void ForEach (Function&& function)
    {
        for (auto& [target, change] : changes)
            function (target, change);
    }

    /** Whether each property has its first value again. */
    bool IsVoid() const;

    /** How many changes have been recorded up to now, by which they are counted. */
    static std::int64_t GetNumRecords() { return numRecords; }

    /** The present value; void when the object is gone. */
    static juce::var Read (const Target&);

private:
    using Step = std::pair<Target, juce::var>;
    using Steps = std::map<std::int64_t, Step>;

    static bool apply (const Steps&);

    inline static std::int64_t numRecords = 0;

    Changes changes;
};
