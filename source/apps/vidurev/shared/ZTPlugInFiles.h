#pragma once

#include "ZTToolkit.h"

/** Where plug-ins and their files lie, and the names by which people and files know a plug-in. */
namespace ZTPlugInFiles
{
/** The user's own plug-ins, one shared object "ZTK <name>.vst" each. */
juce::File PlugIns();
/** Where plug-ins may lie, the user's folders and those of the installation; what stands first goes before the rest. */
juce::Array<juce::File> AllFolders();
/** The plug-ins in all of them, the first of each file name. */
juce::Array<juce::File> FindInstalled();
/** The presets of all plug-ins, in a folder for each. */
juce::File Presets();
/** The pages that show plug-ins in a browser, in a folder for each. */
juce::File RemoteGUIs();
/** Where the maker's plug-ins put the settings that are copied from one to another. */
juce::File Clipboard();
/** The updater's journal. It is there while an update is under way, and after one that was cut off. */
juce::File UnfinishedUpdate();
/** The ZTTurn in the folder of caches that the updater has while it is at work. */
constexpr const char* updatersTurn = "updater.lock";

/** "ZTK Name" for the debug build of "ZTK Name". */
juce::String RemoveDebugFromPluginName (const juce::String& name);
/** "Name" for both. */
juce::String TruncatePluginName (const juce::String& name);
/** Shortens a name to that many characters, the least telling ones first: blanks, signs, lower-case vowels,
    other lower-case letters, each from the end. A length of 0 leaves it as it is. */
juce::String AdjustPluginName (const juce::String& name, int maxLength);
} // namespace ZTPlugInFiles
