#pragma once

#include "driver/common/CZTPublished.h"
#include <chrono>
#include <mutex>
#include <semaphore.h>
#include <vector>

class CardStreams;

/** The crystal of all virtual cards. One thread moves their samples, a few at a time, and waits for nobody.

    A card may follow another one over their link: then both move in the same step, its strips are heard in the other's
    mixes, and what comes of those returns to its own monitors and phones.

    A thread is no crystal: on a machine that is too busy it comes late, and then a card's time stands still instead of
    jumping, as no real one would. A sound card of the computer, which knows no standing still, gets what was late.
*/
class CardClock
{
public:
    using Clock = std::chrono::steady_clock;

    CardClock();
    ~CardClock();

    void add (CardStreams& card, uint32_t busAddress);

    /** Afterwards the card doesn't move any more. */
    void remove (CardStreams& card);

    /** The card there leads from now on; 0 is none. */
    void follow (CardStreams& card, uint32_t leaderAddress);

    /** Ends a long pause: a program must not wait for it. */
    void hurry() { ::sem_post (&hurried); }

private:
    struct Member
    {
        CardStreams* card;
        uint32_t busAddress, leaderAddress;
        CardStreams* leader; ///< null for one that follows nobody
    };
    using Members = std::vector<Member>;

    void publish (Members);
    void run();
    void moveGroup (const Members&, CardStreams& leader);

    std::mutex lock; // one change at a time
    CZTPublished<Members> members;
    std::atomic<bool> ending{ false };
    sem_t hurried;
    std::thread thread;
};
