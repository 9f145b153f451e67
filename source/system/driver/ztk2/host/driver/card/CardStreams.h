#pragma once

#include "driver/card/CardSound.h"
#include "driver/common/CZTPublished.h"
#include <array>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

/** A buffer in the computer's memory, page by page, as the card reaches it while the transport runs. */
struct CardStreamBuffer
{
    static constexpr uint32_t kPageSize = 4096;

    struct Page
    {
        uint8_t* address;
        std::shared_ptr<const void> memory;
    };

    std::vector<Page> pages;
    uint32_t numChannels = 0;

    void copy (uint64_t firstFrame, uint32_t numFrames, int32_t* samples, bool toComputer) const;
};

/** The crystal and the converters of the card. A thread of their own moves samples between the card's sockets and the
    two buffers in the computer's memory, a few at a time, and waits for nobody.

    A thread is no crystal: on a machine that is too busy it comes late, and then the card's time stands still instead of
    jumping, as no real one would.
*/
class CardStreams
{
public:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kMaxChannels = 128;

    struct Format
    {
        uint32_t sampleRate = 44100;
        uint32_t numFrames = 1; // of both buffers
        CardStreamBuffer outputs, inputs;

        /** For each input the output that comes back on it, or kNoChannel. */
        std::vector<uint32_t> returns;
    };
    static constexpr uint32_t kNoChannel = 0xFFFFFFFF;

    CardStreams();
    ~CardStreams();

    void start (Format newFormat);
    void stop();
    bool isRunning() const { return running; }
    void setSampleRate (uint32_t rate) { sampleRate = rate; }

    /** All frames before this one have been moved since the start. */
    uint64_t framesMoved() const { return numMoved; }

    /** Of an input's test tone, from 0 to 1. */
    void setToneLevel (uint32_t input, float level) { toneLevels[input % kNumTones] = level; }

    /** What lies on the sockets; null for nothing. A sound starts again at its end. */
    void feed (std::shared_ptr<const CardSound> sound);
    std::shared_ptr<CardRecorder> record (std::shared_ptr<CardRecorder> recorder); // returns the former one

    int32_t lastOutputSample (uint32_t channel) const { return lastOutputs[channel % kMaxChannels]; }

private:
    static constexpr uint32_t kMaxStep = 128;
    static constexpr uint32_t kNumTones = 32;

    struct Sockets
    {
        std::shared_ptr<const CardSound> sound;
        std::shared_ptr<CardRecorder> recorder;
        uint64_t soundStart = 0;
    };

    void run();
    uint32_t stepFrames() const { return 16 * std::max (sampleRate / 44100, 1u); }
    void move (uint64_t firstFrame, uint32_t numFrames);
    void fillInputs (const Sockets& sockets, uint64_t firstFrame, uint32_t numFrames);

    std::mutex lock; // guards the start and the stop
    std::condition_variable changed;
    bool ending = false;
    std::atomic<bool> running{ false }, moving{ false };

    std::atomic<uint32_t> sampleRate{ 44100 };
    std::atomic<uint64_t> numMoved{ 0 };
    std::atomic<uint64_t> numHeard{ 0 }; // since the card was made
    std::atomic<float> toneLevels[kNumTones] = {};
    std::atomic<int32_t> lastOutputs[kMaxChannels] = {};

    std::mutex socketLock; // one change at a time
    CZTPublished<Sockets> sockets;

    Format format; // the thread's own while it runs
    std::array<int32_t, kMaxStep * kMaxChannels> outputs, inputs;
    std::thread thread;
};
