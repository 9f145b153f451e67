#pragma once

#include "ZTToolkit.h"

/** Settings files in the registry's text form (REGEDIT4). */
class ZTKRegFile
{
public:
    /** Stores everything that the file says of the plug-in system in the settings store. False when the file says
        nothing of it, can't be read, or a value can't be stored; the values before it are stored then. */
    static bool LoadRegFile (const juce::String& path);

private:
    static bool loadRegFile (const juce::String& path);
};

/** The same for a path in UTF-8: 0 when imported, else 1. */
int ImportRegFile (const char* path);

/** Copies a key of the current tree and all below it into the settings store: 0, or the first result that was
    none. */
long ImportRegHToX (int root, const char* path);
