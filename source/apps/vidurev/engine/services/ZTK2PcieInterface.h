#pragma once

#include "engine/services/ZTDeviceInterface.h"

/** Audio interfaces on PCIe and Thunderbolt.

    Driver events arrive on the message thread; they are turned into messages for the listeners, in the order of
    the events.
*/
class ZTK2PcieInterface : public ZTDeviceInterface
{
public:
    ~ZTK2PcieInterface() override;

    bool Initialize (ZTDeviceManager*) override;
    void Uninitialize() override;
    bool IsSampleRateEnabled() override { return true; }
    void UpdateAll (bool) override;

    bool SetClock (ZTK2SampleRate) override;
    ZTK2SampleRate GetClock() override;
    void SetSync (ZTK2ClockSource) override;
    int GetSync() override;
    juce::StringPairArray GetSyncNames() override;
    void SetAdditionalLatency (unsigned input, unsigned output) override;
    unsigned GetAdditionalInputLatency() override;
    unsigned GetAdditionalOutputLatency() override;
    juce::StringPairArray GetClockNames() override;
    bool GetLockedState() override;
    bool IsMasterClockSource (juce::uint64 id) override;
    void SetMasterClockSource (juce::uint64 id) override;
    bool IsOnline() override;
    juce::String GetDeviceNameFromGuid (juce::uint64 guid) override;
    void SetDeviceNameFromGuid (juce::uint64, const juce::String&) override {}
    int GetErrorCount (int) override { return 0; }
    void ClearErrorCounts() override {}

private:
    /** What the driver last said; read on the message thread, written by events. */
    struct State
    {
        bool online = false;
        ZTK2AudioDeviceInfo info{};
        ZTK2SampleRate clock = 0;
        ZTK2ClockSource sync = 0;
    };

    static void _notifyCallback (uint32_t event, void* data, void* context);
    void _handleEvent (uint32_t event);
    void _sendAllMessages();
    bool ReadAudioDeviceInfo();
    State GetState() const;

    IZTK2Driver* driver = nullptr;
    unsigned additionalInputLatency = 0, additionalOutputLatency = 0;

    mutable juce::CriticalSection stateLock;
    State state;
};
