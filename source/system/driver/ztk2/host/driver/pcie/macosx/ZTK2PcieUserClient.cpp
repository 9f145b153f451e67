#include "driver/pcie/macosx/ZTK2PcieUserClient.h"

#include <algorithm>
#include <cstring>

#define ZTLOG_FILE 0x34
#define ZTLOG_FACILITY kZTK2FacPcieService

bool com_zentra_driver_ZTK2PcieUserClient::start (IOService* provider)
{
    auto* const card = dynamic_cast<com_zentra_driver_ZTK2Pcie2*> (provider);
    if (card == nullptr)
        return false;
    m_pProvider = std::static_pointer_cast<com_zentra_driver_ZTK2Pcie2> (card->shared_from_this());
    return IOUserClient::start (provider);
}

const IOUserClient::ExternalMethod*
com_zentra_driver_ZTK2PcieUserClient::getMethodForSelector (uint32_t selector)
{
    using Client = com_zentra_driver_ZTK2PcieUserClient;
    static constexpr ExternalMethod methods[] = {
        { 0,
          [] (IOUserClient& client, const void*, size_t, void*, size_t& outputSize)
          {
              outputSize = 0;
              return static_cast<Client&> (client)._openUserClient();
          } },
        { 1,
          [] (IOUserClient& client, const void*, size_t, void*, size_t& outputSize)
          {
              outputSize = 0;
              return static_cast<Client&> (client)._closeUserClient();
          } },
        { 2, [] (IOUserClient& client, const void* input, size_t inputSize, void* output, size_t& outputSize)
          { return static_cast<Client&> (client)._ioctl (input, inputSize, output, outputSize); } },
    };
    constexpr uint32_t lastSelector = 188;
    if (selector < std::size (methods))
        return &methods[selector];
    ZTLOG (3, 0, selector, lastSelector);
    return nullptr;
}

IOReturn com_zentra_driver_ZTK2PcieUserClient::_openUserClient()
{
    if (m_pProvider == nullptr || isInactive())
        return kIOReturnNotAttached;
    return m_pProvider->open (this) ? kIOReturnSuccess : kIOReturnExclusiveAccess;
}

IOReturn com_zentra_driver_ZTK2PcieUserClient::_closeUserClient()
{
    if (m_pProvider == nullptr)
        return kIOReturnNotAttached;
    const bool wasOpen = m_pProvider->isOpen (this);
    m_pProvider->close (this);
    if (! wasOpen)
        ZTLOG (4, 0);
    return wasOpen ? kIOReturnSuccess : kIOReturnNotOpen;
}

IOReturn com_zentra_driver_ZTK2PcieUserClient::clientClose()
{
    _closeUserClient();
    if (! terminate())
        ZTLOG (4, 0);
    return kIOReturnSuccess;
}

IOReturn com_zentra_driver_ZTK2PcieUserClient::_ioctl (const void* input, size_t inputSize, void* output,
                                                       size_t& outputSize)
{
    uint32_t code = 0;
    std::memcpy (&code, input, std::min (inputSize, sizeof (code)));
    auto length = uint32_t (std::exchange (outputSize, 0));
    ZTLOG (3, code, inputSize, length);
    if (inputSize < sizeof (code))
        return kIOReturnBadArgument;

    const CZTRef<CPcieDevice> device = m_pProvider->Device(); // the card may go meanwhile
    if (device == nullptr)
        return kIOReturnNoDevice;
    const ZTK2Status status =
        device->DeviceRequest (code, static_cast<const uint8_t*> (input) + sizeof (code),
                               uint32_t (inputSize - sizeof (code)), output, length);
    outputSize = length;
    return ZTSUCCEEDED (status) ? kIOReturnSuccess : kIOReturnBadArgument;
}
