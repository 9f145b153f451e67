#pragma once

#include "interface/ZTK2AudioStream.h"
#include "platform/ZTUserClient.h"
#include "RateConverter.h"
#include <chrono>

/** What one program plays or records through the driver: its side of the memory that both share.

    Frames are counted from the start of the stream, for both directions by the same clock: what is played in frame n of
    one stream and comes back on a cable at once is frame n of another stream that the program started together with it.
*/
class ProgramStream
{
public:
    enum Direction : uint32_t
    {
        kPlay = 0,
        kRecord = 1
    };

    enum State
    {
        kFine,
        kStarved,     // frames were missing when the card wanted them
        kInterrupted, // the card stood still, or runs at another rate: start again
        kGone         // card or driver are gone, or frozen
    };

    const Direction direction;

    /** Null when there is no driver or no card. */
    static std::unique_ptr<ProgramStream> open (Direction direction);
    ~ProgramStream();

    /** All zero when the card is gone. */
    ZTK2AudioFormat format();
    std::string channelName (uint32_t channel);

    /** Makes the ring. False when the driver refuses. */
    bool allocate (uint32_t numChannels, uint32_t periodFrames, uint32_t bufferFrames);
    void release();

    /** The rate that it was allocated at. */
    uint32_t sampleRate() const { return allocatedRate; }

    /** Frame 0 is written after this. */
    void prepare();
    void start();
    void stop();
    bool isStarted() const { return started; }
    State state();

    /** The hardware has passed this many frames. */
    uint64_t position() const;

    /** Frames between the card's buffer and its sockets. */
    uint32_t latency() const { return head != nullptr ? head->latency.load() : 0; }

    /** Where a frame lies, and how many of the wanted ones lie behind it. */
    float* frames (uint64_t frame, uint32_t& count) const;
    RateConverter::Ring ring() const { return { samples, slotOf (0), ringFrames - 1, numChannels }; }

    /** Frames up to this one may be played. */
    void setEnd (uint64_t frame);
    uint64_t end() const { return head != nullptr ? head->end.load() : 0; }

    /** Readable when the position has reached `frame`, and a few times a second: whoever waits has to look at the
        state, too.
    */
    int descriptor() const { return waitDescriptor; }
    void wakeAt (uint64_t frame);

private:
    using Clock = std::chrono::steady_clock;

    ProgramStream (Direction streamDirection, std::unique_ptr<ZTUserClient> connection);
    void setTimer (bool on);
    void startWithOthers();
    bool hasStoodStill();
    uint64_t slotOf (uint64_t frame) const;

    const std::unique_ptr<ZTUserClient> client;
    int waitDescriptor = -1, timer = -1, wakeUp = -1;

    ZTK2AudioStreamHead* head = nullptr;
    float* samples = nullptr;
    uint32_t ringFrames = 0, numChannels = 0, buffer = 0, allocatedRate = 0;

    uint32_t run = 0, interruptions = 0;
    uint32_t firstSlot = 0;
    std::atomic<bool> started{ false };
    std::atomic<uint64_t> firstFrame{ 0 };
    mutable std::atomic<bool> isPlaced{ false }; // the program counts on its first frame
    uint64_t lastPosition = 0;
    Clock::time_point lastLook;
    Clock::duration standingStill{};
    bool isFrozen = false;
};
