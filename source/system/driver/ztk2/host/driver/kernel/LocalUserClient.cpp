/*
 * Connects code to a driver service in its own process with no socket between them: calls go
 * straight to the user client on the caller's thread, and notifications run the handler on the
 * thread that sends them. One task object ties the two ends together, since the user client is
 * created with it and the program's side sets its handler and takes descriptors through it.
 * Destroying the connection closes the user client.
 */
#include "driver/kernel/LocalUserClient.h"

#include "platform/ZTGivenDescriptors.h"
#include <fcntl.h>
#include <sys/mman.h>

namespace
{
/** A program that lives in the driver's own process. It sees shared buffers at addresses of its own, like any
    other. */
class LocalTask final : public IOTask
{
public:
    uint64_t mapBuffer (int descriptor, uint64_t size) override
    {
        // Each call makes a shared mapping of its own, so the buffer's pages show up at a further
        // address. Failure becomes 0, because `MAP_FAILED` is not a null pointer.
        void* const address = ::mmap (nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
        return address != MAP_FAILED ? reinterpret_cast<uint64_t> (address) : 0;
    }

    void unmapBuffer (uint64_t address, uint64_t size) override
    {
        ::munmap (reinterpret_cast<void*> (address), size);
    }

    bool giveDescriptor (uint64_t name, int descriptor) override
    {
        const std::lock_guard<std::recursive_mutex> held (lock);
        // Keeps a duplicate, so the driver may close its own descriptor before the program has
        // taken this one.
        descriptors.put (name, ::fcntl (descriptor, F_DUPFD_CLOEXEC, 0));
        return true;
    }

    int takeDescriptor (uint64_t name)
    {
        const std::lock_guard<std::recursive_mutex> held (lock);
        return descriptors.take (name);
    }

    bool notify (const ZTUserClientNotification& notification) override
    {
        const std::lock_guard<std::recursive_mutex> held (lock);
        // Until a handler is set a notification is dropped, and still counts as delivered.
        if (handler)
            handler (notification);
        return true;
    }

    void setHandler (ZTUserClient::NotificationHandler newHandler)
    {
        // Waits for a handler that runs on another thread, so the old one is not called any more
        // once this returns.
        const std::lock_guard<std::recursive_mutex> held (lock);
        handler = std::move (newHandler);
    }

private:
    std::recursive_mutex lock; // held while the handler runs
    ZTUserClient::NotificationHandler handler;
    ZTGivenDescriptors descriptors;
};

class LocalUserClient final : public ZTUserClient
{
public:
    LocalUserClient (std::shared_ptr<IOService> openedService, std::shared_ptr<IOUserClient> userClient,
                     std::shared_ptr<LocalTask> ownTask)
        : service (std::move (openedService)), client (std::move (userClient)), task (std::move (ownTask))
    {
    }

    ~LocalUserClient() override
    {
        // The handler goes first, so that notifications sent while the client closes no longer
        // reach the program.
        task->setHandler (nullptr);
        client->clientClose();
    }

    ZTKernelReturn call (uint32_t selector, const void* input, size_t inputSize, void* output,
                         size_t* outputSize) override
    {
        size_t length = outputSize != nullptr ? *outputSize : 0;
        const ZTKernelReturn result = client->callMethod (selector, input, inputSize, output, length);
        if (outputSize != nullptr)
            *outputSize = length;
        return result;
    }

    void setNotificationHandler (NotificationHandler handler) override
    {
        task->setHandler (std::move (handler));
    }
    int takeDescriptor (uint64_t name) override { return task->takeDescriptor (name); }
    std::string property (const std::string& name) override { return service->getProperty (name); }
    bool isConnected() const override { return ! service->isInactive(); }

private:
    const std::shared_ptr<IOService> service;
    const std::shared_ptr<IOUserClient> client;
    const std::shared_ptr<LocalTask> task;
};
} // namespace

std::unique_ptr<ZTUserClient> OpenLocalUserClient (const std::string& serviceClass)
{
    const std::shared_ptr<IOService> service = IOService::find (serviceClass);
    if (service == nullptr)
        return nullptr;
    const auto task = std::make_shared<LocalTask>();
    const std::shared_ptr<IOUserClient> client = IOUserClient::create (*service, task);
    return client != nullptr ? std::make_unique<LocalUserClient> (service, client, task) : nullptr;
}
