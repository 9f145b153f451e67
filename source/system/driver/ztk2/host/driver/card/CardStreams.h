#pragma once

#include "driver/card/CardSockets.h"
#include <array>
#include <chrono>

class CardClock;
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

/** The converters of a card: they move samples between its mixer, its sockets and, while a program streams, the two
    buffers in the computer's memory. */
class CardStreams
{
public:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kMaxChannels = 128;

    struct Format
    {
        uint32_t numFrames = 1; // of both buffers
        CardStreamBuffer outputs, inputs;
        Clock::time_point started;

        bool streams() const { return ! outputs.pages.empty() && ! inputs.pages.empty(); }
    };

    CardStreams (const CardModel& cardModel, CardMixer& cardMixer, CardClock& cardClock);

    void start (Format newFormat);
    void stop();

    /** It is about to start: a leader waits for it, so that linked cards begin together. */
    void expectStart (bool isComing) { isStarting = isComing; }
    bool isExpected() const { return isStarting; }

    bool isRunning() const { return running; }
    void setSampleRate (uint32_t rate) { sampleRate = rate; }

    /** All frames before this one have been moved since the start. */
    uint64_t framesMoved() const { return numMoved; }

    CardSockets& cardSockets() { return sockets; }

    int32_t lastOutputSample (uint32_t channel) const { return lastOutputs[channel % kMaxChannels]; }

    // ---- for the clock's thread ----

    struct Step
    {
        uint32_t numFrames, sampleRate;
        bool streams;      ///< the leader's channels are moved
        uint64_t position; ///< before which frame
        Clock::time_point next;
    };

    bool isDue();
    Clock::time_point nextStep() const { return next; }

    /** Short steps while a program listens, long ones to save power. The first one of a stream waits for the others. */
    Step beginStep (bool isListenedTo, bool areOthersReady);
    void takeInputs (const Step&, bool follows);
    void finishMixes();
    void giveOutputs (const Step&);
    CardDesk& desk();

private:
    void takePlayed (const Format&, uint32_t numFrames);
    void giveRecorded (const Format&, uint32_t numFrames);
    void copy (const CardStreamBuffer&, uint32_t bufferFrames, uint32_t numFrames, bool toComputer);

    const CardModel& model;
    CardMixer& mixer;
    CardSockets sockets;

    CardClock& clock;
    std::atomic<bool> running{ false }, isStarting{ false };
    std::atomic<uint32_t> sampleRate{ 44100 };
    std::atomic<uint64_t> numMoved{ 0 };
    std::atomic<int32_t> lastOutputs[kMaxChannels] = {};
    CZTPublished<Format> format;

    // The clock's thread's own.
    std::atomic<bool> isUrgent{ false };
    Clock::time_point next;
    bool isMoving = false; // the computer's buffers, in this step
    std::array<int32_t, size_t (CardDesk::kMaxFrames) * kMaxChannels> samples;
};
