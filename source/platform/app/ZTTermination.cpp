#include "platform/app/ZTTermination.h"

#include "platform/app/ToolkitDisplay.h"

#include <atomic>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

namespace
{
constexpr int endingSignals[] = { SIGTERM, SIGINT, SIGHUP };
int writeEnd = -1;

void noteSignal (int)
{
    const int keptError = errno;
    const auto ignored = ::write (writeEnd, "", 1);
    (void) ignored;
    errno = keptError;
}

void handleWith (void (*handler) (int))
{
    struct sigaction action = {};
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    for (const int signal : endingSignals)
        ::sigaction (signal, &action, nullptr);
}

constexpr auto lossMessage = "The display has gone, so the program ends.\n";
std::function<void()> save;

std::atomic<bool> isSaving{ false };

bool isDisplayThere()
{
    auto* display = ::XOpenDisplay (nullptr);
    if (display != nullptr)
        ::XCloseDisplay (display);
    return display != nullptr;
}

/** For a thread that draws, and finds out first. The message thread does so as soon as it gets the display, which this one
    has locked several times over. */
[[noreturn]] void leaveToMessageThread (::Display* display)
{
    constexpr int mostLocks = 16;
    constexpr auto longestWait = std::chrono::seconds (5);

    for (int i = 0; i < mostLocks; ++i)
        ::XUnlockDisplay (display);

    // Only a plug-in's connection may have gone. Or the message thread waits for this very thread; then the state of
    // seconds ago is what the next start has.
    do
        std::this_thread::sleep_for (longestWait);
    while (isSaving || isDisplayThere());
    std::_Exit (0);
}

/** For every connection of the program, also those of plug-ins, after whose loss the library would end it. */
int saveAndEnd (::Display* display)
{
    const auto* messages = juce::MessageManager::getInstanceWithoutCreating();
    if (messages == nullptr || ! messages->currentThreadHasLockedMessageManager())
        leaveToMessageThread (display);

    if (isSaving.exchange (true))
        return 0;

    std::fputs (lossMessage, stderr);
    if (save != nullptr)
        save();
    std::_Exit (0);
}
} // namespace

ZTTermination::ZTTermination (std::function<void()> requested, std::function<void()> saveAtLossOfDisplay)
{
    // Whoever read this program's messages may be gone. Programs started from here get the usual signal again.
    std::signal (SIGPIPE, [] (int) {});

    if (auto* display = ToolkitDisplay())
    {
        surviveLossOf (display);
        save = std::move (saveAtLossOfDisplay);
        if (save != nullptr)
            ::XSetIOErrorHandler (saveAndEnd);
    }

    int ends[2];
    if (::pipe2 (ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    readEnd = ends[0];
    writeEnd = ends[1];
    listener.start (readEnd,
                    [fd = readEnd, requested = std::move (requested)]
                    {
                        char byte;
                        if (::read (fd, &byte, 1) == 1)
                            requested();
                    });
    handleWith (noteSignal);
}

ZTTermination::~ZTTermination()
{
    save = nullptr;
    if (readEnd < 0)
        return;
    handleWith (SIG_DFL);
    listener.stop();
    ::close (readEnd);
    ::close (std::exchange (writeEnd, -1));
}

void ZTTermination::surviveLossOf (void* display)
{
    const auto goOn = [] (Display*, void*)
    {
        static bool told = false;
        if (! std::exchange (told, true))
            std::fputs (lossMessage, stderr);
    };
    ::XSetIOErrorExitHandler (static_cast<Display*> (display), goOn, nullptr);
}
