/*
 * Shows a speaker plan with solo or mute buttons for the surround outputs, below a knob for the
 * monitor level. makeSpeakers pairs each speaker of the current surround mode with an output,
 * resized places the buttons, and updateSpeakers reads their states from the mixer and renews the
 * light and the blinking of the key that opened the popover. Clicks on a speaker write to the
 * mixer and then take this same path, as do the solo and mute callbacks. A change of the surround
 * mode rebuilds the buttons in a deferred step, and a change of devices closes the popover.
 */
#include "monitor/Rack_MonitorPopover.h"
#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_MonitorSection.h"
#include "paint/Rack_KnobInfo.h"
#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_BlinkManager.h"
#include "window/AddOwned.h"
#include "window/SetShown.h"

// These two belong to the whole program and not to one popover, so they can be asked for while
// none is open. They sum up the mixer's state as it was when UpdateSurroundSolosMutes last ran.
static bool AtLeastOneSoloIsOn = false;
static bool AtLeastOneMuteIsOn = false;

bool Rack_MonitorPopover::AreAnySurroundSolosOn() { return AtLeastOneSoloIsOn; }
bool Rack_MonitorPopover::AreAnySurroundMutesOn() { return AtLeastOneMuteIsOn; }
void Rack_MonitorPopover::SurroundSolosMutesClear() { AtLeastOneSoloIsOn = AtLeastOneMuteIsOn = false; }

void Rack_MonitorPopover::UpdateSurroundSolosMutes (MxClnt_Mixer& mixer)
{
    // Needed because the loop can just raise the flags: a solo that was switched off would
    // otherwise stay counted. Without surround outputs both end up false.
    SurroundSolosMutesClear();
    for (const int output : mixer.GetSurroundChannelsList())
    {
        AtLeastOneSoloIsOn |= mixer.GetSurroundSolo (output);
        AtLeastOneMuteIsOn |= mixer.GetSurroundMute (output);
    }
}

//======================================================================================================================

Rack_MonitorPopover::Rack_MonitorPopover (Rack_Window& window, Rack_Button* k, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), Rack_BlinkListener (window),
      Rack_DoToAllHelper (window), key (k), showsMutes (k->getComponentID().getIntValue() != 0),
      title (AddOwned<Rack_CalloutBoxHeader> (*this, "MONITOR")),
      knobBackdrop (AddOwned<Rack_Background> (*this, "Monitor-Popup-Monitor-Knob-Background")),
      mode (AddOwned<Rack_TextButton> (*this, "MODE", nullptr)), knob (AddOwned<Rack_Knob> (*this, window)),
      level (AddOwned<Rack_StaticText> (*this, "")),
      light (AddOwned<Rack_TextButton> (*this, "", GetBlinkManager())),
      plan (AddOwned<Rack_Background> (*this, "Monitor-Solo-Mute-Grid-Background")),
      lines (AddOwned<Rack_Background> (*this, "Monitor-Solo-Mute-Grid"))
{
    // By now the key's component ID has told whether mutes are to be shown, so the key must not be
    // null at construction, though later code allows for its loss.
    title.SetButtonInfoID ("Blank");
    AddCloseButton();
    mode.SetButtonInfoID ("Switch");
    mode.SetOwner (this);
    light.SetOwner (this);
    level.SetFontInfoID ("Small-Label-Font");
    knob.setRange (0.0, 1.0, 0.0);
    knob.setColour (juce::Slider::rotarySliderFillColourId, GetRackLookAndFeel()->getColor (13));
    knob.addListener (this);
    Rack_MonitorSection::TurnMonitorLevelInDecibels (*GetMixer(), knob);
    updateRing();

    // The speakers must exist before the size is set, as resized places them and decides which
    // buttons are visible.
    makeSpeakers();
    SetPopupSize (knobBackdrop.GetInfoWidth() + 21, knobBackdrop.GetInfoHeight() + plan.GetInfoHeight() + 60);
}

Rack_MonitorPopover::~Rack_MonitorPopover()
{
    // Hands the choice between solos and mutes to the next popover on the same key, as "1" or "0".
    if (key != nullptr)
        key->setComponentID (juce::String (showsMutes ? 1 : 0));
}

Rack_MonitorPopover* Rack_MonitorPopover::show (Rack_Window& window, Rack_Button* key,
                                                Rack_PopoverListener* listener, EAnchor anchor)
{
    auto* popover = new Rack_MonitorPopover (window, key, listener);
    popover->_show (key, anchor);
    return popover;
}

//======================================================================================================================

juce::Point<int> Rack_MonitorPopover::GetSpeakerPosition (Rack_SurroundMode::ESurroundChannels speaker,
                                                          int planWidth, int planHeight)
{
    // For a plan of 220 by 150 a column is 40 and a row 50, so the top right speaker sits at 169,
    // 9 and the bottom centre one at 100, 117.
    const int column = (planWidth - 20) / 5, row = planHeight / 3;
    switch (speaker)
    {
        case Rack_SurroundMode::kTopLeft:
            return { 37, 9 };
        case Rack_SurroundMode::kTopRight:
            return { 4 * column + 9, 9 };
        case Rack_SurroundMode::kTopCenter:
            return { 2 * column + 20, 5 };
        case Rack_SurroundMode::kBottomCenter:
            return { 2 * column + 20, 2 * row + 17 };
        case Rack_SurroundMode::kBottomLeft:
            return { 37, 2 * row + 5 };
        case Rack_SurroundMode::kBottomRight:
            return { 4 * column + 9, 2 * row + 5 };
        case Rack_SurroundMode::kMiddleLeft:
            return { 30, row + 5 };
        case Rack_SurroundMode::kMiddleRight:
            return { 4 * column + 20, row + 5 };
        case Rack_SurroundMode::kSubwoofer:
            return { 2 * column + 17, row + 1 };
    }
    return {};
}

/** A speaker without an output has no control. */
void Rack_MonitorPopover::makeSpeakers()
{
    // Indexed by the speaker's position, so the order must be that of ESurroundChannels.
    static const char* const places[] = { "Top-Left",      "Top-Right",    "Top-Center",
                                          "Bottom-Center", "Bottom-Left",  "Bottom-Right",
                                          "Middle-Left",   "Middle-Right", "LFE" };
    const auto makeButton = [this] (const juce::String& record)
    {
        auto button = std::make_unique<Rack_Button> ("", nullptr);
        button->SetButtonInfoID (record);
        button->addListener (this);
        // Added invisibly; resized then shows one button of each pair. A rebuild therefore has to
        // be followed by a layout.
        addChildComponent (*button);
        return button;
    };

    // Deletes the old buttons, so this must not run inside a click on one of them.
    speakers.clear();
    const auto& outputs = GetMixer()->GetSurroundChannelsList();
    // A speaker's entry is an index into the outputs: with 2 outputs, entries 0 and 1 get buttons,
    // and 2 or above is left out.
    for (const auto& speaker : Rack_SurroundMode::current (*GetMixer()).speakers)
        if (speaker.entry < (int) outputs.size())
            speakers.push_back ({ speaker.position, outputs[size_t (speaker.entry)],
                                  makeButton ("Monitor-Solo-" + juce::String (places[speaker.position])),
                                  makeButton ("Monitor-Mute-" + juce::String (places[speaker.position])) });
    updateSpeakers();
}

void Rack_MonitorPopover::updateSpeakers()
{
    for (const auto& speaker : speakers)
    {
        SetShown (*speaker.solo, GetMixer()->GetSurroundSolo (speaker.output));
        SetShown (*speaker.mute, GetMixer()->GetSurroundMute (speaker.output));
    }
    UpdateMuteAndSoloLEDs();
}

void Rack_MonitorPopover::UpdateMuteAndSoloLEDs()
{
    UpdateSurroundSolosMutes (*GetMixer());
    // The light speaks for the kind on view, the key for both. A solo that is on while mutes are
    // on view leaves the light dark but still makes the key blink.
    const bool isOn = showsMutes ? AtLeastOneMuteIsOn : AtLeastOneSoloIsOn;
    SetShown (light, isOn);
    light.SetButtonInfoID (showsMutes ? "Monitor-LEDs-Mute" : "Monitor-LEDs-Solo");
    light.SetBlinking (isOn);
    flashKey (AtLeastOneSoloIsOn || AtLeastOneMuteIsOn);
}

void Rack_MonitorPopover::flashKey (bool flashing)
{
    if (key == nullptr)
        return;
    key->SetBlinking (flashing);
    key->repaint();
}

void Rack_MonitorPopover::resized()
{
    Rack_Popover::resized();
    const int width = getWidth();
    const int backdropHeight = knobBackdrop.GetInfoHeight(), backdropWidth = knobBackdrop.GetInfoWidth();
    const auto* knobInfo = knob.GetKnobInfo();
    // The knob's info can be null; the knob and its readout then get no width.
    const int knobWidth = knobInfo != nullptr ? knobInfo->width : 0;
    const int knobHeight = knobInfo != nullptr ? knobInfo->height : 0;
    // Counted without the title's 40 pixels, which are added where the light is placed. With a
    // backdrop 120 high and a light of 20 this is 50, so the light lands at 90 and the plan at 50
    // + 60 + 60 = 170, which is 10 below the backdrop's end.
    const int lightTop = backdropHeight / 2 - light.GetInfoHeight() / 2;

    title.setBounds (0, 0, width, 40);
    knobBackdrop.setBounds (11, 40, backdropWidth, backdropHeight);
    mode.setBounds (20, backdropHeight / 2 + 20, 40, 40);
    knob.setBounds (backdropWidth / 2 - knobWidth / 2 + 10, 46, knobWidth, knobHeight);
    level.setBounds (width / 2 - knobWidth / 2, knobHeight + 28, knobWidth, 16);
    // The constructor leaves the readout empty; the layout fills it and sets the knob along with
    // it.
    Rack_MonitorSection::UpdateMonitorLevel (*this, &level, &knob);
    light.setBounds (width - light.GetInfoWidth() - 14, lightTop + 40, light.GetInfoWidth(),
                     light.GetInfoHeight());

    const int planTop = lightTop + backdropHeight / 2 + 60;
    plan.setBounds (width / 2 - plan.GetInfoWidth() / 2 + 1, planTop, plan.GetInfoWidth(),
                    plan.GetInfoHeight());
    lines.setBounds (width / 2 - lines.GetInfoWidth() / 2,
                     planTop + plan.GetInfoHeight() / 2 - lines.GetInfoHeight() / 2, lines.GetInfoWidth(),
                     lines.GetInfoHeight());

    for (const auto& speaker : speakers)
    {
        speaker.solo->setVisible (! showsMutes);
        speaker.mute->setVisible (showsMutes);
        const auto place = GetSpeakerPosition (speaker.position, plan.GetInfoWidth(), plan.GetInfoHeight());
        // Both take the solo button's size, so changing between the two kinds moves nothing. The x
        // counts from the popover's edge, the y from 18 below the plan's top.
        for (auto* button : { speaker.solo.get(), speaker.mute.get() })
            button->setBounds (place.x, place.y + planTop + 18, speaker.solo->GetInfoWidth(),
                               speaker.solo->GetInfoHeight());
    }
}

//======================================================================================================================

bool Rack_MonitorPopover::isSet (int output)
{
    return showsMutes ? GetMixer()->GetSurroundMute (output) : GetMixer()->GetSurroundSolo (output);
}

void Rack_MonitorPopover::set (int output, bool on)
{
    if (showsMutes)
        GetMixer()->SetSurroundMute (output, on);
    else
        GetMixer()->SetSurroundSolo (output, on);
}

void Rack_MonitorPopover::buttonClicked (juce::Button* button)
{
    if (button == &mode || button == &light)
    {
        // Nothing changes in the mixer here. The layout swaps the visible buttons, and the light
        // must then follow the new kind.
        showsMutes = ! showsMutes;
        resized();
        UpdateMuteAndSoloLEDs();
        return;
    }

    const auto clicked =
        std::find_if (speakers.begin(), speakers.end(),
                      [button] (const auto& speaker)
                      { return button == speaker.solo.get() || button == speaker.mute.get(); });
    // What is neither a speaker nor a mode switch, such as the close button, is left to the base
    // class.
    if (clicked == speakers.end())
        return Rack_Popover::buttonClicked (button);

    StartMouseGesture();
    // Read once before the loop, as the clicked speaker is among those being set. If it is off,
    // all go on, also those that were on already.
    const bool on = ! isSet (clicked->output);
    if (IsDoToAll())
        for (const auto& speaker : speakers)
            set (speaker.output, on);
    else
        set (clicked->output, on);
    EndMouseGesture();
    // Shows the result at once instead of waiting for the mixer's callbacks.
    updateSpeakers();
}

void Rack_MonitorPopover::sliderValueChanged (juce::Slider*)
{
    Rack_MonitorSection::SetMonitorLevel (*GetMixer(), knob);
    // Reads the level back from the mixer, so the readout and the knob show what it holds now and
    // not what the hand asked for.
    Rack_MonitorSection::UpdateMonitorLevel (*this, &level, &knob);
}

void Rack_MonitorPopover::updateRing()
{
    const int monitor = GetMixer()->monitorOutputChannel.Get();
    // Mono and dim both make the ring flash: it takes the dim look while the blink manager is on
    // and the full one while it is off. Each blink comes back here to change it.
    const bool flashes = GetMixer()->GetMixToMono (kAreaOutput, monitor) || GetMixer()->GetDim (monitor);
    Rack_MonitorSection::UpdateMonitorGainRings (*this, &knob, flashes && GetBlinkManager()->isOn());
}

void Rack_MonitorPopover::blink() { updateRing(); }

//======================================================================================================================

void Rack_MonitorPopover::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kMixToMonoChanged, kGainDBChanged, kGainChanged, kDimChanged,
                                 kMonitorMuteChanged, kDeviceListChanged, kSurroundMonitorModeChanged,
                                 kSurroundOutputEnabledChanged, kSurroundSoloChanged, kSurroundMuteChanged })
        RegisterMixerCallback (selector);
}

void Rack_MonitorPopover::GainChanged (EChannelArea area, int channel)
{
    // Gain changes of other outputs arrive here too, but the level on show isn't theirs.
    if (area == kAreaOutput && channel == GetMixer()->monitorOutputChannel.Get())
        Rack_MonitorSection::UpdateMonitorLevel (*this, &level, &knob);
}

void Rack_MonitorPopover::GainDBChanged (EChannelArea area, int channel) { GainChanged (area, channel); }
void Rack_MonitorPopover::MixToMonoChanged (EChannelArea, int) { updateRing(); }
void Rack_MonitorPopover::DimChanged (int) { updateRing(); }
void Rack_MonitorPopover::MonitorMuteChanged() { updateRing(); }
void Rack_MonitorPopover::SurroundSoloChanged (int) { updateSpeakers(); }
void Rack_MonitorPopover::SurroundMuteChanged (int) { updateSpeakers(); }

// JUCE runs the rebuild later from the message loop and joins several pending requests into one. A
// change made during a button's click thus doesn't delete that button under it.
void Rack_MonitorPopover::SurroundMonitorModeChanged() { triggerAsyncUpdate(); }
void Rack_MonitorPopover::SurroundOutputEnabledChanged() { triggerAsyncUpdate(); }

void Rack_MonitorPopover::handleAsyncUpdate()
{
    makeSpeakers();
    resized();
}

void Rack_MonitorPopover::DeviceListChanged()
{
    // Clears the shared flags and stops the key before closing, because the key can outlive the
    // popover and would go on blinking for the solos and mutes of the old devices.
    SurroundSolosMutesClear();
    flashKey (false);
    ClosePopover();
}
