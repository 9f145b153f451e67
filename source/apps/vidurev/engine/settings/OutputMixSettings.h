#pragma once

#include "ZTToolkit.h"

#include <array>
#include <map>

/** What the cue outputs play: destination, mono switch and source of each. */
class OutputMixSettings
{
public:
    int getCueDestination (unsigned cue) const { return get (cueDestinations, cue, -1); }
    bool getCueMono (unsigned cue) const { return get (cueMonos, cue, 0) != 0; }
    int getCueSource (unsigned cue) const { return get (cueSources, cue, 0); }

    void setCueDestination (unsigned cue, int to) { set (cueDestinations, cue, to); }
    void setCueMono (unsigned cue, bool on) { set (cueMonos, cue, on ? 1 : 0); }
    void setCueSource (unsigned cue, int source) { set (cueSources, cue, source); }

    void read (const juce::PropertySet&);

    /** Stores the groups that changed. */
    void write (juce::PropertySet&);

private:
    enum Group
    {
        cueDestinations,
        cueMonos,
        cueSources,
        numGroups
    };

    struct Values
    {
        std::map<unsigned, int> entries; ///< by cue
        bool changed = false;
    };

    int get (Group, unsigned cue, int fallback) const;
    void set (Group, unsigned cue, int value);

    std::array<Values, numGroups> groups;
};
