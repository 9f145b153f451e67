/*
 * Lays out and runs the column with the alternate monitors' trims, the dim controls and the choice
 * of what the monitors play. Input goes to the mixer or the window, and the Update methods set the
 * controls from the mixer's state when its callbacks arrive. Changes that show, hide or disable
 * controls go through resized, where visibility and places are settled together. The dim switch
 * stands apart: it is handled at mouse down and mouse up, so that it can be held as well as
 * clicked.
 */
#include "monitor/Rack_ControlRoom.h"
#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "strips/MeterScale.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/SetShown.h"

static constexpr int panelWidth = 96;

Rack_ControlRoom::Rack_ControlRoom (Rack_Window& window) : Rack_Section (window), Rack_MixerListener (window)
{
    namePlate.SetButtonInfoID ("Control-Room-Name");
    dimLabel.SetFontInfoID ("Main-Label");
    sourceLabel.SetFontInfoID ("Main-Label");
    dimSwitch.SetButtonInfoID ("Switch-Large");
    dimSwitch.SetOwner (this);
    // These texts stand until UpdateCueNames replaces them, which it does only for as many cues as
    // the mixer has.
    for (int i = 0; i < numCues; ++i)
        cues[size_t (i)] = &addSource ("CUE " + juce::String (i + 1), "Switch");
    // The divider is 9 wide while the panels beside it start at 4, so it has to lie in front of
    // them.
    leftDivider.toFront (false);
    UpdateGUI();
}

int Rack_ControlRoom::monitor() { return GetMixer()->monitorOutputChannel.Get(); }

Rack_ControlRoom::AltTrim Rack_ControlRoom::addAltTrim (const char* text)
{
    auto& label = AddOwned<Rack_SilkScreen> (altPanel, text);
    // An interval of 0 lets a JUCE slider move without steps.
    auto& knob = addKnob (altPanel, "Level-Small", -30.0, 30.0, 0.0);
    return { label, knob, addReadout (altPanel) };
}

Rack_Knob& Rack_ControlRoom::addKnob (juce::Component& parent, const char* record, double minimum,
                                      double maximum, double interval)
{
    auto& knob = AddOwned<Rack_Knob> (parent, *GetWindow());
    knob.SetKnobInfoID (record);
    knob.setRange (minimum, maximum, interval);
    knob.addListener (this);
    return knob;
}

Rack_TextButton& Rack_ControlRoom::addReadout (juce::Component& parent)
{
    auto& readout = AddOwned<Rack_TextButton> (parent, "", nullptr);
    readout.SetButtonInfoID ("Main-Readout");
    // The readout is a button that only shows text. It is disabled so that it takes no clicks, and
    // without this line it would be dimmed for that.
    readout.SetDimWhenDisabled (false);
    readout.setEnabled (false);
    return readout;
}

Rack_TextButton& Rack_ControlRoom::addSource (const juce::String& text, const char* record)
{
    auto& source = AddOwned<Rack_TextButton> (mainPanel, text, nullptr);
    source.SetButtonInfoID (record);
    source.addListener (this);
    return source;
}

//======================================================================================================================

void Rack_ControlRoom::UpdateGUI()
{
    UpdateAltMonTrim();
    UpdateDim();
    UpdateMonitorSource();
    UpdateCueNames();
}

void Rack_ControlRoom::UpdateAltMonTrim()
{
    for (size_t i = 0; i < altTrims.size(); ++i)
    {
        const float trim = GetMixer()->GetAltTrim ((int) i);
        altTrims[i].readout.SetButtonText (MeterScale::toText (trim) + " dB");
        SetShown (altTrims[i].knob, trim);
    }
}

void Rack_ControlRoom::UpdateDim()
{
    dimSwitch.setToggleState (GetMixer()->GetDim (monitor()),
                              juce::dontSendNotification); // also while it is held

    const int attenuation = GetMixer()->GetDimAttenuation (0);
    SetShown (dimKnob, attenuation);
    // The sign is padded to keep the width: 20 gives "-20 dB", 6 gives "- 6 dB" and 0 gives "  0
    // dB", six characters each.
    const auto* sign = attenuation >= 10 ? "-"
                       : attenuation > 0 ? "- "
                                         : "  "; // all numbers end at the same place
    dimReadout.SetButtonText (sign + juce::String (attenuation) + " dB");
}

void Rack_ControlRoom::UpdateMonitorSource()
{
    // A name without a number at its end, such as "mon", gives 0 and lights the mix switch. The
    // names count cues from 1, the array from 0, so a trailing 3 lights cues[2].
    const int source = GetMixer()->GetMixInSource (monitor()).getTrailingIntValue();
    SetShown (mix, source == 0);
    for (int i = 0; i < numCues; ++i)
        SetShown (*cues[size_t (i)], source == i + 1);
}

void Rack_ControlRoom::UpdateCueNames()
{
    // The smaller count is the limit, because the mixer may have fewer cues than there are
    // switches, or more. Each space becomes a line break, so "Left Booth" takes two lines on its
    // switch.
    for (int i = 0; i < juce::jmin (numCues, GetMixer()->GetNumCueOutputs()); ++i)
        cues[size_t (i)]->SetButtonText (GetMixer()
                                             ->GetChannelName (kAreaOutput, GetMixer()->CueToOutput (i))
                                             .replaceCharacter (' ', '\n'));
}

//======================================================================================================================

void Rack_ControlRoom::sliderValueChanged (juce::Slider* slider)
{
    auto& mixer = *GetMixer();
    if (slider == &dimKnob)
    {
        // For a reset the mixer chooses the value itself; DimAttenuationChanged then brings it to
        // the knob and the readout.
        if (dimKnob.SettingDefault())
            mixer.SetDefaultDimAttenuation (0);
        else
            mixer.SetDimAttenuation (0, (int) dimKnob.getValue());
        return;
    }
    for (size_t i = 0; i < altTrims.size(); ++i)
    {
        if (slider != &altTrims[i].knob)
            continue;
        if (altTrims[i].knob.SettingDefault())
            mixer.SetDefaultAltTrim ((int) i);
        else
            mixer.SetAltTrim ((int) i, (float) slider->getValue());
    }
}

void Rack_ControlRoom::buttonClicked (juce::Button* button)
{
    if (button == &mix)
        GetMixer()->SetMixInSource (monitor(), "mon");
    // The search compares addresses, so the mix and dim switches are not found and fall out here.
    // The position found is the cue's index from 0.
    const auto cue = std::find (cues.begin(), cues.end(), button);
    if (cue != cues.end())
        GetWindow()->SetMonitorSourceCue (int (cue - cues.begin()));
}

bool Rack_ControlRoom::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &dimSwitch)
        return false;

    auto& mixer = *GetMixer();
    // The press lives from here to HandleMouseUp. The function it is given looks up the monitor
    // output when it runs, so it turns off dim on the output that is the monitor then.
    dimPress = std::make_unique<Rack_LatchingPress> (
        *GetWindow(), dimSwitch, GetButtonLatchTime(),
        [&mixer] { mixer.SetDim (mixer.monitorOutputChannel.Get(), false); });
    // Dim is toggled at mouse down already, so the effect is heard without waiting for the
    // release.
    mixer.SetDim (monitor(), ! mixer.GetDim (monitor()));
    return true;
}

bool Rack_ControlRoom::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent&)
{
    return button == &dimSwitch;
}

bool Rack_ControlRoom::HandleMouseUp (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &dimSwitch)
        return false;
    dimPress.reset();
    return true;
}

//======================================================================================================================

void Rack_ControlRoom::paint (juce::Graphics& g)
{
    g.fillAll (GetRackLookAndFeel()->getColor (RackColor::edge));
}

void Rack_ControlRoom::resized()
{
    // An animation changes the size step by step, and the page is refreshed at each of them to
    // keep pace.
    if (GetAnimator()->isAnimating (this))
        GetWindow()->RefreshPage();

    const int height = getHeight();
    const bool hasLeftNeighbour = GetMixer()->hasTalkback.Get() || GetSelection()->ShowAuxSection();
    // With no talkback or aux section to the left, the panels move 4 to the right and the section
    // draws a divider at its own edge.
    const int x = hasLeftNeighbour ? 0 : 4;
    leftDivider.setBounds (0, 0, 9, height);
    leftDivider.setVisible (! hasLeftNeighbour);

    const int top = GetPreferences()->GetMeterBridgeShows() == kMeterBridgeShowDeviceNames ? 57 : 45;
    topPanel.setBounds (x, 0, panelWidth, top);
    namePlate.setBounds (x, height - 40, panelWidth, 40);
    // The name plate and the main panel take a fixed 390 from the bottom, and the alternate trims
    // get what is left: with a height of 900 and a top of 45 that is 465.
    mainPanel.setBounds (x, height - 390, panelWidth, 350);
    altPanel.setBounds (x, top, panelWidth, height - 390 - top);
    ResizeAltSection();
    ResizeMainSection();
}

void Rack_ControlRoom::ResizeAltSection()
{
    // The trims are stacked upwards from the last to the first, and a disabled one takes no room,
    // so no gaps appear. In a panel 300 high the lowest block ends at 296 and the next at 192.
    int bottom = altPanel.getHeight() - 4;
    for (int i = (int) altTrims.size(); --i >= 0;)
    {
        const auto& trim = altTrims[size_t (i)];
        const bool enabled = GetMixer()->IsAltEnabled (i);
        for (juce::Component* part :
             std::initializer_list<juce::Component*>{ &trim.label, &trim.knob, &trim.readout })
            part->setVisible (enabled);
        if (! enabled)
            continue;
        trim.readout.setBounds (0, bottom - 44, panelWidth, 40);
        trim.knob.setBounds (0, bottom - 84, panelWidth, 40);
        trim.label.setBounds (0, bottom - 100, panelWidth, 100);
        bottom -= 104;
    }
}

void Rack_ControlRoom::ResizeMainSection()
{
    // Without dim its controls are only hidden; the source switches keep their places, as the
    // block's height does not depend on it.
    const bool hasDim = GetMixer()->SupportsDim (monitor());
    for (juce::Component* part :
         std::initializer_list<juce::Component*>{ &dimLabel, &dimKnob, &dimReadout, &dimSwitch, &bumper })
        part->setVisible (hasDim);

    // The block stands on the panel's bottom, so its height comes first.
    const int top = mainPanel.getHeight() - 4 - placeCues (204);
    // The first call was only for measuring. With three cues it answered 204 + 80 = 284, so top is
    // 350 - 4 - 284 = 62, and this call puts the switches where they stay, from 266 to 346.
    placeCues (top + 204);
    dimLabel.setBounds (0, top + 4, panelWidth, 16);
    dimKnob.setBounds (0, top + 20, panelWidth, 40);
    dimReadout.setBounds (0, top + 60, panelWidth, 40);
    dimSwitch.setBounds (8, top + 100, 80, 40);
    divider.setBounds (0, top + 144, panelWidth, 2);
    sourceLabel.setBounds (0, top + 148, panelWidth, 16);
    mix.setBounds (8, top + 164, 80, 40);

    if (hasDim)
    {
        // With the PGA bypassed the dim knob and switch stay visible but can't be used.
        // ControlRoomPGABypassChanged calls resized to get here.
        const bool isBypassed = GetMixer()->ControlRoomPGABypass (monitor());
        bumper.setBounds (0, 5, panelWidth, top - 5);
        dimKnob.setEnabled (! isBypassed);
        dimSwitch.setEnabled (! isBypassed);
    }
}

/** Places the switches of the active cues in two columns; the first is always there. Answers their bottom. */
int Rack_ControlRoom::placeCues (int top)
{
    // Counts the switches shown, not the cues, so inactive cues leave no holes: with cues 0 and 2
    // active, cue 2 takes the right column of the first row, at x = 48.
    int placed = 0;
    for (int i = 0; i < numCues; ++i)
    {
        const bool isShown = i == 0 || GetMixer()->IsCueActive (i);
        cues[size_t (i)]->setVisible (isShown);
        if (! isShown)
            continue;
        cues[size_t (i)]->setBounds (8 + placed % 2 * 40, top + placed / 2 * 40, 40, 40);
        ++placed;
    }
    // A lone cue gets the large switch across both columns. The record is set in both cases,
    // because the switch must become small again when a second cue appears.
    cues[0]->SetButtonInfoID (placed == 1 ? "Switch-Large" : "Switch");
    if (placed == 1)
        cues[0]->setSize (80, 40);
    // An odd count is rounded up to a full row: three switches take (3 + 1) / 2 = 2 rows, 80 in
    // all.
    return top + (placed + 1) / 2 * 40;
}

//======================================================================================================================

void Rack_ControlRoom::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kAltMonEnabledChanged, kAltMonTrimChanged, kDimAttenuationChanged, kDimChanged,
           kMixInSourceChanged, kChannelNameChanged, kCueBusCountChanged, kActiveChannelChanged,
           kControlRoomPGABypassChanged, kHasTalkbackChanged, kSurroundMonitorModeChanged })
        RegisterMixerCallback (selector);
}

void Rack_ControlRoom::SelectionChanged() { UpdateGUI(); }

void Rack_ControlRoom::preferenceChanged (ERackPreference preference)
{
    // This preference sets the height of the top panel, 57 or 45, and with it the room for the
    // alternate trims.
    if (preference == kRackPrefMeterBridgeShows)
        resized();
}

void Rack_ControlRoom::AltMonEnabledChanged (int) { resized(); }
void Rack_ControlRoom::CueBusCountChanged() { resized(); }
void Rack_ControlRoom::ControlRoomPGABypassChanged (int) { resized(); }
void Rack_ControlRoom::HasTalkbackChanged() { resized(); }
void Rack_ControlRoom::SurroundMonitorModeChanged() { resized(); }
void Rack_ControlRoom::AltMonTrimChanged (int) { UpdateAltMonTrim(); }
void Rack_ControlRoom::DimAttenuationChanged (int) { UpdateDim(); }
void Rack_ControlRoom::DimChanged (int) { UpdateDim(); }

void Rack_ControlRoom::ActiveChannelChanged (EChannelArea area, int)
{
    if (area == kAreaOutput || area == kAreaAux)
        resized();
}

void Rack_ControlRoom::MixInSourceChanged (int output)
{
    // A new source for the monitor changes which switch is lit. For an output that carries a cue
    // the layout runs again, where placeCues asks anew which cues are active; other outputs are
    // ignored.
    if (output == monitor())
        UpdateMonitorSource();
    else if (GetMixer()->OutputToCue (output) >= 0)
        resized();
}

void Rack_ControlRoom::ChannelNameChanged (EChannelArea area, int)
{
    if (area == kAreaOutput)
        UpdateCueNames();
}
