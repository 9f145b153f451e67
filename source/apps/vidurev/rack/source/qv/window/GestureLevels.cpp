/*
 * Keeps a level per area and channel until the mixer reports that the channel stands elsewhere, or
 * until a change of session, snapshot, units or connection clears them all.
 */
#include "window/GestureLevels.h"

#include "client/MxClnt_Mixer.h"
#include "window/Rack_Application.h"

GestureLevels::GestureLevels (Rack_Application& app) : Rack_MixerListener (app), application (app) {}

std::optional<GestureLevels::Level> GestureLevels::find (EChannelArea area, int channel) const
{
    const auto found = levels.find ({ area, channel });
    return found != levels.end() ? std::optional (found->second) : std::nullopt;
}

void GestureLevels::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kGainChanged, kOnlineMixerChanged, kSessionChanged, kSnapshotChanged, kDeviceHwIDChanged })
        RegisterMixerCallback (selector);
}

void GestureLevels::GainChanged (EChannelArea area, int channel)
{
    constexpr float rounding = 0.0002f; // the mixer keeps decibels
    const auto found = levels.find ({ area, channel });
    // Compares positions, not the kept dB, which may lie beyond the scale. With 0.5 kept, a gain
    // of 0.5001 leaves the entry and 0.51 removes it.
    if (found != levels.end()
        && std::abs (application.GetMixer()->GetGain (area, channel) - found->second.position) > rounding)
        levels.erase (found);
}
