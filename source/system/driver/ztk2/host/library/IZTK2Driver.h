#pragma once

#include "interface/ZTK2Records.h"
#include "library/IZTK2Unknown.h"

/** Numbers of selectors 166 and 167. */
using ZTK2DriverParameter = uint32_t;

/** Called for each driver event: its number, its data, and the context given with the registration. */
using ZTK2NotificationCallback = void (*) (uint32_t event, void* data, void* context);

/** The driver as programs see it. Each operation is one call on the driver and answers its status: 0 for
    success, negative for a failure, kZTK2ErrNoDriver when the driver cannot be reached.

    The order of the operations is part of the interface: plug-ins that were built long ago call by position.
*/
class IZTK2Driver : public IZTK2Unknown
{
public:
    /** A rate or block size of 0 leaves the format as it is. */
    virtual ZTK2Status SetSessionFormat (uint32_t sampleRate, uint32_t blockSize) = 0;
    virtual uint32_t SampleRate() = 0;
    virtual uint32_t BlockSize() = 0;
    virtual ZTK2Status LoadFirmware (uint32_t device, void* dmaBuffer, uint32_t size) = 0;

    // Information. At most `size` bytes are written.
    virtual ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size) = 0;
    virtual ZTK2Status GetSessionInfo (uint32_t session, ZTK2SessionInfo* info, uint32_t size) = 0;
    virtual ZTK2Status GetDeviceInfo (uint32_t device, ZTK2DeviceInfo* info, uint32_t size) = 0;
    virtual ZTK2Status GetDSPInfo (uint32_t device, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size) = 0;

    virtual void* AllocateDMABuffer (uint32_t size) = 0;
    virtual ZTK2Status FreeDMABuffer (void* buffer) = 0;
    virtual ZTK2Status SendSystemMessage (const ZTK2Message* message) = 0;
    virtual void SetLEDState (uint32_t device, uint32_t state) = 0;

    /** In hundredths of a percent, 7500 to 10000. */
    virtual ZTK2Status SetLoadLimit (uint32_t limit, uint32_t realTime) = 0;

    /** 0 places all plug-ins anew, 1 and 2 begin and end a shut-down or sleep. */
    virtual ZTK2Status AdjustAllocation (uint32_t kind) = 0;
    virtual ZTK2Status SetAllocationEnabled (uint32_t device, uint32_t enabled) = 0;
    virtual ZTK2Status SetGlobalBypass (uint32_t bypassed) = 0;
    virtual uint32_t GlobalBypassEnabled() = 0;
    virtual uint32_t Latency (uint32_t frames, uint32_t forOutput, uint32_t sampleRate) = 0;
    virtual void SetCompatibilityMode (uint32_t strictBlockSize) = 0;
    virtual const char* StatusString (ZTK2Status status) = 0;

    // The DSP mixer of one unit. Settings are not waited for: the status can be that of a former one that failed.
    virtual ZTK2Status SetMixerBusEnable (uint64_t hardwareID, uint32_t bus, uint32_t enabled) = 0;
    virtual ZTK2Status SetMixerBusParam (uint64_t hardwareID, uint32_t input, uint32_t bus, uint32_t side,
                                         float level) = 0;

    /** Up to 10 levels of one input. */
    virtual ZTK2Status SetMixerBusParams (uint64_t hardwareID, uint32_t input, const uint32_t* buses,
                                          uint32_t count, const uint32_t* sides, const float* levels) = 0;
    virtual ZTK2Status SetMixerInputParam (uint64_t hardwareID, uint32_t input, uint32_t parameter,
                                           int32_t value) = 0;
    virtual ZTK2Status SetMixerOtherParam (uint64_t hardwareID, uint32_t parameter, int32_t value) = 0;

    virtual ZTK2Status SetAllocationWeighting (uint32_t load, uint32_t memory) = 0;
    virtual ZTK2Status GetMixerReadback (uint64_t hardwareID, uint32_t count, uint32_t first,
                                         uint32_t* words) = 0;
    virtual ZTK2Status AckMixerSampleRateChange (uint64_t hardwareID, uint32_t sampleRate) = 0;

    // Buses between the computer and its units.
    virtual ZTK2Status GetBusInfo (uint32_t bus, ZTK2BusInfo* info, uint32_t size) = 0;
    virtual ZTK2Status SetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent) = 0;
    virtual ZTK2Status SetMaximumBusSpeed (uint32_t busType, uint32_t speed) = 0;
    virtual ZTK2Status SetBandwidthPercentHeadroom (uint32_t busType, uint32_t percent) = 0;
    virtual ZTK2Status GetMaximumBusSpeed (uint32_t busType, uint32_t* speed) = 0;
    virtual uint32_t GetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID) = 0;
    virtual uint32_t FirewireDevicePresent() = 0;

    virtual ZTK2Status SetMaximumDelayComp (uint32_t samples) = 0;
    virtual uint32_t MaximumDelayComp() = 0;
    virtual bool IsPluginLoading() = 0;
    virtual void SetPluginIsLoading (bool loading) = 0;
    virtual int32_t* GetSharedMemoryPointer() = 0;

    /** A unit's own interface, of the kind `id` names. It comes without a reference. */
    virtual ZTK2Status GetDeviceInterfaceByIndex (uint32_t device, ZTK2Interface id, void** object) = 0;
    virtual ZTK2Status SetFirewireLatency (uint32_t factor) = 0;
    virtual uint32_t FirewireLatency() = 0;
    virtual ZTK2Status GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size) = 0;

    // All audio interfaces together.
    virtual ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info, uint32_t size) = 0;
    virtual ZTK2Status GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info, uint32_t size) = 0;
    virtual ZTK2Status GetAudioChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info,
                                            uint32_t size) = 0;
    virtual ZTK2Status SetAudioSampleRate (ZTK2SampleRate rate) = 0;
    virtual ZTK2Status SetAudioClockMaster (uint64_t hardwareID) = 0;
    virtual ZTK2Status SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode) = 0;
    virtual ZTK2Status SetAudioAdditionalLatency (uint32_t input, uint32_t output) = 0;

    /** One callback for each program; another one is refused with kZTK2ErrInvalidParameter. */
    virtual ZTK2Status AddNotificationCallback (ZTK2NotificationCallback callback, void* context) = 0;

    /** When it returns, the callback is not running and will not run again. */
    virtual ZTK2Status RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context) = 0;
    virtual ZTK2Status PauseNotificationDispatch() = 0;
    virtual ZTK2Status ResumeNotificationDispatch() = 0;

    virtual ZTK2Status SetDriverParameter (ZTK2DriverParameter parameter, uint64_t value) = 0;
    virtual ZTK2Status GetDriverParameter (ZTK2DriverParameter parameter, uint64_t* value) = 0;
    virtual ZTK2Status SetDriverIoRoutings (uint32_t direction, uint32_t first,
                                            const ZTK2DriverIoRouting* routings, uint32_t count) = 0;

    /** `count` comes in as the room in `routings` and goes out as the number read. */
    virtual ZTK2Status GetDriverIoRoutings (uint32_t direction, uint32_t first, ZTK2DriverIoRouting* routings,
                                            uint32_t* count) = 0;

    virtual ZTK2Status EnableCLI (uint32_t device, uint32_t enabled) = 0;
    virtual ZTK2Status SendCLICommand (uint32_t device, const char* text) = 0;

    /** `text` has room for 128 bytes. */
    virtual ZTK2Status GetCLIResponse (uint32_t device, char* text) = 0;
    virtual ZTK2Status SetDriverIoRoutingCount (uint32_t direction, uint32_t count) = 0;
    virtual void WriteLog (uint32_t code, uint8_t facility, uint8_t level, uint64_t v1, uint64_t v2,
                           uint64_t v3, uint64_t v4) = 0;

    // Clients of the driver's audio mixer.

    /** `info` is a ZTK2AudioClientRequest, of which 536 bytes are read and written. */
    virtual ZTK2Status AddAudioMixerClient (void* info) = 0;
    virtual ZTK2Status RemoveAudioMixerClient (uint32_t client) = 0;
    virtual ZTK2Status SetAudioMixerBlockSize (uint32_t frames) = 0;
    virtual ZTK2Status GetAudioMixerBlockSize (uint32_t* frames) = 0;
    virtual ZTK2Status AllocateAudioMixerClientBuffer (uint32_t client, uint32_t direction, uint32_t channel,
                                                       uint32_t size, void** buffer) = 0;
    virtual ZTK2Status DeallocateAudioMixerClientBuffer (uint32_t client, uint32_t direction,
                                                         uint32_t channel) = 0;

    /** `statistics` is a ZTK2AudioMixerStatsReply. */
    virtual ZTK2Status GetAudioMixerStatistics (void* statistics) = 0;
    virtual ZTK2Status ResetAudioMixerStatistics() = 0;
    virtual ZTK2Status SetAudioMixerBufferOffsets (uint32_t input, uint32_t output) = 0;
    virtual ZTK2Status WaitForBufferSwitch (void* info) = 0;
    virtual ZTK2Status GetAudioMixerLatency (uint32_t* input, uint32_t* output) = 0;
    virtual void SetCompatibilityModeOverride (uint32_t overridden) = 0;

protected:
    ~IZTK2Driver() = default;
};

/** What a driver object of today has beside that. */
class IZTK2MixerProgress : public IZTK2Unknown
{
public:
    /** Whether a unit plays everything that its mixer was sent before it was first asked with this mark, whatever has come
        later. Who gets a no asks again soon. */
    virtual ZTK2Status MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, uint32_t* hasTaken) = 0;

protected:
    ~IZTK2MixerProgress() = default;
};
