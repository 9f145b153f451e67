#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <thread>

/** Sees questions come and go on the display, whatever program asks them, and finds those that were answered before anybody
    could have read them. */
class QuestionWatch
{
public:
    ~QuestionWatch();

    /** Something has happened that may take a question back, or that counts at once, as Escape does. Its effect may come as late
        as that. */
    void excuse (std::chrono::milliseconds later = {});

    /** Those since the last call, in words. */
    std::string takeHasty();

private:
    using Clock = std::chrono::steady_clock;
    struct Question
    {
        std::string title;
        Clock::time_point came;
    };

    void watch();
    void note (const Question& gone);

    std::atomic<bool> isOver{ false };

    std::mutex lock;
    Clock::time_point excused;
    std::string hasty;

    std::thread thread{ [this] { watch(); } };
};
