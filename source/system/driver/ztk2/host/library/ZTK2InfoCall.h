#pragma once

#include "library/ZTK2SystemDevice.h"
#include <algorithm>
#include <cstring>

/** Asks for an information record that follows a status: copies at most `size` bytes of it. */
template <class Reply, class Request, class Info>
ZTK2Status ZTK2ReadInfo (ZTK2Handle handle, uint32_t selector, const Request& request, Info* info,
                         uint32_t size)
{
    if (info == nullptr)
        return kZTK2ErrInvalidParameter;
    Reply reply{};
    reply.status = kZTK2ErrNoDriver;
    uint32_t returned = 0;
    ZTK2Ioctl (handle, selector, &request, sizeof (request), &reply, sizeof (reply), &returned);
    if (reply.status != kZTK2OK)
        return reply.status;

    const uint32_t length = std::min<uint32_t> (size, sizeof (reply.info));
    if (returned < offsetof (Reply, info) + length)
        return kZTK2ErrIO;
    std::memset (static_cast<void*> (info), 0, size);
    std::memcpy (static_cast<void*> (info), &reply.info, length);
    return kZTK2OK;
}
