#include "engine/commands/CMxAssignPreset.h"

#include "engine/model/CMxPathConverter.h"

CMxAssignPreset::CMxAssignPreset (const juce::String& objectPath, const juce::String& name)
    : CMxUndoableObject (objectPath), presetName (name)
{
}

bool CMxAssignPreset::redo()
{
    if (auto* object = CMxPathConverter::PathToObject (path))
        object->SetString (kPropPreset, presetName);
    return true;
}
