#pragma once

#include <chrono>
#include <string>

/** Lets one program of this user do a thing at a time; others wait for their turn, or give up. */
class ZTTurn
{
public:
    /** All who name the same file take turns, also the threads of one program. A program that ends lets go of it. */
    ZTTurn (const std::string& folder, const std::string& fileName, std::chrono::milliseconds patience = {});
    ~ZTTurn();
    ZTTurn (const ZTTurn&) = delete;
    ZTTurn& operator= (const ZTTurn&) = delete;

    /** False when the time was up, or without a folder. */
    bool isOurs() const { return hasLock; }

    /** False where the file can't be made, as on a disk that is read-only: nobody's turn ever comes there. */
    bool isPossible() const { return file >= 0; }

private:
    const int file;
    bool hasLock = false;
};
