#include "engine/root/ClockTables.h"

#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

namespace
{
struct ClockSource
{
    int mixerServerId;
    int deviceId;
};

constexpr ClockSource kClockSources[] = {
    { 0, 12 }, // internal
    { 3, 0 },  // S/PDIF
    { 2, 5 },  // ADAT
    { 1, 7 },  // word clock
};

constexpr int kRates[] = { ClockTables::kFirstRate, 48000, 88200, 96000, 176400, 192000 };
constexpr int kRatesWithout4X = 4;
} // namespace

bool ClockTables::IsValidLumbrelSampleRate (int rate)
{
    const auto end = DMixer::GetGlobalSettings()->GetSupport4XSampleRates()
                         ? std::end (kRates)
                         : std::begin (kRates) + kRatesWithout4X;
    return std::find (std::begin (kRates), end, rate) != end;
}

int ClockTables::rateFromName (const juce::String& name)
{
    return juce::roundToInt (name.getDoubleValue() * 1000.0);
}

int ClockTables::CvMixerServerClockSourceId (int mixerServerId)
{
    for (const auto& source : kClockSources)
        if (source.mixerServerId == mixerServerId)
            return source.deviceId;

    return -1;
}

int ClockTables::CvZTK2ClockSourceId (int deviceId)
{
    for (const auto& source : kClockSources)
        if (source.deviceId == deviceId)
            return source.mixerServerId;

    return -1;
}
