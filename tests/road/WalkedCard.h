#pragma once

#include "support/DriverProcess.h"

/** Where the walks find things on a model of interface, by what $ZT_WALK_CARDS calls it. */
struct WalkedCard
{
    const char* name;
    int numAnalog;         ///< inputs, up to the six that are used
    int digitalInput;      ///< the first of a pair; as all of these, at the socket of its number
    int monitor, firstCue; ///< among the mixer's outputs
    int numLines;          ///< behind the monitors' sockets
    int phones;            ///< the first of their four sockets; 0 without any
    int numTaken;          ///< what programs record of it, its inputs first; 0 where these are elsewhere

    static const WalkedCard& of (int unit)
    {
        static constexpr WalkedCard all[] = {
            { "corvane", 6, 16, 22, 18, 8, 20, 32 },       { "corvane_8", 6, 16, 22, 18, 8, 20, 32 },
            { "corvane_r8", 6, 16, 22, 18, 8, 20, 34 },    { "corvane_r8p", 6, 8, 22, 18, 8, 20, 34 },
            { "corvane_16mkii", 6, 16, 22, 18, 8, 0, 32 }, { "corvane_brisa_mk2", 2, 10, 4, 0, 0, 2, 0 },
        };
        const auto model = DriverProcess::modelOf (unit);
        for (const auto& card : all)
            if (card.name == model)
                return card;
        return all[0];
    }
};
