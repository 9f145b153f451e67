#include "platform/app/ZTPowerEvents.h"

#include <fcntl.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

namespace
{
constexpr auto service = "org.freedesktop.login1";
constexpr auto path = "/org/freedesktop/login1";
constexpr auto interface = "org.freedesktop.login1.Manager";
} // namespace

ZTPowerEvents::ZTPowerEvents (std::function<void()> before, std::function<void()> after)
    : beforeSleep (std::move (before)), afterWake (std::move (after))
{
    if (::sd_bus_open_system (&bus) < 0)
        return;

    // Asynchronous throughout: a bus that does not answer must not hold the program's start.
    const auto signalled = [] (sd_bus_message* message, void* self, sd_bus_error*)
    {
        int goingToSleep = 0;
        if (::sd_bus_message_read (message, "b", &goingToSleep) >= 0)
            static_cast<ZTPowerEvents*> (self)->prepareForSleep (goingToSleep != 0);
        return 0;
    };
    ::sd_bus_match_signal_async (bus, nullptr, service, path, interface, "PrepareForSleep", signalled,
                                 nullptr, this);
    holdSleepBack();

    fd = ::sd_bus_get_fd (bus);
    juce::LinuxEventLoop::registerFdCallback (fd, [this] (int) { process(); });
    process();
}

ZTPowerEvents::~ZTPowerEvents()
{
    if (fd >= 0)
        juce::LinuxEventLoop::unregisterFdCallback (fd);
    letSleep();
    ::sd_bus_flush_close_unref (bus);
}

void ZTPowerEvents::process()
{
    int handled = 0;
    while ((handled = ::sd_bus_process (bus, nullptr)) > 0)
    {
    }

    if (handled < 0)
    {
        juce::LinuxEventLoop::unregisterFdCallback (fd);
        fd = -1;
    }
}

void ZTPowerEvents::holdSleepBack()
{
    const auto granted = [] (sd_bus_message* message, void* self, sd_bus_error*)
    {
        int handle = -1;
        if (! ::sd_bus_message_is_method_error (message, nullptr)
            && ::sd_bus_message_read (message, "h", &handle) >= 0)
        {
            auto& events = *static_cast<ZTPowerEvents*> (self);
            events.letSleep(); // a second hold would never be given back
            events.inhibitor = ::fcntl (handle, F_DUPFD_CLOEXEC, 3);
        }
        return 0;
    };
    ::sd_bus_call_method_async (bus, nullptr, service, path, interface, "Inhibit", granted, this, "ssss",
                                "sleep", "ZT Mixer Engine", "The mixer prepares its units for sleep",
                                "delay");
    ::sd_bus_flush (bus);
}

void ZTPowerEvents::letSleep()
{
    if (inhibitor >= 0)
        ::close (std::exchange (inhibitor, -1));
}

void ZTPowerEvents::prepareForSleep (bool goingToSleep)
{
    if (goingToSleep)
    {
        beforeSleep();
        letSleep();
    }
    else
    {
        afterWake();
        holdSleepBack();
    }
}
