#pragma once

#include "driver/kernel/IOBufferMemory.h"
#include "interface/ZTK2AudioStream.h"
#include <algorithm>
#include <cstddef>

/** The driver's side of a stream that one program plays or records.

    The engine's I/O thread calls what stands under "for the I/O thread". Nothing there waits or allocates, and no number
    that the program may have changed leads outside its ring.
*/
class IOAudioProgramStream
{
public:
    /** Null when the request makes no sense or there is not enough memory. */
    static std::shared_ptr<IOAudioProgramStream> create (const ZTK2AudioStreamRequest& request);
    ~IOAudioProgramStream();

    const ZTK2AudioStreamRequest request;
    const uint32_t ringFrames;
    const std::shared_ptr<IOBufferMemory> memory;
    const int wakeUp; // an eventfd

    void setSampleRate (uint32_t rate) { head().sampleRate = rate; }
    void setLatency (uint32_t frames) { head().latency = frames; }

    bool isStarted() const { return head().run != 0; }
    void setPaused (bool paused) { head().isPaused = paused; }

    /** The hardware stood still: the program has to start again to know where its samples are. */
    void interrupt();

    /** The same, and it goes on at another frame: what the ring holds before that one is old. */
    void interruptAt (uint64_t frame);

    /** No more samples come or go. */
    void end();

    /** The engine's frame after the last one that is to be heard. */
    uint64_t endOfSound() const { return playedTo; }

    // ---- for the I/O thread ----

    struct Range
    {
        uint64_t first = UINT64_MAX, end = 0;

        bool isEmpty() const { return first >= end; }
        uint64_t length() const { return end - first; }
        void add (const Range& other);
    };

    /** A ring of interleaved samples that holds frame f at f modulo its length. */
    struct Ring
    {
        float* samples;
        uint32_t numFrames, numChannels;
    };

    /** Takes note of a start or a stop. True when something that is mixed already is not to be heard any more; from
        `deadline` on that can still be helped.
    */
    bool follow (uint64_t deadline);

    /** Everything from this frame on is to be mixed once more. */
    void mixAgainFrom (uint64_t frame)
    {
        playedTo = std::max (std::min (playedTo.load(), frame), firstFrame);
    }

    /** Adds what the program has written to the mix, each frame once: up to `end`, and nothing before `deadline`, which
        the hardware has as good as passed. Returns where.
    */
    Range play (const Ring& mix, uint64_t deadline, uint64_t end);

    /** Hands the program these frames. */
    void record (const Ring& input, const Range& frames);

    /** Tells how far the hardware is, and wakes the program when it wants that. */
    void passed (uint64_t frame);

private:
    IOAudioProgramStream (const ZTK2AudioStreamRequest& request, uint32_t numFrames,
                          std::shared_ptr<IOBufferMemory> sharedMemory, int eventDescriptor);

    ZTK2AudioStreamHead& head() const { return *reinterpret_cast<ZTK2AudioStreamHead*> (memory->address()); }
    float* slot (uint64_t frame) const;
    void wake();

    // The I/O thread's own; the program cannot change them.
    uint32_t currentRun = 0, firstSlot = 0;
    uint64_t firstFrame = 0;
    std::atomic<uint64_t> playedTo{ 0 };
    uint64_t lastWakeAt = 0;
};
