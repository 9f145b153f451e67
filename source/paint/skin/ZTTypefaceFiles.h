#pragma once

#include "ZTToolkit.h"

/** The typefaces' files, in the packages of the computer that builds. */
namespace ZTTypefaceFiles
{
/** Has everything that is painted from now on take its letters from there. Says on standard error what is missing. */
bool use();

/** Copies them into the folder, with the index by which the programs find them. */
bool write (const juce::File& folder);
} // namespace ZTTypefaceFiles
