#include "driver/card/CardBand.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace
{
constexpr double kSixteenthsPerSecond = 6;
constexpr uint32_t kStepsPerBar = 16, kNumBars = 8;
constexpr double kTwoPi = 2 * 3.14159265358979323846;

/** A letter for each sixteenth: a rest, or semitones above the instrument's lowest note, 'a' being the first. */
using Bar = const char*;

struct Instrument
{
    double lowest; ///< Hz
    float level;
    float attack, end;   ///< seconds until a note is there, and until a third of it is left
    float second, third; ///< overtones
    float drop;          ///< by how much it starts higher: drums
    float noise;         ///< its share
    float vibrato;
    Bar bars[kNumBars];
    int chord[2]; ///< semitones above the note that sound with it, in minor chords; 0 is none
};

// A minor, F, C and G, twice. A capital letter is the note of a major chord.
// clang-format off
constexpr Instrument instruments[] = {
    // lowest, level, attack, end, overtones,   drop, noise, vibrato
    { 220, 0.15f, 0.05f,  0.9f,  0.35f, 0.12f,  0,    0,     0.006f, // voice
      { "h...j...m.......", "k...j...h.......", "o...m...k...m...", "j...............",
        "h...j...m...o...", "r...o...m.......", "k...m...o...k...", "j.......h......." } },
    { 220, 0.1f,  0.08f,  0.9f,  0.25f, 0.08f,  0,    0,     0.005f, // second voice
      { "................", "................", "................", "f.......c.......",
        "d...e...h...j...", "m...j...h.......", "h...i...k...h...", "f.......d......." } },
    { 46,  0.2f,  0.002f, 0.16f, 0,     0,      2.2f, 0.02f, 0, // bass drum
      { "a.......a.a.....", "a.......a.......", "a.......a.a.....", "a.......a...a...",
        "a.......a.a.....", "a.......a.......", "a.......a.a.....", "a...a...a...a.a." } },
    { 185, 0.16f, 0.001f, 0.09f, 0,     0,      0.3f, 0.75f, 0, // snare, with brushes
      { "....a..a.a..a...", "....a..a.a..a...", "....a..a.a..a...", "....a..a.a..a.a.",
        "....a..a.a..a...", "....a..a.a..a...", "....a..a.a..a...", "....a..a.a..aaaa" } },
    { 55,  0.2f,  0.008f, 0.5f,  0.4f,  0.1f,   0,    0,     0, // bass
      { "a.....a.a...h...", "i.....i.i...d...", "d.....d.d...k...", "k.....k.k...f...",
        "a.....a.a...h...", "i.....i.i...d...", "d.....d.d...k...", "k.....k.f...k..." } },
    { 220, 0.13f, 0.004f, 0.35f, 0.5f,  0.3f,   0,    0,     0, // guitar
      { "a.d.h.m.h.d.h.d.", "a.d.i.m.i.d.i.d.", "d.h.k.p.k.h.k.h.", "c.f.k.o.k.f.k.f.",
        "a.d.h.m.h.d.h.d.", "a.d.i.m.i.d.i.d.", "d.h.k.p.k.h.k.h.", "c.f.k.o.k.f.k.f." } },
    { 220, 0.14f, 0.006f, 0.7f,  0.15f, 0.25f,  0,    0,     0, // electric piano
      { "a.....a.....a...", "I.....I.....I...", "D.....D.....D...", "K.....K.....K...",
        "a.....a.....a...", "I.....I.....I...", "D.....D.....D...", "K.....K........." }, { 3, 7 } },
    { 110, 0.1f,  0.25f,  3,     0.3f,  0.1f,   0,    0,     0.002f, // strings
      { "a...............", "I...............", "D...............", "K...............",
        "a...............", "I...............", "D...............", "K..............." }, { 3, 7 } },
};
// clang-format on
static_assert (std::size (instruments) == CardBand::kNumMusicians);

/** Of a length of time in seconds: what is left after a sample. */
float decay (float seconds, uint32_t sampleRate) { return std::exp (-1 / (seconds * float (sampleRate))); }
} // namespace

void CardBand::play (uint32_t musician, float* samples, uint32_t numFrames, uint32_t sampleRate)
{
    for (uint32_t first = 0; first < numFrames; first += kBlock)
        playBlock (musician, samples + first, sampleRate);
}

void CardBand::playBlock (uint32_t musician, float* samples, uint32_t sampleRate)
{
    const Instrument& instrument = instruments[musician];
    Player& player = players[musician];
    const auto step = uint32_t (player.time) % (kStepsPerBar * kNumBars);
    player.time += kBlock * kSixteenthsPerSecond / sampleRate;
    const char note = instrument.bars[step / kStepsPerBar][step % kStepsPerBar];
    if (std::exchange (player.step, step) != step && note != '.')
    {
        const bool isMajor = note < 'a';
        const int root = note - (isMajor ? 'A' : 'a');
        const int semitones[] = { root, root + instrument.chord[0] + int (isMajor),
                                  root + instrument.chord[1] };
        for (uint32_t n = 0; n < kMaxNotes; ++n)
            player.hertz[n] = instrument.lowest * std::exp2 (semitones[n] / 12.0);
        player.struck = 1;
    }

    float notes[kBlock] = {}, noise[kBlock] = {};
    const uint32_t numNotes = instrument.chord[0] != 0 ? kMaxNotes : 1;
    const double bend = 1 + instrument.drop * player.struck * player.struck
                        + instrument.vibrato * std::sin (player.time * 5.3);
    for (uint32_t n = 0; n < numNotes; ++n)
    {
        // A pointer that turns; its length is mended with each block.
        const double angle = kTwoPi * player.hertz[n] * bend / sampleRate;
        const auto turnSine = float (std::sin (angle)), turnCosine = float (std::cos (angle));
        const float length = std::hypot (player.sines[n], player.cosines[n]);
        float sine = player.sines[n] / length, cosine = player.cosines[n] / length;
        for (uint32_t i = 0; i < kBlock; ++i)
        {
            const float former = sine;
            sine = sine * turnCosine + cosine * turnSine;
            cosine = cosine * turnCosine - former * turnSine;
            notes[i] +=
                sine * (1 + 2 * instrument.second * cosine + instrument.third * (4 * cosine * cosine - 1));
        }
        player.sines[n] = sine;
        player.cosines[n] = cosine;
    }
    if (instrument.noise > 0)
    {
        const float dark = 1 - decay (1 / (float (kTwoPi) * 2500), sampleRate);
        for (float& sample : noise)
        {
            player.random = player.random * 1664525 + 1013904223;
            player.noise[0] += dark * (float (int32_t (player.random)) / 2147483648.0f - player.noise[0]);
            player.noise[1] += dark * (player.noise[0] - player.noise[1]);
            sample = 4 * instrument.noise * player.noise[1];
        }
    }
    const float left = decay (instrument.end, sampleRate), near = 1 - decay (instrument.attack, sampleRate);
    const float share = (1 - instrument.noise) / float (numNotes);
    for (uint32_t i = 0; i < kBlock; ++i)
    {
        player.struck *= left;
        player.loudness += near * (player.struck - player.loudness);
        samples[i] = instrument.level * player.loudness * (share * notes[i] + noise[i]);
    }
}
