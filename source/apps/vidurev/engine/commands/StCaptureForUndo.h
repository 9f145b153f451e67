#pragma once

#include "vocabulary/Vocabulary.h"

#include <memory>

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

private:
    const bool before;
    std::unique_ptr<juce::UndoableAction> action;
    JUCE_DECLARE_NON_COPYABLE (StCaptureForUndo)
};
