#include "platform/app/HostDisplay.h"

#include "platform/app/ToolkitDisplay.h"

#include <atomic>

namespace
{
std::atomic<::Display*> ownDisplay{ nullptr };

/** There is one handler of each kind for all connections of a program. Ours leaves those of the host to its own. */
template <typename Handler, Handler (*install) (Handler), typename... Event>
struct SharedHandler
{
    static void share()
    {
        if (const auto before = install (handle); before != handle)
            hosts = before;
    }

private:
    static int handle (::Display* display, Event... event)
    {
        // The host's handler may be a later one, which asks this one in turn.
        static thread_local bool isAsking = false;
        if (display == ownDisplay || hosts == nullptr || isAsking)
            return 0;

        const juce::ScopedValueSetter<bool> asking (isAsking, true);
        return hosts (display, event...);
    }

    static inline Handler hosts = nullptr;
};

void (*whenLost)() = nullptr;

void connectionLost (::Display* display, void*)
{
    // The library expects the program to end now, and has locked the display once more for this thread. Nobody else could
    // ever close it.
    ::XUnlockDisplay (display);
    if (whenLost != nullptr)
        whenLost();
    else // or the loop would never come to rest: a closed connection always has something to read
        juce::LinuxEventLoop::unregisterFdCallback (ConnectionNumber (display));
}
} // namespace

void HostDisplay::open (void (*lost)())
{
    auto* const display = ToolkitDisplay();
    ownDisplay = display;
    whenLost = lost;
    if (display == nullptr)
        return;

    SharedHandler<XErrorHandler, ::XSetErrorHandler, XErrorEvent*>::share();
    SharedHandler<XIOErrorHandler, ::XSetIOErrorHandler>::share();
    ::XSetIOErrorExitHandler (display, connectionLost, nullptr);
}

void HostDisplay::close() { ownDisplay = nullptr; }
