#pragma once

#include "library/IZTK2Driver.h"
#include "library/ZTPrimitives.h"
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

struct PluginResourceHeader;

/** The process's one way to the driver: each operation is a call on the connection that all users share.

    Made by the first OpenZTK2Driver2, destroyed by the last Release. When the driver dies, every operation
    fails with kZTK2ErrNoDriver until somebody opens it again; the object then goes on with a new connection,
    and with it whoever still holds it.
*/
class CZTK2Driver final : public IZTK2Driver, public IZTK2MixerProgress
{
public:
    /** The shared object with a reference for the caller, or null and the reason. */
    static IZTK2Driver* OpenShared (const char* clientName, ZTK2Status& status, bool checkVersion);

    virtual ~CZTK2Driver();

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override;
    uint32_t Release() override;

    ZTK2Status SetSessionFormat (uint32_t sampleRate, uint32_t blockSize) override;
    uint32_t SampleRate() override { return sampleRate; }
    uint32_t BlockSize() override { return blockSize; }
    ZTK2Status LoadFirmware (uint32_t device, void* dmaBuffer, uint32_t size) override;
    ZTK2Status GetSystemInfo (ZTK2SystemInfo* info, uint32_t size) override;
    ZTK2Status GetSessionInfo (uint32_t session, ZTK2SessionInfo* info, uint32_t size) override;
    ZTK2Status GetDeviceInfo (uint32_t device, ZTK2DeviceInfo* info, uint32_t size) override;
    ZTK2Status GetDSPInfo (uint32_t device, uint32_t dsp, ZTK2DSPInfo* info, uint32_t size) override;
    void* AllocateDMABuffer (uint32_t size) override;
    ZTK2Status FreeDMABuffer (void* buffer) override;
    ZTK2Status SendSystemMessage (const ZTK2Message* message) override;
    void SetLEDState (uint32_t device, uint32_t state) override;
    ZTK2Status SetLoadLimit (uint32_t limit, uint32_t realTime) override;
    ZTK2Status AdjustAllocation (uint32_t kind) override;
    ZTK2Status SetAllocationEnabled (uint32_t device, uint32_t enabled) override;
    ZTK2Status SetGlobalBypass (uint32_t bypassed) override;
    uint32_t GlobalBypassEnabled() override { return globalBypass; }
    uint32_t Latency (uint32_t frames, uint32_t forOutput, uint32_t sampleRate) override;
    void SetCompatibilityMode (uint32_t strictBlockSize) override { compatibilityMode = strictBlockSize; }
    const char* StatusString (ZTK2Status status) override;
    ZTK2Status SetMixerBusEnable (uint64_t hardwareID, uint32_t bus, uint32_t enabled) override;
    ZTK2Status SetMixerBusParam (uint64_t hardwareID, uint32_t input, uint32_t bus, uint32_t side,
                                 float level) override;
    ZTK2Status SetMixerBusParams (uint64_t hardwareID, uint32_t input, const uint32_t* buses, uint32_t count,
                                  const uint32_t* sides, const float* levels) override;
    ZTK2Status SetMixerInputParam (uint64_t hardwareID, uint32_t input, uint32_t parameter,
                                   int32_t value) override;
    ZTK2Status SetMixerOtherParam (uint64_t hardwareID, uint32_t parameter, int32_t value) override;
    ZTK2Status SetAllocationWeighting (uint32_t load, uint32_t memory) override;
    ZTK2Status GetMixerReadback (uint64_t hardwareID, uint32_t count, uint32_t first,
                                 uint32_t* words) override;
    ZTK2Status AckMixerSampleRateChange (uint64_t hardwareID, uint32_t newRate) override;
    ZTK2Status GetBusInfo (uint32_t bus, ZTK2BusInfo* info, uint32_t size) override;
    ZTK2Status SetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent) override;
    ZTK2Status SetMaximumBusSpeed (uint32_t busType, uint32_t speed) override;
    ZTK2Status SetBandwidthPercentHeadroom (uint32_t busType, uint32_t percent) override;
    ZTK2Status GetMaximumBusSpeed (uint32_t busType, uint32_t* speed) override;
    uint32_t GetMaximumUsableBusBandwidth (uint32_t busType, uint64_t busID) override;
    uint32_t FirewireDevicePresent() override;
    ZTK2Status SetMaximumDelayComp (uint32_t samples) override;
    uint32_t MaximumDelayComp() override { return maximumDelayComp; }
    bool IsPluginLoading() override;
    void SetPluginIsLoading (bool loading) override;
    int32_t* GetSharedMemoryPointer() override { return loadingCounter; }
    ZTK2Status GetDeviceInterfaceByIndex (uint32_t device, ZTK2Interface id, void** object) override;
    ZTK2Status SetFirewireLatency (uint32_t factor) override;
    uint32_t FirewireLatency() override;
    ZTK2Status GetDeviceInfoForHwID (uint64_t hardwareID, ZTK2DeviceInfo* info, uint32_t size) override;
    ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info, uint32_t size) override;
    ZTK2Status GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info, uint32_t size) override;
    ZTK2Status GetAudioChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info,
                                    uint32_t size) override;
    ZTK2Status SetAudioSampleRate (ZTK2SampleRate rate) override;
    ZTK2Status SetAudioClockMaster (uint64_t hardwareID) override;
    ZTK2Status SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode) override;
    ZTK2Status SetAudioAdditionalLatency (uint32_t input, uint32_t output) override;
    ZTK2Status AddNotificationCallback (ZTK2NotificationCallback callback, void* context) override;
    ZTK2Status RemoveNotificationCallback (ZTK2NotificationCallback callback, void* context) override;
    ZTK2Status PauseNotificationDispatch() override;
    ZTK2Status ResumeNotificationDispatch() override;
    ZTK2Status SetDriverParameter (ZTK2DriverParameter parameter, uint64_t value) override;
    ZTK2Status GetDriverParameter (ZTK2DriverParameter parameter, uint64_t* value) override;
    ZTK2Status SetDriverIoRoutings (uint32_t direction, uint32_t first, const ZTK2DriverIoRouting* routings,
                                    uint32_t count) override;
    ZTK2Status GetDriverIoRoutings (uint32_t direction, uint32_t first, ZTK2DriverIoRouting* routings,
                                    uint32_t* count) override;
    ZTK2Status EnableCLI (uint32_t device, uint32_t enabled) override;
    ZTK2Status SendCLICommand (uint32_t device, const char* text) override;
    ZTK2Status GetCLIResponse (uint32_t device, char* text) override;
    ZTK2Status SetDriverIoRoutingCount (uint32_t direction, uint32_t count) override;
    void WriteLog (uint32_t code, uint8_t facility, uint8_t level, uint64_t v1, uint64_t v2, uint64_t v3,
                   uint64_t v4) override;
    ZTK2Status AddAudioMixerClient (void* info) override;
    ZTK2Status RemoveAudioMixerClient (uint32_t client) override;
    ZTK2Status SetAudioMixerBlockSize (uint32_t frames) override;
    ZTK2Status GetAudioMixerBlockSize (uint32_t* frames) override;
    ZTK2Status AllocateAudioMixerClientBuffer (uint32_t client, uint32_t direction, uint32_t channel,
                                               uint32_t size, void** buffer) override;
    ZTK2Status DeallocateAudioMixerClientBuffer (uint32_t client, uint32_t direction,
                                                 uint32_t channel) override;
    ZTK2Status GetAudioMixerStatistics (void* statistics) override;
    ZTK2Status ResetAudioMixerStatistics() override;
    ZTK2Status SetAudioMixerBufferOffsets (uint32_t input, uint32_t output) override;
    ZTK2Status WaitForBufferSwitch (void* info) override;
    ZTK2Status GetAudioMixerLatency (uint32_t* input, uint32_t* output) override;
    void SetCompatibilityModeOverride (uint32_t overridden) override;

    virtual ZTK2Status AudioMixerOutputReady (uint64_t hardwareID);

    ZTK2Status MixerHasTakenAll (uint64_t hardwareID, uint32_t mark, uint32_t* hasTaken) override;

    //==================================================================================================================
    /** Gives the driver a DSP code or data image that plug-ins share. */
    ZTK2Status RegisterSharedResource (const PluginResourceHeader* header);
    void UnregisterSharedResource (uint32_t id); ///< the driver keeps it for the next plug-in

    /** Whether a call of that many frames can be processed in the session's block size. */
    bool CompatibleSampleFrames (uint32_t frames) const;

    /** Of one unit's DSP mixer; fewer at high rates, 0 for units without any. */
    uint32_t MixerBusCount (uint64_t hardwareID);
    bool IsSessionStillLoading();

    /** Changes when the driver was away: what was allocated through an older one is gone. */
    ZTK2Handle devHandle() const { return handle; }

    // Settings that hold for the process, read when the driver was opened.
    bool LowLatencySynchronous() const { return lowLatencySynchronous; }
    bool SendAllParametersOnFirstProcess() const { return sendAllParametersOnFirstProcess; }
    bool CountInputHeaders() const { return countInputHeaders; }

    /** During a shut-down or sleep. */
    bool IsAdjustingAllocation() const { return adjustingAllocation; }

    /** Whether hosts are taken to keep to one block size. */
    bool IsCompatibilityModeOn() const;

private:
    explicit CZTK2Driver (const char* clientName);

    ZTK2Status Open (bool checkVersion);
    ZTK2Status Reopen (bool checkVersion);
    ZTK2Status CheckDSPs();
    void ApplySettings();
    void ApplyFirewireBandwidth (uint32_t percent);
    ZTK2Status CheckFirstUnit (bool checkVersion);

    // The calls behind the operations that also store what they set.
    ZTK2Status SendLoadLimit (uint32_t limit, uint32_t realTime);
    ZTK2Status SendAllocationWeighting (uint32_t load, uint32_t memory);
    ZTK2Status SendBusBandwidth (uint32_t busType, uint64_t busID, uint32_t percent, bool apply);
    ZTK2Status SendBusSpeed (uint32_t busType, uint32_t speed, bool apply);
    std::vector<ZTK2BusInfo> FirewireBuses();

    /** A call that is answered with one status word; kZTK2ErrNoDriver when there is no answer. */
    template <class Request>
    ZTK2Status Send (uint32_t selector, const Request& request) const
    {
        return ZTK2RequestStatus (handle, selector, request);
    }
    ZTK2Status Send (uint32_t selector) const;
    ZTK2Status AskMixer (uint64_t hardwareID, ZTK2MixerQuestion question, uint32_t mark,
                         uint32_t& answer) const;

    /** Goes on without the driver's answer: a moving fader sends thousands a second. */
    template <class Request>
    ZTK2Status Post (uint32_t selector, const Request& request) const
    {
        return ZTK2SystemDevice::Post (handle, selector, &request, sizeof (request));
    }

    std::shared_ptr<ZT::CNotificationHandler> Notifications (bool create);

    char name[kZTK2ClientNameLength] = {};
    uint32_t references = 0;
    std::atomic<ZTK2Handle> handle{ 0 };
    std::atomic<uint32_t> sampleRate{ 0 }, blockSize{ 0 };
    std::atomic<uint32_t> globalBypass{ 0 }, compatibilityMode{ 1 };
    int32_t* loadingCounter = nullptr;
    std::unique_ptr<ZT::CSharedMemory> sharedMemory;
    std::shared_ptr<ZT::CNotificationHandler> notifications;
    bool toldOfLoss = false; // the callback knows that the driver is away
    std::unique_ptr<ZT::CEvent> bufferSwitch;
    std::atomic<bool> lowLatencySynchronous{ true }, sendAllParametersOnFirstProcess{ true };
    std::atomic<bool> countInputHeaders{ false }, adjustingAllocation{ false };
    std::atomic<uint32_t> maximumDelayComp{ 0 };

    // What this connection need not ask or send again: a unit's plug-ins would do so by the hundred.
    std::mutex factsLock;
    std::map<uint64_t, uint32_t> enabledBuses; // a unit's, as bits
    std::set<uint32_t> registeredResources;
};
