#pragma once

#include "driver/common/CDMADescriptor.h"
#include "driver/common/DSPPauses.h"
#include "interface/ZTK2Records.h"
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

/** Addresses and sizes of a DSP's memories, in DSP words. */
struct ZTK2DSPMemoryMap
{
    uint32_t codeSize, pmSize, dmSize, sdramSize;
    uint32_t codeStart, pmStart, dmStart, sdramStart;
    uint32_t pmScratch, dmScratch, sdramScratch;
};
static_assert (sizeof (ZTK2DSPMemoryMap) == 44);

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

    /** Whether it has carried out all commands. */
    bool HasTakenAll()
    {
        ServiceQueues();
        return ! m_pauses->isUnderWay (Index());
    }

    /** Somebody has waited for it in vain, or it takes nothing any more. Holds until it has taken what it was sent. */
    void SetStandsStill() { m_pauses->giveUp (Index()); }
    bool StandsStill()
    {
        ServiceQueues();
        return m_pauses->isLong (Index());
    }
    /** Whether it has done so for too long to be waited for with a mix. */
    bool IsHopeless() const { return m_pauses->isHopeless (Index()); }
    /** Whether it does, or did a moment ago. */
    bool HasStoodStill()
    {
        ServiceQueues();
        return m_pauses->wasLong (Index());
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
