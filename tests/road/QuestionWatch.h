#pragma once

#include <atomic>
#include <chrono>
#include <deque>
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

    /** Something was pressed that counts at once, as Escape does. */
    void excuse();

    /** Those since the last call that have no excuse by now, in words. */
    std::string takeHasty();

    /** What has happened lately: which questions have gone, and who has had the keyboard. */
    std::string story() const;

private:
    using Clock = std::chrono::steady_clock;
    struct Question
    {
        std::string title;
        Clock::time_point came, went;
        bool isAnswered = false; ///< else somebody or something has taken it back
    };

    void watch();
    void note (Question);
    void tell (const std::string& event);

    std::atomic<bool> isOver{ false };

    mutable std::mutex lock;
    Clock::time_point excused;
    std::vector<Question> hasty;
    std::deque<std::string> last;

    std::thread thread{ [this] { watch(); } };
};
