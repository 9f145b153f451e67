#pragma once

#include "driver/card/CardFactors.h"
#include "driver/card/CardInserts.h"
#include "driver/card/CardLowCut.h"
#include <atomic>
#include <memory>

/** The sound of a card: one step after the other, from what lies on its inputs to what leaves its outputs.

    For the thread that moves the card's samples. Nothing here waits or allocates.
*/
class CardDesk
{
public:
    /** Of a step; it has a multiple of 16. */
    static constexpr uint32_t kMaxFrames = CardChainSound::kMaxFrames;

    CardDesk();

    /** Before each step; then whoever has a sound lays it on an input, or on what programs play for an output. */
    void clearInputs (uint32_t numFrames);
    float* input (uint32_t number) { return signal (CardFactors::kStrip0 + number); }
    float* played (CardSignal place) { return signal (place.index); }

    /** The whole step of a card that stands alone. */
    void process (const CardFactors&, const CardStrips&, uint32_t numFrames, uint32_t sampleRate);

    // A step in parts: the strips, the mixes, and what leaves the outputs. Between them, cards that are linked join those
    // of one, and have back what comes of it.
    void mixInputs (const CardFactors&, const CardStrips&, uint32_t numFrames, uint32_t sampleRate);
    void join (const CardDesk& follower);
    void finishMixes (const CardFactors&, const CardStrips&);
    void takeMixes (const CardDesk& leader);
    void finishOutputs (const CardFactors&);

    /** What programs record there: an input, or the mix by the output that it is meant for. */
    const float* recorded (CardSignal) const;
    const float* output (uint32_t number) const { return outputs[number]; }

    /** The largest sample since the last call, of an input behind its inserts or of a loudspeaker, left and right first.
        From any thread. */
    float takeInputPeak (uint32_t input) { return peaks[input].exchange (0); }
    float takeMonitorPeak (uint32_t speaker) { return peaks[CardSignal::kNumInputs + speaker].exchange (0); }

    /** Whether the sound has arrived at the factors with this number, or later ones. From any thread. */
    bool hasReached (uint32_t number) const { return int32_t (reached - number) >= 0; }

private:
    /** The odd length keeps the same frame of many signals from falling into the same place of the cache. */
    static constexpr uint32_t kStride = kMaxFrames + 16;
    static constexpr uint32_t kNumBusSides = CardFactor::kNumBusSides, kNumCueSides = 2 * CardBuses::kNumCues,
                              kMonitoredCues = kNumBusSides + kNumCueSides;
    using Factors = decltype (CardFactors::target);

    struct Term
    {
        const float* signal;
        float factor, slope; ///< at the step's first frame, and from there on for each
    };
    struct Terms;

    float* signal (uint32_t source) { return &signals[size_t (source) * kStride]; }
    float* program (uint32_t output) { return signal (CardFactors::kProgram0 + output); }
    float* bus (uint32_t side) { return &buses[size_t (side) * kStride]; }
    float* voice (uint32_t cueSide) { return bus (kNumBusSides + cueSide); }
    const float* signal (uint32_t source) const { return &signals[size_t (source) * kStride]; }
    const float* bus (uint32_t side) const { return &buses[size_t (side) * kStride]; }

    void moveFactors (const CardFactors&, const CardStrips&);
    void noteReached (const CardFactors&);
    Factors findTarget (const CardFactors&, const CardStrips&) const;
    void runInputs (const CardFactors&, const CardStrips&);
    void runStrip (const CardFactors&, const CardStrips&, uint32_t input);
    void runPrograms (const CardChain&, uint32_t input, uint32_t recordedInput);
    void lowCut (uint32_t input);
    void fillBuses();
    void fillVoices (const CardFactors&);
    void addPrograms (uint32_t bus, uint32_t output);
    void returnAux (const CardFactors&, const CardStrips&, uint32_t aux);
    void mixCues();
    void mixMonitors (const CardFactors&);
    void fillOutputs();

    float slope (uint32_t factor) const { return (next[factor] - now[factor]) / float (numFrames); }
    Term term (const float* from, uint32_t factor) const { return { from, now[factor], slope (factor) }; }
    void scale (float* samples, uint32_t factor) const;
    void sum (const Terms&, float* to, bool adds = false) const;
    void addSignal (const float* from, float* to) const;
    void raisePeak (uint32_t meter, const float* from);

    uint32_t numFrames = 0, sampleRate = 44100;
    std::unique_ptr<float[]> signals, ownOutputs;
    std::unique_ptr<float[]> buses; ///< then the voices for the cues, and the cues as the monitors have them
    std::unique_ptr<float[]> apart; ///< recorded before the last insert
    const float* outputs[CardSignal::kNumOutputs];
    CardLowCut lowCuts[CardSignal::kNumInputs];
    CardChainSound inserts[CardSignal::kNumInputs];
    const float* recordPoints[CardSignal::kNumInputs];
    uint32_t toneFrame = 0;

    // Factors at the beginning and the end of this step, and where they are going to.
    Factors now{}, next{}, target{};
    decltype (CardFactors::sources) sources{}, wantedSources{};
    uint32_t movingFrames = 0;
    uint32_t awaited = 0, framesToAwaited = 0; ///< the factors that are reached next
    std::atomic<uint32_t> reached{ 0 };

    std::atomic<float> peaks[CardSignal::kNumInputs + 2 + CardFactor::kNumSpeakerLines] = {};
};
