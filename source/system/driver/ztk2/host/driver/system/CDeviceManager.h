#pragma once

#include "driver/common/CZTPublished.h"
#include "driver/common/IZTK2AudioExtension.h"
#include "driver/system/CAllocator.h"
#include "driver/system/CRecordingWatch.h"
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

using ZTK2DriverParameter = uint32_t;
enum : ZTK2DriverParameter
{
    kZTK2ParamAnySubsystem = 1, // drive cards with unknown subsystem numbers too
    kZTK2ParamDiagnosticFlags = 2,
    kZTK2ParamDiagnosticCounter = 3,
    kZTK2ParamDiagnosticMode = 4,
    kZTK2ParamReadbackTranslation = 5
};

/** The units that are present: lends them out, groups them into buses, and presents the audio sides of all of
    them to the operating system as one audio device.

    A unit that is lent out is not removed before it is given back; nobody else gets it meanwhile. The mutex
    guards the books only: nothing waits for a unit, or calls back, while it is held.
*/
class CDeviceManager final : public CZTK2Object
{
public:
    static constexpr uint32_t kMaxDevices = 8;

    using NotificationCallback = std::function<void (uint32_t event, uint64_t argument)>;

    explicit CDeviceManager (IOService* owner) : m_owner (owner) {}
    ZTK2Status Initialize (CAllocator* allocator);

    // ---- units ----

    /** -23 for a ninth unit, or a second desktop unit. */
    ZTK2Status AddDevice (IZTK2Device* device);

    /** Waits until whoever holds the unit gives it back. */
    ZTK2Status RemoveDevice (IZTK2Device* device);
    uint32_t NumDevices() const;

    /** All ones for a unit that is not here. */
    uint32_t IndexOfDevice (const IZTK2Device* device) const;

    /** Null when there is no such unit. Waits while another caller holds it. See CZTLockedDevice. */
    IZTK2Device* LockDevice (uint32_t index);
    IZTK2Device* LockDeviceHwID (uint64_t hardwareID);
    void UnlockDevice (IZTK2Device* device);

    /** While any unit is paused there are no links between units. */
    void PauseDevice (IZTK2Device* device);
    void ResumeDevice (IZTK2Device* device);

    bool CheckForSleepyFirewireDevices() const { return false; } // no unit on such a bus exists here

    // ---- sessions, buses and settings ----

    void SessionStarting (ZTK2SessionType type);
    void SessionEnding (ZTK2SessionType type);
    uint32_t NumBuses() const;
    ZTK2Status GetBusInfo (uint32_t index, ZTK2BusInfo* info) const;
    ZTK2Status SetMaximumUsableBusBandwidth (ZTK2BusType type, uint64_t busID, uint32_t percent, bool apply);
    ZTK2Status SetMaxBusSpeed (ZTK2BusType type, uint32_t speed);
    ZTK2Status SetTransportLatency (uint32_t latency);
    ZTK2Status SetDriverParameter (uint32_t parameter, uint64_t value);
    ZTK2Status GetDriverParameter (uint32_t parameter, uint64_t* value) const;
    uint32_t SetDiagnosticFlags (uint32_t flags);

    void SetShutDownInProgress (const CSession* owner) { m_allocator->SetShutDownInProgress (owner); }
    void ClearShutDownInProgress() { m_allocator->ClearShutDownInProgress(); }

    /** Returns an identifier for the removal. Callbacks come in the order of registration. */
    uint32_t AddNotificationCallback (NotificationCallback callback);

    /** Afterwards the callback is not running, unless it is the caller. */
    void RemoveNotificationCallback (uint32_t id);

    uint32_t DumpStateToLog() const;
    uint32_t DumpWatchdogTimersToLog() const;

    // ---- audio: one device made of all units; the first unit is the clock master ----

    /** Who records. While the sound card does, a change that would interrupt it is refused with -92. */
    CRecordingWatch& Recordings() const { return *m_recordings; }

    uint32_t NumAudioDevices() const;
    bool IsAudioDeviceHwID (uint64_t hardwareID) const;
    CZTRef<IZTK2AudioExtension> AudioExtensionByHwID (uint64_t hardwareID) const;
    std::vector<CZTRef<IZTK2AudioExtension>> AudioExtensions() const;

    ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info) const;
    ZTK2Status GetAudioDeviceInfo (uint64_t hardwareID, ZTK2AudioDeviceInfo* info) const;
    ZTK2Status GetAudioClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info) const;
    bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) const;
    ZTK2Status GetAudioChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info) const;
    ZTK2Status GetAudioChannelInfo (uint64_t hardwareID, uint32_t direction, uint32_t index,
                                    ZTK2ChannelInfo* info) const;

    ZTK2Status CanSetAudioSampleRate (ZTK2SampleRate rate) const;

    /** Waits until the audio engine has taken the rate over; not when `quick`. */
    ZTK2Status SetAudioSampleRate (ZTK2SampleRate rate, bool quick);
    bool SetSampleRateToExtensions (ZTK2SampleRate rate);

    /** A report of an earlier change may still be on its way: only the rate that was set last counts. */
    void AcknowledgeSampleRate (ZTK2SampleRate rate)
    {
        m_awaitedSampleRate.compare_exchange_strong (rate, 0);
    }
    ZTK2Status SetAudioClock (ZTK2ClockSource source, ZTK2ClockMode mode);
    ZTK2Status SetAudioClockMaster (uint64_t hardwareID);
    ZTK2Status SetAudioAdditionalLatency (uint32_t input, uint32_t output);

    ZTK2Status StartAudio (uint64_t* timeStamp);
    ZTK2Status StopAudio();

    /** Units that have come since the sample clock was set take it over. */
    void ShareSampleClock();

    /** Units that have come since the others started begin to stream, too, and those play on. False when nothing streams any
        more: then all have to start anew.
    */
    bool JoinAudio();

    /** The operating system works with the new number of channels now. */
    void NewIOCountReady() { m_ioCountChanging = false; }
    uint32_t GetAudioSampleFrame() const;
    ZTK2Status GetAudioTransportInfo (ZTK2AudioTransportInfo* info) const;

    /** Called in interrupt context. After the change the old callback is not running. */
    using AudioBufferCallback = void (*) (uint32_t event, void* userData);
    void SetAudioBufferCallback (AudioBufferCallback callback, void* userData);
    void SetPeriodicAudioTimerInterval (uint32_t interval, bool immediate);

    // These may be called by a thread that must not wait.
    // Samples are interleaved, one for each entry of the direction's routing table. The table may have grown or shrunk
    // since the caller learned its length: `numChannels` is what a frame of his has room for.
    void WriteAudioOutputData (uint32_t frame, const float* samples, uint32_t numFrames,
                               uint32_t numChannels);
    void ClearAudioOutputData (uint32_t frame, uint32_t numFrames);
    void ReadAudioInputData (uint32_t frame, float* samples, uint32_t numFrames, uint32_t numChannels);

    ZTK2Status SetDriverIoRoutings (uint32_t direction, uint32_t first, const ZTK2DriverIoRouting* routings,
                                    uint32_t count);
    ZTK2Status GetDriverIoRoutings (uint32_t direction, uint32_t first, ZTK2DriverIoRouting* routings,
                                    uint32_t* count) const;
    ZTK2Status SetDriverIoRoutingCount (uint32_t direction, uint32_t count);

    // The command line of a unit's audio firmware.
    ZTK2Status EnableCLI (uint32_t unit, bool enable);
    ZTK2Status SendCLICommand (uint32_t unit, const char* text);
    ZTK2Status GetCLIResponse (uint32_t unit, char* text, uint32_t size);

    uint32_t DeviceErrors() const;
    void ClearDeviceErrors();
    void SetReconfigSleepTime (uint32_t milliseconds) { m_reconfigSleepTime = milliseconds; }
    uint32_t GetReconfigSleepTime() { return m_reconfigSleepTime.exchange (0); }

private:
    using Extensions = std::vector<CZTRef<IZTK2AudioExtension>>;

    /** A unit and whether somebody holds it. Outlives its place in the list for those who wait. */
    struct Unit
    {
        explicit Unit (IZTK2Device* newDevice) : device (newDevice) {}

        const CZTRef<IZTK2Device> device;
        const uint64_t hardwareID = device->Hwid();
        bool locked = false;
        bool paused = false;
        CMacEvent unlocked{ true }; // "DeviceManager Unlocked event"
    };

    /** Several threads may call it at once: one that waited for another's call could hold what that one waits for. */
    class Notification
    {
    public:
        Notification (uint32_t number, NotificationCallback function)
            : id (number), callback (std::move (function))
        {
        }

        void call (uint32_t event, uint64_t argument);
        void remove();

        const uint32_t id;

    private:
        const NotificationCallback callback;
        std::mutex lock;
        std::condition_variable ended;
        std::vector<std::thread::id> callers;
        bool removed = false;
    };

    struct RoutingInfo
    {
        static constexpr uint8_t kNone = 255;

        bool clientDefined = false;
        uint32_t count = 0;
        ZTK2DriverIoRouting entries[kZTK2MaxRoutings] = {};
        uint8_t devices[kZTK2MaxRoutings];  // which audio extension, or kNone
        uint8_t channels[kZTK2MaxRoutings]; // which of its channels, or kNone

        RoutingInfo() { forgetChannels(); }
        void forgetChannels();
    };

    /** Where the operating system's channels lie in the units' buffers, for the thread that moves samples. */
    struct StreamPlan
    {
        /** Neighbouring entries of a routing table that are neighbours in a unit's frame, too. */
        struct Run
        {
            uint32_t buffer, channel, entry, numChannels;
        };
        struct Buffer
        {
            CZTRef<CMacDMABuffer> memory;
            uint32_t wordsPerFrame, numFrames;

            int32_t* frame (uint32_t index) const
            {
                return reinterpret_cast<int32_t*> (memory->Words (index % numFrames * wordsPerFrame));
            }
        };
        struct Direction
        {
            std::vector<Buffer> buffers;
            std::vector<Run> runs;
        };

        Extensions extensions;
        Direction directions[kZTK2NumDirections];
    };

    ~CDeviceManager() override;

    // With the mutex held.
    ZTK2Status addToBus (IZTK2Device* device);
    void removeFromBus (IZTK2Device* device);
    CZTRef<CDeviceBus> findBus (const IZTK2Device& device) const;
    std::shared_ptr<Unit> findUnit (const IZTK2Device* device) const;
    void restartTransports();
    void applyBandwidthPercent (ZTK2BusType type, uint32_t percent, bool apply);

    const char* findReasonToRefuse (const IZTK2Device&) const;
    ZTK2Status admit (const std::shared_ptr<Unit>&, CZTLock& arriving);
    void admitRefused();
    std::shared_ptr<Unit> take (std::vector<std::shared_ptr<Unit>>& from, const IZTK2Device*) const;
    template <class Find>
    IZTK2Device* lockUnit (Find find);
    void _notifyClients (uint32_t event, uint64_t argument);

    // The audio half. It talks to the units with the clock mutex held, never with the mutex.
    void addAudioExtension (IZTK2AudioExtension* extension);
    void removeAudioExtension (IZTK2AudioExtension* extension);
    void _populateRoutingInfo (uint32_t device, uint32_t direction);
    void _activateRoutings (uint32_t device, uint32_t direction);
    void rebuildRoutings();
    void resolveRouting (uint32_t direction, uint32_t index);
    void installMasterCallbacks();
    bool _setSampleClock (bool force);
    ZTK2ClockSource clockSourceFor (IZTK2AudioExtension& extension, bool isMaster, ZTK2ClockSource source,
                                    ZTK2ClockMode mode) const;
    void _configurePeerToPeerAudioRoutings();
    void startPhaseCorrection();
    void correctPhases();
    void _handleNotifications (IZTK2AudioExtension* extension, uint32_t event, uint64_t argument);
    void reportPassedPositions (uint32_t frame, uint32_t numFrames);
    void publishStreamPlan();
    void findStreamedChannels();
    void clearAudioData (uint32_t direction, uint32_t frame, uint32_t numFrames) const;
    static void extensionNotification (IZTK2AudioExtension*, uint32_t event, uint64_t argument,
                                       void* manager);
    static void extensionTransport (IZTK2AudioExtension*, uint32_t event, uint64_t argument, void* manager);

    IOService* const m_owner; // whose work loop carries the timer
    CZTRef<CAllocator> m_allocator;

    CMacMutex m_arrivalMutex;  // one new unit at a time; taken before the mutex
    mutable CMacMutex m_mutex; // "CDeviceManager"
    std::vector<std::shared_ptr<Unit>> m_units;
    std::vector<std::shared_ptr<Unit>> m_lentUnits; // some may have left m_units meanwhile
    std::vector<std::shared_ptr<Unit>> m_refusedUnits;
    std::vector<CZTRef<CDeviceBus>> m_buses;
    uint32_t m_numSessions = 0;
    uint32_t m_numSessionType[kZTK2NumSessionTypes] = {};
    uint32_t m_bandwidthPercents[kZTK2NumBusTypes] = {}; // 0: not set
    uint32_t m_busSpeeds[kZTK2NumBusTypes] = {};

    std::atomic<uint32_t> m_transportLatency{ 0 };
    std::atomic<uint32_t> m_diagnosticFlags{ 0 }, m_diagnosticCounter{ 0 };
    std::atomic<uint64_t> m_anySubsystem{ 0 }, m_diagnosticMode{ 0 }, m_readbackTranslation{ 1 };

    mutable CMacMutex m_notificationLock; // guards the list, not the calls
    std::vector<std::shared_ptr<Notification>> m_notifications;
    uint32_t m_lastNotificationID = 0;

    Extensions m_extensions; // the clock master first
    RoutingInfo m_routings[kZTK2NumDirections];
    ZTK2SampleRate m_sampleRate = 1;
    ZTK2ClockSource m_clockSource = kZTK2ClockSourceNone;
    ZTK2ClockMode m_clockMode = 0;
    uint32_t m_additionalLatencies[2] = {};
    std::atomic<uint32_t> m_lastPositions[kMaxDevices] = {};
    CZTPublished<StreamPlan> m_streamPlan;
    std::unique_ptr<CMacDoorbell> m_latencyTooSmall;
    std::unique_ptr<CRecordingWatch> m_recordings;

    CMacMutex m_clockMutex; // one change of clocks and links at a time; taken before the mutex
    std::unique_ptr<CMacTimer> m_phaseTimer;

    std::atomic<ZTK2SampleRate> m_awaitedSampleRate{ 0 };
    std::atomic<bool> m_ioCountChanging{ false };
    std::atomic<uint32_t> m_reconfigSleepTime{ 0 };

    CMacSpinLock m_bufferCallbackLock{ true }; // held while the callback runs
    AudioBufferCallback m_bufferCallback = nullptr;
    void* m_bufferCallbackData = nullptr;
};

/** Holds a unit until the end of its scope. */
class CZTLockedDevice
{
public:
    CZTLockedDevice (CDeviceManager& deviceManager, uint32_t index)
        : manager (deviceManager), device (manager.LockDevice (index))
    {
    }
    CZTLockedDevice (CDeviceManager& deviceManager, uint64_t hardwareID)
        : manager (deviceManager), device (manager.LockDeviceHwID (hardwareID))
    {
    }
    ~CZTLockedDevice()
    {
        if (device != nullptr)
            manager.UnlockDevice (device);
    }
    CZTLockedDevice (const CZTLockedDevice&) = delete;
    CZTLockedDevice& operator= (const CZTLockedDevice&) = delete;

    IZTK2Device* get() const { return device; }
    IZTK2Device* operator->() const { return device; }
    explicit operator bool() const { return device != nullptr; }

private:
    CDeviceManager& manager;
    IZTK2Device* const device;
};
