/*
 * Checks the card's sound as it is computed without a card: the mixer desk, the insert chains of
 * its strips, the servo between two clocks and the distance kept from a device. In the desk tests
 * settings become words, words and model become CardFactors, and CardDesk processes sines piece by
 * piece with these and the strips; the peaks at the outputs are compared in decibels. Desk, chain,
 * servo and distance keep state from call to call, so the order of the runs within a test counts,
 * and fades need time to settle before a measurement.
 */
#include "driver/card/CardDesk.h"
#include "driver/card/CardDistance.h"
#include "driver/card/CardServo.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{
constexpr uint32_t kFrames = 64;

/** A card's sound without the card: what is set, and what leaves the outputs then. */
class Desk
{
public:
    explicit Desk (ZTK2DeviceType type = kZTK2Corvane) : model (*CardModel::find (type)) {}

    void setInput (uint32_t input, uint32_t kind, uint32_t value)
    {
        const auto& mixer = model.mixer();
        take (DeviceMixerSettings::packInputParam (mixer.type, mixer.lastPreampInput, input, kind, value));
    }
    void setOther (uint32_t id, uint32_t value)
    {
        take (DeviceMixerSettings::packOtherParam (model.mixer().type, id, value));
    }
    // Levels are linear factors, one per side. As the cases below use them, bus 0 is the mix, 1
    // and 2 are cues 1 and 2, 3 and 4 the aux sends, 5 and 6 cues 3 and 4.
    void setLevel (uint32_t input, uint32_t bus, float left, float right)
    {
        settings.inputs[input].levels[bus][0] = left;
        settings.inputs[input].levels[bus][1] = right;
    }

    static constexpr double kSeconds = 0.06;

    /** For 60 ms, of which the last 20 count. */
    void run()
    {
        // Made once per run, so a setting changed between two runs is first heard in the second.
        // The desk lives on with its fades and programs under way; the 40 ms that don't count let
        // it settle, and hide the jump of the sine, which starts from frame 0 again in each run.
        const CardFactors factors (model, settings);
        std::fill (std::begin (peaks), std::end (peaks), 0.0f);
        for (uint32_t frame = 0; frame < settings.sampleRate * kSeconds; frame += kFrames)
        {
            desk.clearInputs (kFrames);
            for (const auto& [signal, level] : sounds)
                for (uint32_t i = 0; i < kFrames; ++i)
                    desk.played (signal)[i] = level * sample (frame + i);
            desk.process (factors, strips, kFrames, settings.sampleRate);
            for (uint32_t n = 0; n < CardSignal::kNumOutputs; ++n)
                for (uint32_t i = 0; i < kFrames && frame > settings.sampleRate / 25; ++i)
                    peaks[n] = std::max (peaks[n], std::abs (desk.output (n)[i]));
        }
    }

    /** In decibels; -200 is silence. */
    double heard (uint32_t output) { return peaks[output] > 0 ? 20 * std::log10 (peaks[output]) : -200; }

    float sample (uint32_t frame) const
    {
        return float (std::sin (2 * M_PI * hertz * frame / settings.sampleRate));
    }

    const CardModel model;
    CardSettings settings;
    CardStrips strips;
    CardDesk desk;
    double hertz = 1000;
    std::vector<std::pair<CardSignal, float>> sounds;

private:
    void take (const DeviceMixerSettings::PackedSetting& packed)
    {
        ASSERT_TRUE (packed.write);
        uint32_t& word = settings.words.values[packed.word];
        // Settings may share a word, so only the bits under the mask are replaced and marked as
        // known. The ASSERT above leaves just this method when a setting can't be packed; the test
        // goes on, but has failed.
        word = (word & ~packed.setting.mask) | packed.setting.value;
        settings.words.known[packed.word] |= packed.setting.mask;
    }

    float peaks[CardSignal::kNumOutputs] = {};
};

// Level settings count in half decibels: 192 is 0 dB, kUnity - 60 is -30 dB, and 0 is off. The
// other constants are numbers of outputs.
constexpr uint32_t kUnity = 192, kMonitorLeft = 0, kMonitorRight = 1, kLine1 = 8, kPhones1 = 28,
                   kPhones2 = 30;
} // namespace

/** One sound at -20 dB on the first microphone, mixed at unity to the left of the monitors. */
TEST (DeskTest, SettingsAreHeardAsTheySay)
{
    using Set = void (*) (Desk&);
    struct Case
    {
        const char* what;
        Set set;
        uint32_t output;
        // The sound has a peak of 0.1, or -20 dB, and each factor adds its decibels: half the
        // level gives -26.02. It is meant as it leaves a preset gain of 10 dB, so a gain of 30 dB
        // brings it to 0 and one of 0 dB to -30.
        double expected;
    };
    // In a route the second byte is the output for the left side, so 0x0900 leads to output 9 and
    // 0x0A00 to 10; 0xFF is no output, and bit 16 puts the strip in the mix. Setting 57 counts
    // half decibels around 60, so 60 - 12 lowers the alternate loudspeakers by 6 dB. The low cut
    // loses 3.01 dB at 75 Hz and 12.3 dB an octave below, as a second-order Butterworth filter
    // does. Mono halves a sound that is on one side only. Aux 1 comes back on strip 16, aux 2 on
    // 18.
    const Case cases[] = {
        { "as it is", [] (Desk&) {}, kMonitorLeft, -20 },
        { "the other side", [] (Desk&) {}, kMonitorRight, -200 },
        { "gain 30 dB", [] (Desk& d) { d.setInput (0, 6, 21); }, kMonitorLeft, 0 },
        { "gain 0 dB", [] (Desk& d) { d.setInput (0, 6, 0); }, kMonitorLeft, -30 },
        { "pad", [] (Desk& d) { d.setInput (0, 1, 1); }, kMonitorLeft, -40 },
        { "the converter clips", [] (Desk& d) { d.setInput (0, 6, 56); }, kMonitorLeft, 0 },
        { "low cut", [] (Desk& d) { d.setInput (0, 4, 1), d.hertz = 75; }, kMonitorLeft, -23.01 },
        { "an octave below", [] (Desk& d) { d.setInput (0, 4, 1), d.hertz = 37.5; }, kMonitorLeft, -32.3 },
        { "fader", [] (Desk& d) { d.setLevel (0, 0, 0.5f, 0.5f); }, kMonitorRight, -26.02 },
        { "muted by a solo", [] (Desk& d) { d.setLevel (0, 0, -1, -1e-9f); }, kMonitorLeft, -200 },
        { "not in the mix", [] (Desk& d) { d.settings.inputs[0].route = 0xFFFF; }, kMonitorLeft, -200 },
        { "on a line output", [] (Desk& d) { d.settings.inputs[0].route = 0x0900; }, kLine1 + 1, -20 },
        { "bus off", [] (Desk& d) { d.settings.busEnabled[0] = false; }, kMonitorLeft, -200 },
        { "monitor level", [] (Desk& d) { d.setOther (1, kUnity - 60); }, kMonitorLeft, -50 },
        { "monitors off", [] (Desk& d) { d.setOther (1, 0); }, kMonitorLeft, -200 },
        { "monitors at 14 dBu", [] (Desk& d) { d.setOther (50, 1); }, kMonitorLeft, -26 },
        { "all outputs muted", [] (Desk& d) { d.setOther (32, 1); }, kMonitorLeft, -200 },
        { "mute", [] (Desk& d) { d.setOther (3, 2); }, kMonitorLeft, -200 },
        { "mono", [] (Desk& d) { d.setOther (3, 1); }, kMonitorRight, -26.02 },
        { "dim", [] (Desk& d) { d.setOther (67, 2), d.setOther (68, 1); }, kMonitorLeft, -20 - 120.0 / 7 },
        { "dim step alone", [] (Desk& d) { d.setOther (67, 2); }, kMonitorLeft, -20 },
        { "digital mirror", [] (Desk& d) { d.setOther (30, 1); }, 6, -20 },
        { "alternate", [] (Desk& d) { d.setOther (60, 1), d.setOther (58, 2), d.setOther (57, 60 - 12); },
          kLine1 + 2, -26 },
        { "on another unit", [] (Desk& d) { d.setOther (58, 2), d.settings.inputs[0].route = 0x0A00; },
          kLine1 + 2, -20 },
        { "instead of the monitors", [] (Desk& d) { d.setOther (58, 2); }, kMonitorLeft, -200 },
        { "cue 2 has a mix", [] (Desk& d) { d.setLevel (0, 2, 0, 0.1f); }, kPhones2 + 1, -40 },
        { "cue 1 hears the mix", [] (Desk& d) { d.setOther (5, 0); }, kPhones1, -20 },
        { "monitors hear cue 3", [] (Desk& d) { d.setLevel (0, 5, 0.1f, 0), d.setOther (4, 3); },
          kMonitorLeft, -40 },
        { "cue 4 on a pair", [] (Desk& d) { d.setLevel (0, 6, 0.1f, 0), d.setOther (49, 16); }, 16, -40 },
        { "phones 1 play cue 2", [] (Desk& d) { d.setLevel (0, 2, 1, 0), d.setOther (63, 1); }, kPhones1,
          -20 },
        { "phones' own level", [] (Desk& d) { d.setOther (5, 0), d.setOther (2, kUnity - 20); }, kPhones1,
          -30 },
        { "phones play none", [] (Desk& d) { d.setOther (5, 0), d.setOther (63, 7); }, kPhones1, -200 },
        { "aux 1 returns", [] (Desk& d) { d.setLevel (0, 3, 0, 1), d.setLevel (16, 0, 1, 1); }, kMonitorRight,
          -20 },
        { "aux mono", [] (Desk& d) { d.setLevel (0, 4, 0, 1), d.setLevel (18, 0, 0, 1), d.setOther (15, 1); },
          kMonitorRight, -26.02 },
    };
    for (const Case& each : cases)
    {
        SCOPED_TRACE (each.what);
        Desk desk;
        desk.sounds = { { CardSignal::input (0), 0.1f } };
        desk.setLevel (0, 0, 1, 0);
        desk.setOther (1, kUnity);
        each.set (desk);
        desk.run();
        EXPECT_NEAR (desk.heard (each.output), each.expected, 0.1);
    }
}

/** The left strip of a linked pair has the sends of both, and each input is one side of them. */
TEST (DeskTest, APairIsStereoOnEveryBus)
{
    Desk desk;
    desk.setOther (1, kUnity);
    desk.sounds = { { CardSignal::input (24), 0.1f }, { CardSignal::input (25), 0.01f } };
    // Bit 17 links 24 with 25. In the mix each keeps its own levels, but on the sends those of
    // strip 24 apply to both, the left one to input 24 and the right one to input 25: cue 1 gets
    // -26 and -46 dB. Aux 1 carries both sides as well and reaches cue 2 through strip 16.
    desk.settings.inputs[24].route |= 0x20000;
    desk.setLevel (24, 0, 1, 0);
    desk.setLevel (25, 0, 0, 1);
    desk.setLevel (24, 1, 0.5f, 0.5f);
    desk.setLevel (25, 1, 1, 1); // from before they were linked
    desk.setLevel (24, 3, 1, 1);
    desk.setLevel (16, 2, 1, 1);
    desk.run();
    for (const auto& [output, level] : { std::pair (kMonitorLeft, 0), { kPhones1, -6 }, { kPhones2, 0 } })
    {
        EXPECT_NEAR (desk.heard (output), -20 + level, 0.1) << output;
        EXPECT_NEAR (desk.heard (output + 1), -40 + level, 0.1) << output;
    }
}

/** At -20 dB, while the phones play the mix, in which it may be as well. */
TEST (DeskTest, AVoiceReachesThePhonesAtTheLevelOfTheirCue)
{
    constexpr uint32_t voice = 10;
    for (const bool isInMonitors : { false, true })
        for (const float level : { 1.0f, 0.1f, 0.0f })
        {
            Desk desk (kZTK2Talvik4);
            desk.sounds = { { CardSignal::input (voice), 0.1f } };
            desk.settings.inputs[voice].route = isInMonitors ? 0x1FFFF : 0xFFFF;
            // Phones that play the mix would have the voice at this half. They are to have it at
            // its level on bus 1 instead, not in addition: 0.1 gives -40 dB, and 0 gives silence
            // even where the monitors have -26.
            desk.setLevel (voice, 0, 0.5f, 0.5f);
            desk.setLevel (voice, 1, level, level);
            for (const auto& [id, value] : { std::pair (1u, kUnity), { 5, 0 }, { 70, 1 }, { 72, 1 } })
                desk.setOther (id, value);
            desk.run();
            EXPECT_NEAR (desk.heard (kMonitorLeft), isInMonitors ? -26 : -200, 0.1);
            EXPECT_NEAR (desk.heard (kPhones1), level > 0 ? -20 + 20 * std::log10 (level) : -200, 0.1);
        }
}

/** Whatever they play: else it would howl beside an open microphone. */
TEST (DeskTest, TheMonitorsHaveAVoiceOnlyWhereTheMixHasIt)
{
    constexpr uint32_t voice = 10, cueSwitches = 6, monitorSource = 4, ownSource = 2;
    for (const bool isInMix : { false, true })
        for (const uint32_t cueSource : { 0u, ownSource })
            for (const uint32_t source : { 0u, 1u })
                for (const bool isMono : { false, true })
                {
                    Desk desk (kZTK2Talvik4);
                    desk.sounds = { { CardSignal::input (voice), 0.1f }, { CardSignal::input (0), 0.001f } };
                    desk.settings.inputs[voice].route = isInMix ? 0x1FFFF : 0xFFFF;
                    desk.setLevel (voice, 0, 0.5f, 0.5f);
                    desk.setLevel (voice, 1, 1, 0.2f);
                    for (const uint32_t bus : { 0, 1 })
                        desk.setLevel (0, bus, 1, 1);
                    for (const auto& [id, value] : { std::pair (1u, kUnity),
                                                     { 5, cueSource },
                                                     { monitorSource, source },
                                                     { cueSwitches, isMono },
                                                     { 70, 1 },
                                                     { 72, 1 } })
                        desk.setOther (id, value);
                    desk.run();
                    // The second sound shows that the monitors still play when the voice is gone:
                    // alone it is at -60 dB. With the voice in the mix the peaks add up to 0.05 +
                    // 0.001, or -25.8 dB, whether the monitors play the mix or cue 1, in mono or
                    // not.
                    EXPECT_NEAR (desk.heard (kMonitorLeft), isInMix ? -25.8 : -60, 0.1)
                        << cueSource << source << isMono;
                    // In mono the cue levels 1 and 0.2 average to 0.6, so the left side falls to
                    // 0.061, or -24.3 dB; hence the limit.
                    EXPECT_GT (desk.heard (kPhones1), -25) << "and the musicians always hear it";
                }
}

/** 5.1, with a program on the monitors and the first five lines. */
TEST (DeskTest, AllLoudspeakersDoWhatTheControlRoomSays)
{
    struct Case
    {
        const char* what;
        std::vector<std::pair<uint32_t, uint32_t>> settings;
        double left, centre, behind; ///< of the monitors, LINE 1 and LINE 3
    };
    // In stereo the monitors get their own sound and two others at 0.707 each. The same sine is
    // played everywhere, so the peaks add up to 2.414, or 7.66 dB.
    const double dim = -120.0 / 7, folded = 20 * std::log10 (1 + 2 * std::sqrt (0.5));
    // From 75 on, each setting lowers one loudspeaker by tenths of a decibel, and 100 raises them
    // together: with 30 there, the left at 75 and the one behind at 79 lose the 3 dB again, while
    // the centre at 77 keeps them. Counted the same way, 83 + 4 is the one behind alone and 91 + 2
    // the muted centre. A difference of -180 makes the -200 of silence.
    const Case cases[] = {
        { "as it is", {}, 0, 0, 0 },
        { "level", { { 1, kUnity - 40 } }, -20, -20, -20 },
        { "mute", { { 3, 2 } }, -180, -180, -180 },
        { "dim", { { 67, 2 }, { 68, 1 } }, dim, dim, dim },
        { "the centre at -2 dB", { { 77, 20 } }, 0, -2, 0 },
        { "the centre at 3 dB", { { 100, 30 }, { 75, 30 }, { 77, 0 }, { 79, 30 } }, 0, 3, 0 },
        { "one alone", { { 83 + 4, 1 } }, -180, -180, 0 },
        { "one muted", { { 91 + 2, 1 } }, 0, -180, 0 },
        { "in stereo", { { 99, 1 } }, folded, -180, -180 },
        { "2.1", { { 74, 1 }, { 1, kUnity - 40 } }, -20, 0, 0 },
        { "a further unit", { { 33, 1 << 6 }, { 1, kUnity - 40 } }, -20, 0, 0 },
    };
    for (const Case& each : cases)
    {
        SCOPED_TRACE (each.what);
        Desk desk (kZTK2Talvik8);
        for (const uint32_t output : { kMonitorLeft, kLine1, kLine1 + 1, kLine1 + 2, kLine1 + 3, kLine1 + 4 })
            desk.sounds.push_back ({ CardSignal::output (output), 0.1f });
        desk.setOther (1, kUnity);
        desk.setOther (74, 5);
        for (const auto& [id, value] : each.settings)
            desk.setOther (id, value);
        desk.run();
        EXPECT_NEAR (desk.heard (kMonitorLeft), -20 + each.left, 0.1);
        EXPECT_NEAR (desk.heard (kLine1), -20 + each.centre, 0.1);
        EXPECT_NEAR (desk.heard (kLine1 + 2), -20 + each.behind, 0.1);
        EXPECT_NEAR (desk.heard (kLine1 + 4), -20, 0.1) << "no loudspeaker";
    }
}

TEST (DeskTest, LineInputsOutputsAndHighRates)
{
    for (const bool isFast : { false, true })
    {
        Desk desk;
        desk.settings.sampleRate = isFast ? 192000 : 96000;
        // Between -10 dBV and +4 dBu, 0.316 V and 1.228 V, there are 11.8 dB. An input set to -10
        // dBV is therefore heard at -20 + 11.8 = -8.2, and an output set to it at -31.8. At 192000
        // Hz VIRTUAL 1 and ADAT 5 have to be silent while the lines go on.
        desk.setInput (4, 1, 0); // -10 dBV
        desk.setOther (26, 1);   // LINE 3 and 4, too
        desk.sounds = { { CardSignal::input (4), 0.1f },
                        { CardSignal::input (24), 0.1f },
                        { CardSignal::output (kLine1 + 2), 0.1f },
                        { CardSignal::output (20), 0.1f } };
        desk.setLevel (4, 1, 1, 0);
        desk.setLevel (24, 2, 1, 0);
        desk.run();
        EXPECT_NEAR (desk.heard (kPhones1), -8.2, 0.1);
        EXPECT_NEAR (desk.heard (kPhones2), isFast ? -200 : -20, 0.1) << "VIRTUAL 1";
        EXPECT_NEAR (desk.heard (kLine1 + 2), -31.8, 0.1);
        EXPECT_NEAR (desk.heard (20), isFast ? -200 : -20, 0.1) << "ADAT 5";
    }
}

/** Sounds of 24 bits that nobody treats stay what they are, all the way. */
TEST (DeskTest, UnityChangesNoBit)
{
    Desk desk;
    desk.setLevel (0, 0, 1, 0);
    desk.setOther (1, kUnity);
    // Has no sounds and only lets the fades come to rest: during a fade the factors wouldn't be
    // exactly 1.
    desk.run();
    const CardFactors factors (desk.model, desk.settings);
    for (uint32_t step = 0; step < 200; ++step)
    {
        desk.desk.clearInputs (kFrames);
        // The multiplier scatters consecutive numbers over 32 bits. The shift keeps the sign and
        // leaves 24 bits, and the division gives values from -1 to just below 1. A float has 24
        // significant bits, so each value is exact and the test can ask for equality.
        for (uint32_t i = 0; i < kFrames; ++i)
            desk.desk.input (0)[i] = float (int32_t ((step * kFrames + i) * 2654435761u) >> 8) / 8388608.0f;
        const std::vector<float> before (desk.desk.input (0), desk.desk.input (0) + kFrames);
        desk.desk.process (factors, desk.strips, kFrames, 44100);
        ASSERT_EQ (before, std::vector<float> (desk.desk.output (0), desk.desk.output (0) + kFrames));
        ASSERT_EQ (before, std::vector<float> (desk.desk.recorded (CardSignal::input (0)),
                                               desk.desk.recorded (CardSignal::input (0)) + kFrames));
    }
}

/** Whatever is switched or moved: no sample is further from the one before than a loud sine has it anyway, or a little
    more. */
TEST (DeskTest, NothingClicks)
{
    const std::vector<std::pair<uint32_t, uint32_t>> switches = { { 1, 0 },  { 1, kUnity }, { 3, 2 },
                                                                  { 3, 0 },  { 68, 1 },     { 3, 1 },
                                                                  { 4, 1 },  { 4, 0 },      { 58, 1 },
                                                                  { 58, 0 }, { 30, 1 },     { 30, 0 } };
    Desk desk;
    desk.hertz = 200;
    desk.setLevel (0, 0, 1, 1);
    desk.setLevel (0, 1, 0, 1);
    desk.setOther (1, kUnity);
    desk.setOther (67, 3);
    desk.run();
    std::vector<float> last (CardSignal::kNumOutputs);
    float largest = 0;
    for (uint32_t step = 0; step < 100 * switches.size(); ++step)
    {
        // A setting stays for 100 pieces of 16 samples, about 36 ms, so that its fade is over
        // before the next one starts. The factors are made anew for each piece, because they carry
        // the change to the desk.
        if (step % 100 == 0 && step > 0)
            desk.setOther (switches[step / 100].first, switches[step / 100].second);
        const CardFactors factors (desk.model, desk.settings);
        desk.desk.clearInputs (16);
        for (uint32_t i = 0; i < 16; ++i)
            desk.desk.input (0)[i] = desk.sample (step * 16 + i);
        desk.desk.process (factors, desk.strips, 16, 44100);
        for (uint32_t n = 0; n < last.size(); ++n)
            for (uint32_t i = 0; i < 16; ++i)
            {
                if (step > 0)
                    largest = std::max (largest, std::abs (desk.desk.output (n)[i] - last[n]));
                last[n] = desk.desk.output (n)[i];
            }
    }
    // The sine alone moves by up to 0.0285 per sample, so the limit is 0.0385.
    EXPECT_LT (largest, 2 * M_PI * 200 / 44100 + 0.01); // 1 in 5 ms adds 0.0045
}

namespace
{
// Five elements are four characters and the closing zero, so a text of another length doesn't
// compile. The first character becomes the highest byte: "ZTSs" is 0x5A545373.
constexpr uint32_t idOf (const char (&text)[5])
{
    return uint32_t (text[0]) << 24 | uint32_t (text[1]) << 16 | uint32_t (text[2]) << 8 | uint32_t (text[3]);
}
} // namespace

/** What the driver writes into a DSP's memory for the programs of a strip. */
TEST (DeskTest, ProgramsAreHeardAndRecordedWhereTheirFlagSaysSo)
{
    constexpr uint32_t head = 0x3000, blocks[] = { 0x5010, 0x6020 };
    CardMemory memory;
    CardInserts inserts;
    const auto write = [&] (uint32_t address, std::initializer_list<uint32_t> words)
    {
        for (const uint32_t word : words)
            memory.write (address++, word);
    };
    const auto setProgram = [&] (uint32_t place, uint32_t flags, std::initializer_list<float> parameters)
    {
        memory.write (blocks[place] + kWordFlags, flags);
        uint32_t word = blocks[place] + kWordFirstParameter;
        for (const float parameter : parameters)
            memory.write (word++, FloatBits (parameter));
        inserts.refresh (memory);
    };
    write (head + 5, { 2, blocks[0], idOf ("ZTSi"), blocks[1], idOf ("ZTSs") });
    setProgram (0, kFlagASIOSend, {});
    setProgram (1, 0, { 0.75f, 0, 1, 1, 1 }); // +12 dB
    inserts.setChain (memory, 2, 3, head);

    Desk desk;
    desk.sounds = { { CardSignal::input (3), 0.1f } };
    desk.setLevel (3, 1, 1, 0);
    // Takes over the strips as they are now, so a change by setProgram or setChain reaches the
    // desk only here. recorded looks at the last 64 samples of this run and has to be called after
    // it.
    const auto heard = [&]
    {
        desk.strips = *inserts.strips().read();
        desk.run();
        return desk.heard (kPhones1);
    };
    const auto recorded = [&]
    {
        const float* const samples = desk.desk.recorded (CardSignal::input (3));
        return 20
               * std::log10 (std::abs (*std::max_element (samples, samples + kFrames,
                                                          [] (float a, float b)
                                                          { return std::abs (a) < std::abs (b); })));
    };
    // The recording is taken behind the program that has the flag: on the first, which changes
    // nothing, it misses the 12 dB of the second; on the second it has them.
    EXPECT_NEAR (heard(), -8, 0.1);
    EXPECT_NEAR (recorded(), -20, 0.1) << "MON";
    setProgram (0, 0, {});
    setProgram (1, kFlagASIOSend, {});
    EXPECT_NEAR (heard(), -8, 0.1);
    EXPECT_NEAR (recorded(), -8, 0.1) << "REC";
    setProgram (1, kFlagBypass, {});
    EXPECT_NEAR (heard(), -20, 0.1) << "bypassed";
    // The fourth parameter is the share of the treated sound: (1 + 3.98) / 2 is 2.49, or 7.9 dB
    // above -20.
    setProgram (1, 0, { 0.75f, 0, 1, 0.5f, 1 });
    EXPECT_NEAR (heard(), -12.1, 0.1) << "half of it mixed in";

    CardMemory otherDSP;
    inserts.setChain (otherDSP, 2, 3, 0);
    EXPECT_NEAR (heard(), -12.1, 0.1) << "only its own DSP takes a chain away";
    // The memory and the 2 identify the chain, for it goes although another strip is named here.
    // Its programs may play on for up to kLongestReload, hence the loop.
    inserts.setChain (memory, 2, 32, 0);
    for (double passed = 0; passed < CardChainSound::kLongestReload; passed += Desk::kSeconds)
        heard(); // it may only be loaded anew
    EXPECT_NEAR (heard(), -20, 0.1) << "gone";
}

/** A fader makes up for a program that doesn't come back. The old one still plays when it does so. */
TEST (DeskTest, AStripGetsNoLouderBeforeItsOldProgramsAreGone)
{
    const float loud = float (std::pow (10, 12 / 20.0));
    CardProgram program;
    program.id = idOf ("ZTSs");
    program.parameters = { 0.75f, 0, 1, 1, 1 }; // +12 dB

    Desk desk;
    desk.sounds = { { CardSignal::input (3), 0.1f } };
    desk.setLevel (3, 1, 1, 0);
    desk.strips.chains[3].programs = { program };
    desk.run();
    ASSERT_NEAR (desk.heard (kPhones1), -8, 0.1);

    desk.strips = {};
    // The fader rises by 12 dB at the moment the program is taken away. With both at work while
    // the old program plays on, the peak would be 0.1 * 3.98 * 3.98 = 1.58, so the desk has to
    // hold the fader back to stay at 0.398.
    desk.setLevel (3, 1, loud, 0);
    const CardFactors factors (desk.model, desk.settings);
    float highest = 0;
    for (uint32_t frame = 0; frame < 44100 * (CardChainSound::kLongestReload + 0.1); frame += kFrames)
    {
        desk.desk.clearInputs (kFrames);
        for (uint32_t i = 0; i < kFrames; ++i)
            desk.desk.input (3)[i] = 0.1f * desk.sample (frame + i);
        desk.desk.process (factors, desk.strips, kFrames, 44100);
        const float* const samples = desk.desk.output (kPhones1);
        highest = std::max (highest, *std::max_element (samples, samples + kFrames));
    }
    EXPECT_NEAR (highest, 0.1f * loud, 0.005f);
    desk.run();
    EXPECT_NEAR (desk.heard (kPhones1), -8, 0.1);
}

/** A take through a strip's inserts: what is done to them meanwhile makes no click in it. */
TEST (CardChainSoundTest, TheRecordPointNeverJumps)
{
    constexpr uint32_t rate = 48000;
    CardProgram louder;
    louder.id = idOf ("ZTSs");
    louder.parameters = { 0.75f, 0, 1, 1, 1 }; // +12 dB
    CardProgram recordedLouder = louder;
    recordedLouder.flags = kFlagASIOSend;
    CardProgram recorded;
    recorded.flags = kFlagASIOSend;

    CardChainSound sound;
    float last = 0.1f, farthestStep = 0;
    // Feeds a steady 0.1, so that a difference between neighbouring samples can only come from the
    // chain. last and farthestStep live on between calls and also catch a jump where the chain is
    // exchanged. The result is the lowest recorded sample: if that is loud, the gain didn't drop
    // even for a moment.
    const auto run = [&] (const CardChain& chain, double seconds)
    {
        float lowest = 1;
        for (uint32_t frame = 0; frame < seconds * rate; frame += kFrames)
        {
            std::vector<float> samples (kFrames, 0.1f), recorded = samples;
            sound.run (chain, samples.data(), kFrames, rate, recorded.data());
            for (const float sample : recorded)
            {
                farthestStep = std::max (farthestStep, std::abs (sample - last));
                last = sample;
                lowest = std::min (lowest, sample);
            }
        }
        return lowest;
    };
    const float quiet = 0.1f, loud = 0.1f * float (std::pow (10, 12 / 20.0));
    run ({ { recordedLouder } }, 0.1);
    EXPECT_NEAR (last, loud, 1e-4);
    EXPECT_NEAR (run ({}, 0.015), loud, 1e-4) << "loaded anew";
    EXPECT_NEAR (run ({ { recordedLouder } }, 0.1), loud, 1e-4);
    run ({ { louder } }, 0.1);
    EXPECT_EQ (last, quiet) << "MON";
    run ({ { recordedLouder } }, 0.1);
    EXPECT_NEAR (run ({ { louder, recorded } }, 0.1), loud, 1e-3) << "one more insert, which does nothing";
    EXPECT_NEAR (run ({ { recordedLouder } }, 0.1), loud, 1e-3);
    run ({}, CardChainSound::kLongestReload + 0.05);
    EXPECT_EQ (last, quiet) << "gone";
    EXPECT_TRUE (sound.isIdle());
    EXPECT_LT (farthestStep, 0.005f);
}

/** Else it would be far too loud for a moment, or for as long as it takes to turn its knob. */
TEST (CardChainSoundTest, AnInsertBeginsWithItsOwnSettings)
{
    CardProgram softer;
    softer.id = idOf ("ZTSs");
    softer.parameters = { 0.25f, 0, 0, 1, 1 }; // -12 dB
    const float plain = 0.1f;

    CardChainSound sound;
    // start puts the settings in place before the first sample. A gain that glided from neutral
    // would begin near 0.1 instead of 0.0251, and the first samples would fail.
    sound.start ({ { softer } }, plain);
    std::vector<float> samples (kFrames, plain);
    sound.run ({ { softer } }, samples.data(), kFrames, 48000);
    for (const float sample : samples)
        ASSERT_NEAR (sample, plain * std::pow (10, -12 / 20.0), 1e-5);
}

/** A chain is loaded anew whenever one of its programs comes, goes or moves. A take through all of them hears the same. */
TEST (CardChainSoundTest, ProgramsTakeTheirSettingsAlong)
{
    constexpr uint32_t rate = 48000;
    const auto withGain = [] (float gain)
    {
        CardProgram program;
        program.id = idOf ("ZTSs");
        program.parameters = { gain, 0, 0.5f, 1, 1 };
        return program;
    };
    const CardProgram softer = withGain (0.25f), louder = withGain (0.75f); // -12 and +12 dB
    const float plain = 0.01f, loud = plain * float (std::pow (10, 12 / 20.0)), soft = plain * plain / loud;
    const struct
    {
        CardChain chain;
        float end;
    } steps[] = { { { { softer, louder } }, plain }, { { { louder, softer } }, plain },
                  { { { louder } }, loud },          { { { softer, louder } }, plain },
                  { { { softer } }, soft },          { { { louder, softer } }, plain } };

    CardChainSound sound;
    sound.start (steps[0].chain, plain);
    float before = plain;
    for (const auto& step : steps)
    {
        auto chain = step.chain;
        chain.programs.back().flags = kFlagASIOSend;
        float highest = 0, last = 0;
        for (uint32_t frame = 0; frame < rate / 4; frame += kFrames)
        {
            std::vector<float> samples (kFrames, plain), recorded = samples;
            sound.run (chain, samples.data(), kFrames, rate, recorded.data());
            for (const auto* heard : { &samples, &recorded })
                highest = std::max (highest, *std::max_element (heard->begin(), heard->end()));
            last = recorded.back();
        }
        EXPECT_NEAR (last, step.end, 1e-2f * step.end);
        // Allows 6% above the louder of the two ends. When softer and louder change places, the
        // sound has to stay below 0.0106; 12 dB without their counterpart would already show
        // 0.0398.
        EXPECT_LT (highest, 1.06f * std::max (before, step.end)) << &step - steps;
        before = step.end;
    }
}

TEST (CardChainSoundTest, ProgramsThatAreTurnedAgainstEachOtherStayAsLoud)
{
    constexpr uint32_t rate = 48000;
    const auto chainWith = [] (float first, float second)
    {
        CardChain chain;
        for (const float gain : { first, second })
        {
            CardProgram program;
            program.id = idOf ("ZTSs");
            program.block = 100 * uint32_t (chain.programs.size() + 1);
            program.parameters = { gain, 0, 0.5f, 1, 1 };
            chain.programs.push_back (program);
        }
        return chain;
    };
    constexpr float plain = 0.01f;
    CardChainSound sound;
    sound.start (chainWith (0.25f, 0.75f), plain); // -12 and +12 dB
    for (uint32_t frame = 0; frame < rate / 4; frame += kFrames)
    {
        std::vector<float> samples (kFrames, plain);
        // The gains go from -12 and +12 dB to +9.6 and -9.6. On the way they cancel only if both
        // move alike in decibels: moving linearly, they would be 1.64 and 2.16 halfway, together
        // 3.5 times too loud.
        sound.run (chainWith (0.7f, 0.3f), samples.data(), kFrames, rate);
        for (const float sample : samples)
            ASSERT_NEAR (sample, plain, 0.001f * plain) << frame;
    }
}

/** Two clocks, one of them 100 millionths faster, in steps that jitter: after half a minute they are as far apart as they
    shall be, and stay there. */
TEST (CardServoTest, HoldsTheDistanceOfTwoClocks)
{
    constexpr double step = 0.003, clockError = 1e-4;
    CardServo servo;
    double tooFar = 0.005, worst = 0;
    for (int i = 0; i < int (120 / step); ++i)
    {
        // From -1.5 to +1.47 ms. As 7919 and 100 have no common factor, 100 steps in a row take
        // each of the 100 values once, and the jitter averages to nearly nothing. It disturbs what
        // follow sees, not tooFar itself.
        const double jitter = step * (i * 7919 % 100 / 100.0 - 0.5);
        const double speed = servo.follow (tooFar + jitter, step);
        ASSERT_LE (std::abs (speed - 1), CardServo::kMaxChange);
        // A higher speed shortens the distance, which stands still when speed is 1.0001 and makes
        // up for clockError.
        tooFar += step * (clockError - (speed - 1));
        if (i * step > 60)
            worst = std::max (worst, std::abs (tooFar));
    }
    EXPECT_LT (worst, 0.0003);
}

/** A sound server's pieces, seen every two milliseconds. */
TEST (CardDistanceTest, IsWhatTheDeviceNeedsAndNotWhatOneLateLookSees)
{
    constexpr double look = 0.002;
    CardDistance distance;
    double sincePiece = 0;
    const auto run = [&] (double seconds, double piece)
    {
        for (double time = 0; time < seconds; time += look)
        {
            sincePiece += look;
            // Nothing moves until a piece is due, then as much as has gathered: a piece of 25 ms
            // is seen at the 13th look, as 26 ms. sincePiece goes on from one run to the next.
            const double moved = sincePiece < piece ? 0 : std::exchange (sincePiece, 0);
            distance.look (moved, look);
        }
        return distance.get();
    };
    const double usual = run (1, 0.025);
    EXPECT_GT (usual, 0.04);
    distance.look (0.07, look); // the server was late
    EXPECT_NEAR (run (295, 0.025), usual, 0.002);
    EXPECT_NEAR (run (30, 0.005), usual, 0.002) << "another program wants short pieces for a while";
    EXPECT_NEAR (run (60, 0.025), usual, 0.002);

    // Each run continues the one before, so the order of these lines matters: after one second of
    // longer pieces the distance has grown, after two by less than 5 ms, after another minute by
    // more than 20.
    EXPECT_GT (run (1, 0.05), usual);
    EXPECT_LT (run (1, 0.05), usual + 0.005) << "little by little";
    EXPECT_GT (run (60, 0.05), usual + 0.02);
    EXPECT_NEAR (run (400, 0.025), usual, 0.002) << "what was needed once doesn't stay";
}

/** Its programs didn't fit on one DSP: the rest runs in a virtual channel, which is mixed and metered for it. */
TEST (DeskTest, AStripGoesOnInAVirtualChannel)
{
    Desk desk;
    const auto programWith = [] (float gain)
    {
        CardProgram program;
        program.id = idOf ("ZTSs");
        program.parameters = { gain, 0, 1, 1, 1 };
        return CardChain{ { program }, true };
    };
    desk.strips.chains[2] = programWith (0.75f);   // +12 dB
    desk.strips.chains[26] = programWith (0.625f); // +6 dB
    // Strip 2 goes through its own +12 dB, then enters channel 26 in place of that channel's input
    // and gets 6 dB more. The fader of 26 takes off 6.02, so cue 1 has -8.02, and the 0.9 at input
    // 26 must not be heard. The meter of strip 2 shows -20 + 18 = -2, behind both programs but
    // before the fader.
    desk.settings.inputs[2].span = 26;
    desk.setLevel (2, 1, 1, 0);
    desk.setLevel (26, 1, 0.5f, 0);
    desk.sounds = { { CardSignal::input (2), 0.1f }, { CardSignal::input (26), 0.9f } };
    desk.run();
    EXPECT_NEAR (desk.heard (kPhones1), -20 + 18 - 6.02, 0.1);
    EXPECT_NEAR (20 * std::log10 (desk.desk.takeInputPeak (2)), -2, 0.1);
    EXPECT_EQ (*desk.desk.recorded (CardSignal::input (26)), 0);

    desk.settings.inputs[26].span = 2; // a circle is silent, and ends
    desk.run();
    EXPECT_NEAR (desk.heard (kPhones1), -200, 0.1);
}
