#pragma once

#include "engine/settings/UnitSection.h"

/** What each unit's headphones play. */
class HeadphoneSources
{
public:
    /** With nothing stored, the second headphones play source 2 and all others source 1. */
    int get (std::uint64_t id, unsigned headphone) const;
    void set (std::uint64_t id, unsigned headphone, int source);

    void copyUnit (const HeadphoneSources&, std::uint64_t from, std::uint64_t to, UnitCopy);
    void forgetUnits (const UnitFilter& filter) { sources.forgetUnits (filter); }

    void read (const juce::XmlElement&);
    void write (juce::XmlElement&) const;

    static constexpr auto tag = "HpDeviceMixInSources"; ///< also the key in the settings file
    bool hasChanged() const { return sources.changed; }
    void clearChanged() { sources.changed = false; }
    bool isEmpty() const { return sources.entries.empty(); }

private:
    UnitSection<int, unsigned> sources; ///< by number
};
