#pragma once

#include "engine/settings/UnitSection.h"

#include <optional>

/** How loud the monitors were while each unit was there. Loudspeakers differ, so a unit hands it on to no other. */
class MonitorLevels
{
public:
    /** Nothing for a unit that has never played. */
    std::optional<float> get (std::uint64_t id) const;
    void set (std::uint64_t id, float dB);
    void forgetUnits (const UnitFilter& filter) { levels.forgetUnits (filter); }

    void read (const juce::XmlElement&);
    void write (juce::XmlElement&) const;

    static constexpr auto tag = "MonitorLevels"; ///< also the key in the settings file
    bool hasChanged() const { return levels.changed; }
    void clearChanged() { levels.changed = false; }

private:
    UnitSection<float> levels;
};
