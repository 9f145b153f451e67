#include "strips/Rack_TalkbackSection.h"

#include "client/MxClnt_Mixer.h"
#include "strips/Rack_AuxSection.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

Rack_TalkbackSection::Rack_TalkbackSection (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), strip (window)
{
    strip.SetChannelInfo (kAreaInput, GetMixer()->GetNumInputs() - 1);
    addAndMakeVisible (strip);
    addAndMakeVisible (blankPanel);
    addAndMakeVisible (divider);
}

void Rack_TalkbackSection::UpdateGUI()
{
    strip.setVisible (GetMixer()->hasTalkback.Get());
    strip.SetChannelInfo (kAreaInput, GetMixer()->talkbackChannel.Get());
}

void Rack_TalkbackSection::resized()
{
    UpdateGUI();
    if (GetAnimator()->isAnimating (this))
        GetWindow()->RefreshPage();

    const auto top = Rack_AuxSection::GetTopOfStrips (*GetPreferences());
    const auto isFirst = ! GetSelection()->ShowAuxSection();
    const auto left = isFirst ? 4 : 0;
    divider.setVisible (isFirst);
    divider.setBounds (0, 0, 9, getHeight());
    blankPanel.setBounds (left, 0, 96, top);
    strip.setBounds (left, top, 96, getHeight() - top);
}

void Rack_TalkbackSection::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefMeterBridgeShows)
        resized();
}

void Rack_TalkbackSection::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kHasTalkbackChanged, kTalkbackMasterDeviceChanged, kTalkbackChannelChanged })
        RegisterMixerCallback (selector);
}
