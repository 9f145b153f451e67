#pragma once

#include "device-info/DriverAccess.h"
#include "RunningEngine.h"
#include "support/DriverProcess.h"
#include <gtest/gtest.h>

/** An engine whose driver is the program, with a virtual card, in the place of the one that notes calls. */
class EngineWithDriver : public RunningEngine
{
public:
    EngineWithDriver()
    {
        DriverAccess::SetOpener (nullptr);
        EXPECT_TRUE (process.start());
        StartWithUnits();
    }

    DriverProcess process;
};
