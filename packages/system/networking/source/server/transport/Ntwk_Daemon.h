#pragma once

#include "ZTToolkit.h"

/** The frame of a server process without windows, which runs until it is told to terminate. */
class Ntwk_Daemon
{
public:
    /** From here on SIGTERM ends the loop. */
    Ntwk_Daemon();

    int run();

protected:
    ~Ntwk_Daemon() = default;

    virtual void initialize() {}
    virtual void shutdown() {}

    /** Called between messages, at the latest after each idle period. */
    virtual void idle() {}
    virtual int getIdlePeriod() { return 1; } ///< in seconds

private:
    void loop();

    static std::atomic<bool> sTerminate;
};
