#pragma once

#include "engine/commands/CMxPostCommand.h"

/** Clears the clip lights of the meters below an object, or of all meters. */
class CMxClearClips : public CMxPostCommand
{
public:
    CMxClearClips();

    DMixer::Status execute (juce::var& in, juce::var& out) override;

    /** With `reset`, the levels the meters hold go too. Does nothing without an object. */
    static void ClearClips (CMxBase*, bool reset);
};
