#pragma once

#include "driver/card/CardDesk.h"
#include "driver/common/CZTPublished.h"
#include "driver/pcie/PcieRegisters.h"
#include <array>
#include <chrono>
#include <mutex>

class VirtualCard;

/** The control side of the card's mixer: takes over setting words and messages, shows them on its front panel, hands them
    to the sound as factors, and reports the levels. */
class CardMixer
{
public:
    using Clock = std::chrono::steady_clock;
    static constexpr uint32_t kNumInputs = CardSignal::kNumInputs;
    static constexpr uint32_t kNumBuses = CardSettings::kNumBuses;
    static constexpr uint32_t kNumSettings = CZTK2DeviceMixer::kNumSettings;

    explicit CardMixer (VirtualCard& ownerCard);

    /** The firmware's round: settings first, then a new readback block when the driver has taken the last one. True while it
        has settings that aren't heard yet. */
    bool run (Clock::time_point now);

    void setBusEnabled (uint32_t bus, bool enabled);

    /** DSP 0 mixes all inputs; the other DSPs get their share of messages too. */
    void setLevel (uint32_t dsp, uint32_t input, uint32_t bus, uint32_t side, uint32_t levelBits);
    void setInputParam (uint32_t dsp, uint32_t input, uint32_t kind, uint32_t value);

    /** A test tone in the place of what lies on a hardware input. */
    void setTestTone (uint32_t input, double decibels);
    void clearTestTone (uint32_t input);

    /** Changes the masked bits of a setting word as the front panel does. */
    void turnPanel (uint32_t setting, uint32_t mask, uint32_t value);

    /** For the thread that steps the DSPs. */
    CardInserts& inserts() { return programs; }

    void setSettingsDelay (std::chrono::milliseconds delay);

    // ---- for the thread that moves the samples ----

    const CZTPublished<CardFactors>& factors() const { return published; }
    const CZTPublished<CardStrips>& strips() const { return programs.strips(); }
    CardDesk& desk() { return sound; }

private:
    /** What was on the DSPs' command rings when something else came. The card takes everything in order. */
    class CommandsBefore
    {
    public:
        void note (const VirtualCard&);
        bool areDone (const VirtualCard&);

    private:
        std::array<uint32_t, PcieCard::kMaxDSPs> last{}, left{};
    };

    bool takeSettings (Clock::time_point now);
    void applySettings();
    void writeReadback (Clock::time_point now);
    void publishFactors();
    template <class Change>
    void change (Change&& apply);

    VirtualCard& card;
    CardDesk sound;
    CZTPublished<CardFactors> published;
    CardInserts programs;

    mutable std::mutex lock; // guards the rest
    CardSettings settings;
    bool isChanged = true;
    std::chrono::milliseconds settingsDelay{ 0 };
    uint32_t announcedSequence = 0;
    Clock::time_point announcedAt;
    CommandsBefore commandsBefore;
    bool isApplied = true;     ///< what was announced
    uint32_t numPublished = 0; ///< of the factors
    uint32_t appliedWith = 0;  ///< which of them have what was announced
    Clock::time_point lastReadback;
};
