#include "platform/app/ZTFdListener.h"

void ZTFdListener::start (int descriptor, std::function<void()> hasData)
{
    stop();
    fd = descriptor;
    callback = std::make_shared<std::function<void()>> (std::move (hasData));
    juce::LinuxEventLoop::registerFdCallback (fd,
                                              [weak = std::weak_ptr (callback)] (int)
                                              {
                                                  if (const auto alive = weak.lock())
                                                      (*alive)();
                                              });
}

void ZTFdListener::stop()
{
    callback.reset();
    if (fd >= 0)
        juce::LinuxEventLoop::unregisterFdCallback (std::exchange (fd, -1));
}
