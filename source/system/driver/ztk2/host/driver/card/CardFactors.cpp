#include "driver/card/CardFactors.h"

#include "interface/ZTK2MixerWords.h"
#include <algorithm>
#include <cmath>

namespace
{
constexpr double kUnityGain = 10;      // dB that a preamp adds when a full-scale file stays what it is
constexpr double kMicrophonePad = -20; // dB
constexpr double kReferences = 11.78;  // dB between +4 dBu and -10 dBV
constexpr double kMonitorLevels = 6;   // dB between 20 and 14 dBu
constexpr uint32_t kUnityCode = 192;   // of a level in half decibels
constexpr uint32_t kNoOutput = 0xFF;

constexpr uint32_t cueSources[] = { kZTK2UnitCue1Source, kZTK2UnitCue2Source, kZTK2UnitCue3Source,
                                    kZTK2UnitCue4Source };
constexpr uint32_t cueSwitches[] = { kZTK2UnitCue1Switches, kZTK2UnitCue2Switches, kZTK2UnitCue3Switches,
                                     kZTK2UnitCue4Switches };
constexpr uint32_t cueDestinations[] = { kZTK2UnitCue1Destination, kZTK2UnitCue2Destination,
                                         kZTK2UnitCue3Destination, kZTK2UnitCue4Destination };
constexpr uint32_t auxSwitches[] = { kZTK2UnitAux1Switches, kZTK2UnitAux2Switches };

float fromDecibels (double decibels) { return float (std::pow (10.0, decibels / 20)); }

uint32_t read (const CardModel& model, const CardSettings& settings, uint32_t id, uint32_t unset = 0)
{
    return DeviceMixerSettings::readOtherParam (model.mixer().type, id, settings.words, unset);
}

/** What lies between the socket of an input and its converter. */
float inputGain (const CardModel& model, const CardSettings& settings, uint32_t input)
{
    const auto param = [&] (uint32_t kind, uint32_t unset)
    {
        return DeviceMixerSettings::readInputParam (model.mixer().type, model.mixer().lastPreampInput, input,
                                                    kind, settings.words, unset);
    };
    if (! model.hasPreamp (input))
        return settings.inputs[input].scale
               * (param (kZTK2InputPad, 1) != 0 ? 1.0f : fromDecibels (kReferences));

    constexpr uint32_t unityStep = 1, offset = 9, maxGain = 65;
    const uint32_t step = param (kZTK2InputGain, unityStep);
    const double decibels = (step != 0 ? std::min (step + offset, maxGain) : 0) - kUnityGain
                            + (param (kZTK2InputPad, 0) != 0 ? kMicrophonePad : 0);
    return fromDecibels (decibels) * (param (kZTK2InputScale, 0) != 0 ? -1.0f : 1.0f);
}

float fromLevelCode (uint32_t code, double decibels = 0)
{
    return code == 0 ? 0 : fromDecibels ((double (code) - kUnityCode) / 2 + decibels);
}

/** What the control room's knob and switches do to all of its loudspeakers. */
float monitorGain (const CardModel& model, const CardSettings& settings)
{
    constexpr double dimStep = -60.0 / 7;
    constexpr uint32_t mute = 2;
    const auto of = [&] (uint32_t id, uint32_t unset = 0) { return read (model, settings, id, unset); };
    if ((of (kZTK2UnitMonitorSwitches) & mute) != 0)
        return 0;
    if (model.canBypassMonitorGain && of (kZTK2UnitMonitorGainStage, 1) == 0)
        return 1;
    return fromLevelCode (of (kZTK2UnitMonitorLevel),
                          of (kZTK2UnitDim) != 0 ? of (kZTK2UnitDimStep) * dimStep : 0);
}

/** A loudspeaker on a line, and what left and right get of its sound when the monitors have to play it. */
struct Speaker
{
    uint8_t line; ///< from 0
    float left = 0, right = 0;
};
constexpr float kHalfPower = 0.70710678f;
constexpr Speaker left (uint8_t line) { return { line, kHalfPower, 0 }; }
constexpr Speaker right (uint8_t line) { return { line, 0, kHalfPower }; }
constexpr Speaker centre (uint8_t line) { return { line, kHalfPower, kHalfPower }; }
constexpr Speaker behind (uint8_t line) { return { line, 0.5f, 0.5f }; }
constexpr Speaker effects (uint8_t line) { return { line }; } // all that matters is in the others, too

struct SpeakerSet
{
    uint32_t count;
    Speaker speakers[CardFactor::kNumSpeakerLines];
};

/** What each way of monitoring has beside the monitors. */
constexpr SpeakerSet speakerSets[] = {
    { 0, {} },                                                                    // stereo
    { 1, { centre (1) } },                                                        // 2.1
    { 1, { centre (0) } },                                                        // LCR
    { 2, { centre (0), behind (2) } },                                            // LCRS
    { 2, { left (2), right (3) } },                                               // QUAD
    { 4, { centre (0), effects (1), left (2), right (3) } },                      // 5.1
    { 5, { centre (0), effects (1), left (2), right (3), behind (4) } },          // 6.1
    { 6, { centre (0), effects (1), left (2), right (3), left (4), right (5) } }, // 7.1
};
} // namespace

CardFactors::CardFactors (const CardModel& model, const CardSettings& settings)
{
    constexpr uint32_t firstHighRate = 176000;
    if (settings.sampleRate >= firstHighRate)
        for (const CardSignal signal : model.silentAtHighRates)
            silent[signal.index] = true;
    setInputs (model, settings);
    setLevels (settings);
    setCues (model, settings);
    setMonitors (model, settings);
    setOutputs (model, settings);
    setOutputLevels (model, settings);
    setSurround (model, settings);
}

void CardFactors::setInputs (const CardModel& model, const CardSettings& settings)
{
    for (const CardSignal socket : model.inputSockets)
        inputs[socket.index].hasConverter = true;
    talkback = model.talkback;
    const bool isTalking = read (model, settings, kZTK2UnitTalkback) != 0
                           && read (model, settings, kZTK2UnitTalkbackMaster) != 0;
    for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
    {
        const CardSettings::Input& set = settings.inputs[n];
        const bool isClosed = silent[n] || (CardSignal::input (n) == model.talkback && ! isTalking);
        target[CardFactor::gain (n)] = isClosed ? 0 : inputGain (model, settings, n);
        target[CardFactor::lowCut (n)] = float (DeviceMixerSettings::readInputParam (
            model.mixer().type, model.mixer().lastPreampInput, n, kZTK2InputLowCut, settings.words, 0));
        inputs[n].testTone = set.testTone;
        inputs[n].continues = set.span < CardSignal::kNumInputs && set.span != n;
        if (inputs[n].continues)
        {
            inputs[n].continuedBy = uint8_t (set.span);
            inputs[set.span].isContinuation = true;
        }
    }
}

/** The left input of an aux's return speaks for both: its levels are those of the two sides. So does that of a pair, but
    not in the mix, where each input has a pan. */
void CardFactors::setLevels (const CardSettings& settings)
{
    constexpr uint32_t inTheMix = 0x10000, ofPair = 0x20000;
    for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
    {
        const CardSettings::Input &own = settings.inputs[n], &left = settings.inputs[n & ~1u];
        for (uint32_t bus = 0; bus < CardSettings::kNumBuses; ++bus)
        {
            const bool isFed = settings.busEnabled[bus] && ! inputs[n].continues
                               && (bus != CardBuses::kMix || (own.route & inTheMix) != 0);
            const bool isSide = bus != CardBuses::kMix && (left.route & ofPair) != 0;
            const float* const levels = (isSide ? left : own).levels[bus];
            for (uint32_t side = 0; side < 2 && isFed; ++side) // below 0 is what a solo has muted
                if (! isSide || side == n % 2)
                    target[CardFactor::level (n, 2 * bus + side)] = std::max (levels[side], 0.0f);
        }
    }
}

void CardFactors::setWidth (CardFactor::Width width, float factor, bool mono)
{
    target[width.same] = mono ? factor / 2 : factor;
    target[width.other] = mono ? factor / 2 : 0;
}

void CardFactors::setCues (const CardModel& model, const CardSettings& settings)
{
    constexpr uint32_t mixSource = 0, ownSource = 2;
    for (uint32_t aux = 0; aux < CardBuses::kNumAuxes; ++aux)
        setWidth (CardFactor::auxReturn (aux), silent[CardBuses::auxReturns[aux]] ? 0 : 1,
                  (read (model, settings, auxSwitches[aux]) & 1) != 0);
    for (uint32_t cue = 0; cue < CardBuses::kNumCues; ++cue)
    {
        const bool exists = ! silent[CardSignal::output (CardBuses::cueOutputs[cue]).index];
        const bool mono = (read (model, settings, cueSwitches[cue]) & 1) != 0;
        const bool isMix = read (model, settings, cueSources[cue], ownSource) == mixSource;
        setWidth (CardFactor::cueOfItsOwn (cue), exists && ! isMix ? 1 : 0, mono);
        setWidth (CardFactor::cueOfTheMix (cue), exists && isMix ? 1 : 0, mono);
    }
}

void CardFactors::setMonitors (const CardModel& model, const CardSettings& settings)
{
    monitorSource =
        std::min (read (model, settings, kZTK2UnitMonitorSource), CardFactor::kNumMonitorSources - 1);
    setWidth (CardFactor::monitor (monitorSource), monitorGain (model, settings),
              (read (model, settings, kZTK2UnitMonitorSwitches) & 1) != 0);
}

/** Each output carries the program's channel of its name, until something else takes its place. */
void CardFactors::setOutputs (const CardModel& model, const CardSettings& settings)
{
    constexpr uint32_t firstDigital = 6, firstCue = 24;
    for (uint32_t n = 0; n < CardSignal::kNumOutputs; ++n)
    {
        target[CardFactor::output (n)] = silent[CardSignal::output (n).index] ? 0 : 1;
        sources[n] = uint8_t (kProgram0 + n);
    }

    const auto isFree = [&] (uint32_t n) // of the outputs that have sockets, all but monitors and phones
    { return n >= firstDigital && n < firstCue; };
    const auto lay = [&] (uint32_t left, uint32_t source)
    {
        for (uint32_t side = 0; side < 2; ++side)
            sources[left + side] = uint8_t (source + side);
    };
    for (uint32_t n = 0; n < CardSignal::kNumInputs; ++n)
        if (const uint32_t route = settings.inputs[n].route >> 8 & kNoOutput;
            isFree (route) && ! inputs[n].continues)
            sources[route] = uint8_t (kStrip0 + n);
    for (uint32_t cue = 0; cue < CardBuses::kNumCues; ++cue)
        if (const uint32_t left = read (model, settings, cueDestinations[cue], kNoOutput) & ~1u;
            isFree (left))
            lay (left, kCue0 + 2 * cue);
    for (uint32_t pair = 0; pair < std::size (CardBuses::phones); ++pair)
    {
        const uint32_t cue = read (model, settings, kZTK2UnitPhones1Source + pair, pair);
        lay (CardBuses::phones[pair], cue < CardBuses::kNumCues ? kCue0 + 2 * cue : kNothing);
    }
    if (read (model, settings, kZTK2UnitMonitorToDigital) != 0)
        lay (firstDigital, kMonitor);

    lay (0, kMonitor);
    const uint32_t alternate = read (model, settings, kZTK2UnitAltMon);
    if (alternate == 0 || alternate > CardModel::kNumAlternates)
        return;
    constexpr double unityTrim = 60;
    sources[0] = sources[1] = kNothing;
    if (read (model, settings, kZTK2UnitAltMon1Enabled + alternate - 1) == 0)
        return; // loudspeakers are at the first unit: another one's lines go on with what they carry
    const uint32_t left = model.alternates[alternate - 1];
    lay (left, kMonitor);
    for (uint32_t side = 0; side < 2; ++side)
        target[CardFactor::output (left + side)] *= fromDecibels (
            (read (model, settings, kZTK2UnitAltMon1Trim + alternate - 1, uint32_t (unityTrim)) - unityTrim)
            / 2);
}

/** The levels that outputs work at, and what the phones' own knob says. */
void CardFactors::setOutputLevels (const CardModel& model, const CardSettings& settings)
{
    const auto scalePair = [&] (uint32_t left, float factor)
    {
        for (uint32_t n = left; n < std::min (left + 2, CardSignal::kNumOutputs); ++n)
            target[CardFactor::output (n)] *= factor;
    };
    const auto pad = [&] (uint32_t id, uint32_t left, double decibels)
    {
        if (read (model, settings, id) != 0)
            scalePair (left, fromDecibels (-decibels));
    };
    constexpr uint32_t upperLines = 16, numPads = 4;
    for (uint32_t pair = 0; pair < numPads; ++pair)
    {
        pad (kZTK2UnitLinePads + pair, model.alternates[0] + 2 * pair, kReferences);
        pad (kZTK2UnitUpperLinePads + pair, upperLines + 2 * pair, kReferences);
    }
    pad (kZTK2UnitMonitorPad, 0, model.hasMonitorReferences ? kReferences : kMonitorLevels);
    scalePair (CardBuses::phones[0],
               fromLevelCode (read (model, settings, kZTK2UnitPhonesLevel, kUnityCode)));
    if (read (model, settings, kZTK2UnitOutputsMuted) != 0)
        for (uint32_t n = 0; n < CardSignal::kNumOutputs; n += 2)
            scalePair (n, 0);
}

/** The control room's knob and switches hold for all loudspeakers. Only the first unit has more than two, and these are
    silent while the monitors play everything in stereo or mono. */
void CardFactors::setSurround (const CardModel& model, const CardSettings& settings)
{
    constexpr uint32_t placeShift = 6;
    constexpr double trimsPerDecibel = 10;
    const auto of = [&] (uint32_t id) { return read (model, settings, id); };
    const uint32_t mode = of (kZTK2UnitSurroundMode);
    if (mode == 0 || mode >= std::size (speakerSets) || of (kZTK2UnitMode) >> placeShift != 0)
        return;

    const SpeakerSet& set = speakerSets[mode];
    const float gain = monitorGain (model, settings);
    const bool isMono = (of (kZTK2UnitMonitorSwitches) & 1) != 0;
    const bool isFolded = isMono || of (kZTK2UnitSurroundFoldDown) != 0;
    const uint32_t numPlaying = isFolded ? 2 : 2 + set.count;
    bool isAnySoloed = false;
    for (uint32_t n = 0; n < numPlaying; ++n)
        isAnySoloed |= of (kZTK2UnitSurroundSolos + n) != 0;
    const auto speakerGain = [&] (uint32_t n)
    {
        if (n >= numPlaying || of (kZTK2UnitSurroundMutes + n) != 0
            || (isAnySoloed && of (kZTK2UnitSurroundSolos + n) == 0))
            return 0.0f;
        return fromDecibels ((double (of (kZTK2UnitLargestSurroundTrim)) - of (kZTK2UnitSurroundTrims + n))
                             / trimsPerDecibel);
    };

    for (uint32_t side = 0; side < 2; ++side)
        target[CardFactor::output (side)] *= speakerGain (side);
    for (uint32_t n = 0; n < set.count; ++n)
    {
        const auto& [line, left, right] = set.speakers[n];
        speakerLines[numSpeakers++] = line;
        target[CardFactor::output (CardFactor::kFirstLine + line)] *= gain * speakerGain (2 + n);
        if (isFolded)
        {
            const float middle = (left + right) / 2;
            target[CardFactor::folded (line, 0)] = gain * (isMono ? middle : left);
            target[CardFactor::folded (line, 1)] = gain * (isMono ? middle : right);
        }
    }
}
