#pragma once

#include <chrono>

/** Lets one updater of this user work at a time; the others wait for their turn. */
class StOnlyUpdater
{
public:
    explicit StOnlyUpdater (std::chrono::seconds patience);
    ~StOnlyUpdater();

    /** False when the time was up. */
    bool isOurs() const { return hasLock; }

private:
    const int file;
    bool hasLock = false;
};
