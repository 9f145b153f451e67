#pragma once

#include "driver/common/CDMADescriptor.h"
#include "driver/common/CZTLogger.h"
#include "interface/ZTK2Records.h"
#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>

class IZTK2Device;

/** A message that a DSP sent on its own account. */
struct DSPMessage
{
    enum Type : uint32_t
    {
        kFlashWriteFailed = 5,
        kProtocolError = 6,
        kErrorVector1 = 7,
        kErrorVector2 = 8
    };

    uint64_t header = 0;
    uint32_t type = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
};

enum ZTK2DSPProperty : uint32_t
{
    kDSPMeasuredLoad = 0,
    kDSPArchitecture = 1,
    kDSPState = 2, // ZTK2DSPState
    kDSPStatusBits = 3,
    kDSPCommandRing = 4, // the ring's CMacDMABuffer, as a 64-bit value
    kDSPResponseRing = 5,
    kDSPMemoryMap = 6, // ZTK2DSPMemoryMap
    kDSPReserved = 7,
    kDSPFault = 9, // 0: none
    kDSPWatchdog = 10,
    kDSPTakesConnect = 12,
    kDSPPing = 13 // reads the card and says nothing
};

constexpr uint32_t kDSPFaultCorruptStream = 2; // the DSP has lost its place among the commands

enum ZTK2DSPState : uint32_t
{
    kDSPEnabled = 0,
    kDSPFailedDiagnostics = 2,
    kDSPNone = 4
};

/** Addresses and sizes of a DSP's memories, in DSP words. */
struct ZTK2DSPMemoryMap
{
    uint32_t codeSize, pmSize, dmSize, sdramSize;
    uint32_t codeStart, pmStart, dmStart, sdramStart;
    uint32_t pmScratch, dmScratch, sdramScratch;
};
static_assert (sizeof (ZTK2DSPMemoryMap) == 44);

/** For how long each DSP of a unit has taken none of the commands that wait for it. The DSPs share one, since whoever
    waits for a DSP may do so while its unit goes. */
class DSPPauses
{
public:
    static constexpr uint32_t kMaxDSPs = 8;

    void note (uint32_t dsp, bool hasTaken, bool hasMore)
    {
        if (hasTaken || ! hasMore || m_since[dsp] == kNever)
            m_since[dsp] = hasMore ? now() : kNever;
    }

    /** Holds until the DSP goes on. */
    void giveUp (uint32_t dsp)
    {
        if (m_since[dsp] != kNever)
            m_since[dsp] = now() - kLongestMs;
    }

    bool isLong (uint32_t dsp) const
    {
        const int64_t since = m_since[dsp];
        return since != kNever && now() - since >= kLongestMs;
    }

    bool anyIsLong() const
    {
        for (uint32_t dsp = 0; dsp < kMaxDSPs; ++dsp)
            if (isLong (dsp))
                return true;
        return false;
    }

private:
    static constexpr int64_t kNever = 0; // no command waits
    static constexpr int64_t kLongestMs = 600;

    static int64_t now()
    {
        const auto time = std::chrono::steady_clock::now().time_since_epoch();
        return std::chrono::duration_cast<std::chrono::milliseconds> (time).count();
    }

    std::atomic<int64_t> m_since[kMaxDSPs] = {}; // when
};

/** One DSP of a unit. */
class IZTK2DSP : public CZTK2Object
{
public:
    /** Within its unit. */
    virtual uint32_t Index() const = 0;

    /** Puts both chains (either may be null) on the DSP's rings, which take references of their own. Never
        waits for the card; each descriptor calls back when the card has passed it. -65 when the unit is gone:
        nothing is queued then. */
    virtual ZTK2Status QueueDescriptors (CDMADescriptor* commands, CDMADescriptor* responses) = 0;

    /** Completes what the card has finished, without waiting for its interrupt. */
    virtual void ServiceQueues() = 0;

    virtual uint32_t NumPendingMessages() = 0;

    /** Takes the oldest messages; returns how many. */
    virtual uint32_t ReadMessages (DSPMessage* messages, uint32_t maxCount) = 0;

    virtual ZTK2Status GetProperty (ZTK2DSPProperty property, void* buffer, uint32_t size) = 0;
    virtual uint32_t PropertySize (ZTK2DSPProperty property) const = 0;

    virtual void ResetDSP() = 0;
    virtual IZTK2Device* Device() const = 0;

    /** Somebody has waited for it in vain, or it takes nothing any more. Holds until it has taken what it was sent. */
    void SetStandsStill() { m_pauses->giveUp (Index()); }
    bool StandsStill()
    {
        ServiceQueues();
        return m_pauses->isLong (Index());
    }

    /** How long to wait for an answer that may take `longestMs`: not at all while it stands still, and for a moment while
        another DSP of its unit does. So a unit that hangs is waited for once.
    */
    uint32_t PatienceMs (uint32_t longestMs);

    /** Waits for an answer that may take `longestMs`, as long as the DSP goes on and its unit is there. */
    ZTK2Status Await (CMacEvent& answered, uint32_t longestMs);

    /** A property of 32 bits; 0 when it cannot be read. */
    uint32_t Property (ZTK2DSPProperty property)
    {
        uint32_t value = 0;
        return ZTSUCCEEDED (GetProperty (property, &value, sizeof (value))) ? value : 0;
    }

    /** Sends one short command. */
    ZTK2Status SendCommand (uint32_t word0, uint32_t word1 = 0, uint32_t word2 = 0, uint32_t word3 = 0)
    {
        const CZTDescriptorList command (CDMADescriptor::Alloc (1));
        if (! command)
        {
            ZTOUT_OF_MEMORY();
            return kZTK2ErrNotEnoughMem;
        }
        command->SetCommand (word0, word1, word2, word3);
        return QueueDescriptors (command.get(), nullptr);
    }

protected:
    std::shared_ptr<DSPPauses> m_pauses = std::make_shared<DSPPauses>(); // of all DSPs of the unit
};

/** Bytes per second. */
struct ZTK2BandwidthMetrics
{
    uint32_t capacity = 0;
    uint32_t available = 0; // that nobody has taken on the bus
    uint32_t usable = 0;
    uint32_t usedCommand = 0;
    uint32_t usedResponse = 0;
};

enum ZTK2DeviceInterface : uint32_t
{
    kZTK2InterfaceMixer = 0, // CZTK2DeviceMixer
    kZTK2InterfaceAudio = 1  // IZTK2AudioExtension
};

/** A unit with DSPs, whatever the bus. */
class IZTK2Device : public CZTK2Object
{
public:
    /** A part of the unit, with a reference for the caller; -10 and null when the unit has none. See
        Query(). */
    virtual ZTK2Status QueryInterface (ZTK2DeviceInterface id, CZTK2Object** result) = 0;

    virtual uint32_t NumDSPs() const = 0;
    virtual IZTK2DSP* DSP (uint32_t index) = 0;

    /** Sends firmware to the unit and waits for its verdict: up to 150 seconds. */
    virtual ZTK2Status LoadFirmware (CMacDMABuffer* buffer, uint32_t offset, uint32_t length) = 0;

    /** Fills the first `size` bytes of the record. -92 offline, -91 unplugged. */
    virtual ZTK2Status GetDeviceInfo (void* info, uint32_t size) = 0;

    virtual void SetAllocationEnabled (bool enabled) = 0;
    virtual bool AllocationEnabled() const = 0;
    virtual void SetAllocationErrorDisabled (bool disabled) = 0;

    virtual ZTK2Status StartTransport (uint32_t bandwidth, uint32_t flags) = 0;
    virtual void StopTransport (uint32_t reason) = 0;
    virtual ZTK2Status ChangeTransportBandwidth (uint32_t bandwidth) = 0;
    virtual void SetMaxBusSpeed (uint32_t speed) = 0;

    virtual uint64_t Hwid() = 0;
    virtual uint64_t BusID() const = 0;
    virtual uint32_t BusFlags() const = 0;
    virtual ZTK2DeviceType Type() const = 0;

    virtual void GetBandwidthMetrics (ZTK2BandwidthMetrics& metrics) = 0;
    virtual void AddPluginBandwidth (uint32_t command, uint32_t response) = 0;
    virtual void RemovePluginBandwidth (uint32_t command, uint32_t response) = 0;

    /** A raw request: 32-bit words in and out. `outputSize` holds the room and receives the reply's
        length. */
    virtual ZTK2Status DeviceRequest (uint32_t request, const void* input, uint32_t inputSize, void* output,
                                      uint32_t& outputSize) = 0;

    virtual bool ClockSourceIsAvailable (const ZTK2ClockSourceInfo& source) = 0;
    virtual void SetAudioAdditionalLatency (uint32_t input, uint32_t output) = 0;

    virtual void ChangeLogger (CZTLogger* logger) = 0;
    virtual void DeleteOldLoggerData() = 0;
    virtual void DumpStateToLog() = 0;
    virtual uint32_t DumpWatchdogTimersToLog() = 0;

    virtual bool Connected() const = 0;
    virtual void SetConnected (bool connected) = 0;

    /** What buffers are mapped for. */
    virtual IOPCIDevice* DMAContext() const = 0;

    /** QueryInterface for one of the classes that name their interface:
        `device->Query<CZTK2DeviceMixer>()`. */
    template <class Interface>
    CZTRef<Interface> Query()
    {
        CZTK2Object* object = nullptr;
        if (ZTFAILED (QueryInterface (Interface::kInterface, &object)))
            return nullptr;
        return CZTRef<Interface>::adopt (static_cast<Interface*> (object));
    }
};

inline uint32_t IZTK2DSP::PatienceMs (uint32_t longestMs)
{
    constexpr uint32_t momentMs = 100;
    if (StandsStill())
        return 0;
    return m_pauses->anyIsLong() ? std::min (longestMs, momentMs) : longestMs;
}

inline ZTK2Status IZTK2DSP::Await (CMacEvent& answered, uint32_t longestMs)
{
    constexpr uint32_t roundMs = 150;
    uint32_t waited = 0;
    for (uint32_t patience; (patience = PatienceMs (longestMs)) > waited;)
    {
        const uint32_t wait = std::min (patience - waited, roundMs);
        if (answered.Wait (wait) == 0)
            return kZTK2OK;
        waited += wait;
        if (! Device()->Connected())
            return kZTK2ErrUnplugged;
        Property (kDSPPing);
    }
    SetStandsStill();
    return kZTK2ErrRequestTimedOut;
}
