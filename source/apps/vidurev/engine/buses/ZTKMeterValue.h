#pragma once

#include "engine/channels/ChannelMath.h"

#include <cstdint>

/** The ballistics of one meter quantity: it rises at once, holds, and falls towards -77 dB.

    Times are milliseconds of a counter that may wrap around.
*/
class ZTKMeterValue
{
public:
    static constexpr float floor = ChannelMath::kMeterFloorDB;
    static constexpr int holdForever = -1;

    /** @param decayInterval length of one step of the fall; 0 drops to the input at once */
    explicit ZTKMeterValue (std::uint32_t decayInterval) : m_decayInterval (decayInterval) {}

    void SetHoldTime (int milliseconds) { m_holdTime = milliseconds; }
    void Clear();

    /** Takes an input and returns what to show. The distance to the floor shrinks by `decay` with each
        step. */
    float Update (float input, std::uint32_t now, float decay);

private:
    float Decayed (float input, std::uint32_t now, float decay);

    const std::uint32_t m_decayInterval;
    float m_display = floor;
    int m_holdTime = 0;
    std::uint32_t m_holdStart = 0;
    std::uint32_t m_decayStart = 0;
    bool m_holding = false;
    bool m_decaying = false;
};
