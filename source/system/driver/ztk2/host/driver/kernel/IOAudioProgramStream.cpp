#include "driver/kernel/IOAudioProgramStream.h"

#include <algorithm>
#include <cstring>
#include <sys/eventfd.h>
#include <unistd.h>

namespace
{
constexpr uint32_t kMaxChannels = 192;
constexpr uint32_t kStartDelay = 64; // frames: there is more to mix at first

uint32_t nextPowerOfTwo (uint32_t value)
{
    uint32_t power = 1;
    while (power < value)
        power *= 2;
    return power;
}

/** A value that is no number would silence everybody else. */
float finite (float sample) { return sample - sample == 0.0f ? sample : 0.0f; }
} // namespace

std::shared_ptr<IOAudioProgramStream> IOAudioProgramStream::create (const ZTK2AudioStreamRequest& request)
{
    if (request.direction > 1 || request.numChannels == 0 || request.numChannels > kMaxChannels
        || request.periodFrames == 0 || request.bufferFrames == 0
        || uint64_t (request.bufferFrames) * request.numChannels * sizeof (float)
               > ZTK2AudioStreamRequest::kMaxBufferSize)
        return nullptr;
    // A run starts behind the one before it, whose end may still be read.
    const uint32_t numFrames = nextPowerOfTwo (std::max (2 * request.bufferFrames, 4096u));
    auto memory = IOBufferMemory::create (kZTK2AudioHeadSize
                                          + uint64_t (numFrames) * request.numChannels * sizeof (float));
    const int event = memory != nullptr ? ::eventfd (0, EFD_CLOEXEC | EFD_NONBLOCK) : -1;
    if (event < 0)
        return nullptr;
    return std::shared_ptr<IOAudioProgramStream> (
        new IOAudioProgramStream (request, numFrames, std::move (memory), event));
}

IOAudioProgramStream::IOAudioProgramStream (const ZTK2AudioStreamRequest& newRequest, uint32_t numFrames,
                                            std::shared_ptr<IOBufferMemory> sharedMemory, int eventDescriptor)
    : request (newRequest), ringFrames (numFrames), memory (std::move (sharedMemory)),
      wakeUp (eventDescriptor)
{
    new (memory->address()) ZTK2AudioStreamHead();
}

IOAudioProgramStream::~IOAudioProgramStream() { ::close (wakeUp); }

void IOAudioProgramStream::wake()
{
    const uint64_t one = 1;
    [[maybe_unused]] const ssize_t written = ::write (wakeUp, &one, sizeof (one)); // full: it is awake
}

void IOAudioProgramStream::interrupt()
{
    ++head().interruptions;
    wake();
}

void IOAudioProgramStream::interruptAt (uint64_t frame)
{
    ++head().interruptions; // a program that is just reading must not take the new position for its own
    head().position = frame;
    interrupt(); // and one that has started again meanwhile has done so at the old one
}

void IOAudioProgramStream::end()
{
    head().sampleRate = 0;
    wake();
}

float* IOAudioProgramStream::slot (uint64_t frame) const
{
    return reinterpret_cast<float*> (memory->address() + kZTK2AudioHeadSize)
           + (frame & (ringFrames - 1)) * request.numChannels;
}

// ---- for the I/O thread ----

void IOAudioProgramStream::Range::add (const Range& other)
{
    if (other.isEmpty())
        return;
    first = std::min (first, other.first);
    end = std::max (end, other.end);
}

bool IOAudioProgramStream::follow (uint64_t deadline)
{
    const uint32_t run = head().run;
    if (run == currentRun)
        return false;
    const bool wasHeard = currentRun != 0 && playedTo > deadline;
    currentRun = run;
    playedTo = deadline;
    if (run != 0)
    {
        firstSlot = head().firstSlot;
        firstFrame = playedTo = deadline + kStartDelay;
        head().firstFrame = firstFrame;
        head().startedRun = run;
    }
    return wasHeard;
}

IOAudioProgramStream::Range IOAudioProgramStream::play (const Ring& mix, uint64_t deadline, uint64_t end)
{
    if (currentRun == 0)
        return {};

    if (playedTo < deadline) // also when the program has written them by now: nobody heard them
    {
        head().starvedRun = currentRun;
        playedTo = deadline;
    }
    const uint64_t written = firstFrame + std::min (head().end.load(), uint64_t (1) << 62);
    const Range range{ playedTo, std::min (written, end) };
    if (range.isEmpty())
        return {};

    const uint32_t numChannels = std::min (request.numChannels, mix.numChannels);
    for (uint64_t frame = range.first; frame < range.end; ++frame)
    {
        const float* const source = slot (frame - firstFrame + firstSlot);
        float* const target = mix.samples + frame % mix.numFrames * mix.numChannels;
        for (uint32_t channel = 0; channel < numChannels; ++channel)
            target[channel] += finite (source[channel]);
    }
    playedTo = range.end;
    return range;
}

void IOAudioProgramStream::record (const Ring& input, const Range& frames)
{
    const uint32_t numChannels = std::min (request.numChannels, input.numChannels);
    for (uint64_t frame = frames.first; frame < frames.end; ++frame)
        std::memcpy (slot (frame), input.samples + frame % input.numFrames * input.numChannels,
                     numChannels * sizeof (float));
}

void IOAudioProgramStream::passed (uint64_t frame)
{
    head().position = frame;
    const uint64_t wakeAt = head().wakeAt;
    if (wakeAt == lastWakeAt || frame < wakeAt)
        return;
    lastWakeAt = wakeAt;
    wake();
}
