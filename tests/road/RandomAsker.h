#pragma once

#include "support/MixerClient.h"

#include <functional>
#include <memory>
#include <string>

/** Somebody at another console, who wants what the mixer's user is asked about, or shown: new sessions, sessions with 48 V,
    windows. A mix that has been changed since it was saved stays as it is until he answers. */
class RandomAsker
{
public:
    /** The function is a die with that many sides. */
    RandomAsker (int port, std::function<int (int)> roll);

    /** Once at the beginning: the session that wants 48 V. */
    void prepare();

    /** Asks for one thing, and says what it was. */
    std::string act();

private:
    /** Questions go with whoever has caused them, so it stays for as long as the mixer does. */
    MixerClient& getClient();

    const int port;
    const std::function<int (int)> roll;
    std::unique_ptr<MixerClient> client;
};
