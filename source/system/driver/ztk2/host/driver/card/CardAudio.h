#pragma once

#include "driver/card/CardStreams.h"
#include <chrono>
#include <cstdint>
#include <deque>
#include <mutex>

class CardMixer;
class VirtualCard;

/** The audio firmware of the card: answers the doorbell through the mailbox, starts and stops the streams, and raises
    their interrupts. */
class CardAudio
{
public:
    using Clock = std::chrono::steady_clock;

    CardAudio (VirtualCard& ownerCard, CardMixer& cardMixer, CardClock& clock);

    /** From the card's register access: something was written to the audio registers. */
    void doorbell (uint32_t request);
    void controlWritten (uint32_t value);

    /** The frame at which the streams are. Never waits. */
    uint32_t position() const { return uint32_t (streams.framesMoved() % numFrames); }

    /** The firmware's round. */
    void run (Clock::time_point now);
    bool isRunning() const { return streams.isRunning(); }

    CardStreams& cardStreams() { return streams; }
    uint32_t sampleRate() const;

    /** A silent firmware answers no doorbell. */
    void setSilent (bool shouldBeSilent);

    /** The newest sample that the card has played on a channel. */
    int32_t lastOutputSample (uint32_t channel) const { return streams.lastOutputSample (channel); }

private:
    void answer (uint32_t request);
    void connect();
    void changeClock();
    void post (uint32_t flags);
    void postWaitingFlags();
    void takeCLICommand();
    void startStreams();
    CardStreamBuffer pinBuffer (uint32_t pageTable, uint32_t numChannels);
    void raiseStreamInterrupts();

    VirtualCard& card;

    mutable std::mutex lock; // guards the rest
    std::deque<uint32_t> requests;
    uint32_t waitingFlags = 0;
    bool silent = false;
    bool startWanted = false;
    uint64_t lastRound = 0, lastPeriod = 0;
    std::atomic<uint32_t> numFrames{ 1 }; // of the buffers

    CardStreams streams;
};
