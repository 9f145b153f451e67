#pragma once

#include "ZTToolkit.h"

/** A typeface that was read from a file. */
struct ZTTypefaceFile
{
    /** Null for a file that holds none with outlines: the toolkit would end the program. */
    static ZTTypefaceFile read (const juce::File&);

    /** Whether it shows more than the box that stands for letters it doesn't have. */
    bool has (juce::juce_wchar) const;

    juce::Typeface::Ptr typeface;
    float height = 1; ///< of its line, where a letter's square is 1; the toolkit makes all lines equally high
};
