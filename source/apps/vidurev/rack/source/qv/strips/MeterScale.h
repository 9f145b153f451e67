#pragma once

#include "shared/ZTQVTaper.h"
#include "shared/ZTTaper.h"

/** The scales beside faders and meters, from decibels to pixels below their upper end. */
namespace MeterScale
{
/** The tall scale of a meter's bar: 0 dB at the top, -60 dB at the bottom. */
void fillBar (ZTQVTaper&, int height);
/** Frames of the signal-present light: the last one for 0 dB. */
void fillLight (ZTQVTaper&, int lastFrame);
/** The fader's scale: +12 dB at the top, silence at the bottom. */
void fillFader (ZTTaper&, int height);

/** To the nearest whole number, halves away from zero. */
int round (float);

/** Decibels with one decimal; what rounds to zero has no sign. */
juce::String toText (float decibels);
} // namespace MeterScale
