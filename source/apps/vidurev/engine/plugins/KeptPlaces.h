#pragma once

#include "ZTToolkit.h"

#include <functional>
#include <map>

class CMxPluginHelper;
class ZTPlugInInstance;

/** The room that plug-ins leave on the DSPs when they are switched off by hand. Who does that may only want to compare, so
    for a minute those that wait for room aren't offered it. Anybody else may take it.

    Message thread only.
*/
class KeptPlaces
{
public:
    static KeptPlaces& get();

    /** Calls the function, which switches a plug-in of the row off. */
    void switchOff (const CMxPluginHelper& row, const ZTPlugInInstance&, const std::function<void()>&);
    void switchedOn (const ZTPlugInInstance&);

    /** How much room is kept, and how much is taken, as the sum of CZTK2Info::GetTotalLoads(). */
    float getLoads();
    static float readAllocated();

private:
    struct Place
    {
        float load;
        juce::uint32 since;
    };
    void keep (std::uint64_t plugIn, float load);

    std::map<std::uint64_t, Place> places; ///< by the plug-in's number
};
