#pragma once

#include "engine/commands/CMxWholeChange.h"
#include "engine/commands/ObjectState.h"
#include "engine/model/CMxUndoableAction.h"

/** A change that is undone by restoring the whole object. Made before the change. */
class CMxUndoableObject : public CMxUndoableAction, public CMxWholeChange
{
public:
    explicit CMxUndoableObject (const juce::String& path);

    bool undo() override;
    juce::StringArray GetPlaces() const override { return before.GetPlaces(); }

protected:
    const juce::String path;

private:
    const ObjectState before;
};
