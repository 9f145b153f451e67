/*
 * Runs a server without windows from toolkit start to shutdown(), dispatching messages and calling
 * idle() in between until SIGTERM sets the flag.
 */
#include "server/transport/Ntwk_Daemon.h"

#include <csignal>

std::atomic<bool> Ntwk_Daemon::sTerminate{ false };

Ntwk_Daemon::Ntwk_Daemon()
{
    std::signal (SIGTERM, [] (int) { sTerminate = true; });
}

int Ntwk_Daemon::run()
{
    const juce::ScopedJuceInitialiser_GUI toolkit;
    initialize();
    loop();
    shutdown();
    return 0;
}

void Ntwk_Daemon::loop()
{
    try
    {
        // The flag is looked at between rounds, with the default period about once a second.
        while (! sTerminate
               && juce::MessageManager::getInstance()->runDispatchLoopUntil (getIdlePeriod() * 1000))
            idle();
    }
    catch (const std::exception& error)
    {
        juce::JUCEApplicationBase::sendUnhandledException (&error, __FILE__, __LINE__);
    }
}
