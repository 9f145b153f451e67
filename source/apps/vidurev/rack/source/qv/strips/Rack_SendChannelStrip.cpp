/*
 * Shows one send of a channel in one of two forms. updateChannel() chooses between them: talkback
 * gets the fixed name MIX and the talkback controls, any other send its channel name, a swatch and
 * the pans. The fader and meters serve both. Later changes in the mixer refresh just the name or
 * the swatch, each read anew from the mixer.
 */
#include "strips/Rack_SendChannelStrip.h"

#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_TalkbackToMons.h"

Rack_SendChannelStrip::Rack_SendChannelStrip (Rack_Window& window)
    : Rack_ChannelStripSection (window), pans (window),
      talkbackToMonitors (*new Rack_TalkbackToMons (window)), faderAndMeters (window)
{
    addAndMakeVisible (background);
    name.SetDimWhenDisabled (false);
    addChildComponent (name);
    addAndMakeVisible (swatch);
    addChildComponent (pans);
    addChildComponent (talkbackToMonitors);
    addChildComponent (faderAndMeters);
}

void Rack_SendChannelStrip::updateChannel()
{
    const auto area = GetChannelArea();
    const auto isTalkback = IsTalkback();

    UpdateName();
    name.SetFontInfoID (isTalkback ? "Send-Label-Talkback" : "Send-Label");
    name.setVisible (true);
    background.SetBackgroundInfoID (isTalkback ? "" : "Silk-Screen");
    UpdateSwatch();
    swatch.setVisible (! isTalkback);

    faderAndMeters.SetChannelInfo (area, GetChannel());
    faderAndMeters.setVisible (true);
    pans.SetChannelInfo (area, GetChannel());
    pans.setVisible (! isTalkback);
    talkbackToMonitors.SetChannelInfo (area, GetChannel());
    talkbackToMonitors.setVisible (isTalkback);
    // Needed even at an unchanged size: the width of the name depends on talkback, the swatch
    // takes its size from its current image record, and an earlier call without a channel placed
    // nothing.
    resized();
}

void Rack_SendChannelStrip::UpdateName()
{
    name.SetButtonText (IsTalkback() ? "MIX" : GetMixer()->GetChannelName (GetChannelArea(), GetChannel()));
}

void Rack_SendChannelStrip::UpdateSwatch()
{
    static const char* const auxSwatches[] = { "Aux1-Swatch", "Aux2-Swatch" };
    static const char* const cueSwatches[] = { "Cue1-Swatch", "Cue2-Swatch", "Cue3-Swatch", "Cue4-Swatch" };

    // The inputs have the aux buses before the cues among their sends, the aux buses the cues alone.
    const auto area = GetChannelArea();
    // Brings both kinds of area to one numbering, 0 and 1 for aux, 2 to 5 for cues. kAreaInputSend
    // + 2 and kAreaAuxSend both give 2, which is Cue1-Swatch.
    const auto send = IsAuxSendArea (area) ? area - kAreaAuxSend + 2 : area - kAreaInputSend;
    // Keeps the index inside the two tables; for an area outside them the swatch stays as it was.
    if (send < 0 || send >= 6)
        return;

    if (send < 2)
        swatch.SetBackgroundInfoID (auxSwatches[send]);
    else
        swatch.SetBackgroundInfoID (GetMixer()->IsCueSetToMonitor (send - 2) ? "Disabled-Swatch"
                                                                             : cueSwatches[send - 2]);
}

void Rack_SendChannelStrip::resized()
{
    if (GetChannel() < 0)
        return;

    const auto w = getWidth(), h = getHeight();
    background.setBounds (0, 4, w, h - 8);
    // At 40 wide the name ends at the middle, where the swatch begins. At 80 it is centred, as
    // talkback hides the swatch.
    name.setBounds (w / 2 - 40, 8, IsTalkback() ? 80 : 40, 16);
    swatch.setBounds (w / 2, 13, swatch.GetInfoWidth(), swatch.GetInfoHeight());
    pans.setBounds (0, 14, w, 60);
    talkbackToMonitors.setBounds (0, 24, w, 60);
    faderAndMeters.setBounds (0, 64, w, h - 68);
}

void Rack_SendChannelStrip::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kChannelNameChanged);
    RegisterMixerCallback (kMixInSourceChanged);
}

void Rack_SendChannelStrip::ChannelNameChanged (EChannelArea area, int)
{
    if (IsInputSendArea (area) || IsAuxSendArea (area))
        UpdateName();
}

void Rack_SendChannelStrip::MixInSourceChanged (int output)
{
    // A cue's source decides between its own swatch and the disabled one; a negative result means
    // the output belongs to no cue.
    if (GetMixer()->OutputToCue (output) >= 0)
        UpdateSwatch();
}
