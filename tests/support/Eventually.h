#pragma once

#include <chrono>
#include <thread>

/** Asks until the condition holds; false when it doesn't in time, which is generous for busy machines. */
template <typename Condition>
bool eventually (Condition&& condition, std::chrono::milliseconds limit = std::chrono::seconds (40))
{
    const auto end = std::chrono::steady_clock::now() + limit;

    while (! condition())
    {
        if (std::chrono::steady_clock::now() > end)
            return false;

        std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }

    return true;
}
