#pragma once

#include <string>

/** Keeps all others who ask for the same name out for its lifetime: other processes of this user, and other threads. A
    process that ends lets go of it. */
class ProcessLock
{
public:
    /** Waits that long for others. */
    ProcessLock (const std::string& name, int timeOutMs);
    ~ProcessLock();
    ProcessLock (const ProcessLock&) = delete;
    ProcessLock& operator= (const ProcessLock&) = delete;

    explicit operator bool() const { return isHeld; }

private:
    int file;
    bool isHeld = false;
};
