#include "engine/buses/ZTKMeterValue.h"

#include <cmath>

namespace
{
constexpr double sameLevel = 1e-8;
} // namespace

void ZTKMeterValue::Clear()
{
    m_display = floor;
    m_holding = m_decaying = false;
}

float ZTKMeterValue::Update (float input, std::uint32_t now, float decay)
{
    if (input >= m_display || (m_holdTime == 0 && std::fabs ((double) input - m_display) < sameLevel))
    {
        m_display = input;
        m_holding = true;
        m_holdStart = now;
    }
    if (! m_holding)
        return m_display = Decayed (input, now, decay);

    if (m_holdTime == holdForever || now - m_holdStart < (std::uint32_t) m_holdTime)
        return m_display;

    m_holding = false;
    if (m_decayInterval == 0)
        return m_display = input;
    m_decaying = true;
    m_decayStart = now;
    return m_display;
}

float ZTKMeterValue::Decayed (float input, std::uint32_t now, float decay)
{
    if (m_decayInterval == 0)
        return input;
    const auto steps = m_decaying ? (now - m_decayStart) / m_decayInterval : 0;
    if (steps == 0)
        return m_display;

    m_decayStart = now;
    const float display = (m_display - floor) * (float) std::pow ((double) decay, (double) steps) + floor;
    return input > display ? input : display;
}
