#pragma once

#include "engine/settings/HardwareIds.h"

#include <vector>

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

    void applyToTree() const;

private:
    bool isSet (std::uint64_t id) const;

    juce::String cache;
    bool sessionHasData = false;
    std::vector<std::uint64_t> unitsSet;
};
