#pragma once

#include "ZTToolkit.h"

#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

/** Takes threads that have ended off whoever disconnects: to give back a stack takes the system as long as it takes
    to answer several requests, and clients can leave by the hundred. */
class ZTEndedThreads
{
public:
    /** Never deleted: connections may outlive everything else. */
    static ZTEndedThreads& get();

    /** The last thing that a thread does. */
    void add();

    /** Waits for a thread that goes on yet. */
    void take (std::thread);

private:
    ZTEndedThreads() = default;

    void join();

    std::mutex lock;
    std::condition_variable alarm;
    std::set<std::thread::id> ended;
    std::vector<std::thread> waiting;
    bool hasThread = false;

    JUCE_DECLARE_NON_COPYABLE (ZTEndedThreads)
};
