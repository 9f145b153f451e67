#pragma once

#include "engine/commands/CMxUndoableObject.h"

/** A preset loaded into a channel or an insert. */
class CMxAssignPreset : public CMxUndoableObject
{
public:
    CMxAssignPreset (const juce::String& path, const juce::String& presetName);

    bool redo() override;

private:
    const juce::String presetName;
};
