#pragma once

#include "vocabulary/CMxObject.h"

/** Whole sessions as texts, for local programs that keep the mixer's state inside their own projects. */
namespace PipeSession
{
/** Rebuilds the mixer tree from a session. One that arrives while another is being loaded is loaded after it,
    unless a newer one takes its place. */
DMixer::Status load (const juce::String& xml);

juce::String save();
} // namespace PipeSession
