#include "engine/commands/CMxAssignInsert.h"

#include "engine/model/CMxPathConverter.h"

CMxAssignInsert::CMxAssignInsert (const juce::String& insertPath, const juce::String& name)
    : CMxUndoableObject (insertPath), pluginName (name)
{
}

bool CMxAssignInsert::redo()
{
    if (auto* insert = CMxPathConverter::PathToObject (path))
        insert->SetString (kPropEffectName, pluginName);
    return true;
}
