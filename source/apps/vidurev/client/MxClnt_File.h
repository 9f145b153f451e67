#pragma once

#include "ZTToolkit.h"

/** A session, snapshot or preset in a list, or a folder of them. */
class MxClnt_File
{
public:
    /** Paths are relative to the list: "Name", or "Folder/Name". */
    MxClnt_File (const juce::String& path, bool isFolder, bool isLocked);

    juce::String path;
    juce::String name; ///< to show: without the folder
    bool isFolder = false;
    bool isLocked = false; ///< can't be overwritten, moved or deleted
};
