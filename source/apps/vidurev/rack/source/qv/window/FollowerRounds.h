#pragma once

#include "ZTToolkit.h"

class MxClnt_Client;

/** Has many channels follow a gesture no faster than the mixer works: a round leaves once the last one has been worked
    through, with what is newest by then. Otherwise the mixer would go on moving them long after the release. */
class FollowerRounds
{
public:
    explicit FollowerRounds (MxClnt_Client& c) : client (c) {}

    /** Runs the round, which sends values, at once or when its turn has come. A later one takes its place. */
    void send (std::function<void()> round);

    /** At the end of a gesture: runs at once what still waits, so that it belongs to the gesture. */
    void finish();

private:
    void mixerHasCaughtUp();

    MxClnt_Client& client;
    std::function<void()> waiting;
    int gesture = 0;
    bool isUnderWay = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (FollowerRounds)
    JUCE_DECLARE_NON_COPYABLE (FollowerRounds)
};
