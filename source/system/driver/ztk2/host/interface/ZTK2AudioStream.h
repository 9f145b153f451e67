#pragma once

#include <atomic>
#include <cstdint>

/** How programs play and record through the driver's audio engine.

    A program opens the service, learns the format, and opens a stream for each direction. A stream is memory that both
    share: this head, and behind it a ring of interleaved floats. Everything afterwards goes through that memory, so
    that neither side ever waits for the other. The driver trusts no number in it; a program can only spoil its own
    sound.

    All frames are counted from the engine's start, the same for all streams. Frame 0 of a playing stream is heard in
    the engine's frame `firstFrame`, and a recording ring holds the engine's frame f at f modulo its length.
*/
constexpr const char* kZTK2AudioEngineServiceClass = "com_zentra_driver_ZTK2AudioEngine";

enum ZTK2AudioEngineSelector : uint32_t
{
    kZTK2AudioGetFormat,  // out: ZTK2AudioFormat
    kZTK2AudioOpenStream, // in: ZTK2AudioStreamRequest; out: ZTK2AudioStreamReply
    kZTK2AudioCloseStream // returns when the last sample has been heard
};

struct ZTK2AudioFormat
{
    uint32_t sampleRate;
    uint32_t numChannels[2]; // by ZTK2AudioDirection
    uint32_t streaming;      // bit 1 << ZTK2AudioDirection: some program plays, or records
};

struct ZTK2AudioStreamRequest
{
    static constexpr uint32_t kMaxBufferSize = 32u << 20; // bytes

    uint32_t direction; // ZTK2AudioDirection
    uint32_t numChannels;
    uint32_t periodFrames; // after which the program wants to go on
    uint32_t bufferFrames;
};

/** The descriptor that comes along, under the address as its name, becomes readable when the engine has passed the
    program's `wakeAt`. */
struct ZTK2AudioStreamReply
{
    uint64_t address; // of the head
    uint32_t ringFrames;
    uint32_t reserved;
};

struct ZTK2AudioStreamHead
{
    // Written by the driver.
    std::atomic<uint32_t> sampleRate;    // 0: the stream has ended for good
    std::atomic<uint32_t> interruptions; // how often the hardware stopped in between
    std::atomic<uint32_t> isPaused;      // the hardware stands still for a while: no reason to give up
    std::atomic<uint32_t> startedRun;    // the run that firstFrame belongs to
    std::atomic<uint32_t> starvedRun;    // the run in which frames were missing
    std::atomic<uint64_t> firstFrame;
    std::atomic<uint64_t> position; // the hardware has passed all frames before this one
    std::atomic<uint32_t> latency;  // frames between the card's buffer and its sockets

    // Written by the program.
    alignas (64) std::atomic<uint32_t> run; // a new number for each start, 0 while stopped
    std::atomic<uint32_t> firstSlot;        // where in the ring the run's frame 0 lies
    std::atomic<uint64_t> end;              // of what was written, in frames since the start
    std::atomic<uint64_t> wakeAt;           // an engine frame
};

constexpr uint32_t kZTK2AudioHeadSize = 4096; // the ring follows
static_assert (sizeof (ZTK2AudioStreamHead) <= kZTK2AudioHeadSize);
static_assert (std::atomic<uint64_t>::is_always_lock_free);
