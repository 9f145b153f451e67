/*
 * Bounds how long a caller waits for a DSP's answer, so that a hanging unit does not cost every
 * caller the full timeout.
 */
#include "driver/common/IZTK2DSP.h"

#include "driver/common/IZTK2Device.h"
#include <algorithm>

uint32_t IZTK2DSP::PatienceMs (uint32_t longestMs)
{
    constexpr uint32_t momentMs = 100;
    if (StandsStill())
        return 0;
    return m_pauses->anyIsLong() ? std::min (longestMs, momentMs) : longestMs;
}

ZTK2Status IZTK2DSP::Await (CMacEvent& answered, uint32_t longestMs)
{
    constexpr uint32_t roundMs = 150;
    uint32_t waited = 0;
    // Patience is asked anew each round: 400 ms gives waits of 150, 150 and 100, fewer if a long
    // pause begins meanwhile.
    for (uint32_t patience; (patience = PatienceMs (longestMs)) > waited;)
    {
        const uint32_t wait = std::min (patience - waited, roundMs);
        if (answered.Wait (wait) == 0)
            return kZTK2OK;
        waited += wait;
        if (! Device()->Connected())
            return kZTK2ErrUnplugged;
        Property (kDSPPing);
    }
    SetStandsStill();
    return kZTK2ErrRequestTimedOut;
}
