#pragma once

#include "ZTToolkit.h"

/** Names and places of snapshots. A snapshot is called "001 - Live/002 - Chorus": a folder and a file,
    each with its position in front. */
namespace ZTSnapshotUtils
{
/** Splits a name into its position and the rest. Without " - " the rest is the whole name; when what
    stands before it is no position, both results stay as they were. */
bool stripIndexString (const juce::String& name, juce::String& index, juce::String& rest,
                       bool keepSeparator = false);

/** The name without its position, or the whole name when it has none. */
juce::String withoutIndex (const juce::String& name);

/** The position in front of a name, -1 when there is none. */
int getIndex (const juce::String& name);

/** "007 - text" */
juce::String createIndexedString (int index, const juce::String& text);

/** Only a name of exactly two parts is a snapshot's. */
bool getFolderAndFile (const juce::String& name, juce::String& folder, juce::String& file);

juce::File getSnapshotsFolder (bool create);

/** Whether a path lies on the disk of the user's documents. */
bool isUserVolume (const juce::String& path);

/** Where snapshots are exported to on one of the ZTVolumes; empty when there is none of that name or a
    name is unsafe. */
juce::String getExportPath (const juce::String& volume, const juce::String& folder = {});

/** Whether nothing may be written at a path, which need not exist. */
bool isPathLocked (const juce::String& path);
} // namespace ZTSnapshotUtils
