#pragma once

#include <chrono>
#include <cstdint>
#include <mutex>

class VirtualCard;

/** The mixer of the card: takes over setting words, shows them on its front panel, and reports levels of test
    tones that run through the faders. */
class CardMixer
{
public:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kNumInputs = 32;
    static constexpr uint32_t kNumBuses = 7;
    static constexpr uint32_t kNumSettings = 35;

    explicit CardMixer (VirtualCard& ownerCard);

    /** The firmware's round: settings first, then a new readback block when the driver has taken the last
        one. */
    void run (Clock::time_point now);

    void setBusEnabled (uint32_t bus, bool enabled);

    /** DSP 0 mixes all inputs; the other DSPs get their share of messages too. */
    void setLevel (uint32_t dsp, uint32_t input, uint32_t bus, uint32_t side, uint32_t levelBits);

    /** The level of a hardware input's test tone, or back to one that moves by itself. */
    void setInputLevel (uint32_t input, bool automatic, double decibels);

    /** Changes the masked bits of a setting word as the front panel does. */
    void turnPanel (uint32_t setting, uint32_t mask, uint32_t value);

    /** From 0 to 1. */
    double inputLevel (uint32_t input, Clock::time_point now) const;
    void setSettingsDelay (std::chrono::milliseconds delay);

private:
    void applySettings();
    void writeReadback (Clock::time_point now);
    double toneLevel (uint32_t input, Clock::time_point now) const;
    uint32_t busLevels (uint32_t bus, Clock::time_point now) const;

    VirtualCard& card;

    mutable std::mutex lock; // guards the rest
    uint32_t settings[kNumSettings] = {};
    std::chrono::milliseconds settingsDelay{ 0 };
    uint32_t announcedSequence = 0;
    Clock::time_point announcedAt;
    Clock::time_point lastReadback;
    const Clock::time_point start = Clock::now();
    float levels[kNumInputs][kNumBuses][2] = {};
    bool busEnabled[kNumBuses];
    bool automaticLevel[kNumInputs];
    double fixedLevel[kNumInputs] = {};
};
