#pragma once

#include "driver/card/CardModel.h"
#include "driver/common/DeviceMixerSettings.h"
#include <array>

/** What the driver, a hand on the front panel and whoever tests have set on a card. */
struct CardSettings
{
    static constexpr uint32_t kNumBuses = CZTK2DeviceMixer::kNumBuses;
    static constexpr uint32_t kNoRoute = 0x1FFFF;
    static constexpr uint32_t kNoSpan = CZTK2DeviceMixer::FW_SYNCH_IN_INVALID;

    struct Input
    {
        float levels[kNumBuses][2] = {};
        float scale = 1;
        uint32_t route = kNoRoute;
        uint32_t span = kNoSpan;
        float testTone = -1; ///< below 0 is none
    };

    DeviceMixerSettings::Words words;
    Input inputs[CardSignal::kNumInputs];
    bool busEnabled[kNumBuses] = { true, true, true, true, true, true, true };
    uint32_t sampleRate = 44100;
};

/** The buses of a card's mixer. */
struct CardBuses
{
    static constexpr uint32_t kMix = 0;
    static constexpr uint32_t kNumCues = 4, kNumAuxes = 2;
    static constexpr uint32_t cues[kNumCues] = { 1, 2, 5, 6 };
    static constexpr uint32_t auxes[kNumAuxes] = { 3, 4 };
    static constexpr uint32_t auxReturns[kNumAuxes] = { 16, 18 };      ///< the left input of each
    static constexpr uint32_t cueOutputs[kNumCues] = { 2, 4, 24, 26 }; ///< where programs play into them
    static constexpr uint32_t phones[2] = { 28, 30 };
};

/** Where the factors of a card's sound lie in their array. */
struct CardFactor
{
    /** By what a side of a stereo signal counts and by what the other one, which is how it becomes mono. */
    struct Width
    {
        uint32_t same, other;
    };

    static constexpr uint32_t kNumBusSides = 2 * CardSettings::kNumBuses;
    static constexpr uint32_t kNumMonitorSources = 1 + CardBuses::kNumCues; // the mix, then the cues
    static constexpr uint32_t kLevels = CardSignal::kNumInputs;
    static constexpr uint32_t kLowCuts = kLevels + CardSignal::kNumInputs * kNumBusSides;
    static constexpr uint32_t kOutputs = kLowCuts + CardSignal::kNumInputs;
    static constexpr uint32_t kWidths = kOutputs + CardSignal::kNumOutputs;
    static constexpr uint32_t kNumWidths =
        CardBuses::kNumAuxes + 2 * CardBuses::kNumCues + kNumMonitorSources;
    static constexpr uint32_t kFirstLine = 8,
                              kNumSpeakerLines = 6; // in surround, loudspeakers hang on these, too
    static constexpr uint32_t kFolded = kWidths + 2 * kNumWidths;
    static constexpr uint32_t kCount = kFolded + 2 * kNumSpeakerLines;

    static constexpr uint32_t gain (uint32_t input) { return input; }
    static constexpr uint32_t level (uint32_t input, uint32_t busSide)
    {
        return kLevels + CardSignal::kNumInputs * busSide + input;
    }
    static constexpr uint32_t lowCut (uint32_t input) { return kLowCuts + input; }
    static constexpr uint32_t output (uint32_t number) { return kOutputs + number; }
    /** By what the monitors take over what programs play for the loudspeaker on a line. */
    static constexpr uint32_t folded (uint32_t line, uint32_t side) { return kFolded + 2 * line + side; }

    static constexpr Width auxReturn (uint32_t aux) { return width (aux); }
    static constexpr Width cueOfItsOwn (uint32_t cue) { return width (CardBuses::kNumAuxes + cue); }
    static constexpr Width cueOfTheMix (uint32_t cue)
    {
        return width (CardBuses::kNumAuxes + CardBuses::kNumCues + cue);
    }
    static constexpr Width monitor (uint32_t source)
    {
        return width (CardBuses::kNumAuxes + 2 * CardBuses::kNumCues + source);
    }

private:
    static constexpr Width width (uint32_t n) { return { kWidths + 2 * n, kWidths + 2 * n + 1 }; }
};

/** The settings of a card as the factors and switches of its sound. This is where it is decided what a setting does. */
struct CardFactors
{
    /** Counts what has been set on the card. */
    uint32_t number = 0;

    /** By CardFactor. */
    std::array<float, CardFactor::kCount> target{};

    /** What lies on an output. */
    enum Source : uint8_t
    {
        kStrip0 = 0,    ///< the mixer's inputs behind their inserts
        kProgram0 = 32, ///< what programs play for that output
        kCue0 = 64,     ///< left and right of each
        kMonitor = 72,
        kNothing = 74, ///< and the next one, too
        kNumSources = 76
    };
    std::array<uint8_t, CardSignal::kNumOutputs> sources{};

    struct Input
    {
        bool hasConverter = false; ///< which clips at full scale
        bool continues = false;    ///< another strip goes on with it, and is mixed in its place
        uint8_t continuedBy = 0;   ///< that one
        bool isContinuation = false;
        float testTone = -1; ///< its level; below 0 is none
    };
    Input inputs[CardSignal::kNumInputs];
    uint32_t monitorSource = 0;
    CardSignal talkback = CardSignal::none(); ///< where somebody talks to the musicians
    uint32_t numSpeakers = 0;                 ///< beside the monitors
    std::array<uint8_t, CardFactor::kNumSpeakerLines> speakerLines{};
    std::array<bool, CardSignal::kCount> silent{}; ///< by signal: it does not exist at this rate

    CardFactors() { sources.fill (kNothing); }
    CardFactors (const CardModel& model, const CardSettings& settings);

private:
    void setInputs (const CardModel&, const CardSettings&);
    void setLevels (const CardSettings&);
    void setCues (const CardModel&, const CardSettings&);
    void setMonitors (const CardModel&, const CardSettings&);
    void setOutputs (const CardModel&, const CardSettings&);
    void setOutputLevels (const CardModel&, const CardSettings&);
    void setSurround (const CardModel&, const CardSettings&);
    void setWidth (CardFactor::Width, float factor, bool mono);
};
