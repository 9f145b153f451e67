#pragma once

#include "device-info/CZTK2Info.h"
#include "ZTToolkit.h"

/** Describes software, units and computer for the maker's support. */
class ZTKSystemLogger
{
public:
    /** Writes the whole profile and answers the file's path, empty when none was written. */
    static juce::String Log (const juce::String& path, CZTK2Info*, juce::var& profile);

    /** Fills `profile`, which holds an object, with what the usage reports tell of a unit that came. */
    static void LogConnectEventProfile (CZTK2Info*, juce::var& profile);

    /** Now, such as "2024-05-01T13:45:09Z". */
    static juce::String getTimeStamp();
};
