/*
 * Deletes a publisher on a thread of its own, so that a hanging daemon holds the caller up for
 * about a second at most.
 */
#include "server/transport/Ntwk_Service.h"

#include <future>
#include <thread>

void Ntwk_Service::withdraw (std::unique_ptr<Ntwk_Service> service)
{
    if (service == nullptr)
        return;

    std::promise<void> promise;
    const auto end = promise.get_future();
    std::thread (
        [service = std::move (service), promise = std::move (promise)]() mutable
        {
            service.reset();
            promise.set_value();
        })
        .detach();
    end.wait_for (std::chrono::seconds (1));
}
