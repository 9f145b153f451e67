#include "driver/card/CardFactors.h"

#include "interface/ZTK2MixerWords.h"
#include <algorithm>
#include <cmath>

namespace
{
constexpr double kUnityGain = 10;      // dB that a preamp adds when a full-scale file stays what it is
constexpr double kMicrophonePad = -20; // dB
constexpr double kReferences = 11.78;  // dB between +4 dBu and -10 dBV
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
}

void CardFactors::setInputs (const CardModel& model, const CardSettings& settings)
{
    for (const CardSignal socket : model.inputSockets)
        inputs[socket.index].hasConverter = true;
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
    constexpr double dimStep = -60.0 / 7;
    constexpr uint32_t unityCode = 192;
    const uint32_t code = read (model, settings, kZTK2UnitMonitorLevel),
                   switches = read (model, settings, kZTK2UnitMonitorSwitches);
    double decibels = (double (code) - unityCode) / 2;
    if (read (model, settings, kZTK2UnitDim) != 0)
        decibels += read (model, settings, kZTK2UnitDimStep) * dimStep;
    monitorSource =
        std::min (read (model, settings, kZTK2UnitMonitorSource), CardFactor::kNumMonitorSources - 1);
    setWidth (CardFactor::monitor (monitorSource),
              code == 0 || (switches & 2) != 0 ? 0 : fromDecibels (decibels), (switches & 1) != 0);
}

/** Each output carries the program's channel of its name, until something else takes its place. */
void CardFactors::setOutputs (const CardModel& model, const CardSettings& settings)
{
    constexpr uint32_t firstLine = 8, numLines = 8;
    for (uint32_t n = 0; n < CardSignal::kNumOutputs; ++n)
    {
        target[CardFactor::output (n)] = silent[CardSignal::output (n).index] ? 0 : 1;
        sources[n] = uint8_t (kProgram0 + n);
    }
    for (uint32_t n = firstLine; n < firstLine + numLines; ++n)
        if (read (model, settings, kZTK2UnitLinePads + (n - firstLine) / 2) != 0)
            target[CardFactor::output (n)] *= fromDecibels (-kReferences);

    const auto isFree = [&] (uint32_t n) // of the outputs that have sockets, all but monitors and phones
    { return n >= 6 && n < firstLine + 2 * numLines; };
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
        lay (6, kMonitor);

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
