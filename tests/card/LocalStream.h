#pragma once

#include "driver/kernel/LocalUserClient.h"
#include "stream/ProgramStream.h"

/** A stream of a program that lives in the driver's own process; null when there is no card. */
inline std::unique_ptr<ProgramStream> openLocalStream (ProgramStream::Direction direction)
{
    ZTUserClient::setOpener (OpenLocalUserClient);
    auto stream = ProgramStream::open (direction);
    ZTUserClient::setOpener (nullptr);
    return stream;
}

/** It runs already. */
inline std::unique_ptr<ProgramStream> startLocalStream (ProgramStream::Direction direction,
                                                        uint32_t numChannels)
{
    auto stream = openLocalStream (direction);
    if (stream == nullptr || ! stream->allocate (numChannels, 256, 8192))
        return nullptr;
    stream->start();
    return stream;
}
