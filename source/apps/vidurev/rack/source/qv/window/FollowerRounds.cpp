/*
 * Passes rounds to the mixer one at a time. While one is under way only the newest waits: if B and
 * C arrive during A, B is dropped and C runs once the client has caught up.
 */
#include "window/FollowerRounds.h"

#include "client/MxClnt_Client.h"

void FollowerRounds::send (std::function<void()> round)
{
    if (isUnderWay)
    {
        waiting = std::move (round);
        return;
    }

    round();
    isUnderWay = client.callWhenCaughtUp (
        [self = juce::WeakReference<FollowerRounds> (this), sentFor = gesture]
        {
            if (self != nullptr && self->gesture == sentFor)
                self->mixerHasCaughtUp();
        });
}

void FollowerRounds::mixerHasCaughtUp()
{
    isUnderWay = false;
    if (auto round = std::exchange (waiting, nullptr))
        send (std::move (round));
}

void FollowerRounds::finish()
{
    // Makes the callback of a round still under way count for nothing, as it carries the old
    // number. The next gesture can thus send at once.
    ++gesture;
    isUnderWay = false;
    if (const auto round = std::exchange (waiting, nullptr))
        round();
}
