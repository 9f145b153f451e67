#pragma once

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_Button.h"

/** Shows on a key whether an insert is on, in red when that can't be heard. The record is the skin's for the key; the one in red
    has "Failed-" in front. */
inline void ShowPowerOf (MxClnt_Mixer& mixer, EChannelArea area, int channel, int insert, Rack_Button& key,
                         const juce::String& record)
{
    const auto red = "Failed-" + record;
    const bool isRed =
        mixer.GetEffectFailure (area, channel, insert).isNotEmpty()
        && Rack_LookAndFeelMgr::Get()->GetButtonInfo (red) != nullptr; // not in every user's skin
    key.SetButtonInfoID (isRed ? red : record);
    key.setToggleState (mixer.GetEffectPower (area, channel, insert), juce::dontSendNotification);
}
