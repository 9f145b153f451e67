#pragma once

#include "ZTToolkit.h"

/** Sample rates and clock sources, as clients, the settings and the hardware number them. */
namespace ClockTables
{
/** One of the rates in Hz that the engine knows; the two highest only when the settings allow them. */
bool IsValidLumbrelSampleRate (int rate);

/** The rate to fall back to when nothing else is known. */
inline constexpr int kFirstRate = 44100;

/** The rate that a display name such as "88.2 kHz" means, in Hz. */
int rateFromName (const juce::String& name);

/** Between "kPropClockSource" and the identifiers of the device services; -1 for a source that is not
    known. */
int CvMixerServerClockSourceId (int mixerServerId);
int CvZTK2ClockSourceId (int deviceId);
} // namespace ClockTables
