#pragma once

#include "ZTToolkit.h"

/** Tells the user when the mixer has refused to save, move or delete a file: the panel where he asked for it has closed
    by then. Other refusals are only logged. */
void TellRefusal (const juce::String& commandPath, const juce::String& error);
