#pragma once

#include "driver/card/CardSockets.h"
#include <array>
#include <chrono>
#include <semaphore.h>
#include <thread>

class CardMixer;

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

/** The crystal and the converters of the card. A thread of their own moves samples between the card's mixer, its sockets
    and, while a program streams, the two buffers in the computer's memory. It moves a few at a time, and waits for
    nobody.

    A thread is no crystal: on a machine that is too busy it comes late, and then the card's time stands still instead of
    jumping, as no real one would. A sound card of the computer, which knows no standing still, gets what was late.
*/
class CardStreams
{
public:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kMaxChannels = 128;

    struct Format
    {
        uint32_t numFrames = 1; // of both buffers
        CardStreamBuffer outputs, inputs;

        bool streams() const { return ! outputs.pages.empty() && ! inputs.pages.empty(); }
    };

    CardStreams (const CardModel& cardModel, CardMixer& cardMixer);
    ~CardStreams();

    void start (Format newFormat);
    void stop();
    bool isRunning() const { return running; }
    void setSampleRate (uint32_t rate) { sampleRate = rate; }

    /** All frames before this one have been moved since the start. */
    uint64_t framesMoved() const { return numMoved; }

    CardSockets& cardSockets() { return sockets; }

    int32_t lastOutputSample (uint32_t channel) const { return lastOutputs[channel % kMaxChannels]; }

private:
    void run();
    uint32_t move();
    void takePlayed (const Format&, uint32_t numFrames);
    void giveRecorded (const Format&, uint32_t numFrames);
    void copy (const CardStreamBuffer&, uint32_t bufferFrames, uint32_t numFrames, bool toComputer);

    const CardModel& model;
    CardMixer& mixer;
    CardSockets sockets;

    std::atomic<bool> ending{ false }, running{ false };
    std::atomic<uint32_t> sampleRate{ 44100 };
    std::atomic<uint64_t> numMoved{ 0 };
    std::atomic<int32_t> lastOutputs[kMaxChannels] = {};
    CZTPublished<Format> format;
    sem_t started; // ends a long wait

    std::array<int32_t, size_t (CardDesk::kMaxFrames) * kMaxChannels> samples; // the thread's own
    std::thread thread;
};
