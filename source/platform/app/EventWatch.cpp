#include "platform/app/EventWatch.h"

#include "platform/app/ToolkitDisplay.h"
#include "platform/app/ZTWindowLayer.h"

#include <atomic>

namespace
{
/** On the thread that made the request, which may hold the toolkit's lock on the display. */
int lookAfterRequest (::Display* display)
{
    static std::atomic<bool> isCalled{ false };
    if (QLength (display) == 0 || isCalled.exchange (true))
        return 0;

    const auto handle = []
    {
        ZTWindowLayer::handleWaitingEvents();
        isCalled = false;
    };
    if (! juce::MessageManager::callAsync (handle))
        isCalled = false;
    return 0;
}
} // namespace

void EventWatch::start()
{
    if (instance == nullptr)
        instance = new EventWatch;
}

EventWatch::EventWatch()
{
    ::XSetAfterFunction (ToolkitDisplay(), lookAfterRequest);
    startTimer (200);
}

void EventWatch::timerCallback()
{
    letGoOfModifiers();
    ZTWindowLayer::handleWaitingEvents();
}

void EventWatch::letGoOfModifiers()
{
    using juce::ModifierKeys;
    constexpr std::pair<int, int> keys[] = { { ControlMask, ModifierKeys::ctrlModifier },
                                             { ShiftMask, ModifierKeys::shiftModifier },
                                             { Mod1Mask, ModifierKeys::altModifier } };
    if (! ModifierKeys::currentModifiers.isAnyModifierKeyDown())
        return;

    ::Window root = 0, child = 0;
    int ignored = 0;
    unsigned down = 0;
    auto* const display = ToolkitDisplay();
    ::XQueryPointer (display, DefaultRootWindow (display), &root, &child, &ignored, &ignored, &ignored,
                     &ignored, &down);
    if (::XEventsQueued (display, QueuedAlready) != 0) // those before it were struck with them
        return;
    for (const auto& [mask, modifier] : keys)
        if ((down & unsigned (mask)) == 0)
            ModifierKeys::currentModifiers = ModifierKeys::currentModifiers.withoutFlags (modifier);
}
