#pragma once

#include "client/ZTListener.h"

class Rack_Application;
class Rack_Window;

/** What has changed. Most are values of Rack_Preferences. */
enum ERackPreference : int
{
    kRackPrefLayout = 0, ///< how many strips fit
    kRackPrefDisplayEmulation = 1,
    kRackPrefLook = 2,
    kRackPrefNetworkID = 5,
    kRackPrefMIDIInputChannel = 6,
    kRackPrefMIDITapTempoSource = 7,
    kRackPrefMIDITapTempoValue = 8,
    kRackPrefSafeMode = 9,
    kRackPrefTimeoutSeconds = 10,
    kRackPrefMeterBridgeShows = 13,
    kRackPrefShowOfflineDevices = 14,
    kRackPrefMouseWheelGestureTimeout = 15,
    kRackPrefHideAlwaysOnTopWindowsOnAppSwitch = 16,
    kRackPrefTouchMode = 17
};

/** Hears of every changed preference for as long as it lives. */
class Rack_PreferencesListener : public ZTListener
{
public:
    explicit Rack_PreferencesListener (Rack_Application&);
    explicit Rack_PreferencesListener (Rack_Window&);

    virtual void preferenceChanged (ERackPreference) {}

protected:
    /** For the application, which joins later. */
    Rack_PreferencesListener() = default;
};
