#pragma once

#include "library/IZTK2Driver.h"
#include "ZTToolkit.h"

class ZTDeviceManager;

/** One kind of connection to audio interfaces. Broadcasts what changes as messages such as "Bus-update_sync".
 */
class ZTDeviceInterface : public juce::ActionBroadcaster
{
public:
    ~ZTDeviceInterface() override = default;

    virtual bool Initialize (ZTDeviceManager*) = 0;
    virtual void Uninitialize() = 0;
    virtual bool IsSampleRateEnabled() = 0;

    /** True sends every message again. */
    virtual void UpdateAll (bool) = 0;

    virtual bool SetClock (ZTK2SampleRate) = 0;
    virtual ZTK2SampleRate GetClock() = 0; ///< -1 while offline
    virtual void SetSync (ZTK2ClockSource) = 0;
    virtual int GetSync() = 0; ///< -1 while offline
    virtual juce::StringPairArray GetSyncNames() = 0;
    virtual void SetAdditionalLatency (unsigned input, unsigned output) = 0;
    virtual unsigned GetAdditionalInputLatency() = 0;
    virtual unsigned GetAdditionalOutputLatency() = 0;
    virtual juce::StringPairArray GetClockNames() = 0;
    virtual bool GetLockedState() = 0;
    virtual bool IsMasterClockSource (juce::uint64 id) = 0;
    virtual void SetMasterClockSource (juce::uint64 id) = 0;
    virtual void UpdateStreamingFormat (ZTK2SampleRate) {}
    virtual bool IsOnline() = 0;
    virtual juce::String GetDeviceNameFromGuid (juce::uint64 guid) = 0;
    virtual void SetDeviceNameFromGuid (juce::uint64 guid, const juce::String& name) = 0;
    virtual int GetErrorCount (int kind) = 0;
    virtual void ClearErrorCounts() = 0;
};
