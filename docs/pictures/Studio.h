#pragma once

#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

/** The real driver and engine in the middle of a recording: channels have names, levels, plug-ins and signal. */
class Studio
{
public:
    /** Says on the standard error output what went wrong. */
    bool start();

    DriverProcess driver{ 1 };
    EngineProcess engine;

private:
    static void installPlugIns();
};
