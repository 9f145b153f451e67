#pragma once

#include "interface/ZTK2Records.h"
#include "interface/ZTK2Selectors.h"
#include "interface/ZTK2Status.h"
#include "library/ZTK2Export.h"
#include <functional>
#include <memory>

class ZTUserClient;

/** An open connection to the driver; 0 is none. The number of a closed connection is never used again. */
using ZTK2Handle = uint64_t;

extern "C"
{
    /** 0 when the driver is not running. */
    ZTK2_EXPORT ZTK2Handle OpenZTK2SystemDevice();

    /** Calls that are still under way end by themselves. */
    ZTK2_EXPORT void CloseZTK2SystemDevice (ZTK2Handle handle);

    /** One call on the driver: 0, or kZTK2ErrNoDriver when it could not be made. What the operation has to
        say stands in `output`. `returnedSize`, which may be null, receives the number of bytes written there.
    */
    ZTK2_EXPORT ZTK2Status ZTK2Ioctl (ZTK2Handle handle, uint32_t selector, const void* input,
                                      uint32_t inputSize, void* output, uint32_t outputSize,
                                      uint32_t* returnedSize);

    /** The same; the event is not used. */
    ZTK2_EXPORT ZTK2Status ZTK2IoctlWithOverlapEvent (ZTK2Handle handle, uint32_t selector, const void* input,
                                                      uint32_t inputSize, void* output, uint32_t outputSize,
                                                      uint32_t* returnedSize, void* event);
}

/** A call that is answered with one status word: that word, or kZTK2ErrNoDriver. */
template <class Request>
ZTK2Status ZTK2RequestStatus (ZTK2Handle handle, uint32_t selector, const Request& request)
{
    ZTK2Status status = kZTK2ErrNoDriver;
    ZTK2Ioctl (handle, selector, &request, sizeof (request), &status, sizeof (status), nullptr);
    return status;
}

namespace ZTK2SystemDevice
{
/** Buffers that the driver shares stay where they are while somebody holds the connection, also when it was
    closed.
*/
std::shared_ptr<ZTUserClient> Hold (ZTK2Handle handle);

/** Receives the events of the connection, one at a time, on a thread of the connection's own; null ends that.
    Returns when the receiver it replaces is no longer running. False when there is no such connection.
*/
bool SetEventReceiver (ZTK2Handle handle, std::function<void (uint32_t event)> receiver);

/** ZTUserClient::post(): the status, which can be that of a former call, or kZTK2ErrNoDriver. */
ZTK2Status Post (ZTK2Handle handle, uint32_t selector, const void* input, uint32_t inputSize);

/** Post() of a setting in a unit's mixer. The unit gets all that a thread gathers in one moment, and plays none of it
    without the rest.
*/
ZTK2Status PostSetting (ZTK2Handle handle, const ZTK2SetMixerParam& request);

/** A call that gives something back, whose answer of `replySize` bytes nobody needs. Who gathers a mixer's settings gives
    back plug-ins by the dozen, and doesn't wait for each. For others it would keep the sound of further plug-ins waiting
    on its way to the driver.
*/
void GiveBack (ZTK2Handle handle, uint32_t selector, const void* input, uint32_t inputSize,
               uint32_t replySize);
} // namespace ZTK2SystemDevice
