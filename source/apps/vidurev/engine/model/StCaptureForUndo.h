#pragma once

#include "vocabulary/Vocabulary.h"

#include <memory>
#include <vector>

class CMxBase;

/** Records one property change: made before the change, captured after it. Changes made by the object
    within its own change are not recorded again. */
class StCaptureForUndo
{
public:
    StCaptureForUndo (CMxBase&, DMixer::Property, const DMixer::PropValue& newValue);
    ~StCaptureForUndo();

    /** Keeps the record. Without it, the change was none. */
    void Capture();

    /** Another object is about to follow the change that is being made: both are one step. */
    static void AddFollower (CMxBase&, DMixer::Property, const DMixer::PropValue& newValue);

private:
    StCaptureForUndo* const before;
    std::vector<std::unique_ptr<juce::UndoableAction>> actions;
    JUCE_DECLARE_NON_COPYABLE (StCaptureForUndo)
};
