#pragma once

#include "driver/kernel/IOAudioEngine.h"
#include "driver/kernel/IOUserClient.h"

/** One program's way to the audio engine, see ZTK2AudioStream.h. */
class IOAudioEngineUserClient final : public IOUserClient
{
public:
    const char* className() const override { return "IOAudioEngineUserClient"; }
    bool start (IOService* provider) override;
    const ExternalMethod* getMethodForSelector (uint32_t selector) override;

    /** The program's stream ends, and is told so. */
    IOReturn clientClose() override;

private:
    IOReturn getFormat (ZTK2AudioFormat& format) const;
    IOReturn openStream (const ZTK2AudioStreamRequest& request, ZTK2AudioStreamReply& reply);
    IOReturn closeStream();

    static const ExternalMethod methods[];

    std::shared_ptr<IOAudioEngine> engine;
    std::mutex lock; // guards the rest
    bool closed = false;
    std::shared_ptr<IOAudioProgramStream> stream;
    std::unique_ptr<IOMemoryMap> map;
};
