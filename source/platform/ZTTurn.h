#pragma once

#include <chrono>
#include <string>

/** Lets one program of this user do a thing at a time; others wait for their turn, or give up. */
class ZTTurn
{
public:
    /** The name is that of the thing. */
    explicit ZTTurn (const std::string& name, std::chrono::milliseconds patience = {});
    ~ZTTurn();
    ZTTurn (const ZTTurn&) = delete;
    ZTTurn& operator= (const ZTTurn&) = delete;

    /** False when the time was up. */
    bool isOurs() const { return hasLock; }

private:
    const int file;
    bool hasLock = false;
};
