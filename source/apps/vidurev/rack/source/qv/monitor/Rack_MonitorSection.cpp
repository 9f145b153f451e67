/*
 * Lays out the monitor strip from the bottom upwards and keeps its meters, switches and level knob
 * in step with the mixer. The constructor makes the meters and then shows the mixer's state;
 * afterwards the mixer callbacks read the mixer anew and repeat the part that may have changed:
 * meter channels, layout or lit switches. A turn of the knob goes the other way, into the mixer.
 * The lit state of the switches doubles as a memory of what the mixer said before, which mono and
 * fold-down rely on. Whether speakers are soloed or muted is kept in static state of
 * Rack_MonitorPopover, which has to be brought up to date before resized() reads it.
 */
#include "monitor/Rack_MonitorSection.h"
#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_MonitorPopover.h"
#include "paint/Rack_FontInfo.h"
#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_BlinkManager.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/SetShown.h"

// The switches, captions and knob already exist here, made by the initialisers in the class. What
// is left has an order: meters first, since the scales and every later update reach them through
// the array, and the two updates last.
Rack_MonitorSection::Rack_MonitorSection (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), Rack_BlinkListener (window)
{
    SetBackgroundInfoID ("Monitor-Nav");
    modeName.SetFontInfoID ("Silk-Screen-Surround-Mode");

    // Indexed by the value of EMeter, so the order has to follow that enumeration and there must
    // be a name for each of the kNumMeters meters.
    static const char* const speakers[] = { "L", "C", "S", "Rs", "Cs", "Ls", "Rsr", "Lsr", "LFE", "R" };
    for (int i = 0; i < Rack_SurroundMode::kNumMeters; ++i)
        meters[size_t (i)] = &addMeter (speakers[i]);
    // These four alone get a letter. A mode named by letters may use no other meter: placeNames()
    // looks its letter up with the map's operator[], which would answer a null pointer for a
    // missing one.
    for (const auto meter :
         { Rack_SurroundMode::kL, Rack_SurroundMode::kC, Rack_SurroundMode::kR, Rack_SurroundMode::kS })
    {
        letters[meter] = &AddOwned<Rack_StaticText> (meterArea, speakers[meter]);
        letters[meter]->SetFontInfoID ("Silk-Screen-Surround-Mode");
    }
    for (auto* scale : { &leftScale, &middleScale, &rightScale })
        scale->SetMeter (meters[Rack_SurroundMode::kL]);

    monoSwitch.setComponentID ("Monitor Mono");
    muteSwitch.setComponentID ("Monitor Mute");
    // The click itself flips this switch; UpdateGUI() then sets it to what the mixer says.
    muteSwitch.setClickingTogglesState (true);
    SetShown (surroundSwitch, true);

    level.SetFontInfoID ("Small-Label-Font");
    sessionName.SetFontInfoID ("Small-Label-Font");
    monitorCaption.SetFontInfoID ("Silk-Screen");
    sessionsCaption.SetFontInfoID ("Silk-Screen");
    sessions.SetButtonInfoID ("Button-Focus");
    sessions.SetOwner (this);

    // An interval of 0 leaves the knob continuous between its ends.
    levelKnob.setRange (0.0, 1.0, 0.0);
    levelKnob.setColour (juce::Slider::rotarySliderFillColourId, GetRackLookAndFeel()->getColor (13));
    levelKnob.addListener (this);
    TurnMonitorLevelInDecibels (*GetMixer(), levelKnob);

    UpdateMeterChannels();
    UpdateGUI();
}

Rack_MonitorSection::~Rack_MonitorSection() = default;

// Asked of the mixer at each use and never kept, so the callers follow a change of monitor output
// without being told.
int Rack_MonitorSection::monitor() { return GetMixer()->monitorOutputChannel.Get(); }

// Runs from the member initialisers, before the constructor's body, so it may use the base classes
// but no member declared after the switch being made.
Rack_TextButton& Rack_MonitorSection::addSwitch (const char* text, const char* record)
{
    auto& button = AddOwned<Rack_TextButton> (*this, text, GetBlinkManager());
    button.SetButtonInfoID (record);
    button.addListener (this);
    return button;
}

// The meter becomes a child of meterArea, and its bounds count from there. The tooltip preference
// is read once, here: changing it later does not reach meters already made.
Rack_Meter& Rack_MonitorSection::addMeter (const char* speaker)
{
    auto& meter = AddOwned<Rack_Meter> (meterArea, *GetWindow(), "Monitor-Meter", true);
    if (GetPreferences()->GetEnableTooltips())
        meter.setTooltip (speaker);
    return meter;
}

//======================================================================================================================

void Rack_MonitorSection::UpdateMeterChannels()
{
    // Meters that the mode doesn't use keep their former channel. They are out of sight, as
    // layOutMeters() leaves them with empty bounds.
    for (const auto& place : Rack_SurroundMode::current (*GetMixer()).meters)
        meters[place.meter]->SetChannelInfo (kAreaOutput, monitor(), place.entry);
}

void Rack_MonitorSection::ClearMonitorMeterBounds()
{
    for (auto* meter : meters)
        meter->setBounds ({});
    for (auto* scale : { &leftScale, &middleScale, &rightScale })
        scale->setBounds ({});
    for (auto& [meter, letter] : letters)
        letter->setBounds ({});
}

void Rack_MonitorSection::paint (juce::Graphics& g)
{
    // The two switches are compared with the selection at each painting, so a repaint is enough to
    // bring them up to date.
    Rack_Section::paint (g);
    UpdateAuxReveal();
    UpdateControlRoom();
}

// Each block answers its top, which is the bottom of the next one up, and the meters get what
// remains. With a height of 700 and a panel of 136, the panel starts at 560; in surround the
// output block starts at 560 - 124 = 436, which leaves the meters an area of 436 - 192 = 244. In
// stereo without alternates the block starts at 516 and the area grows to 324.
void Rack_MonitorSection::resized()
{
    const int bottom = layOutLevelPanel();
    const int top = layOutOutputSwitches (bottom);
    output.setBounds (0, top - 16, getWidth(), bottom - top + 12);
    layOutUpperSwitches (top);
    layOutMeters();
}

/** Answers where the rest ends. */
int Rack_MonitorSection::layOutLevelPanel()
{
    // Without background info the panel has no known height: it then takes no room, and the
    // controls on it keep the bounds they had.
    const int bottom = getHeight() - 4;
    if (levelPanel.GetBackgroundInfo() == nullptr)
        return bottom;

    const int width = getWidth(), height = levelPanel.GetInfoHeight();
    const int top = bottom - height;
    levelPanel.setBounds (0, top, width, height);
    // This one is a child of the section, so its position includes top. The controls below are
    // children of the panel and count from the panel's own edge.
    knobFocus.setBounds (width - 16, top + 6, 6, 6);
    monitorCaption.setBounds (0, 5, width, 16);
    levelKnob.SetKnobBounds (0, 9, width, 80);
    level.setBounds (0, 75, width, 16);
    sessionsCaption.setBounds (0, height - 40, width, 16);
    sessionName.setBounds (0, height - 25, width, 16);
    sessions.setBounds (0, height - 44, width, 44);
    return top;
}

/** Answers the top of the block. */
int Rack_MonitorSection::layOutOutputSwitches (int bottom)
{
    monoSwitch.setBounds (8, bottom - 44, 40, 40);
    muteSwitch.setBounds (48, bottom - 44, 40, 40);

    // Surround and alternate monitors exclude each other here, which lets their switches share the
    // same two places in the middle row.
    const bool isSurround = ! Rack_SurroundMode::current (*GetMixer()).isStereo();
    surroundSwitch.setVisible (isSurround);
    stereoSwitch.setVisible (isSurround);
    monitorButton.setEnabled (GetMixer()->IsDeviceOnline (0));
    monitorButton.SetButtonInfoID (isSurround ? "Switch-Popover-Left" : "Switch-Large");
    // Uses the flags noted last instead of asking the mixer for each speaker. In stereo the button
    // stops flashing whatever they say.
    showFlashing (
        isSurround
        && (Rack_MonitorPopover::AreAnySurroundSolosOn() || Rack_MonitorPopover::AreAnySurroundMutesOn()));

    // The second alternate depends on the first: with ALT 2 enabled but ALT 1 not, neither is
    // shown.
    const bool hasAlts = ! isSurround && GetMixer()->GetNumAltMons() > 0 && GetMixer()->IsAltEnabled (0);
    const bool hasTwo = hasAlts && GetMixer()->GetNumAltMons() > 1 && GetMixer()->IsAltEnabled (1);
    alt1Switch.setVisible (hasAlts);
    alt2Switch.setVisible (hasTwo);
    monitorButton.setVisible (isSurround || hasAlts);
    if (! isSurround && ! hasAlts)
        return bottom - 44;

    // Both pairs are placed and visibility decides which is seen. A lone ALT 1 takes both places,
    // 80 wide with its text on one line; with ALT 2 beside it, it shrinks to 40 and breaks the
    // text.
    surroundSwitch.setBounds (8, bottom - 84, 40, 40);
    stereoSwitch.setBounds (48, bottom - 84, 40, 40);
    alt1Switch.SetButtonText (hasTwo ? "ALT\n1" : "ALT 1");
    alt1Switch.SetButtonInfoID (hasTwo ? "Switch" : "Switch-Large");
    alt1Switch.setBounds (8, bottom - 84, hasTwo ? 40 : 80, 40);
    alt2Switch.setBounds (48, bottom - 84, 40, 40);
    monitorButton.setBounds (8, bottom - 124, 80, 40);
    return bottom - 124;
}

// All distances count from the top of the output block. With bottom at 450 the meter area runs
// from 4 to 262, which is 8 above the INSERT EFFECTS caption at 270. Below 192 the area's height
// would be negative, which JUCE takes as 0.
void Rack_MonitorSection::layOutUpperSwitches (int bottom)
{
    const int width = getWidth();
    cueOutputs.setBounds (8, bottom - 60, 80, 40);
    cueBackdrop.setBounds (0, bottom - 60, width, 40);
    auxSwitch.setBounds (8, bottom - 104, 40, 40);
    controlRoomSwitch.setBounds (48, bottom - 104, 40, 40);
    show.setBounds (0, bottom - 120, width, 56);
    recordSwitch.setBounds (8, bottom - 164, 40, 40);
    monSwitch.setBounds (48, bottom - 164, 40, 40);
    insertEffects.setBounds (0, bottom - 180, width, 56);
    meterArea.setBounds (0, 4, width, bottom - 192);
    logo.setBounds (0, 7, width, logo.GetInfoHeight());
}

void Rack_MonitorSection::layOutMeters()
{
    const auto& mode = Rack_SurroundMode::current (*GetMixer());
    const int logoHeight = logo.GetInfoHeight();
    const int top = logoHeight + 4;

    // Emptied first, because the steps below place just what the mode uses. The meters go before
    // scales and names, which read the meters' bounds. For a logo of 30 in an area of 300, the
    // meters run from 34 to 272 and the scales from 14 to 277.
    ClearMonitorMeterBounds();
    placeMeters (mode, top, meterArea.getHeight() - logoHeight - 32);
    placeScales (mode, top - 20, meterArea.getHeight() - logoHeight - 7);
    placeNames (mode);
}

void Rack_MonitorSection::placeMeters (const Rack_SurroundMode& mode, int top, int height)
{
    // Starts one gap short, so that a row of n meters counts n - 1 gaps.
    int total = -mode.gap;
    std::vector<int> widths;
    for (const auto& place : mode.meters)
    {
        meters[place.meter]->SetMeterInfoID (place.record);
        // A positive width is taken as it is; zero or less is added to the width of the meter's
        // record, so 0 keeps that width and -4 makes it four narrower.
        widths.push_back (place.width > 0 ? place.width : meters[place.meter]->GetInfoWidth() + place.width);
        total += widths.back() + mode.gap;
    }

    // Two meters of 10 with a gap of 4 make a total of 24. Centred in a section 96 wide, with left
    // at 0, they stand at 36 and 50. The section's width serves because meterArea is just as wide.
    int x = mode.left + (mode.centred ? (getWidth() - total) / 2 : 0);
    for (size_t i = 0; i < widths.size(); ++i)
    {
        meters[mode.meters[i].meter]->setBounds (x, top, widths[i], height);
        x += widths[i] + mode.gap;
    }
}

void Rack_MonitorSection::placeScales (const Rack_SurroundMode& mode, int top, int height)
{
    // The mode must have at least one meter and list them from left to right: the outer scales
    // hang on the first and the last.
    const auto& first = *meters[mode.meters.front().meter];
    const auto& last = *meters[mode.meters.back().meter];
    const int scaleWidth = mode.isStereo() ? 4 : 26;

    leftScale.SetType (mode.isStereo() ? Rack_MeterMarks::kLeftWithoutText : Rack_MeterMarks::kLeftWithText);
    leftScale.setBounds (first.getX() + mode.scaleOffset, top, scaleWidth, height);
    rightScale.SetType (mode.isStereo() ? Rack_MeterMarks::kRightWithoutText
                                        : Rack_MeterMarks::kRightWithText);
    rightScale.setBounds (last.getRight() + mode.rightScaleOffset, top, mode.isStereo() ? 4 : 18, height);
    // Fills the space between the two meters. In the other modes the middle scale keeps the empty
    // bounds it got from ClearMonitorMeterBounds().
    if (mode.isStereo())
        middleScale.setBounds (first.getRight(), top, last.getX() - first.getRight(), height);

    // The scales begin 20 above the meters, so that much is added for their marks to meet the top
    // of the meter's column.
    for (auto* scale : { &leftScale, &middleScale, &rightScale })
        scale->SetOffset (meters[Rack_SurroundMode::kL]->GetTopOfMeter() + 20);
}

void Rack_MonitorSection::placeNames (const Rack_SurroundMode& mode)
{
    const auto* font = modeName.GetFontInfo();
    const int fontSize = font != nullptr ? font->GetFontSize() : 14;
    // The left meter stands for the whole row, here and for the scales' offset. A mode that left
    // it out would put the names at the top, since its bounds would be empty.
    const int bottom = meters[Rack_SurroundMode::kL]->getBottom();

    modeName.setVisible (mode.naming != Rack_SurroundMode::kLetters);
    if (mode.naming == Rack_SurroundMode::kLetters)
    {
        // A low window has no room for meters, nor for their names alone.
        constexpr int height = 16;
        const bool isSeen = meters[Rack_SurroundMode::kL]->getHeight() >= height;
        for (const auto& place : mode.meters)
            letters[place.meter]->setBounds (meters[place.meter]->getX() + place.letterOffset, bottom + 5,
                                             mode.isStereo() ? meters[place.meter]->getWidth() : 2 * fontSize,
                                             isSeen ? height : 0);
        return;
    }

    // Reckons a full font size for each character, which is generous. A name of three characters
    // at size 14 gets 42, and in a section of 96 it starts at 48 - 21 = 27.
    const int textWidth = juce::String (mode.name).length() * fontSize;
    const bool inMiddle = mode.naming == Rack_SurroundMode::kNameInMiddle;
    modeName.SetButtonText (mode.name);
    // The name is a child of the section while the meters count from meterArea, which begins 4
    // lower: 10 here comes to 6 below the meters.
    modeName.setBounds (getWidth() / 2 - textWidth / 2 - (inMiddle ? 2 : 0), bottom + 10,
                        inMiddle ? getWidth() / 2 : textWidth, 16);
}

//======================================================================================================================

void Rack_MonitorSection::UpdateGUI()
{
    // Sets the state of the controls but moves nothing. A change that shows or hides switches
    // needs resized() as well.
    SetShown (muteSwitch, GetMixer()->monitorMute.Get());
    monoSwitch.setEnabled (! GetMixer()->ControlRoomPGABypass (monitor()));
    updateFoldDownSwitches();
    UpdateMonitorLevel (*this, &level, &levelKnob);
    UpdateAuxReveal();
    UpdateControlRoom();
    UpdateAltMons();
    UpdateRecordOrMonitor();
    UpdateSessionName();
    UpdateKnobFocus();
}

void Rack_MonitorSection::UpdateAuxReveal() { SetShown (auxSwitch, GetSelection()->ShowAuxSection()); }

void Rack_MonitorSection::UpdateControlRoom()
{
    SetShown (controlRoomSwitch, GetSelection()->ShowControlRoom());
}

void Rack_MonitorSection::UpdateAltMons()
{
    // 0 stands for the main monitors, 1 and 2 for the alternates. The ring is renewed too, because
    // its colour says which speakers play.
    const int selected = GetMixer()->GetAltMonitorSelection();
    SetShown (monitorButton, selected == 0);
    SetShown (alt1Switch, selected == 1);
    SetShown (alt2Switch, selected == 2);
    UpdateMonitorGainRings (*this, &levelKnob, false);
}

/** Mono, fold-down and surround: one of them is on. */
void Rack_MonitorSection::updateFoldDownSwitches()
{
    const bool mono = GetMixer()->GetMixToMono (kAreaOutput, monitor());
    const bool foldDown = GetMixer()->GetSurroundStereoFoldDown (kAreaOutput, monitor());
    SetShown (monoSwitch, mono);
    SetShown (stereoSwitch, foldDown);
    // The mixer has no flag of its own for this one that is asked here: surround is what remains
    // when the other two are off.
    SetShown (surroundSwitch, ! mono && ! foldDown);
}

// The argument can be ignored, as the level knob is the slider the constructor listens to. The
// readout isn't touched here; GainChanged() renews it.
void Rack_MonitorSection::sliderValueChanged (juce::Slider*) { SetMonitorLevel (*GetMixer(), levelKnob); }

void Rack_MonitorSection::blink()
{
    // The ring flashes for mono or dim and is otherwise left alone. When either ends,
    // MixToMonoChanged() or DimChanged() draws the bright half again, so it can't stay in the dark
    // one.
    if (GetMixer()->GetMixToMono (kAreaOutput, monitor()) || GetMixer()->GetDim (monitor()))
        UpdateMonitorGainRings (*this, &levelKnob, GetBlinkManager()->isOn());
}

bool Rack_MonitorSection::AnyMutesOrSolosAreOn()
{
    // Goes by the mixer's present list of surround channels; an empty list answers false.
    const auto& outputs = GetMixer()->GetSurroundChannelsList();
    return std::any_of (outputs.begin(), outputs.end(),
                        [this] (int speaker) {
                            return GetMixer()->GetSurroundSolo (speaker)
                                   || GetMixer()->GetSurroundMute (speaker);
                        });
}

// A speaker just switched on settles it. One switched off does not: if speaker 3 loses its solo
// while speaker 5 is still muted, the search finds the mute and the button goes on flashing.
void Rack_MonitorSection::UpdateMonitorButton (bool on)
{
    SetShown (monitorButton, true);
    showFlashing (on || AnyMutesOrSolosAreOn());
}

void Rack_MonitorSection::showFlashing (bool flashing)
{
    monitorButton.SetBlinking (flashing);
    monitorButton.repaint();
}

//======================================================================================================================

void Rack_MonitorSection::RegisterMixerCallbackMethods()
{
    // Each selector has its handler among the overrides of the class; the two lists have to be
    // kept in step.
    for (const auto selector : { kHasMonitorSectionChanged,
                                 kMonitorOutputChannelChanged,
                                 kMonitorMuteChanged,
                                 kMixToMonoChanged,
                                 kGainChanged,
                                 kGainDBChanged,
                                 kSupportsMixInSourceChanged,
                                 kSelectedOnFrontChanged,
                                 kAltMonEnabledChanged,
                                 kAltMonitorSelectionChanged,
                                 kRecordPreEffectsChanged,
                                 kSessionChanged,
                                 kSessionDirtyChanged,
                                 kDimChanged,
                                 kControlRoomPGABypassChanged,
                                 kSurroundMonitorModeChanged,
                                 kSurroundStereoFoldDownChanged,
                                 kDeviceOnlineChanged,
                                 kSurroundSoloChanged,
                                 kSurroundMuteChanged })
        RegisterMixerCallback (selector);
}

void Rack_MonitorSection::HasMonitorSectionChanged() { MonitorOutputChannelChanged(); }

void Rack_MonitorSection::MonitorOutputChannelChanged() { UpdateMeterChannels(); }

// All of it, because the ring's colour depends on the mute as well as the switch.
void Rack_MonitorSection::MonitorMuteChanged() { UpdateGUI(); }

// The mixer takes mono and fold-down together. Whoever switches one on here switches the other off, but what a mixer
// already had stays: looking at it changes nothing.

void Rack_MonitorSection::MixToMonoChanged (EChannelArea, int)
{
    // The switches still show the state before this change, so the test has to come before
    // UpdateGUI(). With fold-down lit and mono dark, a mixer that now reports mono has just had it
    // switched on, and fold-down goes. If both were lit from the start, nothing is written.
    if (GetMixer()->GetMixToMono (kAreaOutput, monitor()) && ! monoSwitch.getToggleState()
        && stereoSwitch.getToggleState())
        GetMixer()->SetSurroundStereoFoldDown (kAreaOutput, monitor(), false);
    UpdateGUI();
}

void Rack_MonitorSection::SurroundStereoFoldDownChanged()
{
    // The mirror of MixToMonoChanged(). The two can't chase each other: the flag cleared here
    // reads false when its own handler looks.
    if (GetMixer()->GetSurroundStereoFoldDown (kAreaOutput, monitor()) && ! stereoSwitch.getToggleState()
        && monoSwitch.getToggleState())
        GetMixer()->SetMixToMono (kAreaOutput, monitor(), false);
    UpdateGUI();
}

void Rack_MonitorSection::GainChanged (EChannelArea area, int channel)
{
    // Gains of other channels arrive here too and are dropped.
    if (area == kAreaOutput && channel == monitor())
        UpdateMonitorLevel (*this, &level, &levelKnob);
}

void Rack_MonitorSection::GainDBChanged (EChannelArea area, int channel) { GainChanged (area, channel); }

void Rack_MonitorSection::SupportsMixInSourceChanged (int) { resized(); }

void Rack_MonitorSection::SelectedOnFrontChanged (EChannelArea, int) { UpdateKnobFocus(); }

// Alternates coming or going change the height of the output block, and with it everything above,
// so the whole section is laid out again.
void Rack_MonitorSection::AltMonEnabledChanged (int)
{
    resized();
    repaint();
}

// The 0 has no meaning, since the handler called ignores its argument.
void Rack_MonitorSection::SelectionChanged() { AltMonEnabledChanged (0); }

void Rack_MonitorSection::AltMonitorSelectionChanged() { UpdateAltMons(); }

void Rack_MonitorSection::RecordPreEffectsChanged (EChannelArea, int) { UpdateRecordOrMonitor(); }

void Rack_MonitorSection::SessionChanged() { UpdateSessionName(); }

void Rack_MonitorSection::SessionDirtyChanged() { UpdateSessionName(); }

void Rack_MonitorSection::DimChanged (int) { UpdateMonitorGainRings (*this, &levelKnob, false); }

void Rack_MonitorSection::ControlRoomPGABypassChanged (int) { UpdateGUI(); }

void Rack_MonitorSection::SurroundMonitorModeChanged()
{
    // Has to come before resized(), which decides from these flags whether the button flashes;
    // solos and mutes noted under the former mode would otherwise keep it going.
    Rack_MonitorPopover::SurroundSolosMutesClear();
    UpdateMeterChannels();
    resized();
}

void Rack_MonitorSection::SurroundSoloChanged (int speaker)
{
    // The button below asks the mixer itself, but the next resized() goes by the noted flags, so
    // they are renewed at the same time.
    Rack_MonitorPopover::UpdateSurroundSolosMutes (*GetMixer());
    UpdateMonitorButton (GetMixer()->GetSurroundSolo (speaker));
}

void Rack_MonitorSection::SurroundMuteChanged (int speaker)
{
    Rack_MonitorPopover::UpdateSurroundSolosMutes (*GetMixer());
    UpdateMonitorButton (GetMixer()->GetSurroundMute (speaker));
}

void Rack_MonitorSection::DeviceOnlineChanged (int)
{
    Rack_MonitorPopover::SurroundSolosMutesClear();
    UpdateMonitorButton (false);
    resized();
    // Comes last because UpdateMonitorButton() lights MONITOR whatever is selected; this sets it
    // back to the monitors really chosen.
    UpdateGUI();
}

// The section lights its own switch; the rest of the page belongs to the window, which is asked to
// refresh it and then to adjust its constraints.
void Rack_MonitorSection::ShowAuxSectionChanged()
{
    UpdateAuxReveal();
    GetWindow()->RefreshPage();
    GetWindow()->AdjustConstraints();
}

void Rack_MonitorSection::ShowControlRoomChanged()
{
    UpdateControlRoom();
    GetWindow()->RefreshPage();
    GetWindow()->AdjustConstraints();
}
