#include "driver/card/CardPrograms.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t fourLetters (const char (&text)[5])
{
    return uint32_t (text[0]) << 24 | uint32_t (text[1]) << 16 | uint32_t (text[2]) << 8 | uint32_t (text[3]);
}
constexpr uint32_t kStrip = fourLetters ("ZTSs"), kPreamp = fourLetters ("ZTSp");

float fromDecibels (double decibels) { return float (std::pow (10.0, decibels / 20)); }
} // namespace

// ---- what the driver says ----

CardProgram CardProgram::read (const CardMemory& memory, uint32_t id, uint32_t block)
{
    CardProgram program;
    program.id = id;
    program.block = block;
    program.flags = memory.read (block + kWordFlags);
    for (uint32_t i = 0; i < kNumParameters; ++i)
    {
        const float value = memory.readFloat (block + kWordFirstParameter + i);
        program.parameters[i] =
            value > 0 ? std::min (value, 1.0f) : 0; // moved memory may hold anything for a moment
    }
    return program;
}

CardChain CardChain::read (const CardMemory& memory, uint32_t head)
{
    CardChain chain;
    const uint32_t count = std::min (memory.read (head + kWordNumMembers), kMaxPrograms);
    for (uint32_t i = 0; i < count; ++i)
    {
        const uint32_t id = head + kWordFirstMember + 2 * i;
        chain.programs.push_back (CardProgram::read (memory, memory.read (id), memory.read (id - 1)));
    }
    return chain;
}

// ---- what it sounds like ----

CardChainSound::Treatment CardChainSound::treatmentOf (const CardProgram& program, bool isInStrip)
{
    const auto& values = program.parameters;
    const auto isOn = [&values] (uint32_t parameter) { return values[parameter] >= 0.5f; };
    const auto inRange = [&values] (uint32_t parameter, double lowest, double highest)
    { return lowest + values[parameter] * (highest - lowest); };

    Treatment treatment;
    if ((program.flags & kFlagBypass) != 0)
        return treatment;
    if (program.id == kStrip)
    {
        enum
        {
            gain,
            lowCut,
            speed,
            mix,
            power
        };
        constexpr double speeds[] = { 0.3, 0.1, 0.03 };
        if (! isOn (power))
            return treatment;
        const float treated = values[mix] * fromDecibels (inRange (gain, -24, 24)), dry = 1 - values[mix];
        treatment.shares = isOn (lowCut) ? Shares{ dry, treated } : Shares{ dry + treated, 0 };
        treatment.cutHertz = 100;
        treatment.seconds = speeds[std::lround (values[speed] * 2)];
    }
    if (program.id == kPreamp)
    {
        enum
        {
            gain,
            output,
            pad,
            lowCut,
            phase,
            impedance,
            power
        };
        constexpr double unityGain = 10, padDecibels = 20;
        if (! isOn (power))
            return treatment;
        double decibels = inRange (gain, 10, 65) + inRange (output, -12, 12);
        if (isInStrip) // the unit's gain is at 0 dB; it has done the rest
        {
            treatment.shares.straight = fromDecibels (decibels);
            return treatment;
        }
        decibels -= unityGain + (isOn (pad) ? padDecibels : 0);
        const float factor = fromDecibels (decibels) * (isOn (phase) ? -1.0f : 1.0f);
        treatment.shares = isOn (lowCut) ? Shares{ 0, factor } : Shares{ factor, 0 };
    }
    return treatment;
}

void CardChainSound::treat (Place& place, const Treatment& treatment, float* samples, uint32_t numFrames,
                            uint32_t sampleRate)
{
    if (! (treatment.shares == place.target))
    {
        // Whatever comes or goes does so at once, without a click.
        place.movingFrames = uint32_t (std::min (place.seconds, treatment.seconds) * sampleRate);
        place.target = treatment.shares;
    }
    place.seconds = treatment.seconds;
    if (place.passes())
    {
        place.lowCut = {};
        return;
    }
    const Shares from = place.now;
    const float part =
        place.movingFrames > numFrames ? 1 / float (place.movingFrames) : 1 / float (numFrames);
    const float straightStep = (place.target.straight - from.straight) * part,
                cutStep = (place.target.cut - from.cut) * part;
    const CardLowCut::Coefficients cut (treatment.cutHertz, sampleRate);
    const bool hasCut = from.cut != 0 || place.target.cut != 0;
    for (uint32_t i = 0; i < numFrames; ++i)
    {
        const float straight = (from.straight + straightStep * float (i)) * samples[i];
        samples[i] = hasCut
                         ? straight + (from.cut + cutStep * float (i)) * place.lowCut.next (cut, samples[i])
                         : straight;
    }
    place.movingFrames -= std::min (place.movingFrames, numFrames);
    place.now = place.movingFrames == 0 ? place.target
                                        : Shares{ from.straight + straightStep * float (numFrames),
                                                  from.cut + cutStep * float (numFrames) };
}

/** The record point moves over a few milliseconds: a jump would be a click in somebody's take. From one place to another
    it does so without a detour by the untreated sound. */
void CardChainSound::record (Place& place, const float* samples, const float* untreated, uint32_t numFrames,
                             uint32_t sampleRate, float* recorded)
{
    const float target = place.isRecordPoint ? 1.0f : 0.0f;
    const float step = (target > place.recordedShare ? 1 : -1) / float (Treatment().seconds * sampleRate);
    uint32_t frame = 0;
    for (; frame < numFrames && place.recordedShare != target; ++frame)
    {
        place.recordedShare = std::min (std::max (place.recordedShare + step, 0.0f), 1.0f);
        recorded[frame] += place.recordedShare * (samples[frame] - untreated[frame]);
    }
    if (place.isRecordPoint)
        std::copy (samples + frame, samples + numFrames, recorded + frame);
}

constexpr uint32_t kNowhere = CardChain::kMaxPrograms;

/** What is recorded is the sound behind certain programs, in whatever order. Where others have come between them, it stays
    with the last one. */
void CardChainSound::keepRecordPoint (const Places& before, const Origins& origins)
{
    std::array<bool, CardChain::kMaxPrograms> isKept{};
    uint32_t numPassed = 0, last = 0;
    for (uint32_t i = 0; i < numUsed; ++i)
    {
        places[i].recordedShare = 0;
        if (origins[i] == kNowhere)
            continue;
        ++numPassed;
        last = std::max (last, origins[i]);
        if (numPassed == last + 1)
        {
            places[i].recordedShare = before[last].recordedShare;
            isKept[last] = true;
        }
    }
    for (uint32_t i = 0; i < numUsed; ++i)
        if (origins[i] != kNowhere && ! isKept[origins[i]])
            places[i].recordedShare += before[origins[i]].recordedShare;
}

/** A program takes its place along when others come, go or change places. The chain is loaded anew then, and only what a
    program is set to tells which one it was. Those that have gone move behind the others, where they fade. */
void CardChainSound::followPrograms (const CardChain& chain)
{
    const auto& programs = chain.programs;
    const auto numPrograms = uint32_t (std::min<size_t> (programs.size(), places.size()));
    if (std::equal (programs.begin(), programs.begin() + numPrograms, places.begin(),
                    [] (const CardProgram& program, const Place& place) { return program == place.program; }))
        return;

    Origins origins;
    std::array<bool, CardChain::kMaxPrograms> isTaken{};
    origins.fill (kNowhere);
    const auto take = [&] (uint32_t program, uint32_t place)
    {
        if (origins[program] == kNowhere && place < numUsed && ! isTaken[place]
            && places[place].program.id == programs[program].id)
        {
            origins[program] = place;
            isTaken[place] = true;
        }
    };
    const auto isSetAlike = [&] (uint32_t program, uint32_t place)
    { return places[place].program.parameters == programs[program].parameters; };
    for (uint32_t i = 0; i < numPrograms; ++i)
        if (isSetAlike (i, i))
            take (i, i);
    for (uint32_t i = 0; i < numPrograms; ++i)
        for (uint32_t place = 0; place < numUsed; ++place)
            if (isSetAlike (i, place))
                take (i, place);
    for (uint32_t i = 0; i < numPrograms; ++i)
        take (i, i); // somebody turns it

    const auto before = places;
    uint32_t next = numPrograms;
    for (uint32_t i = 0; i < numPrograms; ++i)
    {
        places[i] = origins[i] != kNowhere ? before[origins[i]] : Place();
        places[i].program = programs[i];
    }
    for (uint32_t place = 0; place < numUsed && next < places.size(); ++place)
        if (! isTaken[place])
        {
            origins[next] = place;
            places[next++] = before[place];
        }
    numUsed = next;
    keepRecordPoint (before, origins);
}

void CardChainSound::start (const CardChain& chain, float sample)
{
    *this = {};
    numUsed = uint32_t (std::min<size_t> (chain.programs.size(), places.size()));
    for (uint32_t i = 0; i < numUsed; ++i)
    {
        Place& place = places[i];
        place.program = chain.programs[i];
        place.wanted = treatmentOf (chain.programs[i], chain.isInStrip);
        place.now = place.target = place.wanted.shares;
        place.seconds = place.wanted.seconds;
        place.isRecordPoint = (chain.programs[i].flags & kFlagASIOSend) != 0;
        place.recordedShare = place.isRecordPoint ? 1.0f : 0.0f;
        place.lowCut.settle (sample);
        sample *= place.now.straight;
    }
}

void CardChainSound::run (const CardChain& chain, float* samples, uint32_t numFrames, uint32_t sampleRate,
                          float* recorded)
{
    const auto numPrograms = uint32_t (std::min<size_t> (chain.programs.size(), places.size()));
    framesWithoutChain = numPrograms > 0 ? 0 : framesWithoutChain + numFrames;
    const bool isReloading = numPrograms == 0 && framesWithoutChain < kLongestReload * sampleRate;

    float untreated[kMaxFrames];
    if (recorded != nullptr)
        std::copy_n (recorded, numFrames, untreated);

    if (! isReloading)
        followPrograms (chain);
    uint32_t stillUsed = numPrograms;
    for (uint32_t i = 0; i < std::max (numPrograms, numUsed); ++i)
    {
        Place& place = places[i];
        if (! isReloading)
        {
            place.wanted = i < numPrograms ? treatmentOf (chain.programs[i], chain.isInStrip) : Treatment();
            place.isRecordPoint = i < numPrograms && (chain.programs[i].flags & kFlagASIOSend) != 0;
        }
        treat (place, place.wanted, samples, numFrames, sampleRate);
        if (recorded != nullptr)
            record (place, samples, untreated, numFrames, sampleRate, recorded);
        if (! place.passes() || place.recordedShare > 0 || isReloading)
            stillUsed = std::max (stillUsed, i + 1);
    }
    numUsed = stillUsed;
}
