#include "platform/app/ZTPowerEvents.h"

ZTPowerEvents::ZTPowerEvents (std::function<void()> beforeSleep, std::function<void()> afterWake)
    : signal ("ZT Mixer Engine", "The mixer prepares its units for sleep",
              { std::move (beforeSleep), std::move (afterWake), nullptr })
{
    if (signal.descriptor() < 0)
        return;
    listener.start (signal.descriptor(), [this] { process(); });
    process();
}

void ZTPowerEvents::process()
{
    if (! signal.process())
        listener.stop();
}
