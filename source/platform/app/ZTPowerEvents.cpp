#include "platform/app/ZTPowerEvents.h"

ZTPowerEvents::ZTPowerEvents (std::function<void()> beforeSleep, std::function<void()> afterWake)
    : signal ("ZT Mixer Engine", "The mixer prepares its units for sleep",
              { std::move (beforeSleep), std::move (afterWake), nullptr }),
      fd (signal.descriptor())
{
    if (fd < 0)
        return;
    juce::LinuxEventLoop::registerFdCallback (fd, [this] (int) { process(); });
    process();
}

ZTPowerEvents::~ZTPowerEvents() { stopListening(); }

void ZTPowerEvents::process()
{
    if (! signal.process())
        stopListening();
}

void ZTPowerEvents::stopListening()
{
    if (fd >= 0)
        juce::LinuxEventLoop::unregisterFdCallback (std::exchange (fd, -1));
}
