#pragma once

#include "vocabulary/CMxObject.h"

/** Whole sessions as texts, for local programs that keep the mixer's state inside their own projects. */
namespace PipeSession
{
/** Rebuilds the mixer tree from a session. One that arrives while another is being loaded is loaded after it,
    unless a newer one takes its place. When the present mix is kept elsewhere, its changes aren't among the modified
    sessions. */
DMixer::Status load (const juce::String& xml, bool isPresentKept = false);

juce::String save();

/** The same for a song's file. */
juce::String handOut();

/** A number that tells mixes apart (getMixPrint): the mixer's, or a session's. */
juce::int64 getPrint();
juce::int64 getPrint (const juce::String& xml);

/** Whether the mixer has this very mix, which came from save(). */
bool isHeard (const juce::String& xml);
} // namespace PipeSession
