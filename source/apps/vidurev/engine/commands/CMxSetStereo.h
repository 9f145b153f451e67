#pragma once

#include "engine/commands/CMxWholeChange.h"
#include "engine/commands/ObjectState.h"
#include "engine/model/CMxUndoableAction.h"

/** A pair of inputs linked or unlinked. Undoing it restores both channels. Made before the change. */
class CMxSetStereo : public CMxUndoableAction, public CMxWholeChange
{
public:
    CMxSetStereo (const juce::String& path, bool stereo);

    bool undo() override;
    bool redo() override;
    juce::StringArray GetPlaces() const override { return before.GetPlaces(); }

private:
    void set (bool on) const;

    const juce::String path;
    const bool stereo;
    const ObjectState before;
    std::int64_t pairedSince; ///< of the link that it makes or ends
};
