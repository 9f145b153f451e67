#pragma once

#include "engine/settings/UnitSection.h"

/** In which order the units of each combination of hardware were arranged. */
class MultiUnitOrders
{
public:
    /** The unit's place; 0 for a set of fewer than two, the length of the order for a unit that isn't in
        it. */
    int getPosition (const HardwareIds::Set&, std::uint64_t id);

    /** 0 when there is no such place. */
    std::uint64_t getIdAt (const HardwareIds::Set&, int index);

    /** Moves the unit; a place beyond the last one means the last one. */
    void setPosition (const HardwareIds::Set&, std::uint64_t id, unsigned position);

    /** Files of the first generation have the ids in decimal. They are written back in hexadecimal. */
    void read (const juce::XmlElement& interfaceSettings, bool decimalIds);
    void write (juce::XmlElement& interfaceSettings) const;

    bool hasChanged() const { return changed; }
    void clearChanged() { changed = false; }

    bool hasTooManyDevices (int max) const;
    /** Keeps the order of that set alone. */
    void prune (int max, const HardwareIds::Set& keep);

    /** Puts a unit where another one stands, in sets that have no order yet. */
    void copyUnit (const MultiUnitOrders&, std::uint64_t from, std::uint64_t to);
    /** Forgets each set that one of the units is in. */
    void forgetUnits (const UnitFilter&);

    /** "1f_20" for 0x20 and 0x1f. */
    static juce::String configurationOf (const HardwareIds::Set&);

private:
    using Order = std::vector<std::uint64_t>;

    Order orderFor (const HardwareIds::Set&);
    Order makeOrder (const HardwareIds::Set&) const;

    std::map<juce::String, Order> orders;
    bool changed = false;
};
