/*
 * Starts and stops the programs that accompany the engine, and raises its own windows. Processes
 * are found by name through ZTPrograms, where 0 means that none runs; starting and stopping the
 * console both wait a limited time for that answer to change.
 */
#include "shell/ShellPrograms.h"

#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "platform/ZTPrograms.h"

#include <csignal>

namespace
{
// Asks before each sleep, so it returns at once when there is nothing to wait for, and gives up
// silently after the last attempt.
void WaitWhile (const std::function<bool()>& condition, int attempts, int milliseconds)
{
    for (int attempt = 0; attempt < attempts && condition(); ++attempt)
        juce::Thread::sleep (milliseconds);
}
} // namespace

bool ShellPrograms::LaunchMeter()
{
    const auto program = ZTPrograms::find (ZTPrograms::meter);
    if (! program.empty() && ZTPrograms::start (program))
        return true;

    ZTDialogs::tell ("Unable to launch ZTK Meter",
                     "There was an error when attempting to launch the ZTK Meter ("
                         + juce::String (program.empty() ? "ztk-meter" : program) + ").");
    return false;
}

void ShellPrograms::LaunchVidurevShellIfNotRunning()
{
    const auto notRunning = [] { return ZTPrograms::findProcess (ZTPrograms::console) == 0; };
    const auto program = ZTPrograms::find (ZTPrograms::console);
    // Waits up to 10 times 100 ms, about a second, for the process to appear.
    if (! program.empty() && notRunning() && ZTPrograms::start (program))
        WaitWhile (notRunning, 10, 100);
}

void ShellPrograms::QuitVidurevShellIfRunning()
{
    const auto process = ZTPrograms::findProcess (ZTPrograms::console);
    // Must return here, because kill() with 0 would signal this program's own process group.
    if (process == 0)
        return;
    ::kill (process, SIGTERM);
    WaitWhile ([] { return ZTPrograms::findProcess (ZTPrograms::console) != 0; }, 100, 10);
}

void ShellPrograms::BringAppToFront()
{
    for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
        if (auto* window = juce::TopLevelWindow::getTopLevelWindow (i);
            window != nullptr && window->isVisible())
            ZTWindowLayer::bringToFront (*window, true);
}
