#include "library/ZTK2SystemDevice.h"

#include "library/ZTK2PluginSupport.h"
#include "platform/ZTUserClient.h"
#include <algorithm>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>
#include <utility>
#include <vector>

namespace
{
/** Open connections by their numbers. A call keeps its connection alive until it returns. */
class Connections
{
public:
    /** Never destroyed: programs release the driver late, some from their own static objects. */
    static Connections& instance()
    {
        static auto* const connections = new Connections;
        return *connections;
    }

    ZTK2Handle add (std::shared_ptr<ZTUserClient> client)
    {
        const std::unique_lock<std::shared_mutex> guard (lock);
        clients.emplace (++lastHandle, std::move (client));
        return lastHandle;
    }

    std::shared_ptr<ZTUserClient> find (ZTK2Handle handle) const
    {
        const std::shared_lock<std::shared_mutex> guard (lock);
        const auto found = clients.find (handle);
        return found != clients.end() ? found->second : nullptr;
    }

    std::shared_ptr<ZTUserClient> remove (ZTK2Handle handle)
    {
        const std::unique_lock<std::shared_mutex> guard (lock);
        const auto found = clients.find (handle);
        if (found == clients.end())
            return nullptr;
        auto client = std::move (found->second);
        clients.erase (found);
        return client;
    }

private:
    mutable std::shared_mutex lock;
    std::unordered_map<ZTK2Handle, std::shared_ptr<ZTUserClient>> clients;
    ZTK2Handle lastHandle = 0;
};
/** The units whose mixers the calling thread gathers settings for, each with its connection. */
thread_local std::vector<std::pair<ZTK2Handle, uint64_t>> gatheringMixers;

/** Nobody waits for the answer: a driver that doesn't know of it sends the settings one by one. */
void tellWhetherMixerGathers (ZTK2Handle handle, uint64_t hardwareID, uint32_t gathers)
{
    const ZTK2SetMixerParam request{ hardwareID, kZTK2MixerGather, gathers, 0, 0 };
    if (const auto client = Connections::instance().find (handle))
        client->tell (kZTK2SelSetMixerParam, &request, sizeof (request), sizeof (ZTK2Status));
}
} // namespace

ZTK2Handle OpenZTK2SystemDevice()
{
    std::shared_ptr<ZTUserClient> client = ZTUserClient::open (kZTK2SystemServiceClass);
    if (client == nullptr || client->call (kZTK2SelOpen, nullptr, 0, nullptr, nullptr) != kIOReturnSuccess)
        return 0;
    return Connections::instance().add (std::move (client));
}

void CloseZTK2SystemDevice (ZTK2Handle handle) { Connections::instance().remove (handle); }

ZTK2Status ZTK2Ioctl (ZTK2Handle handle, uint32_t selector, const void* input, uint32_t inputSize,
                      void* output, uint32_t outputSize, uint32_t* returnedSize)
{
    if (handle == 0)
        return kZTK2ErrNoDriver;

    size_t written = outputSize;
    const auto client = Connections::instance().find (handle);
    const bool done =
        client != nullptr
        && client->call (selector, input, inputSize, output, output != nullptr ? &written : nullptr)
               == kIOReturnSuccess;
    if (returnedSize != nullptr)
        *returnedSize = done && output != nullptr ? uint32_t (written) : 0;
    return done ? kZTK2OK : kZTK2ErrNoDriver;
}

ZTK2Status ZTK2IoctlWithOverlapEvent (ZTK2Handle handle, uint32_t selector, const void* input,
                                      uint32_t inputSize, void* output, uint32_t outputSize,
                                      uint32_t* returnedSize, void*)
{
    return ZTK2Ioctl (handle, selector, input, inputSize, output, outputSize, returnedSize);
}

std::shared_ptr<ZTUserClient> ZTK2SystemDevice::Hold (ZTK2Handle handle)
{
    return Connections::instance().find (handle);
}

bool ZTK2SystemDevice::SetEventReceiver (ZTK2Handle handle, std::function<void (uint32_t event)> receiver)
{
    const auto client = Connections::instance().find (handle);
    if (client == nullptr)
        return false;
    ZTUserClient::NotificationHandler handler;
    if (receiver)
        handler = [receiver = std::move (receiver)] (const ZTUserClientNotification& notification)
        { receiver (notification.result); };
    client->setNotificationHandler (std::move (handler));
    return true;
}

ZTK2Status ZTK2SystemDevice::Post (ZTK2Handle handle, uint32_t selector, const void* input,
                                   uint32_t inputSize)
{
    const auto client = Connections::instance().find (handle);
    uint32_t status = 0;
    if (client == nullptr || client->post (selector, input, inputSize, &status) != kIOReturnSuccess)
        return kZTK2ErrNoDriver;
    return ZTK2Status (status);
}

ZTK2Status ZTK2SystemDevice::PostSetting (ZTK2Handle handle, const ZTK2SetMixerParam& request)
{
    auto& mixers = gatheringMixers;
    const std::pair mixer{ handle, uint64_t (request.hardwareID) };
    if (ZTUserClient::isGathering() && std::find (mixers.begin(), mixers.end(), mixer) == mixers.end())
    {
        mixers.push_back (mixer);
        tellWhetherMixerGathers (handle, request.hardwareID, 1);
    }
    return Post (handle, kZTK2SelSetMixerParam, &request, sizeof (request));
}

void ZTK2SystemDevice::GiveBack (ZTK2Handle handle, uint32_t selector, const void* input, uint32_t inputSize,
                                 uint32_t replySize)
{
    const auto client = Connections::instance().find (handle);
    if (client == nullptr)
        return;
    if (ZTUserClient::isGathering())
        return client->tell (selector, input, inputSize, replySize);
    std::vector<uint8_t> reply (replySize);
    size_t size = reply.size();
    client->call (selector, input, inputSize, reply.data(), &size);
}

void GatherZTK2MixerSettings (uint32_t gather)
{
    if (gather == 0)
        for (const auto& [handle, hardwareID] : std::exchange (gatheringMixers, {}))
            tellWhetherMixerGathers (handle, hardwareID, 0);
    ZTUserClient::gatherPosts (gather != 0);
}
