#pragma once

#include "ZTToolkit.h"

/** The messages and questions of this program. */
namespace MessageWindow
{
/** Shows a message above all windows and waits: the index of the button. Return is the first, Escape the last. Only
    while somebody can see it. */
int Ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons);

/** Shows a warning beside the windows, which go on meanwhile. While it is there, the same isn't shown again. */
void Warn (const juce::String& title, const juce::String& text);
} // namespace MessageWindow
