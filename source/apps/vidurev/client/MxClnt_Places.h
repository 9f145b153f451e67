#pragma once

#include "ZTToolkit.h"

#include <vector>

/** An order of the units' mixers, known by their "ObjectID".

    All paths below "/devices" begin with a place in that order, so they lead elsewhere when units come, go or change
    places.
*/
class MxClnt_Places
{
public:
    MxClnt_Places() = default;
    explicit MxClnt_Places (std::vector<int> mixersInOrder) : mixers (std::move (mixersInOrder)) {}

    /** Whether each mixer can be told from the others. */
    bool areKnown() const;
    bool areNewOrderOf (const MxClnt_Places&) const;
    /** The mixer's place, -1 when it has none. */
    int find (int mixer) const;
    const std::vector<int>& getMixers() const { return mixers; }

    /** What leads there in another order; empty when the mixer isn't in it. A path to no unit stays as it is. */
    juce::String findPath (const juce::String& path, const MxClnt_Places& other) const;

    /** Whether the path leads to one of a unit's inputs, or to something of an input's. */
    static bool isInput (const juce::String& path);

    bool operator== (const MxClnt_Places& other) const { return mixers == other.mixers; }
    bool operator!= (const MxClnt_Places& other) const { return mixers != other.mixers; }

private:
    std::vector<int> mixers;
};
