/*
 * Sends large blocks such as firmware to the first DSP and turns its answer into a status; it also
 * announces the computer to the DSPs and exchanges the global logger. A block travels as a chain
 * of two descriptors, header and payload, while a third receives the answer into the same small
 * buffer that holds the header. The calling thread sleeps until that answer arrives or the time
 * budget is used up. Blocks are refused until SetConnected has been called with true; Initialize
 * alone is not enough.
 */
#include "driver/common/CZTK2Device.h"

#include <algorithm>

#define ZTLOG_FILE 0x14
#define ZTLOG_FACILITY kZTK2FacPcieDevice

namespace
{
constexpr uint32_t kCmdConnect = 0x00230002;
constexpr uint32_t kCmdDateAndTime = 0x00100002;
// The lower half is empty, unlike in the two commands above, because _sendBlock puts the word
// count there.
constexpr uint32_t kBlockFirmware = 0x00120000;
constexpr uint32_t kBlockFirmwareResponse = 0x80040000;
constexpr uint32_t kFirmwareBudgetMs = 150000;

constexpr uint32_t kLongHeader = 0x40000000; // the length follows in a word of its own
constexpr uint32_t kLongHeaderFrom = 262140; // payload bytes
constexpr uint32_t kResponseWords = 4;
constexpr uint32_t kSliceMs = 10000;

/** What the DSP says to a block. */
ZTK2Status judgeResponse (const volatile uint32_t* response, uint32_t responseCode)
{
    // Only the upper halves are compared; the lower half of the first response word is left out of
    // the judgement.
    if (response[0] >> 16 != responseCode >> 16)
        return kZTK2ErrDSPCommunication;
    const uint32_t verdict = response[1];
    switch (verdict)
    {
        case 0:
            return kZTK2OK;
        case 0xF0010001:
            return kZTK2ErrBlockRefused;
        case 0xF0010002:
            return kZTK2ErrBlockRejected;
        case 0xF0010006:
            return kZTK2ErrInvalidFirmware;
        case 0xF0010007:
            // The third response word tells which of the two flash writes failed.
            return response[2] == 1 ? kZTK2ErrFPGAFlashWrite : kZTK2ErrFlashWrite;
        case 0xF0010011:
            return kZTK2ErrFirmwareRefused;
        case 0xF0010012:
            return kZTK2ErrFirmwareTooOld;
        case 0xF0010013:
            return kZTK2ErrFirmwareTooNew;
        default:
            return verdict >> 16 == 0xF002 ? kZTK2ErrDSPProtocol : kZTK2ErrDSPCommunication;
    }
}

/** Waits until it has said that. */
ZTK2Status awaitResponse (CMacEvent& answered, const CDMADescriptor& descriptor,
                          const volatile uint32_t* response, uint32_t responseCode, uint32_t budgetMs)
{
    // The wait is cut into slices so that the response memory is looked at every 10 seconds even
    // if no signal came. The firmware budget of 150000 ms makes 15 slices.
    while (budgetMs > 0)
    {
        const bool woken = answered.Wait (kSliceMs) == 0;
        // The response is read through a volatile pointer because the DSP changes it behind the
        // compiler's back.
        if (woken || response[0] >> 16 == responseCode >> 16)
            return ZTFAILED (descriptor.Status()) ? descriptor.Status()
                                                  : judgeResponse (response, responseCode);
        // Taking the smaller value keeps the unsigned budget from wrapping below zero in the last
        // slice.
        budgetMs -= std::min (budgetMs, kSliceMs);
    }
    return kZTK2ErrDeviceTimedOut;
}
} // namespace

CZTK2Device::CZTK2Device (std::shared_ptr<IOPCIDevice> dmaContext, bool diagnosticMode)
    : m_dmaContext (std::move (dmaContext)), m_diagMode (diagnosticMode)
{
    ZTASSERT (nullptr != m_dmaContext);
}

CZTK2Device::~CZTK2Device() = default;

ZTK2Status CZTK2Device::Initialize()
{
    m_online = true;
    return kZTK2OK;
}

ZTK2Status CZTK2Device::QueryInterface (ZTK2DeviceInterface, CZTK2Object** result)
{
    *result = nullptr;
    return kZTK2ErrInvalidInterface;
}

ZTK2Status CZTK2Device::LoadFirmware (CMacDMABuffer* buffer, uint32_t offset, uint32_t length)
{
    // From here on the loader runs on the DSP, whatever becomes of the transfer: a hard reset has to go
    // through it.
    m_firmwareLoaded = true;
    return _sendBlock (kBlockFirmware, kBlockFirmwareResponse, buffer, offset, length, kFirmwareBudgetMs);
}

ZTK2Status CZTK2Device::_sendBlock (uint32_t command, uint32_t responseCode, CMacDMABuffer* buffer,
                                    uint32_t offset, uint32_t length, uint32_t budgetMs)
{
    IZTK2DSP* const dsp = DSP (0);
    if (NumDSPs() == 0 || dsp == nullptr)
        return kZTK2ErrBrokenDSP;
    if (! m_connected)
        return kZTK2ErrDeviceOffline;

    if (offset % 4 != 0)
        return kZTK2ErrInvalidBufferOffset;

    // A payload that is no whole number of words is sent up to the end of its last one: buffers are whole
    // pages.
    const uint32_t payloadWords = (length + 3) / 4;
    // 262140 bytes are 65535 words. With a header word that makes 65536, one more than the lower
    // 16 bits of the command can count, so the length moves to a second word and counts both
    // header words: 65537.
    const bool isLong = length >= kLongHeaderFrom;
    const uint32_t headerWords = isLong ? 2 : 1;

    // The header comes first and the four response words right behind it. Being declared before
    // the descriptors that point into it, the buffer is released after them.
    const auto header = CZTOS::AllocDMABuffer ((headerWords + kResponseWords) * 4, CZTOS::kDMABufferForDevice,
                                               nullptr, DMAContext());
    if (header == nullptr)
        return kZTK2ErrNotEnoughMem;
    uint32_t* const words = header->Words();
    if (isLong)
    {
        words[0] = command | kLongHeader;
        words[1] = payloadWords + headerWords;
    }
    else
    {
        words[0] = command | (payloadWords + headerWords);
    }
    volatile uint32_t* const response = words + headerWords;

    CMacEvent answered;
    const CZTDescriptorList responseDescriptor (
        CDMADescriptor::AllocForRange (header.get(), headerWords * 4, kResponseWords));
    const CZTDescriptorList commands (
        CDMADescriptor::Join (CDMADescriptor::AllocForRange (header.get(), 0, headerWords),
                              CDMADescriptor::AllocForRange (buffer, offset, payloadWords)));
    // A payload without a second descriptor in the chain means that its allocation failed; only
    // the header would go out. An empty payload needs no second one.
    if (! responseDescriptor || ! commands || (payloadWords > 0 && commands->Next() == nullptr))
        return kZTK2ErrNotEnoughMem;
    responseDescriptor->SetCallback (
        [] (void* event, ZTK2Status) { static_cast<CMacEvent*> (event)->Signal(); }, &answered);

    ZTK2Status status = dsp->QueueDescriptors (commands.get(), responseDescriptor.get());
    if (ZTSUCCEEDED (status))
        status = awaitResponse (answered, *responseDescriptor.get(), response, responseCode, budgetMs);
    // The callback signals an event on this stack frame, so it has to be detached before the
    // function returns, whatever the outcome.
    responseDescriptor->DetachCallback();
    if (status == kZTK2ErrDeviceTimedOut)
        responseDescriptor->Invalidate();

    ZTLOG (3, status, response[0], response[1], response[2]);
    ZTASSERT (ZTSUCCEEDED (status));
    return status;
}

void CZTK2Device::_connectToDsps (bool sendConnect, bool argument)
{
    if (m_diagMode || NumDSPs() == 0)
        return;
    // Connect goes only to DSPs that report the property for it, whereas the time below goes to
    // the first DSP in either case.
    for (uint32_t i = 0; sendConnect && i < NumDSPs(); ++i)
        if (IZTK2DSP* const dsp = DSP (i); dsp != nullptr && dsp->Property (kDSPTakesConnect) != 0)
            dsp->SendCommand (kCmdConnect, argument ? 1 : 0);
    if (IZTK2DSP* const first = DSP (0))
        first->SendCommand (kCmdDateAndTime, dayAndTime (CZTOS::GetCurrentDate()));
}

uint32_t CZTK2Device::dayAndTime (uint32_t secondsSince2007)
{
    constexpr uint32_t day = 86400;
    // A day has 1440 minutes, which fit below 4096, so the two parts never overlap. 90061 seconds
    // are one day and 61 minutes: 4096 + 61 = 0x103D.
    return secondsSince2007 / day * 4096 + secondsSince2007 % day / 60;
}

uint32_t CZTK2Device::_deviceTypeFromFPGAVersion (uint32_t version)
{
    // The new format keeps the type in bits 24 to 30, the old one in the top four: 0x12000020
    // gives 0x12, and 0x30000000 gives 3.
    return _isFPGAVersionNewFormat (version) ? version >> 24 & 0x7F : version >> 28;
}

void CZTK2Device::ChangeLogger (CZTLogger* logger)
{
    const CZTLock held (m_mutex);
    if (logger == nullptr || logger == g_pLogger)
        return;
    ZTLOG (3, 0);
    ZTASSERT (m_pOldLogger == nullptr);
    // This reference is the one g_pLogger will own. The reference it had on the previous logger
    // passes to m_pOldLogger without a further AddRef.
    logger->AddRef();
    // The previous logger stays alive until DeleteOldLoggerData, so a caller that fetched the
    // global pointer before the exchange can finish with it.
    m_pOldLogger = CZTRef<CZTLogger>::adopt (std::exchange (g_pLogger, logger));
    if (m_pOldLogger != nullptr)
        logger->MergeLogEntries (*m_pOldLogger);
    ZTLOG (3, 1);
}

void CZTK2Device::DeleteOldLoggerData()
{
    const CZTLock held (m_mutex);
    m_pOldLogger = nullptr;
}
