#pragma once

#include "driver/common/IZTK2Device.h"

struct ZTK2AudioTransportInfo
{
    CZTRef<CMacDMABuffer> outputBuffer; // null when the unit is gone
    CZTRef<CMacDMABuffer> inputBuffer;
    uint32_t numOutputs = 0;
    uint32_t outputBytesPerFrame = 0;
    uint32_t numInputs = 0;
    uint32_t inputBytesPerFrame = 0;
    uint32_t bufferFrameSize = 0;
    uint32_t safetyOffset = 0;
    uint32_t inputLatency = 0;
    uint32_t outputLatency = 0;
};

/** The audio side of a unit: its clock, its channels and the stream between its two buffers and the
    computer. */
class IZTK2AudioExtension : public CZTK2Object
{
public:
    static constexpr ZTK2DeviceInterface kInterface = kZTK2InterfaceAudio;
    static constexpr uint32_t kNoChannel = 0xFFFFFFFF;

    /** Called without any lock of the extension. */
    using Callback = void (*) (IZTK2AudioExtension* extension, uint32_t event, uint64_t argument,
                               void* userData);

    virtual ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info) = 0;
    virtual ZTK2Status GetClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info) = 0;
    virtual ZTK2Status GetChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info) = 0;

    /** Answers whether the unit was told anything and so will report the change. Waits for it: up to 4 seconds when it does not
        answer. */
    virtual bool SetSampleClock (ZTK2ClockSource source, ZTK2SampleRate rate, bool force) = 0;

    /** Null ends the calls; one that was on its way may still come. Called on a thread that may wait. */
    virtual void SetNotificationCallback (Callback callback, void* userData) = 0;

    /** Called in interrupt context: no sleeping lock, no waiting. After the change the old callback is not
        running. */
    virtual void SetTransportCallback (Callback callback, void* userData) = 0;

    virtual ZTK2Status GetTransportInfo (ZTK2AudioTransportInfo* info) = 0;
    virtual ZTK2Status PrepareTransport() = 0;
    virtual ZTK2Status StartTransport (uint64_t* timeStamp) = 0;
    virtual ZTK2Status StopTransport (uint64_t* timeStamp) = 0;

    /** The frame within the buffers at which the unit is. */
    virtual uint32_t TransportPosition() = 0;

    /** False as soon as the position has shown that the unit is gone. */
    virtual bool IsStreaming() const = 0;

    virtual void SetDiagnosticFlags (uint32_t flags) = 0;
    virtual uint32_t DiagnosticStatus() const = 0;
    virtual void ClearDiagnosticStatus() = 0;

    virtual uint64_t HWID() const = 0;
    virtual ZTK2DeviceType Type() const = 0;

    /** kNoChannel when the unit has no such channel. */
    virtual uint32_t FindIndexForChannelID (uint32_t direction, uint32_t channelID) = 0;

    virtual ZTK2Status EnableCLI (bool enable) = 0;
    virtual ZTK2Status SendCLICommand (const char* text) = 0;
    virtual ZTK2Status GetCLIResponse (char* text, uint32_t size) = 0;

    virtual ZTK2Status RouteAudioToPeer (uint32_t route, IZTK2AudioExtension* peer, uint32_t peerChannel) = 0;
    virtual void ClearPeerToPeerAudioRoutings() = 0;
    virtual void EnablePeerToPeer() = 0;
    virtual void DisablePeerToPeer() = 0;
    virtual ZTK2Status GetPeerLatency (uint32_t peer, uint64_t* latency) = 0;
    virtual void SetPllPhase (uint32_t phase) = 0;

    virtual void SetPeriodicTimerInterval (uint32_t interval, bool immediate) = 0;
    virtual void ResetPeriodicTimerInterrupt() = 0;

    virtual bool IsConnected() const = 0;
    virtual void DisableNotifications() = 0;

    /** Where other units find this unit's registers. */
    virtual uint64_t RegisterBusAddress() const = 0;
};
