/*
 * Chooses the way to the driver, an opener within this process or the socket, and builds post()
 * and tell() on call(). In this plain form both wait for the driver, so a failure of post() is
 * told at once and not by a later one.
 */
#include "platform/ZTUserClient.h"

#include "platform/ZTFolders.h"
#include <cstdlib>
#include <mutex>
#include <vector>

namespace
{
std::mutex openerLock;
ZTUserClient::Opener localOpener;
} // namespace

std::unique_ptr<ZTUserClient> ZTUserClient::open (const std::string& serviceClass)
{
    return open (serviceClass, {});
}

std::unique_ptr<ZTUserClient> ZTUserClient::open (const std::string& serviceClass,
                                                  const SocketOptions& options)
{
    // Copied under the lock but run without it, so an opener may take long or call setOpener()
    // itself.
    Opener opener;
    {
        const std::lock_guard<std::mutex> lock (openerLock);
        opener = localOpener;
    }
    return opener ? opener (serviceClass) : openSocket (serviceClass, options);
}

ZTKernelReturn ZTUserClient::post (uint32_t selector, const void* input, size_t inputSize, uint32_t* status)
{
    *status = 0;
    size_t size = sizeof (*status);
    return call (selector, input, inputSize, status, &size);
}

void ZTUserClient::tell (uint32_t selector, const void* input, size_t inputSize, size_t replySize)
{
    std::vector<uint8_t> reply (replySize);
    call (selector, input, inputSize, reply.data(), &replySize);
}

void ZTUserClient::setOpener (Opener opener)
{
    const std::lock_guard<std::mutex> lock (openerLock);
    localOpener = std::move (opener);
}

std::string ZTUserClient::defaultSocketPath()
{
    // A variable that is set but empty counts as not set.
    if (const char* path = std::getenv ("ZTK2_SOCKET"); path != nullptr && *path != 0)
        return path;
    const std::string folder = ZTFolders::runtime();
    // Without a runtime folder the path stays empty, else it would name a file in the root folder.
    return folder.empty() ? std::string() : folder + "/driver.sock";
}
