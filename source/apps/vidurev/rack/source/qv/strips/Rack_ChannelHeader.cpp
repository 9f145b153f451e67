#include "strips/Rack_ChannelHeader.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InsertPopover.h"

Rack_ChannelHeader::Rack_ChannelHeader (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
    backdrop.setEnabled (false);
    for (auto* button : { &backdrop, &name, &presets })
        addAndMakeVisible (button);
    name.addListener (this);
    presets.addListener (this);
    UpdateGUI();
}

void Rack_ChannelHeader::UpdateGUI()
{
    if (GetPage() == kPageChannel)
        name.SetButtonText (GetMixer()->GetChannelName (GetChannelArea(), GetChannel()));
}

void Rack_ChannelHeader::resized()
{
    backdrop.setBounds (getLocalBounds());
    name.setBounds (0, 0, 120, getHeight());
    presets.setBounds (120, 0, 80, getHeight());
}

void Rack_ChannelHeader::buttonClicked (juce::Button* button)
{
    if (button != &presets)
        return;

    Rack_InsertPopover::show (*GetWindow(), &presets, kAnchorBottom, Rack_InsertPopover::kChannelPresets,
                              GetChannelArea(), GetChannel(), 0, this);
    presets.setToggleState (true, juce::dontSendNotification);
}

void Rack_ChannelHeader::PopoverClosed (Rack_Popover*)
{
    name.setToggleState (false, juce::dontSendNotification);
    presets.setToggleState (false, juce::dontSendNotification);
}

void Rack_ChannelHeader::RegisterMixerCallbackMethods() { RegisterMixerCallback (kChannelNameChanged); }

void Rack_ChannelHeader::ChannelNameChanged (EChannelArea area, int channel)
{
    if (area == GetChannelArea() && channel == GetChannel())
        UpdateGUI();
}
