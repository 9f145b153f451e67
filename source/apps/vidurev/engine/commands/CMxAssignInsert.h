#pragma once

#include "engine/commands/CMxUndoableObject.h"

/** A plug-in put into an insert, or taken out with an empty name. */
class CMxAssignInsert : public CMxUndoableObject
{
public:
    CMxAssignInsert (const juce::String& path, const juce::String& pluginName);

    bool redo() override;

private:
    const juce::String pluginName;
};
