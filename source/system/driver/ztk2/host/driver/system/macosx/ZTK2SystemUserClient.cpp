#include "driver/system/macosx/ZTK2SystemUserClient.h"

#include <array>

#define ZTLOG_FILE 0x30
#define ZTLOG_FACILITY kZTK2FacSystemClient

namespace
{
constexpr uint32_t kFirstSystemSelector = 100;
constexpr uint32_t kFirstSystemIndex =
    4; // where the system methods start in the table, under their older numbers
constexpr uint32_t kTableSize = 90;
constexpr uint32_t kLastSelector = 188;
} // namespace

com_zentra_driver_ZTK2SystemUserClient::com_zentra_driver_ZTK2SystemUserClient()
{
    static std::atomic<uint32_t> numClients{ 0 };
    m_number = ++numClients;
}

com_zentra_driver_ZTK2SystemUserClient::~com_zentra_driver_ZTK2SystemUserClient() = default;

bool com_zentra_driver_ZTK2SystemUserClient::start (IOService* provider)
{
    auto* const system = dynamic_cast<com_zentra_driver_ZTK2System*> (provider);
    if (system == nullptr)
        return false;
    m_pProvider = std::static_pointer_cast<com_zentra_driver_ZTK2System> (system->shared_from_this());
    return IOUserClient::start (provider);
}

/** The table: scalar methods 0 and 1, the two device calls, then everything that the messenger serves. */
struct com_zentra_driver_ZTK2SystemUserClient::Methods
{
    using Client = com_zentra_driver_ZTK2SystemUserClient;

    template <uint32_t selector>
    static IOReturn call (IOUserClient& client, const void* input, size_t inputSize, void* output,
                          size_t& outputSize)
    {
        auto& self = static_cast<Client&> (client);
        if constexpr (selector == kZTK2SelOpen || selector == kZTK2SelClose)
        {
            outputSize = 0;
            return selector == kZTK2SelOpen ? self._openUserClient() : self._closeUserClient();
        }
        else if constexpr (selector == kZTK2SelPcieIoctl)
            return self._pcieIoctl (input, inputSize, output, outputSize);
        else if constexpr (selector == kZTK2SelFirewireIoctl)
            return self._firewireIoctl (input, inputSize, outputSize);
        else if constexpr (selector == kZTK2SelSetNotificationParams)
            return self.setNotificationParams (input, inputSize, outputSize);
        else
            return self.systemMethod (selector, input, inputSize, output, outputSize);
    }

    /** Entry i serves selector i, and for the system methods the selectors from 100 on. */
    template <size_t... i>
    static constexpr std::array<ExternalMethod, sizeof...(i)> makeTable (std::index_sequence<i...>)
    {
        return { { { selectorOf (i), &call<selectorOf (i)> }... } };
    }

    static constexpr uint32_t selectorOf (uint32_t index)
    {
        return index < kFirstSystemIndex ? index : index - kFirstSystemIndex + kFirstSystemSelector;
    }
};

const IOUserClient::ExternalMethod*
com_zentra_driver_ZTK2SystemUserClient::getMethodForSelector (uint32_t selector)
{
    static constexpr auto table = Methods::makeTable (std::make_index_sequence<kTableSize>());
    const uint32_t index =
        selector < kFirstSystemSelector ? selector : selector - kFirstSystemSelector + kFirstSystemIndex;
    const bool served =
        selector <= kLastSelector && index < kTableSize
        && (index < kFirstSystemIndex || table[index].selector == kZTK2SelSetNotificationParams
            || CMessenger::FindOperation (table[index].selector) != nullptr);
    if (served)
        return &table[index];
    ZTLOG (2, m_number, selector, kLastSelector);
    return nullptr;
}

// ---- opening and closing ----

IOReturn com_zentra_driver_ZTK2SystemUserClient::_openUserClient()
{
    ZTLOG (4, m_number);
    const CZTLock held (m_lock);
    if (m_pProvider == nullptr || m_closed || isInactive())
        return kIOReturnNotAttached;
    if (! m_pProvider->open (this))
        return kIOReturnExclusiveAccess;
    if (m_pMessenger == nullptr)
        m_pMessenger = m_pProvider->Messenger();
    if (m_pMessenger == nullptr)
        return kIOReturnNotAttached;
    if (m_pSession == nullptr)
    {
        m_pSession = CZTRef<CSession>::adopt (new CSession (task));
        m_pMessenger->Allocator().AddSession (m_pSession.get());
    }
    return kIOReturnSuccess;
}

IOReturn com_zentra_driver_ZTK2SystemUserClient::_closeUserClient()
{
    CZTRef<CSession> session;
    CZTRef<CMessenger> messenger;
    std::shared_ptr<CNotificationQueue> queue;
    IOReturn result = kIOReturnNotAttached;
    {
        const CZTLock held (m_lock);
        if (m_pProvider != nullptr)
        {
            result = m_pProvider->isOpen (this) ? kIOReturnSuccess : kIOReturnNotOpen;
            m_pProvider->close (this);
        }
        std::swap (session, m_pSession);
        std::swap (messenger, m_pMessenger);
        std::swap (queue, m_pNotificationQueue);
    }
    ZTLOG (4, m_number, result);
    if (session != nullptr)
    {
        session->RegisterNotificationCallback (nullptr);
        messenger->EndSession (*session);
    }
    return result;
}

IOReturn com_zentra_driver_ZTK2SystemUserClient::clientClose()
{
    {
        const CZTLock held (m_lock);
        m_closed = true; // first, or a call that is under way could open it again
    }
    _closeUserClient();
    if (! terminate())
        ZTLOG (4, m_number);
    return kIOReturnSuccess;
}

// ---- calls ----

IOReturn com_zentra_driver_ZTK2SystemUserClient::systemMethod (uint32_t selector, const void* input,
                                                               size_t inputSize, void* output,
                                                               size_t& outputSize)
{
    CZTRef<CSession> session;
    CZTRef<CMessenger> messenger;
    {
        const CZTLock held (m_lock);
        session = m_pSession;
        messenger = m_pMessenger;
    }
    const size_t capacity = std::exchange (outputSize, 0);
    if (session == nullptr || messenger == nullptr)
        return kIOReturnBadArgument;
    MessengerCall call (*session, input, inputSize, output, capacity);
    ((*messenger).*CMessenger::FindOperation (selector)) (call);
    outputSize = call.ReplyLength();
    return call.KernelReturn;
}

IOReturn com_zentra_driver_ZTK2SystemUserClient::_pcieIoctl (const void* input, size_t inputSize,
                                                             void* output, size_t& outputSize)
{
    uint32_t code;
    const auto capacity = uint32_t (std::exchange (outputSize, 0));
    if (inputSize < sizeof (code))
        return kIOReturnInvalid;
    std::memcpy (&code, input, sizeof (code));

    const CZTRef<CDeviceManager> manager = m_pProvider->DeviceManager();
    if (manager == nullptr)
        return kIOReturnNoDevice;
    const CZTLockedDevice device (*manager, code >> 24 & 0xF);
    if (! device)
    {
        ZTLOG (2, code);
        return kIOReturnNoDevice;
    }
    uint32_t length = capacity;
    const ZTK2Status status =
        device->DeviceRequest (code & 0xFFFFFF, static_cast<const uint8_t*> (input) + sizeof (code),
                               uint32_t (inputSize - sizeof (code)), output, length);
    outputSize = length;
    return ZTSUCCEEDED (status) ? kIOReturnSuccess : kIOReturnBadArgument;
}

IOReturn com_zentra_driver_ZTK2SystemUserClient::_firewireIoctl (const void* input, size_t inputSize,
                                                                 size_t& outputSize)
{
    uint32_t code = 0;
    std::memcpy (&code, input, std::min (inputSize, sizeof (code)));
    ZTLOG (5, code, inputSize, outputSize);
    outputSize = 0;
    return kIOReturnBadArgument; // no unit on such a bus exists here
}

// ---- notifications ----

IOReturn com_zentra_driver_ZTK2SystemUserClient::setNotificationParams (const void* input, size_t inputSize,
                                                                        size_t& outputSize)
{
    ZTK2SetNotificationParams request;
    outputSize = 0;
    if (inputSize != sizeof (request))
        return kIOReturnBadArgument;
    std::memcpy (&request, input, sizeof (request));

    const CZTLock held (m_lock);
    if (m_pSession == nullptr)
        return kIOReturnBadArgument;
    if (request.callback == 0)
    {
        m_pSession->RegisterNotificationCallback (nullptr);
        return kIOReturnSuccess;
    }
    if (m_pNotificationQueue == nullptr)
    {
        m_pNotificationQueue = std::make_shared<CNotificationQueue>();
        m_notificationReference = std::make_shared<NotificationReference>();
        m_pNotificationQueue->Initialize (
            [client = task, reference = m_notificationReference] (uint32_t event, uint64_t argument)
            {
                ZTUserClientNotification notification;
                notification.callback = reference->callback;
                notification.reference = reference->reference;
                notification.result = event;
                notification.arguments[0] = event;
                notification.arguments[1] = argument;
                client->notify (notification);
            });
    }
    m_notificationReference->callback = request.callback;
    m_notificationReference->reference = request.reference;
    m_pSession->RegisterNotificationCallback (
        [queue = std::weak_ptr<CNotificationQueue> (m_pNotificationQueue)] (uint32_t event, uint64_t argument)
        {
            if (const auto target = queue.lock())
                target->Post (event, argument);
        });
    m_pMessenger->DeviceManager().Recordings().TellState (*m_pSession);
    return kIOReturnSuccess;
}
