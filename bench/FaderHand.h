#pragma once

#include "Figures.h"
#include "support/MixerClient.h"

#include <atomic>
#include <thread>

/** Somebody who moves a fader all the time, a hundred times a second, and remembers how long an answer has taken. */
class FaderHand
{
public:
    explicit FaderHand (int port) : thread ([this, port] { move (port); }) {}

    ~FaderHand()
    {
        isDone = true;
        thread.join();
    }

    /** The longest wait since the last call, in milliseconds. */
    double takeLongest() { return longest.exchange (0); }

private:
    void move (int port)
    {
        MixerClient client (port);
        for (int i = 0; ! isDone; ++i)
        {
            const auto level = std::to_string (-(i % 60)) + ".0";
            const auto wait = timeOf ([&] { client.set ("/devices/0/inputs/0/FaderLevel", level); });
            for (double before = longest; before < wait && ! longest.compare_exchange_weak (before, wait);)
                continue;
            std::this_thread::sleep_for (std::chrono::milliseconds (10));
        }
    }

    std::atomic<double> longest{ 0 };
    std::atomic<bool> isDone{ false };
    std::thread thread;
};
