#include "driver/card/VirtualCard.h"

#include "driver/pcie/PcieAudioRegisters.h"
#include "driver/pcie/PcieMixerRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include <algorithm>
#include <cstring>
#include <pthread.h>

namespace
{
constexpr uint32_t kUnplugged = 0xFFFFFFFF;
constexpr uint32_t kBusAddress = 0xA0000000; // of the registers; other cards stream to it
constexpr uint32_t kDSPRunning = 0x00000469 | 1;
constexpr uint32_t kPeerLatency = 100;
constexpr size_t kMaxTraceWords = 1u << 20;

struct Initial
{
    uint32_t offset;
    uint32_t value;
};

/** A DSP's memories, in words: code, data, program data, and the large outer memory. */
constexpr Initial dspBlock[] = {
    { kDSPRegCodeSize, 0x8000 },    { kDSPRegDMSize, 0x10000 },      { kDSPRegPMSize, 0x8000 },
    { kDSPRegSDRAMSize, 0x400000 }, { kDSPRegCodeStart, 0x80000 },   { kDSPRegDMStart, 0 },
    { kDSPRegPMStart, 0x20000 },    { kDSPRegSDRAMStart, 0x200000 }, { kDSPRegDMScratch, 0x1000 },
    { kDSPRegPMScratch, 0x1000 },   { kDSPRegSDRAMScratch, 0 },      { kDSPRegArchitecture, 1 },
    { kDSPRegTakesConnect, 1 },
};
} // namespace

VirtualCard::VirtualCard (const CardModel& newModel, uint64_t hardwareID,
                          std::shared_ptr<CardClock> cardClock, uint32_t slotNumber)
    : cardModel (newModel), id (hardwareID), slot (slotNumber), clock (std::move (cardClock)), mixer (*this),
      audio (*this, mixer, *clock), registers (kRegisterSpaceSize / 4)
{
    fillIdentification();
    for (uint32_t dsp = 0; dsp < cardModel.numDSPs(); ++dsp)
    {
        fillDSPBlock (dsp);
        dsps.push_back (std::make_unique<CardDSP> (*this, mixer, dsp));
    }
    clock->add (audio.cardStreams(), busAddress());
    dmaThread = std::thread ([this] { runDMA(); });
    firmwareThread = std::thread ([this] { runFirmware(); });
    ::pthread_setname_np (dmaThread.native_handle(),
                          "card-dma"); // whoever measures the driver leaves these out
    ::pthread_setname_np (firmwareThread.native_handle(), "card-firmware");
}

VirtualCard::~VirtualCard()
{
    {
        const std::lock_guard<std::mutex> held (lock);
        ending = true;
    }
    dmaWork.notify_all();
    firmwareWork.notify_all();
    dmaThread.join();
    firmwareThread.join();
    clock->remove (audio.cardStreams());
}

uint32_t VirtualCard::busAddress() const { return kBusAddress + slot * kRegisterSpaceSize; }

/** A card that takes its time from the link has its first route into the mixer of the card that leads. */
void VirtualCard::followLink()
{
    constexpr uint32_t linkClock = 10, windowMask = ~(kRegisterSpaceSize - 1);
    const bool follows =
        (get (kAudioPeerEnable) & 1) != 0 && (get (kAudioInfo + 4 * kInfoClock) & 0xFF) == linkClock;
    clock->follow (audio.cardStreams(), follows ? get (kAudioPeerRoutes) & windowMask : 0);
}

void VirtualCard::fillIdentification()
{
    set (kRegFPGARevision, cardModel.fpgaRevision);
    set (kRegCardDescriptor, cardModel.descriptor);
    set (kRegFirmwareVersion, cardModel.firmwareVersion);
    set (kRegBootLoaderVersion, 0x00010002);
    set (kRegInterfaceVersion, 0x00020003);
    set (kRegAuxiliaryVersion, 0x00030001);
    set (kRegPresence, 1);
    set (kRegHardwareID, uint32_t (id));
    set (kRegHardwareID + 4, uint32_t (id >> 32));
    char serial[16] = {};
    std::memcpy (serial, cardModel.serial.data(), std::min (cardModel.serial.size(), sizeof (serial)));
    for (uint32_t i = 0; i < sizeof (serial); i += 4)
    {
        uint32_t word;
        std::memcpy (&word, serial + i, sizeof (word));
        set (kRegSerialNumber + i, word);
    }
}

void VirtualCard::fillDSPBlock (uint32_t dsp)
{
    for (const Initial& entry : dspBlock)
        set (PcieDSPBase (dsp) + entry.offset, entry.value);
    const uint32_t slaves = (1u << std::min (cardModel.numDSPs() - 1, 3u)) - 1;
    if (dsp == 0)
        set (PcieDSPBase (0) + kDSPRegStatus, slaves * DSP_RAM_STATUS_SLV1);
}

// ---- storage ----

uint32_t VirtualCard::get (uint32_t offset) const
{
    const std::lock_guard<std::mutex> held (lock);
    return offset < kRegisterSpaceSize ? registers[offset / 4] : 0;
}

void VirtualCard::set (uint32_t offset, uint32_t value)
{
    const std::lock_guard<std::mutex> held (lock);
    if (offset < kRegisterSpaceSize)
        registers[offset / 4] = value;
}

// ---- register accesses of the driver ----

uint32_t VirtualCard::readConfig (uint32_t offset)
{
    const std::lock_guard<std::mutex> held (lock);
    if (! present)
        return kUnplugged;
    switch (offset)
    {
        case 0x00:
            return uint32_t (cardModel.deviceID) << 16 | 0x1A00;
        case 0x04:
            return 0x00100006;
        case 0x10:
            return busAddress();
        case 0x2C:
            return uint32_t (cardModel.subsystem) << 16 | 0x1A00;
        default:
            return 0;
    }
}

uint32_t VirtualCard::readRegister (uint32_t offset)
{
    // What an audio thread reads keeps it waiting no more than on a real bus.
    if (offset == kAudioPosition)
        return present ? audio.position() : kUnplugged;
    if (offset == kAudioControl)
        return present ? __atomic_load_n (&registers[offset / 4], __ATOMIC_RELAXED) : kUnplugged;
    const std::lock_guard<std::mutex> held (lock);
    if (! present || offset >= kRegisterSpaceSize)
        return kUnplugged;
    switch (offset)
    {
        case kAudioSafetyOffsetTaken:
            return registers[kAudioSafetyOffset / 4];
        case kRegWallClock:
            return uint32_t ((Clock::now() - started).count());
        case kRegWallClock + 4:
            return uint32_t (uint64_t ((Clock::now() - started).count()) >> 32);
        default:
            break;
    }
    for (uint32_t dsp = 0; dsp < cardModel.numDSPs(); ++dsp)
        if (offset == PcieDSPBase (dsp) + kDSPRegStartUp)
            return kDSPRunning;
    return registers[offset / 4];
}

bool VirtualCard::isRing (uint32_t offset, uint32_t& ring, uint32_t& dsp, bool& response)
{
    for (dsp = 0; dsp < PcieCard::kMaxDSPs; ++dsp)
    {
        const uint32_t base = PcieRingBase (dsp);
        if (offset < base || offset >= base + 2 * kRingResponse)
            continue;
        response = offset >= base + kRingResponse;
        ring = response ? base + kRingResponse : base;
        return true;
    }
    return false;
}

void VirtualCard::writeRegister (uint32_t offset, uint32_t value)
{
    if (offset == kAudioDoorbell)
        audio.doorbell (value);
    if (offset == kAudioControl)
        audio.controlWritten (value);

    bool lineChanged = false;
    {
        const std::lock_guard<std::mutex> held (lock);
        if (! present || offset >= kRegisterSpaceSize)
            return;
        uint32_t& target = registers[offset / 4];
        uint32_t ring = 0, dsp = 0;
        bool response = false;
        switch (offset)
        {
            case kRegInterruptStatus:
            case kRegInterruptStatus2:
                target &= ~value;
                break;
            case kRegFPGARevision:
            case kRegCardDescriptor:
            case kAudioPosition:
                break; // read-only
            case kAudioPeerLatencyTrigger:
                registers[(kAudioPeerLatencies + 4 * (registers[kAudioPeerLatencyIndex / 4] & 7)) / 4] =
                    kPeerLatency;
                break;
            case kRegDMAControl:
                target = value;
                for (uint32_t d = 0; d < cardModel.numDSPs(); ++d)
                    if ((value >> (d + 9) & 1) != 0)
                    {
                        registers[(PcieRingBase (d) + kRingConsumer) / 4] = 0;
                        registers[(PcieRingBase (d) + kRingResponse + kRingConsumer) / 4] = 0;
                        registers[(PcieDSPBase (d) + kDSPRegFault) / 4] = 0;
                        dsps[d]->reset();
                    }
                dmaPending = true;
                break;
            case kRegDSPHardReset:
                if (target == 1 && value == 0)
                    restartDSPs();
                target = value;
                break;
            case kRegDSPReset:
                if (value == kDSPResetRequest)
                    restartDSPs();
                break;
            default:
                target = value;
                if (isRing (offset, ring, dsp, response))
                {
                    // A completion between the driver's look at the consumer and this write must not be lost.
                    if (offset - ring == kRingInterruptThreshold
                        && registers[(ring + kRingConsumer) / 4] == value)
                        lineChanged = setStatus (vectorFor (dsp, response ? 1 : 0));
                    dmaPending = true;
                }
                break;
        }
        lineChanged |= offset == kRegInterruptEnable || offset == kRegInterruptEnable2
                       || offset == kRegInterruptStatus || offset == kRegInterruptStatus2;
        firmwarePending |=
            offset == kAudioDoorbell || offset == kAudioControl || offset == kAudioInfo + 4 * kInfoFlags
            || offset == kRegMixerWindow + kMixerHostSequence || offset == kAudioCLICommandLength;
        if (dmaPending)
            dmaWork.notify_one();
        if (firmwarePending)
            firmwareWork.notify_one();
    }
    if (offset == kRegDMAControl)
        waitForTransfers();
    if (lineChanged)
        notifyHost();
}

void VirtualCard::restartDSPs()
{
    for (const auto& dsp : dsps)
        dsp->reset();
}

// ---- interrupts ----

/** With the lock held. Bits 0 to 63 lie in two banks. */
bool VirtualCard::setStatus (uint32_t vector)
{
    registers[(vector < 32 ? kRegInterruptStatus : kRegInterruptStatus2) / 4] |= 1u << vector % 32;
    return true;
}

bool VirtualCard::lineIsHigh() const
{
    return (registers[kRegInterruptStatus / 4] & registers[kRegInterruptEnable / 4]) != 0
           || (registers[kRegInterruptStatus2 / 4] & registers[kRegInterruptEnable2 / 4]) != 0;
}

bool VirtualCard::interruptLine()
{
    const std::lock_guard<std::mutex> held (lock);
    return present && lineIsHigh();
}

void VirtualCard::raise (uint32_t vector)
{
    {
        const std::lock_guard<std::mutex> held (lock);
        setStatus (vector);
    }
    notifyHost();
}

bool VirtualCard::advanceConsumer (uint32_t ring, uint32_t from, uint32_t to, uint32_t vector)
{
    bool reached;
    {
        const std::lock_guard<std::mutex> held (lock);
        uint32_t& consumer = registers[(ring + kRingConsumer) / 4];
        if (consumer != from)
            return false;
        consumer = to;
        reached = registers[(ring + kRingInterruptThreshold) / 4] == to;
        if (reached)
            setStatus (vector);
    }
    if (reached)
        notifyHost();
    return true;
}

// ---- the computer ----

void VirtualCard::attach (IPciHost* newHost)
{
    const std::lock_guard<std::shared_mutex> held (hostLock);
    host = newHost;
}

void VirtualCard::notifyHost()
{
    const std::shared_lock<std::shared_mutex> held (hostLock);
    if (host != nullptr)
        host->interruptLineChanged();
}

bool VirtualCard::readMemory (uint64_t busAddress, void* data, size_t size)
{
    const std::shared_lock<std::shared_mutex> held (hostLock);
    return host != nullptr && host->readMemory (busAddress, data, size);
}

bool VirtualCard::writeMemory (uint64_t busAddress, const void* data, size_t size)
{
    const std::shared_lock<std::shared_mutex> held (hostLock);
    return host != nullptr && host->writeMemory (busAddress, data, size);
}

uint8_t* VirtualCard::pinPage (uint64_t busAddress, std::shared_ptr<const void>& memory)
{
    const std::shared_lock<std::shared_mutex> held (hostLock);
    return host != nullptr ? host->pinPage (busAddress, memory) : nullptr;
}

void VirtualCard::pullOut()
{
    {
        const std::lock_guard<std::mutex> held (lock);
        present = false;
        registers[kRegDMAControl / 4] = 0;
    }
    audio.controlWritten (kAudioStop);
    clock->remove (audio.cardStreams()); // it has no power any more
    waitForTransfers();
}

// ---- the card's own threads ----

void VirtualCard::runDMA()
{
    std::unique_lock<std::mutex> held (lock);
    while (! ending)
    {
        dmaPending = false;
        held.unlock();
        bool busy = true;
        while (busy)
        {
            busy = false;
            for (const auto& dsp : dsps)
            {
                const std::lock_guard<std::mutex> transferring (transferLock);
                busy |= dsp->step();
            }
        }
        held.lock();
        dmaWork.wait (held, [this] { return dmaPending || ending; });
    }
}

void VirtualCard::runFirmware()
{
    constexpr auto idleInterval = std::chrono::milliseconds (5);
    constexpr auto streamingInterval = std::chrono::milliseconds (1);
    std::unique_lock<std::mutex> held (lock);
    while (! ending)
    {
        firmwarePending = false;
        if (present)
        {
            held.unlock();
            const Clock::time_point now = Clock::now();
            followLink();
            const bool isBusy = mixer.run (now);
            audio.run (now);
            const bool streaming = audio.isRunning() || isBusy;
            held.lock();
            firmwareWork.wait_for (held, streaming ? streamingInterval : idleInterval,
                                   [this] { return firmwarePending || ending; });
        }
        else
        {
            firmwareWork.wait (held, [this] { return ending; });
        }
    }
}

// ---- whoever tests ----

void VirtualCard::trace (uint32_t dsp, const uint32_t* words, uint32_t count)
{
    const std::lock_guard<std::mutex> held (lock);
    traceEntries.push_back ({ dsp, std::vector<uint32_t> (words, words + count) });
    traceWords += count + 1;
    while (traceWords > kMaxTraceWords)
    {
        traceWords -= traceEntries.front().words.size() + 1;
        traceEntries.pop_front();
    }
}

std::vector<VirtualCard::TraceEntry> VirtualCard::takeTrace()
{
    const std::lock_guard<std::mutex> held (lock);
    std::vector<TraceEntry> taken (std::make_move_iterator (traceEntries.begin()),
                                   std::make_move_iterator (traceEntries.end()));
    traceEntries.clear();
    traceWords = 0;
    return taken;
}

void VirtualCard::freeze (uint32_t dsp, bool frozen)
{
    if (dsp >= dsps.size())
        return;
    {
        // A transfer that is under way ends first: nothing is taken once this returns.
        const std::lock_guard<std::mutex> transferring (transferLock);
        dsps[dsp]->setFrozen (frozen);
    }
    const std::lock_guard<std::mutex> held (lock);
    dmaPending = true;
    dmaWork.notify_one();
}

void VirtualCard::sendMessage (uint32_t dsp, uint32_t code, uint32_t value)
{
    constexpr uint32_t messageVector = 2;
    {
        const std::lock_guard<std::mutex> held (lock);
        const uint32_t base = PcieDSPBase (dsp);
        uint32_t& writeIndex = registers[(base + kDSPRegMessageIndex) / 4];
        writeIndex %= kNumFIFOMessages; // programs may have written anything there
        uint32_t* const message = &registers[(base + kDSPRegMessages) / 4 + writeIndex * kFIFOMessageWords];
        const uint32_t words[kFIFOMessageWords] = { 0, 0, code, value, 0 };
        std::copy (std::begin (words), std::end (words), message);
        writeIndex = (writeIndex + 1) % kNumFIFOMessages;
        setStatus (vectorFor (dsp, messageVector));
    }
    notifyHost();
}
