#pragma once

#include "engine/services/ZTDeviceInterface.h"

enum ZTDeviceType : int
{
    kDeviceTypeNone = -1,
    kDeviceTypeFirewire = 0, // has no interface here
    kDeviceTypePcie = 1,
    kNumDeviceTypes = 2
};

/** Holds the device interface in use and forwards to it. The subclass hears its messages in
    actionListenerCallback. Without an interface the queries answer 0, false, -1 or an empty list. Message
    thread only. */
class ZTDeviceManager : public juce::ActionListener
{
public:
    ZTDeviceManager();
    ~ZTDeviceManager() override;

    /** Selects the interface of that type and starts it; true when it runs. A second call with the same
        type does nothing while it does. */
    bool Initialize (ZTDeviceType);

    bool IsDeviceOnline();
    bool IsSampleRateEnabled();
    bool SetClock (ZTK2SampleRate);
    ZTK2SampleRate GetClock();
    void SetSync (ZTK2ClockSource);
    int GetSync();
    void UpdateStreamingFormat (ZTK2SampleRate);
    void SetAdditionalLatency (unsigned input, unsigned output);
    unsigned GetAdditionalInputLatency();
    unsigned GetAdditionalOutputLatency();
    juce::StringPairArray GetClockNames();
    juce::StringPairArray GetSyncNames();
    bool GetLockedState();
    bool IsMasterClockSource (juce::uint64 id);
    void SetMasterClockSource (juce::uint64 id);
    void UpdateAll (bool);
    juce::String GetDeviceNameFromGuid (juce::uint64 guid);
    void SetDeviceNameFromGuid (juce::uint64 guid, const juce::String& name);
    int GetErrorCount (int kind);
    void ClearErrorCounts();

protected:
    bool InitializeDeviceInterface();
    void UninitializeDeviceInterface();
    void CleanupDeviceInterfaces();

private:
    void CreateDeviceInterfaces();

    ZTDeviceType type = kDeviceTypeNone;
    ZTDeviceInterface* current = nullptr;
    bool initialised = false;
    std::unique_ptr<ZTDeviceInterface> interfaces[kNumDeviceTypes];
};
