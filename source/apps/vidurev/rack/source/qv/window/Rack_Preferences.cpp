/*
 * Reads, keeps and writes the preferences and tells listeners when they are set. Loading goes
 * mostly through the setters, so limits and notifications apply to values from the file as well.
 * The setters store first and notify afterwards, so that a listener that asks back gets the new
 * value. Saving writes fewer settings than are loaded.
 */
#include "window/Rack_Preferences.h"

#include "widgets/Rack_Button.h"

bool Rack_Preferences::GetSwitch (const juce::PropertySet& file, const char* key, bool whenMissing)
{
    // A missing key and a blank value look the same here, and both give the default.
    const auto text = file.getValue (key).trim();
    if (text.isEmpty())
        return whenMissing;

    // Any number but zero is on, as are the three words in any case. Other text is off even where
    // the default is on: "no" reads as 0 and isn't in the list.
    return text.getIntValue() != 0 || juce::StringArray ("true", "yes", "on").contains (text, true);
}

void Rack_Preferences::LoadProperties (const juce::PropertiesFile& file)
{
    SetDisplayEmulation (EDisplayEmulation (file.getIntValue ("Display Emulation", kDisplayEmulationOff)));
    SetNetworkID (file.getValue ("Network ID"));
    SetMIDIInputChannel (file.getIntValue ("MIDI Input Channel", 1));
    SetMIDITapTempoSource (
        EMIDITapTempoSource (file.getIntValue ("MIDI Tap Tempo Source", kTapTempoSourceNote)));
    SetMIDITapTempoValue (file.getIntValue ("MIDI Tap Tempo Value", 64));
    SetSafeMode (GetSwitch (file, "Safe Mode", false));
    SetTimeoutSeconds (file.getIntValue ("Timeout Seconds", 6));
    SetMeterBridgeShows (
        EMeterBridgeShows (file.getIntValue ("Meter Bridge Shows", kMeterBridgeHideDeviceNames)));
    SetShowOfflineDevices (GetSwitch (file, "Show Offline Devices", true));
    SetTouchMode (GetSwitch (file, "Touch Mode", false));

    // These three are assigned directly, so no listener hears of them while loading.
    monitorSPLMode = GetSwitch (file, "Monitor SPL Mode", false);
    monitorSPLOffset = (float) file.getDoubleValue ("Monitor SPL Offset", 85.0);
    monitorSPLSetPoint = (float) file.getDoubleValue ("Monitor SPL Set Point", 0.0);

    // From here on they are only read.
    SetMouseWheelGestureTimeoutMsec (file.getIntValue ("Mouse Wheel Gesture Timeout", 750));
    SetHideAlwaysOnTopWindowsOnAppSwitch (
        GetSwitch (file, "Hide Always On Top Windows On App Switch", false));
    SetNetworkSettingsEnabled (GetSwitch (file, "Network Settings Enabled", false));
    SetLanguageSettingsEnabled (GetSwitch (file, "Language Settings Enabled", false));
    // Doesn't ask the file: this one is on after each loading.
    SetEnableTBMultiunitCorvane (true);
    SetShowDeviceConnectionMode (GetSwitch (file, "Show Device Connection Mode", false));
    SetEnableFWMultiunitCorvane (GetSwitch (file, "EnableFWMultiunitCorvane", true));
    SetEnableTooltips (GetSwitch (file, "EnableTooltips", false));
}

void Rack_Preferences::SaveProperties (juce::PropertiesFile& file) const
{
    file.setValue ("Display Emulation", (int) displayEmulation);
    file.setValue ("Network ID", networkID);
    file.setValue ("MIDI Input Channel", midiInputChannel);
    file.setValue ("MIDI Tap Tempo Source", (int) midiTapTempoSource);
    file.setValue ("MIDI Tap Tempo Value", midiTapTempoValue);
    // Written as false whatever was loaded, so a true in the file lasts only until the next
    // saving.
    file.setValue ("Safe Mode", false);
    file.setValue ("Timeout Seconds", timeoutSeconds);
    file.setValue ("Meter Bridge Shows", (int) meterBridgeShows);
    file.setValue ("Show Offline Devices", showOfflineDevices);
    file.setValue ("Touch Mode", TouchMode());
    file.setValue ("Monitor SPL Mode", monitorSPLMode);
    file.setValue ("Monitor SPL Offset", (double) monitorSPLOffset);
    file.setValue ("Monitor SPL Set Point", (double) monitorSPLSetPoint);
}

void Rack_Preferences::PreferenceChanged (ERackPreference preference)
{
    notify<Rack_PreferencesListener> ([preference] (auto& listener)
                                      { listener.preferenceChanged (preference); });
}

template <typename Value>
void Rack_Preferences::set (Value& field, const Value& value, ERackPreference preference)
{
    // There is no comparison with the old value: setting the same one again notifies again.
    field = value;
    PreferenceChanged (preference);
}

void Rack_Preferences::SetDisplayEmulation (EDisplayEmulation display)
{
    set (displayEmulation, display, kRackPrefDisplayEmulation);
}

void Rack_Preferences::SetNetworkID (const juce::String& id) { set (networkID, id, kRackPrefNetworkID); }

void Rack_Preferences::SetMIDIInputChannel (int channel)
{
    // The toolkit counts channels from 1 too, so Rack_MIDI can compare them directly. A 0 becomes
    // 1, and 20 becomes 16.
    set (midiInputChannel, juce::jlimit (1, 16, channel), kRackPrefMIDIInputChannel);
}

void Rack_Preferences::SetMIDITapTempoSource (EMIDITapTempoSource source)
{
    set (midiTapTempoSource, source, kRackPrefMIDITapTempoSource);
}

void Rack_Preferences::SetMIDITapTempoValue (int value)
{
    // The range of both note and controller numbers, as the value stands for either, depending on
    // the source.
    set (midiTapTempoValue, juce::jlimit (0, 127, value), kRackPrefMIDITapTempoValue);
}

void Rack_Preferences::SetSafeMode (bool) { PreferenceChanged (kRackPrefSafeMode); }

void Rack_Preferences::SetTimeoutSeconds (int seconds)
{
    constexpr int anHour = 3600;
    // At least a second, at most an hour: 0 becomes 1, and 5000 becomes 3600.
    set (timeoutSeconds, juce::jlimit (1, anHour, seconds), kRackPrefTimeoutSeconds);
}

void Rack_Preferences::SetMeterBridgeShows (EMeterBridgeShows shows)
{
    set (meterBridgeShows, shows, kRackPrefMeterBridgeShows);
}

void Rack_Preferences::SetShowOfflineDevices (bool show)
{
    set (showOfflineDevices, show, kRackPrefShowOfflineDevices);
}

// The state lives in Rack_Button, shared by all buttons, and has no field here that could differ
// from it.
bool Rack_Preferences::TouchMode() const { return Rack_Button::TouchMode(); }

void Rack_Preferences::SetTouchMode (bool on)
{
    Rack_Button::SetTouchMode (on);
    PreferenceChanged (kRackPrefTouchMode);
}

void Rack_Preferences::SetMouseWheelGestureTimeoutMsec (int timeout)
{
    set (mouseWheelGestureTimeoutMsec, timeout, kRackPrefMouseWheelGestureTimeout);
}

void Rack_Preferences::SetHideAlwaysOnTopWindowsOnAppSwitch (bool hide)
{
    // Rack_WindowManager asks for this at each change between foreground and background, so a new
    // value counts from the next change on.
    set (hideAlwaysOnTopWindowsOnAppSwitch, hide, kRackPrefHideAlwaysOnTopWindowsOnAppSwitch);
}
