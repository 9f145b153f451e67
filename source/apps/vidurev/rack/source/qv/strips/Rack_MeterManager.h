#pragma once

#include "ZTToolkit.h"

class Rack_Meter;

/** Where every meter of the program announces itself. The meters are painted by the fast paint of their windows, so it
    only knows whether any of them moves. */
class Rack_MeterManager
{
public:
    void Add (Rack_Meter*) {}
    void Remove (Rack_Meter*) {}

    /** On each meter pulse. */
    void FastPaintMeters() {}
    /** When the connection is lost. */
    void RepaintMeters() {}

    /** By a meter that no longer shows what it did. */
    void MeterMoved() { pulsesAtRest = 0; }

    /** Whether the meters are to be asked on this pulse. While all stand still and no value changes, it is enough to do so
        now and then. */
    bool IsLookNeeded (unsigned numChangesOfValues)
    {
        constexpr unsigned pulsesToRest = 30, pulsesBetweenLooks = 8;

        if (std::exchange (numChangesSeen, numChangesOfValues) != numChangesOfValues)
            pulsesAtRest = 0;
        return ++pulsesAtRest < pulsesToRest || pulsesAtRest % pulsesBetweenLooks == 0;
    }

private:
    unsigned numChangesSeen = 0, pulsesAtRest = 0;
};
