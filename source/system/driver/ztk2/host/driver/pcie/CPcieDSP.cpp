#include "driver/pcie/CPcieDSP.h"

#include "driver/pcie/CPcieDevice.h"
#include "driver/pcie/PcieRegisters.h"
#include <cstring>

#define ZTLOG_FILE 0x12
#define ZTLOG_FACILITY kZTK2FacPcieDSP

namespace
{
constexpr uint32_t kNumVectors = CPcieIntrManager::kIntrPerDSP;

/** What a 32-bit property reads from the DSP's window. */
struct PropertyRegister
{
    ZTK2DSPProperty property;
    uint32_t offset;
};
constexpr PropertyRegister propertyRegisters[] = {
    { kDSPMeasuredLoad, kDSPRegMeasuredLoad },
    { kDSPArchitecture, kDSPRegArchitecture },
    { kDSPFault, kDSPRegFault },
    { kDSPWatchdog, kDSPRegWatchdog },
    { kDSPTakesConnect, kDSPRegTakesConnect },
    { kDSPPing, kDSPRegStatus },
};

/** In the order of ZTK2DSPMemoryMap. */
constexpr uint32_t memoryMapRegisters[] = { kDSPRegCodeSize,  kDSPRegPMSize,      kDSPRegDMSize,
                                            kDSPRegSDRAMSize, kDSPRegCodeStart,   kDSPRegPMStart,
                                            kDSPRegDMStart,   kDSPRegSDRAMStart,  kDSPRegPMScratch,
                                            kDSPRegDMScratch, kDSPRegSDRAMScratch };

constexpr uint32_t kErrorEvent1 = 7;
constexpr uint32_t kErrorEvent2 = 8;

/** Turns a hardware message into what the host reads; false for codes that say nothing to it. */
bool translate (uint32_t code, uint32_t value, DSPMessage& message)
{
    message = {};
    if (code == kErrorEvent1 || code == kErrorEvent2)
    {
        message.type = code;
        return true;
    }
    if (code >> 16 == 0xF002)
    {
        message.type = DSPMessage::kProtocolError;
        message.value1 = code;
        message.value2 = value;
        return true;
    }
    if (code >> 16 != 0xF001)
        return false;

    const auto withValues = [&] (uint32_t type, uint32_t value1, uint32_t value2)
    {
        message.type = type;
        message.value1 = value1;
        message.value2 = value2;
        return true;
    };
    switch (code & 0xFFFF)
    {
        case 1:
            return withValues (3, 0, 0);
        case 2:
            return withValues (4, 0, 0);
        case 3:
            return withValues (2, value, 0);
        case 4:
            return withValues (1, 0, 0);
        case 5:
        case 12:
        case 13:
            return withValues (0, code, value);
        case 7:
        case 8:
        case 9:
            return withValues (DSPMessage::kFlashWriteFailed, code, value);
        case 17:
            return withValues (11, 0, 0);
        default:
            return false;
    }
}
} // namespace

ZTK2Status CPcieDSP::Initialize (uint32_t index, CPcieIntrManager* interrupts, CPcieDevice* device,
                                 const CPcieDSP* neighbour)
{
    if (neighbour != nullptr)
        m_pauses = neighbour->m_pauses;
    m_index = index;
    m_device = device;
    m_interrupts = CZTRef<CPcieIntrManager> (interrupts);

    const uint32_t first = kNumVectors * index;
    IOPCIDevice* const context = device->DMAContext();
    if (ZTFAILED (m_commandRing.Initialize (interrupts, first + CPcieIntrManager::kIntrCommandRing,
                                            CPcieRingBuffer::kCommand, context))
        || ZTFAILED (m_responseRing.Initialize (interrupts, first + CPcieIntrManager::kIntrResponseRing,
                                                CPcieRingBuffer::kResponse, context)))
        return kZTK2ErrNotEnoughMem;

    interrupts->Register (first + CPcieIntrManager::kIntrMessageFIFO, messageCallback, this, false);
    interrupts->Register (first + CPcieIntrManager::kIntrError1, errorCallback, this, false);
    interrupts->Register (first + CPcieIntrManager::kIntrError2, errorCallback, this, false);
    interrupts->Register (first + CPcieIntrManager::kIntrCommandRing, ringCallback, this, false);
    interrupts->Register (first + CPcieIntrManager::kIntrResponseRing, ringCallback, this, false);
    for (const uint32_t vector :
         { CPcieIntrManager::kIntrMessageFIFO, CPcieIntrManager::kIntrError1, CPcieIntrManager::kIntrError2 })
        interrupts->EnableVector (first + vector, true);
    return kZTK2OK;
}

CPcieDSP::~CPcieDSP()
{
    if (m_interrupts == nullptr)
        return;
    const uint32_t first = kNumVectors * m_index;
    m_interrupts->Unregister (first + CPcieIntrManager::kIntrMessageFIFO, messageCallback);
    m_interrupts->Unregister (first + CPcieIntrManager::kIntrError1, errorCallback);
    m_interrupts->Unregister (first + CPcieIntrManager::kIntrError2, errorCallback);
    m_interrupts->Unregister (first + CPcieIntrManager::kIntrCommandRing, ringCallback);
    m_interrupts->Unregister (first + CPcieIntrManager::kIntrResponseRing, ringCallback);
    abandonPending (kZTK2ErrUnplugged);
}

IZTK2Device* CPcieDSP::Device() const { return m_device; }

ZTK2Status CPcieDSP::ProgramRegisters (volatile uint32_t* bar)
{
    volatile uint32_t* const block = bar + PcieDSPBase (m_index) / 4;
    m_block = block;

    PcieCardInfo card;
    if (! m_device->GetCapabilities (card))
    {
        ZTASSERT (ZTSUCCEEDED (kZTK2ErrDeviceOffline));
        return kZTK2ErrDeviceOffline;
    }
    if (card.revision == 1 && ! m_diagMode && ZTFAILED (_waitFor469ToStart()))
        return kZTK2ErrBrokenDSP;

    m_state = (ReadStatus() & 0x7F) != 0 ? kDSPFailedDiagnostics : kDSPEnabled;

    const CZTLock held (m_queueLock);
    m_rings = bar + PcieRingBase (m_index) / 4;
    const ZTK2Status status = programRings();
    if (ZTSUCCEEDED (status))
    {
        const CZTLock messagesHeld (m_messageLock);
        m_fifoIndex = 0;
    }
    return status;
}

/** With the queue lock held. */
ZTK2Status CPcieDSP::programRings()
{
    abandonPending (kZTK2ErrDeviceOffline);
    ZTK2Status status = m_commandRing.ProgramRegisters (m_rings);
    if (ZTSUCCEEDED (status))
        status = m_responseRing.ProgramRegisters (m_rings + kRingResponse / 4);
    if (ZTSUCCEEDED (status))
        m_interrupts->EnableDMA (m_index);
    else
        ZTLOG (1, m_index, status);
    return status;
}

ZTK2Status CPcieDSP::_waitFor469ToStart()
{
    const int maxTries = m_index == 0 ? 100 : 10;
    const auto started = [] (uint32_t word) { return word != 0 && word != kDSPNotStarted; };

    uint32_t word = readBlock (kDSPRegStartUp);
    for (int i = 0; i < maxTries && ! started (word); ++i)
    {
        CZTOS::Sleep (300);
        word = readBlock (kDSPRegStartUp);
    }
    if (! started (word))
        ZTLOG (1, m_index, word);
    return word != 0xFFFFFFFF && (word & 1) != 0 ? kZTK2OK : kZTK2ErrBrokenDSP;
}

void CPcieDSP::UnmapHardware()
{
    const CZTLock held (m_queueLock);
    m_commandRing.UnmapHardware();
    m_responseRing.UnmapHardware();
    m_rings = nullptr;
    m_block = nullptr;
    abandonPending (kZTK2ErrUnplugged);
}

void CPcieDSP::ResetDSP()
{
    const CZTLock held (m_queueLock);
    m_interrupts->ResetDMAEngine (m_index);
    abandonPending (kZTK2ErrStreamCorrupt);
    if (m_rings != nullptr)
        programRings();
}

ZTK2Status CPcieDSP::QueueDescriptors (CDMADescriptor* commands, CDMADescriptor* responses)
{
    const CZTLock held (m_queueLock);
    if (m_rings == nullptr)
        return kZTK2ErrUnplugged;
    m_responseRing.QueueDescriptors (responses);
    m_commandRing.QueueDescriptors (commands);
    serviceRings();
    return kZTK2OK;
}

void CPcieDSP::ServiceQueues()
{
    const CZTLock held (m_queueLock);
    serviceRings();
}

/** The room for an answer is on its ring before the command that it answers; commands complete before
    answers. */
void CPcieDSP::serviceRings()
{
    CDMADescriptor* const responses = m_responseRing.Service();
    CDMADescriptor* const commands = m_commandRing.Service();
    m_pauses->note (m_index, commands != nullptr, m_commandRing.HasPending());
    complete (commands, kZTK2OK);
    complete (responses, kZTK2OK);
}

void CPcieDSP::abandonPending (ZTK2Status status)
{
    complete (m_commandRing.TakeAll(), status);
    complete (m_responseRing.TakeAll(), status);
    m_pauses->note (m_index, true, false);
}

void CPcieDSP::complete (CDMADescriptor* finished, ZTK2Status status)
{
    while (finished != nullptr)
    {
        CDMADescriptor* const next = finished->HwNext();
        finished->Complete (status);
        finished->RemoveRef();
        finished = next;
    }
}

void CPcieDSP::ringCallback (void* context, uint32_t) { static_cast<CPcieDSP*> (context)->ServiceQueues(); }
void CPcieDSP::messageCallback (void* context, uint32_t)
{
    static_cast<CPcieDSP*> (context)->_serviceMessageFIFO();
}

void CPcieDSP::errorCallback (void* context, uint32_t index)
{
    auto& dsp = *static_cast<CPcieDSP*> (context);
    HardwareMessage message{};
    switch (index % kNumVectors)
    {
        case CPcieIntrManager::kIntrError1:
            message.words[2] = kErrorEvent1;
            break;
        case CPcieIntrManager::kIntrError2:
            message.words[2] = kErrorEvent2;
            break;
        default:
            ZTASSERT_MESSAGE (false, "Unrecognized error vector.");
            return;
    }
    ZTLOG (1, dsp.m_index, message.words[2]);

    const CZTLock held (dsp.m_messageLock);
    if (dsp.m_numMessages < DSP_MSG_BUFFER_SIZE)
        dsp.appendMessage (message);
    else
        ZTLOG (1, dsp.m_index, dsp.m_numMessages); // dropped: nobody reads
}

/** With the message lock held and room in the buffer. */
void CPcieDSP::appendMessage (const HardwareMessage& message)
{
    m_messages[m_messageWritePosition] = message;
    m_messageWritePosition = (m_messageWritePosition + 1) % DSP_MSG_BUFFER_SIZE;
    ++m_numMessages;
}

void CPcieDSP::_serviceMessageFIFO()
{
    const CZTLock held (m_messageLock);
    if (m_block == nullptr)
        return;
    uint32_t writeIndex = readBlock (kDSPRegMessageIndex);
    if (writeIndex >= kNumFIFOMessages)
        writeIndex = m_fifoIndex;
    while (m_numMessages < DSP_MSG_BUFFER_SIZE && m_fifoIndex != writeIndex)
    {
        HardwareMessage message;
        for (uint32_t i = 0; i < kFIFOMessageWords; ++i)
            message.words[i] = readBlock (kDSPRegMessages + (m_fifoIndex * kFIFOMessageWords + i) * 4);
        appendMessage (message);
        m_fifoIndex = (m_fifoIndex + 1) % kNumFIFOMessages;
    }
}

uint32_t CPcieDSP::NumPendingMessages()
{
    const CZTLock held (m_messageLock);
    return m_numMessages;
}

uint32_t CPcieDSP::ReadMessages (DSPMessage* messages, uint32_t maxCount)
{
    // Whatever the full buffer left in the card can come over now.
    _serviceMessageFIFO();

    const CZTLock held (m_messageLock);
    uint32_t delivered = 0;
    while (m_numMessages > 0 && delivered < maxCount)
    {
        const uint32_t index =
            (m_messageWritePosition + DSP_MSG_BUFFER_SIZE - m_numMessages) % DSP_MSG_BUFFER_SIZE;
        const uint32_t* const words = m_messages[index].words;
        --m_numMessages;
        DSPMessage& message = messages[delivered];
        if (! translate (words[2], words[3], message))
            continue;
        std::memcpy (&message.header, words, sizeof (message.header));
        ++delivered;
    }
    return delivered;
}

uint32_t CPcieDSP::readBlock (uint32_t offset) const
{
    volatile uint32_t* const block = m_block;
    return block != nullptr ? CZTOS::ReadReg (block + offset / 4) : 0;
}

uint32_t CPcieDSP::ReadStatus() const { return readBlock (kDSPRegStatus); }

uint32_t CPcieDSP::PropertySize (ZTK2DSPProperty property) const
{
    switch (property)
    {
        case kDSPMeasuredLoad:
        case kDSPArchitecture:
        case kDSPState:
        case kDSPStatusBits:
        case kDSPReserved:
        case kDSPFault:
        case kDSPWatchdog:
            return sizeof (uint32_t);
        case kDSPMemoryMap:
            return sizeof (ZTK2DSPMemoryMap);
        default:
            return 0;
    }
}

ZTK2Status CPcieDSP::GetProperty (ZTK2DSPProperty property, void* buffer, uint32_t size)
{
    const auto answer = [buffer, size] (const auto& value)
    {
        if (size < sizeof (value))
            return kZTK2ErrInvalidArgument;
        std::memcpy (buffer, &value, sizeof (value));
        return kZTK2OK;
    };

    if (property == kDSPCommandRing)
        return answer (reinterpret_cast<uint64_t> (m_commandRing.Memory()));
    if (property == kDSPResponseRing)
        return answer (reinterpret_cast<uint64_t> (m_responseRing.Memory()));
    if (m_block == nullptr)
        return kZTK2ErrDSPRemoved;

    switch (property)
    {
        case kDSPState:
            return answer (m_state.load());
        case kDSPStatusBits:
            return answer (ReadStatus() & 0x7F);
        case kDSPReserved:
            return answer (uint32_t (0));
        case kDSPMemoryMap:
        {
            uint32_t map[std::size (memoryMapRegisters)];
            for (size_t i = 0; i < std::size (map); ++i)
                map[i] = readBlock (memoryMapRegisters[i]);
            return answer (map);
        }
        default:
            break;
    }
    for (const PropertyRegister& entry : propertyRegisters)
        if (entry.property == property)
            return answer (readBlock (entry.offset));
    return kZTK2ErrInvalidParameter;
}
