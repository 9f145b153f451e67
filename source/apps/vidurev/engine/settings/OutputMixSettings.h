#pragma once

#include "ZTToolkit.h"

#include <array>
#include <cstdint>
#include <map>

/** What the cue and headphone outputs play: destination, mono switch and source of each cue, source of
    each unit's headphones. */
class OutputMixSettings
{
public:
    int getCueDestination (unsigned cue) const { return get (cueDestinations, cue, -1); }
    bool getCueMono (unsigned cue) const { return get (cueMonos, cue, 0) != 0; }
    int getCueSource (unsigned cue) const { return get (cueSources, cue, 0); }

    /** With nothing stored, the second headphones play source 2 and all others source 1. */
    int getHeadphoneSource (std::uint64_t deviceId, unsigned headphone) const;

    void setCueDestination (unsigned cue, int to) { set (cueDestinations, cue, to); }
    void setCueMono (unsigned cue, bool on) { set (cueMonos, cue, on ? 1 : 0); }
    void setCueSource (unsigned cue, int source) { set (cueSources, cue, source); }
    void setHeadphoneSource (std::uint64_t deviceId, unsigned headphone, int source);

    void read (const juce::PropertySet&);

    /** Stores the groups that changed. */
    void write (juce::PropertySet&);

private:
    enum Group
    {
        cueDestinations,
        cueMonos,
        cueSources,
        headphoneSources,
        numGroups
    };

    struct Values
    {
        std::map<std::uint64_t, int> entries;
        bool changed = false;
    };

    int get (Group, std::uint64_t key, int fallback) const;
    void set (Group, std::uint64_t key, int value);

    std::array<Values, numGroups> groups;
};
