#include "engine/commands/CMxUndoableObject.h"

CMxUndoableObject::CMxUndoableObject (const juce::String& objectPath) : path (objectPath), before (objectPath)
{
}

bool CMxUndoableObject::undo()
{
    before.restore();
    return true;
}
