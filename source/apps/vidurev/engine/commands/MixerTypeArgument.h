#pragma once

#include "ZTToolkit.h"

/** A mixer type as clients name it: by its number or by its display name. */
namespace MixerTypeArgument
{
/** All display names, for the description of a command: "<A|B|C>". */
juce::String description();

/** The type's number, or the fallback when the argument is missing or no type has the name. */
int read (const juce::var& argument, int fallback);
} // namespace MixerTypeArgument
