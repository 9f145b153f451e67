#include "strips/Rack_Pans.h"

#include "client/MxClnt_Mixer.h"
#include "strips/CopyMixMenu.h"
#include "strips/StripChannels.h"

Rack_Pans::Rack_Pans (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window), leftPan (window), rightPan (window),
      sendMute ("MUTE", nullptr)
{
    for (auto* knob : { &leftPan, &rightPan })
    {
        knob->setRange (-1, 1, 0);
        knob->addListener (this);
        knob->SetOwner (this);
        knob->gestureStarted = [this, knob] { noteOffsets (*knob); };
        addChildComponent (knob);
    }
    sendMute.SetOwner (this);
    addChildComponent (sendMute);
}

void Rack_Pans::updateChannel()
{
    const auto area = GetChannelArea();
    const auto isSend = IsInputSendArea (area) || IsAuxSendArea (area);
    const auto isStereo = IsStereo(), isTalkback = isSend && IsTalkback();

    leftPan.setVisible (! isSend || (IsInputSendArea (area) && ! isStereo && ! isTalkback));
    rightPan.setVisible (! isSend && isStereo);
    sendMute.setVisible (isSend);

    const auto* inputPan = isStereo ? "Input-Pan-Small" : "Pan";
    leftPan.SetKnobInfoID (area == kAreaInput ? inputPan : "Pan-Small");
    rightPan.SetKnobInfoID (area == kAreaInput ? "Input-Pan-Small" : "Pan-Small");

    sendMute.SetButtonText (isTalkback ? "ON" : "MUTE");
    sendMute.SetButtonInfoID (isTalkback ? "On-Switch" : "Switch-Red");
    if (isSend)
        sendMute.setToggleState (GetMixer()->GetSendBypass (area, GetChannel(), 0),
                                 juce::dontSendNotification);

    resized();
    repaint();
    UpdatePans();
}

void Rack_Pans::UpdatePans()
{
    leftPan.setExtValue (GetMixer()->GetPan (GetChannelArea(), GetChannel(), 0));
    if (IsStereo())
        rightPan.setExtValue (GetMixer()->GetPan (GetChannelArea(), GetChannel(), 1));
}

void Rack_Pans::resized()
{
    const auto w = getWidth(), h = getHeight();
    if (IsInputSendArea (GetChannelArea()) || IsAuxSendArea (GetChannelArea()))
    {
        leftPan.SetKnobBounds (4, 0, w / 2, h);
        sendMute.setBounds (w / 2 + 2, h / 2 - 20, 40, 40);
        return;
    }

    const auto left = IsStereo() ? 0 : w / 4;
    leftPan.SetKnobBounds (left, 0, w / 2, h);
    rightPan.SetKnobBounds (left + w / 2, 0, w / 2, h);
}

//======================================================================================================================

std::vector<int> Rack_Pans::getFollowers()
{
    auto& mixer = *GetMixer();
    const auto kindOf = [&] (int channel)
    { return std::pair (mixer.IsStereo (kAreaInput, channel), mixer.IsRightChannel (kAreaInput, channel)); };

    auto channels = StripChannels::others (*GetWindow(), GetChannelArea(), GetChannel());
    const auto own = kindOf (GetChannel());
    channels.erase (std::remove_if (channels.begin(), channels.end(),
                                    [&] (int channel) { return kindOf (channel) != own; }),
                    channels.end());
    return channels;
}

int Rack_Pans::panOf (const juce::Slider& knob) const { return &knob == &rightPan ? 1 : 0; }

void Rack_Pans::noteOffsets (Rack_Knob& knob)
{
    StripChannels::noteOffsets (knob, GetChannelArea(), GetChannel(), getFollowers(), kTaperPan,
                                [this, &knob] (int channel)
                                { return GetMixer()->GetPan (GetChannelArea(), channel, panOf (knob)); });
}

void Rack_Pans::sliderValueChanged (juce::Slider* slider)
{
    auto& knob = slider == &rightPan ? rightPan : leftPan;
    auto& mixer = *GetMixer();
    const auto area = GetChannelArea();
    const auto pan = panOf (knob);
    const auto value = static_cast<float> (knob.getValue());
    const auto toDefault = knob.SettingDefault();

    if (toDefault)
        mixer.SetDefaultPan (area, GetChannel(), pan);
    else
        mixer.SetPan (area, GetChannel(), pan, value);

    if (! knob.IsDoToAll())
        return;

    if (toDefault)
        for (const auto other : getFollowers())
            mixer.SetDefaultPan (area, other, pan);
    else
        knob.MoveFollowers (getFollowers(), value,
                            [&mixer, area, pan] (int other, float position)
                            { mixer.SetPan (area, other, pan, juce::jlimit (-1.0f, 1.0f, position)); });
}

void Rack_Pans::HandleKnobPopupMenu (Rack_Knob* knob, const juce::MouseEvent& event)
{
    if (GetChannelArea() == kAreaInput)
        ShowCopyMixMenu (*GetWindow(), GetChannel(),
                         knob->localAreaToGlobal (juce::Rectangle (event.x - 20, event.y + 5, 5, 5)));
}

//======================================================================================================================

bool Rack_Pans::HandleMouseDown (Rack_Button*, const juce::MouseEvent&)
{
    StartMouseGesture();
    const auto area = GetChannelArea();
    const auto mute = ! GetMixer()->GetSendBypass (area, GetChannel(), 0);
    newMute = mute;
    passed = { GetChannel() };
    GetMixer()->SetSendBypass (area, GetChannel(), 0, mute);
    if (IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), area, GetChannel()))
            GetMixer()->SetSendBypass (area, other, 0, mute);
    return true;
}

bool Rack_Pans::HandleMouseDrag (Rack_Button*, const juce::MouseEvent& event)
{
    if (! newMute || IsDoToAll())
        return true;

    const auto area = GetChannelArea();
    if (const auto end = StripChannels::underMouse (*this, event, area))
        for (const auto channel : StripChannels::between (*GetWindow(), area, GetChannel(), *end))
            if (passed.insert (channel).second)
                GetMixer()->SetSendBypass (area, channel, 0, *newMute);
    return true;
}

bool Rack_Pans::HandleMouseUp (Rack_Button*, const juce::MouseEvent&)
{
    EndMouseGesture();
    return true;
}

void Rack_Pans::EndMouseGesture()
{
    newMute.reset();
    Rack_DoToAllHelper::EndMouseGesture();
}

//======================================================================================================================

void Rack_Pans::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kPanChanged, kStereoChannelChanged, kActiveChannelChanged, kSendBypassChanged })
        RegisterMixerCallback (selector);
}

void Rack_Pans::PanChanged (EChannelArea area, int channel, int)
{
    if (IsOwnChannel (area, channel))
        UpdatePans();
}

void Rack_Pans::StereoChannelChanged (EChannelArea, int channel)
{
    if (channel == GetChannel())
        updateChannel();
}

void Rack_Pans::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}
void Rack_Pans::SendBypassChanged (EChannelArea area, int channel) { StereoChannelChanged (area, channel); }
