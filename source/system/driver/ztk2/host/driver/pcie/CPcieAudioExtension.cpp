/*
 * Runs the audio side of a PCIe card through its registers, a mailbox shared with the firmware,
 * and two DMA ring buffers. Initialize comes first, then MapHardware, ProgramRegisters and
 * Connect; after that the clock can be set and the transport prepared and started. Requests go out
 * as mailbox words followed by a doorbell, and the answer arrives as a notification that fills
 * m_info and wakes the waiting caller. The register lock guards the mapping and the copied state,
 * while the communication mutex admits one exchange with the firmware at a time. Once the hardware
 * is unmapped, reads give zero and writes are dropped.
 */
#include "driver/pcie/CPcieAudioExtension.h"

#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2Models.h"
#include "interface/ZTK2Selectors.h"
#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x17
#define ZTLOG_FACILITY kZTK2FacAudioExtension

namespace
{
constexpr uint32_t kMaxClockSource = 12;
constexpr ZTK2SampleRate kMaxSampleRateCode = 9;
constexpr ZTK2ClockSource kPeerClockSource = 10;
constexpr uint32_t kMaxPeers = 8;
constexpr uint32_t kMaxBufferFrames = 8192;

// Connect can take 20 x 10 x 100 ms, so about 20 seconds, before it gives up.
constexpr int kConnectAttempts = 20;
constexpr int kWaitsPerAttempt = 10;
constexpr uint32_t kConnectWaitMs = 100;
constexpr uint32_t kClockWaitMs = 2000;
constexpr uint32_t kPhaseWaitMs = 200;
constexpr int kPhaseAttempts = 5;
} // namespace

/** What the handler found while it held its lock; callbacks come afterwards. */
struct CPcieAudioExtension::PendingEvents
{
    struct Event
    {
        uint32_t number;
        uint64_t argument;
    };
    // One pass of handleFlags adds at most five events; add() does not check the bound, so more
    // kinds of event need a look at this size.
    Event events[8];
    uint32_t count = 0;

    void add (uint32_t number, uint64_t argument = 0) { events[count++] = { number, argument }; }
};

// Sharing ownership keeps the device alive as long as this object, since MapHardware allocates its
// buffers for it. The device must already be held by a shared pointer.
CPcieAudioExtension::CPcieAudioExtension (IOPCIDevice* dmaContext)
    : m_dmaContext (dmaContext->shared_from_this())
{
}

ZTK2Status CPcieAudioExtension::Initialize (ZTK2DeviceType type, CPcieIntrManager* interrupts)
{
    m_type = type;
    m_interrupts = CZTRef<CPcieIntrManager> (interrupts);
    // The handlers get a bare pointer to this object, which is why the destructor has to
    // unregister them.
    interrupts->Register (CPcieIntrManager::kIntrNotification, notificationInterrupt, this, false);
    interrupts->Register (CPcieIntrManager::kIntrEndOfBuffer, endOfBufferInterrupt, this, true);
    return kZTK2OK;
}

CPcieAudioExtension::~CPcieAudioExtension()
{
    UnmapHardware();
    // Without Initialize there is no interrupt manager, and nothing was registered.
    if (m_interrupts == nullptr)
        return;
    m_interrupts->Unregister (CPcieIntrManager::kIntrNotification, notificationInterrupt);
    m_interrupts->Unregister (CPcieIntrManager::kIntrEndOfBuffer, endOfBufferInterrupt);
    m_interrupts->Unregister (CPcieIntrManager::kIntrPeriodicTimer, periodicInterrupt);
}

uint32_t CPcieAudioExtension::read (uint32_t offset) const
{
    // Offsets count bytes, but the base points to 32-bit words, hence the division. The caller
    // holds the register lock where the mapping could go away meanwhile.
    return m_base != nullptr ? CZTOS::ReadReg (m_base + offset / 4) : 0;
}

void CPcieAudioExtension::write (uint32_t offset, uint32_t value)
{
    if (m_base != nullptr)
        CZTOS::WriteReg (m_base + offset / 4, value);
}

// ---- bring-up and end ----

ZTK2Status CPcieAudioExtension::MapHardware (volatile uint32_t* base, uint32_t size, uint64_t busAddress)
{
    if (size < kAudioWindowEnd)
    {
        ZTLOG (1, size);
        return kZTK2ErrInvalidSize;
    }
    auto& device = static_cast<IOPCIDevice&> (*m_dmaContext);
    // Both buffers are allocated before the spin lock is taken, because an allocation may block.
    const auto allocate = [&device]
    { return CZTOS::AllocDMABuffer (kAudioBufferSize, CZTOS::kDMABufferForDevice, nullptr, &device); };
    const auto output = allocate();
    const auto input = allocate();
    m_busAddress = busAddress;

    const CZTSpinLock held (m_registerLock);
    m_base = base;
    m_outputBuffer = output;
    m_inputBuffer = input;
    // If only one allocation succeeded the base is set all the same; ProgramRegisters then refuses
    // to go on, and UnmapHardware takes everything back.
    return output != nullptr && input != nullptr ? kZTK2OK : kZTK2ErrNotEnoughMem;
}

void CPcieAudioExtension::writePages (uint32_t offset, const CMacDMABuffer& buffer)
{
    // The card gets the address of each page separately, low word first: page 3 lands at offset +
    // 24 and offset + 28. So the buffer need not be contiguous on the bus beyond one page.
    for (uint32_t page = 0; page < kAudioBufferSize / kRingPageSize; ++page)
    {
        const uint64_t address = buffer.BusAddr (page * kRingPageSize);
        write (offset + 8 * page, uint32_t (address));
        write (offset + 8 * page + 4, uint32_t (address >> 32));
    }
}

ZTK2Status CPcieAudioExtension::ProgramRegisters()
{
    {
        const CZTSpinLock held (m_registerLock);
        if (! ZTASSERT_MESSAGE (m_outputBuffer && m_inputBuffer, "Audio buffers are missing."))
            return kZTK2ErrInvalidArgument;
        if ((read (kAudioControl) & kAudioPositionPending) != 0)
            read (kAudioPosition);
        // The card is stopped before its page addresses change under it.
        write (kAudioControl, kAudioStop);
        writePages (kAudioOutputPages, *m_outputBuffer);
        writePages (kAudioInputPages, *m_inputBuffer);
        // Kept so that SetPllPhase can later tell whether the same card still answers.
        m_hardwareID = read (kRegHardwareID) | uint64_t (read (kRegHardwareID + 4)) << 32;
        m_transportState = kIdle;
    }
    // Notifications are let in only when the registers and the state are ready for them.
    m_interrupts->EnableVector (CPcieIntrManager::kIntrNotification, true);
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::Connect()
{
    const CZTLock communicating (m_communicationMutex);
    // Clears an answer left from an earlier connection, which would otherwise end the first wait
    // at once.
    m_connectionAccepted.Reset();
    for (int attempt = 0; attempt < kConnectAttempts; ++attempt)
    {
        {
            const CZTSpinLock held (m_registerLock);
            writeInfo (kInfoConnectRequest, kAudioConnectionMagic);
            write (kAudioDoorbell, kDoorbellConnect);
        }
        for (int i = 0; i < kWaitsPerAttempt; ++i)
        {
            if (m_connectionAccepted.Wait (kConnectWaitMs) != 0)
            {
                ZTLOG (2, attempt, i);
                _handleNotificationInterrupt(); // its interrupt may have been missed
                // The handler called above signals the event itself if the firmware had answered,
                // so no further wait is needed then.
                if (! m_connectionAccepted.IsSignalled())
                    continue;
            }
            const CZTSpinLock held (m_registerLock);
            // UnmapHardware signals this event too, so waking up does not prove that the firmware
            // answered.
            if (m_base == nullptr)
                return kZTK2ErrDeviceOffline;
            const auto rate = ZTK2SampleRate (m_info[kInfoClock] >> 8 & 0xFF);
            if (ZTK2SampleRateToHz (rate) == 0)
                ZTLOG (2, rate);
            // A rate code that has no frequency is replaced by code 1, so that later comparisons
            // start from a valid rate.
            m_sampleRate = ZTK2SampleRateToHz (rate) != 0 ? rate : 1;
            // With no source recorded, the first SetSampleClock for a real source counts as a
            // change and is sent to the firmware, even at the same rate.
            m_clockSource = kZTK2ClockSourceNone;
            m_connected = true;
            return kZTK2OK;
        }
    }
    ZTLOG (1, m_type);
    return kZTK2ErrDeviceOffline;
}

// Ends the connection but keeps the mapping and the buffers; those go in UnmapHardware.
void CPcieAudioExtension::Shutdown()
{
    {
        const CZTSpinLock held (m_registerLock);
        write (kAudioControl, kAudioStop);
        writeInfo (kInfoConnectRequest, 0);
        // Reading back pushes the posted writes out to the card before the next step.
        read (kAudioControl);
        write (kAudioPeerEnable, 0);
        m_transportState = kIdle;
    }
    // Done between the two locked parts, so that the interrupt manager is not called with the spin
    // lock held.
    m_interrupts->DisableVector (CPcieIntrManager::kIntrNotification);
    const CZTSpinLock held (m_registerLock);
    write (kAudioDoorbell, kDoorbellDisconnect);
    m_connected = false;
}

// May run twice, once by a caller and again from the destructor: the second pass finds no base and
// no buffers, and its register writes go nowhere.
void CPcieAudioExtension::UnmapHardware()
{
    ZTLOG (3, m_type);
    if (m_interrupts != nullptr)
    {
        m_interrupts->DisableVector (CPcieIntrManager::kIntrNotification);
        m_interrupts->DisableVector (CPcieIntrManager::kIntrEndOfBuffer);
    }
    // Declared before the lock, and locals are destroyed in reverse order, so the memory is freed
    // once the lock is open.
    CZTRef<CMacDMABuffer> output, input; // released after the lock
    const CZTSpinLock held (m_registerLock);
    write (kAudioControl, kAudioStop); // the card must not stream into memory that is given back
    read (kAudioControl);
    m_transportState = kIdle;
    m_connected = false;
    std::swap (output, m_outputBuffer);
    std::swap (input, m_inputBuffer);
    // From here on read() gives zero and write() does nothing; methods that must tell this from a
    // real zero test the base themselves.
    m_base = nullptr;
    m_busAddress = 0;
    // Connect wakes to find no base and reports the device offline; exchange() returns as if
    // answered, which ends the retries of its callers.
    for (CMacEvent* const answer : { &m_connectionAccepted, &m_clockChanged, &m_phaseTaken })
        answer->Signal(); // nobody will answer any more
}

// ---- what the firmware says ----

void CPcieAudioExtension::notificationInterrupt (void* context, uint32_t)
{
    // The work takes mutexes, which an interrupt handler must not wait for, so it is handed on.
    // The captured reference keeps the object alive until the request has run.
    CZTOS::ScheduleRequest (
        [extension = CZTRef<CPcieAudioExtension> (static_cast<CPcieAudioExtension*> (context))]
        { extension->_handleNotificationInterrupt(); });
}

void CPcieAudioExtension::_handleNotificationInterrupt()
{
    PendingEvents events;
    Listener listener;
    {
        // The scheduled request and Connect can both come here; the lock lets one batch of flags
        // be handled completely before the next.
        const CZTLock handling (m_notificationLock);
        if (! m_notificationsEnabled)
            return;
        uint32_t flags;
        {
            // Taken back at once: the firmware posts the next flags only after that.
            const CZTSpinLock held (m_registerLock);
            flags = readInfo (kInfoFlags);
            // Zero means no news, or no mapping; all ones is what a PCI device that is gone reads
            // as.
            if (flags == 0 || flags == 0xFFFFFFFF)
                return;
            writeInfo (kInfoFlags, 0);
        }
        // Taken before anybody hears that the unit is connected: what it has then is read, and no news.
        listener = currentListener();
        handleFlags (flags, events);
    }
    // Both locks are open by now, so a listener may call back into this object.
    raise (events, listener);
}

void CPcieAudioExtension::handleFlags (uint32_t flags, PendingEvents& events)
{
    const bool connected = (flags & kAudioFlagConnected) != 0;
    if (connected)
    {
        readInformation();
        // A fresh connection counts as a change of everything, so listeners hear of both channel
        // lists, the rate and the channel configuration without the firmware setting those flags.
        flags |= kAudioFlagOutputs | kAudioFlagInputs | kAudioFlagSampleRate;
    }
    if ((flags & kAudioFlagOutputs) != 0)
    {
        readChannels (kZTK2Output);
        events.add (kZTK2EventOutputChannels);
    }
    if ((flags & kAudioFlagInputs) != 0)
    {
        readChannels (kZTK2Input);
        events.add (kZTK2EventInputChannels);
    }
    if ((flags & kAudioFlagSampleRate) != 0)
        readSampleRate (events);
    if ((flags & kAudioFlagClockStatus) != 0)
    {
        const CZTSpinLock held (m_registerLock);
        // The three words are copied under one lock, so that a reader of m_info does not get a
        // mixture of old and new.
        for (const uint32_t word : { kInfoClockStatus, kInfoClockValue, kInfoSampleRate })
            m_info[word] = readInfo (word);
        events.add (kZTK2EventClockStatus);
    }
    if ((flags & kAudioFlagReserved) != 0)
        ZTLOG (3, flags);
    // Whoever waits for an answer reads what has just been taken from the mailbox.
    if (connected)
        m_connectionAccepted.Signal();
    if ((flags & kAudioFlagClockChanged) != 0)
        m_clockChanged.Signal();
    if ((flags & kAudioFlagPhaseTaken) != 0)
        m_phaseTaken.Signal();
    // Comes last and once, even if both directions have changed, when both lists are up to date.
    if ((flags & (kAudioFlagOutputs | kAudioFlagInputs)) != 0)
        events.add (kZTK2EventChannelConfiguration);
}

void CPcieAudioExtension::readInformation()
{
    const CZTSpinLock held (m_registerLock);
    // Tells the firmware the size of the header in words and of the information block in bytes;
    // further header words, if there are any, are zero.
    const uint32_t header[kNumAudioHeaderWords] = { kNumAudioHeaderWords, kNumInfoWords * 4 };
    for (uint32_t i = 0; i < kNumAudioHeaderWords; ++i)
        write (kAudioHeader + 4 * i, header[i]);
    for (uint32_t i = 0; i < kNumInfoWords; ++i)
        m_info[i] = readInfo (i);

    // The upper half of the word has one bit for each source: 0x00050000 gives a list of two,
    // sources 0 and 2.
    m_numClockSources = 0;
    const uint32_t available = m_info[kInfoClockSources] >> 16;
    for (uint32_t source = 0; source < AudioNames::kMaxClockSources; ++source)
        if ((available >> source & 1) != 0)
            m_clockSources[m_numClockSources++] = source;
    // Parsed from the copy just taken rather than from the registers, so names and source bits
    // belong together.
    AudioNames::parseClockSources (reinterpret_cast<const char*> (m_info + kInfoClockNames),
                                   kNumClockNameWords * 4, m_clockNames);
}

void CPcieAudioExtension::readChannels (uint32_t direction)
{
    const CZTSpinLock held (m_registerLock);
    // The whole block is read first and interpreted afterwards, so count and identifiers come from
    // one pass over the registers.
    uint32_t block[kNumChannelWords];
    for (uint32_t i = 0; i < kNumChannelWords; ++i)
        block[i] = read ((direction == kZTK2Input ? kAudioInputs : kAudioOutputs) + 4 * i);

    ChannelList& list = channels (direction);
    // The count comes from the card and later bounds loops over fixed arrays, so it is limited
    // here.
    list.count = std::min (block[direction == kZTK2Input ? kChannelsInputCount : kChannelsOutputCount],
                           kMaxAudioChannels);
    // Identifiers are 16 bits wide, two to a register word. All of them are copied; those past the
    // count are not used.
    std::memcpy (list.ids, block + kChannelsIDs, sizeof (list.ids));
    for (uint32_t i = 0; i < list.count; ++i)
        AudioNames::makeChannelName (list.ids[i], list.names[i]);
    // The frame size depends on the larger of both lists, so a change in either direction calls
    // for a new one.
    _recomputeBufferFrameSize();
}

/** With the register lock held. */
void CPcieAudioExtension::_recomputeBufferFrameSize()
{
    // The 1 prevents a division by zero while neither list has channels.
    const uint32_t numChannels = std::max ({ m_inputs.count, m_outputs.count, 1u });
    // A sample takes four bytes, and only half of the buffer is counted as room. If 5000 frames
    // fit, 8192 is halved once and the size becomes 4096, so it stays a power of two.
    const uint32_t room = kAudioBufferSize / (4 * numChannels) / 2;
    m_bufferFrameSize = kMaxBufferFrames;
    while (m_bufferFrameSize > room)
        m_bufferFrameSize /= 2;
}

void CPcieAudioExtension::readSampleRate (PendingEvents& events)
{
    constexpr uint32_t lowestRate = 44000, framesPerStep = 8, maxOffset = 63;
    const CZTSpinLock held (m_registerLock);
    const uint32_t rate = readInfo (kInfoSampleRate);
    const uint32_t clock = readInfo (kInfoClock);
    // Checked before anything is stored, so the last good values survive and no event is raised.
    if (m_base == nullptr || clock == 0xFFFFFFFF)
        return; // pulled out meanwhile
    m_info[kInfoSampleRate] = rate;
    m_info[kInfoClock] = clock;
    // The division drops the remainder: 48000 Hz gives one step and 8 frames, 96000 gives 16,
    // 192000 gives 32. At 384000 it would be 64, which is cut to 63; a rate of zero still gets 8.
    m_safetyOffset =
        std::min (framesPerStep * std::max (m_info[kInfoSampleRate] / lowestRate, 1u), maxOffset);
    // The argument is the rate code from bits 8 to 15 of the clock word, not the frequency.
    events.add (kZTK2EventSampleRate, m_info[kInfoClock] >> 8 & 0xFF);
}

CPcieAudioExtension::Listener CPcieAudioExtension::currentListener()
{
    const CZTLock held (m_callbackLock);
    return m_listener;
}

void CPcieAudioExtension::raise (const PendingEvents& events, const Listener& listener)
{
    // Works on the copy of the listener taken earlier, so the callback and its user data stay a
    // matching pair even if they are replaced meanwhile.
    for (uint32_t i = 0; i < events.count && listener.callback != nullptr; ++i)
        listener.callback (this, events.events[i].number, events.events[i].argument, listener.userData);
}

void CPcieAudioExtension::SetNotificationCallback (Callback callback, void* userData)
{
    const CZTLock held (m_callbackLock);
    m_listener = { callback, userData };
}

void CPcieAudioExtension::DisableNotifications()
{
    // Waits for a pass that is reading the mailbox; later passes return before they touch the
    // flags.
    const CZTLock held (m_notificationLock);
    m_notificationsEnabled = false;
}

// ---- information ----

ZTK2Status CPcieAudioExtension::GetAudioDeviceInfo (ZTK2AudioDeviceInfo* info)
{
    if (! m_connected)
        return kZTK2ErrDeviceOffline;
    if (! ZTASSERT_MESSAGE (info, "No record given."))
        return kZTK2ErrInvalidParameter;

    const CZTSpinLock held (m_registerLock);
    const uint32_t lock = m_info[kInfoClockStatus] & 3;
    *info = {};
    info->hardwareID = info->unitIDs[0] = m_hardwareID;
    info->numClockSources = m_numClockSources;
    info->clockSource = m_clockSource;
    // The two lowest values swap places: status 0 is reported as 1, status 1 as 0, and both others
    // as 2.
    info->lockState = lock == 0 ? 1 : lock == 1 ? 0 : 2;
    // This is the code last set or found on connecting, while the frequency below is what the
    // firmware last reported; they need not agree.
    info->sampleRateCode = uint32_t (m_sampleRate);
    info->sampleRateHz = m_info[kInfoSampleRate];
    info->infoWord = m_info[kInfoClockSources] & 0xFF;
    info->numInputs = m_inputs.count;
    info->numOutputs = m_outputs.count;
    info->outputLatency = m_info[kInfoOutputLatency];
    info->inputLatency = m_info[kInfoInputLatency];
    info->numUnits = 1;
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::GetClockSourceInfo (uint32_t index, ZTK2ClockSourceInfo* info)
{
    if (! m_connected)
        return kZTK2ErrDeviceOffline;
    const CZTSpinLock held (m_registerLock);
    // The bound is tested under the lock, because readInformation rebuilds the list when the unit
    // connects again.
    if (! ZTASSERT_MESSAGE (info, "No record given.") || index >= m_numClockSources)
        return kZTK2ErrInvalidParameter;
    *info = {};
    info->index = index;
    info->source = m_clockSources[index];
    // Names are stored by source number, not by list index. With sources 0 and 2 available, index
    // 1 means source 2 and thus the third name.
    std::memcpy (info->name, m_clockNames[info->source], sizeof (info->name));
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::GetChannelInfo (uint32_t direction, uint32_t index, ZTK2ChannelInfo* info)
{
    if (! m_connected)
        return kZTK2ErrDeviceOffline;
    const CZTSpinLock held (m_registerLock);
    // The direction is checked before channels() is asked for its list, so the order of these
    // conditions matters.
    if (! ZTASSERT_MESSAGE (info, "No record given.") || direction >= kZTK2NumDirections
        || index >= channels (direction).count)
        return kZTK2ErrInvalidParameter;
    const ChannelList& list = channels (direction);
    *info = { direction, index, uint32_t (list.ids[index] >> 8), list.ids[index], {} };
    std::memcpy (info->name, list.names[index], sizeof (info->name));
    return kZTK2OK;
}

uint32_t CPcieAudioExtension::FindIndexForChannelID (uint32_t direction, uint32_t channelID)
{
    if (! m_connected || direction >= kZTK2NumDirections)
        return kNoChannel;
    const CZTSpinLock held (m_registerLock);
    const ChannelList& list = channels (direction);
    const uint16_t* const end = list.ids + list.count;
    // Compares the whole identifier, kind and number; if one occurs twice, the first index wins.
    const uint16_t* const found = std::find (list.ids, end, channelID);
    return found != end ? uint32_t (found - list.ids) : kNoChannel;
}

// ---- clock ----

/** Rings the doorbell and waits for the answer. With the communication mutex held. */
bool CPcieAudioExtension::exchange (CMacEvent& answer, uint32_t doorbell, uint32_t timeoutMs)
{
    {
        const CZTSpinLock held (m_registerLock);
        // Reported as answered, so that the callers do not repeat a request to a card that is
        // gone.
        if (m_base == nullptr)
            return true; // there is nobody to wait for
        // Reset before the doorbell, so an old answer cannot count. Being under the lock, it also
        // cannot wipe out the signal of UnmapHardware, which clears the base under the same lock
        // first.
        answer.Reset();
        write (kAudioDoorbell, doorbell);
    }
    return answer.Wait (timeoutMs) == 0;
}

// True means that a new setting was passed on; false means that the values are out of range or
// nothing would change.
bool CPcieAudioExtension::SetSampleClock (ZTK2ClockSource source, ZTK2SampleRate rate, bool force)
{
    if (source > kMaxClockSource || rate < 0 || rate > kMaxSampleRateCode)
        return false;
    // A new source goes out whatever the rate, and listeners are told; a new rate alone raises no
    // event here.
    if (source != m_clockSource)
    {
        _setSampleClock (source, rate);
        PendingEvents events;
        events.add (kZTK2EventClockSource, source);
        raise (events, currentListener());
        return true;
    }
    if (! force && rate == m_sampleRate)
        return false;
    _setSampleClock (source, rate);
    return true;
}

void CPcieAudioExtension::_setSampleClock (ZTK2ClockSource source, ZTK2SampleRate rate)
{
    if (! m_connected)
        return;
    const CZTLock communicating (m_communicationMutex);
    // Two attempts of 2000 ms each, so a silent firmware holds the caller for about four seconds.
    for (int attempt = 0; attempt < 2; ++attempt)
    {
        {
            const CZTSpinLock held (m_registerLock);
            // The source is in the low byte and the rate code above it: source 10 with rate code 3
            // becomes 0x30A. It is written anew for each attempt.
            m_info[kInfoClock] = source | uint32_t (rate) << 8;
            writeInfo (kInfoClock, m_info[kInfoClock]);
        }
        if (exchange (m_clockChanged, kDoorbellClock, kClockWaitMs))
            break;
        ZTLOG (2, source, rate, attempt);
    }
    // Recorded after a timeout as well, so asking for the same pair once more needs force.
    m_clockSource = source;
    m_sampleRate = rate;
}

void CPcieAudioExtension::SetPllPhase (uint32_t phase)
{
    if (! m_connected)
        return;
    {
        const CZTSpinLock held (m_registerLock);
        const uint64_t id = read (kRegHardwareID) | uint64_t (read (kRegHardwareID + 4)) << 32;
        // A card that was pulled out reads as all ones and an unmapped one as zero, so neither
        // matches the identifier from ProgramRegisters.
        if (id != m_hardwareID)
        {
            m_connected = false;
            ZTLOG (1, id, m_hardwareID.load());
            return;
        }
    }
    const CZTLock communicating (m_communicationMutex);
    // The connection is looked at before each attempt, so a disconnect ends the retries; otherwise
    // they last up to 5 x 200 ms.
    for (int attempt = 0; attempt < kPhaseAttempts && m_connected; ++attempt)
    {
        {
            const CZTSpinLock held (m_registerLock);
            write (kAudioPllPhase, phase);
        }
        if (exchange (m_phaseTaken, kDoorbellPhase, kPhaseWaitMs))
            return;
        ZTLOG (2, phase, attempt);
    }
}

// ---- transport ----

ZTK2Status CPcieAudioExtension::GetTransportInfo (ZTK2AudioTransportInfo* info)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    const CZTSpinLock held (m_registerLock);
    info->outputBuffer = m_outputBuffer;
    info->inputBuffer = m_inputBuffer;
    info->numOutputs = m_outputs.count;
    // The frame stride follows the hardware's channel count, which is asked for separately from
    // the number of listed channels, so do not derive one from the other.
    info->outputBytesPerFrame = 4 * numHardwareOutputs();
    info->numInputs = m_inputs.count;
    info->inputBytesPerFrame = 4 * numHardwareInputs();
    info->bufferFrameSize = m_bufferFrameSize;
    info->safetyOffset = m_safetyOffset;
    info->inputLatency = m_info[kInfoInputLatency];
    info->outputLatency = m_info[kInfoOutputLatency];
    return kZTK2OK;
}

/** With the register lock held. */
void CPcieAudioExtension::programTransport (uint32_t numOutputs, uint32_t numInputs)
{
    ZTASSERT (m_bufferFrameSize < 0x10000);
    // The register holds the last frame index, not the size: 8192 frames are written as 8191,
    // which fits in 16 bits.
    write (kAudioBufferFrames, m_bufferFrameSize - 1);
    // The subtraction and the product come before the shift. With 8192 frames and 32 outputs, 8191
    // x 32 = 262112, and shifted by 10 that is 255.
    write (kAudioBufferKWords, (m_bufferFrameSize - 1) * numOutputs >> 10);
    write (kAudioPosition, 0);
    if (m_periodicInterval != 0)
        write (kAudioPeriodicInterval, m_periodicInterval);
    write (kAudioPosition, 0);
    read (kAudioPosition);
    m_lastPosition = 0;
    // The channel counts and the safety offset are set while the card is stopped; the prepared
    // state is written only after them.
    write (kAudioControl, kAudioStop);
    write (kAudioSafetyOffset, m_safetyOffset);
    write (kAudioNumOutputs, numOutputs);
    write (kAudioNumInputs, numInputs);
    write (kAudioControl, kAudioPrepared);
    read (kAudioPostWrites);
    if ((m_diagnosticFlags & 2) != 0)
        write (kAudioLoopBack, (numOutputs - 1) | 0x100);
    m_transportState = kPrepared;
}

ZTK2Status CPcieAudioExtension::PrepareTransport()
{
    // Up to three readings, 1 ms apart, for the card to report the safety offset it was given. If
    // it still differs after the last, preparation goes on regardless.
    constexpr int maxReadings = 3;
    ClearDiagnosticStatus();
    bool periodic;
    {
        const CZTSpinLock held (m_registerLock);
        if (m_inputs.count == 0 || m_outputs.count == 0)
            return kZTK2ErrInvalidChannelCount;
        programTransport (numHardwareOutputs(), numHardwareInputs());
        // Copied out, so that the interrupt manager can be called after the lock is released.
        periodic = m_periodicInterval != 0;
    }
    if (periodic)
        m_interrupts->EnableVector (CPcieIntrManager::kIntrPeriodicTimer, true);

    for (int i = 0; i < maxReadings; ++i)
    {
        {
            const CZTSpinLock held (m_registerLock);
            const uint32_t taken = read (kAudioSafetyOffsetTaken);
            // An unplugged card reads as all ones; falling back to idle makes StartTransport
            // refuse.
            if (m_base == nullptr || taken == 0xFFFFFFFF)
            {
                m_transportState = kIdle;
                return kZTK2ErrUnplugged;
            }
            ZTLOG (4, taken, m_safetyOffset, CZTOS::Uptime());
            if (taken == m_safetyOffset)
                break;
        }
        CZTOS::Sleep (1);
    }
    // Enabled last, so a card that vanished during the readings never gets this far.
    m_interrupts->EnableVector (CPcieIntrManager::kIntrEndOfBuffer, true);
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::StartTransport (uint64_t* timeStamp)
{
    const CZTSpinLock held (m_registerLock);
    // Only PrepareTransport leads out of idle, so it has to come first, also after the card was
    // shut down or unmapped.
    if (m_transportState == kIdle)
        return kZTK2ErrTransportNotReady;
    write (kAudioControl, m_clockSource == kPeerClockSource ? kAudioRunFromSource10 : kAudioRun);
    m_transportState = kRunning;
    // Taken under the lock right after the register write, so it lies as close to the real start
    // as possible.
    if (timeStamp != nullptr)
        *timeStamp = CZTOS::AudioTime();
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::StopTransport (uint64_t* timeStamp)
{
    // Switched off before the card is stopped; PrepareTransport is what switches it on again.
    m_interrupts->DisableVector (CPcieIntrManager::kIntrEndOfBuffer);
    const CZTSpinLock held (m_registerLock);
    write (kAudioControl, kAudioStop);
    // An idle transport stays idle, so stopping cannot make an unprepared one look ready.
    if (m_transportState == kRunning)
        m_transportState = kPrepared;
    if (timeStamp != nullptr)
        *timeStamp = CZTOS::AudioTime();
    return kZTK2OK;
}

/** Audio threads ask, and must not wait: while somebody else has the registers, the last answer holds. */
uint32_t CPcieAudioExtension::TransportPosition()
{
    const CZTSpinLock held (m_registerLock, std::try_to_lock);
    if (! held.owns_lock())
        return m_lastPosition;
    const uint32_t position = read (kAudioPosition);
    const uint32_t control = read (kAudioControl);
    if (m_peerRoutes != 0)
        read (kAudioPostWrites);
    // All ones in the control register means that the card is gone; without a mapping both reads
    // gave zero, which only the base reveals.
    if (control == 0xFFFFFFFF || m_base == nullptr)
    {
        m_transportState = kIdle;
        return 0;
    }
    const uint32_t errors = ((control & kAudioError1) != 0 ? 2 : 0) | ((control & kAudioError2) != 0 ? 4 : 0);
    // fetch_or returns the bits seen before, so an error is logged when it first appears and not
    // on every call of an audio thread.
    if ((errors & ~m_diagnosticStatus.fetch_or (errors)) != 0)
        ZTLOG (1, control, position);
    // A position beyond the buffer is replaced by zero, and that is also what callers get while
    // the lock is taken.
    return m_lastPosition = position <= m_bufferFrameSize ? position : 0;
}

void CPcieAudioExtension::SetTransportCallback (Callback callback, void* userData)
{
    // The event is raised under this same lock, so once this returns the former callback is no
    // longer running.
    const CZTSpinLock held (m_transportCallbackLock);
    m_transportCallback = callback;
    m_transportUserData = userData;
}

void CPcieAudioExtension::raiseTransportEvent (uint32_t event)
{
    // The callback runs with the spin lock held: it must be short, must not block and must not
    // call SetTransportCallback.
    const CZTSpinLock held (m_transportCallbackLock);
    if (m_transportCallback != nullptr)
        m_transportCallback (this, event, 0, m_transportUserData);
}

void CPcieAudioExtension::endOfBufferInterrupt (void* context, uint32_t)
{
    // Raised straight from the handler, unlike notifications, because a detour through a scheduled
    // request would delay the audio.
    static_cast<CPcieAudioExtension*> (context)->raiseTransportEvent (kZTK2EventEndOfBuffer);
}

void CPcieAudioExtension::periodicInterrupt (void* context, uint32_t)
{
    static_cast<CPcieAudioExtension*> (context)->raiseTransportEvent (kZTK2EventPeriodicTimer);
}

void CPcieAudioExtension::SetPeriodicTimerInterval (uint32_t interval, bool immediate)
{
    {
        const CZTSpinLock held (m_registerLock);
        // Only remembered here. The next PrepareTransport writes it to the card and enables the
        // vector, provided that it is not zero.
        m_periodicInterval = interval;
    }
    m_interrupts->Register (CPcieIntrManager::kIntrPeriodicTimer, periodicInterrupt, this, immediate);
}

void CPcieAudioExtension::ResetPeriodicTimerInterrupt()
{
    m_interrupts->EnableVector (CPcieIntrManager::kIntrPeriodicTimer, false);
}

// ---- firmware command line ----

ZTK2Status CPcieAudioExtension::EnableCLI (bool enable)
{
    const CZTSpinLock held (m_registerLock);
    write (kAudioCLIEnable, enable);
    // Zero lengths mean that no command is waiting and no response is ready, so leftovers of an
    // earlier session are dropped.
    write (kAudioCLICommandLength, 0);
    write (kAudioCLIResponseLength, 0);
    return kZTK2OK;
}

ZTK2Status CPcieAudioExtension::SendCLICommand (const char* text)
{
    constexpr int maxPolls = 10;
    char command[128] = {};
    // Text beyond 127 characters is cut, which leaves at least one zero at the end of the array.
    const auto length = uint32_t (::strnlen (text, sizeof (command) - 1));
    std::memcpy (command, text, length);

    for (int poll = 0; poll < maxPolls; ++poll)
    {
        if (poll > 0)
            CZTOS::Sleep (10);
        const CZTSpinLock held (m_registerLock);
        // A length other than zero is a command the firmware has not taken yet. The lock is
        // released before the next poll sleeps, and ten polls wait 90 ms in all.
        if (read (kAudioCLICommandLength) != 0)
            continue;
        // Includes the word with the closing zero: a length of 4 sends two words, the second one
        // all zero. The longest text, 127, sends 32 words, exactly the array.
        for (uint32_t i = 0; i <= length / 4; ++i)
        {
            uint32_t word;
            std::memcpy (&word, command + 4 * i, sizeof (word));
            write (kAudioCLICommand + 4 * i, word);
        }
        // Written after the text, since this is what marks the command as present.
        write (kAudioCLICommandLength, length);
        return kZTK2OK;
    }
    ZTLOG (2, length);
    return kZTK2ErrDeviceOffline;
}

ZTK2Status CPcieAudioExtension::GetCLIResponse (char* text, uint32_t size)
{
    constexpr uint32_t maxResponse = 299;
    // Comes to 300 bytes: the last word read, number 74, fills bytes 296 to 299, and the closing
    // zero of a 299-byte response still fits.
    char response[maxResponse / 4 * 4 + 4] = {};
    {
        const CZTSpinLock held (m_registerLock);
        const uint32_t length =
            read (kAudioCLIEnable) != 0 ? std::min (read (kAudioCLIResponseLength), maxResponse) : 0;
        for (uint32_t i = 0; length > 0 && i <= length / 4; ++i)
        {
            const uint32_t word = read (kAudioCLIResponse + 4 * i);
            std::memcpy (response + 4 * i, &word, sizeof (word));
        }
        response[length] = 0;
        // Gives the response area back, so each response is delivered once.
        if (length > 0)
            write (kAudioCLIResponseLength, 0);
    }
    // Cuts the response to the caller's size and always ends it with a zero; without a response
    // the text is empty and the call still succeeds.
    std::snprintf (text, size, "%s", response);
    return kZTK2OK;
}

// ---- peers ----

ZTK2Status CPcieAudioExtension::RouteAudioToPeer (uint32_t route, IZTK2AudioExtension* peer,
                                                  uint32_t peerChannel)
{
    constexpr uint32_t bytesPerChannel = 512;
    if (! ZTASSERT_MESSAGE (peer, "No peer given."))
        return kZTK2ErrNullPointer;
    if (! ZTASSERT_MESSAGE (route < kMaxPeers && peerChannel < kMaxPeers, "No such peer route."))
        return kZTK2ErrInvalidArgument;
    if (! ZTASSERT_MESSAGE (ZTK2Models::Streams (peer->Type()), "The peer cannot be streamed to."))
        return kZTK2ErrUnsupportedDeviceType;

    // This is an address on the bus inside the other card's window, so the cards can exchange
    // audio without the host's memory. Peer channel 3 begins 1536 bytes into it. The peer is asked
    // before this object's lock is taken.
    const uint64_t target = peer->RegisterBusAddress() + kAudioPeerWindow + bytesPerChannel * peerChannel;
    const CZTSpinLock held (m_registerLock);
    write (kAudioPeerRoutes + 8 * route, uint32_t (target));
    write (kAudioPeerRoutes + 8 * route + 4, uint32_t (target >> 32));
    // Only noted here; the card starts using the route when EnablePeerToPeer writes the mask.
    m_peerRoutes |= 1u << route;
    return kZTK2OK;
}

void CPcieAudioExtension::ClearPeerToPeerAudioRoutings()
{
    const CZTSpinLock held (m_registerLock);
    // The target addresses stay in the registers, but no route is selected until RouteAudioToPeer
    // marks one again.
    m_peerRoutes = 0;
    write (kAudioPeerEnable, 0);
}

void CPcieAudioExtension::EnablePeerToPeer()
{
    const CZTSpinLock held (m_registerLock);
    write (kAudioPeerEnable, m_peerRoutes);
}

void CPcieAudioExtension::DisablePeerToPeer()
{
    const CZTSpinLock held (m_registerLock);
    // The mask in m_peerRoutes is kept, so EnablePeerToPeer brings back the same routes.
    write (kAudioPeerEnable, 0);
}

ZTK2Status CPcieAudioExtension::GetPeerLatency (uint32_t peer, uint64_t* latency)
{
    constexpr int maxReadings = 10;
    uint64_t* const pOutLatency = latency;
    if (! ZTASSERT (pOutLatency))
        return kZTK2ErrInvalidParameter;
    *latency = 0;
    if (peer >= kMaxPeers)
        return kZTK2ErrInvalidArgument;
    {
        const CZTSpinLock held (m_registerLock);
        write (kAudioPeerLatencyIndex, peer);
        write (kAudioPeerLatencyTrigger, 1);
        // The read makes sure that the trigger has reached the card before the waiting begins.
        read (kAudioPeerLatencyTrigger);
    }
    for (int i = 0; i < maxReadings; ++i)
    {
        // Sleeps without the lock, so audio threads can read the position between the readings. A
        // latency of zero means that no measurement is there yet.
        CZTOS::Sleep (1);
        const CZTSpinLock held (m_registerLock);
        // Needed because an unmapped card also reads as zero and would look like a measurement
        // still under way.
        if (m_base == nullptr)
            return kZTK2ErrDeviceOffline;
        *latency = read (kAudioPeerLatencies + 4 * peer);
        if (*latency != 0)
            return kZTK2OK;
    }
    ZTLOG (1, peer);
    return kZTK2ErrInvalidPeerLatency;
}
