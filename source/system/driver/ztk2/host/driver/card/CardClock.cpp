#include "driver/card/CardClock.h"

#include "driver/card/CardSamples.h"
#include "driver/card/CardStreams.h"
#include <algorithm>
#include <pthread.h>

CardClock::CardClock()
{
    ::sem_init (&hurried, 0, 0);
    thread = std::thread (
        [this]
        {
            sched_param parameters{};
            parameters.sched_priority = 40;
            ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters); // where the user may have it
            ::pthread_setname_np (::pthread_self(), "card-streams");
            run();
        });
}

CardClock::~CardClock()
{
    ending = true;
    hurry();
    thread.join();
    ::sem_destroy (&hurried);
}

// ---- which cards there are ----

void CardClock::add (CardStreams& card, uint32_t busAddress)
{
    const std::lock_guard<std::mutex> held (lock);
    Members changed = *members.read();
    changed.push_back ({ &card, busAddress, 0, nullptr });
    publish (std::move (changed));
    hurry();
}

void CardClock::remove (CardStreams& card)
{
    const std::lock_guard<std::mutex> held (lock);
    Members changed = *members.read();
    changed.erase (
        std::remove_if (changed.begin(), changed.end(), [&] (const Member& m) { return m.card == &card; }),
        changed.end());
    publish (std::move (changed));
}

void CardClock::follow (CardStreams& card, uint32_t leaderAddress)
{
    const std::lock_guard<std::mutex> held (lock);
    const auto findIn = [&card] (auto& all)
    { return std::find_if (all.begin(), all.end(), [&] (const Member& m) { return m.card == &card; }); };
    {
        const auto current = members.read();
        const auto member = findIn (*current);
        if (member == current->end() || member->leaderAddress == leaderAddress)
            return;
    }
    Members changed = *members.read();
    findIn (changed)->leaderAddress = leaderAddress;
    publish (std::move (changed));
}

/** With the lock held. A leader follows nobody, whatever its own registers say. When it has gone, those that followed it go
    on in step behind the first of them. */
void CardClock::publish (Members changed)
{
    const auto find = [&changed] (auto&& condition)
    { return std::find_if (changed.begin(), changed.end(), condition); };
    for (Member& member : changed)
    {
        auto leader = find ([&] (const Member& m) { return m.busAddress == member.leaderAddress; });
        if (leader == changed.end() && member.leaderAddress != 0)
            leader = find ([&] (const Member& m) { return m.leaderAddress == member.leaderAddress; });
        else if (leader != changed.end() && leader->leaderAddress != 0)
            leader = changed.end();
        member.leader = leader != changed.end() && &*leader != &member ? leader->card : nullptr;
    }
    members.publish (std::make_unique<Members> (std::move (changed)));
}

// ---- the thread ----

void CardClock::run()
{
    constexpr auto longestPause = std::chrono::milliseconds (100);
    CardSample::flushTinyNumbers();
    while (! ending)
    {
        Clock::time_point next = Clock::now() + longestPause;
        {
            const auto current = members.read();
            for (const Member& member : *current)
                if (member.leader == nullptr)
                {
                    if (member.card->isDue())
                        moveGroup (*current, *member.card);
                    next = std::min (next, member.card->nextStep());
                }
        }
        const auto time = next.time_since_epoch();
        const auto seconds = std::chrono::duration_cast<std::chrono::seconds> (time);
        const timespec until{ seconds.count(), std::chrono::nanoseconds (time - seconds).count() };
        ::sem_clockwait (&hurried, CLOCK_MONOTONIC, &until);
    }
}

/** Those that follow go first: all that they have is in the leader's mixes in the same step. */
void CardClock::moveGroup (const Members& current, CardStreams& leader)
{
    const auto forFollowers = [&] (auto&& function)
    {
        for (const Member& member : current)
            if (member.leader == &leader)
                function (*member.card);
    };
    bool isListenedTo = leader.isRunning(), areAllReady = true;
    forFollowers (
        [&] (CardStreams& card)
        {
            isListenedTo |= card.isRunning();
            areAllReady &= ! card.isExpected();
        });
    const CardStreams::Step step = leader.beginStep (isListenedTo, areAllReady);
    forFollowers ([&] (CardStreams& card) { card.takeInputs (step, true); });
    leader.takeInputs (step, false);
    forFollowers ([&] (CardStreams& card) { leader.desk().join (card.desk()); });
    leader.finishMixes();
    forFollowers ([&] (CardStreams& card) { card.desk().takeMixes (leader.desk()); });
    forFollowers ([&] (CardStreams& card) { card.giveOutputs (step); });
    leader.giveOutputs (step);
}
