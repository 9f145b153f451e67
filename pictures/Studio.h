#pragma once

#include "shell/ZTKVidurevApp.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

/** The real driver, engine and console in the middle of a recording: channels have names, levels, plug-ins and
    signal. The engine runs in this process, as in the program itself. */
class Studio : private juce::Timer
{
public:
    ~Studio();

    /** Says on the standard error output what went wrong. */
    bool start();

    /** What other clients ask of the mixer. */
    void ask (const std::vector<std::string>& requests);

    ZTKVidurevApp& getConsole() const { return *app; }

    DriverProcess driver;

private:
    /** On a thread of its own, since the mixer answers on this one. */
    void talk (const std::function<void (MixerClient&)>&);
    static void installPlugIns();
    void timerCallback() override; ///< the musicians play

    juce::Random random{ 4 };
    const int port = EngineProcess().getPort(); // a free one
    std::unique_ptr<ZTKVidurevApp> app;
};
