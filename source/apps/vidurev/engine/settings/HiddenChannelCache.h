#pragma once

#include "engine/settings/UnitSection.h"

/** The channels that the console hides, as it last saved them. They are applied once to each unit whose
    hidden channels neither the session nor the user has set. */
class HiddenChannelCache
{
public:
    /** An array of {"hwId", "channelArea", "channelIndex"}. */
    void setCache (const juce::String& json) { cache = json; }

    void setSessionHasData (bool has) { sessionHasData = has; }
    void markSet (std::uint64_t id);
    /** 0 forgets all units. */
    void clearSet (std::uint64_t id);

    /** Marks a unit if another one is marked. */
    void copyUnit (const HiddenChannelCache&, std::uint64_t from, std::uint64_t to);
    void forgetUnits (const UnitFilter&);

    void applyToTree() const;

private:
    bool isSet (std::uint64_t id) const;

    juce::String cache;
    bool sessionHasData = false;
    HardwareIds::Set unitsSet;
};
