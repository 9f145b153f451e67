#include "engine/commands/CMxUndoableObject.h"

#include "engine/commands/ObjectXml.h"

CMxUndoableObject::CMxUndoableObject (const juce::String& objectPath)
    : path (objectPath), before (ObjectXml::take (objectPath))
{
}

bool CMxUndoableObject::undo()
{
    ObjectXml::load (path, before.get());
    return true;
}
