#pragma once

#include "engine/commands/CMxUndoableObject.h"

/** A plug-in put into an insert, or taken out with an empty name. A redo brings it back with the settings that it had when
    it was undone: not all of them are steps of their own. */
class CMxAssignInsert : public CMxUndoableObject
{
public:
    CMxAssignInsert (const juce::String& path, const juce::String& pluginName);

    bool undo() override;
    bool redo() override;

private:
    const juce::String pluginName;
    std::optional<ObjectState> undone;
};
