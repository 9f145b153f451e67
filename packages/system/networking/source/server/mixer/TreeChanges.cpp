#include "server/mixer/TreeChanges.h"

#include "platform/app/ZTDialogs.h"

#include <deque>

namespace
{
constexpr int cLookAgainMs = 20;

std::deque<std::function<void()>> sWaiting;
bool sWillLookAgain = false;

void lookAgainLater();

void runWaiting()
{
    sWillLookAgain = false;

    while (! sWaiting.empty() && ! ZTDialogs::isOpen())
    {
        const auto change = std::move (sWaiting.front());
        sWaiting.pop_front();
        change();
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

void TreeChanges::run (std::function<void()> change)
{
    if (sWaiting.empty() && ! ZTDialogs::isOpen())
    {
        change();
        return;
    }

    sWaiting.push_back (std::move (change));
    lookAgainLater();
}
