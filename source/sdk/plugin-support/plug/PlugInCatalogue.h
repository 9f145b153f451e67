#pragma once

#include "ZTToolkit.h"

#include <map>

/** What the lists beside the installed plug-ins say of each, by its identifier: four letters under "id".

    A plug-in without an entry has its power switch as its last parameter. The lists are read once.
*/
class PlugInCatalogue
{
public:
    static const PlugInCatalogue& get();

    /** A list as it stands in the file. What is known already stays as it is. */
    void add (const juce::var& entries);

    /** All ones when there is none. The highest bit marks a second kind of power parameter. */
    uint32_t powerParameter (int pluginID, int numParameters) const;

    bool NeedsRTASOverlayHack (int pluginID) const { return find (pluginID)["overlayWindow"]; }

    /** Tools of the maker's own that nobody reports. */
    bool isUtility (int pluginID) const { return find (pluginID)["utility"]; }

private:
    const juce::var& find (int pluginID) const;

    std::map<int, juce::var> byID;
};
