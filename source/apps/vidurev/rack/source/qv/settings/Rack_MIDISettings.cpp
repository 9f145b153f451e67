/*
 * Lets the user choose the MIDI input device and the channel and event for tap tempo. The device
 * belongs to the mixer, the rest to the preferences; choices are written straight there, and the
 * Update methods read them back for display. While the tab is visible a timer keeps the device
 * list current, and while a number field is being edited, incoming MIDI can fill it in.
 */
#include "settings/Rack_MIDISettings.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "paint/Rack_SilkScreen.h"
#include "settings/SettingsRows.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_NumberField.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"

namespace
{
// Not 0, which a juce::ComboBox keeps for "nothing selected", and negative so that it can't meet
// the ids of devices, which count up from 1.
constexpr int noDevice = -1;
constexpr int millisecondsBetweenLooks = 1000;
} // namespace

Rack_MIDISettings::Rack_MIDISettings (Rack_Window& window)
    : Rack_SettingsBase (window), Rack_MIDIListener (window), deviceLabel (*CreateSilkScreen ("DEVICE")),
      device (*CreateComboBox()), channelLabel (*CreateSilkScreen ("TAP TEMPO CHANNEL")),
      channel (AddOwned<Rack_NumberField> (*this)), eventLabel (*CreateSilkScreen ("TAP TEMPO EVENT")),
      event (*CreateComboBox()), eventNumber (AddOwned<Rack_NumberField> (*this))
{
    eventNumber.SetButtonInfoID ("Mini-Text-Edit-Field");
    channel.getShown = [this] { return juce::String (GetPreferences()->GetMIDIInputChannel()); };
    channel.onNumber = [this] (double typed) { GetPreferences()->SetMIDIInputChannel ((int) typed); };
    eventNumber.getShown = [this] { return juce::String (GetPreferences()->GetMIDITapTempoValue()); };
    eventNumber.onNumber = [this] (double typed) { GetPreferences()->SetMIDITapTempoValue ((int) typed); };
    // The device list isn't filled here; SelectionChanged does that when this page is showing, and
    // the timer while the tab is visible.
    UpdateMIDIChannel();
    UpdateMIDITapTempo();
}

Rack_MIDISettings::~Rack_MIDISettings() = default;

//======================================================================================================================
void Rack_MIDISettings::UpdateMIDIChannel() { channel.Update(); }

void Rack_MIDISettings::UpdateMIDITapTempo()
{
    // The enum values serve as ids, so comboBoxChanged can cast the id back.
    ShowChoices (event, { { "NOTE", kTapTempoSourceNote }, { "CONTROLLER", kTapTempoSourceController } },
                 GetPreferences()->GetMIDITapTempoSource());
    eventNumber.Update();
}

void Rack_MIDISettings::UpdateMIDIDevice()
{
    const auto& current = GetMixer()->midiInputDevice.Get();
    std::vector<Choice> choices{ { "NONE", noDevice } };
    // Stays like this if the current device isn't among the possible ones, and NONE is shown.
    int selected = noDevice;
    for (const auto& name : GetMixer()->midiInputDevice.GetPossibleValues())
    {
        // The size is taken before the line is added: NONE is already there, so the first device
        // gets id 1 and the second 2.
        choices.push_back ({ name, (int) choices.size() });
        if (name == current)
            selected = choices.back().id;
    }
    ShowChoices (device, choices, selected);
}

void Rack_MIDISettings::SelectionChanged()
{
    if (GetPage() != kPageSettings || GetSelection()->GetSettingsDisplay() != kSettingsMIDI)
        return;

    UpdateMIDIDevice();
    UpdateMIDIChannel();
    UpdateMIDITapTempo();
}

void Rack_MIDISettings::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefMIDIInputChannel)
        UpdateMIDIChannel();
    else if (preference == kRackPrefMIDITapTempoSource || preference == kRackPrefMIDITapTempoValue)
        UpdateMIDITapTempo();
}

/** Devices come and go; the mixer is asked for them as long as somebody looks. */
void Rack_MIDISettings::visibilityChanged()
{
    if (isVisible())
        startTimer (millisecondsBetweenLooks);
    else
        stopTimer();
}

void Rack_MIDISettings::timerCallback()
{
    // Shows what the mixer knows now and then asks again; what the request brings is picked up on
    // a later tick.
    UpdateMIDIDevice();
    GetMixerClient()->GetMIDIInputDevices();
}

//======================================================================================================================
void Rack_MIDISettings::comboBoxChanged (juce::ComboBox* box)
{
    // Event and device are the only two boxes, so the other case is the device. Its id is positive
    // for a real device; NONE has -1 and sends an empty name.
    if (box == &event)
        GetPreferences()->SetMIDITapTempoSource (EMIDITapTempoSource (box->getSelectedId()));
    else
        GetMixer()->SetMIDIInputDevice (box->getSelectedId() > 0 ? box->getText() : juce::String());
}

bool Rack_MIDISettings::handleIncomingMidiMessage (const juce::MidiMessage& message)
{
    // The number field comes first; the channel field is looked at only when the number isn't
    // being edited. True is returned only when the message was used.
    if (auto* editor = eventNumber.GetCurrentTextEditor())
    {
        if (message.getChannel() != GetPreferences()->GetMIDIInputChannel())
            return false;

        const auto source = GetPreferences()->GetMIDITapTempoSource();
        // The kind of message must match the chosen source: with NOTE, a note-on for note 60
        // writes 60, while a controller is passed by. Juce doesn't count a note-on with velocity 0
        // as one.
        if (message.isNoteOn() && source == kTapTempoSourceNote)
            editor->setText (juce::String (message.getNoteNumber()), false);
        else if (message.isController() && source == kTapTempoSourceController)
            editor->setText (juce::String (message.getControllerNumber()), false);
        else
            return false;
        return true;
    }

    auto* editor = channel.GetCurrentTextEditor();
    // Juce gives channel 0 for messages that have none, such as system exclusive or clock.
    if (editor == nullptr || message.getChannel() == 0)
        return false;

    editor->setText (juce::String (message.getChannel()), false);
    return true;
}

void Rack_MIDISettings::resized()
{
    SettingsRows rows (getWidth());
    const auto add = [&] (Rack_SilkScreen& label, juce::Component& view)
    {
        const auto place = rows.add();
        ResizeSilkScreenAndView (&label, &view, place.x, place.y, true);
    };
    add (deviceLabel, device);
    add (channelLabel, channel);
    add (eventLabel, event);
    // Gives up 44 for a gap of 4 and a field of 40, so both together keep the old width: 200
    // becomes 156, and the field runs from 160 to 200.
    event.setSize (event.getWidth() - 44, event.getHeight());
    eventNumber.setBounds (event.getRight() + 4, event.getY(), 40, 38);
}
