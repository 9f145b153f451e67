#pragma once

#include "ZTToolkit.h"

/** Files of the build: a file that would not change keeps its time, so that nothing is built again for it.
    Each function says on standard error what it couldn't write, and answers false. */
namespace ZTFiles
{
bool write (const juce::File&, const void* data, size_t size);
bool writeText (const juce::File&, const juce::String&);
bool writePicture (const juce::File&, const juce::Image&);
} // namespace ZTFiles
