#include "driver/card/DriverPower.h"

#include <poll.h>
#include <unistd.h>

DriverPower::DriverPower (DriverHost& driverHost)
    : signal ("ZTK2System", "The driver switches its cards off",
              { [&driverHost] { driverHost.sleep(); }, [&driverHost] { driverHost.wake(); },
                [&driverHost] { driverHost.prepareForShutDown(); } })
{
    if (signal.descriptor() >= 0 && ::pipe (wakeUp) == 0)
        thread = std::thread ([this] { listen(); });
}

DriverPower::~DriverPower()
{
    if (! thread.joinable())
        return;
    ::close (wakeUp[1]);
    thread.join();
    ::close (wakeUp[0]);
}

void DriverPower::listen()
{
    pollfd events[] = { { signal.descriptor(), POLLIN, 0 }, { wakeUp[0], POLLIN, 0 } };
    while (signal.process() && ::poll (events, 2, -1) >= 0 && events[1].revents == 0)
    {
    }
}
