#include "engine/commands/CMxAssignInsert.h"

#include "engine/model/CMxPathConverter.h"

CMxAssignInsert::CMxAssignInsert (const juce::String& insertPath, const juce::String& name)
    : CMxUndoableObject (insertPath), pluginName (name)
{
}

bool CMxAssignInsert::undo()
{
    if (pluginName.isNotEmpty())
        undone.emplace (path);
    return CMxUndoableObject::undo();
}

bool CMxAssignInsert::redo()
{
    if (undone)
        undone->restore();
    else if (auto* insert = CMxPathConverter::PathToObject (path))
        insert->SetString (kPropEffectName, pluginName);
    return true;
}
