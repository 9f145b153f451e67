#pragma once

#include "client/ZTBroadcaster.h"
#include "window/Rack_PreferencesListener.h"

#include "ZTToolkit.h"

/** The size of another screen at which the console can be shown. */
enum EDisplayEmulation : int
{
    kDisplayEmulationOff = 1,
    kDisplayEmulationIPadPortrait = 2,
    kDisplayEmulationIPadLandscape = 3,
    kDisplayEmulationMacBookAir11 = 4,
    kDisplayEmulationMacBookAir13 = 5,
    kDisplayEmulation1024x768 = 6
};

enum EMIDITapTempoSource : int
{
    kTapTempoSourceNote = 1,
    kTapTempoSourceController = 2
};

enum EMeterBridgeShows : int
{
    kMeterBridgeHideDeviceNames = 1,
    kMeterBridgeShowDeviceNames = 2
};

/** The console's own settings. Its Rack_PreferencesListeners hear of each one that is set, also to the value that it had;
    the application then saves the file.

    Some switches are only read: who wants them writes them into the file.
*/
class Rack_Preferences : public ZTBroadcaster
{
public:
    void LoadProperties (const juce::PropertiesFile&);
    void SaveProperties (juce::PropertiesFile&) const;

    //==================================================================================================================
    EDisplayEmulation GetDisplayEmulation() const { return displayEmulation; }
    void SetDisplayEmulation (EDisplayEmulation);
    juce::String GetNetworkID() const { return networkID; }
    void SetNetworkID (const juce::String&);

    int GetMIDIInputChannel() const { return midiInputChannel; }
    void SetMIDIInputChannel (int);
    EMIDITapTempoSource GetMIDITapTempoSource() const { return midiTapTempoSource; }
    void SetMIDITapTempoSource (EMIDITapTempoSource);
    int GetMIDITapTempoValue() const { return midiTapTempoValue; }
    void SetMIDITapTempoValue (int);

    /** Everything can always be edited; only listeners hear of the switch. */
    bool GetSafeMode() const { return false; }
    void SetSafeMode (bool);

    /** After so many seconds an armed operation of the console ends by itself. */
    int GetTimeoutSeconds() const { return timeoutSeconds; }
    void SetTimeoutSeconds (int);
    EMeterBridgeShows GetMeterBridgeShows() const { return meterBridgeShows; }
    void SetMeterBridgeShows (EMeterBridgeShows);
    bool GetShowOfflineDevices() const { return showOfflineDevices; }
    void SetShowOfflineDevices (bool);
    /** Kept by the buttons. */
    bool TouchMode() const;
    void SetTouchMode (bool);

    int GetMouseWheelGestureTimeoutMsec() const { return mouseWheelGestureTimeoutMsec; }
    void SetMouseWheelGestureTimeoutMsec (int);
    bool GetHideAlwaysOnTopWindowsOnAppSwitch() const { return hideAlwaysOnTopWindowsOnAppSwitch; }
    void SetHideAlwaysOnTopWindowsOnAppSwitch (bool);

    //==================================================================================================================
    // These tell nobody.
    bool NetworkSettingsEnabled() const { return networkSettingsEnabled; }
    void SetNetworkSettingsEnabled (bool b) { networkSettingsEnabled = b; }
    bool LanguageSettingsEnabled() const { return languageSettingsEnabled; }
    void SetLanguageSettingsEnabled (bool b) { languageSettingsEnabled = b; }
    bool GetShowDeviceConnectionMode() const { return showDeviceConnectionMode; }
    void SetShowDeviceConnectionMode (bool b) { showDeviceConnectionMode = b; }
    bool GetEnableTBMultiunitCorvane() const { return enableTBMultiunitCorvane; }
    void SetEnableTBMultiunitCorvane (bool b) { enableTBMultiunitCorvane = b; }
    bool GetEnableFWMultiunitCorvane() const { return enableFWMultiunitCorvane; }
    void SetEnableFWMultiunitCorvane (bool b) { enableFWMultiunitCorvane = b; }
    bool GetEnableTooltips() const { return enableTooltips; }
    void SetEnableTooltips (bool b) { enableTooltips = b; }

    /** The calibration of the monitors, which reaches the file with the next save. */
    bool monitorSPLMode = false;
    float monitorSPLOffset = 85.0f;
    float monitorSPLSetPoint = 0.0f;

    void PreferenceChanged (ERackPreference);

    /** A switch as people write it: 1, "true", "yes" and "on" all mean the same. */
    static bool GetSwitch (const juce::PropertySet&, const char* key, bool whenMissing);

private:
    /** Tells everybody, also of the value that it had. */
    template <typename Value>
    void set (Value& field, const Value&, ERackPreference);

    EDisplayEmulation displayEmulation = kDisplayEmulationOff;
    juce::String networkID;
    int midiInputChannel = 1;
    EMIDITapTempoSource midiTapTempoSource = kTapTempoSourceNote;
    int midiTapTempoValue = 64;
    int timeoutSeconds = 6;
    EMeterBridgeShows meterBridgeShows = kMeterBridgeHideDeviceNames;
    bool showOfflineDevices = true;
    int mouseWheelGestureTimeoutMsec = 750;
    bool hideAlwaysOnTopWindowsOnAppSwitch = false;
    bool networkSettingsEnabled = false, languageSettingsEnabled = false, showDeviceConnectionMode = false;
    bool enableTBMultiunitCorvane = true, enableFWMultiunitCorvane = true, enableTooltips = false;
};
