#pragma once

#include "driver/card/DriverHost.h"
#include "platform/power/ZTSleepSignal.h"

/** Lets the cards sleep and wake with the computer, and silences them before it goes off. */
class DriverPower
{
public:
    explicit DriverPower (DriverHost& driverHost);
    ~DriverPower();

private:
    void listen();

    ZTSleepSignal signal;
    int wakeUp[2] = { -1, -1 };
    std::thread thread;
};
