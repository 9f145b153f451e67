/*
 * Shows one send as a label, a swatch, a level knob and a switch, and writes what the user changes
 * to the mixer. A new channel enters through updateChannel, which picks texts and pictures, lays
 * out and then lets UpdateGUI copy the mixer's state into the widgets. Clicks and knob moves go
 * the other way, to the mixer; the switch is not redrawn by its click handler but by the mixer's
 * callback, which leads back to UpdateGUI. With do-to-all on, the same change also goes to the
 * channels from getOthers.
 */
#include "inserts/Rack_MiniSendSection.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/SendSkin.h"
#include "strips/StripChannels.h"
#include "window/AddOwned.h"
#include "window/SetShown.h"

Rack_MiniSendSection::Rack_MiniSendSection (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window),
      name (AddOwned<Rack_StaticText> (*this, "")), swatch (AddOwned<Rack_Background> (*this)),
      mute (AddOwned<Rack_TextButton> (*this, "MUTE", nullptr)),
      level (AddOwned<FollowedKnob> (*this, window)),
      signal (AddOwned<Rack_SignalPresent> (*this, window, "Signal-Present"))
{
    SetBackgroundInfoID ("Silk-Screen");
    name.SetFontInfoID ("Send-Label");
    mute.SetButtonInfoID ("Switch-Red");
    mute.SetOwner (this);

    level.SetKnobInfoID ("Level-Small");
    level.setRange (0.0, 1.0);
    level.addListener (this);
    level.TurnLikeFader();
    // The gains of the other channels are read as the gesture starts, before its first move
    // changes them. MoveFollowers in sliderValueChanged relies on this when it places the others.
    level.gestureStarted = [this]
    {
        StripChannels::noteOffsets (level, GetChannelArea(), GetChannel(), getOthers(), kTaperSend,
                                    [this] (int channel)
                                    { return GetMixer()->GetGain (GetChannelArea(), channel); });
    };
}

std::vector<int> Rack_MiniSendSection::getOthers()
{
    return StripChannels::others (*GetWindow(), GetChannelArea(), GetChannel());
}

void Rack_MiniSendSection::resized()
{
    // Knob and switch meet at the middle. At a width of 120 the middle is 60, so the knob covers
    // 20 to 60 and the switch 60 to 100.
    const int middle = getWidth() / 2;
    name.setBounds (3, 3, middle - 2, 16);
    swatch.setBounds (middle, 8, swatch.GetInfoWidth(), swatch.GetInfoHeight());
    mute.setBounds (middle, 16, 40, 40);
    level.SetKnobBounds (middle - 40, 6, 40, 60);
    signal.setBounds (getWidth() - 13, 7, 5, 5);
    signal.setVisible (! IsAuxSendArea (GetChannelArea()));
}

void Rack_MiniSendSection::updateChannel()
{
    signal.SetChannelInfo (GetChannelArea(), GetChannel(), 0);
    mute.SetButtonText (IsTalkback() ? "ON" : "MUTE");
    mute.SetButtonInfoID (IsTalkback() ? "On-Switch" : "Switch-Red");
    // Must come before resized, which takes the swatch's size from the picture chosen here.
    updateSwatch();
    resized();
    UpdateGUI();
}

void Rack_MiniSendSection::UpdateGUI()
{
    name.SetButtonText (GetMixer()->GetChannelName (GetChannelArea(), GetChannel()));
    SetShown (mute, GetMixer()->GetSendBypass (GetChannelArea(), GetChannel(), 0));
    level.setExtValue (GetMixer()->GetGain (GetChannelArea(), GetChannel()));
}

void Rack_MiniSendSection::updateSwatch()
{
    const auto area = GetChannelArea();
    const bool isAux = IsAuxSendArea (area);
    // The distance from the first send area is the index of the bus: kAreaAuxSend + 2 gives aux 2,
    // counted from zero. In other areas the swatch keeps its picture.
    if (isAux || IsInputSendArea (area))
        swatch.SetBackgroundInfoID (SendSkin::getSwatch (*GetMixer(), isAux ? kAreaAux : kAreaInput,
                                                         area - (isAux ? kAreaAuxSend : kAreaInputSend)));
    swatch.repaint();
}

//======================================================================================================================
void Rack_MiniSendSection::buttonClicked (juce::Button*)
{
    auto* mixer = GetMixer();
    StartMouseGesture();
    // Worked out once from this channel and then given to the others, so they end up equal instead
    // of each being flipped. If this one is not bypassed and another is, both are bypassed
    // afterwards.
    const bool bypassed = ! mixer->GetSendBypass (GetChannelArea(), GetChannel(), 0);

    mixer->SetSendBypass (GetChannelArea(), GetChannel(), 0, bypassed);
    if (IsDoToAll())
        for (const int other : getOthers())
            mixer->SetSendBypass (GetChannelArea(), other, 0, bypassed);
    EndMouseGesture();
}

float Rack_MiniSendSection::getHighestGain()
{
    return IsAuxSendArea (GetChannelArea()) && GetMixer()->IsUsingFWDeviceConnectionMode() ? 0.78181f : 1.0f;
}

void Rack_MiniSendSection::sliderValueChanged (juce::Slider*)
{
    auto* mixer = GetMixer();
    const auto area = GetChannelArea();
    // With a limit of 0.78181, a knob turned to 0.9 sends 0.78181 to the mixer.
    const float gain = juce::jlimit (0.0f, getHighestGain(), static_cast<float> (level.getValue()));
    const bool toDefault = level.IsSetToDefault();

    if (toDefault)
        mixer->SetDefaultGain (area, GetChannel());
    else
    {
        mixer->SetGain (area, GetChannel(), gain);
        // Puts the knob back on the limited value. Without dontSendNotification this would call
        // the method again.
        level.setValue (gain, juce::dontSendNotification);
    }

    if (! level.IsDoToAll())
        return;
    // A reset gives the others their own defaults. Otherwise each gets the position that
    // MoveFollowers works out, limited once more because it can differ from this channel's gain.
    if (toDefault)
        for (const int other : getOthers())
            mixer->SetDefaultGain (area, other);
    else
        level.MoveFollowers (getOthers(), gain,
                             [mixer, area, highest = getHighestGain()] (int other, float position)
                             { mixer->SetGain (area, other, juce::jlimit (0.0f, highest, position)); });
}

//======================================================================================================================
void Rack_MiniSendSection::RegisterMixerCallbackMethods()
{
    for (auto selector :
         { kChannelNameChanged, kChannelIDChanged, kSendBypassChanged, kGainChanged, kMixInSourceChanged })
        RegisterMixerCallback (selector);
}

void Rack_MiniSendSection::VerifyMixerCallbacks()
{
    // A static local is initialised once, so the test runs on the first call only, however many
    // sections exist.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_MiniSendSection::ChannelNameChanged (EChannelArea area, int channel)
{
    if (area == GetChannelArea() && channel == 0)
        UpdateGUI();
}

void Rack_MiniSendSection::ChannelIDChanged (EChannelArea, int) { UpdateGUI(); }

void Rack_MiniSendSection::SendBypassChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        UpdateGUI();
}

void Rack_MiniSendSection::GainChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        UpdateGUI();
}

void Rack_MiniSendSection::MixInSourceChanged (int output)
{
    // A negative index means that the output feeds no cue, so the swatch can stay as it is.
    if (GetMixer()->OutputToCue (output) >= 0)
        updateSwatch();
}
