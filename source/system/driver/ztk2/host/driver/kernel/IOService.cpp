#include "driver/kernel/IOService.h"

#include "driver/kernel/IOUserClient.h"
#include "driver/kernel/IOWorkLoop.h"
#include <algorithm>

namespace
{
std::mutex registryLock;
std::vector<std::weak_ptr<IOService>> registry;

void removeFromRegistry (const IOService* service)
{
    const std::lock_guard<std::mutex> held (registryLock);
    registry.erase (std::remove_if (registry.begin(), registry.end(),
                                    [service] (const std::weak_ptr<IOService>& entry)
                                    {
                                        const std::shared_ptr<IOService> other = entry.lock();
                                        return other == nullptr || other.get() == service;
                                    }),
                    registry.end());
}
} // namespace

IOService::~IOService() = default;

bool IOService::start (IOService* newProvider)
{
    const std::lock_guard<std::mutex> held (lock);
    provider = newProvider;
    return true;
}

void IOService::stop (IOService*)
{
    const std::lock_guard<std::mutex> held (lock);
    provider = nullptr;
}

bool IOService::bringUp (IOService& service, IOService* provider)
{
    return service.init() && service.probe (provider) && service.start (provider);
}

bool IOService::isOpen (const IOService* client) const
{
    const std::lock_guard<std::mutex> held (lock);
    return std::find (openers.begin(), openers.end(), client) != openers.end();
}

bool IOService::addOpener (IOService* client)
{
    const std::lock_guard<std::mutex> held (lock);
    if (inactive)
        return false;
    if (std::find (openers.begin(), openers.end(), client) == openers.end())
        openers.push_back (client);
    return true;
}

void IOService::removeOpener (IOService* client)
{
    const std::lock_guard<std::mutex> held (lock);
    openers.erase (std::remove (openers.begin(), openers.end(), client), openers.end());
}

void IOService::registerService()
{
    const std::lock_guard<std::mutex> held (registryLock);
    registry.push_back (weak_from_this());
}

std::shared_ptr<IOService> IOService::find (const std::string& className)
{
    const std::lock_guard<std::mutex> held (registryLock);
    std::shared_ptr<IOService> found;
    for (const auto& entry : registry)
        if (const std::shared_ptr<IOService> service = entry.lock();
            service && service->className() == className
            && (found == nullptr || service->numUserClients() < found->numUserClients()))
            found = service;
    return found;
}

size_t IOService::numUserClients() const
{
    const std::lock_guard<std::mutex> held (lock);
    return size_t (std::count_if (userClients.begin(), userClients.end(),
                                  [] (const auto& entry) { return ! entry.expired(); }));
}

bool IOService::terminate()
{
    std::vector<std::weak_ptr<IOUserClient>> clients;
    IOService* currentProvider;
    {
        const std::lock_guard<std::mutex> held (lock);
        if (std::exchange (inactive, true))
            return false;
        clients.swap (userClients);
        currentProvider = provider;
    }
    removeFromRegistry (this);
    for (const auto& entry : clients)
        if (const std::shared_ptr<IOUserClient> client = entry.lock())
            client->clientClose();
    stop (currentProvider);
    return true;
}

bool IOService::isInactive() const
{
    const std::lock_guard<std::mutex> held (lock);
    return inactive;
}

void IOService::setProperty (const std::string& name, const std::string& value)
{
    const std::lock_guard<std::mutex> held (lock);
    properties[name] = value;
}

std::string IOService::getProperty (const std::string& name) const
{
    const std::lock_guard<std::mutex> held (lock);
    const auto found = properties.find (name);
    return found != properties.end() ? found->second : std::string();
}

std::shared_ptr<IOWorkLoop> IOService::getWorkLoop()
{
    const std::lock_guard<std::mutex> held (lock);
    if (workLoop == nullptr)
        workLoop = std::make_shared<IOWorkLoop>();
    return workLoop;
}
