/*
 * Carries a program's call to the method of its selector and sets up new user clients, which enter
 * the service's list only after they have started.
 */
#include "driver/kernel/IOUserClient.h"

#include <algorithm>

IOReturn IOUserClient::callMethod (uint32_t selector, const void* input, size_t inputSize, void* output,
                                   size_t& outputSize)
{
    const ExternalMethod* const method = getMethodForSelector (selector);
    if (method == nullptr)
    {
        outputSize = 0;
        return kIOReturnUnsupported;
    }
    const size_t capacity = outputSize;
    const IOReturn result = method->function (*this, input, inputSize, output, outputSize);
    // A reply is cut to the room offered: a capacity of 16 and a reported 40 give 16, and a
    // failure gives 0.
    outputSize = result == kIOReturnSuccess ? std::min (outputSize, capacity) : 0;
    return result;
}

std::shared_ptr<IOUserClient> IOUserClient::create (IOService& service, const task_t& owningTask)
{
    const std::shared_ptr<IOUserClient> client = service.newUserClient();
    if (client == nullptr || ! client->initWithTask (owningTask) || ! client->start (&service))
        return nullptr;

    // The service may have become inactive while the client started, so the check and the entry
    // share one hold of its lock.
    const std::lock_guard<std::mutex> held (service.lock);
    if (service.inactive)
        return nullptr;
    auto& clients = service.userClients;
    clients.erase (
        std::remove_if (clients.begin(), clients.end(), [] (const auto& entry) { return entry.expired(); }),
        clients.end());
    clients.push_back (client);
    return client;
}
