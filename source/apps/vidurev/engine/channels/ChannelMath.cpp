/*
 * Converts mixer values between dB, linear gain, fader position and the integer codes of the DSP
 * mixer. Only the two fader conversions need a channel: its parent mixer decides between the
 * ten-level rack scale and a shared taper.
 */
#include "engine/channels/ChannelMath.h"

#include "engine/model/CMxBase.h"
#include "interface/ZTK2Models.h"
#include "shared/CMxTaper.h"

#include <cmath>
#include <cstring>

namespace ChannelMath
{
namespace
{
// Rack units have a fader scale of their own, ten levels at equal distances.
float rackFaderScale[] = { -144, -60, -38, -20, -15, -10, -5, 0, 6, 12 };

constexpr int hiZImpedances[] = { 2200000, 1000000, 453000, 232000, 100000, 70000, 47000, 21000 };

bool hasRackScale (CMxBase& channel)
{
    auto* mixer = channel.ParentOfType (DMixer::kMixer);
    return mixer != nullptr && ZTK2Models::IsRackSystem (mixer->GetInt (DMixer::kPropMixerTypeId));
}

CMxTaper& mainFaderTaper()
{
    CMxTaper::InitializeStandardTapers();
    return CMxTaper::sFaderTapers[3];
}
} // namespace

float linearGain (float dB)
{
    if (! std::isfinite (dB) || dB <= kSilenceDB)
        return 0.0f;
    return static_cast<float> (std::pow (10.0, dB * 0.05));
}

float meterLevel (float amplitude)
{
    return amplitude <= 0.0001f ? kSilenceDB : static_cast<float> (20.0 * std::log10 (amplitude));
}

bool isClipping (float dB) { return dB >= -0.0001325; }

PanPair panLaw (float pan)
{
    const double angle = (pan + 1.0) * 0.5 * 3.14159265358979 * 0.5;
    return { static_cast<float> (std::cos (angle)), static_cast<float> (std::sin (angle)) };
}

float dBToMainFaderTaper (CMxBase& channel, float dB)
{
    return hasRackScale (channel) ? channel.dBToTaper (dB, rackFaderScale, std::size (rackFaderScale))
                                  : mainFaderTaper().Get (dB);
}

float mainFaderTaperTodB (CMxBase& channel, float position)
{
    return hasRackScale (channel) ? channel.taperTodB (position, rackFaderScale, std::size (rackFaderScale))
                                  : mainFaderTaper().GetInverse (position);
}

int floatBits (float value)
{
    int bits;
    std::memcpy (&bits, &value, sizeof bits);
    return bits;
}

float floatOfBits (int bits)
{
    float value;
    std::memcpy (&value, &bits, sizeof value);
    return value;
}

int gainCode16 (float gain)
{
    // The cast truncates: a gain of 0.5 gives 32767, and 1.0 or more gives 65535. Infinite gains
    // end up as 0.
    return std::isfinite (gain) && gain > 0 ? static_cast<int> (std::min (gain * 65535.0f, 65535.0f)) : 0;
}

int monitorLevelCode (float dB)
{
    if (! (dB >= -95.5f))
        return 0;
    const float steps = 2 * dB + 192;
    // Anything above -0.5 dB counts as full level: -0.4 dB gives 191.2 and so 192, while -0.5 dB
    // gives 191.
    return steps > 191 ? 192 : static_cast<int> (steps);
}

int preampGainCode (float dB, bool customPreamp)
{
    const int level = static_cast<int> (dB + 0.5f);
    if (level <= 10)
        return customPreamp && level <= 5 ? 0 : 1;
    // One code per dB up to 51 dB, which gives 42, then steps of two: 52 dB stays at 42 and 53 dB
    // gives 44.
    return level <= 51 ? level - 9 : 42 + 2 * ((level - 51) / 2);
}

int hiZImpedanceCode (int ohms)
{
    int code = 0;
    // The list descends, so the first midpoint at or below the value ends the search: 50000 ohms
    // passes 58500 and stops at 34000, code 6. Below that midpoint the last code remains.
    for (; code + 1 < static_cast<int> (std::size (hiZImpedances)); ++code)
        if (hiZImpedances[code] + (hiZImpedances[code + 1] - hiZImpedances[code]) / 2 <= ohms)
            break;
    return code;
}

int roundHalfUp (double value) { return static_cast<int> (std::floor (value + 0.5)); }
} // namespace ChannelMath
