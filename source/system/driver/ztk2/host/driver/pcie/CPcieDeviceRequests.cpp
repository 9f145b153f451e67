#include "driver/pcie/CPcieDevice.h"
#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x16
#define ZTLOG_FACILITY kZTK2FacPcieDevice

/** A raw request: 32-bit words in, 32-bit words out. */
struct CPcieDevice::Request
{
    const uint8_t* input;
    uint32_t inputSize;
    uint8_t* output;
    uint32_t capacity;
    uint32_t outputSize = 0;

    uint32_t word (uint32_t index) const
    {
        uint32_t value = 0;
        std::memcpy (&value, input + index * 4, sizeof (value));
        return value;
    }

    template <class Value>
    ZTK2Status reply (const Value& value)
    {
        std::memcpy (output, &value, sizeof (value));
        outputSize = sizeof (value);
        return kZTK2OK;
    }
};

struct CPcieDevice::RequestRow
{
    uint32_t number;
    uint32_t inputWords; // at least
    uint32_t outputSize; // at least
    ZTK2Status (CPcieDevice::*method) (Request&);
};

const CPcieDevice::RequestRow* CPcieDevice::findRequest (uint32_t number)
{
    static constexpr RequestRow rows[] = {
        { 0, 1, 4, &CPcieDevice::readRegister },
        { 1, 2, 0, &CPcieDevice::writeRegister },
        { 2, 1, 4, &CPcieDevice::createBuffer },
        { 3, 4, 0, &CPcieDevice::writeBuffer },
        { 4, 3, 0, &CPcieDevice::readBuffer },
        { 5, 1, 0, &CPcieDevice::destroyBuffer },
        { 6, 6, 0, &CPcieDevice::queueCommand },
        { 7, 4, 0, &CPcieDevice::queueCommandBuffer },
        { 8, 4, 0, &CPcieDevice::queueResponseBuffer },
        { 9, 2, 8, &CPcieDevice::busAddress },
        { 10, 1, 4, &CPcieDevice::bufferSize },
        { 11, 1, 0, &CPcieDevice::resetDSP },
        { 12, 0, 8, &CPcieDevice::refuseRequest },
        { 13, 0, sizeof (ZTK2DeviceInfo), &CPcieDevice::deviceInfo },
        { 15, 8, 12, &CPcieDevice::writeEEPROM },
        { 16, 0, 8, &CPcieDevice::barValue },
    };
    const auto* const found =
        std::find_if (std::begin (rows), std::end (rows),
                      [number] (const RequestRow& row) { return row.number == number; });
    return found != std::end (rows) ? found : nullptr;
}

ZTK2Status CPcieDevice::DeviceRequest (uint32_t number, const void* input, uint32_t inputSize, void* output,
                                       uint32_t& outputSize)
{
    Request request{ static_cast<const uint8_t*> (input), inputSize, static_cast<uint8_t*> (output),
                     std::exchange (outputSize, 0) };
    const RequestRow* const row = findRequest (number);
    if (row == nullptr)
    {
        ZTLOG (2, number, inputSize, request.capacity);
        return kZTK2ErrNotImplemented;
    }
    if (inputSize < row->inputWords * 4 || request.capacity < row->outputSize)
        return kZTK2ErrInvalidBuffer;
    const ZTK2Status status = (this->*row->method) (request);
    outputSize = request.outputSize;
    return status;
}

// ---- registers ----

namespace
{
constexpr uint32_t kRegisterAlias = 0x10000; // offsets from here on mean the same registers
constexpr uint32_t kMaxUserBufferSize = 0x3FFFF;
constexpr uint32_t kEEPROMCommand = 0x0013000A;
constexpr uint32_t kEEPROMResponse = 0x8009;
constexpr uint32_t kEEPROMTimeoutMs = 5000;

constexpr uint32_t registerOffset (uint32_t offset)
{
    return offset >= kRegisterAlias ? offset - kRegisterAlias : offset;
}
} // namespace

bool CPcieDevice::isReadableRegister (uint32_t offset) const
{
    return offset % 4 == 0 && offset <= 0xFFFF && offset < m_registerSpaceSize;
}

ZTK2Status CPcieDevice::readRegister (Request& request)
{
    const uint32_t offset = registerOffset (request.word (0));
    if (! isReadableRegister (offset))
        return kZTK2ErrInvalidArgument;
    const CZTLock held (m_registerLock);
    return request.reply (read (offset));
}

ZTK2Status CPcieDevice::writeRegister (Request& request)
{
    const uint32_t offset = registerOffset (request.word (0));
    if (! isReadableRegister (offset))
        return kZTK2ErrInvalidArgument;
    const CZTLock held (m_registerLock);
    write (offset, request.word (1));
    return kZTK2OK;
}

ZTK2Status CPcieDevice::barValue (Request& request) { return request.reply (m_barValue.load()); }

// ---- buffers that a program fills and sends itself ----

CZTRef<CMacDMABuffer> CPcieDevice::findBuffer (uint32_t id)
{
    const CZTLock held (m_bufferLock);
    const auto found = m_buffers.find (id);
    return found != m_buffers.end() ? found->second : nullptr;
}

ZTK2Status CPcieDevice::createBuffer (Request& request)
{
    const uint32_t size = request.word (0);
    if (size == 0 || size > kMaxUserBufferSize)
        return kZTK2ErrInvalidArgument;
    const auto buffer = CZTOS::AllocDMABuffer (size, CZTOS::kDMABufferForDevice, nullptr, DMAContext());
    if (buffer == nullptr)
        return kZTK2ErrInvalidArgument;
    const CZTLock held (m_bufferLock);
    m_buffers[++m_lastBufferID] = buffer;
    return request.reply (m_lastBufferID);
}

ZTK2Status CPcieDevice::writeBuffer (Request& request)
{
    constexpr uint32_t headerSize = 16;
    const auto buffer = findBuffer (request.word (0));
    const uint32_t offset = request.word (1);
    const uint32_t length = request.word (2);
    if (buffer == nullptr)
        return kZTK2ErrInvalidBuffer;
    if (offset >= buffer->Size() || request.inputSize - headerSize < length)
        return kZTK2ErrInvalidArgument;
    std::memcpy (buffer->VirtualAddr (offset), request.input + headerSize,
                 std::min (length, buffer->Size() - offset));
    return kZTK2OK;
}

ZTK2Status CPcieDevice::readBuffer (Request& request)
{
    const auto buffer = findBuffer (request.word (0));
    const uint32_t offset = request.word (1);
    if (buffer == nullptr)
        return kZTK2ErrInvalidBuffer;
    if (offset >= buffer->Size())
        return kZTK2ErrInvalidBufferOffset;
    request.outputSize = std::min ({ request.word (2), buffer->Size() - offset, request.capacity });
    std::memcpy (request.output, buffer->VirtualAddr (offset), request.outputSize);
    return kZTK2OK;
}

ZTK2Status CPcieDevice::destroyBuffer (Request& request)
{
    const uint32_t id = request.word (0);
    const CZTLock held (m_bufferLock);
    const bool isUserBuffer = id > 256; // the rings below belong to the DSPs
    return isUserBuffer && m_buffers.erase (id) > 0 ? kZTK2OK : kZTK2ErrInvalidArgument;
}

ZTK2Status CPcieDevice::busAddress (Request& request)
{
    const auto buffer = findBuffer (request.word (0));
    if (buffer == nullptr)
        return kZTK2ErrInvalidBuffer;
    if (request.word (1) >= buffer->Size())
        return kZTK2ErrInvalidArgument;
    return request.reply (buffer->BusAddr (request.word (1)));
}

ZTK2Status CPcieDevice::bufferSize (Request& request)
{
    const auto buffer = findBuffer (request.word (0));
    return buffer != nullptr ? request.reply (buffer->Size()) : kZTK2ErrInvalidBuffer;
}

// ---- what a program puts on the rings itself ----

ZTK2Status CPcieDevice::queueCommand (Request& request)
{
    IZTK2DSP* const dsp = DSP (request.word (0));
    const uint32_t length = request.word (2);
    if (dsp == nullptr || length >= 0x10000)
        return kZTK2ErrInvalidArgument;
    return dsp->SendCommand (request.word (1) << 16 | length, request.word (3), request.word (4),
                             request.word (5));
}

/** {DSP, buffer, bytes, offset}: null when there is no such range. */
CDMADescriptor* CPcieDevice::describeBuffer (const Request& request)
{
    const auto buffer = findBuffer (request.word (1));
    return buffer != nullptr
               ? CDMADescriptor::AllocForRange (buffer.get(), request.word (3), (request.word (2) + 3) / 4)
               : nullptr;
}

ZTK2Status CPcieDevice::queueCommandBuffer (Request& request)
{
    IZTK2DSP* const dsp = DSP (request.word (0));
    const CZTDescriptorList commands (describeBuffer (request));
    if (dsp == nullptr || ! commands)
        return kZTK2ErrInvalidBuffer;
    return dsp->QueueDescriptors (commands.get(), nullptr);
}

ZTK2Status CPcieDevice::queueResponseBuffer (Request& request)
{
    IZTK2DSP* const dsp = DSP (request.word (0));
    const CZTDescriptorList responses (describeBuffer (request));
    if (dsp == nullptr || ! responses)
        return kZTK2ErrInvalidArgument;
    return dsp->QueueDescriptors (nullptr, responses.get());
}

ZTK2Status CPcieDevice::resetDSP (Request& request)
{
    IZTK2DSP* const dsp = DSP (request.word (0));
    if (dsp == nullptr)
        return kZTK2ErrInvalidArgument;
    dsp->ResetDSP();
    return kZTK2OK;
}

ZTK2Status CPcieDevice::refuseRequest (Request&) { return kZTK2ErrNotImplemented; }

ZTK2Status CPcieDevice::deviceInfo (Request& request)
{
    const ZTK2Status status = GetDeviceInfo (request.output, sizeof (ZTK2DeviceInfo));
    request.outputSize = ZTSUCCEEDED (status) ? sizeof (ZTK2DeviceInfo) : 0;
    return status;
}

ZTK2Status CPcieDevice::writeEEPROM (Request& request)
{
    constexpr uint32_t commandWords = 10, responseWords = 4;
    struct Reply
    {
        ZTK2Status status;
        uint32_t words[2];
    };

    IZTK2DSP* const dsp = DSP (0);
    const auto buffer = CZTOS::AllocDMABuffer ((commandWords + responseWords) * 4, CZTOS::kDMABufferForDevice,
                                               nullptr, DMAContext());
    if (dsp == nullptr || buffer == nullptr)
        return kZTK2ErrEEPROM;
    buffer->Words()[0] = kEEPROMCommand;
    std::memcpy (buffer->Words (1), request.input, 8 * 4);

    CMacEvent answered;
    const CZTDescriptorList commands (CDMADescriptor::AllocForRange (buffer.get(), 0, commandWords));
    const CZTDescriptorList responses (
        CDMADescriptor::AllocForRange (buffer.get(), commandWords * 4, responseWords));
    if (! commands || ! responses)
        return kZTK2ErrNotEnoughMem;
    responses->SetCallback ([] (void* event, ZTK2Status) { static_cast<CMacEvent*> (event)->Signal(); },
                            &answered);

    ZTK2Status status = dsp->QueueDescriptors (commands.get(), responses.get());
    if (ZTSUCCEEDED (status) && answered.Wait (kEEPROMTimeoutMs) != 0)
    {
        ZTASSERT (0);
        status = kZTK2ErrEEPROM;
    }
    responses->DetachCallback();
    const volatile uint32_t* const answer = buffer->Words (commandWords);
    if (ZTSUCCEEDED (status) && (answer[0] >> 16 != kEEPROMResponse || answer[1] != 0))
        status = kZTK2ErrEEPROM;
    request.reply (Reply{ status, { answer[1], answer[2] } });
    return status;
}
