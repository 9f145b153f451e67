#pragma once

#include "engine/settings/DeviceSettings.h"
#include "engine/settings/HeadphoneSources.h"
#include "engine/settings/HiddenChannelCache.h"
#include "engine/settings/MonitorLevels.h"
#include "engine/settings/MultiUnitOrders.h"
#include "engine/settings/SurroundSettings.h"

#include <memory>

/** All that is kept by a unit's identifier, and outlives its stay.

    A mixer without a unit has a makeshift identifier. What is kept by that belongs to the mix: it is saved with the
    mixer, and never in the settings file.

    Identifiers may have their offline bit or not. An operation that is repeated changes nothing more.
*/
class UnitSettings
{
public:
    /** A makeshift identifier gives way to a unit's own. What was set while there was no unit wins, for the rest the
        unit's settings stay. */
    void move (std::uint64_t makeshift, std::uint64_t unit);

    /** A unit comes in the place of one that is away. It gets what it has no setting of its own for; the absent one
        keeps everything. */
    void takeOver (std::uint64_t absent, std::uint64_t standIn);

    /** A makeshift identifier is given out or given back. */
    void forget (std::uint64_t makeshift);

    /** Forgets all makeshift identifiers. */
    void forgetMakeshift();

    //==================================================================================================================
    /** One unit's settings and its identifier, as they are saved with a mixer. */
    std::unique_ptr<juce::XmlElement> toXml (std::uint64_t id) const;

    /** Gives a unit the settings of a saved one, whose identifier was another one. */
    void fromXml (const juce::XmlElement&, std::uint64_t id, UnitCopy);

    static constexpr auto tag = "unit_settings";
    /** 0 when the element has none. */
    static std::uint64_t savedId (const juce::XmlElement&);

    //==================================================================================================================
    DeviceSettings channels;
    HeadphoneSources headphones;
    MonitorLevels monitors;
    MultiUnitOrders orders;
    SurroundSettings surround;
    HiddenChannelCache hiddenChannels;

private:
    void copyUnit (const UnitSettings&, std::uint64_t from, std::uint64_t to, UnitCopy);
    void forgetUnits (const UnitFilter&);
};
