#pragma once

#include "ZTToolkit.h"

#include <vector>

/** Renames that belong together, such as those of a list whose numbers move up. */
namespace FileMoves
{
struct Move
{
    juce::File from;
    juce::File to;
};

/** Whether two names lead to one file or folder: some disks don't tell small letters from capitals. */
bool isSame (const juce::File&, const juce::File&);

/** Renames all or nothing, in whatever order works; names may change places. Never replaces a file. */
bool renameAll (std::vector<Move>);

/** The renames that free an index in a list of numbered files or folders. The neighbours below move down
    when there is a free index under them, else those above move up; index 0 is never taken. */
std::vector<Move> makeRoom (const juce::Array<juce::File>& numbered, int index);

/** The first of the files with that index, or File(). */
juce::File findIndex (const juce::Array<juce::File>& numbered, int index);
} // namespace FileMoves
