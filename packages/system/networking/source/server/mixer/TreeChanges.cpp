#include "server/mixer/TreeChanges.h"

#include "device-info/StSettingsTogether.h"
#include "platform/app/ZTDialogs.h"

#include <deque>

namespace
{
constexpr int cLookAgainMs = 20;

/** A fader moved for minutes behind a question leaves thousands of changes; nothing may hang while they are
    made up for. */
constexpr juce::uint32 cTurnMs = 20;

std::deque<std::function<void()>> sWaiting;
bool sWillLookAgain = false;

void lookAgainLater();

/** Whoever asked for the change gets his answer before the driver wakes up for it. */
void carryOut (const std::function<void()>& change)
{
    const StSettingsTogether together;
    change();
}

void runWaiting()
{
    sWillLookAgain = false;
    const auto start = juce::Time::getMillisecondCounter();

    while (! sWaiting.empty() && ! ZTDialogs::isOpen()
           && juce::Time::getMillisecondCounter() - start < cTurnMs)
    {
        const auto change = std::move (sWaiting.front());
        sWaiting.pop_front();
        carryOut (change);
    }

    if (! sWaiting.empty())
        lookAgainLater();
}

void lookAgainLater()
{
    if (! std::exchange (sWillLookAgain, true))
        juce::Timer::callAfterDelay (cLookAgainMs, runWaiting);
}
} // namespace

bool TreeChanges::arePutOff() { return ! sWaiting.empty() || ZTDialogs::isOpen(); }

void TreeChanges::run (std::function<void()> change)
{
    if (! arePutOff())
    {
        carryOut (change);
        return;
    }

    sWaiting.push_back (std::move (change));
    lookAgainLater();
}
