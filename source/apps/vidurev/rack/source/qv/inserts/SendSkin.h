#pragma once

#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

class MxClnt_Mixer;

/** How the sends of a strip are told apart: each goes to an aux bus or a cue, which has a sign and a colour. */
namespace SendSkin
{
/** The area of a send of an input or aux strip. */
EChannelArea getArea (EChannelArea strip, int send);

/** The cue that the send feeds, -1 for none. */
int getCue (EChannelArea strip, int send);

/** The record of the colour; grey while a cue follows the monitors' mix. Empty for other strips. */
juce::String getSwatch (MxClnt_Mixer&, EChannelArea strip, int send);

/** The record of the small switch with the send's sign. A talkback channel has switches that turn the send on. */
juce::String getSwitch (EChannelArea strip, int send, const juce::String& busName, bool isTalkback);
} // namespace SendSkin
