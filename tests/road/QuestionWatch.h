#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

/** Sees questions come and go on the display, whatever program asks them, and finds those that were answered before anybody
    could have read them. */
class QuestionWatch
{
public:
    ~QuestionWatch();

    /** Something has happened that may take a question back, or that counts at once, as Escape does. Its effect may come as late
        as that. */
    void excuse (std::chrono::milliseconds later = {});

    /** Those since the last call that have no excuse by now, in words. */
    std::string takeHasty();

private:
    using Clock = std::chrono::steady_clock;
    struct Question
    {
        std::string title;
        Clock::time_point came, went;
    };

    void watch();
    void note (Question);

    std::atomic<bool> isOver{ false };

    std::mutex lock;
    Clock::time_point excused;
    std::vector<Question> hasty;

    std::thread thread{ [this] { watch(); } };
};
