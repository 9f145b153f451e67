#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Places.h"

#include <map>

/** What hands have set while units changed places and nobody knew what a path leads to.

    It waits for the new tree and goes to the mixer that it was meant for then, wherever that is now. What was meant for
    the monitor goes to the unit that has the monitor. Where the mixer has gone, the value goes with it.
*/
class MxClnt_LateSets
{
public:
    explicit MxClnt_LateSets (MxClnt_Application&);

    bool isForMonitor (const juce::String& path) const;
    /** Of each path the last value counts. */
    void add (const juce::String& path, const juce::var& value);
    /** There is a new tree: from now on paths are meant as they are there. */
    void placesAreKnown();
    /** Those that still have a place, with their present paths. */
    std::map<juce::String, juce::var> take() { return std::exchange (values, {}); }

    /** For a mixer that is lost. */
    void forget();

private:
    /** Today's path of what this one led to; empty when that has gone. */
    juce::String findNewPath (const juce::String& oldPath) const;
    /** Of the monitor output; empty without one. */
    juce::String getMonitorPath() const;

    MxClnt_ApplicationRef appRef;
    std::map<juce::String, juce::var> values;
    MxClnt_Places places; ///< in the tree before, as is the monitor's path
    juce::String monitorPath;
};
