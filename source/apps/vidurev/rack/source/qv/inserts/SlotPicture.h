#pragma once

#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

class Rack_Window;

/** How a slot with a plug-in looks wherever there is room for its icon. */
namespace SlotPicture
{
/** Paler while the plug-in can't run, and while no modifier is armed that would act on it. */
float getIconOpacity (Rack_Window&, EChannelArea, int channel, int slot);

/** The icon above the name, or a plus for an empty slot. */
void paint (juce::Graphics&, juce::Rectangle<int>, Rack_Window&, EChannelArea, int channel, int slot);
} // namespace SlotPicture
