#pragma once

#include "ZTToolkit.h"

class Rack_Meter;

/** Where every meter of the program announces itself. The meters are painted by the fast paint of their windows, so it
    has nothing to keep. */
class Rack_MeterManager
{
public:
    void Add (Rack_Meter*) {}
    void Remove (Rack_Meter*) {}

    /** On each meter pulse. */
    void FastPaintMeters() {}
    /** When the connection is lost. */
    void RepaintMeters() {}
};
