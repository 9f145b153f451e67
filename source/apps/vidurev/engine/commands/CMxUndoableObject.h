#pragma once

#include "engine/commands/CMxUndoableAction.h"
#include "engine/commands/ObjectState.h"

/** A change that is undone by restoring the whole object. Made before the change. */
class CMxUndoableObject : public CMxUndoableAction
{
public:
    explicit CMxUndoableObject (const juce::String& path);

    bool undo() override;

protected:
    const juce::String path;

private:
    const ObjectState before;
};
