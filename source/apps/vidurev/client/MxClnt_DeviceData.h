#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_ChannelKey.h"
#include "client/MxClnt_Types.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Value.h"
#include "client/ZTClnt_Values.h"

/** The copy of what belongs to each unit, by its index, and which channels the user has hidden. */
class MxClnt_DeviceData
{
public:
    using String = juce::String;
    using Route = ZTClnt_Place; ///< unit, area, route

    MxClnt_DeviceData (ZTClnt_ValueOwner&, MxClnt_Application&);
    virtual ~MxClnt_DeviceData();

    bool IsDeviceOnline (int device) const { return deviceOnline.Get (device); }
    void SetDeviceOnline (int device, bool on) { deviceOnline.Set (device, on, true); }
    int GetNumOnlineDevices() const;
    bool IsADeviceOnline() const { return GetNumOnlineDevices() > 0; }

    /** Whether somebody has changed its mix. */
    bool HasDeviceChanged (int device) const { return deviceChanged.Get (device); }

    String GetDeviceName (int device) const { return deviceName.Get (device); }
    void SetDeviceName (int device, const String& name) { deviceName.Set (device, name, true); }
    /** The text that names its model's number. */
    String GetDeviceType (int device) const;

    long long GetDeviceHwID (int device) const { return deviceHwID.Get (device); }
    /** The identifier that it has as long as it is online: without the top bit. */
    long long GetDeviceOnlineHwID (int device) const;
    /** -1 when no unit has it. */
    int GetDeviceIndexFromHwID (long long hwID) const;

    /** What to remember of a channel. It isn't valid for a channel that isn't there, nor while a load is going on. */
    MxClnt_ChannelKey GetChannelKey (EChannelArea area, int channel) const;
    /** The channel's number now, -1 when it isn't there. When another unit has come in its unit's place, the channel is
        that unit's. */
    int FindChannel (const MxClnt_ChannelKey& key) const;

    /** The tree has been read anew, and numbers have moved. */
    void ForgetUnits() { units.clear(); }
    /** The identifiers that belong to the tree are there: from now on there are keys. */
    void TakeUnits();
    /** After a new connection, mixers are others. */
    void ForgetMixers() { mixerOfUnit.clear(); }

    //==================================================================================================================
    bool SupportsTOSLink (int device) const { return supportsTOSLink.Get (device); }
    void SetSupportsTOSLink (int device, bool on) { supportsTOSLink.Set (device, on, false); }
    String GetTOSLink (int device) const { return tosLink.Get (device); }
    void SetTOSLink (int device, const String& mode) { tosLink.Set (device, mode, true); }
    void ParseTOSLinkValues (int device, const juce::var& list) { tosLink.ParseValueStrings (device, list); }

    bool SupportsTOSLinkOutput (int device) const { return supportsTOSLinkOutput.Get (device); }
    void SetSupportsTOSLinkOutput (int device, bool on) { supportsTOSLinkOutput.Set (device, on, false); }
    String GetTOSLinkOutput (int device) const { return tosLinkOutput.Get (device); }
    void SetTOSLinkOutput (int device, const String& mode) { tosLinkOutput.Set (device, mode, true); }
    void ParseTOSLinkOutputValues (int device, const juce::var& list)
    {
        tosLinkOutput.ParseValueStrings (device, list);
    }

    bool SupportsFuncSwitchMode (int device) const { return supportsFuncSwitchMode.Get (device); }
    void SetSupportsFuncSwitchMode (int device, bool on) { supportsFuncSwitchMode.Set (device, on, false); }
    String GetFuncSwitchMode (int device) const { return funcSwitchMode.Get (device); }
    void SetFuncSwitchMode (int device, const String& mode) { funcSwitchMode.Set (device, mode, true); }
    void ParseFuncSwitchModeValues (int device, const juce::var& list)
    {
        funcSwitchMode.ParseValueStrings (device, list);
    }

    bool Supports24dBMode (int device) const { return supports24dBMode.Get (device); }
    void SetSupports24dBMode (int device, bool on) { supports24dBMode.Set (device, on, false); }
    bool SupportsTalkback (int device) const { return supportsTalkback.Get (device); }
    void SetSupportsTalkback (int device, bool on) { supportsTalkback.Set (device, on, false); }

    bool SupportsRemoteMonController (int device) const { return supportsRemoteMonController.Get (device); }
    void SetSupportsRemoteMonController (int device, bool on)
    {
        supportsRemoteMonController.Set (device, on, false);
    }
    bool GetRemoteMonController (int device) const { return remoteMonController.Get (device); }
    void SetRemoteMonController (int device, bool on) { remoteMonController.Set (device, on, true); }

    //==================================================================================================================
    /** dB. */
    int GetDimAttenuation (int device) const { return dimAttenuation.Get (device); }
    void SetDimAttenuation (int device, int attenuation) { dimAttenuation.Set (device, attenuation, true); }
    void SetDefaultDimAttenuation (int device) { dimAttenuation.SetToRemoteDefault (device); }

    /** 0 for the main monitors, else the number of the alternate pair. */
    int GetAltMonitorSelection() const { return altMonSelection.Get(); }
    void SetAltMonitorSelection (int selection) { altMonSelection.Set (selection, true); }

    bool SupportsSurroundMonitorMode (int device) const { return supportsSurroundMonitorMode.Get (device); }
    void SetSupportsSurroundMonitorMode (int device, bool on)
    {
        supportsSurroundMonitorMode.Set (device, on, false);
    }
    String GetSurroundMonitorMode (int device) const { return surroundMonitorMode.Get (device); }
    void SetSurroundMonitorMode (int device, const String& mode)
    {
        surroundMonitorMode.Set (device, mode, true);
    }
    void ParseSurroundModeNames (int device, const juce::var& list)
    {
        surroundMonitorMode.ParseValueStrings (device, list);
    }
    /** 0 to 7; 0 for a name that is none. */
    static int SurroundModeNameToEnum (const String& name);

    //==================================================================================================================
    bool SupportsDSPSpanning (int device) const { return dspSpanning.Get (device); }
    void SetSupportsDSPSpanning (int device, bool on) { dspSpanning.Set (device, on, false); }
    int GetMaxSpans (int device) const { return maxSpans.Get (device); }
    void SetMaxSpans (int device, int spans) { maxSpans.Set (device, spans, true); }
    int GetActiveSpans (int device) const { return activeSpans.Get (device); }
    int GetDefaultSpans (int device) const { return defaultSpans.Get (device); }
    int GetDSPCount (int device) const { return dspCount.Get (device); }

    //==================================================================================================================
    // the unit's own inputs and outputs
    String GetDeviceRouteName (int device, EChannelArea area, int route) const
    {
        return deviceRouteName.Get ({ { device, area }, route });
    }
    String GetDeviceRouteType (int device, EChannelArea area, int route) const
    {
        return deviceRouteType.Get ({ { device, area }, route });
    }
    int GetDeviceRouteIndex (int device, EChannelArea area, int route) const
    {
        return deviceRouteIndex.Get ({ { device, area }, route });
    }
    bool GetDeviceRouteActive (int device, EChannelArea area, int route) const
    {
        return deviceRouteActive.Get ({ { device, area }, route });
    }

    //==================================================================================================================
    /** Only inputs can be hidden, and with them their preamps and sends. Hidden channels belong to the session, or
        to the console's own preferences when the session keeps none. */
    bool IsChannelShown (EChannelArea area, int channel) const;
    void SetChannelIsShown (EChannelArea area, int channel, bool shown);
    juce::var SaveHiddenChannels() const;
    void LoadHiddenChannels (const juce::var& list);

private:
    ZTClnt_Unit getShownKey (int input) const;
    int findUnit (long long hwID) const;

    std::vector<long long> units;         ///< the identifiers as they were when the tree was read
    std::map<long long, int> mixerOfUnit; ///< which mixer each unit was last seen with, by ObjectID

    ZTClnt_ValueOwner& owner;
    MxClnt_ApplicationRef refs;

public:
    ZTClnt_Values<int, bool> deviceOnline{ owner, kValueDeviceOnline, true };
    ZTClnt_Values<int, bool> deviceChanged{ owner, kValueSilent, true };
    ZTClnt_Values<int, String> deviceName{ owner, kValueDeviceName, {} };
    ZTClnt_Values<int, long long> deviceHwID{ owner, kValueDeviceHwID, 0 };
    ZTClnt_Values<int, bool> supportsTOSLink{ owner, kValueSilent, false };
    ZTClnt_Values<int, String> tosLink{ owner, kValueTOSLink, {} };
    ZTClnt_Values<int, bool> supportsTOSLinkOutput{ owner, kValueSilent, false };
    ZTClnt_Values<int, String> tosLinkOutput{ owner, kValueTOSLinkOutput, {} };
    ZTClnt_Values<int, int> dimAttenuation{ owner, kValueDimAttenuation, 0 };
    ZTClnt_Value<int> altMonSelection{ owner, kValueAltMonSelection, 0 };
    ZTClnt_Values<ZTClnt_Unit, bool> channelShown{ owner, kValueChannelShown, true };
    ZTClnt_Values<int, bool> supportsRemoteMonController{ owner, kValueRemoteMonController, false };
    ZTClnt_Values<int, bool> remoteMonController{ owner, kValueRemoteMonController, false };
    ZTClnt_Values<int, bool> supportsFuncSwitchMode{ owner, kValueSilent, false };
    ZTClnt_Values<int, String> funcSwitchMode{ owner, kValueFuncSwitchMode, {} };
    ZTClnt_Values<int, bool> supports24dBMode{ owner, kValueSilent, false };
    ZTClnt_Values<int, bool> supportsSurroundMonitorMode{ owner, kValueSilent, false };
    ZTClnt_Values<int, String> surroundMonitorMode{ owner, kValueSurroundMonitorMode, {} };
    ZTClnt_Values<int, bool> supportsTalkback{ owner, kValueSilent, false };
    ZTClnt_Values<Route, String> deviceRouteName{ owner, kValueDeviceRouteName, {} };
    ZTClnt_Values<Route, String> deviceRouteType{ owner, kValueDeviceRouteType, {} };
    ZTClnt_Values<Route, int> deviceRouteIndex{ owner, kValueDeviceRouteIndex, 0 };
    ZTClnt_Values<Route, bool> deviceRouteActive{ owner, kValueDeviceRouteActive, true };
    ZTClnt_Values<int, bool> dspSpanning{ owner, kValueDSPSpanning, true };
    ZTClnt_Values<int, int> maxSpans{ owner, kValueMaxSpans, 0 };
    ZTClnt_Values<int, int> activeSpans{ owner, kValueActiveSpans, 0 };
    ZTClnt_Values<int, int> defaultSpans{ owner, kValueDefaultSpans, 0 };
    ZTClnt_Values<int, int> dspCount{ owner, kValueDSPCount, 0 };
};
