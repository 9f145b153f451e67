#pragma once

#include "ZTToolkit.h"

/** Settings files in the registry's text form (REGEDIT4). */
class ZTKRegFile
{
public:
    /** Stores everything that the file says of the plug-in system in the settings store: all of it or nothing. The failure
        says in plain words what is wrong. Only the maker's services stay where they are; the names of such values are
        added to the list. */
    static juce::Result LoadRegFile (const juce::String& path, juce::StringArray& passedOver);
};

/** What an import has to tell. */
struct RegImport
{
    std::string problem;
    std::vector<std::string> passedOver;
};

/** The same for a path in UTF-8: 0 when imported, else 1 and the problem. */
int ImportRegFile (const char* path, RegImport&);

/** Copies a key of the current tree and all below it into the settings store: 0, or the first result that was
    none, and the key or value that it was about. */
long ImportRegHToX (int root, const char* path, RegImport&);
