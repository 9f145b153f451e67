#include "driver/card/CardDesk.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t kBlock = 16; // frames that are added up in registers
constexpr double kPi = 3.14159265358979323846;

/** A period that hits both extremes. */
struct TestTone
{
    static constexpr uint32_t kPeriod = 100;
    float samples[kPeriod];

    TestTone()
    {
        for (uint32_t i = 0; i < kPeriod; ++i)
            samples[i] = float (std::sin (2 * kPi * i / kPeriod));
    }
};
const TestTone testTone;

constexpr bool isAuxReturn (uint32_t input)
{
    return (input & ~1u) == CardBuses::auxReturns[0] || (input & ~1u) == CardBuses::auxReturns[1];
}

template <bool moves>
void addUp (const float* signal, float factor, float slope, float* sums)
{
    for (uint32_t i = 0; i < kBlock; ++i)
        sums[i] += (moves ? factor + slope * float (i) : factor) * signal[i];
}
} // namespace

/** What is added up; factors of 0 are left out. */
struct CardDesk::Terms
{
    void add (Term term)
    {
        if (term.factor != 0 || term.slope != 0)
            all[count++] = term;
    }

    Term all[CardSignal::kNumInputs];
    uint32_t count = 0;
};

CardDesk::CardDesk()
    : signals (new float[CardFactors::kNumSources * kStride]()),
      ownOutputs (new float[CardSignal::kNumOutputs * kStride]()),
      buses (new float[(kMonitoredCues + kNumCueSides) * kStride]()),
      apart (new float[CardSignal::kNumInputs * kStride]())
{
    sources.fill (CardFactors::kNothing);
    wantedSources = sources;
    std::fill (std::begin (outputs), std::end (outputs), signal (CardFactors::kNothing));
    std::fill (std::begin (recordPoints), std::end (recordPoints), signal (CardFactors::kNothing));
}

void CardDesk::clearInputs (uint32_t frames)
{
    for (uint32_t source = 0; source < CardSignal::kCount; ++source)
        std::fill_n (signal (source), frames, 0.0f);
}

void CardDesk::process (const CardFactors& factors, const CardStrips& strips, uint32_t frames, uint32_t rate)
{
    mixInputs (factors, strips, frames, rate);
    finishMixes (factors, strips);
    finishOutputs (factors);
}

void CardDesk::mixInputs (const CardFactors& factors, const CardStrips& strips, uint32_t frames,
                          uint32_t rate)
{
    toneFrame = (toneFrame + numFrames) % TestTone::kPeriod;
    numFrames = frames;
    sampleRate = rate;
    moveFactors (factors, strips);
    runInputs (factors, strips);
    fillBuses();
    fillVoices (factors);
    addPrograms (CardBuses::kMix, 0);
    for (uint32_t cue = 0; cue < CardBuses::kNumCues; ++cue)
        addPrograms (CardBuses::cues[cue], CardBuses::cueOutputs[cue]);
}

void CardDesk::join (const CardDesk& follower)
{
    for (uint32_t side = 0; side < kNumBusSides + kNumCueSides; ++side)
        addSignal (follower.bus (side), bus (side));
}

void CardDesk::finishMixes (const CardFactors& factors, const CardStrips& strips)
{
    for (uint32_t aux = 0; aux < CardBuses::kNumAuxes; ++aux)
        returnAux (factors, strips, aux);
    mixCues();
}

void CardDesk::takeMixes (const CardDesk& leader)
{
    for (uint32_t side = 0; side < 2; ++side)
        std::copy_n (leader.bus (side), numFrames, bus (side));
    for (uint32_t cueSide = 0; cueSide < kNumCueSides; ++cueSide)
    {
        std::copy_n (leader.signal (CardFactors::kCue0 + cueSide), numFrames,
                     signal (CardFactors::kCue0 + cueSide));
        std::copy_n (leader.bus (kMonitoredCues + cueSide), numFrames, bus (kMonitoredCues + cueSide));
    }
}

void CardDesk::finishOutputs (const CardFactors& factors)
{
    mixMonitors (factors);
    fillOutputs();
}

// ---- factors ----

/** Where something always moves, what moved before has arrived after a while, too. */
void CardDesk::noteReached (const CardFactors& factors)
{
    constexpr uint32_t longestPerSecond = 50;
    if (movingFrames == 0 && sources == wantedSources)
        framesToAwaited = 0;
    if (framesToAwaited == 0)
        reached = awaited;
    framesToAwaited -= std::min (framesToAwaited, numFrames);
    if (reached == awaited && awaited != factors.number)
    {
        awaited = factors.number;
        framesToAwaited = sampleRate / longestPerSecond;
    }
}

/** A strip that has lost its programs gets no louder as long as they play on: it may be to make up for them. */
CardDesk::Factors CardDesk::findTarget (const CardFactors& factors, const CardStrips& strips) const
{
    Factors found = factors.target;
    const auto hold = [&] (uint32_t factor)
    {
        if (std::abs (found[factor]) > std::abs (target[factor]))
            found[factor] = target[factor];
    };
    for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
    {
        if (! strips.chains[n].programs.empty() || inserts[n].isIdle())
            continue;
        hold (CardFactor::gain (n));
        for (uint32_t side = 0; side < kNumBusSides; ++side)
            hold (CardFactor::level (n, side));
    }
    return found;
}

/** A factor that jumps clicks, so all of them take some milliseconds. An output that gets another signal falls silent
    before. */
void CardDesk::moveFactors (const CardFactors& factors, const CardStrips& strips)
{
    constexpr uint32_t movesPerSecond = 200;
    now = next;
    noteReached (factors);
    if (movingFrames == 0 && sources != wantedSources)
    {
        sources = wantedSources;
        movingFrames = sampleRate / movesPerSecond;
    }
    if (const Factors wanted = findTarget (factors, strips);
        wanted != target || factors.sources != wantedSources)
    {
        target = wanted;
        wantedSources = factors.sources;
        movingFrames = sampleRate / movesPerSecond;
    }
    if (movingFrames == 0)
        return;

    const float share = std::min (float (numFrames) / float (movingFrames), 1.0f);
    const auto move = [&] (uint32_t factor, float goal)
    { next[factor] = share < 1 ? now[factor] + share * (goal - now[factor]) : goal; };
    for (uint32_t i = 0; i < CardFactor::kCount; ++i)
        move (i, target[i]);
    for (uint32_t n = 0; n < sources.size(); ++n)
        if (sources[n] != wantedSources[n])
            move (CardFactor::output (n), 0);
    movingFrames -= std::min (movingFrames, numFrames);
}

void CardDesk::sum (const Terms& terms, float* to, bool adds) const
{
    for (uint32_t first = 0; first < numFrames; first += kBlock)
    {
        float sums[kBlock] = {};
        if (adds)
            std::copy_n (to + first, kBlock, sums);
        for (uint32_t i = 0; i < terms.count; ++i)
        {
            const Term& term = terms.all[i];
            if (term.slope == 0)
                addUp<false> (term.signal + first, term.factor, 0, sums);
            else
                addUp<true> (term.signal + first, term.factor + term.slope * float (first), term.slope, sums);
        }
        std::copy_n (sums, kBlock, to + first);
    }
}

void CardDesk::scale (float* samples, uint32_t factor) const
{
    if (now[factor] == 1 && next[factor] == 1)
        return;
    const float step = slope (factor);
    for (uint32_t i = 0; i < numFrames; ++i)
        samples[i] *= now[factor] + step * float (i);
}

void CardDesk::raisePeak (uint32_t meter, const float* from)
{
    float peak[kBlock] = {};
    for (uint32_t first = 0; first < numFrames; first += kBlock)
        for (uint32_t i = 0; i < kBlock; ++i)
            peak[i] = std::max (peak[i], std::abs (from[first + i]));
    const float largest = *std::max_element (std::begin (peak), std::end (peak));
    if (largest > peaks[meter].load (std::memory_order_relaxed))
        peaks[meter] = largest;
}

// ---- strips ----

/** 12 dB an octave. */
void CardDesk::lowCut (uint32_t input)
{
    constexpr double hertz = 75;
    const uint32_t factor = CardFactor::lowCut (input);
    if (now[factor] == 0 && next[factor] == 0)
    {
        lowCuts[input] = {};
        return;
    }
    const CardLowCut::Coefficients cut (hertz, sampleRate);
    const float step = slope (factor);
    float* const samples = this->input (input);
    for (uint32_t i = 0; i < numFrames; ++i)
        samples[i] += (now[factor] + step * float (i)) * (lowCuts[input].next (cut, samples[i]) - samples[i]);
}

/** A strip whose programs don't fit on one DSP goes on in another one, whose programs have the last word on what is
    recorded, too. */
void CardDesk::runStrip (const CardFactors& factors, const CardStrips& strips, uint32_t number)
{
    if (const float tone = factors.inputs[number].testTone; tone >= 0)
        for (uint32_t i = 0; i < numFrames; ++i)
            input (number)[i] = tone * testTone.samples[(toneFrame + i) % TestTone::kPeriod];
    runPrograms (strips.chains[number], number, number);

    uint32_t last = number;
    for (uint32_t step = 0; factors.inputs[last].continues && step < CardSignal::kNumInputs; ++step)
    {
        const uint32_t next = factors.inputs[last].continuedBy;
        std::copy_n (input (last), numFrames, input (next));
        runPrograms (strips.chains[next], next, number);
        last = next;
    }
    raisePeak (number, input (last));
}

void CardDesk::runPrograms (const CardChain& chain, uint32_t number, uint32_t recordedInput)
{
    float* const recorded = &apart[size_t (recordedInput) * kStride];
    if (number == recordedInput)
        recordPoints[number] = input (number);
    if (chain.programs.empty() && inserts[number].isIdle())
        return;
    if (number == recordedInput)
    {
        std::copy_n (input (number), numFrames, recorded);
        recordPoints[number] = recorded;
    }
    inserts[number].run (chain, input (number), numFrames, sampleRate, recorded);
}

void CardDesk::runInputs (const CardFactors& factors, const CardStrips& strips)
{
    for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
    {
        recordPoints[n] = signal (CardFactors::kNothing);
        if (isAuxReturn (n) || factors.inputs[n].isContinuation)
            continue;
        float* const samples = input (n);
        lowCut (n);
        scale (samples, CardFactor::gain (n));
        if (factors.inputs[n].hasConverter)
            for (uint32_t i = 0; i < numFrames; ++i)
                samples[i] = std::min (std::max (samples[i], -1.0f), 1.0f);
        runStrip (factors, strips, n);
    }
}

// ---- mixes ----

void CardDesk::fillBuses()
{
    for (uint32_t side = 0; side < kNumBusSides; ++side)
    {
        Terms terms;
        for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
            if (! isAuxReturn (n))
                terms.add (term (input (n), CardFactor::level (n, side)));
        sum (terms, bus (side));
    }
}

/** Who talks to the musicians is heard at the level for their cue, also where that plays the mix. This is what the mix
    lacks for it, which is less than nothing where the monitors hear the voice louder. */
void CardDesk::fillVoices (const CardFactors& factors)
{
    for (uint32_t cueSide = 0; cueSide < kNumCueSides; ++cueSide)
    {
        Terms terms;
        if (factors.talkback.exists())
        {
            const uint32_t number = factors.talkback.index, side = cueSide % 2;
            const Term inCue = term (input (number),
                                     CardFactor::level (number, 2 * CardBuses::cues[cueSide / 2] + side)),
                       inMix = term (input (number), CardFactor::level (number, side));
            terms.add ({ inCue.signal, inCue.factor - inMix.factor, inCue.slope - inMix.slope });
        }
        sum (terms, voice (cueSide));
    }
}

void CardDesk::returnAux (const CardFactors& factors, const CardStrips& strips, uint32_t aux)
{
    const uint32_t left = CardBuses::auxReturns[aux];
    for (uint32_t side = 0; side < 2; ++side)
    {
        float* const samples = input (left + side);
        std::copy_n (bus (2 * CardBuses::auxes[aux] + side), numFrames, samples);
        scale (samples, CardFactor::gain (left));
        runStrip (factors, strips, left + side);
    }
    const CardFactor::Width width = CardFactor::auxReturn (aux);
    if (now[width.same] != 1 || next[width.same] != 1)
    {
        float sides[2][kMaxFrames];
        for (uint32_t side = 0; side < 2; ++side)
        {
            Terms terms;
            terms.add (term (input (left + side), width.same));
            terms.add (term (input (left + 1 - side), width.other));
            sum (terms, sides[side]);
        }
        for (uint32_t side = 0; side < 2; ++side)
            std::copy_n (sides[side], numFrames, input (left + side));
    }
    for (uint32_t side = 0; side < kNumBusSides; ++side)
    {
        if (side / 2 == CardBuses::auxes[0] || side / 2 == CardBuses::auxes[1])
            continue; // an aux that feeds an aux would howl
        Terms terms;
        terms.add (term (input (left + side % 2), CardFactor::level (left, side)));
        if (terms.count > 0)
            sum (terms, bus (side), true);
    }
}

void CardDesk::addSignal (const float* from, float* to) const
{
    Terms terms;
    terms.add ({ from, 1, 0 });
    sum (terms, to, true);
}

void CardDesk::addPrograms (uint32_t number, uint32_t output)
{
    for (uint32_t side = 0; side < 2; ++side)
        addSignal (program (output + side), bus (2 * number + side));
}

/** The monitors have a cue with the voice as the mix has it, which is not at all unless somebody wants that: whoever talks would
    hear himself beside his microphone. */
void CardDesk::mixCues()
{
    for (uint32_t cue = 0; cue < CardBuses::kNumCues; ++cue)
    {
        const CardFactor::Width own = CardFactor::cueOfItsOwn (cue), mix = CardFactor::cueOfTheMix (cue);
        for (uint32_t side = 0; side < 2; ++side)
        {
            const auto add = [&] (Terms& terms, const float* sides, CardFactor::Width width, float sign = 1)
            {
                for (const auto& [from, factor] : { std::pair (side, width.same), { 1 - side, width.other } })
                {
                    const Term each = term (sides + from * kStride, factor);
                    terms.add ({ each.signal, sign * each.factor, sign * each.slope });
                }
            };
            Terms musicians;
            add (musicians, bus (2 * CardBuses::cues[cue]), own);
            add (musicians, bus (2 * CardBuses::kMix), mix);
            Terms monitors = musicians;
            add (musicians, voice (2 * cue), mix);
            add (monitors, voice (2 * cue), own, -1);
            sum (musicians, signal (CardFactors::kCue0 + 2 * cue + side));
            sum (monitors, bus (kMonitoredCues + 2 * cue + side));
        }
    }
}

void CardDesk::mixMonitors (const CardFactors& factors)
{
    const auto source = [this] (uint32_t number, uint32_t side)
    { return number == 0 ? bus (side) : bus (kMonitoredCues + 2 * (number - 1) + side); };
    for (uint32_t side = 0; side < 2; ++side)
    {
        raisePeak (CardSignal::kNumInputs + side, source (factors.monitorSource, side));
        Terms terms;
        for (uint32_t number = 0; number < CardFactor::kNumMonitorSources; ++number)
        {
            const CardFactor::Width width = CardFactor::monitor (number);
            terms.add (term (source (number, side), width.same));
            terms.add (term (source (number, 1 - side), width.other));
        }
        for (uint32_t line = 0; line < CardFactor::kNumSpeakerLines; ++line)
            terms.add (term (program (CardFactor::kFirstLine + line), CardFactor::folded (line, side)));
        sum (terms, signal (CardFactors::kMonitor + side));
    }
    for (uint32_t n = 0; n < factors.numSpeakers; ++n)
        raisePeak (CardSignal::kNumInputs + 2 + n,
                   program (CardFactor::kFirstLine + factors.speakerLines[n]));
}

void CardDesk::fillOutputs()
{
    for (uint32_t n = 0; n < CardSignal::kNumOutputs; ++n)
    {
        const uint32_t factor = CardFactor::output (n);
        const float* const source = signal (sources[n]);
        outputs[n] = source;
        if (now[factor] == 1 && next[factor] == 1)
            continue;
        float* const own = &ownOutputs[size_t (n) * kStride];
        Terms terms;
        terms.add (term (source, factor));
        sum (terms, own);
        outputs[n] = own;
    }
}

/** The returns of the auxes are recorded behind all that happens to them. */
const float* CardDesk::recorded (CardSignal signal) const
{
    const uint32_t index = signal.index;
    if (index >= CardSignal::kNumInputs)
        return &buses[size_t (index - CardSignal::kNumInputs) * kStride];
    return isAuxReturn (index) ? &signals[size_t (CardFactors::kStrip0 + index) * kStride]
                               : recordPoints[index];
}
