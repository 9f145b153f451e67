/*
 * Shows the monitor level on a knob, in dB or dB SPL, and runs the calibration that relates the
 * two. SET toggles isCalibrating: the start swaps the knob for a field that writes the offset, and
 * the end stores the present gain as set point, from which the readout is computed. The trims pair
 * the surround mode's places with the mixer's outputs and write straight to the mixer. Mixer
 * callbacks bring changes back: some update the rings or the readout, some lay everything out
 * again, and a new surround mode rebuilds the trims later.
 */
#include "monitor/Rack_CalibratePopover.h"
#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_MonitorSection.h"
#include "paint/Rack_KnobInfo.h"
#include "paint/Rack_LookAndFeel.h"
#include "strips/MeterScale.h"
#include "widgets/Rack_BlinkManager.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/SetShown.h"

static const char* const labelFont = "Settings-Calibrate-Label-Text";
static constexpr float maximumOffset = 140.0f, defaultOffset = 85.0f, maximumTrim = 10.0f;

float Rack_CalibratePopover::getdbSPL (float offset, float setPoint, float gain)
{
    // With 85 measured at a set point of -20, a gain of -30 reads 85 + 20 - 30 = 75. A gain of
    // -110 would come to -5 and is shown as 0.
    return juce::jmax (0.0f, offset - setPoint + gain);
}

float Rack_CalibratePopover::getTypedOffset (double typed)
{
    // The two ends differ: -3 becomes 0, but 150 falls back to 85 and is not held at 140. Exactly
    // 140 is kept.
    return typed < 0.0 ? 0.0f : typed > maximumOffset ? defaultOffset : (float) typed;
}

//======================================================================================================================

Rack_CalibratePopover::Rack_CalibratePopover (Rack_Window& window, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), Rack_BlinkListener (window),
      title (AddOwned<Rack_CalloutBoxHeader> (*this, "MONITOR CALIBRATION")),
      backdrop (AddOwned<Rack_Background> (*this, "Monitor-Calibration-Knob-Background")),
      showCaption (addCaption ("SHOW")), splSwitch (addSwitch ("dB\nSPL", "Switch")),
      dbSwitch (addSwitch ("dB", "Switch")), knob (AddOwned<Rack_Knob> (*this, window)),
      level (AddOwned<Rack_StaticText> (*this, "")), offsetField (AddOwned<Rack_NumberField> (*this)),
      monitorCaption (addCaption ("MONITOR")), setSwitch (addSwitch ("SET", "Switch-Large")),
      trimArea (AddOwned<Rack_Background> (*this, "Monitor-Calibration-Trim-Area-Background"))
{
    title.SetButtonInfoID ("Blank");
    AddCloseButton();
    knob.setRange (0.0, 1.0, 0.0);
    knob.setColour (juce::Slider::rotarySliderFillColourId, GetRackLookAndFeel()->getColor (13));
    knob.addListener (this);
    Rack_MonitorSection::TurnMonitorLevelInDecibels (*GetMixer(), knob);
    level.SetFontInfoID ("Small-Label-Font");
    offsetField.setComponentID ("SET_EDIT_BOX_ID");
    offsetField.SetJustification (juce::Justification::centred);
    offsetField.AddListener (static_cast<Rack_EditTextListener*> (this));
    offsetField.getShown = [this] { return juce::String (GetPreferences()->monitorSPLOffset); };
    // Typed numbers pass through getTypedOffset straight into the preference; the field needs no
    // further step to save them.
    offsetField.onNumber = [this] (double typed)
    { GetPreferences()->monitorSPLOffset = getTypedOffset (typed); };
    setSwitch.SetBlinking (true);

    makeTrims();
    showCalibration();
    updateRing();
    // The size comes last because a change of size makes JUCE call resized, which places the
    // children and so needs the trims to exist.
    setSize (backdrop.GetInfoWidth() + 20, backdrop.GetInfoHeight() + 368);
}

Rack_CalibratePopover::~Rack_CalibratePopover() = default;

Rack_CalibratePopover* Rack_CalibratePopover::show (Rack_Window& window, juce::Component* source,
                                                    Rack_PopoverListener* listener)
{
    auto* popover = new Rack_CalibratePopover (window, listener);
    popover->_show (source, kAnchorBottom);
    return popover;
}

Rack_TextButton& Rack_CalibratePopover::addSwitch (const char* text, const char* record)
{
    auto& button = AddOwned<Rack_TextButton> (*this, text, GetBlinkManager());
    button.SetButtonInfoID (record);
    button.SetOwner (this);
    return button;
}

Rack_StaticText& Rack_CalibratePopover::addCaption (const char* text)
{
    auto& caption = AddOwned<Rack_StaticText> (*this, text);
    caption.SetFontInfoID (labelFont);
    return caption;
}

/** A trim without an output has no control. */
void Rack_CalibratePopover::makeTrims()
{
    // Clearing destroys the old labels, knobs and fields, and JUCE components leave their parent
    // when they are destroyed. That is why the method can run again after each change of mode.
    trims.clear();
    const auto& mode = Rack_SurroundMode::current (*GetMixer());
    const auto& outputs = GetMixer()->GetSurroundChannelsList();
    // Places and outputs are paired by index, and the shorter list ends the loop: six places with
    // four outputs give four trims.
    for (size_t i = 0; i < juce::jmin (mode.trims.size(), outputs.size()); ++i)
    {
        Rack_SurroundTrimKnob trim{ mode.trims[i], outputs[i],
                                    std::make_unique<Rack_StaticText> (mode.trims[i].label),
                                    std::make_unique<Rack_Knob> (*GetWindow()),
                                    std::make_unique<Rack_NumberField>() };
        trim.label->SetFontInfoID (labelFont);
        trim.knob->SetKnobInfoID ("Level-Small");
        trim.knob->setRange (-maximumTrim, maximumTrim, 0.1);
        // The slider's own reset on a double click is turned off; sliderValueChanged deals with a
        // reset through SettingDefault.
        trim.knob->setDoubleClickReturnValue (false, 0.0);
        trim.knob->addListener (this);
        trim.field->SetJustification (juce::Justification::centred);
        trim.field->AddListener (static_cast<Rack_EditTextListener*> (this));
        // The output number is captured by value, since trim is a local that is moved into the
        // vector below and a reference to it would dangle.
        trim.field->getShown = [this, output = trim.output]
        { return MeterScale::toText (GetMixer()->GetSurroundTrimLevel (output)); };
        trim.field->onNumber = [this, output = trim.output] (double typed) {
            // Typed values keep to the knob's range: 25 is stored as 10, -25 as -10.
            GetMixer()->SetSurroundTrimLevel (output,
                                              juce::jlimit (-maximumTrim, maximumTrim, (float) typed));
        };
        for (juce::Component* part :
             std::initializer_list<juce::Component*>{ trim.label.get(), trim.knob.get(), trim.field.get() })
        {
            // Trims that are rebuilt in the middle of a calibration must start disabled, as
            // showCalibration has left the ones they replace.
            part->setEnabled (! isCalibrating);
            addAndMakeVisible (part);
        }
        trims.push_back (std::move (trim));
    }
    // Row counts before column, so row 0, column 2 comes before row 1, column 0. TabKeyPressed and
    // keyPressed rely on this order when they step through the fields.
    std::sort (trims.begin(), trims.end(),
               [] (auto& a, auto& b)
               { return std::tie (a.place.row, a.place.column) < std::tie (b.place.row, b.place.column); });
}

//======================================================================================================================

void Rack_CalibratePopover::UpdateGUI()
{
    Rack_Popover::UpdateGUI();
    // A new layout also refreshes the values: resized calls UpdateMonitorLevel, and placeTrims
    // reads each trim's level from the mixer.
    resized();
}

void Rack_CalibratePopover::UpdateMonitorLevel()
{
    auto& mixer = *GetMixer();
    const auto& preferences = *GetPreferences();
    const int monitor = mixer.monitorOutputChannel.Get();
    // This call handles the plain dB case. The text is replaced further down only in SPL mode and
    // while the monitor's PGA is not bypassed.
    Rack_MonitorSection::UpdateMonitorLevel (*this, &level, &knob);
    if (mixer.ControlRoomPGABypass (monitor) || ! preferences.monitorSPLMode)
        return;

    // Here the fraction counts, too.
    const float pressure = getdbSPL (preferences.monitorSPLOffset, preferences.monitorSPLSetPoint,
                                     mixer.GetGainDB (kAreaOutput, monitor));
    // Rounding to tenths turns 74.26 into 743 and then 74.3. The unit is added to the number only:
    // startCalibration compares the text with a bare -INF, so both places have to change together.
    level.SetButtonText (knob.getValue() <= 0.008
                             ? juce::String ("-INF")
                             : juce::String (juce::roundToInt (pressure * 10.0f) / 10.0) + " dB SPL");
}

void Rack_CalibratePopover::resized()
{
    Rack_Popover::resized();
    const int backdropWidth = backdrop.GetInfoWidth(), backdropHeight = backdrop.GetInfoHeight();
    // Without a record for the knob both sizes fall back to 0, which leaves the knob with empty
    // bounds but keeps the layout going.
    const auto* knobInfo = knob.GetKnobInfo();
    const int knobWidth = knobInfo != nullptr ? knobInfo->width : 0;
    const int knobHeight = knobInfo != nullptr ? knobInfo->height : 0;
    const int x = getWidth() / 2 - knobWidth / 2, y = 40 + backdropHeight / 2 - knobHeight / 2;
    const int switchTop = 40 + backdropHeight / 2 - 12, captionTop = switchTop - 14;

    title.setBounds (0, 0, backdropWidth, 40);
    backdrop.setBounds (10, 40, backdropWidth, backdropHeight);
    knob.setBounds (x, y, knobWidth, knobHeight);
    level.setBounds (x, y + 67, knobWidth, 16);
    offsetField.setBounds (x + knobWidth / 4, y + knobHeight / 3 - 3, knobWidth / 2, 38);
    splSwitch.setBounds (13, switchTop, 40, 40);
    dbSwitch.setBounds (53, switchTop, 40, 40);
    showCaption.setBounds (19, captionTop, 66, 16);
    setSwitch.setBounds (knobWidth + 109, switchTop, 80, 40);
    monitorCaption.setBounds (knobWidth + 115, captionTop, 66, 16);
    // The readout depends on the knob's value and the mixer's gain, not on the bounds, so it is
    // refreshed here for callers that use resized as a full update.
    UpdateMonitorLevel();
    placeTrims (switchTop + 65);
}

void Rack_CalibratePopover::placeTrims (int top)
{
    trimArea.setBounds (10, top - 12, getWidth() - 20, getHeight() - top + 11);
    // Five columns share the backdrop's width less 20, and three rows the height of the trim
    // area's picture. A backdrop 420 wide gives columns of 80, so column 2 starts at 2 * 80 + 20 =
    // 180.
    const int column = (backdrop.GetInfoWidth() - 20) / 5, row = trimArea.GetInfoHeight() / 3;
    for (auto& trim : trims)
    {
        const auto* info = trim.knob->GetKnobInfo();
        const int width = info != nullptr ? info->width : 0;
        const int x = trim.place.column * column + 20, y = top + trim.place.row * row + 5;
        const float value = GetMixer()->GetSurroundTrimLevel (trim.output);
        trim.label->setBounds (x + 6, y + 2, width, 16);
        trim.knob->setBounds (x + 6, y, width, 78);
        trim.field->setBounds (x, y + 59, width + 12, 40);
        SetShown (*trim.knob, value);
        trim.field->Update();
    }
}

//======================================================================================================================

void Rack_CalibratePopover::buttonClicked (juce::Button* button)
{
    auto& preferences = *GetPreferences();
    // The state before the click decides whether SET starts or ends a calibration. A button that
    // is none of the three switches closes the popover, and the method then returns without
    // touching the controls again.
    if (button == &setSwitch && ! isCalibrating)
        startCalibration();
    else if (button == &setSwitch)
        endCalibration();
    else if (button == &splSwitch || button == &dbSwitch)
        preferences.monitorSPLMode = button == &splSwitch;
    else
        return close();
    showCalibration();
    showUnit();
}

void Rack_CalibratePopover::startCalibration()
{
    // The set point waits for the end: a calibration that is broken off leaves the last one as it was.
    auto& preferences = *GetPreferences();
    if (level.getButtonText() == "-INF")
        GetMixer()->SetGain (kAreaOutput, GetMixer()->monitorOutputChannel.Get(), 0.0f);
    isCalibrating = true;
    // What the user types is a sound pressure, so the readout goes over to SPL. It stays there
    // after the end, as endCalibration does not put the old mode back.
    preferences.monitorSPLMode = true;
    // The field is brought up to date before showCalibration, which buttonClicked calls next,
    // reveals it and starts editing.
    offsetField.Update();
}

void Rack_CalibratePopover::endCalibration()
{
    auto& preferences = *GetPreferences();
    isCalibrating = false;
    // The fraction is cut off, so 84.7 becomes 84. As the set point below is the present gain,
    // getdbSPL then gives back exactly this 84 until the gain moves.
    preferences.monitorSPLOffset = std::trunc (preferences.monitorSPLOffset);
    preferences.monitorSPLSetPoint =
        GetMixer()->GetGainDB (kAreaOutput, GetMixer()->monitorOutputChannel.Get());
}

void Rack_CalibratePopover::showCalibration()
{
    // The offset field lies over the middle of the knob, so only one of them is visible at a time.
    // Call this method after each change of isCalibrating or of the SPL mode, as the controls do
    // not follow either by themselves.
    offsetField.setVisible (isCalibrating);
    level.setVisible (! isCalibrating);
    knob.setVisible (! isCalibrating);
    splSwitch.setEnabled (! isCalibrating);
    dbSwitch.setEnabled (! isCalibrating);
    SetShown (setSwitch, isCalibrating);
    SetShown (splSwitch, GetPreferences()->monitorSPLMode);
    SetShown (dbSwitch, ! GetPreferences()->monitorSPLMode);
    for (auto& trim : trims)
    {
        trim.knob->setEnabled (! isCalibrating);
        trim.field->setEnabled (! isCalibrating);
    }
    // Editing has to wait until the field is visible, because a hidden JUCE component can't take
    // the keyboard focus.
    if (isCalibrating)
        offsetField.StartEditing (0);
}

/** Every readout of the monitors' level changes at once. */
void Rack_CalibratePopover::showUnit()
{
    UpdateMonitorLevel();
    // The gain itself has not changed; it is reported as changed so that other readouts of it are
    // written anew in the chosen unit.
    GetMixer()->ValueChanged (kValueGain,
                              ZTClnt_Channel (kAreaOutput, GetMixer()->monitorOutputChannel.Get()));
}

void Rack_CalibratePopover::close()
{
    // Without a parent, or directly in a callout box, the popover closes itself. For another
    // parent the command is posted and not called, so the parent acts on it after the click or
    // callback that led here has returned.
    if (auto* parent = getParentComponent();
        parent != nullptr && dynamic_cast<Rack_CalloutBox*> (parent) == nullptr)
        parent->postCommandMessage (closeCommand);
    else
        ClosePopover();
}

void Rack_CalibratePopover::sliderValueChanged (juce::Slider* slider)
{
    if (slider == &knob)
    {
        // The mixer must have the new level first, because UpdateMonitorLevel reads the gain back
        // from it for the SPL text.
        Rack_MonitorSection::SetMonitorLevel (*GetMixer(), knob);
        return UpdateMonitorLevel();
    }
    for (auto& trim : trims)
    {
        if (slider != trim.knob.get())
            continue;
        // The reset moves the knob to 0 without a notification, which would otherwise enter this
        // method a second time. The 0 is then stored like a turned value.
        if (trim.knob->SettingDefault())
            trim.knob->setValue (0.0, juce::dontSendNotification);
        const auto value = (float) trim.knob->getValue();
        GetMixer()->SetSurroundTrimLevel (trim.output, value);
        trim.field->SetText (MeterScale::toText (value));
    }
}

//======================================================================================================================

void Rack_CalibratePopover::focus (Rack_EditText& field) { field.StartEditing (0); }

/** The next field takes the keyboard, and so what was typed in this one. */
bool Rack_CalibratePopover::TabKeyPressed (Rack_EditText* field, bool shift)
{
    // Going count - 1 steps forward, modulo count, is one step back: with five trims, Shift+Tab in
    // the first gives (0 + 4) % 5 = 4, the last. The offset field matches no trim, so Tab moves
    // nothing there, though the answer is still true.
    const auto count = trims.size();
    for (size_t i = 0; i < count; ++i)
        if (field == trims[i].field.get())
            trims[(i + (shift ? count - 1 : 1)) % count].field->GoOnHere (0);
    return true;
}

bool Rack_CalibratePopover::keyPressed (const juce::KeyPress& key)
{
    // A plain Tab enters the first trim only while no field has the keyboard; with Shift the key
    // does not match. The test for an empty list guards front() below, and during a calibration
    // the trims' fields are disabled.
    if (key != juce::KeyPress (juce::KeyPress::tabKey) || GetKeyboardFocus()->GetFocus() != kFocusNone
        || trims.empty() || isCalibrating)
        return false;
    focus (*trims.front().field);
    return true;
}

//======================================================================================================================

void Rack_CalibratePopover::updateRing()
{
    const int monitor = GetMixer()->monitorOutputChannel.Get();
    // While mono or dim is on, the flag passed on follows the phase of the blink manager, and
    // blink() calls here again to keep up with it. Otherwise it stays false.
    const bool flashes = GetMixer()->GetMixToMono (kAreaOutput, monitor) || GetMixer()->GetDim (monitor);
    Rack_MonitorSection::UpdateMonitorGainRings (*this, &knob, flashes && GetBlinkManager()->isOn());
}

void Rack_CalibratePopover::RegisterMixerCallbackMethods()
{
    // Each mixer callback overridden below has its selector in this list; a new override needs an
    // entry as well.
    for (const auto selector :
         { kSurroundTrimLevelChanged, kMixToMonoChanged, kGainDBChanged, kGainChanged, kAltMonEnabledChanged,
           kAltMonitorSelectionChanged, kDimChanged, kMonitorMuteChanged, kDeviceListChanged,
           kSurroundMonitorModeChanged, kSurroundOutputEnabledChanged })
        RegisterMixerCallback (selector);
}

void Rack_CalibratePopover::blink() { updateRing(); }
void Rack_CalibratePopover::MixToMonoChanged (EChannelArea, int) { updateRing(); }
void Rack_CalibratePopover::MonitorMuteChanged() { updateRing(); }
void Rack_CalibratePopover::DimChanged (int) { updateRing(); }
void Rack_CalibratePopover::AltMonitorSelectionChanged() { updateRing(); }
void Rack_CalibratePopover::AltMonEnabledChanged (int) { updateRing(); }
// The layout is run for its side effect: placeTrims copies the levels from the mixer into the
// knobs and fields.
void Rack_CalibratePopover::SurroundTrimLevelChanged() { resized(); }
void Rack_CalibratePopover::DeviceListChanged() { close(); }

void Rack_CalibratePopover::visibilityChanged()
{
    Rack_Popover::visibilityChanged();
    updateRing();
}

// JUCE's AsyncUpdater merges triggers that are still pending, so a change of mode and of several
// outputs in a row leads to one rebuild.
void Rack_CalibratePopover::SurroundMonitorModeChanged() { triggerAsyncUpdate(); }
void Rack_CalibratePopover::SurroundOutputEnabledChanged() { triggerAsyncUpdate(); }

void Rack_CalibratePopover::handleAsyncUpdate()
{
    // New trims have no bounds yet, so the layout must follow the rebuild.
    makeTrims();
    resized();
}

void Rack_CalibratePopover::GainChanged (EChannelArea area, int channel)
{
    // The readout shows the monitor output alone. That output is asked for at each call, since it
    // may have changed since the last.
    if (area == kAreaOutput && channel == GetMixer()->monitorOutputChannel.Get())
        UpdateMonitorLevel();
}

void Rack_CalibratePopover::GainDBChanged (EChannelArea area, int channel) { GainChanged (area, channel); }
