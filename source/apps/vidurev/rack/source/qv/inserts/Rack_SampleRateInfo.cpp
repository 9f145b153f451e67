#include "inserts/Rack_SampleRateInfo.h"

#include "client/MxClnt_Mixer.h"
#include "window/Rack_Preferences.h"

Rack_SampleRateInfo::Rack_SampleRateInfo (Rack_Window& window)
    : Rack_Info (window), Rack_MixerListener (window)
{
}

bool Rack_SampleRateInfo::isLocked()
{
    return GetPreferences()->GetSafeMode() || ! GetMixer()->IsADeviceOnline()
           || GetMixer()->audioStreaming.Get();
}

void Rack_SampleRateInfo::paint (juce::Graphics& g)
{
    const auto& rate = GetMixer()->sampleRate;
    paintValue (g, "RATE",
                GetMixer()->IsADeviceOnline() ? rate.GetValueString (rate.Get()) : juce::String ("OFFLINE"),
                isLocked());
}

void Rack_SampleRateInfo::mouseDown (const juce::MouseEvent&) { StartDelayedMouseDown(); }

void Rack_SampleRateInfo::DoDelayedMouseDown()
{
    if (isLocked())
        return;

    const auto& rate = GetMixer()->sampleRate;
    juce::PopupMenu menu;
    for (const auto& [value, text] : rate.GetValueStrings())
        menu.addItem (value, text, rate.GetValueEnabled (value), value == rate.Get());
    showMenu (menu);
}

/** A recording may have begun since the menu opened. */
void Rack_SampleRateInfo::MenuItemSelected (int rate)
{
    if (! isLocked())
        GetMixer()->SetSampleRate (rate);
}

void Rack_SampleRateInfo::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefSafeMode)
        repaint();
}

void Rack_SampleRateInfo::RegisterMixerCallbackMethods()
{
    for (auto selector : { kDeviceOnlineChanged, kSampleRateChanged, kAudioStreamingChanged })
        RegisterMixerCallback (selector);
}

void Rack_SampleRateInfo::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_SampleRateInfo::DeviceOnlineChanged (int) { repaint(); }
void Rack_SampleRateInfo::SampleRateChanged() { repaint(); }
void Rack_SampleRateInfo::AudioStreamingChanged() { repaint(); }
