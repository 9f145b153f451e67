#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <mutex>
#include <vector>

class CardMixer;
class VirtualCard;

/** The audio firmware of the card and its streams: answers the doorbell through the mailbox, and moves
    samples between the card and the two buffers in the computer's memory while the transport runs. */
class CardAudio
{
public:
    using Clock = std::chrono::steady_clock;

    CardAudio (VirtualCard& ownerCard, const CardMixer& cardMixer) : card (ownerCard), mixer (cardMixer) {}

    /** From the card's register access: something was written to the audio registers. */
    void doorbell (uint32_t request);
    void controlWritten (uint32_t value, Clock::time_point now);

    /** The frame at which the streams are. */
    uint32_t position (Clock::time_point now) const;

    /** The firmware's round. */
    void run (Clock::time_point now);
    bool isRunning() const;

    /** A silent firmware answers no doorbell. */
    void setSilent (bool shouldBeSilent);

    /** The newest sample that the card has played on a channel. */
    int32_t lastOutputSample (uint32_t channel) const;

private:
    void answer (uint32_t request);
    void connect();
    void changeClock();
    void post (uint32_t flags);
    void postWaitingFlags();
    void takeCLICommand();
    void moveSamples (uint64_t toFrame, Clock::time_point now);
    bool transfer (uint32_t pageTable, uint64_t offset, void* data, size_t size, bool toHost);
    uint64_t frameAt (Clock::time_point now) const;
    uint32_t sampleRate() const;
    uint32_t framesPerBuffer() const;

    VirtualCard& card;
    const CardMixer& mixer;

    mutable std::mutex lock; // guards the rest
    std::deque<uint32_t> requests;
    uint32_t waitingFlags = 0;
    bool silent = false;
    bool running = false;
    Clock::time_point startedAt;
    uint64_t framesMoved = 0;
    uint64_t lastPeriod = 0;
    std::vector<int32_t> outputSamples;
};
