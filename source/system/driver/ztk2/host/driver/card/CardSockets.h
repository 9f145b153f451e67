#pragma once

#include "driver/card/CardBand.h"
#include "driver/card/CardDesk.h"
#include "driver/card/CardSound.h"
#include "driver/card/CardSoundDevice.h"
#include "driver/common/CZTPublished.h"
#include <mutex>

/** What lies on the sockets of a card, and what is written down of what leaves them. */
class CardSockets
{
public:
    explicit CardSockets (const CardModel& cardModel);

    /** A sound's channels lie on the input sockets in their order, from its start again at its end. */
    void feed (std::shared_ptr<const CardSound> sound);
    void feedBand();
    void feedNothing();

    /** What people call these: the name of a file, "band" or "off". False when the file is of no use; `error` says
        why. */
    bool feed (const std::string& name, std::string& error);

    /** The computer's own sound card: it plays the left and the right monitor, and lies on the first two inputs while
        nothing is fed. */
    void connect (std::shared_ptr<CardSoundDevice> speakers, std::shared_ptr<CardSoundDevice> microphone);

    /** Takes the channels of all output sockets; returns the former one. */
    std::shared_ptr<CardRecorder> record (std::shared_ptr<CardRecorder> recorder);

    // ---- for the thread that moves the samples ----

    /** Whether somebody hears or speaks in real time. */
    bool hasDevice() const;

    void fillInputs (CardDesk&, uint32_t numFrames, uint32_t sampleRate);
    void takeOutputs (const CardDesk&, uint32_t numFrames, uint32_t sampleRate);

private:
    struct Cables
    {
        std::shared_ptr<const CardSound> sound;
        uint64_t soundStart = 0;
        bool hasBand = false;
        std::shared_ptr<CardRecorder> recorder;
        std::shared_ptr<CardSoundDevice> speakers, microphone;
    };

    template <class Change>
    void change (Change&& apply);
    void lay (std::shared_ptr<const CardSound> sound, bool band);

    const CardModel& model;
    std::mutex lock; // one change at a time
    CZTPublished<Cables> cables;
    std::atomic<uint64_t> numHeard{ 0 };
    CardBand band;
    std::vector<int32_t> frames;
};
