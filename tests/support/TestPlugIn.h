#pragma once

#include <cstdint>

/** What the test plug-in has seen, handed out through a vendor-specific request. */
struct TestPlugInLog
{
    static constexpr int request = 9000; ///< the pointer of the request takes the address of the log

    static constexpr int turn = 9001; ///< turns parameter 1 to so many percent and changes the delay
    static constexpr int turnFromThread = 9002; ///< the same on a thread of its own
    static constexpr int meter = 9003;          ///< moves parameter 3 and tells nobody

    int chainChanges = 0;
    std::intptr_t transaction = 0;   ///< of the last change
    std::uint64_t neighbors[8] = {}; ///< as the host answered during that change
    std::uint64_t mixerInfo[7] = {};
    bool running = false;
    int starts = 0;
    int channels = 0;
    int blocks = 0;
    int blocksWhenChained = 0; ///< how many there had been at the last change of the chain
    int midiEvents = 0;
    int lastRequest = 0;
    std::intptr_t lastValue = 0;
    bool editorOpen = false;
    bool errorDisabled = false;             ///< what it answers when asked
    int variablesWanted = 0;                ///< how many it asks its host for with each block
    unsigned char preampCallbacks[48] = {}; ///< how a plug-in with "Preamp" in its name reaches its input
    void (*whenGivenSettings) (TestPlugInLog&) = nullptr;
};
