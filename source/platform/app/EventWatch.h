#pragma once

#include "ZTToolkit.h"

/** Has the toolkit know of what the window system has sent. It looks for events that lie about after each request that may have
    taken some off the line, and now and then, since there are ways to read it without a request. For ZTWindowLayer alone. */
class EventWatch : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    /** From now on. Further calls do nothing. */
    static void start();
    ~EventWatch() override { instance = nullptr; }

    /** The toolkit follows Ctrl, Shift and Alt by their events, and some desktops send none for what goes up while the keyboard
        changes hands: the next letters would be commands. */
    static void letGoOfModifiers();

private:
    EventWatch();
    void timerCallback() override;

    static inline EventWatch* instance = nullptr;

    JUCE_DECLARE_NON_COPYABLE (EventWatch)
};
