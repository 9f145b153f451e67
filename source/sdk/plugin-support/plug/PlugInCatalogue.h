#pragma once

#include "ZTToolkit.h"

#include <map>

/** What the list beside the installed plug-ins says of each, by its identifier: four letters under "id".

    A plug-in without an entry has its power switch as its last parameter. The list is read once.
*/
class PlugInCatalogue
{
public:
    static const PlugInCatalogue& get();

    explicit PlugInCatalogue (const juce::var& entries);

    /** All ones when there is none. The highest bit marks a second kind of power parameter. */
    uint32_t powerParameter (int pluginID, int numParameters) const;

    bool needsOverlayWindow (int pluginID) const { return find (pluginID)["overlayWindow"]; }

    /** Tools of the maker's own that nobody reports. */
    bool isUtility (int pluginID) const { return find (pluginID)["utility"]; }

private:
    const juce::var& find (int pluginID) const;

    std::map<int, juce::var> byID;
};
