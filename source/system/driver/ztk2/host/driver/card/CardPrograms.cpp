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

constexpr uint32_t kNowhere = CardChain::kMaxPrograms;

constexpr uint32_t fadeFrames (uint32_t sampleRate) { return sampleRate / 200; }

float fromDecibels (double decibels) { return float (std::pow (10.0, decibels / 20)); }

/** A factor on its way, by equal steps in decibels where it can be. So programs of one chain that are turned against each
    other are together never louder than before or after. */
struct Glide
{
    Glide (float from, float to, uint32_t numFrames)
        : value (from), ratio (from * to > 0 ? std::pow (to / from, 1 / float (numFrames)) : 1),
          step (from * to > 0 ? 0 : (to - from) / float (numFrames))
    {
    }

    float next()
    {
        const float present = value;
        value = value * ratio + step;
        return present;
    }

    float value;
    const float ratio, step;
};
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

/** Anew, a program has its settings from the first frame on; later it moves to others. */
void CardChainSound::Place::set (const CardProgram& newProgram, bool isInStrip)
{
    const bool isNew = program.id == 0;
    program = newProgram;
    const double before = wanted.seconds;
    wanted = treatmentOf (program, isInStrip);
    seconds = std::min (before, wanted.seconds); // one that is switched does so at once, without a click
    if (isNew)
        now = target = wanted.shares;
}

void CardChainSound::Place::treat (float* samples, uint32_t numFrames, uint32_t sampleRate)
{
    if (! (wanted.shares == target))
    {
        movingFrames = uint32_t (seconds * sampleRate);
        target = wanted.shares;
    }
    if (passes())
    {
        lowCut = {};
        return;
    }
    const uint32_t framesLeft = std::max (movingFrames, numFrames);
    Glide straight (now.straight, target.straight, framesLeft), cut (now.cut, target.cut, framesLeft);
    const CardLowCut::Coefficients coefficients (wanted.cutHertz, sampleRate);
    const bool hasCut = now.cut != 0 || target.cut != 0;
    for (uint32_t i = 0; i < numFrames; ++i)
    {
        const float sample = samples[i];
        samples[i] = straight.next() * sample;
        if (hasCut)
            samples[i] += cut.next() * lowCut.next (coefficients, sample);
    }
    movingFrames -= std::min (movingFrames, numFrames);
    now = movingFrames == 0 ? target : Shares{ straight.value, cut.value };
}

void CardChainSound::Row::run (float* samples, uint32_t numFrames, uint32_t sampleRate, float* recorded)
{
    for (uint32_t i = 0; i < count; ++i)
    {
        places[i].treat (samples, numFrames, sampleRate);
        if (recorded != nullptr && places[i].isRecordPoint())
            std::copy_n (samples, numFrames, recorded);
    }
}

/** Where each program was in the chain that is at work. When others come, go or change places it is loaded anew, and only what
    a program is set to tells which one it was. */
CardChainSound::Origins CardChainSound::findOrigins (const CardChain& chain, uint32_t count) const
{
    Origins origins;
    std::array<bool, CardChain::kMaxPrograms> isTaken{};
    origins.fill (kNowhere);
    if (chain.owner != current.owner)
        return origins;
    const auto take = [&] (uint32_t program, uint32_t place)
    {
        if (origins[program] == kNowhere && place < current.count && ! isTaken[place]
            && current.places[place].program.id == chain.programs[program].id)
        {
            origins[program] = place;
            isTaken[place] = true;
        }
    };
    const auto isSetAlike = [&] (uint32_t program, uint32_t place)
    { return current.places[place].program.parameters == chain.programs[program].parameters; };
    for (uint32_t i = 0; i < count; ++i)
        if (isSetAlike (i, i))
            take (i, i);
    for (uint32_t i = 0; i < count; ++i)
        for (uint32_t place = 0; place < current.count; ++place)
            if (isSetAlike (i, place))
                take (i, place);
    for (uint32_t i = 0; i < count; ++i)
        take (i, i); // somebody turns it
    return origins;
}

void CardChainSound::follow (const CardChain& chain, uint32_t sampleRate)
{
    const auto& programs = chain.programs;
    const auto count = uint32_t (std::min<size_t> (programs.size(), CardChain::kMaxPrograms));
    if (count == current.count && chain.owner == current.owner
        && std::equal (programs.begin(), programs.begin() + count, current.places.begin(),
                       [] (const CardProgram& program, const Place& place)
                       { return program == place.program; }))
        return;

    const auto origins = findOrigins (chain, count);
    bool isOther = count != current.count;
    for (uint32_t i = 0; i < count && ! isOther; ++i)
        isOther =
            origins[i] != i || ((programs[i].flags ^ current.places[i].program.flags) & kFlagASIOSend) != 0;
    if (isOther && fadingFrames > 0)
        return; // one after the other
    if (isOther)
    {
        former = current;
        fadingFrames = fadeFrames (sampleRate);
        for (uint32_t i = 0; i < count; ++i)
            current.places[i] = origins[i] != kNowhere ? former.places[origins[i]] : Place();
    }
    for (uint32_t i = 0; i < count; ++i)
        current.places[i].set (programs[i], chain.isInStrip);
    current.count = count;
    current.owner = chain.owner;
}

void CardChainSound::start (const CardChain& chain, float sample)
{
    *this = {};
    follow (chain, 0);
    for (uint32_t i = 0; i < current.count; ++i)
    {
        current.places[i].lowCut.settle (sample);
        sample *= current.places[i].now.straight;
    }
}

void CardChainSound::run (const CardChain& chain, float* samples, uint32_t numFrames, uint32_t sampleRate,
                          float* recorded)
{
    framesWithoutChain = chain.programs.empty() ? framesWithoutChain + numFrames : 0;
    if (framesWithoutChain == 0 || framesWithoutChain >= kLongestReload * sampleRate)
        follow (chain, sampleRate);
    fadingFrames = std::min (fadingFrames, fadeFrames (sampleRate)); // the rate may be another one by now
    if (fadingFrames == 0)
        return current.run (samples, numFrames, sampleRate, recorded);

    float before[kMaxFrames], recordedBefore[kMaxFrames];
    std::copy_n (samples, numFrames, before);
    if (recorded != nullptr)
        std::copy_n (recorded, numFrames, recordedBefore);
    former.run (before, numFrames, sampleRate, recorded != nullptr ? recordedBefore : nullptr);
    current.run (samples, numFrames, sampleRate, recorded);

    const float step = 1 / float (fadeFrames (sampleRate));
    for (uint32_t i = 0; i < std::min (numFrames, fadingFrames); ++i)
    {
        const float share = float (fadingFrames - i) * step;
        samples[i] += share * (before[i] - samples[i]);
        if (recorded != nullptr)
            recorded[i] += share * (recordedBefore[i] - recorded[i]);
    }
    fadingFrames -= std::min (fadingFrames, numFrames);
}
