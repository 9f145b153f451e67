#pragma once

#include "driver/common/IZTK2AudioExtension.h"
#include "driver/pcie/AudioNames.h"
#include "driver/pcie/CPcieIntrManager.h"
#include "driver/pcie/PcieAudioRegisters.h"

/** The audio side of a PCIe interface: a mailbox and a doorbell shared with the unit's audio firmware, and
    the registers that stream its two buffers.

    At most one exchange with the firmware is under way (the communication mutex); register accesses are
    grouped under the register lock. Events are raised without any lock.
*/
class CPcieAudioExtension final : public IZTK2AudioExtension
{
public:
    explicit CPcieAudioExtension (IOPCIDevice* dmaContext);

    ZTK2Status Initialize (ZTK2DeviceType type, CPcieIntrManager* interrupts);

    /** -52 for a register window without an audio part. */
    ZTK2Status MapHardware (volatile uint32_t* base, uint32_t size, uint64_t busAddress);
    void SetBusAddress (uint64_t busAddress) { m_busAddress = busAddress; }
    ZTK2Status ProgramRegisters();

    /** The handshake with the firmware; -92 when it never answers, after 20 seconds. */
    ZTK2Status Connect();
    void Shutdown();
    void UnmapHardware();

    ZTK2Status GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info) override;
    ZTK2Status GetClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info) override;
    ZTK2Status GetChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info) override;
    bool SetSampleClock (ZTK2ClockSource source, ZTK2SampleRate rate, bool force) override;
    void SetNotificationCallback (Callback callback, void* userData) override;
    void SetTransportCallback (Callback callback, void* userData) override;
    ZTK2Status GetTransportInfo (ZTK2AudioTransportInfo* info) override;
    ZTK2Status PrepareTransport() override;
    ZTK2Status StartTransport (uint64_t* timeStamp) override;
    ZTK2Status StopTransport (uint64_t* timeStamp) override;
    uint32_t TransportPosition() override;
    bool IsStreaming() const override { return m_transportState == kRunning; }
    void SetDiagnosticFlags (uint32_t flags) override { m_diagnosticFlags = flags; }
    uint32_t DiagnosticStatus() const override { return m_diagnosticStatus; }
    void ClearDiagnosticStatus() override { m_diagnosticStatus = 0; }
    uint64_t HWID() const override { return m_hardwareID; }
    ZTK2DeviceType Type() const override { return m_type; }
    uint32_t FindIndexForChannelID (uint32_t direction, uint32_t channelID) override;
    ZTK2Status EnableCLI (bool enable) override;
    ZTK2Status SendCLICommand (const char* text) override;
    ZTK2Status GetCLIResponse (char* text, uint32_t size) override;
    ZTK2Status RouteAudioToPeer (uint32_t route, IZTK2AudioExtension* peer, uint32_t peerChannel) override;
    void ClearPeerToPeerAudioRoutings() override;
    void EnablePeerToPeer() override;
    void DisablePeerToPeer() override;
    ZTK2Status GetPeerLatency (uint32_t peer, uint64_t* latency) override;
    void SetPllPhase (uint32_t phase) override;
    void SetPeriodicTimerInterval (uint32_t interval, bool immediate) override;
    void ResetPeriodicTimerInterrupt() override;
    bool IsConnected() const override { return m_connected; }
    void DisableNotifications() override;
    uint64_t RegisterBusAddress() const override { return m_busAddress; }

private:
    enum TransportState
    {
        kIdle,
        kPrepared,
        kRunning
    };
    struct ChannelList
    {
        uint32_t count = 0;
        uint16_t ids[kMaxAudioChannels] = {};
        AudioNames::Name names[kMaxAudioChannels] = {};
    };
    struct PendingEvents;
    struct Listener
    {
        Callback callback = nullptr;
        void* userData = nullptr;
    };

    ~CPcieAudioExtension() override;

    static void notificationInterrupt (void* context, uint32_t index);
    static void endOfBufferInterrupt (void* context, uint32_t index);
    static void periodicInterrupt (void* context, uint32_t index);
    void raiseTransportEvent (uint32_t event);

    void _handleNotificationInterrupt();
    void handleFlags (uint32_t flags, PendingEvents& events);
    void readInformation();
    void readChannels (uint32_t direction);
    void readSampleRate (PendingEvents& events);
    Listener currentListener();
    void raise (const PendingEvents& events, const Listener& listener);
    void _recomputeBufferFrameSize();

    void _setSampleClock (ZTK2ClockSource source, ZTK2SampleRate rate);
    bool exchange (CMacEvent& answer, uint32_t doorbell, uint32_t timeoutMs);
    void programTransport (uint32_t numOutputs, uint32_t numInputs);
    void writePages (uint32_t offset, const CMacDMABuffer& buffer);

    uint32_t numHardwareOutputs() const { return m_outputs.count + ((m_diagnosticFlags & 6) != 0 ? 1 : 0); }
    uint32_t numHardwareInputs() const { return m_inputs.count + ((m_diagnosticFlags & 4) != 0 ? 1 : 0); }
    ChannelList& channels (uint32_t direction) { return direction == kZTK2Input ? m_inputs : m_outputs; }

    // With the register lock held. Without a register window they read 0 and write nothing.
    uint32_t read (uint32_t offset) const;
    void write (uint32_t offset, uint32_t value);
    uint32_t readInfo (uint32_t word) const { return read (kAudioInfo + 4 * word); }
    void writeInfo (uint32_t word, uint32_t value) { write (kAudioInfo + 4 * word, value); }

    const std::shared_ptr<IOService> m_dmaContext; // an IOPCIDevice
    CZTRef<CPcieIntrManager> m_interrupts;
    ZTK2DeviceType m_type = 0;
    std::atomic<bool> m_connected{ false };
    std::atomic<uint64_t> m_busAddress{ 0 };
    std::atomic<uint64_t> m_hardwareID{ 0 };
    std::atomic<uint32_t> m_diagnosticFlags{ 0 }, m_diagnosticStatus{ 0 }, m_lastPosition{ 0 };
    std::atomic<ZTK2ClockSource> m_clockSource{ kZTK2ClockSourceNone };
    std::atomic<ZTK2SampleRate> m_sampleRate{ 1 };

    mutable CMacSpinLock m_registerLock{ true }; // registers, and everything down to the next lock
    volatile uint32_t* m_base = nullptr;
    uint32_t m_info[kNumInfoWords] = {};
    ChannelList m_inputs, m_outputs;
    uint32_t m_numClockSources = 0;
    uint32_t m_clockSources[AudioNames::kMaxClockSources] = {};
    AudioNames::Name m_clockNames[AudioNames::kMaxClockSources] = {};
    uint32_t m_bufferFrameSize = 0;
    uint32_t m_safetyOffset = 16;
    uint32_t m_periodicInterval = 0;
    uint32_t m_peerRoutes = 0;
    std::atomic<TransportState> m_transportState{ kIdle };
    CZTRef<CMacDMABuffer> m_outputBuffer, m_inputBuffer;

    CMacMutex m_communicationMutex; // one exchange with the firmware at a time
    CMacEvent m_connectionAccepted, m_clockChanged, m_phaseTaken;

    CMacMutex m_notificationLock; // one handler at a time
    bool m_notificationsEnabled = true;

    CMacMutex m_callbackLock;
    Listener m_listener;

    CMacSpinLock m_transportCallbackLock{ true }; // held while the callback runs
    Callback m_transportCallback = nullptr;
    void* m_transportUserData = nullptr;
};
