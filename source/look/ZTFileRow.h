#pragma once

#include "ZTToolkit.h"

/** How a file, a folder or a place looks in a list. */
namespace ZTFileRow
{
constexpr int height = 40;

enum class Mark
{
    none,
    quiet, ///< in a list that hasn't got the keyboard
    chosen
};

void paint (juce::Graphics&, juce::Rectangle<int>, const juce::String& name, Mark, bool leadsOn);
} // namespace ZTFileRow
