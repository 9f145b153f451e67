#pragma once

#include "ZTToolkit.h"

class ZTPlugInInstance;

/** The preset and bank files of VST2 plug-ins (.fxp, .fxb), which also carry a plug-in's settings in
    sessions.

    Such data comes from files and from clients: it is checked whole before the plug-in sees any of it.
*/
namespace ZTPresetFile
{
/** False, with the plug-in unchanged, for data that is no such file or is shorter than it says. */
bool Load (ZTPlugInInstance&, const void* data, size_t size);

/** The plug-in's settings as a file of that kind. */
void SaveState (ZTPlugInInstance&, juce::MemoryBlock&);
/** The program that is heard, as a preset file. False when the plug-in doesn't hand it out. */
bool SaveProgram (ZTPlugInInstance&, juce::MemoryBlock&);
} // namespace ZTPresetFile
