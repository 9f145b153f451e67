#pragma once

#include "engine/commands/CMxUndoableAction.h"

#include <memory>

/** A pair of inputs linked or unlinked. Undoing it restores both channels. Made before the change. */
class CMxSetStereo : public CMxUndoableAction
{
public:
    CMxSetStereo (const juce::String& path, bool stereo);

    bool undo() override;
    bool redo() override;

private:
    const juce::String path;
    const bool stereo;
    /** The left and the right channel by their paths; none when the input has no partner. */
    std::vector<std::pair<juce::String, std::unique_ptr<juce::XmlElement>>> before;
};
