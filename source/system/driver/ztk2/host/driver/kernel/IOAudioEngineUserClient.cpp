#include "driver/kernel/IOAudioEngineUserClient.h"

#include <cstring>

namespace
{
template <class Record>
bool read (const void* input, size_t size, Record& record)
{
    if (size != sizeof (record))
        return false;
    std::memcpy (&record, input, sizeof (record));
    return true;
}

template <class Record>
IOReturn reply (IOReturn result, const Record& record, void* output, size_t& size)
{
    if (size < sizeof (record))
        return kIOReturnBadArgument;
    size = sizeof (record);
    std::memcpy (output, &record, sizeof (record));
    return result;
}
} // namespace

const IOUserClient::ExternalMethod IOAudioEngineUserClient::methods[] = {
    { kZTK2AudioGetFormat,
      [] (IOUserClient& client, const void*, size_t, void* output, size_t& size)
      {
          ZTK2AudioFormat format{};
          const IOReturn result = static_cast<IOAudioEngineUserClient&> (client).getFormat (format);
          return reply (result, format, output, size);
      } },
    { kZTK2AudioOpenStream,
      [] (IOUserClient& client, const void* input, size_t inputSize, void* output, size_t& size)
      {
          ZTK2AudioStreamRequest request;
          ZTK2AudioStreamReply answer{};
          if (! read (input, inputSize, request) || size < sizeof (answer))
              return kIOReturnBadArgument;
          const IOReturn result = static_cast<IOAudioEngineUserClient&> (client).openStream (request, answer);
          return reply (result, answer, output, size);
      } },
    { kZTK2AudioCloseStream,
      [] (IOUserClient& client, const void*, size_t, void*, size_t& size)
      {
          size = 0;
          return static_cast<IOAudioEngineUserClient&> (client).closeStream();
      } },
};

const IOUserClient::ExternalMethod* IOAudioEngineUserClient::getMethodForSelector (uint32_t selector)
{
    return selector < std::size (methods) ? &methods[selector] : nullptr;
}

bool IOAudioEngineUserClient::start (IOService* provider)
{
    engine = std::static_pointer_cast<IOAudioEngine> (provider->shared_from_this());
    return IOUserClient::start (provider);
}

IOReturn IOAudioEngineUserClient::getFormat (ZTK2AudioFormat& format) const
{
    if (engine->isInactive())
        return kIOReturnNoDevice;
    format.sampleRate = engine->sampleRate();
    for (uint32_t direction = 0; direction < 2; ++direction)
    {
        format.numChannels[direction] = engine->stream (direction)->format().numChannels;
        format.streaming |= uint32_t (engine->isInUse (direction)) << direction;
    }
    return kIOReturnSuccess;
}

IOReturn IOAudioEngineUserClient::openStream (const ZTK2AudioStreamRequest& request,
                                              ZTK2AudioStreamReply& reply)
{
    const std::lock_guard<std::mutex> held (lock);
    if (closed)
        return kIOReturnNoDevice;
    if (stream != nullptr)
        return kIOReturnExclusiveAccess;
    const auto opened = IOAudioProgramStream::create (request);
    if (opened == nullptr)
        return kIOReturnBadArgument;
    auto openedMap = IOMemoryMap::create (opened->memory, task);
    if (openedMap == nullptr || ! task->giveDescriptor (openedMap->virtualAddress(), opened->wakeUp))
        return kIOReturnNoMemory;
    if (! engine->addStream (opened))
        return kIOReturnNoDevice;
    stream = opened;
    map = std::move (openedMap);
    reply = { map->virtualAddress(), stream->ringFrames, 0 };
    return kIOReturnSuccess;
}

IOReturn IOAudioEngineUserClient::closeStream()
{
    const std::lock_guard<std::mutex> held (lock);
    if (stream != nullptr)
        engine->removeStream (stream);
    stream = nullptr;
    map = nullptr;
    return kIOReturnSuccess;
}

IOReturn IOAudioEngineUserClient::clientClose()
{
    const std::lock_guard<std::mutex> held (lock);
    closed = true;
    if (stream == nullptr)
        return kIOReturnSuccess;
    stream->end();
    engine->removeStream (stream);
    stream = nullptr;
    return kIOReturnSuccess; // a program that lives goes on looking at the memory until it closes the stream
}
