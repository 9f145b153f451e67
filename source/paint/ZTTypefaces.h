#pragma once

#include "ZTToolkit.h"

/** The letters of all pictures and windows: files that lie with the programs, read without asking for installed fonts, so that
    a machine without a display paints the same. */
namespace ZTTypefaces
{
/** The names that the skin uses for Western texts and for Chinese and Japanese ones. */
constexpr auto mainFamily = "Helvetica Neue";
constexpr auto eastAsianFamily = "Droid Sans Fallback";

/** Null when the file is missing. */
juce::Typeface::Ptr load (const char* style);

/** Capitals of the skin's own hand; without its files, any letters of the computer. */
juce::Font bold (float height);
juce::Font regular (float height);

/** Where the file of a style is. Who paints before there are installed ones names others, before the first letter. */
using Finder = juce::File (*) (const juce::String& style);
void setFinder (Finder);
} // namespace ZTTypefaces
