#pragma once

#include "ZTToolkit.h"

/** The letters of all pictures and windows: files of the system's own packages, read without asking for
    installed fonts, so that a machine without a display paints the same. */
namespace ZTTypefaces
{
struct File
{
    const char* family; ///< under which the programs ask for it
    const char* style;
    const char* file;
    const char* folder;
};

/** What goes with the programs. A later row with the same family and style takes the place of an earlier one. */
extern const File files[];
extern const int numFiles;

/** The names that the skin uses for Western texts and for Chinese and Japanese ones. */
constexpr auto mainFamily = "Helvetica Neue";
constexpr auto eastAsianFamily = "Droid Sans Fallback";

juce::File find (const File&);

juce::Typeface::Ptr load (const char* style);

/** Copies the files into the folder, with the index by which the programs find them. Says on standard error what
    is missing. */
bool write (const juce::File& folder);

/** Capitals of the skin's own hand. */
juce::Font bold (float height);
juce::Font regular (float height);
} // namespace ZTTypefaces
