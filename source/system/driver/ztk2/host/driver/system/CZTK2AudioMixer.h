#pragma once

#include "driver/system/CDeviceManager.h"
#include "driver/system/CZTK2AudioMixerClient.h"

/** Streams audio between the interfaces and programs, beside the operating system.

    The active interface's timer drives it: each time a block of frames has passed, what the interfaces
    recorded goes into the programs' buffers, and what the programs play is added up in the interfaces'
    buffers. The timer never waits for the mutex; a block that finds it taken is skipped.
*/
class CZTK2AudioMixer final : public CZTK2Object
{
public:
    static constexpr uint32_t kMinBlockSize = 32;
    static constexpr uint32_t kMaxBlockSize = 8192;
    static constexpr uint32_t kMaxClients = 1024;

    /** Events: kZTK2EventMixerFormat, with argument 0 before a change and 1 after it, and
        kZTK2EventMixerSampleRate. */
    using NotificationCallback = std::function<void (uint32_t event, uint64_t argument)>;
    using BufferSwitchCallback = std::function<void (uint32_t half, uint64_t time)>;

    ZTK2Status Initialize (CDeviceManager* deviceManager, CAllocator* allocator);

    /** Ends the streams and the notifications. Before the last reference goes. */
    void Shutdown();

    ZTK2Status AddClient (CSession* session, ZTK2AudioClientDescription* description,
                          CZTRef<CZTK2AudioMixerClient>* client);
    ZTK2Status RemoveClient (CZTK2AudioMixerClient* client);
    void RemoveSession (const CSession* session);
    CZTRef<CZTK2AudioMixerClient> FindClient (uint32_t id) const;

    /** -13 when nobody listens. */
    ZTK2Status SendClientResetRequests();

    /** -8 outside 32..8192. Waits for programs that follow the hardware to leave. */
    ZTK2Status SetBlockSize (uint32_t frames);
    uint32_t BlockSize() const { return m_blockSize; }

    /** At the current rate; a running transport keeps the one that it started with. */
    uint32_t HardwareBlockSize() const;

    /** In frames at 44.1 kHz. */
    ZTK2Status SetBufferOffsets (uint32_t input, uint32_t output);
    ZTK2Status GetLatency (uint32_t* input, uint32_t* output) const;

    /** The program has finished its coming block early. */
    ZTK2Status OutputReady (const CSession* session);

    /** Null, or a unit that cannot stream, makes the mixer inactive. */
    ZTK2Status SetActiveInterface (IZTK2AudioExtension* extension);
    bool IsMixerActive() const;
    ZTK2SampleRate SampleRate() const { return m_sampleRate; }
    void SetSampleRate (ZTK2SampleRate rate) { m_sampleRate = rate; }

    ZTK2Status StartTransport();
    ZTK2Status StopTransport();
    bool IsTransportRunning() const { return m_transportRunning; }
    uint32_t TransportPosition() const;

    AudioMixerStats GetStats() const;
    void ResetStats();

    void SetNotificationCallback (NotificationCallback callback);
    void SetBufferSwitchCallback (BufferSwitchCallback callback);
    void HandleNotification (uint32_t event, uint64_t argument);

private:
    /** Where a channel of the programs lies in the stream buffer of an interface. */
    struct Route
    {
        CZTRef<CMacDMABuffer> memory; // null: the interface or its channel is not there
        uint32_t channel;
        uint32_t wordsPerFrame;
    };
    using Clients = std::vector<CZTRef<CZTK2AudioMixerClient>>;

    ~CZTK2AudioMixer() override;

    static void _transportCallback (IZTK2AudioExtension*, uint32_t event, uint64_t, void* mixer);
    uint32_t ProcessAudio();
    ZTK2Status removeClient (CZTK2AudioMixerClient* client);

    /** -13 when nobody listens. */
    ZTK2Status callBufferSwitch (uint32_t half);

    // With the mutex held.
    void processBlock (bool lowLatency, uint32_t half, uint64_t endFrame, uint32_t numFrames);
    void record (const CZTK2AudioMixerClient& client, uint32_t half, uint64_t frame, uint32_t numFrames);
    void play (const CZTK2AudioMixerClient& client, uint32_t half, uint64_t frame, uint32_t numFrames);
    void clearOutputs (uint64_t frame, uint32_t numFrames);
    int32_t* sample (const Route& route, uint64_t frame) const;
    void GetIORoutingTable();
    Route findRoute (uint32_t direction, const ZTK2DriverIoRouting& routing) const;
    uint32_t convertOffset (uint32_t frames) const;
    void distributeBlockSizes();
    static void clearBuffers (IZTK2AudioExtension& extension);
    bool hasLowLatencyClient() const;

    std::vector<CZTRef<IZTK2AudioExtension>> streamingInterfaces() const;
    void notify (uint32_t event, uint64_t argument);
    void restartOnAnotherThread();

    CZTRef<CDeviceManager> m_deviceManager;
    CZTRef<CAllocator> m_allocator;
    uint32_t m_notification = 0;

    CMacMutex m_clientMutex;    // one program comes or goes at a time; taken before the next one
    CMacMutex m_transportMutex; // one start or stop at a time; taken before the mutex
    mutable CMacMutex m_mutex;  // "AudioEngineClientMutex"
    CZTRef<IZTK2AudioExtension> m_activeInterface;
    Clients m_clients;
    std::vector<Route> m_routes[kZTK2NumDirections];
    uint32_t m_bufferFrameSize = 0;
    uint32_t m_runningHardwareBlock = 256;
    uint32_t m_safetyOffset = 0;
    uint64_t m_hardwareFrames = 0; // since the start
    uint64_t m_processedFrames = 0, m_processedClientFrames = 0;
    uint32_t m_lastPosition = 0;
    std::atomic<uint32_t> m_half{ 0 };
    uint32_t m_hardwareHalf = 0;
    uint32_t m_inputOffset = 0, m_outputOffset = 0;

    std::atomic<uint32_t> m_blockSize{ 512 };
    std::atomic<ZTK2SampleRate> m_sampleRate{ 1 };
    std::atomic<bool> m_transportRunning{ false };

    mutable CMacMutex m_statsLock;
    AudioMixerStats m_stats{};

    mutable CMacMutex m_callbackLock;
    NotificationCallback m_notificationCallback;
    BufferSwitchCallback m_bufferSwitchCallback;
};
