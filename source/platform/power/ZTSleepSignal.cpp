#include "platform/power/ZTSleepSignal.h"

#include <fcntl.h>
#include <systemd/sd-bus.h>
#include <unistd.h>
#include <utility>

namespace
{
constexpr auto service = "org.freedesktop.login1";
constexpr auto path = "/org/freedesktop/login1";
constexpr auto interface = "org.freedesktop.login1.Manager";

bool readFlag (sd_bus_message* message)
{
    int flag = 0;
    return ::sd_bus_message_read (message, "b", &flag) >= 0 && flag != 0;
}

void call (const std::function<void()>& work)
{
    if (work)
        work();
}
} // namespace

ZTSleepSignal::ZTSleepSignal (std::string program, std::string reason, Work work)
    : programName (std::move (program)), reasonText (std::move (reason)), toDo (std::move (work))
{
    if (::sd_bus_open_system (&bus) < 0)
        return;

    // Asynchronous throughout: a bus that does not answer must not hold the program's start.
    const auto sleeps = [] (sd_bus_message* message, void* self, sd_bus_error*)
    {
        static_cast<ZTSleepSignal*> (self)->prepareForSleep (readFlag (message));
        return 0;
    };
    const auto shutsDown = [] (sd_bus_message* message, void* self, sd_bus_error*)
    {
        if (readFlag (message))
            call (static_cast<ZTSleepSignal*> (self)->toDo.beforeShutDown);
        return 0;
    };
    ::sd_bus_match_signal_async (bus, nullptr, service, path, interface, "PrepareForSleep", sleeps, nullptr,
                                 this);
    ::sd_bus_match_signal_async (bus, nullptr, service, path, interface, "PrepareForShutdown", shutsDown,
                                 nullptr, this);
    holdSleepBack();
    fd = ::sd_bus_get_fd (bus);
}

ZTSleepSignal::~ZTSleepSignal()
{
    letSleep();
    ::sd_bus_close_unref (bus); // to flush it would take as long as the bus likes
}

bool ZTSleepSignal::process()
{
    int handled = 0;
    while ((handled = ::sd_bus_process (bus, nullptr)) > 0)
    {
    }
    if (handled < 0)
        fd = -1;
    return handled >= 0;
}

void ZTSleepSignal::holdSleepBack()
{
    const auto granted = [] (sd_bus_message* message, void* self, sd_bus_error*)
    {
        int handle = -1;
        if (! ::sd_bus_message_is_method_error (message, nullptr)
            && ::sd_bus_message_read (message, "h", &handle) >= 0)
        {
            auto& signal = *static_cast<ZTSleepSignal*> (self);
            signal.letSleep(); // a second hold would never be given back
            signal.inhibitor = ::fcntl (handle, F_DUPFD_CLOEXEC, 3);
        }
        return 0;
    };
    ::sd_bus_call_method_async (bus, nullptr, service, path, interface, "Inhibit", granted, this, "ssss",
                                "sleep", programName.c_str(), reasonText.c_str(), "delay");
}

void ZTSleepSignal::letSleep()
{
    if (inhibitor >= 0)
        ::close (std::exchange (inhibitor, -1));
}

void ZTSleepSignal::prepareForSleep (bool goingToSleep)
{
    call (goingToSleep ? toDo.beforeSleep : toDo.afterWake);
    if (goingToSleep)
        letSleep();
    else
        holdSleepBack();
}
